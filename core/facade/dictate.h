#pragma once
#include "core/facade/remote.h"

// Dictations. Without their sound they are read, saved and signed through IDRFacade, under this class id.
// [dictation] = [row] as in drfacade.h, Name, TemplateID, Status, Priority, Comment, Instruction, Duration, RecordingID
class IDictate {
public:
    static constexpr char remoteName[] = "IDictate";
    static constexpr char classID[] = "{91B16801-A708-42AC-82E7-49C540A02A53}";
    virtual ~IDictate() = default;

    virtual Recordset GetPatientDictations(const Ticket &ticket, PatientID patient, CaseBookID caseBook, int limit) = 0;    // of this casebook
    // [dictation], PatientName, CodeNumber, CodeNumberType, BirthDate, JournalName; all but the transcribed ones
    virtual Recordset GetUnitDictations(const Ticket &ticket, UnitID unit) = 0;
    // One dictation, whose new version gets the sound as a new recording
    virtual DataRowID SaveDictation(const Ticket &ticket, const Recordset &dictation, const Recordset &audio) = 0;
    virtual Recordset NewAudio(const Ticket &ticket) = 0;                                       // Audio; no rows
    virtual Recordset GetAudio(const Ticket &ticket, DataRowID row, int recording) = 0;         // no row for that of another record
    virtual Recordset GetTemplates(const Ticket &ticket, CaseBookID caseBook) = 0;              // TemplateID, TemplateName
    virtual Recordset GetTemplateTerms(const Ticket &ticket, int templateID) = 0;               // TTermID, ParentTtermID, TermID; parents first
    virtual int CountDictations(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;
    virtual Recordset GetJournalTypes(const Ticket &ticket, UnitID unit) = 0;                   // JournalTypeID, Name
    virtual Recordset GetDictationCounts(const Ticket &ticket, UnitID unit, const QString &status) = 0;     // Journalname, CountByJournal
};

using CoDictate = Remote<IDictate>;
