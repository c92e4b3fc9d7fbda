#include "frames/addresses/addressformlist.h"
#include "controls/layout.h"
#include "core/facade/address.h"
#include "core/session/framedata.h"
#include "frames/addresses/addressprop.h"

TZVAddressFormList::TZVAddressFormList(QWidget *owner) : TZVStoredPosForm(owner, "FrAddressList"), list_(new TZVAddressListFrame)
{
    using namespace ui;
    setWindowTitle(tr("Addresslist"));
    helpContext = HelpContext(111010);
    btnEdit = action("btnEdit", tr("&Edit"), "edit");
    QAction *const btnNew = action("btnNew", tr("&New"), "new");
    QToolBar *const bar = toolBar({btnNew, btnEdit, list_->ActionDeleteAddress, list_->MakeAlternatives(), nullptr, list_->ActionAddToGroup,
                                   list_->ActionRemoveFromGroup});
    const auto value = [this](const char *field, const QString &caption) {
        values_[field] = static_cast<QLabel *>(MakeField("lbl", {}, QMetaType::fromType<QString>()));
        values_[field]->setObjectName(QString("lbl") + field);
        return line(caption, values_[field]);
    };
    QVBoxLayout *const all = column(bar, list_,
        row(form(value("Name", tr("Name:")), value("Address1", tr("Address 1:")), value("Address2", tr("Address 2:")), value("ZipCode", tr("Zipcode:"))),
            form(value("City", tr("City:")), value("PhoneNumber", tr("Phone:")), value("FaxNumber", tr("Fax:")), value("Email", tr("eMail:")))),
        ButtonRow({.onOK = [this] { return Choose(); }}));
    all->setStretchFactor(list_, 1);
    setLayout(all);
    on(list_, &TZVAddressListFrame::OnAddressSelected, this, &TZVAddressFormList::ShowAddress);
    on(list_, &TZVAddressListFrame::OnAddressActivated, OKButton(), &QPushButton::click);
    on(btnNew, &QAction::triggered, this, [this] { EditAddress({}); });
    on(btnEdit, &QAction::triggered, this, [this] { EditAddress(list_->GetSelectedAddressID()); });
    if (!PositionRestored())
        resize(820, 560);
}

void TZVAddressFormList::showEvent(QShowEvent *event)
{
    if (!event->spontaneous())
        guarded(this, [this] {
            if (!list_->IsInitialized()) {
                list_->AddressFilter = AddressFilter;
                list_->FilterCaption = FilterCaption;
                list_->InitAddressList();
            }
            list_->TreeList->GetRowCount() ? list_->TreeList->setFocus() : list_->GroupFrame->setFocus();
            ShowAddress(list_->GetSelectedAddressID());
        });
    TZVStoredPosForm::showEvent(event);
}

void TZVAddressFormList::ShowAddress(AddressID address)
{
    const WaitCursor wait;
    btnEdit->setEnabled(bool(address));
    for (auto value = values_.cbegin(); value != values_.cend(); ++value)
        value.value()->setText(address ? GetAddressField(address, value.key()) : QString());
}

bool TZVAddressFormList::Choose()
{
    ChosenAddressID = list_->GetSelectedAddressID();
    ChosenPersonID = list_->GetSelectedPersonID();
    if (!ChosenAddressID)
        reject();
    return bool(ChosenAddressID);
}

void TZVAddressFormList::EditAddress(AddressID address)
{
    TZVAddressFormEdit dialog(this, address, list_->GetGroupID(), list_->GetSelectedPersonID());
    if (dialog.InitDialog() && dialog.ShowModal() == mrOk) {
        address_.Close();
        person_.Close();
        list_->RefreshList();
    }
    list_->TreeList->setFocus();
}

QString TZVAddressFormList::GetAddressField(AddressID address, const char *field)
{
    if (!address_.IsOpen() || address_.Get<AddressID>("AddressID") != address)
        address_ = CoAddress::CreateRemote(FrameData()->host)->GetAddress(FrameData()->ticket, address);
    return address_.RecordCount() == 1 ? address_.Text(field) : QString();
}

QString TZVAddressFormList::GetPersonField(int person, const char *field)
{
    if (!person_.IsOpen() || person_.Int("PersonID") != person)
        person_ = CoAddress::CreateRemote(FrameData()->host)->GetPerson(FrameData()->ticket, person);
    return person_.RecordCount() == 1 ? person_.Text(field) : QString();
}

TZVAddressFormEdit::TZVAddressFormEdit(QWidget *owner, AddressID address, int group, int person)
    : TZVStoredPosForm(owner, "FrAddressEdit"), frame_(new TZVAddressPropFrame)
{
    using namespace ui;
    setWindowTitle(tr("Edit address"));
    frame_->addressID = address;
    frame_->groupID = group;
    frame_->personID = person;
    setLayout(column(frame_, ButtonRow({.onOK = [this] { return bool(frame_->SaveAddressData()); }})));
    OKButton()->setEnabled(false);
    helpContext = HelpContext(frame_->helpContext);
    on(frame_, &TZVAddressPropFrame::OnContextChange, this, [this](int help) { helpContext = HelpContext(help); });
    on(frame_, &TZVAddressPropFrame::OnModified, this, [this] { OKButton()->setEnabled(true); });
    if (!PositionRestored())
        resize(680, 640);
}

bool TZVAddressFormEdit::InitDialog()
{
    if (!frame_->LoadAddress())
        return false;
    frame_->Enter();
    return true;
}

#include "moc_addressformlist.cpp"
