#pragma once
#include "core/facade/remote.h"

// Examinations after a template: a value, a comment and a remark mark for each of its items.
class IStatusCheck {
public:
    static constexpr char remoteName[] = "IStatusCheck";
    virtual ~IStatusCheck() = default;
    using Check = std::array<Recordset, 2>;             // SectionID, SectionName, Comment; SortOrder, ItemID, ItemName, ItemValue, Comment, Remark

    virtual Recordset GetTemplates(const Ticket &ticket, CaseBookID caseBook) = 0;      // TermID, TermName
    virtual Recordset GetTemplateItems(const Ticket &ticket, TermID form) = 0;          // TermID, TermName, SortOrder, DefaultValue, RemarkValue
    virtual Check NewStatusCheck(const Ticket &ticket) = 0;
    virtual Check GetStatusCheck(const Ticket &ticket, DataRowID row) = 0;
    virtual Check GetStatusCheckVersion(const Ticket &ticket, DataRowID row, int version) = 0;
    // A row for each item of each check, with SectionComment and ItemComment.
    virtual Recordset GetPatientItemValues(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;
    virtual DataRowID SaveStatusCheck(const Ticket &ticket, const Recordset &check, const Recordset &items) = 0;
    virtual void SignStatusCheck(const Ticket &ticket, DataRowID row, int version) = 0;
    virtual Recordset GetStatusChecks(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;
    virtual Recordset GetCaseBookTypes(const Ticket &ticket, UnitID unit) = 0;          // JournalTypeID, Name
};

using CoStatusCheck = Remote<IStatusCheck>;
