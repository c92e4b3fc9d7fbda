#pragma once
#include "core/facade/remote.h"

// A course of care with its plan. It travels whole, and each save is a new version.
// [case] = CaseId, Version, Name, Type, Status, StartDate, EndDate, Comment, DiagnoseDataRowID, HealthIssueDataRowID, PatientID,
//     JournalTypeID, UnitID, Deleted, CreatedBy, Created
// [occasions] = CaseId, Version, SortOrder, Name, Status, Deviation, DateOfOccasion, Comment
// [activities] = CaseId, Version, SortOrderOcc, SortOrder, Name, Module, Status, Deviation, DateOfActivity, Comment
// [care providers] = CaseId, Version, UserDataID       [links] = CaseId, JournalTypeID, DataRowID, ModuleID
// [listed] = CaseId, Name, Type, Status, StartDate, EndDate, Comment, JournalTypeID, PatientID, PatientName, CodeNumber, CodeNumberType,
//     BirthDate, Careliable (the names, and a blank)
using CaseRows = std::array<Recordset, 5>;
enum CasePart { cpCase, cpOccasions, cpActivities, cpCareProviders, cpLinks };

class ICasePlan {
public:
    static constexpr char remoteName[] = "ICasePlan";
    virtual ~ICasePlan() = default;
    virtual CaseRows GetCase(const Ticket &ticket, const QString &caseId) = 0;
    virtual CaseRows GetCaseVersion(const Ticket &ticket, const QString &caseId, int version) = 0;
    virtual CaseRows GetNewCase(const Ticket &ticket) = 0;                                  // no rows
    virtual QString SaveCase(const Ticket &ticket, const CaseRows &plan) = 0;
    virtual Recordset GetCaseTypes(const Ticket &ticket) = 0;                               // TermID, TermName
    virtual std::array<Recordset, 2> GetPatientDiagnoses(const Ticket &ticket, PatientID patient, CaseBookID caseBook, int limit, int chronic) = 0;
    virtual Recordset GetUnitCases(const Ticket &ticket, UnitID unit, int unused) = 0;      // [listed]
    virtual Recordset GetUnitCasesOfCareProvider(const Ticket &ticket, UnitID unit, int unused, AnyUserID user) = 0;
    virtual Recordset GetDiagnosis(const Ticket &ticket, DataRowID row) = 0;                // Code, Name; no row for one that is hidden or deleted
    virtual Recordset GetHealthIssue(const Ticket &ticket, DataRowID row) = 0;              // Name; the same
    virtual Recordset GetCareProviders(const Ticket &ticket, UnitID unit) = 0;              // UserID, Name of those who have cases there
    virtual Recordset GetCaseVersions(const Ticket &ticket, const QString &caseId) = 0;     // [case], the oldest first
    virtual Recordset GetPatientCaseCounts(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;       // Name of the type, NrOfCase
    virtual Recordset GetUnitCaseCounts(const Ticket &ticket, UnitID unit) = 0;
    virtual CaseRows GetPatientCases(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;     // all in this casebook
};

// The plans that new cases begin with. Only administrators change them, and only the RowVersion that they were shown.
// [template] = OccasionTemplateID, JournalTypeID, Name, Description, RowVersion
// [occasions] = OccasionTemplateID, SortOrder, Name, Description       [activities] = the same, SortOrderOcc, Module
class IOccasionTemplate {
public:
    static constexpr char remoteName[] = "IOccasionTemplate";
    virtual ~IOccasionTemplate() = default;
    virtual Recordset GetTemplateJournalTypes(const Ticket &ticket, UnitID unit, AnyUserID user) = 0;       // JournalTypeID, Name
    virtual Recordset GetTemplates(const Ticket &ticket, CaseBookID caseBook) = 0;                          // [template], by name
    virtual std::array<Recordset, 2> GetTemplate(const Ticket &ticket, int id) = 0;                         // [occasions], [activities]
    virtual std::array<Recordset, 3> GetNewTemplate(const Ticket &ticket) = 0;                              // all three; no rows
    virtual int SaveTemplate(const Ticket &ticket, const Recordset &head, const Recordset &occasions, const Recordset &activities) = 0;
    virtual void DeleteTemplate(const Ticket &ticket, int id, int version) = 0;
    // Those behind it move up.
    virtual void DeleteOccasionTemplate(const Ticket &ticket, int id, int version, int occasion) = 0;
    virtual void DeleteActivityTemplate(const Ticket &ticket, int id, int version, int occasion, int activity) = 0;
};

using CoCasePlan = Remote<ICasePlan>;
using CoOccasionTemplate = Remote<IOccasionTemplate>;
