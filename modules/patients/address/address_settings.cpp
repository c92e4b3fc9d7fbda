#include "modules/patients/address/address_settings.h"
#include "core/base/msgdialogs.h"
#include "core/facade/address.h"
#include "core/facade/errors.h"

TZVAddressSettingsFrame::TZVAddressSettingsFrame(QWidget *parent)
    : RecordSettings(parent, tr("Addresses")), groups_(new TZVAddressGroup), btnEdit(ui::button("btnEdit", tr("&Edit"))),
      btnDelete(ui::button("btnDelete", tr("&Delete")))
{
    using namespace ui;
    using S = TZVAddressSettings;
    helpContext = 111006;
    QPushButton *const btnNew = button("btnNew", tr("&New"));
    groups_->ShowFind = groups_->ShowAllKinds = false;
    setLayout(column(group(tr("Address groups"), groups_, row(btnNew, btnEdit, btnDelete)),
                     group(tr("Options"), bind("chkSavePosOnExit", tr("&Remember last position in Find/Group-navigator"), &S::savePosOnExit),
                           bind("chkSaveSearchOption", tr("Remember selected search option"), &S::saveSearchOption))));
    on(groups_, &TZVAddressGroup::OnGroupChanged, this, &TZVAddressSettingsFrame::SettingsGroupChanged);
    on(btnNew, &QPushButton::clicked, this, &TZVAddressSettingsFrame::NewGroup);
    on(btnEdit, &QPushButton::clicked, this, &TZVAddressSettingsFrame::EditGroup);
    on(btnDelete, &QPushButton::clicked, this, &TZVAddressSettingsFrame::DeleteGroup);
}

void TZVAddressSettingsFrame::LoadSettings()
{
    if (!IsLoaded()) {
        groups_->Rebuild();
        groups_->TreeList->SetSelectedRow(0);
    }
    RecordSettings::LoadSettings();
}

void TZVAddressSettingsFrame::SettingsGroupChanged()
{
    const bool isGroup = groups_->FocusedGroupID > 0;
    btnEdit->setEnabled(isGroup);
    btnDelete->setEnabled(isGroup);
}

QString TZVAddressSettingsFrame::AskName(const QString &title, const QString &name)
{
    return QInputDialog::getText(this, title, title, QLineEdit::Normal, name).trimmed();
}

void TZVAddressSettingsFrame::StoreGroup(const Recordset &group)
{
    CoAddress::CreateRemote(FrameData()->host)->SaveGroup(FrameData()->ticket, group);
    PostPrivateUpdate(groupsChanged);
}

void TZVAddressSettingsFrame::NewGroup()
{
    const int place = groups_->TreeList->GetSelectedRow();
    const TZVTreeListRow *const node = groups_->GetFocusedNode(), *const root = node->GetParent() ? node->GetParent() : node;
    const AddressNodeKind kind = TZVAddressGroup::GetNodeKind(root);
    const QString name = AskName(tr("New address group"));
    if (name.isEmpty())
        return;
    Recordset group = CoAddress::CreateRemote(FrameData()->host)->GetGroups(FrameData()->ticket);
    group.Append();
    group.Set("GroupName", name);
    if (kind == anUser)
        group.Set("UserID", FrameData()->user.userID);
    else if (kind == anUnit)
        group.Set("UnitID", FrameData()->unitID);
    group.Post();
    StoreGroup(group);
    groups_->LoadAllGroups();
    groups_->TreeList->SetSelectedRow(place);
}

void TZVAddressSettingsFrame::EditGroup()
{
    const int id = groups_->FocusedGroupID;
    const QString name = AskName(tr("Edit address group"), groups_->GetFocusedNode()->GetText(0));
    if (name.isEmpty())
        return;
    Recordset group = CoAddress::CreateRemote(FrameData()->host)->GetGroup(FrameData()->ticket, id);
    group.Set("GroupName", name);
    group.Post();
    StoreGroup(group);
    groups_->LoadAllGroups();
    groups_->SelectGroup(id);
}

void TZVAddressSettingsFrame::DeleteGroup()
{
    const int place = groups_->TreeList->GetSelectedRow();
    const QString question = tr("Do you want to delete group: %s ?").replace("%s", groups_->GetFocusedNode()->GetText(0));
    if (MessageDlgHelp(question, mtConfirmation, mbYes | mbNo, {}, mbNo) != mrYes)
        return;
    try {
        Recordset group = CoAddress::CreateRemote(FrameData()->host)->GetGroup(FrameData()->ticket, groups_->FocusedGroupID);
        group.Delete();
        StoreGroup(group);
    } catch (const FacadeError &error) {
        if (error.Number() != erNoRecordAffected)
            throw;
        MessageDlgDefault(tr("Cannot delete group. Remove all addresses in address group first."), mtError, mbOK);
    }
    groups_->LoadAllGroups();
    groups_->TreeList->SetSelectedRow(std::max(0, place - 1));
}

#include "moc_address_settings.cpp"
