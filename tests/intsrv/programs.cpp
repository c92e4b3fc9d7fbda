#include "core/bus/bus.h"
#include "core/bus/registration.h"
#include "tests/support/run/run.h"
#include "tests/support/run/testbus.h"

// The programs themselves, as the bus starts them.
class TestPrograms : public QObject {
    Q_OBJECT

    static QString Program(const char *name) { return QCoreApplication::applicationDirPath() + '/' + name; }

private slots:
    void initTestCase() { StartTestBus(); }

    void theHubStartsWhenItIsCalledAndEndsByItself()
    {
        QVERIFY(!IsServiceRegistered(bus::hub));
        QCOMPARE(QProcess::execute(Program("ZRKIntSrv"), {"-REGSERVER"}), 0);
        QVERIFY(IsServiceRegistered(bus::hub));
        BusConnection outside;
        QVERIFY(outside.OwnerOf(bus::hub).isEmpty());
        QCOMPARE(outside.Call(bus::hub, bus::server, "Parse", {"<#P_ID>"}).toString(), "<#P_ID>");

        QProcess listener;
        listener.start(Program("listen"), {"2"});
        QTRY_COMPARE(outside.Property(bus::hub, bus::hubWindow, "CLIENT_COUNT").toInt(), 1);
        outside.Call(bus::hub, bus::mainServer, "NewData", {5, 42});
        QTRY_VERIFY(listener.canReadLine());
        QCOMPARE(listener.readLine().trimmed(), "OnNewData 5 42");
        listener.kill();
        listener.waitForFinished();
        QTRY_COMPARE_WITH_TIMEOUT(outside.OwnerOf(bus::hub), "", 20000);
        QCOMPARE(QProcess::execute(Program("ZRKIntSrv"), {"-UNREGSERVER"}), 0);
        QVERIFY(!IsServiceRegistered(bus::hub));
    }

    // Variables hold values of a patient: they must not meet the next one.
    void theRunnerEndsAfterARun()
    {
        const QString runner = ServiceOfClass("{A2252C08-AE4D-4482-9552-67EAC8C69E75}");
        QCOMPARE(QProcess::execute(Program("ZRKExtCommon"), {"-REGSERVER"}), 0);
        BusConnection outside;
        QCOMPARE(outside.Call(runner, bus::extClient, "ExtVersion").toString(), "1.0.0.0");
        const QString text = "<ZRKINSCOMDOC><MINI>/*ZRK_DIM_VARIABLE(n)ZRK_ADDTO_VARIABLE(n|x)ZRK_GET_VARIABLE(n)*/</MINI></ZRKINSCOMDOC>";
        for (int round = 0; round < 2; ++round) {
            QCOMPARE(outside.Call(runner, bus::extClient, "GetMiniModuleString", {text}).toString(), " x");
            QTRY_COMPARE(outside.OwnerOf(runner), "");
        }
        QCOMPARE(QProcess::execute(Program("ZRKExtCommon"), {"-UNREGSERVER"}), 0);
    }

    void theRunnerListensToANewHub()
    {
        BusConnection outside;
        QProcess runner;
        for (int round = 0; round < 2; ++round) {
            QProcess hub;
            hub.start(Program("ZRKIntSrv"), {"-s"});
            const auto end = qScopeGuard([&] { hub.kill(), hub.waitForFinished(); });
            QTRY_VERIFY_WITH_TIMEOUT(!outside.OwnerOf(bus::hub).isEmpty(), 20000);
            if (!round)
                runner.start(Program("ZRKExtCommon"), {"-s"});
            QTRY_COMPARE_WITH_TIMEOUT(outside.Property(bus::hub, bus::hubWindow, "CLIENT_COUNT").toInt(), 1, 20000);
            hub.kill();
            QTRY_COMPARE(outside.OwnerOf(bus::hub), "");
        }
        runner.kill();
        runner.waitForFinished();
    }

    void theHubEndsWithTheBus()
    {
        QProcess bus, hub;
        bus.start("dbus-daemon", {"--session", "--nofork", "--print-address"});
        QVERIFY(bus.waitForReadyRead());
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert("DBUS_SESSION_BUS_ADDRESS", bus.readLine().trimmed());
        hub.setProcessEnvironment(environment);
        hub.start(Program("ZRKIntSrv"), {"-s"});
        QProcess wait;
        wait.setProcessEnvironment(environment);
        wait.start("gdbus", {"wait", "--session", "--timeout", "60", bus::hub});
        QVERIFY(wait.waitForFinished(70000));
        QCOMPARE(wait.exitCode(), 0);
        bus.kill();
        QVERIFY(hub.waitForFinished(10000));
        QCOMPARE(hub.exitCode(), 0);
        bus.waitForFinished();
    }
};

TEST_CLASS(TestPrograms)
#include "programs.moc"
