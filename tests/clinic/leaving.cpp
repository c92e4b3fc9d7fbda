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
        QTest::qWait(1);                // what is deleted later is gone then
        return client.window.GetActiveContainer()->findChild<QWidget *>("frmContactNew");
    }
    static void Choose(QWidget &reminder, const QString &type)
    {
        auto *const types = reminder.findChild<TZVTreeList *>();
        types->SetSelectedRow(types->FindRow(0, type));
        QTest::keyClick(types->SubTreeList, Qt::Key_Return);
    }
    static int ContactsAt(MainWindow &client, const char *date)
    {
        return client.clinic.Value("SELECT COUNT(*) FROM Contact c JOIN DataRowVersion v ON v.DataRowID = c.DataRowID JOIN DataRow r ON r.DataRowID = c.DataRowID "
                                   "WHERE r.PatientID = 516 AND v.DataDate LIKE ?", {date}).toInt();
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

    void whoWasWritingTheContactGoesOnThereAfterACall()
    {
        MainWindow client;
        client.Open("Journal:7:516#miBookMemo;mcNew;vsNew:-1:");
        auto *const comment = Reminder(client)->findChild<QWidget *>("memComment");
        comment->setFocus();
        client.Open("Journal:7:4711#miBookMemo;mcNew;vsNew:-1:");
        client->containers->CloseActiveCasebook();
        QCOMPARE(QApplication::focusWidget(), comment);
        QVERIFY(Trigger(*Reminder(client), "btnCancel"));
        QVERIFY(client->GetActiveContainer()->GetActiveFrame()->isAncestorOf(QApplication::focusWidget()));
    }

    void theReminderStandsWithTheNewRecordAndGoesWithIt()
    {
        MainWindow client;
        client.Open("Journal:7:516#");
        QVERIFY(!Reminder(client));
        for (const bool isSaved : {false, true}) {
            client.Open("Journal:7:516#miBookMemo;mcNew;vsNew:-1:");
            QVERIFY(Reminder(client));
            TZVFrame *const note = client->GetActiveContainer()->GetActiveFrame();
            QTest::keyClicks(note->findChild<TZVKeyWordRVEdit *>()->RichViewEdit, "Ringer");
            const Answers answers{mrYes};
            QVERIFY(Trigger(*note, isSaved ? "btnSave" : "btnAvbryt"));
            QCOMPARE(bool(Reminder(client)), isSaved);
        }
    }

    // The reminder takes room from the page, and the lines below the first one would be written unseen.
    void theFieldThatIsWrittenStaysInSightWhole()
    {
        MainWindow client;
        client.Open("Journal:7:516#miSickList;mcNew;vsNew:-1:");
        QVERIFY(Reminder(client));
        auto *const field = client->GetActiveContainer()->findChild<QWidget *>("memStatus");
        field->previousInFocusChain()->setFocus();
        while (!field->hasFocus())
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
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

    // It was chosen for the note that is saved, not for the next one, which is for another day.
    void aTypeThatWasChosenStaysWithTheSavedNote()
    {
        MainWindow client;
        const auto begin = [&] { client.Open("Journal:7:516#miBookMemo;mcNew;vsNew:-1:"); };
        begin();
        TZVFramesetContainer &caseBook = *client->GetActiveContainer();
        QTest::keyClicks(caseBook.GetActiveFrame()->findChild<TZVKeyWordRVEdit *>()->RichViewEdit, "Ringer");
        QVERIFY(Trigger(*caseBook.GetActiveFrame(), "btnSave"));
        Choose(*Reminder(client), "Telefon");
        begin();
        caseBook.GetParty()->SetDate(DateTime(QDate(2024, 6, 14)));
        PostAppMessage({.number = amDateChanged, .sender = miAll, .party = caseBook.GetParty()->Key(), .patient = caseBook.GetParty()->GetPatient().patientID});
        QTRY_COMPARE(ContactsAt(client, "%"), 1);
        QCOMPARE(ContactsAt(client, "2024-06-14%"), 0);
        QVERIFY(Reminder(client));                      // for the other day
    }

    // Its comment tells of the same as the note, also when the next one that day is for everybody.
    void aTypeThatWasChosenForAPrivateNoteIsPrivate()
    {
        MainWindow client;
        const auto saveNote = [&] {
            client.Open("Journal:7:516#miBookMemo;mcNew;vsNew:-1:");
            TZVFrame *const note = client->GetActiveContainer()->GetActiveFrame();
            QTest::keyClicks(note->findChild<TZVKeyWordRVEdit *>()->RichViewEdit, "Ringer");
            QVERIFY(Trigger(*note, "btnSave"));
        };
        client.Open("Journal:7:516#");
        client->GetActiveContainer()->GetParty()->isPrivate = true;
        saveNote();
        Choose(*Reminder(client), "Telefon");
        AnswerDialog([](QWidget &day) { QVERIFY(Trigger(day, "chkPrivate") && Trigger(day, "btnOk")); });
        QVERIFY(Trigger(client.window, "act13SelectCareSupply"));
        saveNote();
        QTRY_COMPARE(client.clinic.Value("SELECT GROUP_CONCAT(r.Private) FROM Contact c JOIN DataRow r ON r.DataRowID = c.DataRowID WHERE r.PatientID = 516"), "1");
    }

    // A casebook that counts the time asks for it when the note is saved.
    void aTypeThatWasChosenIsStoredForTheTimeOfTheNote()
    {
        MainWindow client;
        client.Open("Journal:23:516#miBookMemo;mcNew;vsNew:-1:");
        TZVFrame *const note = client->GetActiveContainer()->GetActiveFrame();
        QTest::keyClicks(note->findChild<TZVKeyWordRVEdit *>()->RichViewEdit, "Ringer");
        Choose(*Reminder(client), "Telefon");
        AnswerDialog([](QWidget &date) { QVERIFY(Type(date, "edtTime", "07:15") && Trigger(date, "btnOk")); });
        QVERIFY(Trigger(*note, "btnSave") && !Reminder(client));
        QCOMPARE(ContactsAt(client, "%T07:15%"), 1);
    }

    void theAnswerForTheNoteIsThatForItsContact()
    {
        MainWindow client;
        client.Open("Journal:7:516#miBookMemo;mcNew;vsNew:-1:");
        QTest::keyClicks(client->GetActiveContainer()->GetActiveFrame()->findChild<TZVKeyWordRVEdit *>()->RichViewEdit, "Ringer");
        Choose(*Reminder(client), "Telefon");
        const Answers answers{mrYes};
        QVERIFY(!client->GetActiveContainer()->AskSaveEditingFrames());
        QCOMPARE(answers.texts.size(), 1);
        QCOMPARE(ContactsAt(client, "%"), 1);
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
