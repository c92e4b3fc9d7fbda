#include "allmodules.h"
#include "controls/lists/treelist.h"
#include "core/facade/editpatient.h"
#include "modules/communication/messages/communication_data.h"
#include "tests/support/messagefolders.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/window/mainwindow.h"

class TestFormerNumber : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModules(); }

    // The laboratory was asked before he got his own number.
    void theAnswerStillComesToHisOrder()
    {
        MainWindow client;
        const Ticket ticket = client.clinic.Open();
        const auto server = CoEditPatient::CreateRemote("localhost");
        Recordset karl = server->GetPatient(ticket, PatientID(516));
        karl.Set("CodeNumber", "19510630T977");
        karl.Post();
        server->SavePatient(ticket, karl);
        const MessageFolders network(client.clinic);
        network.Deliver(MessageFolders::Message("ZRKLabResult", "<YourRef>1005</YourRef><Specimen><SampleTime>2024-06-15T08:00:00</SampleTime><Specimen>Blod</Specimen>"
                                                                "<Result><Analysis>B-Hb</Analysis><Value>131</Value></Result></Specimen>",
                                                "<Patient><CodeNumber>19510630T055</CodeNumber></Patient>"));
        network.Deliver(MessageFolders::Message("ZRKCasebook", "<Data/>", "<Patient><CodeNumber>19510630T055</CodeNumber></Patient>"));
        const auto open = [&](const char *type) -> TZVFrame & {
            TZVFramesetContainer &work = *client->GetActiveContainer();
            work.ExecuteCommand("miCommunication;mcOverView;-1:Inbox");
            work.ExecuteCommand(TZVCommunicationData::InMessageCommand(vsNew, client.clinic.Value("SELECT MAX(MsgInID) FROM MessageIn WHERE MsgType = ?", {type}).toString()));
            QApplication::processEvents();
            return *work.GetActiveFrame();
        };
        TZVFrame &message = open("ZRKLabResult");
        AnswerDialog([](QWidget &dialog) {
            QTRY_COMPARE(QApplication::activeWindow(), &dialog);
            dialog.findChild<TZVTreeList *>("ListView1")->SelectFirstRow();
            if (!Trigger(dialog, "btnOK"))
                Trigger(dialog, "btnCancel");
        });
        QVERIFY(Trigger(message, "Button1"));
        QVERIFY(Trigger(message, "btnSave"));
        QCOMPARE(client.clinic.Value("SELECT OrderDataRowID FROM LabResult ORDER BY DataRowID DESC").toInt(), 1005);
        message.CloseFrame();

        // For a copy of his casebook nobody chooses the patient. Whoever registered him for it would have him twice.
        Answers told;
        TZVFrame &copy = open("ZRKCasebook");
        Type(copy, "cmbCaseBooks", "Akut");
        Trigger(copy, "btnSave");
        QVERIFY2(told.texts.value(0).contains("19510630-T977 Persson, Karl"), qPrintable(told.texts.join('|')));
    }
};

TEST_CLASS(TestFormerNumber)
#include "formernumber.moc"
