#include "modules/journal/bookmemo_template.h"
#include "controls/layout.h"
#include "controls/lists/picklist.h"
#include "modules/journal/bookmemo_settings.h"
#include "modules/journal/termpopup.h"

TAvailableKeyWords::TAvailableKeyWords(const Recordset &terms, const Recordset &own) : rows(terms)
{
    for (int turn = 0; turn < 3; ++turn) {      // of one name the casebook's own comes first, and last what is offered no longer
        Recordset list = turn ? terms : own;
        for (list.First(); !list.Eof(); list.Next())
            if (turn == 2 || list.Bool("Active"))
                byName_[list.Text("TermName").toCaseFolded()] << list.Int("TermID");
    }
}

const TzvTerm &TAvailableKeyWords::FindTerm(int termID, const QString &termName) const
{
    QList<int> terms = byName_.value(termName.toCaseFolded());
    const auto isOther = [&](int term) { return FrameData()->GetTerm(TermID(term)).termName != termName; };
    if (!std::ranges::all_of(terms, isOther))           // "Anti-c" is no "Anti-C", but "smärta" is "Smärta"
        terms.removeIf(isOther);
    if (termID > 0 && terms.contains(termID))
        if (const TzvTerm &term = FrameData()->GetTerm(TermID(termID)))
            return term;
    return FrameData()->GetTerm(TermID(terms.value(0)));
}

namespace {
QString Filled(QString text, std::initializer_list<QString> values)
{
    QString filled;
    for (const QString &value : values) {
        const qsizetype place = text.indexOf("%s");
        filled += text.left(place) + value;
        text.remove(0, place + 2);
    }
    return filled + text;
}

TParaRec Paragraph(const CBMKeyword &keyword, const TzvTerm &term)
{
    return {.Keyword = keyword.termName, .TermID = keyword.termID.value, .Level = keyword.termName.isEmpty() ? 0 : keyword.level + 1,
            .Value = keyword.GetValueText(), .Text = keyword.text, .ValueType = term.inputType == TermInput::None ? kvtNone : kvtCustom};
}

void ReconcileKeywordWithTerms(TParaRec &para, const CBMKeyword &keyword, const TAvailableKeyWords &available, QStringList &messages)
{
    if (!para.TermID) {
        const TzvTerm &term = available.FindTerm(0, para.Keyword);
        if (para.Keyword.isEmpty() || !term)
            return;
        messages << Filled(TZVBookMemoData::tr("Keyword '%s' is now associated with a term"), {para.Keyword});
        para.TermID = term.termID.value;
        para.ValueType = term.inputType == TermInput::None ? kvtNone : kvtCustom;
        return;
    }
    const TzvTerm &term = FrameData()->GetTerm(TermID(para.TermID));
    if (!term) {
        messages << Filled(TZVBookMemoData::tr("Keyword '%s' is no longer associated with a term"), {para.Keyword});
        return;
    }
    if (term.termName.compare(para.Keyword, Qt::CaseInsensitive) != 0) {
        messages << Filled(TZVBookMemoData::tr("Term associated with keyword '%s' has changed name to '%s', the keyword has "
                                               "been automatically changed"), {para.Keyword, term.termName});
        para.Keyword = term.termName;
    }
    QStringList names;
    for (const TermValue &value : keyword.values)
        if (const TzvTerm &now = FrameData()->GetTerm(value.termID))
            names << now.termName;
    // With one of them missing the others would pass for the whole value.
    const bool knowsAll = names.size() == keyword.values.size();
    if (const QString now = names.join(','); knowsAll && !now.isEmpty() && now != para.Value) {
        messages << Filled(TZVBookMemoData::tr("Due to changes in terms associated with keyword values for keyword '%s', "
                                               "keyword values has been automatically changed from '%s' to '%s'"),
                           {para.Keyword, para.Value, now});
        para.Value = now;
    } else if (!para.Value.isEmpty() && (!knowsAll || !IsValidTermValue(para.Value, term))) {
        messages << Filled(TZVBookMemoData::tr("Keyword value '%s' for keyword '%s' is no longer valid"), {para.Value, para.Keyword});
    }
}
}

void LoadNoteIntoEditor(const CaseBookMemo &note, TZVKeyWordRVEdit &editor, const TAvailableKeyWords &available, QStringList &messages)
{
    TParaRecs paras;
    for (const CBMKeyword &keyword : note.keywords) {
        paras << Paragraph(keyword, FrameData()->GetTerm(keyword.termID));
        ReconcileKeywordWithTerms(paras.last(), keyword, available, messages);
    }
    int first = 0, after = 0;
    editor.LoadTaggedParagraphs(paras, first, true, after);
}

void ApplyTemplateTerms(Recordset templateTerms, TZVKeyWordRVEdit &editor)
{
    std::vector<CBMKeyword> keywords;
    for (templateTerms.First(); !templateTerms.Eof(); templateTerms.Next()) {
        CBMKeyword keyword{.key = templateTerms.Int("TTermID"), .termID = templateTerms.Get<TermID>("TermID"),
                           .termValue = templateTerms.Text("TermValue"), .text = templateTerms.Text("Text")};
        if (!templateTerms.IsNull("ParentTTermID"))
            keyword.parent = templateTerms.Int("ParentTTermID");
        keyword.termName = FrameData()->GetTerm(keyword.termID).termName;
        keywords.push_back(keyword);
    }
    if (keywords.empty())
        return;
    BuildLevels(keywords);
    TParaRecs paras;
    for (const CBMKeyword &keyword : keywords)
        paras << Paragraph(keyword, FrameData()->GetTerm(keyword.termID));
    int first = 0, after = 0;
    editor.LoadTaggedParagraphs(paras, first, false, after);
    editor.GotoParaValueStart(first);
}

// The server gets the old rows as deleted and the text as new ones.
void SaveEditorToNote(const TZVKeyWordRVEdit &editor, RecordRows &note)
{
    Recordset &keywords = note.children[0], &values = note.children[1];
    QHash<std::pair<TermID, QString>, QString> stored;          // what still reads the same stays as it was written
    for (const CBMKeyword &keyword : FromRows<CBMKeyword>(keywords))
        stored[{keyword.termID, keyword.GetValueText()}] = keyword.termValue;
    DeleteAllRecords(keywords);
    DeleteAllRecords(values);
    std::map<int, int> last;            // the last keyword of each level
    for (int i = 0; i < editor.ParagraphCount(); ++i) {
        const QString keyword = editor.GetKeywordText(i), value = editor.GetValidValueText(i);
        if (keyword.trimmed().isEmpty() && editor.GetParaPlainText(i).trimmed().isEmpty())
            continue;
        const int termID = editor.GetTermID(i), level = editor.GetLevel(i);
        QString text = editor.GetParaValueTaggedText(i);
        while (!text.isEmpty() && text.back().isSpace())
            text.chop(1);
        if (!text.isEmpty() && value.isEmpty() && editor.GetIsValid(i))
            text.prepend("\r\n");      // the line of the value is empty
        keywords.Append();
        keywords.Set("CBMKeyID", i);
        keywords.Set("SortOrder", i);
        if (termID > 0)
            keywords.Set("TermID", termID);
        if (level > 1)
            keywords.Set("ParentCBMKeyID", last[level - 1]);
        keywords.Set("TermName", keyword);
        const TzvTerm &term = FrameData()->GetTerm(TermID(std::max(termID, 0)));
        keywords.Set("TermValue", stored.value({TermID(std::max(termID, 0)), value}, term.StoredValue(value)));
        keywords.Set("Text", text);
        keywords.Post();
        last[level] = i;
        if (value.isEmpty() || (term.inputType != TermInput::SingleValue && term.inputType != TermInput::MultipleValues))
            continue;
        QSet<int> written;
        // A single value may have a comma in its name: "1,5" is not "1" and "5".
        const bool isSingle = term.inputType == TermInput::SingleValue;
        for (const TermValue &chosen : term.SplitValues(value, isSingle ? '\n' : ',')) {
            if (written.contains(chosen.termID.value))
                continue;
            values.Append();
            values.Set("CBMKeyID", i);
            values.Set("SortOrder", written.size());
            values.Set("TermID", chosen.termID);
            values.Set("TermName", chosen.termName);
            values.Post();
            written << chosen.termID.value;
        }
    }
}

TfrmBookMemo_SelectTemplate::TfrmBookMemo_SelectTemplate(QWidget *owner, CaseBookID caseBook)
    : TZVStoredPosForm(owner, "frmBookMemo_SelectTemplate"), caseBook_(caseBook), ListBox1(new PickList)
{
    using namespace ui;
    setWindowTitle(tr("Choose template"));
    helpContext = HelpContext(5008);
    ListBox1->setObjectName("ListBox1");
    auto *const caption = new QLabel(tr("&Templates:"));
    caption->setBuddy(ListBox1);
    setLayout(column(caption, ListBox1, ButtonRow({.onOK = [this] { return btn_OKClick(); }, .okName = "btn_OK"})));
    OKButton()->setEnabled(false);
    on(ListBox1, &QListWidget::currentItemChanged, this, &TfrmBookMemo_SelectTemplate::ListBox1Click);
    on(ListBox1, &QListWidget::itemDoubleClicked, OKButton(), &QPushButton::click);

    const QString chosen = TZVBookMemoSettings::GetTemplateDialogDefault(caseBook);
    Recordset templates = Ask(&ICaseBookMemo::GetTemplates, caseBook);
    for (templates.First(); !templates.Eof(); templates.Next()) {
        auto *const item = new QListWidgetItem(templates.Text("TemplateName"), ListBox1);
        item->setData(Qt::UserRole, templates.Int("TemplateID"));
        if (templateID_ < 0 && item->text() == chosen)
            ListBox1->setCurrentItem(item);
    }
}

void TfrmBookMemo_SelectTemplate::showEvent(QShowEvent *event)
{
    if (!ListBox1->currentItem())
        ListBox1->setCurrentRow(0);
    ListBox1->setFocus();
    TZVStoredPosForm::showEvent(event);
}

void TfrmBookMemo_SelectTemplate::ListBox1Click()
{
    const QListWidgetItem *const item = ListBox1->currentItem();
    templateID_ = item ? item->data(Qt::UserRole).toInt() : -1;
    templateName_ = item ? item->text() : QString();
    OKButton()->setEnabled(item);
}

bool TfrmBookMemo_SelectTemplate::btn_OKClick()
{
    TZVBookMemoSettings::SetTemplateDialogDefault(caseBook_, templateName_);
    return true;
}

#include "moc_bookmemo_template.cpp"
