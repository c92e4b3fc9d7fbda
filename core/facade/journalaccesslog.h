#pragma once
#include "core/facade/remote.h"

// Who has opened, printed, sent and received a casebook, newest first.
class IJournalAccessLog {
public:
    static constexpr char remoteName[] = "IJournalAccessLog";
    virtual ~IJournalAccessLog() = default;

    virtual Recordset GetAccessLog(const Ticket &ticket, CaseBookID caseBook, PatientID patient) = 0;       // AccessDateTime, CloseDateTime, UserName, UnitName
    virtual Recordset GetPrintouts(const Ticket &ticket, CaseBookID caseBook, PatientID patient) = 0;       // Created, ReportName, ReportDefName, UserName, UnitName
    virtual Recordset GetExportLog(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;       // Exported, UnitName, ExportedByName, ExportedTo, Comment
    virtual Recordset GetImportLog(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;       // Imported, UnitName, ImportedByName, ImportedFrom
    virtual Recordset GetConsentLog(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;      // Created, CreatedByName, PrivateAccessType, Description
    // Created, CreatedByName, UnitName, Private, PrivateAccessType, Description
    virtual Recordset GetUnitAccessLog(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;
    // Created, ReportName, ReportDefName, PatientName, UserName, UnitName; both days count whole
    virtual Recordset GetUnitPrintouts(const Ticket &ticket, UnitID unit, DateTime from, DateTime to) = 0;
};

using CoJournalAccessLog = Remote<IJournalAccessLog>;
