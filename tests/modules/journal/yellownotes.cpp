#include "controls/modulebar.h"
#include "controls/richtext/richview.h"
#include "modules/journal/journalaccesslog.h"
#include "modules/journal/yellownote_overview.h"
#include "tests/support/casebooks.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"
#include "tests/support/run/questions.h"

namespace {
const char overview[] = "miYellowNote;mcOverView;-1:";

QString Columns(const TZVTreeList &list, int row)
{
    QStringList texts;
    for (int i = 0; i < list.GetColCount(); ++i)
        texts << (row < 0 ? list.GetColumn(i)->GetCaption() : list.GetRow(row)->GetText(i));
    return texts.join('|');
}

QStringList PopUp(QWidget &dialog)
{
    QStringList texts;
    for (const QLabel *const text : dialog.findChildren<QLabel *>("lblText"))
        texts << text->text();
    Trigger(dialog, "Button1");
    return texts;
}
}

class TestYellowNotes : public QObject {
    Q_OBJECT

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<TZVYellowNoteData>();
        RegisterModuleDataClass<TZVJournalAccessLogData>();
    }

    void theyPopUpWithTheCasebook()
    {
        CaseBooks desk;
        QStringList shown;
        const auto read = [&](QWidget &dialog) { shown = PopUp(dialog); };
        AnswerDialog(read);
        desk.Show(602, 7, true);
        QCOMPARE(shown, QStringList("Ring före besök"));
        TZVYellowNoteSettingsFrame page(nullptr);
        page.SetModuleID(miYellowNote);
        page.LoadSettings();
        QVERIFY(page.findChild<QCheckBox *>("chkShowPopUp")->isChecked());
        page.findChild<QCheckBox *>("chkShowPopUp")->setChecked(false);
        page.SaveSettings();
        desk.Show(602, 7, true);                // a dialog would stop the test here
        shown.clear();
        auto *const frame = desk.Open<TfrmYellowNoteOverView>(overview);
        AnswerDialog(read);
        QVERIFY(Trigger(*frame, "btnPopUp"));
        QCOMPARE(shown, QStringList("Ring före besök"));
        desk.Show(601, 7, true);
        QVERIFY(!desk.Open<TfrmYellowNoteOverView>(overview)->findChild<QAction *>("btnPopUp")->isEnabled());
    }

    void aViewThatIsStillOpenShowsTheNoteAsItIsNow()
    {
        CaseBooks desk;
        desk.Show(602);
        const auto shown = [&] {
            desk.Open<TfrmYellowNoteOverView>(overview)->TreeList->SetSelectedRow(0);
            Trigger(*desk.active->GetActiveFrame(), "btnView");
            QApplication::processEvents();
            return desk.active->GetActiveFrame()->findChild<TRichView *>()->toPlainText();
        };
        QVERIFY(shown().contains("Ring före besök"));
        desk.clinic.Run("UPDATE Note SET Text = 'Ring efter besök'");
        QVERIFY2(shown().contains("Ring efter besök") && desk.active->GetFrames().size() == 2, qPrintable(shown()));
    }

    void aNoteIsWrittenAndChanged()
    {
        CaseBooks desk;
        desk.clinic.Run("UPDATE Patient SET MasterPatientID = 601 WHERE PatientID = 602");            // Bo wrote before anybody knew who she was
        desk.Show(601);
        auto *const list = desk.Open<TfrmYellowNoteOverView>(overview);
        QCOMPARE(Columns(*list->TreeList, 0), "2024-06-10 09:20|BS||Ring före besök");
        list->TreeList->SetSelectedRow(0);
        QTest::keyClick(list->TreeList->SubTreeList, Qt::Key_Return);
        QCOMPARE(desk.active->GetActiveFrame()->viewState, vsView);     // it is Bo's
        QVERIFY(Trigger(*desk.active->GetActiveFrame(), "btnEdit"));
        QTRY_COMPARE(desk.active->GetActiveFrame()->viewState, vsEdit);
        auto *const edit = qobject_cast<TfrmYellowNoteEdit *>(desk.active->GetActiveFrame());
        auto *const text = edit->findChild<QPlainTextEdit *>("memText");
        QCOMPARE(text->toPlainText(), "Ring före besök\n\n2024-06-15  AB\n");
        QCOMPARE(edit->focusWidget(), text);
        QVERIFY(!edit->HasUnsavedChanges());
        QTest::keyClicks(text, "Hund");
        QVERIFY(Trigger(*edit, "rdoJournal") && Trigger(*edit, "btnSave"));
        QTRY_COMPARE(list->TreeList->GetRow(0)->GetText(3), "Ring före besök 2024-06-15 AB Hund");
        QCOMPARE(desk.clinic.Value("SELECT JournalTypeID FROM Note WHERE NoteID = 1 AND UnitID IS NULL").toInt(), 7);

        // Saved while the casebook was being closed, and then it stayed open after all.
        auto *const fresh = desk.Open<TfrmYellowNoteEdit>("miYellowNote;mcEdit;vsNew:-1:");
        QVERIFY(Type(*fresh, "memText", "Ny"));
        QVERIFY(fresh->Save());
        QVERIFY(Type(*fresh, "memText", "Nyare"));
        QVERIFY(fresh->Save());
        QCOMPARE(desk.clinic.Value("SELECT COUNT(*) FROM Note").toInt(), 2);
        QVERIFY(desk.Open<TfrmYellowNoteEdit>("miYellowNote;mcEdit;vsNew:-1:") != fresh);
    }

    void severalAreDeletedAndPrinted()
    {
        CaseBooks desk;
        desk.Show(602);
        for (const char *const text : {"Two", "Three"}) {
            auto *const edit = desk.Open<TfrmYellowNoteEdit>("miYellowNote;mcEdit;vsNew:-1:");
            QVERIFY(Type(*edit, "memText", text) && Trigger(*edit, "btnSave"));
        }
        auto *const list = desk.Open<TfrmYellowNoteOverView>(overview);
        TestPrinter printer;
        TestPrinter::Confirm();
        list->Print();
        QVERIFY2(printer.text.contains("Two") && printer.text.contains("Ring före besök") && printer.text.contains("Bo Strand"), qPrintable(printer.text));
        for (int row = 0; row < 2; ++row)
            list->TreeList->GetRow(row)->SetChecked(true);
        TestPrinter::Confirm();
        list->Print();
        QCOMPARE(printer.jobs, 3);
        Answers answers{mrCancel, mrOk};
        QVERIFY(Trigger(*list, "btnDelete"));
        QCOMPARE(list->TreeList->GetRowCount(), 3);
        QVERIFY(Trigger(*list, "btnDelete"));
        QCOMPARE(Questions(answers), QStringList(2, "Do you want to delete 2 registrations?"));
        QCOMPARE(Columns(*list->TreeList, 0), "2024-06-10 09:20|BS||Ring före besök");
        QCOMPARE(list->TreeList->GetRowCount(), 1);
    }

    void logs()
    {
        CaseBooks desk;
        desk.Show(4711);
        auto *const frame = desk.Open<TfrmJournalAccessLogOverView>("miJournalAccessLog;mcOverView;-1:");
        const auto &grid = *frame->findChild<TZVTreeList *>("DBGrid1");
        QCOMPARE(Columns(grid, -1), "Opened|Closed|User|Unit");
        QCOMPARE(Columns(grid, 0), "2024-06-15 08:05||Anna Berg|Norra enheten");
        frame->ToggleSlidePanel();
        const std::tuple<const char *, const char *, const char *> logs[] = {
            {"rdoPrintouts", "Printouts", "2024-06-03 11:15|Journal_List1|Journal|Anna Berg|Norra enheten"},
            {"rdoJournalExport", "Sent casebooks", "2024-06-04 08:30|Norra enheten|Anna Berg|City Clinic|Enligt överenskommelse med föräldrarna"},
            {"rdoJournalImport", "Recieved casebooks", "2024-04-22 13:10|Norra enheten|Siv Norén|BVC Norr"},
            {"rdoDropRedList", "Consent log", "2024-05-29 16:40|Karin Ek|Emergency|Kom in medvetslös"}};
        for (const auto &[button, caption, row] : logs) {
            QVERIFY(Trigger(*frame, button));
            QCOMPARE(frame->windowTitle(), caption);
            QCOMPARE(Columns(grid, 0), row);
        }
        QVERIFY(Trigger(*frame, "rdoSelectUnits"));
        QCOMPARE(grid.GetRowCount(), 0);
        QCOMPARE(grid.GetColCount(), 6);

        desk.Show(0, 0);
        auto *const work = desk.Open<TfrmJournalAccessLogOverView>("miJournalAccessLog;mcOverView;-1:");
        QCOMPARE(Columns(*work->findChild<TZVTreeList *>("DBGrid1"), 0), "2024-06-03 11:15|Journal_List1|Journal|Holm, Per  20130512T011|Anna Berg|Norra enheten");
        QVERIFY(!work->findChild<QWidget *>("rdoAccess") && work->findChild<QWidget *>("ZVDropDownFrom"));
    }
};

TEST_CLASS(TestYellowNotes)
#include "yellownotes.moc"
