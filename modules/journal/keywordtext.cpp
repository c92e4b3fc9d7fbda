#include "modules/journal/keywordedit.h"
#include "controls/richtext/copiedtext.h"
#include "modules/journal/notecolumns.h"

// Tagged text: how a note's text is stored, copied and loaded.

const char TZVKeyWordRVEdit::CF_KEYWORDTEXT[] = "application/x-cf-keywordtext";

const TKeywordTagStrings HTMLTagStrings{"&nbsp;&nbsp;", "<br>", "<p>", "</p>", "<strong>", "</strong>", "", "", "", "",
    "<em>", "</em>", "<sup>", "</sup>", "<sub>", "</sub>", "<del>", "</del>", "", "", "", ""};
const TKeywordTagStrings KeywordTextTagStrings{"\t", "\n", "", "\r\n", "<Keyword>", "</Keyword>", "", "", "", "",
    "<em>", "</em>", "<sup>", "</sup>", "<sub>", "</sub>", "<strike>", "</strike>", "<ID>", "</ID>", "<ValueType>", "</ValueType>"};
const TKeywordTagStrings NoteTagStrings{"\t", "\r\n", "", "", "", "", "", "", "", "",
    "<em>", "</em>", "<sup>", "</sup>", "<sub>", "</sub>", "<strike>", "</strike>"};

namespace {
using Attributes = TZVKeyWordRVEdit::FontAttributes;

// In the order in which their tags are written.
constexpr std::pair<bool Attributes::*, int> attributeTags[] = {{&Attributes::emphasized, ktEmphasizedOpen}, {&Attributes::strikeout, ktStrikeoutOpen},
    {&Attributes::superscript, ktSuperscriptOpen}, {&Attributes::subscript, ktSubscriptOpen}};

QString CloseTags(Attributes &state, const Attributes &next, const TKeywordTagStrings &tags)
{
    QString text;
    for (const auto &[attribute, tag] : attributeTags)
        if (state.*attribute && !(next.*attribute)) {
            text += tags[tag + 1];
            state.*attribute = false;
        }
    return text;
}

QString OpenTags(Attributes &state, const Attributes &next, const TKeywordTagStrings &tags)
{
    QString text;
    for (const auto &[attribute, tag] : attributeTags)
        if (next.*attribute && !(state.*attribute))
            text += tags[tag];
    state = next;
    return text;
}

// A typed "<sub>" is no tag. It is parted by a closing tag that ends nothing here, which every reader of a note leaves out.
QString Typed(QString text, const TKeywordTagStrings &tags, bool isSuperscript = false)
{
    static const QRegularExpression tag("<(?=/?(em|link|sub|sup|strike|Keyword|ID|ValueType)>)");
    return text.replace(tag, '<' + tags[isSuperscript ? ktSubscriptClose : ktSuperscriptClose]);
}

QString Enclosed(const TKeywordTagStrings &tags, int open, const QString &text)
{
    return text.isEmpty() ? text : tags[open] + text + tags[open + 1];
}

// Cuts a tagged text into tags and what stands between them.
class TagReader {
public:
    TagReader(const QString &text, const TKeywordTagStrings &tags) : text_(text), tags_(tags) {}

    bool AtEnd() const { return at_ >= text_.size(); }
    int Next(QString &piece)            // the tag, or -1 for a text
    {
        piece.clear();
        if (const int tag = TagAt(at_); tag >= 0) {
            at_ += tags_[tag].size();
            return tag;
        }
        const qsizetype from = at_;
        while (!AtEnd() && TagAt(at_) < 0)
            ++at_;
        piece = text_.mid(from, at_ - from);
        return -1;
    }

private:
    int TagAt(qsizetype at) const
    {
        for (int tag = 0; tag < ktCount; ++tag)
            if (!tags_[tag].isEmpty() && tags_[tag][0] == text_[at] && QStringView(text_).mid(at).startsWith(tags_[tag]))
                return tag;
        return -1;
    }

    const QString &text_;
    const TKeywordTagStrings &tags_;
    qsizetype at_ = 0;
};
}

QString TZVKeyWordRVEdit::GetValueTaggedTextByOffset(int i, int start, int end) const
{
    const TParagraph &para = Paragraphs(i);
    const TKeywordTagStrings &tags = KeywordTagStrings;
    const int first = para.IsValid ? para.FirstLineEndItemNo + 1 : para.ValueItemNo;
    QString text;
    Attributes state;
    for (int n = first; n <= para.LastItemNo; ++n) {
        const RichItem &item = Item(n);
        const Attributes own = GetItemAttributes(n);
        const int offset = item.position - Item(para.FirstItemNo).position + 1;
        // The break behind a valid value belongs to neither of them.
        if (item.lineBreak && offset - 1 >= start && offset - 1 < end && !(para.IsValid && n == first))
            text += CloseTags(state, own, tags) + tags[ktLineBreak];
        const int from = std::max(offset, start), to = std::min(offset + item.Length(), end);
        if (from < to)
            text += CloseTags(state, own, tags) + OpenTags(state, own, tags)
                + (IsTabItem(n) ? tags[ktTab] : Typed(item.text.mid(from - offset, to - from), tags, own.superscript));
    }
    return text + CloseTags(state, {}, tags);
}

QString TZVKeyWordRVEdit::GetParaTaggedTextByOffset(int i, int start, int end) const
{
    if (i < 0 || i >= ParagraphCount())
        throw EListError(tr("ParaNo out of bounds in TZVKeywordRVEdit.GetParaTaggedTextByOffset( %1 );").arg(i));
    const TParagraph &para = paragraphs_[i];
    const TKeywordTagStrings &tags = KeywordTagStrings;
    int passed = 0;                     // characters before the next piece
    auto covers = [&] { return start <= passed + 1 && passed + 1 < end; };
    auto cut = [&](const QString &text) {
        const int from = std::max(start - passed - 1, 0), to = std::min<int>(end - passed - 1, int(text.size()));
        passed += int(text.size());
        return from < to ? text.mid(from, to - from) : QString();
    };
    QString text;
    if (para.IsKeyword()) {
        for (; passed < para.Level - 1; ++passed)
            text += covers() ? tags[ktTab] : QString();
        const QString keyword = cut(para.Keyword);
        QString properties;
        if (keyword == para.Keyword)
            properties = Enclosed(tags, ktIDOpen, tags[ktIDOpen].isEmpty() ? QString() : QString::number(para.KeywordProp.TermID))
                + Enclosed(tags, ktValueTypeOpen, tags[ktValueTypeOpen].isEmpty() ? QString() : KeywordValueTypeToString(para.KeywordProp.ValueType));
        text += keyword.isEmpty() ? keyword : tags[ktKeywordOpen] + properties + Typed(keyword, tags) + tags[ktKeywordClose];
        text += covers() ? tags[ktTab] : QString();
        ++passed;
    }
    if (para.IsValid) {
        text += Enclosed(tags, ktValueOpen, Typed(cut(GetFirstLineText(i)), tags));
        if (para.FirstLineEndItemNo < para.LastItemNo && covers())
            text += tags[ktLineBreak];
    }
    return text + Enclosed(tags, ktTextOpen, GetValueTaggedTextByOffset(i, start, end));
}

QString TZVKeyWordRVEdit::GetParaTaggedText(int i) const
{
    return KeywordTagStrings[ktParaOpen] + GetParaTaggedTextByOffset(i) + KeywordTagStrings[ktParaClose];
}

QString TZVKeyWordRVEdit::GetParaPlainText(int i) const
{
    return RichViewEdit->document()->findBlockByNumber(i).text().replace(QChar::LineSeparator, '\n') + "\r\n";
}

QString TZVKeyWordRVEdit::GetRangeTaggedText(TParaPos start, TParaPos end) const
{
    if (end < start)
        std::swap(start, end);
    QString text;
    for (int k = std::max(start.Para, 0); k <= std::min(end.Para, ParagraphCount() - 1) && start != end; ++k) {
        const int from = k == start.Para ? std::max(start.Offset, 1) : 1;
        const QString part = GetParaTaggedTextByOffset(k, from, k == end.Para ? end.Offset : wholePara);
        const bool opens = from == 1 && (k < end.Para || !part.isEmpty());
        text += (opens ? KeywordTagStrings[ktParaOpen] : QString()) + part + (k < end.Para ? KeywordTagStrings[ktParaClose] : QString());
    }
    return text;
}

QString TZVKeyWordRVEdit::GetSelectionTaggedText() const
{
    const auto [start, end] = GetParaSelection();
    return GetRangeTaggedText(start, end);
}

void TZVKeyWordRVEdit::ReadTagged(const QString &text, const TKeywordTagStrings &tags, RichPieces &pieces)
{
    TagReader reader(text, tags);
    Attributes state;
    bool paragraphs = false;            // a paragraph tag has been read
    for (QString piece; !reader.AtEnd();) {
        const int tag = reader.Next(piece);
        if (tag < 0) {
            pieces.Text(piece, StyleWith(state));
        } else if (tag == ktTab) {
            pieces.Tab();
        } else if (tag == ktLineBreak) {
            pieces.LineBreak();
        } else if (tag == ktParaOpen || tag == ktParaClose) {
            if (tag == ktParaOpen ? paragraphs : tags[ktParaOpen].isEmpty())
                pieces.Paragraph();
            paragraphs = true;
        } else if (tag == ktKeywordOpen) {
            QString keyword, id;
            for (int inner = -1, element = -1; !reader.AtEnd() && inner != ktKeywordClose;) {
                inner = reader.Next(piece);
                if (inner >= 0)
                    element = inner;
                else if (element == ktIDOpen)
                    id += piece;
                else if (element != ktValueTypeOpen)        // the owner knows the type
                    keyword += piece;
            }
            pieces.Text(keyword, 0, id.toInt());
        } else {
            for (const auto &[attribute, open] : attributeTags)
                if (tag == open || tag == open + 1)
                    state.*attribute = tag == open;
        }
    }
}

void TZVKeyWordRVEdit::InsertKeywordTaggedText(const QString &text)
{
    RichPieces pieces;
    ReadTagged(text, KeywordTagStrings, pieces);
    if (!text.isEmpty())
        RichViewEdit->Insert(pieces.Take());
}

void TZVKeyWordRVEdit::LoadTaggedParagraphs(const TParaRecs &records, int &first, bool replaceAll, int &after)
{
    // Keywords and values are put in as they are: a "<" in them is no tag. Only the free text is tagged.
    TKeywordTagStrings tags = KeywordTagStrings;
    for (int tag : {ktParaOpen, ktParaClose, ktKeywordOpen, ktKeywordClose})
        tags[tag].clear();
    RichPieces pieces;
    const TParaPos caret = GetCaretParaPos();
    const bool atEnd = !replaceAll && caret.Offset > 1 && caret.Para + 1 >= ParagraphCount();
    first = replaceAll ? 0 : caret.Para + (caret.Offset > 1);
    after = first + int(records.size());
    if (atEnd)
        pieces.Paragraph();
    QList<TParagraph> known;
    for (const TParaRec &record : records) {
        const bool isKeyword = record.Level > 0 && !record.Keyword.trimmed().isEmpty();
        if (isKeyword) {
            for (int tab = 1; tab < record.Level; ++tab)
                pieces.Tab();
            known << TParagraph{.Keyword = QString(record.Keyword).replace(QRegularExpression("[\\x00-\\x1f\\x{2028}\\x{2029}\\x{fffc}]+"), " "),
                                .Level = record.Level, .KeywordProp = {record.ValueType, record.TermID}};
            pieces.Text(known.last().Keyword, 0, record.TermID);
            pieces.Tab();
        }
        pieces.Text(record.Value);
        if (!record.Value.isEmpty() && !record.Text.isEmpty())
            pieces.LineBreak();
        ReadTagged(record.Text, tags, pieces);
        pieces.Paragraph();
    }
    RichViewEdit->Update([&] {
        if (replaceAll)
            RichViewEdit->selectAll();
        else
            SetCaretParaPos(atEnd ? TParaPos{caret.Para, wholePara} : TParaPos{first, 1});
        // The keywords are read as if they had stood here before, so their properties are not asked for.
        paragraphs_ = (replaceAll ? QList<TParagraph>() : paragraphs_.mid(0, first)) + known + (replaceAll ? QList<TParagraph>() : paragraphs_.mid(first));
        RichViewEdit->Insert(pieces.Take());
    });
    RichViewEdit->setFocus();
}

bool TZVKeyWordRVEdit::CanPaste(const QMimeData &data) const
{
    return (data.hasText() && PasteOptions & (poPasteText | poPasteUnicodeText)) || (data.hasFormat(CF_KEYWORDTEXT) && PasteOptions & poPasteKeywordText)
        || (PasteOptions & poPasteRTF && (data.hasFormat("text/rtf") || data.hasFormat("application/rtf")));
}

bool TZVKeyWordRVEdit::CanPaste() const
{
    return !GetReadOnly() && QApplication::clipboard()->mimeData() && CanPaste(*QApplication::clipboard()->mimeData());
}

void TZVKeyWordRVEdit::EditCopy(QMimeData &data)
{
    if (!(CopyOptions & (coCopyText | coCopyUnicodeText)))
        data.removeFormat("text/plain");
    if (!(CopyOptions & coCopyRTF)) {
        data.removeFormat("text/rtf");
        data.removeFormat("application/rtf");
    }
    if (!HasSelection())
        return;
    if (data.hasText()) {
        // A name below a keyword is indented by blanks: behind a tab its value would stand one column too far, below the next day.
        QStringList lines = data.text().split('\n');
        const auto selection = GetParaSelection();
        int offset = std::min(selection.first, selection.second).Offset;
        // So are the results of a copied part that begins behind its name.
        static const QRegularExpression cell("[^\\t]");
        const int first = std::min(selection.first, selection.second).Para;
        const qsizetype added = lines[0].indexOf(cell) - RichViewEdit->document()->findBlockByNumber(first).text().mid(offset - 1).indexOf(cell);
        lines[0].remove(0, std::clamp<qsizetype>(GetLevel(first) - 1, 0, std::max<qsizetype>(0, added)));
        for (int i = std::min(selection.first, selection.second).Para, line = 0; i < ParagraphCount() && line < lines.size(); ++i, offset = 1) {
            const qsizetype tabs = std::clamp<qsizetype>(GetLevel(i) - offset, 0, lines[line].size());      // none of a line that is not copied
            lines[line].replace(0, tabs, QString(2 * tabs, ' '));
            const int below = int(RichViewEdit->document()->findBlockByNumber(i).text().mid(offset - 1).count(QChar::LineSeparator));
            for (int row = line + 1; GetLevel(i) && LinesOf(i)[0].contains('\t') && row <= line + below && row < lines.size(); ++row)
                if (lines[row].contains('\t'))          // it stands below the results, not below the name
                    lines[row].prepend('\t');
            line += 1 + below;
            if (below && line < lines.size() && lines[line - 1].contains('\t'))       // the next keyword is no row of this table
                lines.insert(line++, QString());
        }
        data.setText(lines.join('\n'));
    }
    if (!(CopyOptions & coCopyKeywordText))
        return;
    const TKeywordTagStrings saved = std::exchange(KeywordTagStrings, KeywordTextTagStrings);
    const auto back = qScopeGuard([&] { KeywordTagStrings = saved; });
    const QString text = GetSelectionTaggedText() + QString(2, QChar());
    QByteArray bytes;
    for (QChar c : text)
        bytes += char(c.unicode() & 0xff), bytes += char(c.unicode() >> 8);
    data.setData(CF_KEYWORDTEXT, bytes);
}

void TZVKeyWordRVEdit::EditPaste(const QMimeData &data)
{
    RichPieces pieces;
    // What was copied from within a row begins with the tabs before it. Where no keyword stands in front, its first day would become one.
    const QString copied = data.text().section('\n', 0, 0);
    const int kind = GetCaretPositionKind();
    const bool isPartOfTable = copied.startsWith('\t') && data.text().contains('\n') && kind > 4;
    // Behind a keyword the days of a whole table would stand above the results of the next ones: there it becomes its text.
    const bool isTextOfKeyword = !copied.startsWith('\t') && copied.count('\t') > 1 && data.text().contains('\n') && kind > 1 && kind < 5;
    if (data.hasFormat(CF_KEYWORDTEXT) && PasteOptions & poPasteKeywordText && !isPartOfTable && !isTextOfKeyword) {
        const QByteArray bytes = data.data(CF_KEYWORDTEXT);
        QString text;
        for (qsizetype i = 0; i + 1 < bytes.size() && (bytes[i] || bytes[i + 1]); i += 2)
            text += QChar(uchar(bytes[i]), uchar(bytes[i + 1]));
        ReadTagged(text, KeywordTextTagStrings, pieces);
    } else if ((isTextOfKeyword && data.hasFormat(CF_KEYWORDTEXT)) || !(PasteOptions & poPasteRTF) || !ReadRTF(data, pieces, isTextOfKeyword)) {
        if (PasteOptions & (poPasteText | poPasteUnicodeText))
            ReadPlain(PlainText(data), pieces);
    }
    if (const QList<RichItem> items = pieces.Take(); !items.isEmpty())      // or the selection would be gone for nothing
        RichViewEdit->Insert(items);
}

// The rows of a table stay together as lines. As keywords they would leave what stands above their columns.
void TZVKeyWordRVEdit::BeginRow(RichPieces &pieces) const
{
    if (RichViewEdit->document()->characterAt(RichViewEdit->GetCaret().From() - 1) != QChar::LineSeparator)
        pieces.LineBreak();
}

// Which lines of a text go on in the paragraph of the line before. At a keyword all do, or they would leave it. Without one above it, or with
// results below, a line that begins with a tab is no sub-keyword but the head of a table. Copied records have an empty line between what stood
// beside different keywords.
QList<bool> TZVKeyWordRVEdit::FindRows(const QStringList &lines) const
{
    const int kind = GetCaretPositionKind();
    const bool isOfKeyword = kind >= 2 && kind <= 4 && lines.join('\n').trimmed().contains('\n');
    QList<bool> rows;
    const auto isWithinTable = [&] {    // a heading or an empty line: results of several days follow soon, without days of their own
        const QStringList next = lines.mid(rows.size(), 3).filter("\t");
        return !next.isEmpty() && !next[0].startsWith('\t') && next[0].count('\t') > 1;
    };
    bool isRow = false, hasKeyword = false;
    for (const QString &line : lines) {
        const bool hasTab = line.contains('\t');
        isRow = isOfKeyword || (isRow && (hasTab || isWithinTable()))
            || (lines.size() > 1 && line.startsWith('\t') && (!hasKeyword || HasResultsBelow(lines, rows.size())));
        hasKeyword = !line.isEmpty() && (hasKeyword || (hasTab && !isRow));
        rows << isRow;
    }
    return rows;
}

void TZVKeyWordRVEdit::ReadPlain(QString text, RichPieces &pieces) const
{
    // The tab behind a bullet would make it a keyword. A dash or a plus can be a result as well: in a row of a table it is one.
    static const QRegularExpression bullet("^(\\t*[•·§◦▪▫●○■□‣\\p{Co}]|[^\\pL\\pN\\s](?=\\t[^\\t\\n]*$))\\t", QRegularExpression::MultilineOption);
    text.replace("\r\n", "\n").replace('\r', '\n');
    const bool isCell = !text.trimmed().contains('\n') && RichViewEdit->document()->characterAt(RichViewEdit->GetCaret().From() - 1) == '\t';
    if (!isCell)
        text.replace(bullet, "\\1 ");
    QStringList lines = text.split('\n');
    const QList<bool> rows = FindRows(lines);
    while (rows[lines.size() - 1] && lines.size() > 1 && lines.last().trimmed().isEmpty())
        lines.removeLast();
    // as where plain text is written
    OneTabAColumnByHand(lines, [](const QString &cell) { return int(cell.size()); }, [](int, int place) { return (place / 8 + 1) * 8; });
    // In the copy of a note a name below a keyword is indented by blanks.
    static const QRegularExpression name("^(\\t*|(?:  )+)(?=\\S[^\\t]*\\t)");
    const TParaPos place = ParaPos(RichViewEdit->GetCaret().From());
    const bool isStart = place.Offset == 1;
    qsizetype level = 0, missing = 0;   // of the keyword above; levels that were not copied
    for (int i = place.Para - isStart; i >= 0 && !level; --i)
        level = GetLevel(i);
    for (int i = !isStart; i < lines.size(); ++i)
        if (const QRegularExpressionMatch match = name.match(lines[i]); match.hasMatch() && !rows[i]) {
            const qsizetype indent = match.capturedLength(), blanks = lines[i].startsWith(' ') ? indent : 0;
            missing = blanks ? std::max(missing, blanks / 2 - level) : 0;
            const qsizetype tabs = blanks ? std::max<qsizetype>(0, blanks / 2 - missing) : indent;
            lines[i].replace(0, indent, QString(tabs, '\t'));
            level = tabs + 1;
        }
    for (int i = 0; i < lines.size(); ++i) {
        if (i)
            rows[i] ? pieces.LineBreak() : pieces.Paragraph();
        else if (rows[i] && !lines.filter("\t").isEmpty())
            BeginRow(pieces);
        pieces.Text(lines[i]);
    }
}

// The rows of tables, where each cell has its place, are none of the lines that have to be understood.
static QStringList CopiedLines(const RichDocument &document)
{
    QStringList lines;
    for (QTextBlock block = document.begin(); block.isValid(); block = block.next())
        lines << (document.Sheet().para.value(block.blockFormat().intProperty(RichDocument::StyleNumber)).name == tableRow ? QString("-") : block.text());
    return lines;
}

// One tab a column, as in a note.
static void LineUpCells(RichDocument &document, const QByteArray &rtf)
{
    static const QRegularExpression distance("\\\\deftab(\\d+)"), tabs("\t+");
    const int twips = distance.match(QString::fromLatin1(rtf)).captured(1).toInt(), usual = std::max((twips ? twips : 720) / 15, 1);
    QStringList lines = CopiedLines(document);
    const QStringList before = lines;
    OneTabAColumnByHand(lines, [](const QString &cell) { return QFontMetrics(QApplication::font()).horizontalAdvance(cell); }, [&](int line, int place) {
        for (const QTextOption::Tab &tab : document.findBlockByNumber(line).blockFormat().tabPositions())
            if (tab.position > place)
                return int(tab.position);
        return (place / usual + 1) * usual;
    });
    for (int i = 0; i < lines.size(); ++i) {
        if (lines[i] == before[i])
            continue;
        QList<QRegularExpressionMatch> runs;
        for (auto run = tabs.globalMatch(before[i]); run.hasNext();)
            runs << run.next();
        auto now = tabs.globalMatch(lines[i]);
        QList<qsizetype> counts;
        while (now.hasNext())
            counts << now.next().capturedLength();
        for (qsizetype n = runs.size() - 1; n >= 0; --n) {
            QTextCursor at(document.findBlockByNumber(i));
            at.setPosition(at.position() + int(runs[n].capturedStart()));
            const QTextCharFormat format = at.charFormat();
            at.setPosition(at.position() + int(runs[n].capturedLength()), QTextCursor::KeepAnchor);
            at.insertText(QString(counts.value(n), '\t'), format);
        }
    }
}

// Of foreign text a note keeps the attributes that it can store. An own text with tables is better taken as plain text, where the cells are.
bool TZVKeyWordRVEdit::ReadRTF(const QMimeData &data, RichPieces &pieces, bool isTextOfKeyword)
{
    const QByteArray rtf = CopiedRTF(data);
    if (rtf.isEmpty())
        return false;
    RichStyleSheet sheet;
    sheet.text << RichTextStyle();
    sheet.para << RichParaStyle();
    RichDocument document(nullptr, &sheet);
    rtf.contains(ownRTF) ? document.LoadRTF(rtf) : ReadRTFAsLines(rtf, document);
    // In the copy of a note that is read, the lines below a row do not begin with its tab, as they do in plain text.
    const bool isCopiedNote = document.begin().blockFormat().textIndent() < 0;
    if (!document.Tables().isEmpty() || document.toPlainText().trimmed().isEmpty() || (isTextOfKeyword && isCopiedNote))
        return false;
    LineUpCells(document, rtf);
    // In a copy of a note that is read, a keyword hangs out to the left, and the lines below it are paragraphs in the column of its value.
    int column = 0;
    const QList<bool> rows = FindRows(CopiedLines(document));
    int block = -1;
    const QList<RichItem> items = document.Items();
    for (qsizetype n = 0; n < items.size(); ++n) {
        const RichItem &item = items[n];
        const RichTextStyle style = sheet.text.value(item.style);
        if (item.paraStart) {
            const RichParaStyle para = sheet.para.value(item.para);
            const auto next = std::find_if(items.begin() + n + 1, items.end(), [](const RichItem &i) { return i.paraStart; });
            const bool hasTab = std::any_of(items.begin() + n, next, [](const RichItem &i) { return i.kind == RichItem::Tab; });
            const bool isRow = rows[++block] || para.name == tableRow,
                isLine = para.first >= 0 && (isRow || (para.left > 0 && (hasTab || para.left == column)));
            column = para.first < 0 || isLine ? para.left : 0;
            if (n)
                isLine ? pieces.LineBreak() : pieces.Paragraph();
            else if (isLine && hasTab && next != items.end())
                BeginRow(pieces);
        } else if (item.lineBreak) {
            pieces.LineBreak();
        }
        if (item.kind == RichItem::Tab)
            pieces.Tab();
        else
            pieces.Text(item.text, StyleWith({style.bold && style.background == QColor("#FFFF00"), style.strikeOut, style.shift > 0, style.shift < 0}));
    }
    return true;
}
