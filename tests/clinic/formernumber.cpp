#include "allmodules.h"
#include "controls/lists/treelist.h"
#include "core/facade/communication.h"
#include "core/facade/editpatient.h"
#include "modules/communication/messages/communication_data.h"
#include "modules/patients/patients_search.h"
#include "tests/support/messagefolders.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/window/mainwindow.h"

namespace {
TZVFrame &OpenNewest(MainWindow &client, const char *type)
{
    TZVFramesetContainer &work = *client->GetActiveContainer();
    Ask(&ICommunication::GetInboxSummary);           // fetches it
    work.ExecuteCommand(TZVCommunicationData::InMessageCommand(vsNew,
                                                               client.clinic.Value("SELECT MAX(MsgInID) FROM MessageIn WHERE MsgType = ?",
                                                                                   {type}).toString()));
    QApplication::processEvents();
    return *work.GetActiveFrame();
}
}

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
        TZVFrame &message = OpenNewest(client, "ZRKLabResult");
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
        TZVFrame &copy = OpenNewest(client, "ZRKCasebook");
        Type(copy, "cmbCaseBooks", "Akut");
        Trigger(copy, "btnSave");
        QVERIFY2(told.texts.value(0).contains("19510630-T977 Persson, Karl"), qPrintable(told.texts.join('|')));
    }

    // His father has the same name, and a number is easily mistyped.
    void whoeverIsFoundByTheNumberNeedNotBeMeant()
    {
        MainWindow client;
        const MessageFolders network(client.clinic);
        for (const auto &[name, born, isMeant] : {std::tuple("PERSSON KARL", "1951-06-30", true), {"Persson, Karl", "1971-06-30", false}, {"Nilsson, Maria", "1994-01-07", false}}) {
            network.Deliver(MessageFolders::Message("ZRKLabResult", "<Specimen><SampleTime>2024-06-15T08:00:00</SampleTime><Result><Analysis>B-Hb</Analysis><Value>131</Value></Result></Specimen>",
                QString("<Patient><Name>%1</Name><CodeNumber>19510630T055</CodeNumber><BirthDate>%2</BirthDate></Patient><Receiver><ID>12</ID></Receiver>").arg(name, born)));
            TZVFrame &message = OpenNewest(client, "ZRKLabResult");
            AnswerDialog([isMeant](QWidget &dialog) {
                auto *const list = dialog.findChild<TfrmPatientattributesGetPatient *>()->findChild<TZVTreeList *>("TreeList");
                QTRY_COMPARE(list->GetRowCount(), 1);
                QTRY_COMPARE(dialog.findChild<QWidget *>("btnOK")->isEnabled(), isMeant);
                list->SelectFirstRow();
                QTRY_VERIFY(Trigger(dialog, "btnOK"));
            });
            QVERIFY(Trigger(message, "Button1") && Type(message, "cmbCaseBooks", "Allmän"));
            const Answers told{mrNo};
            Trigger(message, "btnSave");
            const QString question = told.texts.value(0);
            QCOMPARE(question.contains("too: 19940107-T066 Nilsson, Maria"), QString(name) == "Nilsson, Maria");         // she is here herself
            QCOMPARE(question.section("\r\n\r\n", 0, 0), isMeant ? QString() : QString("The message is about 19510630-T055 %1, %2.\n"
                "The chosen patient is 19510630-T055 Persson, Karl, 1951-06-30, Male.\nIs this the same person?").arg(name, born));
            QCOMPARE(client.clinic.Value("SELECT Status FROM MessageIn ORDER BY MsgInID DESC").toString(), isMeant ? "P" : "U");
        }
    }
};

TEST_CLASS(TestFormerNumber)
#include "formernumber.moc"
