#include "modules/diagnoses/medicaladvice/medicaladvice_edit.h"
#include "controls/previewslide.h"
#include "core/base/msgdialogs.h"
#include "core/facade/medicaladvice.h"
#include "core/session/settings.h"
#include "modules/record/previews.h"

namespace {
const char preViewItem[] = "PreViewMedicalAdviceHealthIssue";

void Tick(TZVTreeList *list, const std::vector<AdviceTerm> &terms)
{
    for (int i = 0; i < list->GetRowCount(); ++i)
        list->GetRow(i)->SetChecked(false);
    for (const AdviceTerm &term : terms) {
        // One from another clinic has its text alone.
        int row = 0;
        while (row < list->GetRowCount() && (term.id ? list->GetRow(row)->GetData() != term.id.value : list->GetRow(row)->GetText(0) != term.text))
            ++row;
        TZVTreeListRow *const found = list->GetRow(row);
        TZVTreeListRow *const ticked = found ? found : list->AddRow(0, false, {});     // no longer offered
        ticked->GetCell(0)->SetText(term.text);         // as it was written: the term may have another name by now
        ticked->SetData(term.id.value);
        ticked->SetChecked(true);
    }
}

std::vector<AdviceTerm> Ticked(const TZVTreeList *list)
{
    std::vector<AdviceTerm> terms;
    for (const TZVTreeListRow *const row : list->GetCheckedRows())
        terms.push_back({TermID(row->GetData()), row->GetText(0)});
    return terms;
}

void WriteTerms(Recordset &rows, DataRowID advice, const std::vector<AdviceTerm> &terms, const char *id, const char *text)
{
    DeleteAllRecords(rows);
    for (const AdviceTerm &term : terms) {
        rows.Append();
        rows.Set("DataRowID", advice);
        rows.Set(id, term.id);
        rows.Set(text, term.text);
        rows.Post();
    }
}
}

TfrmMedicalAdviceEdit::TfrmMedicalAdviceEdit(QWidget *parent) : RecordEdit(parent, tr("New medical advice"), tr("Edit medical advice")), issue_(new QWidget)
{
    using namespace ui;
    helpContext = 24002;
    SetMessageFlags(hfOthersUpdated | hfOthersNew | hfOthersDeleted | hfCaseBookModules);
    const auto list = [this](const char *name, const QString &caption, int options) {
        auto *const list = new TZVTreeList;
        list->setObjectName(name);
        list->SetOptions(options);
        list->AddColumn(caption, 100).SetAutoWidth(true);
        list->SubTreeList->setHeaderHidden(caption.isEmpty());
        list->SubTreeList->setFrameShape(QFrame::StyledPanel);
        list->SubTreeList->SetSortByHeader(false);
        list->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Preferred);
        on(list->SubTreeList, &TZVCustomcxTreeList::RowCheck, this, [this] {
            if (IsIdle())
                StoreInputs();
        });
        return list;
    };
    chkHealthIssues = list("chkHealthIssues", {}, 0);
    ZVPreViewSlide1 = new TZVPreViewSlide(issue_);
    ZVPreViewSlide1->setObjectName("ZVPreViewSlide1");
    ZVPreViewSlide1->SetAutoHeight(50, 80);
    (new QVBoxLayout(issue_))->setContentsMargins(0, 0, 0, 0);
    auto *const issues = new QWidget;
    issues->setLayout(areas(chkHealthIssues, ZVPreViewSlide1));
    issues->setFixedHeight(220);                        // the strip takes its height from it
    issues->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    issues->setFocusProxy(chkHealthIssues);
    chkGivenTo = list("chkGivenTo", tr("Given to:"), tgoChecked);
    chkGivenBy = list("chkGivenBy", tr("Given by:"), tgoChecked);
    for (TZVTreeList *const terms : {chkGivenTo, chkGivenBy})
        terms->setFixedHeight(7 * 20);
    SetForm(page(line(tr("Regarding health issue:"), issues),
                 row(chkGivenTo, chkGivenBy),
                 bind("memComment", tr("Comment:"), &MedicalAdvice::comment)));
    on(chkHealthIssues->SubTreeList, &TZVCustomcxTreeList::SelectionChanged, this, [this] {
        ShowHealthIssue();
        if (IsIdle() && ChosenHealthIssue())
            StoreInputs();
    });
    ZVPreViewSlide1->PreViewButton->SetMiniMized(false);
    on(ZVPreViewSlide1, &TZVPreViewSlide::ChangeState, this, &TfrmMedicalAdviceEdit::ShowHealthIssue);
}

void TfrmMedicalAdviceEdit::LoadLocalSettings(TRegItem *settings)
{
    RecordEdit::LoadLocalSettings(settings);
    if (const TRegItem *const item = settings->FindItem(preViewItem); item && !item->GetValueAsString().isEmpty())
        ZVPreViewSlide1->PreViewButton->SetMiniMized(SettingToBool(item->Value(), false));
}

void TfrmMedicalAdviceEdit::SaveLocalSettings(TRegItem *settings)
{
    RecordEdit::SaveLocalSettings(settings);
    settings->GetItem(preViewItem)->SetValue(ZVPreViewSlide1->PreViewButton->GetMiniMized() ? "-1" : "0");
}

void TfrmMedicalAdviceEdit::FillChoices()
{
    const auto fill = [](TZVTreeList *list, Recordset terms) {
        terms.SetSort("TermID");
        for (; !terms.Eof(); terms.Next())
            if (terms.Bool("Active"))
                list->AddRow(0, false, terms.Text("TermName"))->SetData(terms.Int("TermID"));
    };
    fill(chkGivenTo, Ask(&IMedicalAdvice::GetGivenToTerms));
    fill(chkGivenBy, Ask(&IMedicalAdvice::GetGivenByTerms));
    issues_ = Module().OfPatient(&IMedicalAdvice::GetPatientHealthIssues);
}

// Who finds the health issue missing enters it, and comes back to the advice.
void TfrmMedicalAdviceEdit::Notify(int message, TModuleID sender, int value)
{
    RecordEdit::Notify(message, sender, value);
    if (sender != miHealthIssue || (message != amDataRowNew && message != amDataRowUpdated && message != amDataRowDeleted))
        return;
    issues_ = Module().OfPatient(&IMedicalAdvice::GetPatientHealthIssues);
    shownIssue_.reset();
    ShowHealthIssues(ChosenHealthIssue());
}

void TfrmMedicalAdviceEdit::ShowRecord()
{
    record = rows.IsEmpty() ? MedicalAdvice() : Module().ReadUnnamed(rows)[rows.RecNo() - 1];       // the names stand in issues_
    bind.Show(record);
    const Busy busy(this);
    Tick(chkGivenTo, record.givenTo);
    Tick(chkGivenBy, record.givenBy);
    ShowHealthIssues(record.healthIssue);
}

void TfrmMedicalAdviceEdit::ShowHealthIssues(DataRowID chosen)
{
    const Busy busy(this);
    {
        const UpdateLock lock(chkHealthIssues);
        chkHealthIssues->Clear();
        for (issues_.First(); !issues_.Eof(); issues_.Next())
            if (!issues_.Bool("Deleted") || issues_.Get<DataRowID>("DataRowID") == record.healthIssue)
                chkHealthIssues->AddRow(0, false, issues_.Text("Name"))->SetData(issues_.Int("DataRowID"));
    }
    for (int i = 0; i < chkHealthIssues->GetRowCount(); ++i)
        if (chosen == DataRowID(chkHealthIssues->GetRow(i)->GetData()) || (IsNew() && !chosen && !i))
            chkHealthIssues->SetSelectedRow(i);
    ShowHealthIssue();
}

DataRowID TfrmMedicalAdviceEdit::ChosenHealthIssue() const
{
    const auto rows = chkHealthIssues->GetSelectedRows();
    return rows.empty() ? DataRowID() : DataRowID(rows.front()->GetData());
}

// As the module of the health issues shows it; who may not use that sees the name alone.
void TfrmMedicalAdviceEdit::ShowHealthIssue()
{
    const DataRowID chosen = ZVPreViewSlide1->PreViewButton->GetMiniMized() ? DataRowID() : ChosenHealthIssue();
    if (std::exchange(shownIssue_, chosen) == chosen)
        return;
    qDeleteAll(issue_->findChildren<QWidget *>(Qt::FindDirectChildrenOnly));
    if (TfrmPreViewRich *const preview = chosen ? PreviewOf(FrameData()->FindModule(miHealthIssue, true), chosen) : nullptr)
        issue_->layout()->addWidget(ScrollPreview(preview));
}

void TfrmMedicalAdviceEdit::StoreInputs()
{
    bind.Read(record);
    record.comment = record.comment.trimmed();
    record.healthIssue = ChosenHealthIssue();
    WriteTerms(rows.children[0], record.id, Ticked(chkGivenTo), "GivenTo", "GivenToText");
    WriteTerms(rows.children[1], record.id, Ticked(chkGivenBy), "GivenBy", "GivenByText");
    Store();
}

bool TfrmMedicalAdviceEdit::MayBeSaved()
{
    if (ChosenHealthIssue())
        return true;
    MessageDlgDefault(tr("Please choose a health issue."), mtInformation, mbOK);
    chkHealthIssues->setFocus();
    return false;
}

#include "moc_medicaladvice_edit.cpp"
