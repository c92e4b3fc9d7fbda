#pragma once
#include "core/base/recordset.h"

class TZVModuleParamCommand;

enum EcAgeStatus { ageNone, ageChild, ageElderly };

// The address where a patient is registered. His payments keep it.
struct EcHome {
    QString zipCode, state, stateCode, city, cityCode, district, districtCode;
};

struct EcRelative {
    int id = 0;
    QString name;
    QStringList address;                // as it is shown
};

struct EcCompany {
    AddressID addressID;
    QString name;
    QStringList address;
};

// Whom the payment in work is for, and all that holds for him alone. The next patient begins with a new one.
struct Payment {
    PatientID patientID;
    QString patientName, personalId, phoneNumber;
    EcHome home;
    DateTime birthDate;
    Recordset patientRebates, patientEcCodes;       // closed without a patient
    EcRelative relative;
    EcCompany company;                  // that usually pays for him
};

// Where the cashier works, and what he has chosen for whoever comes. The session of a register is shared by all who work there until it is closed.
class TThisEcSession {
public:
    DateTime visitDate;                 // empty: today, whichever day that is by then
    EcCompany company;                  // that pays for all; none while the payment has one of its own
    bool claimEditMode = false;

    QString ecModuleName, ecCashRegName;
    int ecModuleID = 0, ecCashRegID = 0;
    int trSessionID = 0;
    bool sessionOpen = false;
    Recordset cashRegisterCodes;        // which codes follow payments and lines

    Payment payment;

    const EcCompany &Company() const { return payment.company.addressID ? payment.company : company; }         // that pays
    DateTime GetVisitDate() const;
    EcAgeStatus AgeStatus(int childStatusUnderAge, int elderlyStatusOverAge, bool ageLimitByYearOfBirth) const;        // on the day of the visit
    void OpenSession();                 // joins the register's open session, or opens one
    bool IsSessionStillOpen();          // a colleague may have closed it; a session that was opened since is joined
    bool LoadFromCommand(const TZVModuleParamCommand &command);         // true when it names an economy module

    // A patient who is refused leaves the payment without one.
    void LoadPatient(PatientID patient, int patientCodesRequired);
    Recordset ReadPatient(PatientID patient);       // as stored now; relatives and payers are not read
    void SetRelative(int relative);
    void SetPayingParty(AddressID address, bool fromPatient);
    void ClearPayingParty() { payment.company = company = {}; }
};

// They ask where there are several, and say so where there is none. The session is not opened.
bool SelectCashRegister(TThisEcSession &session, int preselectCashRegID = 0);
bool SelectEcModule(TThisEcSession &session);
bool SelectSummationType(int ecModuleID, int &ecSummationTypeID, QString &name, int &mode);
