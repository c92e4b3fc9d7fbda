#include "modules/patients/address/address_overview.h"
#include "controls/layout.h"
#include "controls/previewslide.h"
#include "controls/richtext/richpreview.h"
#include "core/base/msgdialogs.h"
#include "core/facade/planner/adminpla.h"
#include "core/session/party.h"
#include "core/session/servicelink.h"
#include "core/session/toolbuttons.h"
#include "frames/addresses/addresslist.h"
#include "frames/addresses/addressprop.h"
#include "modules/patients/address/address_data.h"
#include "modules/patients/address/address_settings.h"
#include "shell/definedmacros.h"

TfrmAddressOverview::TfrmAddressOverview(QWidget *parent)
    : OfModule(parent), list_(new TZVAddressListFrame), preview_(new TfrmPreViewRich), ZVPreViewSlide1(new TZVPreViewSlide(ScrollPreview(preview_))),
      btnEdit(ui::action("btnEdit", tr("&Edit"), "edit"))
{
    using namespace ui;
    setWindowTitle(tr("Addresses"));
    helpContext = 111001;
    SetCanRefresh(true);
    ZVPreViewSlide1->setObjectName("ZVPreViewSlide1");
    QAction *const btnClose = action("btnAvbryt", tr("Close"), "close"), *const btnNew = action("btnNew", tr("&New"), "new"),
                  *const btnSettings = action("btnSettings", tr("Se&ttings..."), "settings"),
                  *const download = action("mnuDownload", tr("Download address"), "web");
    setLayout(areas(toolBar({btnClose, nullptr, btnNew, btnEdit, list_->ActionDeleteAddress, list_->MakeAlternatives({download}), nullptr,
                             list_->ActionAddToGroup,
                             list_->ActionRemoveFromGroup, btnSettings}),
                    list_, ZVPreViewSlide1));
    setFocusProxy(list_);
    on(btnClose, &QAction::triggered, this, &TfrmAddressOverview::CloseFrame);
    on(btnNew, &QAction::triggered, this, [this] {
        TZVParamList parameters;
        parameters.SetValue("GroupID", QString::number(list_->GetGroupID()));
        OpenFrame(mcEdit, vsNew, DataRowID(-1), parameters.GetText());
    });
    on(btnEdit, &QAction::triggered, this, &TfrmAddressOverview::EditAddress);
    on(btnSettings, &QAction::triggered, this, [this] { ShowSettings(); });
    on(download, &QAction::triggered, this, &TfrmAddressOverview::DownloadAddress);
    on(list_, &TZVAddressListFrame::OnAddressSelected, this, &TfrmAddressOverview::AddressSelected);
    on(list_, &TZVAddressListFrame::OnAddressActivated, this, &TfrmAddressOverview::EditAddress);
    on(ZVPreViewSlide1, &TZVPreViewSlide::ChangeState, this, &TfrmAddressOverview::UpdatePreview);
}

void TfrmAddressOverview::InitFrame()
{
    TZVToolFrame::InitFrame();
    list_->ModuleID = GetModuleID();
    list_->InitAddressList();
    list_->GroupFrame->setFocus();
}

void TfrmAddressOverview::AddressSelected()
{
    btnEdit->setEnabled(bool(list_->GetSelectedAddressID()));
    SetCanPrint(bool(list_->GetSelectedAddressID()));
    UpdatePreview();
}

void TfrmAddressOverview::UpdatePreview()
{
    if (ZVPreViewSlide1->PreViewButton->GetMiniMized() || !list_->GetSelectedAddressID())
        preview_->ClearPreview();
    else
        Module().FillAddressPreview(*preview_, list_->GetSelectedAddressID(), list_->GetSelectedPersonID());
}

void TfrmAddressOverview::EditAddress()
{
    if (!list_->GetSelectedAddressID())
        return;
    TZVParamList parameters;
    parameters.SetValue("AddressID", QString::number(list_->GetSelectedAddressID().value));
    parameters.SetValue("PersonID", QString::number(list_->GetSelectedPersonID()));
    OpenFrame(mcEdit, vsEdit, DataRowID(-1), parameters.GetText());
}

void TfrmAddressOverview::Print()
{
    if (list_->GetSelectedAddressID())
        Module().PrintAddressCard(list_->GetSelectedAddressID(), list_->GetSelectedPersonID());
}

void TfrmAddressOverview::Refresh()
{
    list_->RefreshList();
}

void TfrmAddressOverview::TogglePreView()
{
    ZVPreViewSlide1->PreViewButton->SetMiniMized(!ZVPreViewSlide1->PreViewButton->GetMiniMized());
}

void TfrmAddressOverview::LoadLocalSettings(TRegItem *settings)
{
    TZVToolFrame::LoadLocalSettings(settings);
    ZVPreViewSlide1->LoadState(settings);
}

void TfrmAddressOverview::SaveLocalSettings(TRegItem *settings)
{
    TZVToolFrame::SaveLocalSettings(settings);
    ZVPreViewSlide1->SaveState(settings);
}

void TfrmAddressOverview::DataRowUpdated(TModuleID sender, DataRowID id)
{
    TZVToolFrame::DataRowUpdated(sender, id);
    list_->RefreshList();
}

void TfrmAddressOverview::DataRowNew(TModuleID sender)
{
    TZVToolFrame::DataRowNew(sender);
    list_->RefreshList();
    list_->Select(AddressID(Events().GetLastMessage().value));      // "Add to group..." must not take the former one
}

void TfrmAddressOverview::PrivateUpdate(int value)
{
    TZVToolFrame::PrivateUpdate(value);
    if (value != TZVAddressSettingsFrame::groupsChanged)
        return;
    const int group = list_->GetGroupID();
    list_->GroupFrame->LoadAllGroups();
    list_->GroupFrame->SelectGroup(group);
}

void TfrmAddressOverview::UpdateRichView(TModuleID sender)
{
    TZVToolFrame::UpdateRichView(sender);
    preview_->RichView1->Format();
}

// Opens the address service of other care givers, which learns from the link who asks.
void TfrmAddressOverview::DownloadAddress()
{
    const TZVFrameData &session = *FrameData();
    const QString eid = FrameData()->GetUnit(session.unitID).eid;
    const QByteArray ticket = UnitAuthentTicket();
    Recordset services = CoAdminPLA::CreateRemote(session.host)->GetServices(session.ticket);
    if (ticket.isEmpty()) {
        MessageDlgDefault(tr("No authentication ticket is available, action will be aborted"), mtError, mbOK);
        return;
    }
    if (!services.Locate("PLAService", "EANDownload")) {
        MessageDlgDefault(tr("No URL is available for this PLA service, action will be aborted"), mtError, mbOK);
        return;
    }
    const QString token = InfoToken(InfoElement("UnitId", eid) + InfoElement("UserId", QString::number(session.user.userID.value))
                                    + InfoElement("UserIdType", "docId"), ticket);
    TZVURLMacroCommand page;
    page.URL = services.Text("URL") + "?UnitId=" + eid + "&Info=" + token + "&Client=ZRK&DecryptMethod=Ticket";
    page.Silent = true;
    page.Caption = tr("Download address");
    ExecuteCommand(page.GetCommandText());
}

TfrmAddressEdit::TfrmAddressEdit(QWidget *parent) : TZVToolFrame(parent), address_(new TZVAddressPropFrame)
{
    using namespace ui;
    setWindowTitle(tr("New address"));
    helpContext = 111002;
    QAction *const btnCancel = action("btnAvbryt", tr("Cancel"), "close"), *const btnSave = action("btnSave", tr("&Save"), "save");
    SetToolTag(btnSave, ttSave);
    setLayout(areas(toolBar({btnCancel, nullptr, btnSave}), address_));
    on(btnCancel, &QAction::triggered, this, &TfrmAddressEdit::CloseFrame);
    on(btnSave, &QAction::triggered, this, [this] {
        if (Save())
            CloseFrame();
    });
    on(address_, &TZVAddressPropFrame::OnModified, this, [this] { DataChanged(); });
    on(address_, &TZVAddressPropFrame::OnContextChange, this, [this](int help) { helpContext = help; });
}

void TfrmAddressEdit::InitFrame()
{
    TZVToolFrame::InitFrame();
    ReadCommand();
    if (address_->LoadAddress())
        address_->Enter();
    else
        CloseFrame();
}

void TfrmAddressEdit::ReadCommand()
{
    const TZVModuleParamCommand command(GetCommandParams());
    const auto read = [&](const char *name, int &value) {
        if (command.params.Has(name))
            value = command.params.GetValue(name).toInt();
    };
    read("AddressID", address_->addressID.value);
    read("GroupID", address_->groupID);
    read("PersonID", address_->personID);
    if (viewState == vsEdit)
        setWindowTitle(tr("Edit address"));
    UpdateToolBar();
}

bool TfrmAddressEdit::Save()
{
    TZVToolFrame::Save();
    const AddressID id = address_->SaveAddressData();
    if (!id)
        return false;
    if (viewState == vsEdit)
        PostDataRowUpdated(DataRowID(id.value));
    else
        PostDataRowNew(DataRowID(id.value));
    GoOnWith(id);
    return true;
}

// From now on it is the editor of what is stored: "New" does not bring it back.
void TfrmAddressEdit::GoOnWith(AddressID id)
{
    viewState = vsEdit;
    TZVParamList parameters;
    parameters.SetValue("AddressID", QString::number(id.value));
    const TZVOpenModuleCommand command(OpenFrameText(GetModuleID(), mcEdit, vsEdit, DataRowID(-1), parameters.GetText()));
    commandText = command.GetText();
    SetCommandParams(command.param.GetText());
    setWindowTitle(tr("Edit address"));
    DataSaved();
}

void TfrmAddressEdit::DataChanged()
{
    TZVToolFrame::DataChanged();
    UpdateToolBar();
}

void TfrmAddressEdit::DataSaved()
{
    TZVToolFrame::DataSaved();
    UpdateToolBar();
}

void TfrmAddressEdit::UpdateToolBar()
{
    GetParty()->UpdateEditToolBarEx(ToolBar(), HasUnsavedChanges(), true, GetModuleID(), viewState);
}

#include "moc_address_overview.cpp"
