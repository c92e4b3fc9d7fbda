#pragma once
#include "core/facade/errors.h"
#include "core/facade/remote.h"

// Copies of a casebook that other clinics, schools and child care get, and those that come from them.
class IJournalExport {
public:
    static constexpr char remoteName[] = "IJournalExport";
    virtual ~IJournalExport() = default;

    virtual Recordset GetAddress(const Ticket &ticket, AddressID address) = 0;              // Name, Address1, Address2, ZipCode, City, EID
    virtual Recordset GetPerson(const Ticket &ticket, int person) = 0;                      // Name, Title
    virtual Recordset GetAddressMessageTypes(const Ticket &ticket, AddressID address) = 0;  // MsgType
    // The modules as "<i>8</i><i>2</i>". Private entries of the user and the user's unit are only sent after a question.
    virtual int CountPrivateEntries(const Ticket &ticket, CaseBookID caseBook, PatientID patient, const QString &modules) = 0;
    // Whether the casebook has others than those of these modules, the user may not use all of them, or the patient has others under another
    // registration. Private entries do not count.
    virtual bool LeavesRecordsOut(const Ticket &ticket, CaseBookID caseBook, PatientID patient, const QString &modules) = 0;
    virtual int SendCaseBook(const Ticket &ticket, CaseBookID caseBook, PatientID patient, const QString &modules, AddressID address, int person,
                             UnitID unit, const QString &comment, bool withPrivate = false) = 0;        // MsgOutID
    // Logs that the casebooks are printed, and answers the same records for the paper, oldest first: PatientID, DataRowID, ModuleID,
    // DataDate, UseTime, UnitID, OwnedBy, SignedBy, SignedDate, Version, FirstSignedVersion, Private, CanceledDate, ImportedFrom, Measured (the
    // text of a record that no module shows).
    virtual Recordset PrintCaseBooks(const Ticket &ticket, CaseBookID caseBook, const QList<PatientID> &patients, const QString &modules,
                                     const QString &receiver, const QString &comment, const QList<PatientID> &withPrivate) = 0;
    // Files the copy of another clinic. Patient -1: the one with the code number of the text. Refused when number, birth date or sex are not the
    // patient's. Records that came from this sender before are skipped, unless the sender has corrected or discontinued them since.
    // "message" is the one that brought it, or 0.
    virtual void ImportCasebook(const Ticket &ticket, const QString &text, UnitID unit, CaseBookID caseBook, PatientID patient, const QString &sender,
                                int message = 0) = 0;

    // Of school health and child care, which keep them
    virtual Recordset GetSchoolAttendance(const Ticket &ticket, int attendance) = 0;        // the attendance, with EndDate
    virtual void SaveSchoolAttendance(const Ticket &ticket, const Recordset &attendance) = 0;
    virtual Recordset GetChildCareRegistration(const Ticket &ticket, const QUuid &id) = 0;  // the registration, with EndDate
    virtual void SaveChildCareRegistration(const Ticket &ticket, const Recordset &registration) = 0;
    virtual Recordset GetChildHealthCare(const Ticket &ticket, PatientID patient) = 0;      // the open admission, else the newest
    virtual void SaveChildHealthCare(const Ticket &ticket, const Recordset &admission) = 0;
};

using CoJournalExport = Remote<IJournalExport>;
