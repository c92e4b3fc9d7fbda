#include "allmodules.h"
#include "controls/lists/treelist.h"
#include "framework/customsettings.h"
#include "modules/journal/keywordedit.h"
#include "modules/national_billing/talon/talon_data.h"
#include "tests/support/run/run.h"
#include "tests/support/window/mainwindow.h"

// A note that is saved only by the question whether to save it.
class TestLeaving : public QObject {
    Q_OBJECT

    static QWidget *Reminder(const MainWindow &client)
    {
        QApplication::processEvents();
        return client.window.GetActiveContainer()->findChild<QWidget *>("frmContactNew");
    }

private slots:
    void initTestCase() { RegisterModules(); }

    // Somebody has telephoned while a note is written. Nothing may stand between the answer and the next words.
    void theContactIsAskedBeforeAndTheNextWordsReachTheirPatient()
    {
        MainWindow client;
        const auto begin = [&](const char *casebook) {
            client.Open(QString(casebook) + "#miBookMemo;mcNew;vsNew:-1:");
            return QPointer(client->GetActiveContainer()->GetActiveFrame()->findChild<TZVKeyWordRVEdit *>()->RichViewEdit);
        };
        const QPointer note = begin("Journal:7:4711");
        QTest::keyClicks(begin("Journal:7:516"), "Ringer");
        QVERIFY(Reminder(client) && Reminder(client)->isVisible());
        client.popUps = true;
        const Answers answers{mrYes};
        client->containers->CloseActiveCasebook();
        QTest::keyClicks(QApplication::focusWidget(), "Hosta");
        QCOMPARE(note->toPlainText().trimmed(), "Hosta");
        QCOMPARE(client.clinic.Value("SELECT COUNT(*) FROM DataRow WHERE PatientID = 516 AND RecordClass = 50 AND Deleted = 0").toInt(), 1);
    }

    // The form counts as changed while it is filled.
    void whoHasWrittenNothingIsNotAsked()
    {
        MainWindow client;
        client.Open("Journal:7:516#miStatus;mcNew;vsNew:-1:TermName|Inskrivning");
        QVERIFY(client->GetActiveContainer()->GetActiveFrame()->findChild<TZVTreeList *>()->GetRowCount());
        QVERIFY(!Reminder(client));
    }

    // It takes room from the page, and the lines below the first one would be written unseen.
    void theFieldThatIsWrittenStaysInSightWhole()
    {
        MainWindow client;
        client.Open("Journal:7:516#miSickList;mcNew;vsNew:-1:");
        auto *const field = client->GetActiveContainer()->findChild<QWidget *>("memStatus");
        field->setFocus();
        QTest::keyClick(field, Qt::Key_A);
        QVERIFY(Reminder(client));
        QCOMPARE(field->visibleRegion().boundingRect(), field->rect());
    }

    void theContactIsAskedForTheDayOfTheNote()
    {
        MainWindow client;
        client.Open("Journal:7:516#miBookMemo;mcNew;vsNew:-1:");
        TZVFramesetContainer &caseBook = *client->GetActiveContainer();
        QTest::keyClicks(caseBook.GetActiveFrame()->findChild<TZVKeyWordRVEdit *>()->RichViewEdit, "Ringer");
        const QPointer before = Reminder(client);
        QVERIFY(before);
        caseBook.GetParty()->SetDate(DateTime(QDate(2024, 6, 14)));
        PostAppMessage({.number = amDateChanged, .sender = miAll, .party = caseBook.GetParty()->Key(), .patient = caseBook.GetParty()->GetPatient().patientID});
        QTRY_VERIFY(!before);
        QVERIFY(Reminder(client));
    }

    void aTalonThatIsWantedForItKeepsTheCasebookOpen()
    {
        MainWindow client;
        TZVCustomSettings(client->frameData->settings.get(), ModuleSettingsPath(miTalon)).Write(TZVTalonSettings{.autoPopup = true});
        client.Open("Journal:7:516#miBookMemo;mcNew;vsNew:-1:");
        QTest::keyClicks(client->GetActiveContainer()->GetActiveFrame()->findChild<TZVKeyWordRVEdit *>()->RichViewEdit, "Hosta");
        AnswerDialog([](QWidget &talon) { static_cast<TZVStoredPosForm &>(talon).OKButton()->click(); });
        const Answers answers{mrYes};
        QVERIFY(!client->containers->CloseAllContainers());
        QCOMPARE(client->GetActiveContainer()->GetActiveFrame()->GetModuleID(), miTalon);
    }
};

TEST_CLASS(TestLeaving)
#include "leaving.moc"
