#pragma once
#include "modules/patients/propertypage.h"

struct Relative : EditedRow {
    int id = 0;
    TermID type, language;
    QString name, codeNumber, careOf, address1, address2, zipCode, city, country, state, phoneNumber, mobilePhone, email, workPhone, profession, birthPlace;
    DateTime birthDate, deceasedDate;
    bool custodian = false, deceased = false;

    static constexpr auto Fields()
    {
        using R = Relative;
        return std::tuple{Field{"RelativeID", &R::id}, Field{"RelativeTypeID", &R::type}, Field{"LanguageID", &R::language}, Field{"Name", &R::name},
                          Field{"CodeNumber", &R::codeNumber}, Field{"CareOf", &R::careOf}, Field{"Address1", &R::address1}, Field{"Address2", &R::address2},
                          Field{"ZipCode", &R::zipCode}, Field{"City", &R::city}, Field{"Country", &R::country}, Field{"State", &R::state},
                          Field{"PhoneNumber", &R::phoneNumber}, Field{"MobilePhone", &R::mobilePhone}, Field{"Email", &R::email}, Field{"WorkPhone", &R::workPhone},
                          Field{"Profession", &R::profession}, Field{"BirthPlace", &R::birthPlace}, Field{"BirthDate", &R::birthDate},
                          Field{"DeceasedDate", &R::deceasedDate}, Field{"Custodian", &R::custodian}, Field{"Deceased", &R::deceased}};
    }
    static QList<const char *> Terms() { return {"RelativeTypeID", "LanguageID"}; }
};

class TAttrib_Relatives : public PropertyRows<Relative> {
    Q_OBJECT

public:
    explicit TAttrib_Relatives(QWidget *parent);
    bool Validate() override;
    void Write(IEditPatient::Changes &changes) override;

protected:
    void Load() override;
    void Announce() override;
    void TakePatientData(const PatientAttributes::TXMLPatient &patient) override;
    void FillChoices() override;
    void RowRead(const Relative &before) override;
    void RowShown() override;

private:
    void Find();
    bool IsCodeNumber(const QString &text, QString &codeNumber);
    void TakeRelative(const PatientAttributes::TXMLRelative &relative);

    QGroupBox *grpRelative_;
    QPushButton *btnDelete;
    Recordset types_, languages_;
    DateTime birthDate_;                                // before the user went to its field
    QSet<QString> storedNumbers_;                       // older ones may follow rules that are gone
};
