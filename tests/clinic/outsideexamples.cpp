#include "allmodules.h"
#include "controls/lists/treelist.h"
#include "modules/communication/messages/communication_data.h"
#include "shell/link/externalcommand.h"
#include "tests/support/hubpage.h"
#include "tests/support/messagefolders.h"
#include "tests/support/run/run.h"
#include "tests/support/window/mainwindow.h"

// Who writes a program of his own begins with what the hub's page shows.
class TestOutsideExamples : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModules(); }

    void aLaboratoryAnswersAnOrder()
    {
        const QStringList messages = HubExamples("<ZRKMessage>");
        QCOMPARE(messages.size(), 2);
        MainWindow client;
        const MessageFolders network(client.clinic);
        client.Open("Journal:7:516#miLab;mcNew;vsNew:-1:");
        TZVFrame &order = *client->GetActiveContainer()->GetActiveFrame();
        auto *const offered = order.findChild<TZVTreeList *>("dbgAnalysis");
        offered->SetSelectedRow(offered->FindRow(0, "P-Calcium, joniserat"));
        QVERIFY(Trigger(order, "btnAddAna") && Trigger(order, "cbSend") && Trigger(order, "btnSave"));
        QTRY_VERIFY(network.Waiting());
        const QString sent = QString::fromUtf8(network.Fetch());
        static const QRegularExpression value("<(\\w+)>[^<]+</\\1>");
        for (auto shown = value.globalMatch(messages[0]); shown.hasNext();)
            if (const QString element = shown.next().captured(); !sent.contains(element))
                QFAIL(qPrintable(element + " is not in " + sent));

        network.Deliver(messages[1].toUtf8());
        QVERIFY(client->containers->SwitchToContainer(0));
        client.Open("Journal:0:0#miCommunication;mcOverView;-1:Inbox");
        client.Open("Journal:0:0#" + TZVCommunicationData::InMessageCommand(vsNew, client.clinic.Value("SELECT MAX(MsgInID) FROM MessageIn").toString()));
        QVERIFY(Trigger(*client->GetActiveContainer()->GetActiveFrame(), "btnSave"));
        QCOMPARE(client.clinic.Value("SELECT OrderDataRowID || ' ' || LID || ' ' || Status FROM LabResult ORDER BY DataRowID DESC").toString(), "10001 L-4711 CO");
    }

    void recordsBeginWithAValue_data()
    {
        QTest::addColumn<QString>("frame");
        QTest::addColumn<QString>("field");
        QTest::addColumn<QString>("value");
        QTest::newRow("[OPEN;4;NEW;Results=True]") << "New lab result" << "" << "";
        QTest::newRow("[OPEN;8;NEW;TemplateId=1]") << "New document" << "cbDocHeadID" << "Brev";
        QTest::newRow("[OPEN;20;NEW;TermName=Inskrivning]") << "New status check" << "cmbTemplateList" << "Inskrivning";
        QTest::newRow("[OPEN;28;NEW;P]") << "New Provisions" << "" << "";
        QTest::newRow("[OPEN;116;NEW;EditType=eWaitingItem:WLstID=9:PatID=516]") << "New place on waitinglist" << "cmbWaitList" << "Operation";
        QTest::newRow("[OPEN;116;NEW;EditType=ePlannerItem:") << "New appointment" << "MemoWhy" << "Blodtryck";
    }
    void recordsBeginWithAValue()
    {
        QFETCH(QString, frame);
        QFETCH(QString, field);
        QFETCH(QString, value);
        QString command = QTest::currentDataTag();
        if (command.endsWith(']'))
            QVERIFY(HubPage().contains("| `" + command + "` |"));
        else
            command = HubExamples(command).value(0);
        MainWindow client;
        client.Open("Journal:7:516#");
        QString steps;
        QCOMPARE(ExternalCommand(*client->GetActiveContainer()->GetParty(), false).Parse(command, steps), 0);
        const Answers told;
        client.Open("Journal:7:516#" + steps);
        QCOMPARE(told.texts.join("|"), "");
        TZVFrame *const opened = client->GetActiveContainer()->GetActiveFrame();
        QVERIFY(opened);
        QCOMPARE(opened->windowTitle(), frame);
        const bool namesPatient = command.contains("PatID") || command.contains("<Patient>");          // who need not be the one in front
        QCOMPARE(bool(opened->GetParty()->GetPatient()), !namesPatient);
        if (const QWidget *const shown = field.isEmpty() ? nullptr : opened->findChild<QWidget *>(field))
            QCOMPARE(shown->property(shown->inherits("QComboBox") ? "currentText" : "plainText").toString(), value);
        else
            QVERIFY(field.isEmpty());
    }

    void anAppointmentForNobodyIsForThePatientInFront()
    {
        MainWindow client;
        const Answers told{mrOk};           // his time is taken
        client.Open("Journal:7:516#miPlanner;mcNew;vsNew:-1:EditType|ePlannerItem");
        const auto *const patients = client->GetActiveContainer()->GetActiveFrame()->findChild<QListWidget *>("lbPatients");
        QCOMPARE(patients->count(), 1);
        QCOMPARE(patients->item(0)->text(), "Persson, Karl");
    }
};

TEST_CLASS(TestOutsideExamples)
#include "outsideexamples.moc"
