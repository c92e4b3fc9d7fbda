#pragma once
#include "core/facade/remote.h"

// The health issues of patients, and those of a unit that it keeps track of.
// [issue] = [row] and the fields after it as in drfacade.h, Name, HealthIssuesItemID, HealthIssuesListID, StartDate, EndDate, IssueType,
//     IssueTypeText, HPrivate, Comment
// [tracked] = [issue], PatientName, CodeNumber, CodeNumberType, BirthDate, ListName, ClassName, ClassID, SchoolYearID, AddressID. Only what is
//     public, not ended and not discontinued. In the tracking of a unit with schools a pupil's issue has a row for each school year,
//     with the pupil's last class of that year; otherwise each issue has one row.
class IHealthIssue {
public:
    static constexpr char remoteName[] = "IHealthIssue";
    virtual ~IHealthIssue() = default;

    virtual Recordset NewHealthIssue(const Ticket &ticket) = 0;                                             // [issue]; no rows
    virtual Recordset GetLatestPatientHealthIssues(const Ticket &ticket, PatientID patient, CaseBookID caseBook, int limit) = 0;      // [issue]; current ones
    virtual void DiscontinueHealthIssue(const Ticket &ticket, DataRowID row, int version, AnyUserID by, DateTime date, const QString &comment, const QString &endDate) = 0;
    virtual Recordset GetTrackingHealthIssues(const Ticket &ticket, UnitID unit) = 0;                       // [tracked]
    virtual Recordset GetHealthIssue(const Ticket &ticket, DataRowID row) = 0;                              // [issue]
    virtual Recordset GetIssueTypes(const Ticket &ticket) = 0;                                              // TermID, TermName, Active
    virtual Recordset GetClasses(const Ticket &ticket, int schoolYear, AddressID school) = 0;               // ClassID, Name
    virtual Recordset GetSchoolYears(const Ticket &ticket) = 0;                                             // SchoolYearID, Name
    virtual Recordset GetSchools(const Ticket &ticket, UnitID unit) = 0;                                    // AddressID, Name, Active
    virtual Recordset GetLatestUnitHealthIssues(const Ticket &ticket, UnitID unit, int limit) = 0;          // [tracked]
    virtual Recordset GetPatientHealthIssues(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;       // [issue]; discontinued ones too
};

// The registers from which health issues are chosen.
class IAdminHealthIssues {
public:
    static constexpr char remoteName[] = "IAdminHealthIssues";
    virtual ~IAdminHealthIssues() = default;

    virtual Recordset GetRegisters(const Ticket &ticket, CaseBookID caseBook) = 0;          // HealthIssuesListID, Name, Active. Casebook 0: all that the unit may read
    virtual Recordset GetRegisterItems(const Ticket &ticket, int list) = 0;                 // HealthIssuesItemID, Name, Active
};

using CoHealthIssue = Remote<IHealthIssue>;
using CoAdminHealthIssues = Remote<IAdminHealthIssues>;
