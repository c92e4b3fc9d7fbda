#pragma once
#include "core/facade/remote.h"

// [user] = UserDataID, UserID, Name, Initial, Title
// [person] = PatientID, Name, Title, Sex, CodeNumberType, CodeNumber, BirthDate, Deceased, DeceasedDate
// [patient] = [person], NMark, HomePhone, WorkPhone, MobilePhone, Email, AddressType, CareOf, Address1, Address2, ZipCode, City, District,
//     State, Country, CityCode, DistrictCode, StateCode, AddressPhone, FDUserID, FDUnitID, FDStatus, InterpreterNeeded, Private, DoubleReg;
//     the address is the active one, or else the domicile
class IFrameSet {
public:
    static constexpr char remoteName[] = "IFrameSet";
    virtual ~IFrameSet() = default;

    virtual Recordset GetJournalTypes(const Ticket &ticket, UnitID unit) = 0;               // JournalTypeID, Name, AccessType
    virtual int GetJournalTypeAccess(const Ticket &ticket, UnitID unit, CaseBookID caseBook) = 0;      // 0 none to 3 all
    virtual Recordset GetWorkForUsersInUnit(const Ticket &ticket, UnitID unit, CaseBookID caseBook) = 0;    // [user]
    virtual Recordset GetUnitUsers(const Ticket &ticket, UnitID unit) = 0;                  // [user]
    virtual Recordset GetUnitTermCodes(const Ticket &ticket, UnitID unit) = 0;              // TermID, Code
    virtual Recordset GetUserTermCodes(const Ticket &ticket, AnyUserID user) = 0;           // TermID, Code
    virtual Recordset GetPartyUnits(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;      // UnitID
    virtual Recordset GetPartyUnitsForMenu(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;   // UnitID; private entries
    // The type is "E" for an emergency, "C" for consent.
    virtual void SaveUnitPrivateReason(const Ticket &ticket, PatientID patient, CaseBookID caseBook, const QString &type, const QString &comment) = 0;
    virtual Recordset GetPhoto(const Ticket &ticket, PatientID patient) = 0;                // Photo
    virtual Recordset GetSetting(const Ticket &ticket, const QString &name) = 0;            // Setting
    virtual Recordset GetAutoCorrection(const Ticket &ticket) = 0;                          // AutoCorrectionID, KeySequence, Substitute, UserID
    virtual int SaveAutoCorrection(const Ticket &ticket, const Recordset &entries) = 0;     // the number of rows

    // [user], Sex, CodeNumber, CodeNumberType, PhoneNumber, MobilePhone, Pager, Email
    virtual Recordset GetUser(const Ticket &ticket, UserDataID user) = 0;
    virtual Recordset GetNewestUser(const Ticket &ticket, UserID user) = 0;
    virtual Recordset GetColleagues(const Ticket &ticket, UnitID unit) = 0;                 // newest name and title of everybody who works there
    // UnitID, Name, Eid, Address1, Address2, ZipCode, City, State, Country, PhoneNumber, FaxNumber, Email, HomePage
    virtual Recordset GetUnit(const Ticket &ticket, UnitID unit) = 0;
    virtual Recordset GetPerson(const Ticket &ticket, PatientID patient) = 0;               // [person]
    virtual Recordset GetPatient(const Ticket &ticket, PatientID patient) = 0;              // [patient], Registrations
    virtual Recordset GetJournalTypeInfo(const Ticket &ticket) = 0;                         // JournalTypeID, Name, UseTime, UnitPrivate

    // Whether other units have entries, and private ones. None of them is open before SaveUnitViews.
    virtual std::pair<bool, bool> OpenCasebook(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;
    virtual void SaveUnitViews(const Ticket &ticket, PatientID patient, CaseBookID caseBook, const Recordset &views) = 0;   // UnitID, Private
    virtual void CloseCasebook(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;

    // A branch of the settings tree; without a user the one that all share.
    virtual Recordset LoadBranch(const Ticket &ticket, const QString &branch, AnyUserID user) = 0;          // Setting; no row: nothing stored yet
    virtual void SaveBranch(const Ticket &ticket, const QString &branch, AnyUserID user, const QByteArray &setting) = 0;

    // DataRowID, Version, Created, CreatedBy, DataDate, UseTime, OwnedBy, SignedBy, SignedDate, Draft
    virtual Recordset GetDataRowVersions(const Ticket &ticket, DataRowID row) = 0;
    // Version, SignedBy, SignedDate, Kind: "S" signed, "F" signed for the owner, "C" countersigned
    virtual Recordset GetDataRowSignatures(const Ticket &ticket, DataRowID row) = 0;
};

using CoFrameSet = Remote<IFrameSet>;
