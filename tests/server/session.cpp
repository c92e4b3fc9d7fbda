#include "core/base/amount.h"
#include "core/base/clinicclock.h"
#include "core/base/compress.h"
#include "core/base/dates.h"
#include "core/base/files.h"
#include "core/facade/presence.h"
#include "tests/support/clinic/sampleclinic.h"
#include "tests/support/run/run.h"
#include <pwd.h>
#include <unistd.h>

class TestSession : public QObject {
    Q_OBJECT

    // Logging in takes a third of a second on purpose, which these tests need not wait for.
    static void UseQuickPasswords(SampleClinic &clinic)
    {
        clinic.store.Begin(true);
        clinic.store.Run("UPDATE UserAccount SET PasswordHash = ?", {HashPassword("prova", 1000)});
        clinic.store.Commit();
    }

private slots:
    void loginAndLockOut()
    {
        SampleClinic clinic;
        UseQuickPasswords(clinic);
        const auto facade = CoSessionFacade::CreateRemote("localhost");
        const auto login = [&](const char *name, const char *password) {
            return ErrorOf([&] { QVERIFY(!facade->Login(name, password, "ZRKClient", "1.0").IsEmpty()); });
        };
        QCOMPARE(login(" ANNA ", "prova"), -1);
        QCOMPARE(login("nobody", "prova"), 25);
        for (int i = 0; i < 5; ++i)
            QCOMPARE(login("anna", "Prova"), 25);
        QCOMPARE(login("anna", "prova"), 25);           // locked, though the password is right
        QCOMPARE(login("bo", "prova"), -1);
        SetNow(Now().AddMinutes(2));
        QCOMPARE(login("anna", "prova"), -1);
    }

    void aStoreThatTakesNothingIsStillRead()
    {
        SampleClinic clinic;
        const Ticket anna = clinic.Open();
        clinic.Run(qgetenv("ZRK_TEST_STORE") == "postgres" ? "SELECT set_config('default_transaction_read_only', 'on', FALSE)" : "PRAGMA query_only = ON");
        const auto units = [&] { return ErrorOf([&] { CoSessionFacade::CreateRemote("localhost")->GetUnits(anna); }); };
        for (int i = 0; i < 3; ++i) {       // longer than a session without use
            SetNow(Now().AddMinutes(40));
            QCOMPARE(units(), -1);
        }
        SetNow(Now().AddMinutes(61));
        QCOMPARE(units(), erSessionEnded);
    }

    void passwordsAreChanged()
    {
        SampleClinic clinic;
        UseQuickPasswords(clinic);
        clinic.store.Begin(true);
        clinic.store.Run("UPDATE UserAccount SET MustChange = 1 WHERE UserID = 12");
        clinic.store.Commit();
        const auto facade = CoSessionFacade::CreateRemote("localhost");
        const auto login = [&](const QString &password) { return ErrorOf([&] { facade->Login("anna", password, "ZRKClient", "1.0"); }); };
        const auto change = [&](const QString &old, const QString &password) { return ErrorOf([&] { facade->ChangePassword("anna", old, password); }); };
        QCOMPARE(login("prova"), 192);
        QCOMPARE(change("prova", "short"), 194);
        QCOMPARE(change("wrong", "long enough"), 25);
        QCOMPARE(change("prova", "long enough"), -1);
        QCOMPARE(login("prova"), 25);
        QCOMPARE(login("long enough"), -1);
        clinic.store.Begin(true);
        clinic.store.Put("SystemSetting", {{"Name", "Server"}, {"Setting", qCompress("PasswordDays=90\n").mid(4)}});
        clinic.store.Commit();
        QCOMPARE(login("long enough"), -1);
        SetNow(Now().AddDays(91));
        QCOMPARE(login("long enough"), 193);
    }

    void theSampleNamesItsUsers()
    {
        SampleClinic clinic;
        const auto facade = CoSessionFacade::CreateRemote("localhost");
        const Recordset users = facade->GetSampleUsers();
        QCOMPARE(users.Text("LoginName"), "anna");
        QCOMPARE(users.Text("UnitName"), "Norra enheten");
        facade->ChangePassword("anna", users.Text("Password"), "her own now");
        QCOMPARE(facade->GetSampleUsers().RecordCount(), users.RecordCount() - 1);
    }

    void onlyTheOwnAccountNeedsNoPassword()
    {
        SampleClinic clinic;
        const QString own = "CLINIC\\" + QString::fromLocal8Bit(getpwuid(geteuid())->pw_name);
        clinic.store.Begin(true);
        clinic.store.Run("UPDATE UserAccount SET SSOName = ? WHERE UserID = 12", {own});
        clinic.store.Run("UPDATE UserAccount SET SSOName = ? WHERE UserID = 13", {"CLINIC\\somebody"});
        clinic.store.Commit();
        const auto facade = CoSessionFacade::CreateRemote("localhost");
        QVERIFY(!facade->Login(own, "", "ZRKClient", "1.0").IsEmpty());
        QVERIFY(facade->Login("CLINIC\\somebody", "", "ZRKClient", "1.0").IsEmpty());
        QVERIFY(facade->Login("anna", "", "ZRKClient", "1.0").IsEmpty());
        QVERIFY(facade->Login("", "", "ZRKClient", "1.0").IsEmpty());
    }

    void ticketsEndAndExpire()
    {
        SampleClinic clinic;
        const auto facade = CoSessionFacade::CreateRemote("localhost");
        const Ticket ticket = facade->Login("bo", "prova", "ZRKClient", "1.0");
        const auto use = [&](const Ticket &t) { return ErrorOf([&] { facade->GetUnits(t); }); };
        QCOMPARE(facade->GetUnits(ticket).RecordCount(), 2);
        QCOMPARE(ErrorOf([&] { Call(clinic.store, ticket, 0); }), 121);                 // no unit chosen yet
        QCOMPARE(ErrorOf([&] { facade->SelectUnit(clinic.Open(12), UnitID(4)); }), 121);    // Anna does not work there
        const auto [level, user] = facade->SelectUnit(ticket, UnitID(4));
        QCOMPARE(level, 0);
        QCOMPARE(user.Text("Name"), "Bo Strand");
        QCOMPARE(std::get<0>(facade->SelectUnit(clinic.Open(19), UnitID(4))), 2);
        QCOMPARE(use(Ticket("0123")), 12);
        QCOMPARE(use(Ticket()), 12);
        // A length that somebody left empty is the usual hour, not none.
        clinic.Run("UPDATE SystemSetting SET Setting = ? WHERE Name = 'Server'", {qCompress("SessionMinutes=\n").mid(4)});
        for (int i = 0; i < 3; ++i) {       // used every 50 minutes, it lasts
            SetNow(Now().AddMinutes(50));
            QCOMPARE(use(ticket), -1);
        }
        SetNow(Now().AddMinutes(61));
        QCOMPARE(use(ticket), 13);
        const Ticket other = clinic.Open(13);
        facade->Logout(other);
        QCOMPARE(use(other), 13);
    }

    // What a desk asks by itself keeps nobody's casebook open, and nobody's pause is taken for longer than it was.
    void aClientsSessionLastsByItsKeys()
    {
        SampleClinic clinic;
        clinic.Run("UPDATE SystemSetting SET Setting = ? WHERE Name = 'Server'", {Deflate("SessionMinutes=10")});
        const auto facade = CoSessionFacade::CreateRemote("localhost");
        const Ticket ticket = clinic.Open(12, 3);
        const auto back = qScopeGuard([] { lastUse = ThisMinute; });
        DateTime key = ThisMinute();
        lastUse = [&] { return key; };
        const auto after = [&](int seconds, bool isKey) {
            SetNow(DateTime(Now().ToQDateTime().addSecs(seconds)));
            key = isKey ? ThisMinute() : key;
            return ErrorOf([&] { facade->Watch(ticket); });
        };
        QCOMPARE(after(50, true), -1);          // in a minute that the server has heard of already
        for (int minute = 0; minute < 9; ++minute)
            QCOMPARE(after(60, false), -1);
        QCOMPARE(after(55, true), -1);
        for (int minute = 0; minute < 10; ++minute)
            QCOMPARE(after(60, false), -1);
        QCOMPARE(after(60, false), 13);
        QCOMPARE(after(1, true), 13);           // whoever comes now has to log in
    }

    void everyDeskHasTheClockOfTheClinic()
    {
        SampleClinic clinic;
        const auto facade = CoSessionFacade::CreateRemote("localhost");
        const auto back = qScopeGuard([zone = qgetenv("TZ")] { qputenv("TZ", zone); });
        const auto logIn = [&](const char *zone) {
            qputenv("TZ", zone);
            facade->Login("anna", "prova", "ZRKClient", "1.0");
            return ClinicZone().id();
        };
        QCOMPARE(logIn("UTC"), "UTC");          // left as it was installed: it must not become the clinic's
        QCOMPARE(logIn("Europe/Copenhagen"), "Europe/Copenhagen");
        QCOMPARE(logIn("America/New_York"), "Europe/Copenhagen");
        SetNow(EmptyDate);
        const QDateTime there = QDateTime::currentDateTimeUtc().toTimeZone(QTimeZone("Europe/Copenhagen"));
        QVERIFY(std::abs(DiffMinutes(Now(), DateTime(there))) <= 1);
        QLocale::setDefault(QLocale("en_US"));
        const auto asBefore = qScopeGuard([] { QLocale::setDefault(QLocale("sv_SE")); });
        QCOMPARE(MoneyText(Amount(1250.5)).simplified(), "1,250.50 kr.");
        QVERIFY(ReadAmount(MoneyText(Amount(1250.5))) == Amount(1250.5));
    }

    // The hub for outside programs and the import of pupils never log in.
    void soHasAProgramThatIsHandedASession()
    {
        Server server;
        const auto remove = qScopeGuard([&] {
            server.Use("localhost", nullptr);
            SetClinicZone({});
            QFile::remove(GetUserDataFolder() + "localhost.db");
        });
        {
            const std::unique_ptr<Store> store = server.OpenStore("localhost");
            store->Begin(true);
            store->Insert("Unit", {{"UnitID", 1}, {"Name", "Norra"}});
            store->Put("SystemSetting", {{"Name", "Clinic"}, {"Setting", Deflate("TimeZone=Asia/Tokyo")}});
            store->Commit();
        }
        server.StoreOf("localhost");
        QCOMPARE(ClinicZone().id(), "Asia/Tokyo");
    }

    void theNightInWhichTheClocksChangeEndsNoSession()
    {
        SampleClinic clinic;
        SetNow(DateTime(QDate(2024, 3, 31), QTime(1, 55)));
        const Ticket ticket = clinic.Open();
        SetNow(DateTime(QDate(2024, 3, 31), QTime(3, 5)));          // ten minutes later
        QCOMPARE(ErrorOf([&] { Call(clinic.store, ticket, 0); }), -1);
        SetNow(DateTime(QDate(2024, 3, 31), QTime(4, 6)));
        QCOMPARE(ErrorOf([&] { Call(clinic.store, ticket, 0); }), 13);
    }

    void modulesMayBeClosedToAUser()
    {
        SampleClinic clinic;
        const Ticket olof = clinic.Open(18, 4);
        QCOMPARE(ErrorOf([&] { Call(clinic.store, olof, 3); }), -1);
        QCOMPARE(ErrorOf([&] { Call(clinic.store, olof, 11); }), 7);
        QCOMPARE(ErrorOf([&] { Call(clinic.store, olof, 0); }), -1);
        QCOMPARE(ErrorOf([&] { Call(clinic.store, clinic.Open(12), 11); }), -1);
    }
};

TEST_CLASS(TestSession)
#include "session.moc"
