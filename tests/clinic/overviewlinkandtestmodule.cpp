#include "core/base/resources.h"
#include "formats/messages/modulemessage.h"
#include "frames/web/webview.h"
#include "modules/communication/messagetest/msgtest_overview.h"
#include "modules/communication/patientoverview/cps_data.h"
#include "modules/diagnoses/warning/warning_data.h"
#include "tests/support/run/run.h"
#include "tests/support/window/mainwindow.h"

namespace {
void SetServiceURL(MainWindow &client, const QString &address)
{
    client.clinic.Run("UPDATE SystemSetting SET Setting = ? WHERE Name = 'Server'", {qCompress("PatientOverviewURL=" + address.toUtf8()).mid(4)});
}

TZVFrame *Run(MainWindow &client, const char *action)
{
    client->GetActiveContainer()->findChild<QAction *>(action)->trigger();
    QApplication::processEvents();
    return client->GetActiveContainer()->GetActiveFrame();
}

// On whichever page it stands.
void Press(QWidget &frame, const char *name)
{
    frame.findChild<QAbstractButton *>(name)->click();
    QApplication::processEvents();
}

QStringList TakeColumn(QWidget &frame, const char *name = "TreeList", int column = 3)
{
    QApplication::processEvents();
    auto *const list = frame.findChild<TZVTreeList *>(name);
    QStringList texts;
    for (const TZVTreeListRow *row = list->GetRow(0); row; row = row->GetNext())
        texts << row->GetText(column);
    list->Clear();
    return texts;
}
}

class TestOverviewLinkAndTestModule : public QObject {
    Q_OBJECT

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<TZVWarningData>();
        RegisterModuleDataClass<TZVcpsData>();
        RegisterModuleDataClass<TZVMSGTestData>();
    }

    void theServiceReadsWhoAsksAboutWhom()
    {
        QProcess service;
        service.start(ResourceFile("sample") + "/../../tests/support/patient-overview", {"0"});
        const auto stop = qScopeGuard([&] { service.kill(), service.waitForFinished(); });
        QVERIFY(service.waitForReadyRead());
        MainWindow client;
        SetServiceURL(client, "http://127.0.0.1:" + service.readLine().trimmed() + '/');
        FrameData()->user.name = "Åsa <A & B>";
        client.Open("Journal:7:516#");
        QCOMPARE(Run(client, "act07Viewcps")->findChild<WebView *>()->GetText().simplified(),
                 "Patient overview PatientId: 19510630T055; UnitId: 0000000000031; UnitName: Norra enheten; UserName: Åsa <A & B>; UserId: 12; UserIdType: docId; "
                 "Qualification: ; ?UnitId: 0000000000031; ?Name: ; ?Client: ZRK; ?DecryptMethod: Ticket;");
    }

    void withoutTicketOrAddressThereIsNoLink()
    {
        MainWindow client;
        client.Open("Journal:7:516#");
        auto &module = static_cast<TZVcpsData &>(*client->GetActiveContainer()->FindModule(miCPS));
        client.clinic.Run("UPDATE Unit SET AuthentTicket = 'c2hvcnQ='");
        const Answers answers;
        QCOMPARE(module.BuildPatientOverviewURL(), "");
        QCOMPARE(answers.texts, QStringList{"No authentication ticket is available, action will be aborted"});
        SetServiceURL(client, {});
        QVERIFY(!module.GetMainMenu(ckCaseBook));
    }

    void nobodyElseIsShownForWhoHasNoNumber()
    {
        MainWindow client;
        client.Open("Journal:7:519#");
        const Answers answers;
        QCOMPARE(static_cast<TZVcpsData &>(*client->GetActiveContainer()->FindModule(miCPS)).BuildPatientOverviewURL(), "");
        QCOMPARE(answers.texts, QStringList{"The patient has no patient ID."});
        // Outside programs look him up as well.
        const QString told = client->GetActiveContainer()->GetParty()->WriteModuleMessageHeader().OwnerDocument().XML();
        QVERIFY2(told.contains("Persson") && !told.contains("xxxx"), qPrintable(told));
    }

    void olofHasNoLink()
    {
        MainWindow client("olof");
        client.Open("Journal:7:516#");
        QVERIFY(client->GetActiveContainer()->FindModule(miWarning) && !client->GetActiveContainer()->FindModule(miCPS));
        QVERIFY(!client->userRights.IsModuleAllowed(miSMS));
    }

    void theLogFollowsItsFilter()
    {
        MainWindow client;
        client.Open("Journal:7:514#");
        TZVFramesetContainer &container = *client->GetActiveContainer();
        TZVFrame &frame = *Run(client, "act0FViewMSGTest");
        const auto change = [&] {
            container.FindModule(miWarning)->PostDataRowUpdated(DataRowID(5));
            container.FindModule(miCPS)->PostDataRowDeleted(DataRowID(6));
            return TakeColumn(frame).join(' ');
        };
        TakeColumn(frame);
        container.TimerTick();
        QCOMPARE(change(), "PrivateUpDate");
        frame.findChild<QComboBox *>("ComboBox1")->setCurrentText("miAll");
        QCOMPARE(change(), "Update Delete");
        Press(frame, "CheckBox1");
        QCOMPARE(change(), "Delete");

        Press(frame, "btnSendXml");
        const QString message = TakeColumn(frame).value(0);
        QVERIFY2(message.startsWith("New+Data: ") && message.contains("Signed>false") && !message.contains("<Module"), qPrintable(message));

        Press(*frame.findChild<QWidget *>("rdoCanCloseContainer"), "False");
        const Answers answers{mrNo};
        QVERIFY(container.CanChangeContainer() && !container.CanCloseContainer());
        QCOMPARE(answers.texts, QStringList{"Close Container ?"});
    }

    void itShowsWhatIsSentToItAndWhatTheProgramHas()
    {
        MainWindow client;
        client.Open("Journal:7:514#miWarning;mcOverView;-1:");
        TZVFrame &frame = *Run(client, "act4CSendTo_MsgTest");
        const QString received = frame.findChild<QPlainTextEdit *>("memReceive")->toPlainText();
        QVERIFY2(received.contains("ExcXMLStr---") && received.contains("<Datarow") && received.contains("514"), qPrintable(received));

        for (const char *button : {"btnAddToMacro", "chkJournal", "btnCreateMacroStr", "btnExtractMacro"})
            Press(frame, button);
        const auto *const steps = frame.findChild<QListWidget *>("lstMacro");
        QCOMPARE(steps->count(), 6);
        QVERIFY(steps->item(4)->text().startsWith("miTest;mcOverView;"));

        for (const auto &[button, list, column, text] : {std::tuple{"btnContainerAction", "treAction", 2, "act07NewWarning"},
                                                         {"btnDubbleParty", "treAction", 2, "act07Viewcps"},
                                                         {"btnAssignedActions", "treAction", 2, "act03CopyLink"},
                                                         {"btnFrameSetShortCut", "treAction", 2, "act03CopyLink"},
                                                         {"btnModuleShortCut", "treAction", 2, "act07NewWarning"}, {"btnToolbar", "treAction", 3, "separator"},
                                                         {"btnViewImages", "treeImages", 0, "Economy_16"}, {"btnSizes", "treeImages", 0, "cxModules_16"},
                                                         {"btnChkUsed", "treeImages", 4, "X"}, {"btnLoadModules", "TreeModules", 2, "miWarning"}}) {
            Press(frame, button);
            QVERIFY2(TakeColumn(frame, list, column).contains(text), button);
        }
    }
};

TEST_CLASS(TestOverviewLinkAndTestModule)
#include "overviewlinkandtestmodule.moc"
