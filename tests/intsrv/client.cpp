#include "core/bus/registration.h"
#include "intsrv/hub.h"
#include "shell/link/insconnect.h"
#include "shell/window/messages.h"
#include "tests/support/run/run.h"
#include "tests/support/run/testbus.h"
#include "tests/support/window/mainwindow.h"

// The client with its link, as outside programs see it.
class TestClient : public QObject {
    Q_OBJECT

    static bool IsConnected(BusConnection &outside)
    {
        try {
            return !outside.OwnerOf(bus::hub).isEmpty() && outside.Property(bus::hub, bus::hubWindow, "ZRK_CONNECTED").toInt() == 1;
        } catch (const BusError &) {        // the hub goes while it is asked
            return false;
        }
    }

private slots:
    void initTestCase() { StartTestBus(); }
    void cleanup()
    {
        QCOMPARE(QProcess::execute(QCoreApplication::applicationDirPath() + "/ZRKIntSrv", {"-UNREGSERVER"}), 0);
        const BusConnection outside;
        QTRY_COMPARE_WITH_TIMEOUT(outside.OwnerOf(bus::hub), "", 20000);       // one that has started as a program ends by itself
    }

    void isFollowedAndDriven()
    {
        auto hub = std::make_unique<TMainForm>(true);
        MainWindow client;
        client->messages->SetIntegrationLink(std::make_unique<TZVINSConnect>(client.window));
        BusConnection outside;
        QTRY_VERIFY(IsConnected(outside));
        const auto front = [&] { return outside.Call(bus::hub, bus::server, "Parse", {"<#PARTY_TYPE> <#JOURNAL_ID> <#P_ID>"}).toString(); };
        const auto execute = [&](const char *command) { return outside.Call(bus::hub, bus::server, "Execute", {command}).toInt(); };
        PostAppMessage({.number = amSessionSetUp, .sender = miAll});
        QApplication::processEvents();
        QCOMPARE(front(), "U 0 0");

        auto listener = std::make_unique<BusConnection>();
        QStringList heard;
        connect(listener.get(), &BusConnection::Heard,
                [&](const QString &event, const QVariantList &arguments) { heard << event + arguments.value(0).toString(); });
        listener->Listen(bus::hub, bus::events);
        listener->Call(bus::hub, bus::event, "Connect");
        QTRY_COMPARE(heard, QStringList{"OnStateChange"});
        QCOMPARE(execute("[JOURNAL;7;I;4711;N]"), 0);
        QTRY_COMPARE(heard.size(), 4);
        QCOMPARE(front(), "J 7 4711");
        PostAppMessage({.number = amDataRowUpdated, .sender = miWarning, .value = 17});
        QTRY_COMPARE(heard.last(), "OnChangeData3");
        QCOMPARE(execute("[TRY_JOURNAL;7;I;4711;N]"), 3);

        listener.reset();
        QTRY_COMPARE(hub->findChild<QLabel *>("lblNumClients")->text(), "0 Clients connected");
        client.Open("Journal:7:516#");
        QCOMPARE(front(), "J 7 516");
        QVERIFY_THROWS_EXCEPTION(BusError, outside.Call(outside.OwnerOf(bus::hub), bus::client, "Execute", {"[HELP]"}));
        client.Open("Journal:7:4711#");
        BusConnection next;
        next.Send(bus::hub, bus::event, "Connect");
        QCOMPARE(next.Call(bus::hub, bus::server, "Parse", {"<#P_ID>"}).toString(), "4711");

        hub.reset();                // nobody at the client notices, and outside programs find it again behind the next hub
        client.Open("Journal:7:4711#");
        PostAppMessage({.number = amDataRowUpdated, .sender = miWarning, .value = 17});
        QCOMPARE(client->windowTitle(), "ZRK:Anna Berg  Holm, Per");
        QTRY_VERIFY_WITH_TIMEOUT(IsConnected(outside), 20000);
        QCOMPARE(front(), "J 7 4711");
    }

    // A small view that asks while its casebook comes to the front must not show the patient before.
    void modulesGetThePatientInFront()
    {
        TMainForm hub(true);
        MainWindow client;
        client->messages->SetIntegrationLink(std::make_unique<TZVINSConnect>(client.window));
        BusConnection outside, runner;
        QTRY_VERIFY(IsConnected(outside));
        runner.Publish(bus::extClient, {{"GetMiniModuleString", "s Template", "s", [](const BusCall &call) {
            BusConnection run;
            run.Call(bus::hub, bus::server, "ParseGuarded", {call.Text(0).left(38)});
            call.Answer(run.Call(bus::hub, bus::server, "ParseGuarded", {"<#P_ID>"}));
        }}});
        QVERIFY(runner.TakeName(ServiceOfClass("{A2252C08-AE4D-4482-9552-67EAC8C69E75}")));
        client.Open("Journal:7:4711#");
        client.Open("Journal:7:516#");
        for (const bool isHeard : {false, true}) {
            if (isHeard)
                outside.Call(bus::hub, bus::event, "Connect");
            for (const int container : {1, 2}) {
                QApplication::processEvents();
                QVERIFY(client->containers->SwitchToContainer(container));
                QString patient;
                TZVINSConnect::Instance()->GetExtMiniModuleString(5, client.window.messages.get(), [&](const QString &text) { patient = text; });
                QTRY_COMPARE(patient, container == 1 ? "4711" : "516");
            }
        }
    }

    void aHubOfAnotherVersionIsReplaced()
    {
        auto old = std::make_unique<BusConnection>();
        old->Publish(bus::mainServer, {{"IntSrvVersion", "", "s", [](const BusCall &call) { call.Answer("0.9"); }}});
        QVERIFY(old->TakeName(bus::hub));
        Answers answers;
        MainWindow client;
        client->messages->SetIntegrationLink(std::make_unique<TZVINSConnect>(client.window));
        QTRY_COMPARE(answers.texts, QStringList{"Wrong version of ZRKIntSrv.exe"});
        old.reset();                // as it does when nobody needs it
        BusConnection outside;
        QTRY_VERIFY_WITH_TIMEOUT(IsConnected(outside), 20000);
        QCOMPARE(answers.texts.size(), 1);
    }

    void startsTheHubWhenNobodyHas()
    {
        BusConnection outside;
        QVERIFY(!IsServiceRegistered(bus::hub));
        {
            MainWindow client;
            client->messages->SetIntegrationLink(std::make_unique<TZVINSConnect>(client.window));
            QTRY_VERIFY_WITH_TIMEOUT(IsConnected(outside), 20000);
            client.Open("Journal:7:4711#");
            QCOMPARE(outside.Call(bus::hub, bus::server, "Parse", {"<#P_NAME>"}).toString(), "Holm, Per");
        }
        QTRY_VERIFY(!IsConnected(outside));
    }
};

TEST_CLASS(TestClient)
#include "client.moc"
