#include "framework/errors.h"
#include "modules/school_health/classes/classadmin_overview.h"
#include "modules/school_health/classes/classnotes.h"
#include "modules/school_health/classes/pupilpage.h"
#include "modules/school_health/classes/schoolnotes.h"
#include "shell/printing/reportmanager.h"
#include "tests/modules/school_health/schooldesk.h"
#include "tests/support/casebookcopy.h"
#include "tests/support/casebookpaper.h"
#include "tests/support/print/testprinter.h"

namespace {
const QString overviewCommand = "miClassAdmin;mcOverView;-1:";

struct Classes : SchoolDesk {
    Classes() : frame(*Open<TfrmClassAdminOverView>(overviewCommand)), list(frame.TreeList)
    {
        frame.ToggleSlidePanel();
        Type(frame, "cboSchoolYear", "2023/2024");
        Type(frame, "cboSchool", "Norra skolan");
    }
    QString Tree() const { return Lines(list, 3).remove("Contact persons|Notes|").remove("Provsson, "); }

    TfrmClassAdminOverView &frame;
    TZVTreeList *const list;
};
}

class TestSchoolClasses : public QObject {
    Q_OBJECT

private slots:
    void filtersOrderAndPaper()
    {
        Classes desk;
        const auto *const count = desk.frame.findChild<QLabel *>("lblNUmberOfPupils");
        QCOMPARE(desk.Tree(), "5A|Pupils|Holm, Per|Adam|Nora|Sara|5B|Pupils");
        QCOMPARE(count->text(), "4");
        desk.Select(desk.list, 3, "Holm, Per");
        QVERIFY(desk.PreviewText(desk.frame).contains("Period: 2023-08-21 2024-08-16 School: Norra skolan"));
        desk.clinic.Run("UPDATE SchoolAttendance SET Grade = '4', Changed = 1 WHERE PatientID = 715");
        desk.clinic.Run("UPDATE Patient SET CodeNumberType = 'B', CodeNumber = 'xxxxxxxxxxxxxxxx' WHERE PatientID = 705");
        QVERIFY(Trigger(desk.frame, "rdoGirls") && Trigger(desk.frame, "btnGrade"));
        QCOMPARE(desk.Tree(), "5A|Pupils|Sara|Nora|5B|Pupils");
        desk.Select(desk.list, 0, "2013-06-26");
        desk.frame.Refresh();
        QCOMPARE(desk.list->GetFocusedRow()->GetText(3), "Provsson, Nora");      // not the first pupil, whose casebook would be printed next

        // When she has left, it is the heading of her class.
        const auto moveTo = [&](int schoolClass) {
            desk.clinic.Run("UPDATE SchoolAttendance SET ClassID = ? WHERE PatientID = 705", {schoolClass});
            desk.frame.Refresh();
        };
        desk.frame.DataRowUpdated(miClassAdmin, DataRowID(2));          // opens 5B
        moveTo(2);
        desk.Select(desk.list, 3, "Provsson, Nora");
        moveTo(1);
        QCOMPARE(desk.list->GetFocusedRow()->GetText(0), "5B");
        desk.frame.DataRowUpdated(miClassAdmin, DataRowID(1));
        desk.frame.Refresh();

        TestPrinter printer;
        TestPrinter::Confirm();
        desk.frame.Print();
        QVERIFY2(printer.words.contains("5A Norra skolan 2023/2024 2024-06-15 Girls") && printer.words.contains("Provsson, Sara F 4")
                 && !printer.words.contains("Holm, Per"), qPrintable(printer.words));

        // Who comes in August stands on the list of that day.
        const auto comes = [&](QDate day) { desk.clinic.Run("UPDATE SchoolAttendance SET StartDate = ? WHERE PatientID = 715", {DateTime(day)}); };
        comes({2024, 8, 1});
        QVERIFY(Type(desk.frame, "ddSelectDate", "2024-08-05"));
        TestPrinter::Confirm();
        desk.frame.Print();
        QVERIFY2(printer.words.contains("2024-08-05 Girls") && printer.words.contains("Provsson, Sara"), qPrintable(printer.words));
        comes({2023, 8, 21});
        QVERIFY(Type(desk.frame, "ddSelectDate", "2024-06-15"));

        QVERIFY(!Trigger(desk.frame, "btnResetChanges") && Trigger(desk.frame, "chkNew"));
        QCOMPARE(QPair(desk.Tree(), count->text()), QPair(QString("5A|Pupils|Sara"), QString("1")));
        QVERIFY(Trigger(desk.frame, "btnResetChanges"));
        QCOMPARE(desk.Tree(), "");

        desk.frame.CloseFrame();
        QApplication::processEvents();
        QVERIFY(desk.Lines(desk.Open<ListFrame>(overviewCommand)->TreeList, 3).contains("Pupils|Provsson, Sara|Provsson, Nora|5B"));
    }

    void printingLeavesTheClassesOpen()
    {
        Classes desk;
        desk.clinic.Run("UPDATE SchoolAttendance SET ClassID = 2 WHERE PatientID = 705");
        desk.frame.Refresh();
        for (TZVTreeListRow *row = desk.list->GetRow(0); row; row = row->GetNext()) {
            row->SetExpanded(true);
            desk.list->ExpandRows();
        }
        const QString open = desk.Tree();
        QVERIFY2(open.endsWith("|Pupils|Nora"), qPrintable(open));
        TestPrinter printer;
        TestPrinter::Confirm();
        desk.frame.Print();
        QCOMPARE(desk.Tree(), open);
    }

    void aClassNoteKeepsItsVersions()
    {
        Classes desk;
        desk.clinic.Run("INSERT INTO ClassContact (ClassID, PersonID) VALUES (1, 4)");
        auto *edit = desk.Open<TfrmEditNotes>("miClassAdmin;mcCustom1;vsNew:-1:");
        QVERIFY(Type(*edit, "txtHeading", "Löss") && Type(*edit, "txtNote", "Brev hem") && !Trigger(*edit, "btnSave"));
        QVERIFY(Type(*edit, "cboSchool", "Norra skolan") && Type(*edit, "cboSchoolYear", "2023/2024") && Type(*edit, "cboClass", "5A")
                && Trigger(*edit, "btnSave"));
        QTRY_VERIFY(desk.Tree().contains("Löss"));
        desk.Select(desk.list, 3, "Löss");
        QVERIFY(Trigger(desk.frame, "btnEditNote"));
        QTRY_VERIFY((edit = qobject_cast<TfrmEditNotes *>(desk.active->GetActiveFrame())));
        QVERIFY(!Type(*edit, "cboClass", "5B") && Type(*edit, "txtNote", "Alla är fria") && Trigger(*edit, "btnSave"));
        QTRY_COMPARE(desk.list->GetFocusedRow()->GetText(5), "2");         // "Delete" asks nothing: it must not meet the row above

        const QString note = Ask(&IClassAdmin::GetClassNotes, SchoolClassID(1)).Text("NoteID");
        for (const auto &[version, text] : {std::pair(1, "Brev hem"), {2, "Alla är fria"}}) {
            auto *const view = desk.Open<TfrmClassAdminView>("miClassAdmin;mcView;vsView:-1:" + ClassNoteParams{{}, {}, {}, note, version}.Text());
            QVERIFY(desk.PreviewText(*view).endsWith(text));
            QCOMPARE(view->findChild<QAction *>("btnEdit")->isEnabled(), version == 2);
        }
        const auto colleague = [&](const QString &title) {
            Recordset changed = Ask(&IClassAdmin::GetClassNote, note, 0);
            changed.Set("Title", title);
            Ask(&IClassAdmin::SaveClassNote, changed);
        };
        colleague("Löss igen");
        QCOMPARE(desk.Open<TfrmClassAdminOverView>(overviewCommand), &desk.frame);
        QTRY_VERIFY(desk.Tree().contains("Löss igen"));
        QVERIFY(!Trigger(desk.frame, "btnDeleteNote"));
        desk.Select(desk.list, 3, "Löss igen");
        colleague("Inga löss");
        QVERIFY(Trigger(desk.frame, "btnDeleteNote"));
        QTRY_VERIFY(desk.Tree().contains("Inga löss"));
        desk.Select(desk.list, 3, "Inga löss");
        QVERIFY(Trigger(desk.frame, "btnDeleteNote"));
        QVERIFY(!desk.Tree().contains("Löss") && Ask(&IClassAdmin::GetClassNotes, SchoolClassID(1)).IsEmpty());
    }

    void aNoteOpensItsActivityAgainAndIsNotLost()
    {
        Classes desk;
        const TZVMiniFrame &mini = desk.Mini(miClassAdmin, "MMActivity");
        AnswerDialog([](QWidget &dialog) {
            const auto close = qScopeGuard([&] { static_cast<QDialog &>(dialog).done(0); });
            auto *const activities = dialog.findChild<QListWidget *>("lstActivity"), *const notes = dialog.findChild<QListWidget *>("lstNotes");
            AnswerDialog([](QWidget &caption) { Type(caption, "cboType", "Hälsosamtal"), Trigger(caption, "cmdOk"); });
            QVERIFY(Trigger(dialog, "btnNewActivity") && !Type(dialog, "memAnteckning", "x") && Trigger(dialog, "btnNewNote"));
            QVERIFY(Type(dialog, "memAnteckning", "Åk 5") && Type(dialog, "txtTimmar", "1") && Type(dialog, "txtMinuter", "30")
                    && Trigger(dialog, "btnSaveNote"));
            QCOMPARE(notes->item(0)->text(), "2024-06-15  (Lena Vik)");
            QVERIFY(Trigger(dialog, "btnFinishActivity") && !activities->count() && Trigger(dialog, "chkShowFinished"));
            activities->setCurrentRow(0);
            QVERIFY(Trigger(dialog, "btnNewNote") && Type(dialog, "memAnteckning", "En till"));

            Answers answers;
            notes->setCurrentRow(0);
            QVERIFY(Trigger(dialog, "btnClose") && Trigger(dialog, "chkShowFinished") && dialog.isVisible() && notes->selectedItems().isEmpty());
            QCOMPARE(answers.texts, QStringList(3, "Data has changed. Do you want to close without saving?"));
            QVERIFY(Trigger(dialog, "btnSaveNote") && !activities->count() && Trigger(dialog, "chkShowFinished") && activities->count() == 1);
        });
        QVERIFY(Trigger(desk.frame, "btnSchoolNote"));
        QTRY_COMPARE(desk.Cells(mini), "Norra skolan|Hälsosamtal|2|(1 Hours 30 Minutes)|(1 Hours 30 Minutes)");

        AnswerDialog([&](QWidget &dialog) {
            const auto close = qScopeGuard([&] { static_cast<QDialog &>(dialog).done(0); });
            dialog.findChild<QListWidget *>("lstActivity")->setCurrentRow(0);
            QVERIFY(Trigger(dialog, "btnNewNote"));
            dialog.findChild<QListWidget *>("lstNotes")->setCurrentRow(0);
            Recordset colleagues = Ask(&IClassAdmin::GetSchoolNote, Ask(&IClassAdmin::GetSchoolNotes, 10000).Int("SchoolNoteID"));
            colleagues.Set("Note", "En elev kvar");
            const int note = Ask(&IClassAdmin::SaveSchoolNote, colleagues);
            InstallErrorHandler();
            Answers answers{mrOk, mrOk, mrOk};
            QVERIFY(Type(dialog, "txtMinuter", "5") && Trigger(dialog, "btnSaveNote") && Trigger(dialog, "btnDeleteNote"));
            QCOMPARE(answers.texts.filter("Somebody else has changed this").size(), 2);
            QCOMPARE(Ask(&IClassAdmin::GetSchoolNote, note).Text("Note"), "En elev kvar");
        });
        QVERIFY(Trigger(desk.frame, "btnSchoolNote"));

        AnswerDialog([&](QWidget &dialog) {
            const auto close = qScopeGuard([&] { static_cast<QDialog &>(dialog).done(0); });
            dialog.findChild<QListWidget *>("lstActivity")->setCurrentRow(0);
            desk.clinic.Run("INSERT INTO SchoolNote (SchoolNoteID, SchoolNoteHeadingID, Note, CreatedBy) VALUES (99, 10000, 'Ny', 100012)");
            Answers answers{mrOk, mrOk, mrOk};
            QVERIFY(Trigger(dialog, "btnDeleteActivity"));
            QCOMPARE(answers.texts.value(1), "A colleague has changed the notes of this activity meanwhile.");
            QCOMPARE(dialog.findChild<QListWidget *>("lstNotes")->count(), 3);
            QVERIFY(Trigger(dialog, "btnDeleteActivity"));
            QVERIFY(Ask(&IClassAdmin::GetSchoolNotes, 10000).IsEmpty());
        });
        QVERIFY(Trigger(desk.frame, "btnSchoolNote"));
    }

    void aLetterThatADialogHasTwiceLeavesTheListBehindAlone()
    {
        Classes desk;
        const QSignalSpy pressed(desk.frame.findChild<QAction *>("btnNew"), &QAction::triggered);
        AnswerDialog([](QWidget &dialog) {
            const auto close = qScopeGuard([&] { dialog.close(); });
            dialog.activateWindow();
            QTRY_VERIFY(dialog.isAncestorOf(QApplication::focusWidget()));
            QShortcutEvent key(QKeySequence(Qt::ALT | Qt::Key_A), 0, true);
            QApplication::sendEvent(&dialog, &key);
        });
        QVERIFY(Trigger(desk.frame, "btnSchoolNote"));
        QCOMPARE(pressed.count(), 0);
    }

    void tickedPupilsArePrintedTogether()
    {
        Classes desk;
        desk.clinic.Run("INSERT INTO ClassContact (ClassID, PersonID) VALUES (1, 4)");
        desk.frame.Refresh();
        for (const char *const name : {"Eva Lund (Skolsköterska)", "Provsson, Nora", "Holm, Per"})
            desk.Select(desk.list, 3, name)->SetChecked(true);
        desk.frame.Refresh();
        const CaseBookPaper paper;
        AnswerDialog([](QWidget &dialog) {
            auto *const caseBooks = dialog.findChild<QListWidget *>();
            caseBooks->setCurrentItem(caseBooks->findItems("Allmän", Qt::MatchExactly).value(0));
            Trigger(dialog, "btnOK");
        });
        QVERIFY(Trigger(desk.frame, "btnPrintCasebook"));
        QCOMPARE(paper.shown, 1);
        QVERIFY(paper.Text().contains("Holm, Per") && paper.Text().contains("Provsson, Nora") && !paper.Text().contains("Provsson, Sara"));
    }

    void whoseCasebookIsSentLosesTheTick()
    {
        Classes desk;
        desk.clinic.Run("CREATE TRIGGER Full BEFORE INSERT ON MessageOut WHEN NEW.PatientID = 705 BEGIN SELECT RAISE(ABORT, 'full'); END");
        for (const char *const name : {"Provsson, Nora", "Holm, Per"})
            desk.Select(desk.list, 3, name)->SetChecked(true);
        SetErrorHandler([](QObject *, std::exception_ptr) {});
        const auto handler = qScopeGuard([] { SetErrorHandler({}); });
        CopyCaseBook("BVC Norr");
        QVERIFY(Trigger(desk.frame, "btnSendCaseBook"));
        QCOMPARE(desk.clinic.Value("SELECT COUNT(*) FROM MessageOut WHERE PatientID = 4711").toInt(), 1);
        QCOMPARE(desk.list->GetCheckedCount(), 1);
        QCOMPARE(desk.list->GetCheckedRows().front()->GetText(3), "Provsson, Nora");
        QVERIFY(desk.Lines(desk.list, 3).contains("Holm, Per (left today)"));
    }

    void onlyAListedImporterIsStarted()
    {
        Classes desk;
        const QTemporaryDir folder;
        const QByteArray script = "#!/bin/sh\necho \"$* $ZRK_TICKET\" >" + folder.filePath("ran").toUtf8() + "\n";
        desk.clinic.Run("UPDATE SchoolImportPlugin SET EXE = ?", {script});
        Answers answers;
        AnswerDialog([](QWidget &dialog) { Trigger(dialog, "btnOk"); });
        QVERIFY(Trigger(desk.frame, "btnImport"));
        QCOMPARE(answers.texts, QStringList("Import file is not installed"));
        QVERIFY(!QFile::exists(folder.filePath("ran")));
    }

    void theAttendancesOfAPupil()
    {
        SchoolDesk desk;
        TZVFramesetContainer &per = desk.Show(4711);
        const TZVMiniFrame &mini = desk.Mini(miClassAdmin, "MMAll");
        auto *const frame = desk.Open<ListFrame>(overviewCommand);
        QCOMPARE(desk.Lines(frame->TreeList, 2), "Current|5A|Future|Previous|4A");
        QVERIFY(frame->findChild<QAction *>("btnSendCaseBook")->isEnabled());
        desk.Select(frame->TreeList, 2, "4A");
        QCOMPARE(desk.PreviewText(*frame), "This schoolattendance is imported from another system and can not be displayed in the preview");
        QVERIFY(!Trigger(*frame, "btnSendCaseBook"));
        TestPrinter printer;
        TestPrinter::Confirm();
        frame->Print();
        QVERIFY2(printer.words.contains("5A 5 Norra skolan 2023/2024"), qPrintable(printer.words));

        desk.GoTo(desk.myWork);
        desk.clinic.Run("UPDATE SchoolAttendance SET ClassID = 2 WHERE SAID = 1");
        QVERIFY(Trigger(*desk.Open<TZVFrame>("miClassAdmin;mcNew;vsNew:-1:"), "btnAvbryt"));
        desk.GoTo(per);
        QTRY_COMPARE(desk.Cells(mini), "*2023-08-21  -  2024-08-16|5B|Norra skolan");
        QTRY_COMPARE(desk.Lines(frame->TreeList, 2), "Current|5B|Future|Previous|4A");
        desk.Select(frame->TreeList, 2, "5B");
        QTest::keyClick(frame->TreeList->SubTreeList, Qt::Key_Return);
        QTRY_VERIFY(desk.PreviewText(*desk.active->GetActiveFrame()).contains("Class/School: 5B Norra skolan Centrum"));
        QVERIFY(qobject_cast<TfrmClassAdminView *>(desk.active->GetActiveFrame()));
    }

    void thePageOfPupilsConfirmsOnlyAPupil()
    {
        SchoolDesk desk;
        const auto make = [] {
            auto page = std::make_unique<TfrmClassAdminPlugIn>(nullptr);
            page->show();
            page->Activate();
            return page;
        };
        auto page = make();
        int confirmed = 0;
        connect(page.get(), &TZVGetPatientFrame::OnChange, page.get(), [&] { confirmed += page->IsConfirmed(); });
        QVERIFY(Type(*page, "cmbSchoolYear", "2023/2024") && Type(*page, "cmbSchool", "Norra skolan") && Type(*page, "cmbClass", "Show all"));
        auto *list = page->findChild<TZVTreeList *>();
        list->FullExpand(list->GetRow(0));
        emit list->SubTreeList->RowDblClick(desk.Select(list, 0, "5A"));
        QVERIFY(!page->IsSelectionValid());
        TZVTreeListRow *const per = desk.Select(list, 0, "20130512-T011");
        QVERIFY(!confirmed && page->GetPatientIDs() == QList{PatientID(4711)});
        emit list->SubTreeList->RowDblClick(per);
        QVERIFY(confirmed == 1 && !page->IsConfirmed());
        QVERIFY(Type(*page, "cmbClass", "5A") && !page->IsSelectionValid());
        page.reset();
        page = make();
        QVERIFY(Trigger(*page, "rdoBoys"));
        QCOMPARE(desk.Lines(page->findChild<TZVTreeList *>(), 2), "Holm, Per|Provsson, Adam");
    }

    void printoutsKnowTodaysClassAndItsTeachers_data()
    {
        QTest::addColumn<int>("patient");
        QTest::addColumn<int>("card");
        QTest::addColumn<QString>("expected");
        QTest::newRow("pupil") << 4711 << 0 << "5B|Eva Lund";
        QTest::newRow("no pupil") << 514 << 0 << "|";
        QTest::newRow("card of another") << 4711 << 602 << "5A|";
    }
    void printoutsKnowTodaysClassAndItsTeachers()
    {
        QFETCH(int, patient);
        QFETCH(int, card);
        QFETCH(QString, expected);
        SampleClinic clinic;
        SampleSession session(clinic, "olof");
        clinic.Run("UPDATE SchoolAttendance SET StartDate = ? WHERE SAID = 1", {Today().AddDays(1)});
        clinic.Run("INSERT INTO SchoolAttendance (SAID, PatientID, ClassID, StartDate, EndDate) VALUES (9, 4711, 2, ?, ?)", {Today(), Today()});
        clinic.Run("UPDATE ReportDef SET Template = ? WHERE ReportItemID = (SELECT ReportItemID FROM ReportItem WHERE ReportName = 'ClassAdmin_List2')", {QByteArray(R"(
            object Report: TppReport
              object Row: TppBand
                object Line: TppMemo; Lines := '[' + PatientSchoolAttendance.Name + '|' + PatientSchoolAttendanceTeachers.Name + ']'; end
              end
            end)")});
        TZVParty party;
        session.Open(party, patient, 7);
        Recordset rows(QList<FieldDef>{{"Text"}});
        rows.AddRow({"x"});
        TZVReportManager manager(&party, "ClassAdmin_List2");
        manager.AddMainDataSet("ClassAdmin", rows);
        manager.SetPatientID(PatientID(card));
        TestPrinter printer;
        TestPrinter::Confirm();
        QVERIFY(manager.Execute());
        QCOMPARE(printer.words.trimmed(), '[' + expected + ']');
    }
};

TEST_CLASS(TestSchoolClasses)
#include "schoolclasses.moc"
