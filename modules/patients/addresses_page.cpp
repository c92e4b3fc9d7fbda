#include "modules/patients/addresses_page.h"
#include "controls/fields/choicebox.h"
#include "controls/fields/typedfield.h"
#include "controls/imagelists.h"
#include "modules/patients/patientfacade.h"
#include "modules/patients/patients_data.h"

bool PatientAddress::HasData() const
{
    const QString *const texts[] = {&careOf, &address1, &address2, &zipCode, &city, &district, &state, &country, &cityCode, &districtCode, &stateCode};
    return std::any_of(std::begin(texts), std::end(texts), [](const QString *text) { return !text->isEmpty(); });
}

TAttrib_OtherAddresses::TAttrib_OtherAddresses(QWidget *parent)
    : PropertyRows(parent, tr("Other addresses"), 104008, "lvAddresses",
                   {Column<PatientAddress>("AddressType", {}, 200, &PatientAddress::addressType, [](const PatientAddress &a) { return TZVPatientattributes2Data::GetAddressTypeName(a.addressType); }).ByText()
                        .Images(&ImageModule2().PatientAttributes_Actions16, [](const PatientAddress &a) { return a.active ? 2 : -1; })
                        .AutoWidth()}),
      cmbAddressType(new ChoiceBox), btnAdd(ui::button("btnAdd", tr("&Add"))), btnDelete(ui::button("btnDelete", tr("&Delete"))),
      chkActive(new QCheckBox(tr("Acti&ve address")))
{
    using namespace ui;
    using A = PatientAddress;
    cmbAddressType->setObjectName("cmbAddressType");
    chkActive->setObjectName("chkActive");
    for (int type = 1; type <= 6; ++type)
        cmbAddressType->addItem(TZVPatientattributes2Data::GetAddressTypeName(type), type);
    cmbAddressType->setCurrentIndex(-1);
    list->SubTreeList->setHeaderHidden(true);
    list->setFixedHeight(108);
    grpAddress_ = group(tr("Address"),
        bind("edtCareOf", tr("&Care of:"), &A::careOf, Wide::Name),
        bind("edtAddress1", tr("Address &1:"), &A::address1, Wide::Name),
        bind("edtAddress2", tr("Address &2:"), &A::address2, Wide::Name),
        row(bind("edtZipCode", tr("&Zipcode:"), &A::zipCode, Wide::Code), bind("edtCity", tr("City:"), &A::city, Wide::LongChoice)),
        bind("edtDistrict", tr("District:"), &A::district, Wide::Name),
        row(bind("edtState", tr("S&tate:"), &A::state, Wide::LongChoice), bind("edtCountry", tr("Country:"), &A::country, Wide::LongChoice)),
        row(bind("edtCityCode", tr("Codes:"), &A::cityCode, Wide::Code), bind("edtDistrictCode", {}, &A::districtCode, Wide::Code),
            bind("edtStateCode", {}, &A::stateCode, Wide::Code)),
        bind("edtPhoneNumber", tr("Phone:"), &A::phoneNumber, Wide::LongChoice),
        chkActive);
    setLayout(areas(page(group(tr("Address types"), row(cmbAddressType, btnAdd, btnDelete), list), grpAddress_)));

    btnAdd->setEnabled(false);
    cmbAddressType->installEventFilter(this);
    on(cmbAddressType, &QComboBox::currentIndexChanged, this, [this](int index) { btnAdd->setEnabled(index >= 0); });
    on(btnAdd, &QPushButton::clicked, this, &TAttrib_OtherAddresses::Add);
    on(btnDelete, &QPushButton::clicked, this, [this] { DeleteRow(); });
    // The active address is only given up for another one.
    on(chkActive, &QCheckBox::clicked, this, [this] {
        const int chosen = record.place;
        if (!Changed())
            return;
        DeactivateAddresses();
        rows.MoveTo(chosen + 1);
        rows.Set("Active", true);
        rows.Post();
        ShowRows(chosen);
        emit OnAddressChanged();
    });
    LookUpPlaces();
}

// Enter in the list of types adds an address, and never presses OK of the dialog.
bool TAttrib_OtherAddresses::eventFilter(QObject *object, QEvent *event)
{
    const int key = object == cmbAddressType && event->type() == QEvent::KeyPress ? static_cast<QKeyEvent *>(event)->key() : 0;
    if (key != Qt::Key_Return && key != Qt::Key_Enter)
        return PropertyRows::eventFilter(object, event);
    TypedField::Settle(this);
    if (TypedField::Check(cmbAddressType))
        btnAdd->click();
    return true;
}

void TAttrib_OtherAddresses::Load()
{
    ShowStored(LoadPatientAddresses(GetPatientID()));
    rows.SetOnFilterRecord([](const Recordset &row) { return !row.Bool("Domiciled") && row.Int("AddressType") > 0; });
    rows.SetFiltered(true);
    bind.ApplySizes(rows);
    ShowRows();
}

Recordset TAttrib_OtherAddresses::GetAddresses()
{
    Activate();
    Recordset all = rows.Clone();       // if they are refused, the domicile address is still the business of its own page
    all.SetFiltered(false);
    return all;
}

void TAttrib_OtherAddresses::Write(IEditPatient::Changes &changes)
{
    Recordset all = GetAddresses();
    if (domicile_) {
        if (!all.Locate("AddressType", 0))
            all.Append();
        ToRow(*domicile_, all);
        all.Post();
    }
    changes.addresses = {all, seen};
}

void TAttrib_OtherAddresses::Announce()
{
    Module().PostPatientUpdate(puAddresses);
}

void TAttrib_OtherAddresses::RowShown()
{
    grpAddress_->setEnabled(HasRow());
    btnDelete->setEnabled(HasRow());
    chkActive->setChecked(record.active);
    chkActive->setEnabled(!record.active);
}

void TAttrib_OtherAddresses::Add()
{
    if (!Changed())
        return;
    PatientAddress added;
    added.addressType = cmbAddressType->currentData().toInt();
    AddRow(added);
    bind.FieldOf(&PatientAddress::careOf)->setFocus();
}

bool TAttrib_OtherAddresses::HasActiveAddress()
{
    Activate();
    const auto all = FromRows<PatientAddress>(rows);
    return std::any_of(all.begin(), all.end(), [](const PatientAddress &address) { return address.active; });
}

void TAttrib_OtherAddresses::DeactivateAddresses()
{
    if (!HasActiveAddress() || !Changed())
        return;
    const int chosen = record.place;
    for (rows.First(); !rows.Eof(); rows.Next())
        if (rows.Bool("Active"))
            rows.Set("Active", false);
    rows.Post();
    ShowRows(chosen);
}

void TAttrib_OtherAddresses::SetDomicile(const std::optional<PatientAddress> &domicile)
{
    domicile_ = domicile;
    if (domicile)
        Activate();
}

#include "moc_addresses_page.cpp"
