#pragma once
#include "core/base/recordset.h"

class TZVModuleParamCommand;

enum EcAgeStatus { ageNone, ageChild, ageElderly };

// Where the cashier works, and whom the next payment is for. The session of a register is shared by all who work there until it is closed.
class TThisEcSession {
public:
    DateTime visitDate;                 // empty: today, whichever day that is by then
    bool claimEditMode = false;

    QString ecModuleName, ecCashRegName;
    int ecModuleID = 0, ecCashRegID = 0;
    UserID userID;
    int trSessionID = 0;
    bool sessionOpen = false;
    DateTime sessionStart;
    Recordset cashRegisterCodes;        // which codes follow payments and lines

    PatientID patientID;
    QString patientName, personalId, codeNumberType;
    QString state, stateCode, city, cityCode, district, districtCode, zipCode, phoneNumber;         // of the patient's registered address
    EcAgeStatus ageStatus = ageNone;
    Recordset patientRebates, patientEcCodes;       // closed without a patient

    int relativeID = 0;
    QString relativeName, relativeState, relativeCountry, relativeCity, relativeZipCode, relativeAddress1, relativeAddress2,
        relativePhoneNumber, relativeCareOf;

    AddressID addressID;
    QString addressName, addressState, addressCountry, addressCity, addressZipCode, addressAddress1, addressAddress2, addressPhoneNumber;
    bool payingPartyFromPatient = false;

    DateTime GetVisitDate() const;
    void OpenSession(UserID user);      // joins the register's open session, or opens one
    bool IsSessionStillOpen();          // a colleague may have closed it; a session that was opened since is joined
    bool LoadFromCommand(const TZVModuleParamCommand &command);         // true when it names an economy module

    // A patient who is refused leaves patientID empty.
    void LoadPatient(PatientID patient, int childStatusUnderAge, int elderlyStatusOverAge, int patientCodesRequired, bool ageLimitByYearOfBirth);
    Recordset ReadPatient(PatientID patient);       // as stored now; relatives and payers are not read
    void SetRelative(int relative);
    void SetPayingParty(AddressID address, bool fromPatient);
    void ClearPatient();
    void ClearRelative();
    void ClearPayingParty();
};

void ClearCashRegister(TThisEcSession &session);

// They ask where there are several, and say so where there is none. The session is not opened.
bool SelectCashRegister(TThisEcSession &session, int preselectCashRegID = 0);
bool SelectEcModule(TThisEcSession &session);
bool SelectSummationType(int ecModuleID, int &ecSummationTypeID, QString &name, int &mode);
