#include "frames/viewframe.h"
#include "controls/layout.h"
#include "core/session/party.h"

ViewFrame::ViewFrame(QWidget *parent, const QString &caption, const RowCommand &command)
    : TZVSlideFrame(parent), rowCommand(command), PreView(new TfrmPreViewRich), VersionInfo(new TfrmVersionInfo)
{
    setWindowTitle(caption);
    SetWorkSpace(ui::toolBar({}), ui::page(PreView));
    layout()->addWidget(VersionInfo);
    AddTool("btnClose", tr("Close"), "close", [this] { CloseFrame(); });
    ToolBar()->addSeparator();
    AddTool(ttEdit, [this] { Edit(); });
    PreView->OnJump = [this](TRichView *, int, const QString &command) { ExecuteCommand(command); };
    VersionInfo->setObjectName("frmVersionInfo1");
    VersionInfo->hide();
    VersionInfo->SetonVerChange([this](int version) { ShowVersion(version); });
    on(VersionInfo, &TfrmVersionInfo::Click, this, [this] { setFocus(); });
}

void ViewFrame::OfferVersions(std::function<Recordset()> all)
{
    VersionInfo->OnNeedVersonRecord = std::move(all);
    VersionInfo->SetShowButton(true);
    VersionInfo->show();
}

void ViewFrame::InitFrame()
{
    TZVSlideFrame::InitFrame();
    key = rowCommand.KeyOf(TZVModuleParamCommand(GetCommandParams()));
    ShowVersion(-1);
}

void ViewFrame::ShowVersion(int version)
{
    const Busy busy(this);
    const Recordset row = ShowRow(version);
    if (row.IsEmpty())
        return CloseFrame();
    CheckPatientOfRow(*GetParty(), row, owner);
    if (!VersionInfo->isHidden())
        VersionInfo->ShowVersion(row);
    UpdateButtons();
}

void ViewFrame::UpdateButtons()
{
    GetParty()->UpdateEditToolBarEx(ToolBar(), false, VersionInfo->CanEdit(), GetModuleID(), vsView);
}

void ViewFrame::Edit()
{
    ReplaceFrame(*this, rowCommand.Text(GetModuleID(), mcEdit, vsEdit, key));
}

void ViewFrame::UpdateRichView(TModuleID sender)
{
    TZVSlideFrame::UpdateRichView(sender);
    PreView->RichView1->Format();
}

#include "moc_viewframe.cpp"
