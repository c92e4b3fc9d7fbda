#include "tests/support/clinic/sampleclinic.h"
#include "server/loader.h"
#include "server/reports.h"

SampleClinic::SampleClinic(const std::function<void(Server &server)> &more)
    : copy((more ? more(server) : void(), server.Tables()), [this](Store &filled) {
          LoadSample(server, filled, SampleDates::AsWritten);
          ShipReports(filled);
      }), store(*[this] {
          SetNow(DateTime(QDate(2024, 6, 15), QTime(8, 5)));
          server.Use("localhost", copy.Open());
          return &server.StoreOf("localhost");
      }())
{
}

SampleClinic::~SampleClinic()
{
    SetNow(EmptyDate);
    server.Use("localhost", nullptr);       // closed before its copy goes
}

Ticket SampleClinic::Open(int user, int unit)
{
    return OpenSession(store, UserID(user), UnitID(unit));
}

Ticket SampleClinic::Login(const QString &name, int unit)
{
    store.Begin(false);
    const Recordset units = store.Read("SELECT x.UserID, x.UnitID FROM UserAccount u JOIN UserUnit x ON x.UserID = u.UserID WHERE u.LoginName = ? ORDER BY x.UnitID", {name});
    store.Rollback();
    if (units.IsEmpty())
        qFatal("The sample clinic has no user %s", qPrintable(name));
    return Open(units.Int("UserID"), unit ? unit : units.Int("UnitID"));
}

int ErrorOf(const std::function<void()> &work)
{
    try {
        work();
    } catch (const FacadeError &e) {
        return e.Number();
    }
    return -1;
}
