#pragma once
#include "core/base/datetime.h"
#include "core/base/ids.h"
#include "core/facade/types.h"

// A user or a patient. Users keep their user id, and get a new user data id with every change of name or title. Records hold the user data
// id of their day, so two persons are compared by user id.
struct TZVPerson {
    UserDataID userDataID;
    UserID userID;                  // of a user
    PatientID patientID;            // of a patient
    QString name;                   // last name, comma, given names
    QString initial, title;
    QString sex;                    // "M", "F" or empty
    QString codeNumber, codeNumberType;
    DateTime birthDate;
    bool deceased = false;
    DateTime deceasedDate;

    static TZVPerson FromRow(const Recordset &row);     // whatever of it the row has; an empty recordset gives nobody

    explicit operator bool() const { return userID || patientID; }
    bool IsSamePerson(const TZVPerson &other) const { return userID == other.userID && patientID == other.patientID; }
    QString GetCodeNumberText() const;                  // as the clinic writes it
    QString GetBirthDateText() const;
    QString GetAgeText() const;                         // today's, or that on the day of death
};

struct TZVPatient : TZVPerson {
    QString firstName, surname;     // from the name and its mark
    QString nameMark;
    QString homePhone, workPhone, mobilePhone, email;
    QString address1, address2, zipCode, city, district, state, cityCode, districtCode, stateCode, country;
    UserID familyDoctor;
    UnitID familyDoctorUnit;
    TermID familyDoctorStatus;
    bool isPrivate = false;
    bool doubleReg = false;
    int registrations = 0;          // another number when the patient is linked to other registrations than before
    bool interpreterNeeded = false;

    static TZVPatient FromRow(const Recordset &row);

    void SetName(const QString &text);                  // and splits it
    // Two digits: the number of the first given name to use, and how many. "21" is the second, "12" the first two, "20" all from the second.
    void SetNameMark(const QString &mark);
    void SplitName();
};

struct TZVUnit {
    UnitID unitID;
    QString name, eid, address1, address2, zipCode, city, state, country, phoneNumber, faxNumber, email, homePage;

    static TZVUnit FromRow(const Recordset &row);

    explicit operator bool() const { return bool(unitID); }
};

QString GetPatientDisplayName(const TZVPatient &patient);       // last name, first name
