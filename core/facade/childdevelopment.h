#pragma once
#include "core/facade/remote.h"

// Examinations of a child's development: data rows with ExamType, Comment and Development (the bytes of an XML document).
class IChildDevelopment {
public:
    static constexpr char remoteName[] = "IChildDevelopment";
    virtual ~IChildDevelopment() = default;

    virtual Recordset GetChildDevelopment(const Ticket &ticket, DataRowID id) = 0;
    virtual Recordset NewChildDevelopment(const Ticket &ticket) = 0;                        // no rows
    virtual Recordset GetChildDevelopments(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;
    virtual Recordset GetChildDevelopmentVersion(const Ticket &ticket, DataRowID id, int version) = 0;
    virtual DataRowID SaveChildDevelopment(const Ticket &ticket, const Recordset &examination) = 0;
    virtual void SignChildDevelopment(const Ticket &ticket, DataRowID id, int version) = 0;
};

using CoChildDevelopment = Remote<IChildDevelopment>;
