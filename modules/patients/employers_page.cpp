#include "modules/patients/employers_page.h"
#include "controls/imagelists.h"
#include "frames/addresses/addressformlist.h"
#include "modules/patients/patientfacade.h"

TAttrib_Employer::TAttrib_Employer(QWidget *parent)
    : PropertyRows(parent, tr("Employer"), 104012, "lvEmployers",
                   {Column<Employer>("Name", tr("Employer"), 200, &Employer::name).Images(&ImageModule2().PatientAttributes_Actions16, [](const Employer &e) { return e.mainEmployer ? 1 : -1; }),
                    Column<Employer>("Address1", tr("Address"), 240, &Employer::address1,
                                     [](const Employer &e) { return e.address1 + ' ' + e.city; }).AutoWidth()}),
      lblAddress(new QLabel), chkMainEmployer(new QCheckBox(tr("Main employer"))), btnDelete(ui::button("btnDelete", tr("&Delete")))
{
    using namespace ui;
    using E = Employer;
    QPushButton *const btnNew = button("btnNew", tr("&New..."));
    chkMainEmployer->setObjectName("chkMainEmployer");
    list->setFixedHeight(124);
    grpEmployerInfo = group(QString(" "), line(tr("Address:"), lblAddress), bind("lblPhoneNumber", tr("Phone:"), &E::phoneNumber),
                            bind("lblFaxNumber", tr("Fax:"), &E::faxNumber),
                            bind("lblEmail", tr("eMail:"), &E::email), bind("lblHomePage", tr("HomePage:"), &E::homePage));
    grpEmployerEdit = group(tr("Employment"),
        row(bind("edtHiredFrom", tr("Employed from:"), &E::hiredFrom), bind("edtHiredTo", tr("Employed to:"), &E::hiredTo)),
        bind("edtProfession", tr("Profession:"), &E::profession, Wide::Name),
        bind("edtHiredNr", tr("Employment No:"), &E::hiredNr, Wide::Choice),
        bind("edtWorkPhone", tr("Direct phone:"), &E::workPhone, Wide::Choice),
        chkMainEmployer);
    setLayout(areas(page(list, row(btnNew, btnDelete), grpEmployerInfo, grpEmployerEdit)));
    on(btnNew, &QPushButton::clicked, this, &TAttrib_Employer::Add);
    on(btnDelete, &QPushButton::clicked, this, [this] { DeleteRow(); });
    on(chkMainEmployer, &QCheckBox::clicked, this, &TAttrib_Employer::MakeMain);
}

void TAttrib_Employer::Load()
{
    ShowStored(LoadEmployer(GetPatientID()));
    bind.ApplySizes(rows);
    ShowRows();
}

void TAttrib_Employer::Write(IEditPatient::Changes &changes)
{
    changes.employers = {rows, seen};
}

void TAttrib_Employer::RowShown()
{
    QStringList address{record.address1, record.address2, (record.zipCode + ' ' + record.city).trimmed(), record.state, record.country};
    address.removeAll(QString());
    lblAddress->setText(address.join('\n'));
    grpEmployerInfo->setTitle(record.name);
    grpEmployerInfo->setVisible(HasRow());
    grpEmployerEdit->setEnabled(HasRow());
    btnDelete->setEnabled(HasRow());
    chkMainEmployer->setChecked(record.mainEmployer);
    chkMainEmployer->setEnabled(!record.mainEmployer);         // it is given up only for another one
}

void TAttrib_Employer::Add()
{
    TZVAddressFormList addresses(this);
    if (addresses.ShowModal() != mrOk || !Changed())
        return;
    Employer added{.address = addresses.ChosenAddressID, .mainEmployer = rows.IsEmpty()};
    const std::pair<const char *, QString *> fields[] = {{"Name", &added.name}, {"Address1", &added.address1},
                                                         {"Address2", &added.address2}, {"ZipCode", &added.zipCode},
        {"City", &added.city}, {"Country", &added.country}, {"State", &added.state}, {"PhoneNumber", &added.phoneNumber}, {"FaxNumber", &added.faxNumber},
        {"Email", &added.email}, {"HomePage", &added.homePage}};
    for (const auto &[name, value] : fields)
        *value = addresses.GetAddressField(added.address, name);
    AddRow(added);
}

void TAttrib_Employer::MakeMain()
{
    if (!Changed())
        return;
    const int chosen = record.place;
    for (rows.First(); !rows.Eof(); rows.Next())
        if (const bool isMain = rows.RecNo() == chosen + 1; rows.Bool("MainEmployer") != isMain)
            rows.Set("MainEmployer", isMain);
    rows.Post();
    ShowRows(chosen);
}

#include "moc_employers_page.cpp"
