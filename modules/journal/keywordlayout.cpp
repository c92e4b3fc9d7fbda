#include "modules/journal/keywordedit.h"
#include "modules/journal/keywordruler.h"
#include "modules/journal/notecolumns.h"

// Keywords at the left, indented by their level, and values in their column: one paragraph style for each level.
void TZVKeyWordRVEdit::BuildParaStyles()
{
    constexpr int levels = 25;
    sheet_->para.resize(levels);
    for (int level = 0; level < levels; ++level) {
        RichParaStyle &style = sheet_->para[level];
        style.name = QString::number(level);
        style.left = level ? textStart_ : 0;
        style.first = -style.left;
        style.before = style.after = 10;
        style.tabs.clear();
        for (int k = 1; k < level; ++k) {
            const int x = k * levelIndent_ + firstTabOffset_;
            if (x >= textStart_ - levelIndent_ + 5)
                break;
            style.tabs << x;
        }
        constexpr int widest = 2000;                    // stops beyond the page do no harm and need no change with its width
        for (int x = textStart_; x < widest; x += tabWidth_)
            style.tabs << x;
    }
}

// Most paragraphs have no tab but those that make a keyword.
static bool HasCells(const QTextBlock &block, int level) { return block.text().count('\t') > level; }

// What follows the keyword, line by line.
QStringList TZVKeyWordRVEdit::LinesOf(int i) const
{
    return RichViewEdit->document()->findBlockByNumber(i).text().section('\t', GetLevel(i)).split(QChar::LineSeparator);
}

// Beside its keyword a table needs wide columns, because its first line begins further to the left than the others. Only what is no value
// of the keyword and no row of a larger table can begin below.
bool TZVKeyWordRVEdit::BeginTableBelow()
{
    int table = -1;
    for (QTextBlock block = RichViewEdit->document()->begin(); block.isValid(); block = block.next()) {
        const int i = block.blockNumber();
        if (!IsKeywordParagraph(i) || !HasCells(block, GetLevel(i)) || !LinesOf(i)[0].contains('\t'))
            continue;
        if (table >= 0)
            return false;
        table = i;
    }
    if (table < 0 || GetValueType(table) != kvtNone || LinesOf(table).filter("\t").size() < 2)
        return false;
    QTextCursor at(RichViewEdit->document());
    at.setPosition(ValueStart(table));
    at.insertText(QString(QChar(QChar::LineSeparator)), sheet_->CharFormat(0));
    return true;
}

// Columns follow the text. Like the marks of the spell check they are neither stored nor undone.
void TZVKeyWordRVEdit::LineUpTables()
{
    constexpr int ownColumns = QTextFormat::UserProperty + 100, widestKeyword = 340, gap = 10;
    const auto left = [&](int i) { return std::max(0, GetLevel(i) - 1) * levelIndent_; };
    const auto keywordEnd = [&](int i) { return left(i) + WidthOf(GetKeywordText(i)) + gap; };
    const auto hasValue = [&](int i) { return IsKeywordParagraph(i) && !GetFirstLineText(i).isEmpty(); };

    std::map<int, QStringList> tables;  // by paragraph, what has tabs
    QStringList rows;                   // keywords with cells beside them are rows of one table, and so are the lines below them
    QSet<int> ofTable, tooLong;
    bool goesOnBelow = false;
    for (QTextBlock block = RichViewEdit->document()->begin(); block.isValid(); block = block.next()) {
        const int i = block.blockNumber();
        if (!HasCells(block, GetLevel(i)))
            continue;
        const QStringList lines = tables[i] = LinesOf(i);
        if (IsKeywordParagraph(i) && IsRow(lines[0], widestSharedCell) && keywordEnd(i) <= widestKeyword) {
            ofTable << i;
            rows << lines;
            goesOnBelow |= lines.filter("\t").size() > 1;
        }
    }

    // The values stand behind the longest keyword, or it would push its own below another day.
    int start = textStart_;
    for (int i = 0; !rows.isEmpty() && i < ParagraphCount(); ++i)
        if (const int end = hasValue(i) ? keywordEnd(i) : 0; end > widestKeyword)
            tooLong << i;
        else
            start = std::max(start, end);
    const QList<int> shared = ColumnsOf(rows);
    for (int column = 0; goesOnBelow && column < shared.size(); ++column)
        start = std::max(start, shared[column] - (column ? shared[column - 1] : 0));
    const int width = goesOnBelow ? int(shared.size() + 1) * start : TableWidth(rows), room = RichViewEdit->viewport()->width() - 40;

    std::map<int, QTextBlockFormat> usual;          // by style
    QTextCursor at(RichViewEdit->document());
    at.beginEditBlock();
    for (QTextBlock block = RichViewEdit->document()->begin(); block.isValid(); block = block.next()) {
        const int i = block.blockNumber(), level = GetLevel(i), style = std::min(level, int(sheet_->para.size()) - 1);
        const auto table = tables.find(i);
        const bool isMoved = !rows.isEmpty() && (start != textStart_ || tooLong.contains(i)) && hasValue(i);
        if (table == tables.end() && !isMoved && !block.blockFormat().hasProperty(ownColumns))
            continue;
        if (!usual.contains(style))
            usual[style] = sheet_->BlockFormat(style);
        QTextBlockFormat format = usual[style];
        const QStringList lines = table == tables.end() ? QStringList(QString()) : table->second;
        const bool isOfTable = ofTable.contains(i), hasRowsBelow = lines.filter("\t").size() > lines[0].contains('\t');
        QList<int> stops;
        int missing = 0;                // before the columns of the rows below a value
        if (isOfTable && goesOnBelow) {
            // The first line begins further to the left than the others. Columns as wide as that of the keyword serve both.
            for (int k = 1; k <= level + shared.size(); ++k)
                stops << k * start;
            format.setLeftMargin(left(i) + start);
            format.setTextIndent(-level * start);
        } else if (isOfTable || (!hasRowsBelow && (isMoved || (level && table != tables.end() && !rows.isEmpty())))) {
            for (int k = 1; k < level; ++k)
                stops << k * levelIndent_ + firstTabOffset_;
            if (!tooLong.contains(i))
                stops << start;
            if (isOfTable)
                for (int column : std::as_const(shared))
                    stops << start + column;
            else                        // what follows a sentence stands below no cell of the others
                stops << start + width;
        } else if (table != tables.end()) {
            stops = ColumnsOf(lines.mid(level > 0));
            while (!stops.isEmpty() && stops.size() < level)
                stops << stops.last() + gap;
            if (!stops.isEmpty() && level) {
                // The tabs before a sub-keyword lead over these columns too, so its line begins as much further to the left.
                const int before = level > 1 ? stops[level - 2] : 0;
                missing = hasValue(i) ? std::max(0, start - left(i) - (stops[level - 1] - before)) : 0;
                for (qsizetype k = level - 1; k < stops.size(); ++k)
                    stops[k] += missing;
                format.setTextIndent(left(i) - format.leftMargin() - before);
            }
        }
        if (!stops.isEmpty()) {
            QList<QTextOption::Tab> tabs;
            for (int stop : std::as_const(stops))
                tabs << QTextOption::Tab(stop, QTextOption::LeftTab);
            format.setTabPositions(tabs);
            format.setProperty(ownColumns, true);
            // Rows that wrap would leave their days: they can be scrolled.
            const bool isBehindTable = tooLong.contains(i) && IsRow(lines[0], widestSharedCell);
            format.setNonBreakableLines(isBehindTable
                                        || (isOfTable ? start + width
                                            : int(format.leftMargin()) + missing + TableWidth(lines.mid(level > 0))) > room);
        }
        at.setPosition(block.position());
        if (format != block.blockFormat())
            at.setBlockFormat(format);
    }
    at.endEditBlock();
}

void TZVKeyWordRVEdit::SetLayout(int firstTabOffset, int keywordTextStart, int levelIndent, int tabWidth)
{
    firstTabOffset_ = firstTabOffset;
    textStart_ = keywordTextStart;
    levelIndent_ = std::max(levelIndent, 10);
    tabWidth_ = std::max(tabWidth, 20);
    BuildParaStyles();
    RichViewEdit->Format();
    UpdateRuler();
}

void TZVKeyWordRVEdit::SetKeywordTextStartPos(int position)
{
    SetLayout(firstTabOffset_, position, levelIndent_, tabWidth_);
}

void TZVKeyWordRVEdit::SetShowKeywordTextStartPosLine(bool on)
{
    showLine_ = on;
    RichViewEdit->viewport()->update();
}

void TZVKeyWordRVEdit::SetRulerVisible(bool on)
{
    ruler_->setVisible(on);
}

void TZVKeyWordRVEdit::UpdateRuler()
{
    ruler_->SetLeftMarginPos(int(RichViewEdit->document()->documentMargin()));
    ruler_->SetRightMarginPos(width() - int(RichViewEdit->document()->rootFrame()->frameFormat().rightMargin())
                              - RichViewEdit->verticalScrollBar()->sizeHint().width());
    ruler_->SetKeywordTextStartPos(textStart_ + 2);
    ruler_->SetTabs(sheet_->para.value(RichViewEdit->textCursor().blockFormat().intProperty(RichDocument::StyleNumber)).tabs);
}

void TZVKeyWordRVEdit::resizeEvent(QResizeEvent *e)
{
    QWidget::resizeEvent(e);
    RichViewEdit->Update([this] { LineUpTables(); });
    UpdateRuler();
}
