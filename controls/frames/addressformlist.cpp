#include "controls/frames/addressformlist.h"
#include "controls/layout.h"
#include "controls/treelist.h"
#include "core/facade/address.h"
#include "core/session/framedata.h"

TZVAddressFormList::TZVAddressFormList(QWidget *owner) : TZVStoredPosForm(owner, "FrAddressList")
{
    using namespace ui;
    setWindowTitle(tr("Addresslist"));
    helpContext = HelpContext(111010);
    auto *const edtSearch = new QLineEdit;
    edtSearch->setObjectName("edtSearch");
    auto *const list = new TZVTreeList;
    list->setObjectName("TreeList");
    list->AddColumn(tr("Name"), 200).SetAutoWidth(true);
    list->AddColumn(tr("Address 1"), 160);
    list->AddColumn(tr("Address 2"), 120);
    QPushButton *const btnOK = button("btnOK", tr("OK")), *const btnCancel = button("btnCancel", tr("Cancel")), *const btnHelp = button("btnHelp", tr("Help"));
    setLayout(column(line(tr("&Name:"), edtSearch), list, buttons(btnOK, btnCancel, btnHelp)));
    btnOK->setDefault(true);
    btnOK->setEnabled(false);
    on(edtSearch, &QLineEdit::textChanged, this, &TZVAddressFormList::Search);
    on(list->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, [btnOK](TZVTreeListRow *row) { btnOK->setEnabled(row); });
    on(list->SubTreeList, &TZVCustomcxTreeList::RowDblClick, this, [btnOK] { btnOK->click(); });
    on(btnOK, &QPushButton::clicked, this, [this, list] {
        ChosenAddressID = AddressID(list->GetFocusedRow()->GetData());
        accept();
    });
    on(btnCancel, &QPushButton::clicked, this, [this] { reject(); });
    on(btnHelp, &QPushButton::clicked, this, [this] { ShowHelp(); });
    if (!PositionRestored())
        resize(675, 432);
}

void TZVAddressFormList::showEvent(QShowEvent *event)
{
    if (!event->spontaneous())
        guarded(this, [this] {
            addresses_ = CoAddress::CreateRemote(FrameData()->host)->GetAddressList(FrameData()->ticket, 0, false);
            Search();
        });
    TZVStoredPosForm::showEvent(event);
}

void TZVAddressFormList::Search()
{
    const QString text = findChild<QLineEdit *>("edtSearch")->text().trimmed();
    auto *const list = findChild<TZVTreeList *>("TreeList");
    const UpdateLock lock(list);
    list->Clear();
    const int id = addresses_.Field(u"AddressID"), name = addresses_.Field(u"Name"), first = addresses_.Field(u"Address1"), second = addresses_.Field(u"Address2");
    for (addresses_.First(); !addresses_.Eof(); addresses_.Next()) {
        if (!addresses_.Text(name).contains(text, Qt::CaseInsensitive))
            continue;
        TZVTreeListRow *const row = list->AddRow(0, false, addresses_.Text(name));
        row->GetCell(1)->SetText(addresses_.Text(first));
        row->GetCell(2)->SetText(addresses_.Text(second));
        row->SetData(addresses_.Int(id));
    }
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

#include "moc_addressformlist.cpp"
