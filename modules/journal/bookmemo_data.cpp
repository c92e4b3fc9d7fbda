#include "modules/journal/bookmemo_data.h"
#include "controls/richtext/richpreview.h"
#include "modules/journal/bookmemo_edit.h"
#include "modules/journal/bookmemo_overview.h"
#include "modules/journal/bookmemo_settings.h"

QString CBMKeyword::GetValueText() const
{
    QStringList names;
    for (const TermValue &value : values)
        names << value.termName;
    return values.isEmpty() ? termValue : names.join(',');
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

static RecordRows Joined(const ICaseBookMemo::Note &note)
{
    return {note[0], {note[1], note[2]}};
}

RecordRows TZVBookMemoData::NewRow()
{
    RecordRows note = Joined(Ask(&ICaseBookMemo::GetNewCaseBookNote));
    note.Append();
    WriteHead(note);
    note.Set("TabWidth", TdmRichViewStyle::RVStyle().para[rpKeywordInfo].tabs[0]);
    note.Post();
    return note;
}

RecordRows TZVBookMemoData::GetRows()
{
    return OfPatient(&ICaseBookMemo::GetCaseBookNotes);
}

RecordRows TZVBookMemoData::GetRow(DataRowID id, int version)
{
    return Joined(version == -1 ? Ask(&ICaseBookMemo::GetCaseBookNote, id) : Ask(&ICaseBookMemo::GetCaseBookNoteVersion, id, version));
}

DataRowID TZVBookMemoData::SaveRows(const RecordRows &rows)
{
    return Ask(&ICaseBookMemo::SaveCaseBookNote, rows, rows.children.value(0), rows.children.value(1));
}

void TZVBookMemoData::SignRow(DataRowID id, int version)
{
    Ask(&ICaseBookMemo::SignCaseBookNote, id, version);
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
    // Older notes do not tell either that a table began below its keyword. Beside it the days would leave their columns.
    for (CBMKeyword &keyword : keywords)
        if (!notes.front().tabWidth && !keyword.termName.isEmpty() && keyword.GetValueText().isEmpty() && keyword.text.contains('\n')
            && keyword.text.section('\n', 0, 0).contains('\t'))
            keyword.text.prepend("\r\n");
    return notes;
}

// How a note is read

namespace {
bool IsBlank(const QString &text) { return text.trimmed().isEmpty(); }

// A table stands as its writer saw it. With the wider tabs of today, results of an older note would move below another day.
int AsWritten(RichStyleSheet &sheet, const CaseBookMemo &note, int para)
{
    RichParaStyle style = sheet.para[para];
    for (int &stop : style.tabs)
        stop = stop / sheet.para[rpKeywordInfo].tabs[0] * note.TabWidth();
    if (para == rpStandAlone) {
        const auto settings = TZVBookMemoSettings::Load();
        style.tabs = TZVKeyWordRVEdit::PlainTabs(settings.keyWordIndent, settings.keyWordValueIndent, note.TabWidth());
    }
    return sheet.ParaLike(style, para);
}

// The first line of its text stands in the line of the keyword.
bool IsBeside(const CBMKeyword &keyword) { return !IsBlank(keyword.termName) && IsBlank(keyword.GetValueText()); }

// The lines of a table. Where they are written, a tab leads from every label to the same column: it must do so here too, or the
// result of one day is read as that of another. Only beside the keyword the cells of a line stand closer together.
int ParaOfTable(RichStyleSheet &sheet, const CBMKeyword &keyword, int para)
{
    static const QRegularExpression tags("</?(em|link|sub|sup|strike)>");
    constexpr int widestLabel = 340, printed = 420;         // beside the keywords, on paper
    QFont largest = sheet.Font(rtText);             // what one reader is shown is kept for others, who may have chosen larger letters
    largest.setPointSize(13);
    const QFontMetrics font(largest), written(QApplication::font()), shown(sheet.Font(rtText));
    RichParaStyle style = sheet.para[para];
    const int tab = style.tabs[1] - style.tabs[0];
    int column = style.tabs[0], distance = tab;
    struct Cell {
        int written, largest, shown;
    };
    std::vector<Cell> widths;                       // of the results
    int stops = 0, last = 0;                        // of the longest line, and the width of what stands at its end
    const QStringList lines = QString(keyword.text).remove(tags).remove('\r').split('\n');
    for (int i = 0; i < lines.size(); ++i) {
        QStringList cells = lines[i].split('\t');
        if (cells.size() < 2)
            continue;
        if (i || !IsBeside(keyword)) {
            int reached = 0;
            for (const QString &cell : cells.mid(1, cells.size() - 2)) {
                widths.push_back({written.horizontalAdvance(cell), font.horizontalAdvance(cell), shown.horizontalAdvance(cell)});
                reached += widths.back().written / tab + 1;
            }
            stops = std::max(stops, reached);
            last = std::max(last, font.horizontalAdvance(cells.last()));
            cells.resize(1);
        }
        // Without a keyword the first column is narrow, and who saw a label reach beyond it has lined up the other rows by hand.
        if (IsBlank(keyword.termName) && written.horizontalAdvance(cells[0]) >= style.tabs[0])
            return para;
        int end = 0;
        for (const QString &cell : std::as_const(cells))
            end = ((end + font.horizontalAdvance(cell) + 4) / tab + 1) * tab;
        if (end <= widestLabel)
            column = std::max(column, end);
    }
    // Each result must reach over as many stops as when it was written, whatever the letters, or what follows it moves to another day.
    const auto widen = [&](int Cell::*letters, int gap) {
        for (distance = tab; distance <= 2 * tab; ++distance)
            if (std::ranges::all_of(widths, [&](const Cell &w) { return w.written / distance == w.written / tab && (w.*letters + gap) / distance == w.written / tab; }))
                return true;
        distance = tab;
        return false;
    };
    // A line that is too long goes on in the next one, below other days. So there is room for larger letters only where the page has it.
    const auto fits = [&] { return column + stops * distance + last <= printed; };
    if (!(widen(&Cell::largest, 4) && fits()) && !(widen(&Cell::largest, 1) && fits()))
        widen(&Cell::shown, 1);
    for (int i = 0; i < style.tabs.size(); ++i)
        style.tabs[i] = column + i * distance;
    return sheet.ParaLike(style, para);
}

// Tagged text as one paragraph, its lines as further ones. A text can have several attributes at a time, but a style shows one: what is
// crossed out must never pass for valid.
void RenderTaggedText(TRichView &view, const CaseBookMemo &note, const CBMKeyword &keyword, int para, bool deleted)
{
    static const QRegularExpression tags("<(/?)(em|link|sub|sup|strike)>|\\t");
    static const QHash<QString, int> styles{{"em", rtEmphasized}, {"link", rtLink}, {"sub", rtSubscript}, {"sup", rtSuperscript}, {"strike", rtStrikeOut}};
    const QString &text = keyword.text;
    RichWriter writer = view.Writer();
    int below = para;
    if (text.contains('\t')) {
        para = AsWritten(view.Document().Sheet(), note, para);
        below = ParaOfTable(view.Document().Sheet(), keyword, para);
    }
    QStringList open;
    int next = IsBeside(keyword) ? para : below;      // of the next piece; -1 goes on in the line
    auto style = [&] { return deleted || open.contains("strike") ? int(rtStrikeOut) : open.isEmpty() ? int(rtText) : styles[open.last()]; };
    auto add = [&](const QString &run) {
        const QStringList lines = QString(run).remove('\r').split('\n');
        for (int i = 0; i < lines.size(); ++i) {
            if (i)
                next = below;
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

void WriteNote(TRichView &view, const CaseBookMemo &note)
{
    RichStyleSheet &sheet = view.Document().Sheet();
    const auto settings = TZVBookMemoSettings::Load();
    // A keyword without value and text has a line of its own, as has a whole sentence; others share it with what follows.
    struct Heading {
        int style, para;
    };
    std::vector<Heading> headings;
    constexpr int widestColumn = 340;   // half of a printed page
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
        headings.push_back({style, sheet.ParaLike(para, rpKeywordName)});
        if (column < end + 5 && !isTooLong)     // the longest keyword makes room for itself
            column = end + 20;
    }
    auto inColumn = [&](int style) {
        RichParaStyle para = sheet.para[style];
        para.left = column;
        return sheet.ParaLike(para, style);
    };
    const int valuePara = inColumn(rpKeywordValue), textPara = inColumn(rpKeywordInfo);

    RichWriter writer = view.Writer();
    writer.AddText(note.title, rtTitle, valuePara);
    for (size_t i = 0; i < note.keywords.size(); ++i) {
        const CBMKeyword &keyword = note.keywords[i];
        const bool isPlain = IsBlank(keyword.termName);
        if (!isPlain)
            writer.AddText(keyword.termName, headings[i].style, headings[i].para);
        if (!IsBlank(keyword.GetValueText()))
            writer.AddText(keyword.GetValueText(), rtValue, valuePara);
        RenderTaggedText(view, note, keyword, isPlain ? int(rpStandAlone) : textPara, false);
    }
}

void TZVBookMemoData::Preview(const CaseBookMemo &note, TfrmDataRowPreViewRich &preview)
{
    preview.BeginText();
    WriteNote(*preview.RichView1, note);
}

// In the casebook each keyword has a line of the table, and its colours are those of whoever reads.
void TZVBookMemoData::Entry(const CaseBookMemo &note, IDataRow &entry)
{
    TRichView view;
    view.Writer().AddText(note.title, note.deleted ? rtStrikeOut : rtTitle, rpTitleJournal);
    entry.AddRichText(Info().caption, false, view);
    bool below = false;                 // the line above has a keyword
    for (const CBMKeyword &keyword : note.keywords) {
        view.Clear();
        if (std::exchange(below, !IsBlank(keyword.termName)) && !below)
            view.Writer().AddRule(QColor("#C0C0C0"), rpInfoJournal);
        if (!IsBlank(keyword.GetValueText()))
            view.Writer().AddText(keyword.GetValueText(), note.deleted ? rtStrikeOut : rtValue, rpValueJournal);
        RenderTaggedText(view, note, keyword, below ? rpInfoJournal : rpStandAlone, note.deleted);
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
