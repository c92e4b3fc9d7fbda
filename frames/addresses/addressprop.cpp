#include "frames/addresses/addressprop.h"
#include "controls/imagelists.h"
#include "controls/secondclick.h"
#include "controls/uihelpers.h"
#include "core/base/msgdialogs.h"
#include "core/facade/address.h"
#include "core/facade/errors.h"
#include "core/facade/levels.h"
#include "core/session/framedata.h"
#include "frames/addresses/codesgrid.h"
#include "frames/addresses/selectzip.h"
#include "framework/captions.h"

namespace {
enum Page { AddressPage, PersonsPage, CodesPage, SettingsPage };
enum { receiptWanted = Qt::UserRole, isChangedHere };

// CallBook(&IAddress::GetAddress, id)
template<class Result, class... Parameters,
    class... Arguments> Result CallBook(Result (IAddress::*operation)(const Ticket &, Parameters...), const Arguments &...arguments)
{
    return ((*CoAddress::CreateRemote(FrameData()->host)).*operation)(FrameData()->ticket, arguments...);
}
}

TZVAddressPersons::TZVAddressPersons()
    : RowsPage(nullptr, tr("&Person"), 111016, "tlPersons",
               {Column<AddressPerson>("Name", tr("Name"), 200, &AddressPerson::name).Images(&ImageModule2().Common_Images16, [](const AddressPerson &p) { return p.active ? 34 : 35; }).AutoWidth(),
                Column<AddressPerson>("Title", tr("Title"), 160, &AddressPerson::title).AutoWidth()}),
      btnNew(ui::button("btnNew", tr("&New"))), btnDelete(ui::button("btnDelete", tr("&Delete")))
{
    using namespace ui;
    using P = AddressPerson;
    list->setFixedHeight(124);
    grpPerson_ = group(tr("Person"),
        bind("edtName", tr("Na&me:"), &P::name),
        bind("edtTitle", tr("Title:"), &P::title),
        row(bind("edtPhoneNumber", tr("Phone:"), &P::phoneNumber, Wide::Choice), bind("edtMobilePhone", tr("Mobile phone:"), &P::mobilePhone, Wide::Choice)),
        row(bind("edtPager", tr("Pager:"), &P::pager, Wide::Choice), bind("edtEID", tr("EID:"), &P::eid, Wide::Choice)),
        bind("edtEmail", tr("eMail:"), &P::email),
        bind("memComment", tr("Comment:"), &P::comment),
        bind("chkActive", tr("Active"), &P::active));
    setLayout(areas(page(list, row(btnNew, btnDelete), grpPerson_)));
    on(btnNew, &QPushButton::clicked, this, [this] {
        Changed();
        AddRow({});
        Enter();
    });
    on(btnDelete, &QPushButton::clicked, this, [this] {
        DeleteRow();
        if (!HasRow())
            btnNew->setFocus();
    });
}

void TZVAddressPersons::Load(AddressID address)
{
    rows = address ? CallBook(&IAddress::GetChildAddresses, address) : CallBook(&IAddress::GetPersons);
    shown_ = rows;
    ApplyFieldSizesToEdits(rows, this);
    ShowRows();
}

void TZVAddressPersons::NeedUnchanged(AddressID address) const
{
    if (address && rows.HasChanges())
        shown_.NeedUnchanged(CallBook(&IAddress::GetChildAddresses, address));
}

void TZVAddressPersons::Store(AddressID address)
{
    if (!rows.HasChanges())
        return;
    const int place = record.place;
    for (rows.First(); !rows.Eof(); rows.Next())
        if (rows.Get<AddressID>("AddressID") != address)
            rows.Set("AddressID", address);
    rows.Post();
    CallBook(&IAddress::SavePersons, rows);
    Load(address);
    ShowRows(place);
}

bool TZVAddressPersons::CheckPersonName()
{
    const std::vector<AddressPerson> persons = FromRows<AddressPerson>(rows);
    const auto nameless = std::ranges::find_if(persons, [](const AddressPerson &person) { return person.name.trimmed().isEmpty(); });
    if (nameless != persons.end())
        list->SetSelectedRow(int(nameless - persons.begin()));
    return nameless == persons.end();
}

void TZVAddressPersons::RowShown()
{
    grpPerson_->setEnabled(HasRow());
    btnDelete->setEnabled(HasRow());
}

void TZVAddressPersons::Enter()
{
    HasRow() ? findChild<QWidget *>("edtName")->setFocus() : btnNew->setFocus();
}

TZVAddressPropFrame::TZVAddressPropFrame(QWidget *parent)
    : TZVAddressPage(parent, tr("Edit address"), 111015), pages_(new QTabWidget), groups_(new TZVAddressGroup),
      persons_(new TZVAddressPersons), sgCodes(new TZVCodesGrid("sgCodes")),
      lstMessageTypes(new QListWidget), lstUsages(new QListWidget), chkReceipt(new QCheckBox(tr("Receipt wanted")))
{
    using namespace ui;
    auto *const codes = new QWidget;
    codes->setLayout(column(bind_("cmbUserCodeSysID", tr("User code system:"), &Address::userCodeSystem, Wide::LongChoice),
                            line(tr("Address codes:"), sgCodes)));
    pages_->setObjectName("pages");
    pages_->addTab(MakeAddressPage(), tr("&Address"));
    pages_->addTab(persons_, persons_->windowTitle());
    pages_->addTab(codes, tr("Codes"));
    pages_->addTab(MakeSettingsPage(), tr("Address settings"));
    setLayout(areas(pages_));
    setFocusProxy(pages_);

    bind_.OnChanged(this, [this] {
        if (Changed())
            bind_.Read(address_);
    });
    connect(persons_, &TZVAddressPage::OnModified, this, &TZVAddressPage::OnModified);
    on(sgCodes, &TZVCodesGrid::Change, this, [this] { Changed(); });
    OnZipCode(pages_->findChild<QLineEdit *>("edtZipCode"), [this] {
        if (!LookUpZipCode(address_))
            return;
        bind_.Show(address_);
        Changed();
        findChild<QWidget *>("edtCity")->setFocus();
    });
    on(pages_, &QTabWidget::currentChanged, this, [this](int page) {
        emit OnContextChange(helpContext = 111015 + page);
        if (!pages_->tabBar()->hasFocus())      // the arrow keys go through the tabs
            Enter();
    });
}

QWidget *TZVAddressPropFrame::MakeAddressPage()
{
    using namespace ui;
    using A = Address;
    groups_->setFixedHeight(120);
    return page(
        bind_("edtName", tr("&Name:"), &A::name),
        bind_("edtAddress1", tr("Address 1:"), &A::address1),
        bind_("edtAddress2", tr("Address 2:"), &A::address2),
        row(bind_("edtZipCode", tr("Zipcode:"), &A::zipCode, Wide::Code), bind_("edtCity", tr("City:"), &A::city, Wide::LongChoice)),
        bind_("edtDistrict", tr("District:"), &A::district, Wide::LongChoice),
        row(bind_("edtState", tr("State/Province:"), &A::state, Wide::LongChoice), bind_("edtCountry", tr("Country:"), &A::country, Wide::Choice)),
        row(bind_("edtPhoneNumber", tr("&Telephone:"), &A::phoneNumber, Wide::LongChoice), bind_("edtFaxNumber", tr("Fax:"), &A::faxNumber, Wide::Choice)),
        bind_("edtEmail", tr("eMail:"), &A::email),
        bind_("edtHomePage", tr("Homepage:"), &A::homePage),
        row(bind_("edtEID", tr("EID:"), &A::eid, Wide::LongChoice), bind_("chkActive", tr("Active"), &A::active)),
        line(tr("Group:"), groups_),
        bind_("memComment", tr("Comment:"), &A::comment));
}

QWidget *TZVAddressPropFrame::MakeSettingsPage()
{
    using namespace ui;
    lstMessageTypes->setObjectName("lstMessageTypes");
    lstUsages->setObjectName("lstUsages");
    chkReceipt->setObjectName("chkReceipt");
    for (QListWidget *const list : {lstMessageTypes, lstUsages})
        on(list, &QListWidget::itemChanged, this, [this, list](QListWidgetItem *item) {
            if (!Changed())
                return;
            const Busy busy(this);
            item->setData(isChangedHere, true);
            messageTypesChanged_ = true;
            list->setCurrentItem(item);
            UpdateReceipt();
        });
    on(lstMessageTypes, &QListWidget::currentItemChanged, this, &TZVAddressPropFrame::UpdateReceipt);
    on(chkReceipt, &QCheckBox::clicked, this, [this](bool on) {
        const Busy busy(this);
        lstMessageTypes->currentItem()->setData(receiptWanted, on);
        lstMessageTypes->currentItem()->setData(isChangedHere, true);
        messageTypesChanged_ = true;
        emit OnModified();
    });
    return page(group(tr("Enabled message types:"), lstMessageTypes, chkReceipt), group(tr("Type of address:"), lstUsages));
}

void TZVAddressPropFrame::Enter()
{
    const auto first = [this](const char *name) { pages_->currentWidget()->findChild<QWidget *>(name)->setFocus(); };
    switch (pages_->currentIndex()) {
    case AddressPage: return first("edtName");
    case PersonsPage: return persons_->Enter();
    case CodesPage: return first("sgCodes");
    default: first("lstMessageTypes");
    }
}

// Loading

bool TZVAddressPropFrame::LoadAddress()
{
    const WaitCursor wait;
    const bool isNew = !addressID;
    joinsGroup_ = isNew;
    messageTypesChanged_ = false;
    {
        const Busy busy(this);
        const bool administers = FrameData()->adminLevel == adLocal || FrameData()->adminLevel == adSystem;
        pages_->widget(AddressPage)->findChild<QWidget *>("edtEID")->setEnabled(administers);       // persons have an edtEID, too
        findChild<QWidget *>("cmbUserCodeSysID")->setEnabled(administers);
        pages_->setTabVisible(SettingsPage, administers);
        groups_->setVisible(isNew);
        if (isNew) {
            groups_->ShowFind = groups_->ShowAllKinds = false;
            groups_->Rebuild();
            groups_->SelectGroup(groupID);
        }
        LoadRow();
        persons_->Load(addressID);
        LoadCodes();
        LoadMessageTypes();
    }
    pages_->setCurrentIndex(!isNew && personID > 0 ? PersonsPage : AddressPage);
    if (isNew || row_.RecordCount() == 1)
        return true;
    MessageDlgDefault(tr("Cannot find selected address"), mtError, mbOK);
    return false;
}

void TZVAddressPropFrame::LoadRow()
{
    row_ = addressID ? CallBook(&IAddress::GetAddress, addressID) : CallBook(&IAddress::GetAddresses);
    ApplyFieldSizesToEdits(row_, pages_->widget(AddressPage));
    address_ = row_.IsEmpty() ? Address() : FromRow<Address>(row_);
    auto *const systems = findChild<QComboBox *>("cmbUserCodeSysID");
    systems->clear();
    systems->addItem(QString(), 0);
    Recordset offered = CallBook(&IAddress::GetCodeSystems);
    for (offered.First(); !offered.Eof(); offered.Next())
        systems->addItem(offered.Text("TermName"), offered.Int("TermID"));
    if (address_.userCodeSystem && systems->findData(address_.userCodeSystem.value) < 0)
        systems->addItem(FrameData()->GetTerm(address_.userCodeSystem).termName, address_.userCodeSystem.value);
    bind_.Show(address_);
}

void TZVAddressPropFrame::LoadCodes()
{
    sgCodes->Load(CallBook(&IAddress::GetAddressCodeTerms), CallBook(&IAddress::GetAddressCodes, addressID));
}

void TZVAddressPropFrame::LoadMessageTypes()
{
    lstMessageTypes->clear();
    lstUsages->clear();
    Recordset types = CallBook(&IAddress::GetMessageTypes), taken = CallBook(&IAddress::GetAddressMessageTypes, addressID),
        usages = CallBook(&IAddress::GetAddressUsages, addressID);
    for (types.First(); !types.Eof(); types.Next())
        if (types.Bool("Active")) {
            const bool takes = taken.Locate("MsgType", types.Text("MsgType"));
            auto *const item = new QListWidgetItem(types.Text("MsgType"), lstMessageTypes);
            item->setCheckState(takes ? Qt::Checked : Qt::Unchecked);
            item->setData(receiptWanted, takes && taken.Bool("ReceiptWanted"));
        }
    for (int usage = 0; usage < 8; ++usage)
        (new QListWidgetItem(AddressUsageName(usage), lstUsages))->setCheckState(usages.Locate("AddressUsageID", usage) ? Qt::Checked : Qt::Unchecked);
    UpdateReceipt();
}

void TZVAddressPropFrame::UpdateReceipt()
{
    const QListWidgetItem *const item = lstMessageTypes->currentItem();
    const bool takes = item && item->checkState() == Qt::Checked;
    chkReceipt->setEnabled(takes);
    chkReceipt->setChecked(takes && item->data(receiptWanted).toBool());
}

// Saving

AddressID TZVAddressPropFrame::SaveAddressData()
{
    const auto refuse = [this](Page page, QWidget &fields, const QString &why) {
        MessageDlgDefault(why, mtWarning, mbOK);
        pages_->setCurrentIndex(page);
        ui::Refuse(fields.findChild<QWidget *>("edtName"));
        return AddressID();
    };
    FinishZipCode(this);
    if (address_.name.trimmed().isEmpty())
        return refuse(AddressPage, *pages_->widget(AddressPage), tr("Addressname is missing"));
    if (!persons_->CheckPersonName())
        return refuse(PersonsPage, *persons_, tr("Name of person is missing"));
    if (!addressID && !CheckDuplicates())
        return {};
    const WaitCursor wait;
    persons_->NeedUnchanged(addressID);
    if (!StoreAddress())
        return {};
    persons_->Store(addressID);
    if (joinsGroup_ && groups_->FocusedGroupID > 0)
        CallBook(&IAddress::AddAddressToGroup, groups_->FocusedGroupID, addressID);
    joinsGroup_ = false;
    if (const Recordset &codes = sgCodes->Store("AddressID", addressID.value); codes.HasChanges()) {
        CallBook(&IAddress::SaveAddressCodes, codes);
        LoadCodes();
    }
    SaveMessageTypes();
    return addressID;
}

bool TZVAddressPropFrame::CheckDuplicates()
{
    const Recordset similar = CallBook(&IAddress::FindSimilarAddresses, address_.name, address_.address1, address_.address2, address_.phoneNumber);
    const SecondClickGuard::Unasked unasked;
    return similar.IsEmpty() || TZVAddressDuplicate(this, similar).ShowModal() == mrYes;
}

bool TZVAddressPropFrame::StoreAddress()
{
    if (!addressID && row_.IsEmpty())
        row_.Append();
    ToRow(address_, row_);
    if (address_.eid.isEmpty() && !row_.IsNull("EID"))
        row_.Clear("EID");
    ClearZeros(row_, {"UserCodeSysID"});
    row_.Post();
    if (!row_.HasChanges())
        return true;
    try {
        addressID = CallBook(&IAddress::SaveAddress, row_);
    } catch (const FacadeError &error) {
        if (error.Number() != erInvalidAddressEID)
            throw;
        MessageDlgDefault(tr("Incorrect EID. Stated EID already exits."), mtError, mbOK);
        pages_->setCurrentIndex(AddressPage);
        ui::Refuse(pages_->currentWidget()->findChild<QWidget *>("edtEID"));
        return false;
    }
    const Busy busy(this);
    LoadRow();
    return true;
}

// Saves only ticks that the user has changed. Otherwise a message type that a colleague has just added for this address would be lost again.
void TZVAddressPropFrame::SaveMessageTypes()
{
    if (!messageTypesChanged_)
        return;
    Recordset taken = CallBook(&IAddress::GetAddressMessageTypes, addressID), usages = CallBook(&IAddress::GetAddressUsages, addressID);
    for (int i = 0; i < lstMessageTypes->count(); ++i) {
        const QListWidgetItem &item = *lstMessageTypes->item(i);
        if (!item.data(isChangedHere).toBool())
            continue;
        const bool known = taken.Locate("MsgType", item.text());
        if (item.checkState() != Qt::Checked) {
            if (known)
                taken.Delete();
            continue;
        }
        if (!known) {
            taken.Append();
            taken.Set("MsgType", item.text());
            taken.Set("AddressID", addressID);
        }
        if (!known || taken.Bool("ReceiptWanted") != item.data(receiptWanted).toBool())
            taken.Set("ReceiptWanted", item.data(receiptWanted).toBool());
        taken.Post();
    }
    CallBook(&IAddress::SaveAddressMessageTypes, taken);
    for (int usage = 0; usage < lstUsages->count(); ++usage) {
        const bool on = lstUsages->item(usage)->checkState() == Qt::Checked;
        if (!lstUsages->item(usage)->data(isChangedHere).toBool() || on == usages.Locate("AddressUsageID", usage))
            continue;
        if (on)
            CallBook(&IAddress::AddAddressUsage, addressID, usage, true);
        else
            CallBook(&IAddress::RemoveAddressUsage, addressID, usage);
    }
    messageTypesChanged_ = false;
    const Busy busy(this);
    LoadMessageTypes();
}

TZVAddressDuplicate::TZVAddressDuplicate(QWidget *owner, Recordset similar) : TZVStoredPosForm(owner, "FrAddressDuplicate")
{
    using namespace ui;
    setWindowTitle(tr("Address duplicate check"));
    helpContext = HelpContext(111007);
    auto *const list = new TZVTreeList;
    const std::tuple<const char *, QString, int> columns[] = {{"Name", tr("Name"), 120}, {"Address1", tr("Address 1"), 110},
                                                              {"Address2", tr("Address 2"), 70}, {"ZipCode", tr("Zipcode"), 50},
        {"City", tr("City"), 70}, {"PhoneNumber", tr("Phone"), 80}, {"FaxNumber", tr("Fax"), 80}};
    for (const auto &[field, caption, width] : columns)
        list->AddColumn(caption, width);
    for (similar.First(); !similar.Eof(); similar.Next()) {
        TZVTreeListRow *const row = list->AddRow();
        int column = 0;
        for (const auto &[field, caption, width] : columns)
            row->GetCell(column++)->SetText(similar.Text(field));
    }
    QPushButton *const btnYes = button("btnYes", tr("Yes")), *const btnNo = button("btnNo", tr("No"));
    setLayout(column(tr("The following address(es) has simularities in name, address, or phonenumber"), list,
                     tr("Do you want to save the new address anyway?"), buttons(btnYes, btnNo)));
    btnNo->setDefault(true);
    btnNo->setFocus();
    on(btnYes, &QPushButton::clicked, this, [this] { done(mrYes); });
    on(btnNo, &QPushButton::clicked, this, [this] { done(mrNo); });
    if (!PositionRestored())
        resize(800, 320);
}

#include "moc_addressprop.cpp"
