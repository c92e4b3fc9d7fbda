#include "modules/journal/bookmemo_data.h"
#include "controls/richtext/richpreview.h"
#include "modules/journal/bookmemo_edit.h"
#include "modules/journal/bookmemo_overview.h"
#include "modules/journal/bookmemo_settings.h"
#include "modules/journal/notecolumns.h"
#include "modules/record/ownrecords.h"

QString CBMKeyword::GetValueText() const
{
    const TzvTerm &term = FrameData()->GetTerm(termID);
    if (values.isEmpty())               // who writes on behind a date makes a text of it, so it begins with the year at every desk
        return term.inputType == TermInput::Date ? termValue : term.ShownValue(termValue);
    QStringList names;
    for (const TermValue &value : values)
        names << value.termName;
    return names.join(',');
}

void BuildLevels(std::vector<CBMKeyword> &keywords)
{
    std::map<int, int> levels;
    for (CBMKeyword &keyword : keywords) {
        const auto parent = keyword.parent ? levels.find(*keyword.parent) : levels.end();
        keyword.level = parent == levels.end() ? 0 : parent->second + 1;
        levels.emplace(keyword.key, keyword.level);
    }
}

TZVBookMemoData::TZVBookMemoData(QObject *container)
    : RecordModule(container, module,
                   {.name = "BookMemo",
                    .records = RecordsOf(&ICaseBookMemo::GetNewCaseBookNote, &ICaseBookMemo::GetCaseBookNotes, &ICaseBookMemo::GetCaseBookNoteVersion,
                                         &ICaseBookMemo::SignCaseBookNote, &ICaseBookMemo::SaveCaseBookNote),
                    .icon = "note",
                    .dataSet = "Casebook",
                    .newAction = "act07CaseBookMemoNew",
                    .overviewAction = "act07CaseBookMemoOverView",
                    .caption = tr("Casebook note"),
                    .newHint = tr("New casebook note"),
                    .overview = tr("Casebook notes"),
                    .overviewHint = tr("Casebook notes overview"),
                    .overviewFrame = Make<TfrmBookMemoOverView>,
                    .editFrame = Make<TfrmBookMemoEditRV>,
                    .viewFrame = Make<TfrmBookMemoView>,
                    .miniFrame = Make<TfrmBookMemoMini>,
                    .settingsFrame = Make<TZVBookMemoSettingsFrame>})
{
    TZVBookMemoSettings::LoadStyles();
}

void TZVBookMemoData::PrivateUpdate(int value)
{
    if (value == TZVBookMemoSettings::saved)
        TZVBookMemoSettings::LoadStyles();
}

// The records

namespace {
bool IsBlank(const QString &text) { return text.trimmed().isEmpty(); }

// The first line of its text stands in the line of the keyword.
bool IsBeside(const CBMKeyword &keyword) { return !IsBlank(keyword.termName) && IsBlank(keyword.GetValueText()); }
}

std::vector<CaseBookMemo> TZVBookMemoData::Read(const RecordRows &rows) const
{
    std::vector<CaseBookMemo> notes = RecordModule::Read(rows);
    if (notes.size() != 1 || rows.children.isEmpty())
        return notes;
    std::vector<CBMKeyword> &keywords = notes.front().keywords = FromRows<CBMKeyword>(rows.children[0]);
    Recordset values = rows.children[1];
    values.SetSort("SortOrder");
    for (values.First(); !values.Eof(); values.Next()) {
        const auto keyword = std::ranges::find(keywords, values.Int("CBMKeyID"), &CBMKeyword::key);
        if (keyword != keywords.end())
            keyword->values << TermValue{values.Get<TermID>("TermID"), values.Text("TermName")};
    }
    BuildLevels(keywords);
    return notes;
}

// How a note is read

namespace {
struct ShownKeyword : CBMKeyword {
    QList<int> columns;                 // where the tabs of its text lead
};

// With cells beside it, it is a row of the table that such keywords form, and so are the lines below.
bool IsRow(const CBMKeyword &keyword)
{
    return IsBeside(keyword) && IsRow(keyword.text.section('\n', 0, 0), widestSharedCell);
}

QStringList RowsOf(const std::vector<CBMKeyword> &keywords)
{
    QStringList rows;
    for (const CBMKeyword &keyword : keywords)
        if (IsRow(keyword))
            rows << keyword.text.split('\n');
    return rows;
}

// Only so many cells stand beside a keyword.
std::vector<CBMKeyword> Folded(const std::vector<CBMKeyword> &keywords, qsizetype count)
{
    QStringList names;
    QList<qsizetype> cells;
    for (const CBMKeyword &keyword : keywords) {
        names << keyword.termName;
        cells << (IsBeside(keyword) && IsBlank(keyword.text) ? -1 : 0);
        for (const QString &line : IsRow(keyword) ? keyword.text.split('\n') : QStringList())
            cells.last() = std::max(cells.last(), line.count('\t') + 1);
    }
    std::vector<CBMKeyword> folded;
    for (const auto [row, first, length, isIndented] : FoldedRows(names, cells, count)) {
        folded.push_back(keywords[row]);
        if (cells[row] <= 0)
            continue;
        QStringList part;
        for (const QString &line : WithOwnTags(keywords[row].text.split('\n')))
            part << line.split('\t').mid(first, length).join('\t');
        while (first && !part.isEmpty() && part.last().isEmpty())
            part.removeLast();
        if (part.isEmpty()) {
            folded.pop_back();
            continue;
        }
        if (isIndented)
            part.replaceInStrings(QRegularExpression("^"), "\t");
        if (!part[0].contains('\t'))        // it stays a row
            part[0] += '\t';
        folded.back().text = part.join('\n');
    }
    return folded;
}

// The note in a column of that width, with its tables lined up.
std::vector<ShownKeyword> LaidOut(const CaseBookMemo &note, int room)
{
    std::vector<CBMKeyword> keywords = note.keywords;
    for (CBMKeyword &keyword : keywords) {
        keyword.text.remove('\r');
        if (const QString value = keyword.GetValueText(); value.contains('\t')) {        // a row like others
            keyword.text.prepend(keyword.text.isEmpty() ? value : value + '\n');
            keyword.termValue.clear();
            keyword.values.clear();
        }
    }
    const std::vector<CBMKeyword> whole = keywords;
    for (qsizetype cells = ColumnsOf(RowsOf(whole)).size(); cells >= 0 && TableWidth(RowsOf(keywords)) > room; --cells)
        keywords = Folded(whole, cells);
    const QStringList rows = RowsOf(keywords);
    const QList<int> shared = ColumnsOf(rows);
    std::vector<ShownKeyword> shown;
    for (const CBMKeyword &keyword : keywords) {
        shown.push_back({keyword, shared});
        if (IsRow(keyword))
            continue;
        const QStringList lines = FoldedTable(WithOwnTags(keyword.text.split('\n')), room);
        shown.back().text = lines.join('\n');
        shown.back().columns = ColumnsOf(lines);
        // What follows a sentence stands below no cell of the others.
        if (IsBeside(keyword) && lines[0].contains('\t') && lines.filter("\t").size() == 1)
            shown.back().columns = {std::max(shown.back().columns.value(0), TableWidth(rows))};
    }
    return shown;
}

// Tagged text as one paragraph, its lines as further ones. A text can have several attributes at a time, but a style shows one: what is
// crossed out must never pass for valid.
void RenderTaggedText(TRichView &view, const ShownKeyword &keyword, int para, bool deleted)
{
    static const QRegularExpression tags("<(/?)(em|link|sub|sup|strike)>|\\t");
    static const QHash<QString, int> styles{{"em", rtEmphasized}, {"link", rtLink}, {"sub", rtSubscript}, {"sup", rtSuperscript}, {"strike", rtStrikeOut}};
    const QString &text = keyword.text;
    RichWriter writer = view.Writer();
    if (!keyword.columns.isEmpty()) {
        RichStyleSheet &sheet = view.Document().Sheet();
        RichParaStyle style = sheet.para[para];
        style.tabs = keyword.columns;
        para = sheet.ParaLike(style, para);
    }
    QStringList open;
    int next = para;                    // of the next piece; -1 goes on in the line
    auto style = [&] { return deleted || open.contains("strike") ? int(rtStrikeOut) : open.isEmpty() ? int(rtText) : styles[open.last()]; };
    auto add = [&](const QString &run) {
        const QStringList lines = run.split('\n');
        for (int i = 0; i < lines.size(); ++i) {
            if (i)
                next = para;
            if (lines[i].isEmpty() && (i + 1 == lines.size() || next < 0))
                continue;
            writer.AddText(lines[i], style(), next);
            next = -1;
        }
    };
    qsizetype from = 0;
    for (auto tag = tags.globalMatch(text); tag.hasNext();) {
        const QRegularExpressionMatch match = tag.next();
        add(text.mid(from, match.capturedStart() - from));
        from = match.capturedEnd();
        if (match.captured() == "\t") {
            writer.AddTab(style(), next);
            next = -1;
        } else if (match.captured(1).isEmpty()) {
            open << match.captured(2);
        } else if (const qsizetype last = open.lastIndexOf(match.captured(2)); last >= 0) {
            open.removeAt(last);
        }
    }
    add(text.mid(from));
}
}

void WriteNote(TRichView &view, const CaseBookMemo &note, int page)
{
    RichStyleSheet &sheet = view.Document().Sheet();
    const auto settings = TZVBookMemoSettings::Load();
    // A keyword without value and text has a line of its own, as has a whole sentence; others share it with what follows.
    struct Heading {
        int style, para;
    };
    std::map<int, Heading> headings;    // by the keys of the keywords
    constexpr int margins = 8, widestColumn = printedPage / 2;
    int column = settings.keyWordValueIndent;
    for (const CBMKeyword &keyword : note.keywords) {
        RichParaStyle para = sheet.para[rpKeywordName];
        para.name = "KeyWordName_Indent" + QString::number(keyword.level);
        para.left += keyword.level * settings.keyWordIndent;
        const int style = rtLevel1 + std::min(keyword.level, 3);
        const int end = para.left + QFontMetrics(sheet.Font(style)).horizontalAdvance(keyword.termName);
        const bool isTooLong = column < end + 5 && end + 20 > widestColumn;
        if (isTooLong || (IsBlank(keyword.GetValueText()) && IsBlank(keyword.text)))
            para.after = 0;
        headings[keyword.key] = {style, sheet.ParaLike(para, rpKeywordName)};
        if (column < end + 5 && !isTooLong)     // the longest keyword makes room for itself
            column = end + 20;
    }
    auto inColumn = [&](int style) {
        RichParaStyle para = sheet.para[style];
        para.left = column;
        return sheet.ParaLike(para, style);
    };
    const int valuePara = inColumn(rpKeywordValue), textPara = inColumn(rpKeywordInfo);

    // Larger letters widen the columns.
    const double letters = sheet.BlockFormat(rpKeywordInfo).tabPositions()[0].position / sheet.para[rpKeywordInfo].tabs[0];
    RichWriter writer = view.Writer();
    writer.AddText(note.title, rtTitle, valuePara);
    for (const ShownKeyword &keyword : LaidOut(note, int((page - margins - column) / letters))) {
        const bool isPlain = IsBlank(keyword.termName);
        if (!isPlain)
            writer.AddText(keyword.termName, headings[keyword.key].style, headings[keyword.key].para);
        if (!IsBlank(keyword.GetValueText()))
            writer.AddText(keyword.GetValueText(), rtValue, valuePara);
        RenderTaggedText(view, keyword, isPlain ? int(rpStandAlone) : textPara, false);
    }
}

void TZVBookMemoData::Preview(const CaseBookMemo &note, TfrmDataRowPreViewRich &preview)
{
    preview.BeginText();
    constexpr int insideAnother = 520;  // there is less room
    WriteNote(*preview.RichView1, note, preview.parentWidget() ? printedPage : insideAnother);
}

// In the casebook each keyword has a line of the table, and its colours are those of whoever reads.
void TZVBookMemoData::Entry(const CaseBookMemo &note, IDataRow &entry)
{
    TRichView view;
    view.Writer().AddText(note.title, note.deleted ? rtStrikeOut : rtTitle, rpTitleJournal);
    entry.AddRichText(Info().caption, false, view);
    bool below = false;                 // the line above has a keyword
    for (const ShownKeyword &keyword : LaidOut(note, casebookRoom)) {
        view.Clear();
        if (std::exchange(below, !IsBlank(keyword.termName)) && !below)
            view.Writer().AddRule(QColor("#C0C0C0"), rpInfoJournal);
        if (!IsBlank(keyword.GetValueText()))
            view.Writer().AddText(keyword.GetValueText(), note.deleted ? rtStrikeOut : rtValue, rpValueJournal);
        RenderTaggedText(view, keyword, below ? rpInfoJournal : rpStandAlone, note.deleted);
        entry.AddRichText(QString(std::max(0, keyword.level - 1), '\t') + keyword.termName, keyword.level > 0, view);
    }
}

Recordset TZVBookMemoData::PrintFields(const RecordRows &records) const
{
    return PrintTable<CaseBookMemo>(Read(records), {{"Title", FieldType::String, 100, [](const CaseBookMemo &note) { return note.title; }},
                                                    {"MemoText", FieldType::Blob, 0, [](const CaseBookMemo &note) {
                                                         TRichView view;
                                                         WriteNote(view, note);
                                                         return view.Document().SaveRTF();
                                                     }}});
}

#include "moc_bookmemo_data.cpp"
