#include "core/base/files.h"
#include "core/session/party.h"
#include "framework/macrostore.h"
#include "shell/link/externalcommand.h"
#include "shell/link/integrationlink.h"
#include "shell/window/messages.h"
#include "shell/window/statusbar.h"
#include "tests/shell/note.h"
#include "tests/support/run/run.h"

namespace {
struct FakeLink : IntegrationLink {
    QStringList &log;
    bool broken = false;
    explicit FakeLink(QStringList &log) : log(log) {}
    void Add(const QString &text)
    {
        if (broken)
            throw Error("The hub is gone");
        log << QString("%1%2 ").arg(ClientState).arg(PartyState) + text;
    }
    void SetParty(TZVParty *party) override { Add(party ? party->GetPatient().name : "nobody"); }
    void SendDataEvent(int message, int module, const QString &text, int value) override
    {
        Add(QString("%1 %2 %3%4").arg(message).arg(module).arg(value).arg(text));
    }
    void Reconnect() override { broken = false; }
    void Disconnect() override { log << "disconnected"; }
};
}

class TestOutsidePrograms : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModuleDataClass<NoteModule>(); }
    void init() { NoteModule::stays = false; }

    void theHubHearsWhatIsShown()
    {
        MainWindow client;
        QStringList log;
        auto *const link = new FakeLink(log);
        client->messages->SetIntegrationLink(std::unique_ptr<IntegrationLink>(link));
        const auto said = [&] {
            QApplication::processEvents();
            return std::exchange(log, {});
        };
        client.Open("Journal:7:4711#");
        QCOMPARE(said(), (QStringList{"00 Holm, Per", "02 Holm, Per", "00 Holm, Per"}));
        QVERIFY(client->SwitchToContainer(0) && client->SwitchToContainer(1));
        QCOMPARE(log, (QStringList{"00 ", "00 Holm, Per"}));        // at once: a program that has opened a casebook asks next who it is
        said();
        PostAppMessage({.number = amDataRowUpdated, .sender = miDiagnose, .value = 17});
        PostAppMessage({.number = amDataRowSigned, .sender = miDiagnose, .value = 17});
        QCOMPARE(said(), QStringList{"00 1038 2 17"});
        const int payload = MsgList().AddString(miDiagnose, "<x/>", 0);
        PostAppMessage({.number = amDataRowNewWithData, .sender = miDiagnose, .value = payload});
        QCOMPARE(said(), QStringList{QString("00 1058 2 %1<x/>").arg(payload)});
        QVERIFY(MsgList().Nodes().empty());

        link->broken = true;            // the modules hear it all the same, and nobody is shown an error
        Answers answers;
        PostAppMessage({.number = amDataRowNew, .sender = miDiagnose, .value = 18});
        QCOMPARE(said(), QStringList{"disconnected"});
        link->broken = false;
        Trigger(client.window, "act03ClosePatient");
        QTRY_COMPARE(client->containers->Count(), 1);
        QCOMPARE(said(), (QStringList{"01 Holm, Per", "00 ", "00 "}));
        client->close();
        QCOMPARE(said(), (QStringList{"11 ", "11 nobody"}));
        QVERIFY(answers.texts.isEmpty());
    }

    void payloadsGoWithoutAHub()
    {
        MainWindow client;
        PostAppMessage({.number = amDataRowNewWithData, .sender = miDiagnose, .value = MsgList().AddString(miDiagnose, "<x/>", 0)});
        QTRY_VERIFY(MsgList().Nodes().empty());
    }

    void runsCommands_data()
    {
        QTest::addColumn<QString>("command");
        QTest::addColumn<int>("result");
        QTest::addColumn<QString>("title");
        const QString per = "ZRK:Anna Berg  Holm, Per";
        QTest::newRow("casebook") << "Journal:9:4711#NoMacro#" << 0 << per;
        QTest::newRow("own action") << "Journal:7:4711#NoMacro#EXEC_ACTION;act03ToggleStart_patient" << 0 << "ZRK:Anna Berg";
        QTest::newRow("module action") << "EXEC_ACTION;act0FNewNote" << 0 << per;
        QTest::newRow("unknown action") << "EXEC_ACTION;act03Nothing" << -1 << per;
        QTest::newRow("disabled action") << "EXEC_ACTION;act03PreviusPatient" << -1 << per;
        QTest::newRow("web address") << "Journal:7:4711#NoMacro#miDiagnose;mcOverView;-1:url|http¤3A//x?UnitID=4&EXEC_ACTION" << 0 << per;
        QTest::newRow("no such patient") << "Journal:7:999999#NoMacro#miDiagnose;mcNew;vsNew:-1:" << -1 << per;
        QTest::newRow("no patient number") << "Journal:7:0#NoMacro#miDiagnose;mcNew;vsNew:-1:" << -1 << per;
        QTest::newRow("no such casebook type") << "Journal:99:516#NoMacro#" << -1 << per;
        QTest::newRow("no such casebook name") << "Journal:0:516#NoMacro#" << -1 << per;
        QTest::newRow("my work") << "Journal:0:0#NoMacro#" << 0 << "ZRK:Anna Berg";
        QTest::newRow("no such module") << "Journal:7:516#NoMacro#miAudiometry;mcOverView;-1:" << -1 << per;
        QTest::newRow("no such module number") << "Journal:7:516#NoMacro#miNone;" << -1 << per;
        QTest::newRow("unknown unit") << "Journal:7:4711#NoMacro#UnitID=99;UnitName=Norra enheten;" << 5 << per;
        QTest::newRow("no unit") << "UnitID=;" << 5 << per;
    }
    void runsCommands()
    {
        QFETCH(QString, command);
        QFETCH(int, result);
        QFETCH(QString, title);
        MainWindow client;
        QStringList log;
        auto *const link = new FakeLink(log);
        client->messages->SetIntegrationLink(std::unique_ptr<IntegrationLink>(link));
        client.Open("Journal:7:4711#");
        QCOMPARE(link->OnExternalCommand(command), result);
        QTRY_COMPARE(link->OnBusyState(), 0);
        QCOMPARE(client->windowTitle(), title);
        QCOMPARE(client->frameData->unitID, UnitID(3));
    }

    // Whatever is in front when the outside program asks for it
    void aMacroIsOneOfTheCasebookThatIsNamed()
    {
        MainWindow client;
        QStringList log;
        auto *const link = new FakeLink(log);
        client->messages->SetIntegrationLink(std::unique_ptr<IntegrationLink>(link));
        TMactoListCommand macros;
        macros.AddMacro(true, "Note", "miDiagnose;mcNew;vsNew:-1:", "{A}", ckCaseBook);
        macros.Save();
        QString steps;
        const auto parse = [&](const QString &command) {
            return ExternalCommand(*client->GetActiveContainer()->GetParty(), false).Parse("[SILENTMSG]" + command, steps);
        };
        QCOMPARE(parse("[MACRO;{A}]"), 1);
        QCOMPARE(parse("[JOURNAL;7;I;4711;N][MACRO;{A}]"), 0);
        QCOMPARE(link->OnExternalCommand(steps), 0);
        QTRY_VERIFY(NoteFrame::In(client));
        QCOMPARE(client->windowTitle(), "ZRK:Anna Berg  Holm, Per");
        QCOMPARE(parse("[JOURNAL;-100;I;516;N][MACRO;{A}]"), 1);
    }

    // He came unconscious. The laboratory still has the number that he got then.
    void whoIsRegisteredTwiceIsNotWrittenAboutUnderHisFormerNumber()
    {
        MainWindow client;
        QStringList log;
        auto *const link = new FakeLink(log);
        client->messages->SetIntegrationLink(std::unique_ptr<IntegrationLink>(link));
        const auto open = [&](const char *choice, const char *button) {
            AnswerDialog([&](QWidget &dialog) {
                dialog.findChild<QAbstractButton *>(choice)->click();
                Trigger(dialog, button);
            });
            return link->OnExternalCommand("Journal:7:519#NoMacro#");
        };
        QCOMPARE(open("rbutMaster", "btnCancel"), -1);
        QCOMPARE(client->GetActiveIndex(), 0);
        QCOMPARE(open("rbutMaster", "btnOK"), 0);
        QCOMPARE(client->GetActiveContainer()->GetParty()->GetPatient().patientID, PatientID(516));
        QCOMPARE(open("rbutChild", "btnOK"), 0);
        QCOMPARE(client->GetActiveContainer()->GetParty()->GetPatient().patientID, PatientID(519));
    }

    // Bo Strand works at two units.
    void changesTheUnitWhenAllIsClosed()
    {
        MainWindow client("bo");
        QStringList log;
        auto *const link = new FakeLink(log);
        client->messages->SetIntegrationLink(std::unique_ptr<IntegrationLink>(link));
        Recordset units = CoSessionFacade::CreateRemote("localhost")->GetUnits(client->frameData->ticket);
        QVERIFY(units.RecordCount() > 1);
        units.Locate("UnitID", client->frameData->unitID);
        const UnitID before = client->frameData->unitID;
        for (units.First(); units.Get<UnitID>("UnitID") == before;)
            units.Next();
        const QString command = QString("Journal:0:0#NoMacro#UnitID=%1;UnitName=Elsewhere;").arg(units.Int("UnitID"));

        client.Open("Journal:7:4711#miDiagnose;mcNew;vsNew:-1:");
        QTRY_VERIFY(NoteFrame::In(client));
        QTest::keyClicks(NoteFrame::In(client)->edit, "x");
        QTRY_COMPARE(link->OnBusyState(), 0);
        QCOMPARE(link->OnExternalCommand(command), 5);
        QCOMPARE(client->frameData->unitID, before);
        QCOMPARE(client->GetActiveContainer()->PageCount(), 1);
        NoteFrame::In(client)->Save();
        log.clear();
        QCOMPARE(link->OnExternalCommand(command), 0);
        QCOMPARE(log.last(), "00 ");            // the hub hears of the unit
        QCOMPARE(client->frameData->unitName, units.Text("Name"));
        QCOMPARE(client->statusPanels->GetText(TZVStatusBarPlugin::Unit), units.Text("Name"));
        QCOMPARE(client->containers->Count(), 1);
        QCOMPARE(client.clinic.Value("SELECT UnitID FROM Session WHERE Ended IS NULL").toInt(), units.Int("UnitID"));
    }

    // What is chosen there is meant for the patient for whom the menu was opened, and the menu can belong to one of his frames.
    void anOpenMenuKeepsItsCasebook()
    {
        MainWindow client("bo");
        QStringList log;
        auto *const link = new FakeLink(log);
        client->messages->SetIntegrationLink(std::unique_ptr<IntegrationLink>(link));
        client.Open("Journal:7:4711#miDiagnose;mcNew;vsNew:-1:");
        QTRY_COMPARE(link->OnBusyState(), 0);
        Recordset units = CoSessionFacade::CreateRemote("localhost")->GetUnits(client->frameData->ticket);
        while (units.Get<UnitID>("UnitID") == client->frameData->unitID)
            units.Next();
        QList<int> answers;
        QTimer::singleShot(0, &client.window, [&] {
            for (const QString &command : {QString("Journal:7:516#NoPopUp#NoMacro#"), QString("[CLOSE_JOURNAL]"), "UnitID=" + units.Text("UnitID") + ';'})
                answers << link->OnExternalCommand(command);
            answers << link->OnTryJournal("TRY_Journal:7:516#NoMacro#");
            while (QWidget *const menu = QApplication::activePopupWidget())
                menu->close();
        });
        QMenu menu(NoteFrame::In(client));
        menu.addAction("Delete");
        menu.exec();
        QCOMPARE(answers, (QList{2, 2, 2, 2}));
        QCOMPARE(client->GetActiveContainer()->GetParty()->GetPatient().patientID, PatientID(4711));
    }

    void tellsWhetherACasebookCouldBeOpened()
    {
        MainWindow client;
        QStringList log;
        auto *const link = new FakeLink(log);
        client->messages->SetIntegrationLink(std::unique_ptr<IntegrationLink>(link));
        client.Open("Journal:7:4711#");
        const auto ask = [&](const char *text) { return link->OnTryJournal(text); };
        QCOMPARE(ask("Journal:7:516#NoMacro#"), -1);
        QCOMPARE(ask("TRY_Journal:7:4711#NoMacro#"), 3);
        QCOMPARE(ask("TRY_Journal:7:CoNr20130512T011#NoMacro#"), 3);
        QCOMPARE(ask("TRY_Journal:7:516#NoMacro#"), 0);
        QCOMPARE(ask("TRY_Journal:11:516#NoMacro#"), 5);
        NoteModule::stays = true;
        QCOMPARE(ask("TRY_Journal:7:516#NoMacro#"), 4);
        NoteModule::stays = false;
        int whileAsked = 0, busy = 0;
        AnswerDialog([&](QWidget &dialog) {
            whileAsked = ask("TRY_Journal:7:516#NoMacro#");
            busy = link->OnBusyState();
            Trigger(dialog, "btnCancel");
        });
        Trigger(client.window, "act13SelectCareSupply");
        QCOMPARE(whileAsked, 2);
        QCOMPARE(busy, 2);
        QCOMPARE(client->containers->Count(), 2);
        client.Open("Journal:7:519#");
        QCOMPARE(ask("TRY_Journal:7:CoNrxxxxxxxxxxxxxxxx#NoMacro#"), 0);        // his number is stored as that of every newborn
    }
};

TEST_CLASS(TestOutsidePrograms)
#include "outsideprograms.moc"
