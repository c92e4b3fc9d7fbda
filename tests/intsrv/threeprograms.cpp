#include "core/base/clinicclock.h"
#include "core/bus/bus.h"
#include "core/bus/registration.h"
#include "server/server.h"
#include "tests/support/run/onscreen.h"
#include "tests/support/run/testbus.h"
#include <csignal>

// Client, hub and runner as they are built, on a screen and a bus of their own, with the sample clinic of a first start.
class TestThreePrograms : public QObject {
    Q_OBJECT

private slots:
    void fromLoginToExit()
    {
        if (QGuiApplication::platformName() != "xcb")
            return RunOnScreen("threeprograms");
        constexpr int patience = 60000;
        StartTestBus();
        BusConnection outside;
        QProcess client, hub, runner, listener;
        const auto start = [](QProcess &process, const char *name, const QStringList &arguments = {}) {
            process.setProcessChannelMode(QProcess::ForwardedErrorChannel);
            process.start(QCoreApplication::applicationDirPath() + '/' + name, arguments);
        };
        const auto ask = [&](const char *operation, const QVariantList &arguments = {}) { return outside.Call(bus::hub, bus::server, operation, arguments); };
        const auto execute = [&](const char *command) {         // it is turned away while a start list runs
            int result = -1;
            return QTest::qWaitFor([&] { return !result || !(result = ask("Execute", {command}).toInt()); }, patience);
        };
        const auto listeners = [&] { return outside.Property(bus::hub, bus::hubWindow, "CLIENT_COUNT").toInt(); };

        // Hub and runner end after five idle seconds, which a busy machine takes to go on. The bus then starts them again, as at a clinic.
        for (const char *const program : {"/ZRKIntSrv", "/ZRKExtCommon"})
            QCOMPARE(QProcess::execute(QCoreApplication::applicationDirPath() + program, {"-REGSERVER"}), 0);
        start(hub, "ZRKIntSrv");
        QTRY_VERIFY_WITH_TIMEOUT(!outside.OwnerOf(bus::hub).isEmpty(), patience);
        start(listener, "listen", {"2"});
        QTRY_COMPARE_WITH_TIMEOUT(listeners(), 1, patience);
        start(client, "ZRK");
        // It gives up when any window is closed while it looks at them. Left to wait by itself ("search --sync"), it would do so for ever.
        const auto isLoginOpen = [] { return !QProcess::execute("xdotool", {"search", "--onlyvisible", "--name", "^Log in", "windowactivate", "--sync"}); };
        QVERIFY2(QTest::qWaitFor(isLoginOpen, patience), client.state() == QProcess::Running ? "no login dialog" : "the client has ended");
        QCOMPARE(QProcess::execute("xdotool", {"type", "anna\tprova"}), 0);
        QCOMPARE(QProcess::execute("xdotool", {"key", "Return"}), 0);
        QTRY_VERIFY_WITH_TIMEOUT(ask("ZRKLoggedIn").toBool(), patience);

        listener.readAll();
        QVERIFY(execute("[JOURNAL;7;I;620;N]"));
        QTRY_VERIFY_WITH_TIMEOUT(listener.peek(4096).contains("OnStateChange"), patience);
        QTRY_COMPARE_WITH_TIMEOUT(ask("Parse", {"<#P_ID> <#U_NAME>"}).toString(), "620 Anna Berg", patience);

        start(runner, "ZRKExtCommon");
        QTRY_VERIFY_WITH_TIMEOUT(!outside.OwnerOf(ServiceOfClass("{A2252C08-AE4D-4482-9552-67EAC8C69E75}")).isEmpty(), patience);
        QCOMPARE(outside.Call(bus::hub, bus::mainServer, "GetMiniModuleString", {5}).toString(), "http://127.0.0.1:8000/?id=620");

        // A program that asks all day keeps no abandoned desk open. The client stands still, so that no key of its own is told meanwhile.
        Server server;
        Store &store = server.StoreOf("localhost");
        store.Begin(true);                      // or it could stop in the midst of writing
        kill(pid_t(client.processId()), SIGSTOP);
        store.Run("UPDATE Session SET LastUse = ?", {UtcNow().AddMinutes(-30)});
        store.Commit();
        QCOMPARE(ask("Parse", {"<#UNIT_CODESYS.EAN>"}).toString(), "0000000000031");
        store.Begin(false);
        QVERIFY(store.Value("SELECT 1 FROM Session WHERE LastUse < ?", {UtcNow().AddMinutes(-29)}).isValid());
        store.Rollback();
        kill(pid_t(client.processId()), SIGCONT);

        QVERIFY(execute("[EXEC_ACTION;act00Close]"));
        QVERIFY(client.state() == QProcess::NotRunning || client.waitForFinished(patience));
        listener.kill();
        listener.waitForFinished();
        for (QProcess *const program : {&client, &runner, &hub}) {
            QVERIFY2(program->state() == QProcess::NotRunning || program->waitForFinished(patience), qPrintable(program->program()));
            QVERIFY2(program->exitStatus() == QProcess::NormalExit && program->exitCode() == 0, qPrintable(program->program()));
        }
    }
};

TEST_CLASS(TestThreePrograms)
#include "threeprograms.moc"
