#include "controls/richtext/columns.h"
#include "controls/richtext/richdocument.h"

int WidthOf(const QString &cell)
{
    static QCache<QString, int> known(5000);        // while somebody types, nearly all cells stay as they were
    static const QRegularExpression tags("</?(em|link|sub|sup|strike)>");
    if (const int *const width = known.object(cell))
        return *width;
    QFont bold = QApplication::font();
    bold.setPointSizeF(RichTextStyle().size);
    bold.setBold(true);
    const int width = QFontMetrics(bold).horizontalAdvance(QString(cell).remove(tags));
    known.insert(cell, new int(width));
    return width;
}

bool IsRow(const QString &line, int widestCell, const CellWidth &width)
{
    const QStringList cells = line.split('\t');
    return cells.size() > 1 && std::all_of(cells.begin(), cells.end() - 1, [&](const QString &cell) { return width(cell) <= widestCell; });
}

QList<int> ColumnsOf(const QStringList &lines, const CellWidth &width)
{
    constexpr int narrowest = 40, gap = 8, step = 4;      // few different widths need few styles
    QList<int> ends;
    for (const QString &line : lines) {
        if (!IsRow(line, widestCell, width))
            continue;
        const QStringList cells = line.split('\t');
        for (int i = 0; i + 1 < cells.size(); ++i) {
            if (i == ends.size())
                ends << narrowest;
            ends[i] = std::max(ends[i], (width(cells[i]) + gap) / step * step + step);
        }
    }
    std::partial_sum(ends.begin(), ends.end(), ends.begin());
    return ends;
}

// Of the last cell only the first word must fit; others wrap, and nothing follows them.
int TableWidth(const QStringList &lines, const CellWidth &width)
{
    QStringList rows;
    for (const QString &line : lines)
        if (const qsizetype last = line.lastIndexOf('\t') + 1; last > 0)
            rows << line.left(last) + line.mid(last).section(' ', 0, 0) + '\t';
    const QList<int> ends = ColumnsOf(rows, width);
    return ends.isEmpty() ? 0 : ends.last();
}

bool HasResultsBelow(const QStringList &lines, qsizetype days)
{
    // a line of hours can stand below the days
    const auto from = std::find_if_not(lines.begin() + days, lines.end(), [](const QString &line) { return line.startsWith('\t'); });
    const auto to = std::find_if(from, lines.end(), [](const QString &line) { return line.isEmpty() || line.startsWith('\t'); });          // and headings
    return std::any_of(from, to, [&](const QString &line) { return line.count('\t') >= lines[days].count('\t'); });
}

// The value of a name must not be parted from it: 39.5 of the temperature would pass for another name's. For days without results it is right as well.
static bool StaysWhole(const QStringList &rows, qsizetype i)
{
    static const QRegularExpression pair("^\\t+[^\\t]+\\t[^\\t]*$");
    constexpr int farthest = 10;
    return pair.match(rows[i]).hasMatch() && !HasResultsBelow(rows.mid(i, farthest).filter("\t"), 0);
}

QList<RowPart> FoldedRows(const QStringList &labels, const QList<qsizetype> &cells, qsizetype room)
{
    QList<RowPart> parts;
    const qsizetype count = std::max<qsizetype>(1, room);
    const bool isNarrow = count == 1;
    for (qsizetype row = 0, end = 0; row < labels.size(); row = end) {
        end = row + 1;
        if (cells[row] <= count) {
            parts << RowPart{row, 0, count, false};
            continue;
        }
        // The next table has days of its own, behind the same label. Below an empty line it can be a short one as well.
        const auto isNext = [&](qsizetype i) {
            if (!labels[i].isEmpty())
                return cells[i] > 1 && labels[i] == labels[row];
            return cells[i] > (labels[i - 1].isEmpty() ? 1 : count) && labels[row].isEmpty() && cells[i - 1] <= 0 && i + 1 < labels.size() && cells[i + 1] > 0;
        };
        qsizetype most = cells[row];
        for (qsizetype i = end; i < labels.size() && !isNext(i); ++i)
            if (cells[i] > 1 || (cells[i] == 1 && !room)) {
                end = i + 1;
                most = std::max(most, cells[i]);
            }
        for (qsizetype first = 0, next = count; first < most; first = next, next += isNarrow ? 1 : count - 1)
            for (qsizetype i = row, heading = -1; i < end; ++i) {
                if (first && cells[i] < 0)
                    heading = i;
                if (first && cells[i] <= first)
                    continue;
                if (heading >= 0)
                    parts << RowPart{std::exchange(heading, -1), 0, count, false};
                parts << RowPart{i, first, next - first, room && cells[i] > 0 && (first || isNarrow)};
            }
    }
    return parts;
}

// As TableWidth, but the first word behind a label of its own ("Plan") widens no column of the results.
static int ReadWidth(const QStringList &lines, const CellWidth &width)
{
    const QList<int> ends = ColumnsOf(lines, width);
    int widest = 0;
    for (const QString &line : lines)
        if (const qsizetype tabs = line.count('\t'); tabs && IsRow(line, widestCell, width))
            widest = std::max(widest, ends[tabs - 1] + ColumnsOf({line.section('\t', -1).section(' ', 0, 0) + '\t'}, width).value(0));
    return widest;
}

QStringList FoldedTable(const QStringList &lines, int room, const CellWidth &width)
{
    if (ReadWidth(lines, width) <= room)
        return lines;
    if (lines.filter("\t").size() == 1)         // a single row stands below no day, and its label, repeated, would be read as written twice
        return QStringList(lines).replaceInStrings("\t", "  ");
    QStringList labels, folded = lines;
    QList<qsizetype> cells;             // behind the label
    for (qsizetype i = 0; i < lines.size(); ++i) {
        labels << lines[i].section('\t', 0, 0);
        cells << (IsRow(lines[i], widestCell, width) && !StaysWhole(lines, i) ? lines[i].count('\t') : lines[i].contains('\t') || width(lines[i]) > widestCell ? 0 : -1);
    }
    for (qsizetype count = *std::ranges::max_element(cells) - 1; count >= 0 && ReadWidth(folded, width) > room; --count) {
        folded.clear();
        for (const auto [row, first, length, isIndented] : FoldedRows(labels, cells, count))
            if (const QStringList part = lines[row].split('\t').mid(first + 1, cells[row] > 0 ? length : -1); !first || !part.join(QString()).isEmpty())
                folded << (QStringList(labels[row]) + QStringList(isIndented, QString()) + part).join('\t');
    }
    return folded;
}

QString BlanksForTabs(const QString &text, const QFont &font)
{
    if (!text.contains('\t'))
        return text;
    const QFontMetricsF metrics(font);
    QStringList lines = text.split('\n');
    const QList<int> columns = ColumnsOf(lines, [&](const QString &cell) { return qCeil(metrics.horizontalAdvance(cell)); });
    for (QString &line : lines) {
        const QStringList cells = line.split('\t');
        line = cells[0];
        for (qsizetype i = 1; i < cells.size(); ++i)
            line += QString(std::max(2, qRound((columns.value(i - 1) - metrics.horizontalAdvance(line)) / metrics.horizontalAdvance(' '))), ' ') + cells[i];
    }
    return lines.join('\n');
}

int RoomForRows(QTextCursor from, int to)
{
    double room = 0;
    for (QTextBlock block = from.block(); block.isValid() && block.position() < to; block = block.next()) {
        const QString line = block.text();
        const QList<QTextOption::Tab> stops = block.blockFormat().tabPositions();
        const qsizetype tabs = line.count('\t');
        const bool isBesideHeading = block.blockFormat().hasProperty(RichDocument::JoinedPara);     // behind a tab of its own
        const bool isSentence = tabs == 1 && !stops.isEmpty() && stops[0].position > casebookRoom;   // it wraps, or others would end beyond the edge too
        if (tabs <= isBesideHeading || tabs > stops.size() || isSentence)
            continue;
        from.setPosition(block.position() + block.length() - 1);
        const double last = QFontMetricsF(from.charFormat().font()).horizontalAdvance(line.section('\t', -1).section(' ', 0, 0));
        room = std::max(room, block.blockFormat().leftMargin() + block.blockFormat().textIndent() + stops[tabs - 1].position + last);
    }
    return qCeil(room);
}

namespace {
// In a field sentences wrap, but a row of results does not, or they would stand below other days: it can be scrolled.
class RowsLayout : public QPlainTextDocumentLayout {
public:
    using QPlainTextDocumentLayout::QPlainTextDocumentLayout;
    double widest = 0;                  // of the rows

    // 0 when it is no row. A long remark behind the last tab wraps.
    static double RoomFor(const QString &line, const QTextOption &option, const QFontMetrics &metrics, int room)
    {
        const qsizetype tabs = line.count('\t');
        if (tabs < 2 || tabs > option.tabs().size() || !IsRow(line, std::min(widestCell, room),
                                                              [&](const QString &cell) { return metrics.horizontalAdvance(cell); }))
            return 0;
        constexpr int remark = 150;
        const QString last = line.section('\t', -1);
        return option.tabs()[tabs - 1].position + std::max(metrics.horizontalAdvance(last.section(' ', 0, 0)),
                                                           std::min(metrics.horizontalAdvance(last), remark)) + 2;
    }
    QSizeF documentSize() const override
    {
        const QSizeF size = QPlainTextDocumentLayout::documentSize();
        return {std::max(size.width(), widest + 2 * document()->documentMargin()), size.height()};
    }
    QRectF blockBoundingRect(const QTextBlock &block) const override
    {
        const QRectF rect = QPlainTextDocumentLayout::blockBoundingRect(block);
        QTextLayout *const layout = block.isValid() ? block.layout() : nullptr;
        if (!layout || layout->lineCount() < 2)
            return rect;
        const double width = layout->lineAt(0).width(), needed =
            RoomFor(block.text(), layout->textOption(), QFontMetrics(document()->defaultFont()), int(width));
        if (needed <= width)
            return rect;
        double bottom = 0;
        layout->beginLayout();
        for (QTextLine line = layout->createLine(); line.isValid(); line = layout->createLine()) {
            line.setLeadingIncluded(true);
            line.setLineWidth(needed);
            line.setPosition({document()->documentMargin(), bottom});
            bottom += line.height();
        }
        layout->endLayout();
        QTextBlock(block).setLineCount(layout->lineCount());
        return QPlainTextDocumentLayout::blockBoundingRect(block);
    }
};
}

// A field in letters of one width is left alone: its text is lined up by hand.
void LineUpField(QPlainTextEdit &memo)
{
    QStringList lines;
    bool isEndless = false;
    for (QTextBlock block = memo.document()->begin(); block.isValid(); block = block.next()) {
        const QString line = block.text();
        if (line.contains('\t') && !QFontInfo(memo.font()).fixedPitch())
            lines << line;
        isEndless |= WithoutEndlessWords(line) != line;
    }
    // A field keeps its text, and would look for the end of the word in each line.
    memo.setWordWrapMode(isEndless ? QTextOption::WrapAnywhere : QTextOption::WrapAtWordBoundaryOrAnywhere);
    QTextOption option = memo.document()->defaultTextOption();
    if (lines.isEmpty() && option.tabs().isEmpty())
        return;
    const CellWidth width = [metrics = memo.fontMetrics()](const QString &cell) { return metrics.horizontalAdvance(cell); };
    QList<QTextOption::Tab> tabs;
    for (const int column : ColumnsOf(lines, width))
        tabs << QTextOption::Tab(column, QTextOption::LeftTab);
    option.setTabs(tabs);
    option.setTextDirection(tabs.isEmpty() ? Qt::LayoutDirectionAuto : Qt::LeftToRight);
    const int room = memo.width() - 2 * memo.frameWidth() - 2 * int(memo.document()->documentMargin()) - memo.verticalScrollBar()->sizeHint().width();
    double widest = 0;
    for (const QString &line : lines)
        widest = std::max(widest, RowsLayout::RoomFor(line, option, memo.fontMetrics(), room));
    auto *layout = dynamic_cast<RowsLayout *>(memo.document()->documentLayout());
    if (widest > room && !layout) {
        memo.document()->setDocumentLayout(layout = new RowsLayout(memo.document()));
        memo.setDocument(memo.document());          // it tells the layout how wide the field is
    }
    if (memo.document()->defaultTextOption().tabs() != tabs)
        memo.document()->setDefaultTextOption(option);
    if (layout && std::exchange(layout->widest, widest) != widest)
        emit layout->documentSizeChanged(layout->documentSize());
}
