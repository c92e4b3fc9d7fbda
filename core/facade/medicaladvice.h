#pragma once
#include "core/facade/remote.h"

// Advice about a health issue of the patient: to whom it was given and by which means.
// [advice] = [row] and the fields after it as in drfacade.h, Comment, HealthIssuesDataRowID
// [givenTo] = DataRowID, Version, GivenToNo, GivenTo, GivenToText
// [givenBy] = DataRowID, Version, GivenByNo, GivenBy, GivenByText
class IMedicalAdvice {
public:
    static constexpr char remoteName[] = "IMedicalAdvice";
    virtual ~IMedicalAdvice() = default;
    using Advice = std::array<Recordset, 3>;                                                // [advice], [givenTo], [givenBy]

    virtual Advice NewMedicalAdvice(const Ticket &ticket) = 0;                              // no rows
    virtual Recordset GetMedicalAdvices(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;        // [advice]
    virtual Advice GetMedicalAdvice(const Ticket &ticket, DataRowID row) = 0;
    virtual Advice GetMedicalAdviceVersion(const Ticket &ticket, DataRowID row, int version) = 0;
    // One, with all its receivers and means: those of the version before are gone. Or deletes several.
    virtual DataRowID SaveMedicalAdvice(const Ticket &ticket, const Recordset &advice, const Recordset &givenTo, const Recordset &givenBy) = 0;
    virtual void SignMedicalAdvice(const Ticket &ticket, DataRowID row, int version) = 0;
    virtual Recordset GetGivenByTerms(const Ticket &ticket) = 0;                            // TermID, TermName, Active
    virtual Recordset GetGivenToTerms(const Ticket &ticket) = 0;                            // the same
    virtual Recordset GetPatientGivenBy(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;        // [givenBy]; of the newest versions
    virtual Recordset GetPatientGivenTo(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;        // [givenTo]; the same
    virtual Recordset GetPatientHealthIssues(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;   // DataRowID, Version, Name, Deleted; discontinued ones too
    virtual Recordset GetLatestMedicalAdvices(const Ticket &ticket, PatientID patient, CaseBookID caseBook, int limit) = 0;       // [advice]
};

using CoMedicalAdvice = Remote<IMedicalAdvice>;
