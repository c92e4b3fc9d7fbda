#pragma once
#include "core/facade/remote.h"

// [person], [patient] and [user] as in frameset.h, [found] as in getpatient.h; [term] = TermID, TermName, Active
class IEditPatient {
public:
    static constexpr char remoteName[] = "IEditPatient";
    virtual ~IEditPatient() = default;

    // [person], NMark, PhoneNumber, MobilePhone, Email, WorkPhone, BirthPlace, Private, DoubleReg, FDUserID, FDUnitID, FDChanged, FDStatus,
    // NationalityID, MartialStatusID, LanguageID, InterpreterNeeded, Comment, Photo, RowVersion
    virtual Recordset GetPatient(const Ticket &ticket, PatientID patient) = 0;
    virtual PatientID SavePatient(const Ticket &ticket, const Recordset &patient) = 0;      // without an id a new patient
    // What was changed of one patient: it is stored together, or nothing is. Closed rows stay as they are.
    struct Changes {
        // With Save() of the rows that the user saw: they have no version that tells what somebody else has changed since.
        struct Rows {
            Recordset rows;
            QByteArray seen;
        };
        Recordset patient, codes;
        Rows addresses, relatives, employers;
        std::optional<QByteArray> photo;            // empty: it goes
        std::optional<PatientID> master;            // none: the patient is no double any more
    };
    virtual PatientID SavePatientChanges(const Ticket &ticket, PatientID patient, const Changes &changes) = 0;      // nobody: a new patient
    virtual Recordset GetPatientList(const Ticket &ticket) = 0;                             // [found]: the first 200 by name
    virtual Recordset GetPatientSummary(const Ticket &ticket, PatientID patient) = 0;       // [patient]
    // [patient], Registrations of several, some in two rows, of which the first holds. For a timer: it keeps no deserted session open.
    virtual Recordset GetPatientSummaries(const Ticket &ticket, const QList<PatientID> &patients) = 0;
    virtual Recordset FindPatientID(const Ticket &ticket, const QString &codeNumber) = 0;   // PatientID
    virtual Recordset GetPatientPhoto(const Ticket &ticket, PatientID patient) = 0;         // PatientID, Photo; one row, also without a photo
    virtual void SavePatientPhoto(const Ticket &ticket, const Recordset &photo) = 0;

    // PatientAddressID, PatientID, AddressType, Active, Domiciled, CareOf, Address1, Address2, ZipCode, City, District, State, Country,
    // PhoneNumber, CityCode, DistrictCode, StateCode
    virtual Recordset GetPatientAddresses(const Ticket &ticket, PatientID patient) = 0;
    virtual void SavePatientAddresses(const Ticket &ticket, const Recordset &addresses) = 0;
    // RelativeID, PatientID, RelativeTypeID, LanguageID, Name, CodeNumber, BirthDate, DeceasedDate, Deceased, Custodian, CareOf, Address1,
    // Address2, ZipCode, City, State, Country, PhoneNumber, WorkPhone, Profession, BirthPlace, MobilePhone, Email
    virtual Recordset GetRelatives(const Ticket &ticket, PatientID patient) = 0;
    virtual int SaveRelatives(const Ticket &ticket, const Recordset &relatives) = 0;        // the number of rows
    // PatientEmployerID, PatientID, EmployerID, Profession, WorkPhone, HiredNr, HiredFrom, HiredTo, MainEmployer; of its address Name, Address1,
    // Address2, ZipCode, City, Country, State, PhoneNumber, FaxNumber, Email, HomePage
    virtual Recordset GetEmployers(const Ticket &ticket, PatientID patient) = 0;
    virtual void SaveEmployers(const Ticket &ticket, const Recordset &employers) = 0;
    virtual Recordset GetPatientCodes(const Ticket &ticket, PatientID patient) = 0;         // PatientID, TermID, TermName, Code
    virtual void SavePatientCodes(const Ticket &ticket, const Recordset &codes) = 0;

    virtual Recordset GetCodeNumberHistory(const Ticket &ticket, PatientID patient) = 0;    // CodeNumber, Created
    virtual Recordset GetDoubleRegistration(const Ticket &ticket, PatientID patient) = 0;   // [person]: the master, or no row
    virtual Recordset GetDoubleRegistered(const Ticket &ticket, PatientID patient) = 0;     // [person]: the doubles of this patient
    virtual void SetDoubleRegistration(const Ticket &ticket, PatientID master, PatientID patient) = 0;
    virtual void RemoveDoubleRegistration(const Ticket &ticket, PatientID patient) = 0;

    virtual Recordset GetTitles(const Ticket &ticket) = 0;                                  // [term]
    virtual Recordset GetMaritalStatuses(const Ticket &ticket) = 0;                         // [term]
    virtual Recordset GetNationalities(const Ticket &ticket) = 0;                           // [term]
    virtual Recordset GetLanguages(const Ticket &ticket) = 0;                               // [term]
    virtual Recordset GetFamilyDoctorStatuses(const Ticket &ticket) = 0;                    // [term]
    virtual Recordset GetRelativeTypes(const Ticket &ticket) = 0;                           // [term]
    virtual Recordset GetCodeTerms(const Ticket &ticket) = 0;                               // TermID, TermName, Description
    virtual Recordset GetCodeNumberTypes(const Ticket &ticket) = 0;                         // Name, SearchOnly, Definition
    virtual Recordset GetUnits(const Ticket &ticket) = 0;                                   // UnitID, Name, Address1, Address2, ZipCode, City; all active
    virtual Recordset GetUnitUsers(const Ticket &ticket, UnitID unit) = 0;                  // [user], Active
    virtual Recordset GetUser(const Ticket &ticket, AnyUserID user) = 0;                    // [user]
    virtual Recordset GetCityByZipCode(const Ticket &ticket, const QString &zipCode) = 0;   // ZipCode, City, District, State, CityCode, DistrictCode, StateCode
    virtual UserID FindFamilyDoctorUser(const Ticket &ticket, const QString &codeSystem, const QString &code) = 0;
    virtual UnitID FindFamilyDoctorUnit(const Ticket &ticket, const QString &codeSystem, const QString &code) = 0;
};

using CoEditPatient = Remote<IEditPatient>;
