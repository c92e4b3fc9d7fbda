#pragma once
#include "core/facade/remote.h"

// [warning] = [row] and the fields after it as in drfacade.h, Text, ATCCode, ATCCodeDesc, Comment
class IWarning {
public:
    static constexpr char remoteName[] = "IWarning";
    virtual ~IWarning() = default;

    virtual int GetWarningCount(const Ticket &ticket, PatientID patient, CaseBookID caseBook) = 0;       // current ones, as the pop-up shows them
    virtual void CancelWarning(const Ticket &ticket, DataRowID row, int version, AnyUserID by, DateTime date, const QString &comment) = 0;
    virtual Recordset GetLatestWarnings(const Ticket &ticket, PatientID patient, CaseBookID caseBook, int limit) = 0;     // [warning]; current ones
};

using CoWarning = Remote<IWarning>;
