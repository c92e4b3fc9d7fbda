#pragma once
#include "core/facade/remote.h"

// Yellow notes: short texts about a patient, for everybody at a unit or for everybody who opens a casebook.
// [note] = NoteID, PatientID, JournalTypeID, UnitID, CreatedBy, CreatedDate, Text, RowVersion; exactly one of casebook and unit is set
class INote {
public:
    static constexpr char remoteName[] = "INote";
    virtual ~INote() = default;

    virtual Recordset NewNote(const Ticket &ticket) = 0;                                                            // [note], no rows
    virtual Recordset GetNote(const Ticket &ticket, const QString &note) = 0;                                       // [note]
    virtual Recordset GetNotes(const Ticket &ticket, PatientID patient, CaseBookID caseBook, UnitID unit) = 0;      // [note]; of either of them
    virtual int SaveNotes(const Ticket &ticket, const Recordset &notes) = 0;                                        // the id of the first one saved
    virtual int GetNoteCount(const Ticket &ticket, PatientID patient, CaseBookID caseBook, UnitID unit) = 0;        // of GetNotes
};

using CoNote = Remote<INote>;
