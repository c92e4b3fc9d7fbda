#include "modules/lab/quick/quickresult_edit.h"
#include "controls/pickpage.h"
#include "modules/lab/lab_codes.h"
#include "modules/lab/lab_pages.h"
#include "modules/lab/quick/quickresult_grid.h"

TfrmQuickResultEdit::TfrmQuickResultEdit(QWidget *parent)
    : LabEdit(parent, LabCatalog::forResults, tr("New lab result"), tr("Edit lab result")), AdvStringGrid1(new QuickResultGrid(catalog)),
      cmbStatus(new CodeComboBox("cmbStatus", CoEdifactCodes::Create())), cmbPriority(new CodeComboBox("cmbPriority", CoExamCodes::PriorityCodes()))
{
    using namespace ui;
    helpContext = 4012;
    SetForm(ForPicking(page(row(line(tr("Laboratory:"), cmbLab), bind_("edtLID", tr("LID:"), &LabResult::lid, Wide::LongChoice), stretch()),
                            row(line(tr("Status:"), cmbStatus), line(tr("Priority:"), cmbPriority), stretch()),
                            TwoLines(bind_("memComment", tr("Comment:"), &LabResult::comment)), areas(AdvStringGrid1))));
    ToolBar()->addSeparator();
    AddTool("btnAddSample", tr("Add sampl&e"), "lab", [this] { InGrid([this] { AdvStringGrid1->AddSample(Day()); }); });
    AddTool("btnAddAnalysis", tr("&Add analysis"), "add", [this] { InGrid([this] { AdvStringGrid1->AddAnalysis(Day()); }); });
    AddTool("btnDelete", tr("&Delete"), "delete", [this] {
        InGrid([this] { AdvStringGrid1->DeleteCurrent(); });
        HoldCells(*AdvStringGrid1);
        ForgetIfEmpty();
    });
    AddTool("btnGroups", tr("G&roups..."), "keywords", [this] { InGrid([this] { btnGroupsClick(); }); });
    QAction *const cancel = Tool("btnAvbryt");
    disconnect(cancel, &QAction::triggered, this, nullptr);
    on(cancel, &QAction::triggered, this, [this] {
        AdvStringGrid1->CleanUp();
        ForgetIfEmpty();
        CloseFrame();
    });

    const auto changed = [this] { DataChanged(); };
    bind_.OnChanged(this, changed);
    on(cmbStatus, &QComboBox::currentIndexChanged, this, changed);
    on(cmbPriority, &QComboBox::currentIndexChanged, this, changed);
    on(AdvStringGrid1, &TZVTreeList::Modified, this, changed);
}

void TfrmQuickResultEdit::InitFrame()
{
    LabEdit::InitFrame();
    AdvStringGrid1->setFocus();
}

void TfrmQuickResultEdit::Open()
{
    std::optional<LabOrder> order;
    if (!FindAnsweredOrder(order))
        return;
    result_ = LabResult::Read(rows);
    const LabRecord *const withLab = order ? static_cast<LabRecord *>(&*order) : IsNew() ? nullptr : &result_;
    if (!LoadLabs(withLab, {tr("No labs"), tr("No analysis-register"), mtInformation}))
        return;
    if (order) {
        result_.orderID = order->id;
        result_.priority = order->priority;
        result_.comment = order->comment;
        result_.referredBy = order->referredBy;
        result_.samples = SamplesToAnswer(*order, Day());
    } else if (IsNew()) {
        result_.priority = CoExamCodes::routine;
        result_.samples = {{.sampleTime = Day(), .analyses = {TAnaResultRec()}}};
    }
    bind_.ApplySizes(rows);
    bind_.Show(result_);
    cmbStatus->SetCode(result_.status);
    cmbPriority->SetCode(result_.priority);
    AdvStringGrid1->Show(result_.samples);
}

void TfrmQuickResultEdit::ShowCatalog()
{
    AdvStringGrid1->ShowCatalog(HasCatalog());
    for (const char *const name : {"btnAddSample", "btnAddAnalysis", "btnGroups"})
        Tool(name)->setEnabled(HasCatalog());
}

bool TfrmQuickResultEdit::HasAnalyses() const
{
    return AdvStringGrid1->HasAnalyses();
}

void TfrmQuickResultEdit::DropAnalyses()
{
    AdvStringGrid1->Show({});
    AdvStringGrid1->AddSample(Day());
}

void TfrmQuickResultEdit::UpdateButtons()
{
    LabEdit::UpdateButtons();
    Tool("btnDelete")->setEnabled(AdvStringGrid1->GetRowCount());
}

void TfrmQuickResultEdit::InGrid(const std::function<void()> &work)
{
    work();
    AdvStringGrid1->setFocus();
    UpdateButtons();
}

void TfrmQuickResultEdit::btnGroupsClick()
{
    TZVFormAnaGroups dialog(this);
    catalog.FillGroupTree(*dialog.twAnaGroups, true);
    if (dialog.ShowModal() == mrOk)
        AdvStringGrid1->AddFromCatalog(catalog.AnalysesOf(dialog.twAnaGroups->GetFocusedRow()), Day());
}

// A new result in which nothing is left closes without a question.
void TfrmQuickResultEdit::ForgetIfEmpty()
{
    LabResult typed = result_;
    bind_.Read(typed);
    if (IsNew() && !AdvStringGrid1->GetRowCount() && HasSameFields(typed, result_))
        DataSaved();
    UpdateButtons();
}

bool TfrmQuickResultEdit::Check()
{
    AdvStringGrid1->CleanUp();
    ForgetIfEmpty();
    return AdvStringGrid1->Check();
}

void TfrmQuickResultEdit::Write(RecordRows &copy)
{
    LabResult result = result_;
    bind_.Read(result);
    result.lid = result.lid.trimmed();
    result.status = cmbStatus->GetCode();
    result.priority = cmbPriority->GetCode();
    // Who was both liable and referrer hands over both; another referrer has nothing to do with the record header.
    const auto person = [](UserDataID user) { return FrameData()->GetUser(user).userID; };
    if (IsNew() ? !result.orderID : frmNotatInfo1->GetChanged() && person(result_.referredBy) == person(result_.ownedBy))
        result.referredBy = copy.Get<UserDataID>("OwnedBy");
    ToRow(result, copy);
    WriteSamples(copy, AdvStringGrid1->Read());
}

#include "moc_quickresult_edit.cpp"
