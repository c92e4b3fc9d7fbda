#pragma once
#include "core/facade/sessionfacade.h"
#include "server/server.h"

// A salted hash, slow on purpose: a stolen store gives no passwords away.
QString HashPassword(const QString &password, int rounds = 210000);
bool IsPassword(const QString &password, const QString &hash);

// Begins a session without asking for a password: after a login, for the loader of records, and for tests.
Ticket OpenSession(Store &store, UserID user, UnitID unit = {}, const QString &program = {}, const QString &version = {});
QString TicketHash(const Ticket &ticket);               // all that is stored of a ticket
int SessionMinutes(Store &store);                       // how long a session lasts without use
void UseClinicZone(Store &store);                       // from now on the clock is that of this clinic

class SessionServer : public ServerOf<ISessionFacade> {
public:
    using ServerOf::ServerOf;

    Ticket Login(const QString &userName, const QString &password, const QString &program, const QString &version) override;
    void Logout(const Ticket &ticket) override;
    void Watch(const Ticket &ticket) override;
    QString GetSessionText(const Ticket &ticket) override;
    Recordset GetUnits(const Ticket &ticket) override;
    std::tuple<int, Recordset> SelectUnit(const Ticket &ticket, UnitID unit) override;
    Recordset GetModuleRights(const Ticket &ticket) override;
    Recordset GetJournalTypeModules(const Ticket &ticket, CaseBookID caseBook) override;
    void ChangePassword(const QString &userName, const QString &oldPassword, const QString &newPassword) override;
    Recordset GetSampleUsers() override;
    void SaveErrorReport(const Ticket &ticket, const QString &text) override;

    // Outside of a call. Counts a failure and locks the account after several; throws erWrongLogin.
    UserID CheckPassword(const QString &userName, const QString &password);
};
