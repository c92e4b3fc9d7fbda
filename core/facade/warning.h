#pragma once
#include "core/facade/remote.h"

// [warning] = [row] and the fields after it as in drfacade.h, Text, ATCCode, ATCCodeDesc, Comment
class IWarning {
public:
    static constexpr char remoteName[] = "IWarning";
    virtual ~IWarning() = default;

    // Current warnings, of all registrations of the patient.
    virtual int GetWarningCount(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;
    virtual void CancelWarning(const Ticket &ticket, DataRowID row, int version, AnyUserID by, DateTime date, const QString &comment) = 0;
    virtual Recordset GetLatestWarnings(const Ticket &ticket, PatientID patient, CaseBookID caseBook, int limit) = 0;     // [warning]
};

using CoWarning = Remote<IWarning>;
