#pragma once
#include "core/facade/remote.h"

// [user] = UserDataID, UserID, Name, Initial, Title
class ISessionFacade {
public:
    static constexpr char remoteName[] = "ISessionFacade";
    virtual ~ISessionFacade() = default;

    // A refused login by the account of the operating system (empty password) answers an empty ticket; all else throws.
    virtual Ticket Login(const QString &userName, const QString &password, const QString &program, const QString &version) = 0;
    virtual void Logout(const Ticket &ticket) = 0;
    // Each minute, for whoever needs nothing else of the server: throws when the session has ended, and tells of his keys (presence.h).
    virtual void Watch(const Ticket &ticket) = 0;
    virtual QString GetSessionText(const Ticket &ticket) = 0;
    virtual Recordset GetUnits(const Ticket &ticket) = 0;                                   // UnitID, Name
    // The administrator level there (0 user, 1 of the unit, 2 of the system) and [user], Sex, CodeNumber, CodeNumberType.
    virtual std::tuple<int, Recordset> SelectUnit(const Ticket &ticket, UnitID unit) = 0;
    virtual Recordset GetModuleRights(const Ticket &ticket) = 0;                            // ModuleID; no rows: every module
    virtual Recordset GetJournalTypeModules(const Ticket &ticket, CaseBookID caseBook) = 0; // ModuleID; no rows: every module
    virtual void ChangePassword(const QString &userName, const QString &oldPassword, const QString &newPassword) = 0;
    virtual Recordset GetSampleUsers() = 0;             // LoginName, Password, Name, Title, UnitName; none in a real clinic
    virtual void SaveErrorReport(const Ticket &ticket, const QString &text) = 0;
};

using CoSessionFacade = Remote<ISessionFacade>;
