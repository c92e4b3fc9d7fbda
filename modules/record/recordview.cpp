#include "modules/record/recordview.h"
#include "controls/layout.h"
#include "controls/recordheader.h"
#include "controls/richtext/richpreview.h"
#include "core/session/toolbuttons.h"
#include "frames/rowcommand.h"
#include "modules/record/privacy.h"

RecordView::RecordView(QWidget *parent, const QString &caption) : TZVToolFrame(parent), PreView(new TfrmDataRowPreViewRich), frmNotatInfo1(new TfrmNotatInfo)
{
    using namespace ui;
    setWindowTitle(caption);
    QAction *const close = action("btnClose", tr("Close"), "close"), *const sign = action("btnSign", tr("Si&gn"), "sign"),
        *const edit = action("btnEdit", tr("&Edit"), "edit");
    SetToolTag(sign, ttSign);
    SetToolTag(edit, ttEdit);
    setLayout(areas(toolBar({close, nullptr, sign, edit}), page(PreView), frmNotatInfo1));
    on(close, &QAction::triggered, this, &RecordView::CloseFrame);
    on(sign, &QAction::triggered, this, &RecordView::Sign);
    on(edit, &QAction::triggered, this, &RecordView::Edit);
    PreView->OnJump = [this](TRichView *, int, const QString &command) { ExecuteCommand(command); };
    frmNotatInfo1->SetOnVersionChange([this] { ShowVersion(frmNotatInfo1->GetVersion()); });
}

void RecordView::InitFrame()
{
    TZVToolFrame::InitFrame();
    frmNotatInfo1->SetParty(GetParty());
    frmNotatInfo1->SetEditMode(false);
    SetCanPrint(true);
    if (viewState == vsView)
        ShowVersion(-1);
}

void RecordView::Refresh()
{
    frmNotatInfo1->ForgetRead();
    ShowVersion(-1);
}

void RecordView::ShowVersion(int version)
{
    const RecordRows record = Module().FillPreview(*PreView, dataRowID, version);
    Module().CheckPatient(record);
    frmNotatInfo1->LoadFromRecordset(record);
    dataRowID = frmNotatInfo1->GetDataRowID();          // the view may have been opened by the row that notes the discontinuation
    UpdateButtons();
}

void RecordView::UpdateButtons()
{
    GetParty()->UpdateNoteToolBar(ToolBar(), frmNotatInfo1, GetModuleID(), viewState, HasUnsavedChanges());
    SetCanCopyLink(frmNotatInfo1->IsLatestVersion());
}

void RecordView::Sign()
{
    frmNotatInfo1->Sign([this](int version) { Module().SignRow(dataRowID, version); });
    PostDataRowSigned(dataRowID);
    CloseFrame();
}

void RecordView::Edit()
{
    ReplaceFrame(*this, OpenFrameText(GetModuleID(), mcEdit, vsEdit, dataRowID, EditParameter()));
}

void RecordView::Print()
{
    Module().PrintCard(Module().GetRow(dataRowID, frmNotatInfo1->GetVersion()));
}

void RecordView::DataRowUpdated(TModuleID sender, DataRowID id)
{
    TZVToolFrame::DataRowUpdated(sender, id);
    if (id == dataRowID)
        ReadAgain(*this, [this] { ShowVersion(frmNotatInfo1->GetChosenVersion()); });
}

void RecordView::GetDataRowLinks(TZVDataRowLinkList &links)
{
    TZVToolFrame::GetDataRowLinks(links);
    TZVDataRowLink &link = *links.AddLink();
    link.dataRowID = dataRowID;
    link.caseBookID = frmNotatInfo1->GetCaseBookID();
    link.patientID = GetParty()->GetPatient().patientID;
    link.moduleID = GetModuleID();
}

void RecordView::UpdateRichView(TModuleID sender)
{
    TZVToolFrame::UpdateRichView(sender);
    PreView->RichView1->Format();
}

#include "moc_recordview.cpp"
