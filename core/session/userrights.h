#pragma once
#include "core/base/ids.h"
#include "core/facade/types.h"

// Which modules the logged-in user may use. The server names them; an empty list means every module, but only when the server has
// said so: before that, and after a failed answer, no module is allowed.
class TZVUserRights {
public:
    TZVUserRights();
    ~TZVUserRights();
    Q_DISABLE_COPY_MOVE(TZVUserRights)
    static TZVUserRights *Instance();           // the main window's; none before there is one

    // At the start of each session. An error passes on: a session without rights must not start.
    void Load(const QString &host, const Ticket &ticket, const QString &sessionText);
    void Clear();                               // at logout

    bool IsUnrestricted() const { return loaded_ && modules_.isEmpty(); }
    bool HasModuleRight(int module) const { return modules_.contains(module); }
    bool IsModuleAllowed(int module) const { return IsUnrestricted() || HasModuleRight(module); }
    bool IsModuleAllowedForCaseBookType(CaseBookID type, int module);       // asks the server once for each casebook type
    // What the server tells of the customer: "CustomerID", "CustomerName".
    bool GetInfoValue(const QString &key, QString &text) const;

private:
    bool loaded_ = false;
    QString host_, sessionText_;
    Ticket ticket_;
    QSet<int> modules_;
    QHash<CaseBookID, QSet<int>> caseBookModules_;
};
