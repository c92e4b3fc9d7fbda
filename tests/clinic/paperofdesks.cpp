#include "controls/fields/monthcalendar.h"
#include "controls/layout.h"
#include "core/base/clinicclock.h"
#include "core/base/dates.h"
#include "frames/listframe.h"
#include "frames/selection.h"
#include "frames/web/webview.h"
#include "tests/clinic/visitor.h"
#include "tests/support/casebookpaper.h"
#include "tests/support/print/testprinter.h"

// Whatever can be printed is printed at a desk with American settings in a Swedish clinic: to who gets the paper "1/5" is another day.
class TestPaperOfDesks : public QObject {
    Q_OBJECT

    // A list shows all that it can, and its last record.
    static void Open(Visitor &user, const QPointer<QAction> &entry)
    {
        user.Choose(entry);
        TZVFrame *const frame = user.Frames().value(0);
        if (!frame)
            return;
        for (const QListWidget *const choices : frame->findChildren<QListWidget *>())
            for (int i = 0; i < choices->count(); ++i)
                if (choices->item(i)->flags() & Qt::ItemIsUserCheckable)
                    choices->item(i)->setCheckState(Qt::Checked);
        Trigger(*frame, "btnUpdate");
        for (TZVTreeList *const list : frame->findChildren<TZVTreeList *>()) {
            list->FullExpand();
            int last = list->GetRowCount() - 1;
            while (last > 0 && list->GetRow(last)->GetRowKind() == rkGroup)
                --last;
            list->SetSelectedRow(last);
        }
        QApplication::processEvents();
        Trigger(*frame, "btnView");
    }

    // Rows are pasted into casebooks and letters, which are read at other desks.
    static void Copy(Visitor &user, TZVFrame &frame)
    {
        static const QRegularExpression ofDesk("\\b\\d{1,2}/\\d{1,2}/\\d{4}\\b");
        for (TZVTreeList *const list : frame.findChildren<TZVTreeList *>())
            for (int row = 0; row < std::min(list->GetRowCount(), 30); ++row) {
                list->SetSelectedRow(row);
                list->SubTreeList->Copy();
                if (list->GetRow(row)->GetRowKind() != rkGroup && QGuiApplication::clipboard()->text().contains(ofDesk))
                    user.faults << user.doing + ", " + frame.windowTitle() + ", copied: " + QGuiApplication::clipboard()->text();
            }
    }

    static void Print(Visitor &user, TZVFrame &frame)
    {
        static const QRegularExpression ofDesk("(\\S+ ){0,2}\\d{1,2}/\\d{1,2}/\\d{2,4}\\b|\\b\\d{1,2}:\\d\\d\\W[AP]M\\b");
        auto *const web = frame.findChild<WebView *>();
        if (!frame.CanPrint() || (web && web->GetText().isEmpty()))         // a site that does not answer
            return;
        const QString page = user.doing + ", " + frame.windowTitle();
        TestPrinter printer;
        printer.askUser = true;
        user.takes = Visitor::FirstRow;
        guarded(nullptr, [&] { frame.Print(); });
        user.takes = Visitor::Nothing;
        const QString words = printer.words.isEmpty() ? CaseBookPaper::TextOf(Visitor::PrintedFile()) : printer.words;
        QFile::remove(Visitor::PrintedFile());
        if (const auto match = ofDesk.match(words); match.hasMatch())
            user.faults << page + ": " + match.captured();
    }

private slots:
    void initTestCase()
    {
        QCOMPARE(RegionalFormats().shortDate, "M/d/yyyy");      // of ZRK_TEST_LOCALE=en_US
        RegisterModules();
    }

    void hasTheDatesOfTheClinic_data()
    {
        QTest::addColumn<int>("patient");
        for (const int patient : {0, patientWithHistory})
            QTest::addRow("%d", patient) << patient;
    }
    void hasTheDatesOfTheClinic()
    {
        QFETCH(int, patient);
        Visitor user("anna", patient);
        SetClinicZone(QTimeZone("Europe/Stockholm"));
        user.CloseAll();
        for (TZVdaModule *const module : user.Modules())
            if (const ModuleMenu *const menus = module->GetMainMenu(user.container->GetKind()))
                for (const QPointer<QAction> &entry : Visitor::Entries(menus->mnuVisa))
                    if (entry)
                        user.Try(ModuleIDToName(module->GetModuleID()) + ' ' + entry->text(), [&] { Open(user, entry); },
                                 [&](TZVFrame &frame) { Copy(user, frame), Print(user, frame); });
        QVERIFY2(user.faults.isEmpty(), qPrintable('\n' + user.faults.join('\n')));
    }

    // The field has 6/1/2024, which a Dane reads as the sixth of January.
    void whatNarrowsAListKeepsItsDay()
    {
        SetClinicZone(QTimeZone("Europe/Copenhagen"));
        QWidget panel;
        auto *const from = ui::MakeField<TZVDropDownMonthCalendar>("from");
        panel.setLayout(ui::column(ui::line("From:", from)));
        from->SetDate(DateTime(QDate(2024, 6, 1)));
        const auto told = TellOnPaper(panel);
        QCOMPARE(ToldOnPaper(), "From: 01.06.2024");
    }

    // The paper does not say which records are private, so whoever hands it to a parent must hear that some are.
    void aListForThePatientAsksBeforeItPrintsPrivateRecords_data()
    {
        QTest::addColumn<int>("patient");
        QTest::addColumn<QString>("command");
        QTest::addColumn<QString>("printout");
        QTest::addColumn<bool>("isForPatient");
        QTest::newRow("warnings") << patientWithHistory << "miWarning;mcOverView;-1:" << "" << false;
        QTest::newRow("vaccinations") << patientWithHistory << "miVaccination;mcOverView;-1:" << "" << true;
        QTest::newRow("lab results") << patientWithHistory << "miLab;mcOverView;vsNone:-1:Results|True" << "" << true;
        for (const auto &[module, patient] : {std::pair("miPrescription", patientWithHistory), {"miPresc", 517}, {"miPrescriptionDk", 4712},
                                              {"miAidProvisions", 516}})
            for (const char *const printout : {"All prescriptions", "Current prescriptions"})
                QTest::addRow("%s, %s", module, printout) << patient << module + QString(";mcOverView;-1:") << printout << (printout[0] == 'C');
    }
    void aListForThePatientAsksBeforeItPrintsPrivateRecords()
    {
        QFETCH(int, patient);
        QFETCH(QString, command);
        QFETCH(QString, printout);
        QFETCH(bool, isForPatient);
        Visitor user("anna", patient);
        for (const auto &[isPrivate, answer] : {std::pair(false, mrNo), {true, mrNo}, {true, mrYes}}) {
            user.clinic.Run("UPDATE DataRow SET Private = ? WHERE PatientID = ?", {isPrivate, patient});
            user.CloseAll();
            user.container->ExecuteCommand(command);
            QApplication::processEvents();
            TZVFrame *const frame = user.container->GetActiveFrame();
            QVERIFY(frame);
            if (auto *const printouts = frame->findChild<QComboBox *>("cbxPrints"))
                printouts->setCurrentText(printout);
            TestPrinter printer;
            Answers answers{answer};
            user.takes = Visitor::FirstRow;         // OK in each dialog
            frame->Print();
            user.takes = Visitor::Nothing;
            QCOMPARE(answers.texts.size(), isPrivate && isForPatient);
            QCOMPARE(printer.jobs, !isPrivate || !isForPatient || answer == mrYes);
            QCOMPARE(printer.words.contains("Private"), isPrivate && !isForPatient);
        }
    }
};

TEST_CLASS(TestPaperOfDesks)
#include "paperofdesks.moc"
