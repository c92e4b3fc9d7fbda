#pragma once
#include "core/facade/remote.h"

// The records of a patient as the reading view shows them, whatever module wrote them.
// [entry] = DataRowID, Version, ModuleID, Deleted, DataDate, UnitID, OwnedBy, SignedBy, SignedDate, PatientID, JournalTypeID,
//     FirstSignedVersion, Draft, UseTime, Private, Data, Outdated; Data is the text of the newest version as a client has rendered it, null when there is none.
//     Dates and numbers stand there in the forms of a desk, so each kind of desk, which the client names, has texts of its own
class IJournal {
public:
    static constexpr char remoteName[] = "IJournal";
    virtual ~IJournal() = default;

    virtual Recordset GetJournal(const Ticket &ticket, PatientID patient, CaseBookID caseBook, const QString &desk) = 0;           // [entry]; deleted ones too
    virtual Recordset GetJournalModules(const Ticket &ticket, CaseBookID caseBook) = 0;                             // ModuleID, Sortorder
    // DataDate, Deleted, OwnedBy, SignedBy, SignedDate, LastVersion, FirstSignedVersion, Draft, UseTime, Private
    virtual Recordset GetJournalRow(const Ticket &ticket, DataRowID row) = 0;
    // [entry]; those above it
    virtual Recordset GetNewJournalRows(const Ticket &ticket, PatientID patient, CaseBookID caseBook, DataRowID highest, const QString &desk) = 0;
    virtual bool HasRecordsElsewhere(const Ticket &ticket, PatientID patient) = 0;         // that stand only under another registration of the patient
    virtual void SaveJournalCache(const Ticket &ticket, const QString &desk, const Recordset &texts) = 0;           // DataRowID, Version, Data

    // First within a click (core/facade/together.h) that reads these records one after the other: each question is put once for all of them.
    virtual void ReadAhead(const Ticket &ticket, const QList<DataRowID> &rows) = 0;

    // DataDate, DataRowID; of this one casebook
    virtual Recordset GetEntryDates(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;
    virtual Recordset GetNewEntryDates(const Ticket &ticket, PatientID patient, CaseBookID caseBook, DataRowID highest) = 0;

    virtual void SetPrivate(const Ticket &ticket, const QList<DataRowID> &rows, bool isPrivate) = 0;                // all of them or none

    // Records that colleagues have written, signed or deleted since then, also under another registration of the patient: DataRowID, ModuleID,
    // CancelsDataRowID, and State, which differs after each change. What is stored beside the records, such as yellow notes, always has a row, with a
    // negative DataRowID. The call does not count as use, and so keeps no session of an absent user open.
    virtual Recordset GetChangesOfOthers(const Ticket &ticket, PatientID patient, CaseBookID caseBook, DateTime since) = 0;
};

using CoJournal = Remote<IJournal>;
