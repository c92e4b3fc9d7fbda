#pragma once
#include "core/session/person.h"
#include "modules/patients/addresses_page.h"

class BirthDateEdit;
class TzvCanvasEdit;

struct PersonalData {
    QString name, nameMark, title, sex, codeNumberType, codeNumber, phoneNumber, mobilePhone, email, workPhone, birthPlace, comment;
    DateTime birthDate, deceasedDate, doctorSince;
    bool deceased = false, isPrivate = false, interpreterNeeded = false;
    UserID doctor;
    UnitID doctorUnit;
    TermID doctorStatus, nationality, maritalStatus, language;

    bool operator==(const PersonalData &) const = default;
    static constexpr auto Fields()
    {
        using P = PersonalData;
        return std::tuple{Field{"Name", &P::name}, Field{"NMark", &P::nameMark}, Field{"Title", &P::title}, Field{"Sex", &P::sex},
                          Field{"CodeNumberType", &P::codeNumberType}, Field{"CodeNumber", &P::codeNumber}, Field{"PhoneNumber", &P::phoneNumber},
                          Field{"MobilePhone", &P::mobilePhone}, Field{"Email", &P::email}, Field{"WorkPhone", &P::workPhone}, Field{"BirthPlace", &P::birthPlace},
                          Field{"Comment", &P::comment}, Field{"BirthDate", &P::birthDate}, Field{"DeceasedDate", &P::deceasedDate}, Field{"FDChanged", &P::doctorSince},
                          Field{"Deceased", &P::deceased}, Field{"Private", &P::isPrivate}, Field{"InterpreterNeeded", &P::interpreterNeeded},
                          Field{"FDUserID", &P::doctor}, Field{"FDUnitID", &P::doctorUnit}, Field{"FDStatus", &P::doctorStatus},
                          Field{"NationalityID", &P::nationality}, Field{"MartialStatusID", &P::maritalStatus}, Field{"LanguageID", &P::language}};
    }
};

// Who the patient is, where he lives, and his family doctor. It is the page that registers a new patient.
class TAttrib_Patient : public TZVEditPropertyFrame {
    Q_OBJECT

public:
    explicit TAttrib_Patient(QWidget *parent);

    TAttrib_OtherAddresses *otherAddresses = nullptr;   // set by the host: one of all addresses is active
    TZVPerson GetPerson() const;                        // as the fields tell him
    void DeactivateDomicileAddress();                   // another one has become the active one
    std::optional<PatientAddress> GetChangedAddress() const { return addressChanged_ ? std::optional(domicile_) : std::nullopt; }

    bool Validate() override;
    void Write(IEditPatient::Changes &changes) override;

protected:
    void Load() override;
    void Announce() override;
    void TakePatientData(const PatientAttributes::TXMLPatient &patient) override;

private:
    ui::Item IdentityGroup();
    ui::Item AddressGroup();
    ui::Item DoctorGroup();
    void Show();
    void ShowDoctor();
    void ChooseDoctor();
    void NumberTyped();
    bool ReadInputs();
    bool ReadCodeNumber();                              // and what it tells of birth date and sex; false: the user will look at it again
    bool IsCodeNumberChanged() const;
    void AddressChanged();
    void ShowAddress();

    QLineEdit *const edtCodeNumber, *const edtPatLastName, *const edtDoctor;
    BirthDateEdit *const edtBirthDate;
    TzvCanvasEdit *const edtPatFirstName;
    QCheckBox *const chkMale, *const chkFemale, *const chkActiveAddress;
    QLabel *const lblDoctorSince;

    Recordset row_;
    PersonalData stored_, data_;
    Bind<PersonalData> bind_;
    QStringList shown_;                                 // names and their mark, as they stood before the user changed them
    PatientAddress domicile_, storedDomicile_;
    Bind<PatientAddress> bindAddress_;
    bool addressChanged_ = false;
};

// "Holm, Per" are the family name "Holm" and the given names "Per"; without a comma all is family name.
std::pair<QString, QString> SplitName(const QString &name);
