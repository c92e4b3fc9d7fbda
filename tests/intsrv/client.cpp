#include "core/bus/registration.h"
#include "intsrv/hub.h"
#include "shell/link/insconnect.h"
#include "shell/window/messages.h"
#include "tests/shell/note.h"
#include "tests/support/run/run.h"
#include "tests/support/run/testbus.h"
#include "tests/support/window/login.h"

namespace {
struct LinkedClient : MainWindow {
    LinkedClient() { window.messages->SetIntegrationLink(std::make_unique<TZVINSConnect>(window)); }
};
}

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
    void initTestCase()
    {
        StartTestBus();
        RegisterModuleDataClass<NoteModule>();
    }
    void cleanup()
    {
        QCOMPARE(QProcess::execute(QCoreApplication::applicationDirPath() + "/ZRKIntSrv", {"-UNREGSERVER"}), 0);
        const BusConnection outside;
        QTRY_COMPARE_WITH_TIMEOUT(outside.OwnerOf(bus::hub), "", 20000);       // one that has started as a program ends by itself
    }

    void isFollowedAndDriven()
    {
        auto hub = std::make_unique<TMainForm>(true);
        LinkedClient client;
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

    void commandsAreAnswered_data()
    {
        QTest::addColumn<QString>("desk");
        for (const char *const desk : {"free", "writing", "dialog", "covered", "logged out"})
            QTest::newRow(desk) << desk;
    }
    // All that a command names is known before anything moves on the screen, and nobody but the user is asked or told anything.
    void commandsAreAnswered()
    {
        QFETCH(QString, desk);
        TMainForm hub(true);
        LinkedClient client;
        BusConnection outside;
        QTRY_VERIFY(IsConnected(outside));
        client.Open("Journal:7:4711#miDiagnose;mcNew;vsNew:-1:");
        QTRY_VERIFY(NoteFrame::In(client));
        const QPointer<NoteFrame> note = NoteFrame::In(client);
        if (desk == "writing")
            QTest::keyClicks(note->edit, "Astma");

        QStringList asked;
        QPointer<QWidget> expected;
        const Answerer usual = SetAnswerer([&](const Question &question) {
            asked << question.text;
            return question.Harmless();
        });
        QTimer others;                      // what opens by itself would wait for ever
        connect(&others, &QTimer::timeout, [&] {
            auto *const dialog = qobject_cast<QDialog *>(QApplication::activeModalWidget());
            if (!dialog || dialog == expected)
                return;
            asked << dialog->objectName();
            dialog->reject();
        });
        const auto execute = [&](const QString &command) {
            others.start(5);
            QString result;
            try {
                result = outside.Call(bus::hub, bus::server, "Execute", {command}).toString();
            } catch (const BusError &e) {
                result = e.Text();
            }
            others.stop();
            const QString title = client->windowTitle().mid(13).trimmed();
            return (QStringList{result, title.isEmpty() ? "My work" : title} + std::exchange(asked, {})).join("; ");
        };

        const QString holm = "Holm, Per", found = "0; " + client->frameData->LoadPatient(PatientID(516)).name, nothing = "-1; " + holm;
        struct Case {
            const char *command;
            QString free, writing = free, dialog = "2; Holm, Per";
        };
        const Case cases[] = {
            {"[JOURNAL;7;I;516;N]", found},
            {"[JOURNAL;Allmän;I;516;N]", found},
            {"[OPEN;2;NEW;][JOURNAL;Allmän;I;516;N]", found},
            {"[JOURNAL;Alman;I;516;N]", nothing},
            {"[JOURNAL;Alman;P;20130512-T011;N]", nothing},
            {"[JOURNAL;Alman;P;;N]", nothing},
            {"[JOURNAL;Alman;I;;N]", nothing},
            {"[JOURNAL;Allmän;I;;N]", nothing},
            {"[JOURNAL;99;P;20130512-T011;N]", nothing},
            {"[JOURNAL;0;I;0;N]", "0; My work"},
            {"[TRY_JOURNAL;Allmän;I;4711;N]", "3; " + holm},
            {"[TRY_JOURNAL;Allmän;I;516;N]", "0; " + holm},
            {"[TRY_JOURNAL;Alman;I;516;N]", "5; " + holm},
            {"[OPEN;2;NEW;]", "0; " + holm},
            {"[OPEN;99;OV;]", nothing},
            {"[EXEC_ACTION;act0FNewNote]", "0; " + holm},
            {"[EXEC_ACTION;act03Nothing]", nothing},
            {"[SILENTMSG][MACRO;{A}]", "1; " + holm, "1; " + holm, "1; " + holm},
            {"[FOO]", "1; Holm, Per; Invalid external command: [FOO]", "1; Holm, Per; Invalid external command: [FOO]",
             "1; Holm, Per; Invalid external command: [FOO]"},
            {"[UNIT;3]", "0; My work", "5; " + holm},
            {"[CLOSE_JOURNAL]", "0; My work", "0; Holm, Per; The module: Notes is editing on patient Holm, Per.\r\nDo you want to save?"},
        };
        QStringList wrong;
        bool isDone = false;
        const bool isFree = desk == "free" || desk == "writing";
        const auto all = [&](QWidget *front) {
            expected = front;
            for (const Case &one : cases) {
                if (isFree)
                    client.Open("Journal:7:4711#");
                const QString awaited = desk == "free" ? one.free : desk == "writing" ? one.writing : desk == "dialog" ? one.dialog
                                      : desk == "covered" ? "2; Holm, Per" : "2; My work";
                if (const QString answer = execute(one.command); answer != awaited || QApplication::activeModalWidget() != front)
                    wrong << one.command + QString(" gives \"%1\", not \"%2\"").arg(answer, awaited);
            }
            isDone = true;
        };
        if (isFree) {
            all(nullptr);
        } else {
            AnswerDialog([&](QWidget &dialog) {
                all(&dialog);
                desk == "dialog" ? void(Trigger(dialog, "btnCancel")) : LogIn(dialog, "anna");
            });
            if (desk == "covered") {        // this program is the first to notice that the session has ended
                client.clinic.Run("UPDATE Session SET Ended = ? WHERE Ended IS NULL", {Now()});
                QCOMPARE(outside.Call(bus::hub, bus::server, "Execute", {"[JOURNAL;7;I;516;N]"}).toInt(), 2);
            } else {
                Trigger(client.window, desk == "dialog" ? "act13SelectCareSupply" : "act01ChangeUser");
            }
            QTRY_VERIFY(isDone && client->isVisible());
        }
        SetAnswerer(usual);
        QVERIFY2(wrong.isEmpty(), qPrintable(wrong.join('\n')));
        if (desk == "writing")
            QCOMPARE(note ? note->edit->toPlainText() : "closed", "Astma");
    }

    void aCoveredDeskTellsNoMoreThanAnEmptyOne_data()
    {
        QTest::addColumn<bool>("isHeard");
        QTest::newRow("asked") << false;
        QTest::newRow("heard") << true;
    }
    void aCoveredDeskTellsNoMoreThanAnEmptyOne()
    {
        QFETCH(bool, isHeard);
        TMainForm hub(true);
        LinkedClient client;
        BusConnection outside;
        QTRY_VERIFY(IsConnected(outside));
        if (isHeard)
            outside.Call(bus::hub, bus::event, "Connect");
        client.Open("Journal:7:4711#");
        const auto parse = [&](const QString &text) { return outside.Call(bus::hub, bus::server, "Parse", {text}).toString(); };
        const QString tags = parse("<#LIST_OF_TAGS>").remove(QRegularExpression("<#WINDOW_[^>]*>"));
        const auto told = [&] {
            BusConnection program;
            QStringList all;
            for (const auto &[object, method, arguments] : {std::tuple(bus::server, "Parse", QVariantList{tags}), {bus::server, "ParseGuarded", {tags}},
                                                            {bus::server, "ZRKLoggedIn", {}}, {bus::server, "ZRKBusyState", {}},
                                                            {bus::reportPlugin, "Parse", {tags}}, {bus::reportPlugin, "ExecuteQuery", {"{A}", "Patients", ""}},
                                                            {bus::reportPlugin, "SendMessage", {"<Body/>", 1}}, {bus::mainServer, "GetMiniModuleString", {5}}})
                try {
                    all << program.Call(bus::hub, object, method, arguments).toString();
                } catch (const BusError &e) {
                    all << e.Text();
                }
            return all.join('\n');
        };
        QString covered, loggedOut;
        AnswerDialog([&](QWidget &login) {
            covered = told();
            LogIn(login, "anna");
        });
        EndSession(client);
        QTRY_VERIFY(client->isVisible() && client->IsLoggedIn());
        QTRY_COMPARE(parse("<#P_ID> <#U_NAME> <#ZRK_STATUS>"), "4711 Anna Berg IDLE");
        AnswerDialog([&](QWidget &login) {
            loggedOut = told();
            LogIn(login, "anna");
        });
        Trigger(client.window, "act01ChangeUser");
        QCOMPARE(covered, loggedOut);
        QVERIFY2(!covered.contains("Holm") && !covered.contains("4711") && !covered.contains("Anna"), qPrintable(covered));
    }

    // A small view that asks while its casebook comes to the front must not show the patient before.
    void modulesGetThePatientInFront()
    {
        TMainForm hub(true);
        LinkedClient client;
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
        LinkedClient client;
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
            LinkedClient client;
            QTRY_VERIFY_WITH_TIMEOUT(IsConnected(outside), 20000);
            client.Open("Journal:7:4711#");
            QCOMPARE(outside.Call(bus::hub, bus::server, "Parse", {"<#P_NAME>"}).toString(), "Holm, Per");
        }
        QTRY_VERIFY(!IsConnected(outside));
    }
};

TEST_CLASS(TestClient)
#include "client.moc"
