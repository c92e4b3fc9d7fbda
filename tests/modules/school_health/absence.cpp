#include "framework/errors.h"
#include "modules/school_health/absence/absence_edit.h"
#include "tests/modules/school_health/schooldesk.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/run/questions.h"

namespace {
const QString overviewCommand = "miAbsence;mcOverView;-1:", newCommand = "miAbsence;mcNew;vsNew:-1:";
}

class TestAbsence : public QObject {
    Q_OBJECT

private slots:
    void theFirstOneAppearsInAnOpenOverview()
    {
        SchoolDesk desk;
        TZVFramesetContainer &adam = desk.Show(602);
        auto *const overview = desk.Open<ListFrame>(overviewCommand);
        QCOMPARE(overview->TreeList->GetRowCount(), 0);
        desk.GoTo(desk.myWork);
        auto *const edit = desk.Open<TfrmPupilAbsenceEdit>(newCommand);
        Answers answers;
        QVERIFY(!Trigger(*edit, "btnSave"));
        edit->LoadPupil(PatientID(4711));
        edit->LoadPupil(PatientID(514));
        QCOMPARE(answers.texts, QStringList("This pupil has no school attendance"));
        QVERIFY(!Trigger(*edit, "btnSave"));            // it must not become Per's
        edit->LoadPupil(PatientID(602));
        QVERIFY(!edit->HasUnsavedChanges() && Type(*edit, "txtHours", "123") && edit->HasUnsavedChanges());
        QVERIFY(Type(*edit, "cboAnmalt", "Lärare") && Trigger(*edit, "btnSave"));
        desk.GoTo(adam);
        QTRY_COMPARE(desk.Lines(overview->TreeList, 2), "Current|123|Future|Previous");
        QCOMPARE(overview->TreeList->GetRow(1)->GetText(4), "Lärare");
    }

    void datesAreChecked_data()
    {
        QTest::addColumn<QString>("from");
        QTest::addColumn<QString>("to");
        QTest::addColumn<QStringList>("refusal");
        QTest::newRow("reversed") << "2024-06-12" << "2024-06-11" << QStringList("Start date can not be greater then end date");
        QTest::newRow("too early") << "2023-08-20" << "" << QStringList("Start date is not within school attendance");
        QTest::newRow("too long") << "2024-08-16" << "2024-08-17" << QStringList("End date is not within school attendance");
        QTest::newRow("twice") << "2024-06-10" << "" << QStringList("Absence already entered with this start date");
        QTest::newRow("all year") << "2023-08-21" << "2024-08-16" << QStringList();
    }
    void datesAreChecked()
    {
        QFETCH(QString, from);
        QFETCH(QString, to);
        QFETCH(QStringList, refusal);
        SchoolDesk desk;
        desk.Show(4711);
        desk.Mini(miAbsence, "MMAll").NewDataRow();
        QTRY_VERIFY(desk.active->GetActiveFrame());
        TZVFrame &edit = *desk.active->GetActiveFrame();
        Answers answers;
        QVERIFY(Type(edit, "cboDatumFom", from) && Type(edit, "cboDatumTom", to) && Trigger(edit, "btnSave"));
        QCOMPARE(answers.texts, refusal);
        QCOMPARE(Ask(&IAbsence::GetPatientAbsences, PatientID(4711)).RecordCount(), refusal.isEmpty() ? 3 : 2);
    }

    void hoursCountInPlaceOfDays()
    {
        SchoolDesk desk;
        desk.Show(4711);
        const TZVMiniFrame &sums = desk.Mini(miAbsence, "MMYear");
        QCOMPARE(desk.Cells(sums), "2023/2024  0 days, 12 hours");
        auto *const edit = desk.Open<TfrmPupilAbsenceEdit>(newCommand);
        Answers answers;
        QVERIFY(Type(*edit, "cboDatumFom", "2024-05-20") && Type(*edit, "cboDatumTom", "2024-05-21") && Type(*edit, "txtHours", "2"));
        QVERIFY(Trigger(*edit, "btnSave") && answers.texts.isEmpty());
        QTRY_COMPARE(desk.Cells(sums), "2023/2024  0 days, 14 hours");
        auto *const later = desk.Open<TfrmPupilAbsenceEdit>(newCommand);
        QVERIFY(Type(*later, "cboDatumFom", "2024-05-27") && Type(*later, "txtHours", "3") && Trigger(*later, "btnSave"));
        QTRY_COMPARE(desk.Cells(sums), "2023/2024  0 days, 17 hours");
        QVERIFY(!Ask(&IAbsence::GetClassAbsences, SchoolClassID(1), Today()).Locate("PatientID", 4711));
    }

    void anEditKeepsWhatIsNoLongerOffered()
    {
        SchoolDesk desk;
        desk.clinic.Run("UPDATE TermUse SET Active = 0 WHERE TermID = 23101");
        auto *const edit = desk.Open<TfrmPupilAbsenceEdit>("miAbsence;mcEdit;vsEdit:1:");
        QVERIFY(!Trigger(*edit, "btnSearch") && Type(*edit, "txtHours", "") && Type(*edit, "cboAnmalt", "") && Trigger(*edit, "btnSave"));
        const Recordset stored = Ask(&IAbsence::GetAbsence, 1);
        QVERIFY(stored.IsNull("Hours") && stored.IsNull("ReportedBy"));
        QCOMPARE(stored.Text("CauseText") + stored.Text("EndDate"), "Sjuk2024-06-10");
    }

    void theEndThatAColleagueHasEnteredStays()
    {
        SchoolDesk desk;
        auto *const edit = desk.Open<TfrmPupilAbsenceEdit>("miAbsence;mcEdit;vsEdit:2:");
        Recordset colleagues = Ask(&IAbsence::GetAbsence, 2);
        colleagues.Set("EndDate", Today());
        Ask(&IAbsence::SaveAbsence, colleagues);
        InstallErrorHandler();
        Answers answers;
        QVERIFY(Type(*edit, "memComment", "Hosta") && Trigger(*edit, "btnSave") && edit->HasUnsavedChanges());
        QVERIFY(answers.texts.value(0).startsWith("Somebody else has changed this"));
        QCOMPARE(Ask(&IAbsence::GetAbsence, 2).Date("EndDate"), Today());

        // Nor is one deleted by whoever has a list from before.
        for (const int pupil : {0, 4711}) {
            desk.Show(0, 0);
            if (pupil)
                desk.Show(pupil);
            auto *const frame = desk.Open<ListFrame>(overviewCommand);
            if (!pupil)
                frame->ToggleSlidePanel(), Type(*frame, "cboSchool", "Norra skolan"), Type(*frame, "cboDatumFom", "2024-06-10");
            desk.Select(frame->TreeList, pupil ? 0 : 2, "2024-06-10");
            desk.clinic.Run("UPDATE SchoolAbsence SET RowVersion = RowVersion + 1");
            Answers deleting{mrOk, mrOk};
            QVERIFY(Trigger(*frame, "btnDelete"));
            QVERIFY2(deleting.texts.value(1).startsWith("Somebody else"), qPrintable(deleting.texts.join('|')));
            QTRY_VERIFY(!frame->findChild<QAction *>("btnDelete")->isEnabled());           // it is listed as it is now, and he has not read that yet
        }
    }

    void theAbsenceOfASchoolOnADay()
    {
        SchoolDesk desk;
        auto *const frame = desk.Open<ListFrame>(overviewCommand);
        TZVTreeList *const list = frame->TreeList;
        frame->ToggleSlidePanel();
        QVERIFY(Type(*frame, "cboSchool", "Norra skolan"));
        QCOMPARE(desk.Lines(list, 1), "5A|Provsson, Nora");
        QVERIFY(Type(*frame, "cboDatumFom", "2024-06-10"));
        QCOMPARE(desk.Lines(list, 1), "5A|Holm, Per|Provsson, Nora|Provsson, Sara");
        list->SetSelectedRow(3);
        frame->Refresh();
        QCOMPARE(list->GetFocusedRow()->GetText(1), "Provsson, Sara");          // not the first pupil, whom "Delete" would take
        QVERIFY(Type(*frame, "cboDatumFom", Today().ToQDate().toString(Qt::ISODate)));
        for (int i = 0; i < 2; ++i, frame->Refresh())
            QCOMPARE(list->GetFocusedRow()->GetText(0), "5A");                  // nor when hers has gone
        QVERIFY(Type(*frame, "cboDatumFom", "2024-06-10"));

        TestPrinter printer;
        Answers answers{mrOk, mrOk};
        frame->Print();
        QVERIFY(Type(*frame, "cboClass", "All classes"));
        TestPrinter::Confirm();
        frame->Print();
        QVERIFY2(printer.words.contains("2024-06-10 5A Norra skolan")
                 && printer.words.contains("Holm, Per 2024-06-10 2024-06-10 4 Sjuk Vårdnadshavare Comment Gick hem efter lunch."),
                 qPrintable(printer.words));
        for (int row = 1; row <= 3; ++row)
            list->GetRow(row)->SetChecked(true);
        frame->Refresh();
        AnswerDialog([](QWidget &dialog) { dialog.close(); });
        frame->Print();
        QCOMPARE(printer.jobs, 1);
        TestPrinter::Confirm();
        frame->Print();
        QCOMPARE(printer.jobs, 4);
        QVERIFY2(printer.words.contains("Provsson, Sara") && printer.words.contains("R000715") && !printer.words.contains("Holm"), qPrintable(printer.words));

        list->GetRow(1)->SetChecked(false);
        QVERIFY(Trigger(*frame, "btnDelete"));
        QCOMPARE(Questions(answers),
                 QStringList({"Before printing, please pick a schoolyear,school and a class(or all classes)",
                              "Do you want to delete 2 registrations?"}));
        QCOMPARE(desk.Lines(list, 1), "5A|Holm, Per");
    }

    void longTextsAreNotCutOnPaper()
    {
        SchoolDesk desk;
        const QString words = QString("Långvarig förkylning ").repeated(4).trimmed();
        desk.clinic.Run("UPDATE Patient SET Name = ? WHERE PatientID = 4711", {"Holm-Bērziņš af Østergård, Per Karl Fredrik Maximilian Aleksandrs"});
        desk.clinic.Run("UPDATE Term SET TermName = ? WHERE TermID IN (23101, 23201)", {words});
        desk.clinic.Run("UPDATE Address SET Name = ? WHERE AddressID = 6", {words});
        desk.clinic.Run("UPDATE SchoolAbsence SET Comment = ?, Hours = 999", {(words + '\n').repeated(5) + "<slut>"});
        desk.Show(4711);
        const auto &absence = static_cast<TZVAbsenceData &>(*desk.active->FindModule(miAbsence));
        const Recordset rows = Ask(&IAbsence::GetAbsence, 1);
        TestPrinter printer;
        for (const QString report : {"Absence_List1_MyWork", "Absence_Card1_MyWork", "Absence_List1_PatAdm", "Absence_Card1_PatAdm"}) {
            TestPrinter::Confirm();
            QVERIFY(report.endsWith("MyWork") ? absence.PrintSchoolAbsence(report, {rows}) : absence.PrintPupilAbsence(report, rows));
            QVERIFY2(printer.words.contains("Aleksandrs") && printer.words.contains("<slut>"), qPrintable(printer.words));
        }
    }

    // The list has one school year at a time, and paper without a word would pass for all.
    void theSchoolYearIsTold()
    {
        SchoolDesk desk;
        desk.clinic.Run("UPDATE SchoolAbsence SET SchoolYear = '2022/2023' WHERE SchoolAbsenceID = 4");
        desk.Show(4711);
        auto *const frame = desk.Open<ListFrame>(overviewCommand);
        frame->ToggleSlidePanel();
        TestPrinter printer;
        for (const QString year : {"2023/2024", "2022/2023"}) {
            QVERIFY(Type(*frame, "cboSchoolYear", year));
            QCOMPARE(frame->findChild<QLabel *>("lblSelection")->text(), "School year: " + year);
            TestPrinter::Confirm();
            frame->Print();
            QVERIFY2(printer.words.contains("School year: " + year), qPrintable(printer.words));
        }
    }

    void anImportedOneIsOnlyRead()
    {
        SchoolDesk desk;
        desk.Show(4711);
        const TZVMiniFrame &sums = desk.Mini(miAbsence, "MMYear");
        QCOMPARE(desk.Cells(sums), "2023/2024  0 days, 12 hours");
        auto *const frame = desk.Open<ListFrame>(overviewCommand);
        TZVTreeList *const list = frame->TreeList;
        TestPrinter printer;
        TestPrinter::Confirm();
        frame->Print();
        QVERIFY2(printer.words.contains("2023-11-06 8 Sjuk 5A Norra skolan"), qPrintable(printer.words));

        TZVTreeListRow *const imported = desk.Select(list, 0, "2023-11-06");
        QVERIFY(!Trigger(*frame, "btnEdit") && !Trigger(*frame, "btnDelete") && desk.PreviewText(*frame).contains("Class/School 5A Norra skolan"));
        emit list->SubTreeList->RowDblClick(imported);
        QApplication::processEvents();
        QCOMPARE(desk.active->GetActiveFrame(), frame);
        QTest::keyClick(list->SubTreeList, Qt::Key_Return);
        QTRY_VERIFY(qobject_cast<TfrmAbsenceView *>(desk.active->GetActiveFrame()));
        QVERIFY(!Trigger(*desk.active->GetActiveFrame(), "btnEdit") && Trigger(*desk.active->GetActiveFrame(), "btnClose"));

        imported->SetChecked(true);
        TestPrinter::Confirm();
        frame->Print();
        QVERIFY2(printer.words.contains("Hours 8 Cause Sjuk"), qPrintable(printer.words));
        desk.Select(list, 0, "2024-06-10")->SetChecked(true);
        Answers answers{mrOk};
        QVERIFY(Trigger(*frame, "btnDelete"));
        QCOMPARE(answers.texts.mid(1), QStringList("Imported abscense can not be deleted"));
        QCOMPARE(desk.Lines(list, 0), "Current|Future|Previous|2023-11-06");
        QTRY_COMPARE(desk.Cells(sums), "2023/2024  0 days, 8 hours");
    }
};

TEST_CLASS(TestAbsence)
#include "absence.moc"
