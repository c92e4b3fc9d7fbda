#pragma once
#include "modules/patients/propertypage.h"

// An address of the address book, and how the patient is employed there.
struct Employer : EditedRow {
    AddressID address;
    QString name, address1, address2, zipCode, city, country, state, phoneNumber, faxNumber, email, homePage;
    QString profession, workPhone, hiredNr;
    DateTime hiredFrom, hiredTo;
    bool mainEmployer = false;

    static constexpr auto Fields()
    {
        using E = Employer;
        return std::tuple{Field{"EmployerID", &E::address}, Field{"Name", &E::name}, Field{"Address1", &E::address1}, Field{"Address2", &E::address2},
                          Field{"ZipCode", &E::zipCode}, Field{"City", &E::city}, Field{"Country", &E::country}, Field{"State", &E::state},
                          Field{"PhoneNumber", &E::phoneNumber}, Field{"FaxNumber", &E::faxNumber}, Field{"Email", &E::email}, Field{"HomePage", &E::homePage},
                          Field{"Profession", &E::profession}, Field{"WorkPhone", &E::workPhone}, Field{"HiredNr", &E::hiredNr}, Field{"HiredFrom", &E::hiredFrom},
                          Field{"HiredTo", &E::hiredTo}, Field{"MainEmployer", &E::mainEmployer}};
    }
};

class TAttrib_Employer : public PropertyRows<Employer> {
    Q_OBJECT

public:
    explicit TAttrib_Employer(QWidget *parent);
    void Write(IEditPatient::Changes &changes) override;

protected:
    void Load() override;
    void RowShown() override;

private:
    void Add();
    void MakeMain();

    QGroupBox *grpEmployerInfo, *grpEmployerEdit;
    QLabel *const lblAddress;
    QCheckBox *const chkMainEmployer;
    QPushButton *const btnDelete;
};
