#include "modules/record/recordview.h"
#include "controls/layout.h"
#include "controls/recordheader.h"
#include "controls/richtext/richpreview.h"
#include "frames/rowcommand.h"
#include "modules/record/privacy.h"

RecordView::RecordView(QWidget *parent, const QString &caption, QWidget *ownWorkSpace)
    : TZVSlideFrame(parent), PreView(new TfrmDataRowPreViewRich), workSpace(ownWorkSpace ? ownWorkSpace : ui::page(PreView)), frmNotatInfo1(new TfrmNotatInfo)
{
    setWindowTitle(caption);
    SetWorkSpace(ui::toolBar({}), workSpace);
    layout()->addWidget(frmNotatInfo1);
    AddTool("btnClose", tr("Close"), "close", [this] { CloseFrame(); });
    ToolBar()->addSeparator();
    AddTool(ttSign, [this] { Sign(); });
    AddTool(ttEdit, [this] { Edit(); });
    PreView->OnJump = [this](TRichView *, int, const QString &command) { ExecuteCommand(command); };
    frmNotatInfo1->SetOnVersionChange([this] { ShowVersion(frmNotatInfo1->GetVersion()); });
}

void RecordView::InitFrame()
{
    TZVSlideFrame::InitFrame();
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
    TZVSlideFrame::DataRowUpdated(sender, id);
    if (id == dataRowID)
        ReadAgain(*this, [this] { ShowVersion(frmNotatInfo1->GetChosenVersion()); });
}

void RecordView::GetDataRowLinks(TZVDataRowLinkList &links)
{
    TZVSlideFrame::GetDataRowLinks(links);
    *links.AddLink() = {frmNotatInfo1->GetCaseBookID(), dataRowID, GetParty()->GetPatient().patientID, GetModuleID()};
}

void RecordView::UpdateRichView(TModuleID sender)
{
    TZVSlideFrame::UpdateRichView(sender);
    PreView->RichView1->Format();
}

#include "moc_recordview.cpp"
