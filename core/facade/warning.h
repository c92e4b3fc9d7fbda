#pragma once
#include "core/base/textprefix.h"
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

// The text and comment of each warning in force (ATCCode, CancelDataRowID, Text, Comment) against a drug that has these codes.
inline QStringList WarningsAgainst(Recordset warnings, const QStringList &atcCodes)
{
    QStringList found;
    for (warnings.First(); !warnings.Eof(); warnings.Next())
        if (!warnings.Int("CancelDataRowID") && std::ranges::any_of(atcCodes, [&](const QString &code) { return TextsStartAlike(code, warnings.Text("ATCCode")); }))
            found << (warnings.Text("Text") + "\r\n" + warnings.Text("Comment")).trimmed();
    found.removeDuplicates();           // a drug can have several codes, too
    return found;
}

using CoWarning = Remote<IWarning>;
