#include "controls/richtext/richpreview.h"
#include "modules/sickleave/latvian/sickleavelv_edit.h"
#include "modules/sickleave/latvian/sickleavelv_overview.h"
#include "shell/printing/reportdialogs.h"
#include "tests/support/casebooks.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/treelines.h"
#include "tests/support/window/window.h"

namespace {
using Editor = TfrmSickLeaveLvEdit;
const char newSheet[] = "miSickLeaveLv;mcNew;vsNew:-1:", sheetList[] = "miSickLeaveLv;mcOverView;-1:";

// Even a direct print asks for the printout unless it was the last one.
class FormPrinter : public TestPrinter {
public:
    bool givesUp = false;

    FormPrinter()
    {
        QObject::connect(&timer_, &QTimer::timeout, [this] {
            if (auto *const dialog = dynamic_cast<TZVReportDialog *>(QApplication::activeModalWidget()))
                givesUp ? dialog->reject() : void(Trigger(*dialog, "btnPrint"));
        });
        timer_.start(5);
    }

private:
    QTimer timer_;
};

QString TextOf(QWidget &frame, const char *field) { return frame.findChild<QLineEdit *>(field)->text(); }

SickLeaveSheet Newest(CaseBooks &desk)
{
    return FromRow<SickLeaveSheet>(desk.clinic.Load(rcSickLeaveLv, DataRowID(desk.clinic.Value("SELECT MAX(DataRowID) FROM SickLeaveLv").toInt())));
}

void StartSeries(CaseBooks &desk) { desk.clinic.Run("INSERT INTO SickLeaveLvSequence (UnitID, SequenceYear, LastSequence) VALUES (3, 2024, 20)"); }

// Ticks both employers, and then answers the question for a number where one is given.
void TickEmployers(const QString &number = {})
{
    AnswerDialog([number](QWidget &dialog) {
        auto *const list = dialog.findChild<QListWidget *>("cxCheckEmployers");
        QCOMPARE(list->count(), 2);
        list->item(1)->setCheckState(Qt::Checked);
        Trigger(dialog, "btnOK");
        if (!number.isEmpty())
            AnswerDialog([number](QWidget &question) {
                static_cast<QInputDialog &>(question).setTextValue(number);
                static_cast<QInputDialog &>(question).accept();
            });
    });
}
}

class TestSickLeaveSheets : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModuleDataClass<TZVSickLeaveLvData>(); }

    void datesInWords()
    {
        QCOMPARE(FormatLatvianDate(DateTime(QDate(2009, 12, 31)), LatvianCase::Until), "2009 g. trisdesmit pirmajam decembrim");
        QCOMPARE(FormatLatvianDate(DateTime(QDate(2010, 1, 1)), LatvianCase::From), "2010 g. pirma janvara");
        QCOMPARE(FormatLatvianDate(DateTime(QDate(2010, 4, 30)), LatvianCase::From), "2010 g. trisdesmita aprila");
        QCOMPARE(FormatLatvianDate(DateTime(QDate(2010, 5, 23)), LatvianCase::Until), "2010 g. divdesmit trešajam maijam");
    }

    void ofSeveralRelativesNoneIsTheChildUnread()
    {
        CaseBooks desk;
        desk.Show(512);
        auto *const edit = desk.Open<Editor>(newSheet);
        QVERIFY(Trigger(*edit, "RadioLapaB"));
        AnswerDialog([](QWidget &dialog) {
            QVERIFY(dialog.findChild<TZVTreeList *>("lvRelative")->GetRowCount() > 1);
            QTest::keyClick(&dialog, Qt::Key_Return);
        });
        QVERIFY(Trigger(*edit, "ButtonGetChild"));
        QCOMPARE(TextOf(*edit, "cxTextChildName"), "");
    }

    void oneSheetForEachEmployerOrNone()
    {
        CaseBooks desk;
        desk.Show(517);
        FormPrinter printer;
        Editor &editor = *desk.Open<Editor>(newSheet);
        QTest::keyClicks(editor.findChild<TFrameDiagnosis *>("FrameDiagnosis1")->ComboDiagnosis, "Gripa");
        QVERIFY(Type(*editor.findChild<QWidget *>("FrameDiagnosis2"), "EditDiagnosisCode", "J11"));
        // What was typed for form B does not stand on form A.
        QVERIFY(Trigger(editor, "RadioLapaB") && Type(editor, "cxMemoForward", "VDEĀK") && Trigger(editor, "RadioLapaA")
                && Trigger(editor, "RadioFirstSickLeave"));
        // Only the first time that form B is chosen proposes a continuation.
        QVERIFY(Trigger(editor, "RadioLapaB") && editor.findChild<QRadioButton *>("RadioFirstSickLeave")->isChecked() && Trigger(editor, "RadioLapaA"));
        Answers answers;
        TickEmployers("abc");
        QVERIFY(Trigger(editor, "btnSave"));
        QCOMPARE(answers.texts, QStringList{"Only numbers allowed."});
        QCOMPARE(Newest(desk).id, DataRowID(1814));

        desk.clinic.Run("CREATE TRIGGER Fails BEFORE INSERT ON SickLeaveLv WHEN NEW.EmployerID = 22 BEGIN SELECT RAISE(ABORT, 'full'); END");
        TickEmployers("12");
        QVERIFY_THROWS_EXCEPTION(FacadeError, editor.Save());
        QCOMPARE(Newest(desk).id, DataRowID(1814));
        desk.clinic.Run("DROP TRIGGER Fails");
        QVERIFY(Type(editor, "cxMemoComment", "Zvanīt"));       // corrected between the two attempts
        TickEmployers("12");
        QVERIFY(Trigger(editor, "btnSave"));
        QCOMPARE(printer.jobs, 2);
        const SickLeaveSheet second = Newest(desk);
        const auto first = FromRow<SickLeaveSheet>(desk.clinic.Load(rcSickLeaveLv, DataRowID(second.id.value - 1)));
        QCOMPARE(QStringList({first.comment, second.comment}), QStringList({"Zvanīt", "Zvanīt"}));
        QVERIFY(first.sequence == 12 && second.sequence == 13 && second.employerID == 22 && second.origin == second.id);
        QVERIFY2(second.employerName != first.employerName && printer.words.contains(second.employerName) && !printer.words.contains("VDEĀK")
                 && !printer.words.contains("Zvanīt") && !printer.words.contains("Casebook"), qPrintable(printer.words));
        QCOMPARE(second.secondaryDiagnose, "Gripa");
    }

    // The form could show one of them only: so it closes, and tells what is still to be printed.
    void whatWasNotPrintedForSeveralEmployersIsNamed()
    {
        struct Case {
            const char *button;
            int papers;                 // until there is none any more
            bool givesUp;               // in the dialog that asks for the printout
        };
        for (const auto &[button, papers, givesUp] : {Case{"btnSave", 0, false}, {"btnSign", 1, false}, {"btnSign", 0, true}, {"btnSave", 2, false}}) {
            CaseBooks desk;
            desk.Show(517);
            StartSeries(desk);
            FormPrinter printer;
            printer.givesUp = givesUp;
            Editor &editor = *desk.Open<Editor>(newSheet);
            QVERIFY(Type(*editor.findChild<QWidget *>("FrameDiagnosis2"), "EditDiagnosisCode", "J11"));
            TickEmployers();
            Answers answers;
            {
                const auto print = Printers().print;
                const QScopedValueRollback<decltype(PrinterDoor::print)> some(Printers().print, [&](const TppPrinterSetup &setup, const std::vector<Page> &pages) {
                    if (printer.jobs == papers)
                        throw Error("Out of paper");
                    print(setup, pages);
                });
                QVERIFY(Trigger(editor, button));
            }
            QVERIFY(!desk.active->GetActiveFrame());
            const SickLeaveSheet second = Newest(desk);
            const auto first = FromRow<SickLeaveSheet>(desk.clinic.Load(rcSickLeaveLv, DataRowID(second.id.value - 1)));
            QCOMPARE(std::pair(first.sequence, second.sequence), std::pair(21, 22));
            QVERIFY(first.signedBy == second.signedBy && bool(first.signedBy) == (button == QByteArray("btnSign")));
            QVERIFY(printer.jobs == papers && answers.texts.size() == (papers < 2 ? 1 : 0));
            for (const SickLeaveSheet &sheet : {first, second}) {
                const bool isPrinted = sheet.id == first.id ? papers > 0 : papers > 1;
                QVERIFY(answers.texts.value(0).contains(sheet.employerName) != isPrinted);
            }
        }
    }

    void formAHasTenDays()
    {
        CaseBooks desk;
        desk.Show(517);
        Editor &editor = *desk.Open<Editor>(newSheet);
        QVERIFY(Type(editor, "DateFirstDay", "2024-03-01"));
        QCOMPARE(TextOf(editor, "DateStartDate"), "2024-03-01");
        const QCalendarWidget *const last = editor.findChild<TZVDropDownMonthCalendar *>("DateEndDate")->GetCalendar();
        QCOMPARE(std::pair(last->minimumDate(), last->maximumDate()), std::pair(QDate(2024, 3, 1), QDate(2024, 3, 10)));
        auto *const start = editor.findChild<QLineEdit *>("DateStartDate");
        for (const char *typed : {"+20", "2024-03-21"}) {
            Answers answers;
            QVERIFY(Type(editor, "DateStartDate", typed));
            QTest::keyClick(start, Qt::Key_Tab);
            QVERIFY(!start->hasFocus() && start->property("fault").toBool() && answers.texts.isEmpty());
            QVERIFY(!editor.Save());
            QCOMPARE(answers.texts, QStringList{"Entered date is outside allowed range."});
            QCOMPARE(start->selectedText(), typed);
        }
        QVERIFY(Type(editor, "DateStartDate", "2024-03-01") && !start->property("fault").toBool());
        QVERIFY(!Trigger(editor, "Radio11_Pregnancy"));
        // A click on "Save" must not store the former day, and form B has room for the typed one.
        Answers answers;
        QVERIFY(Type(editor, "DateEndDate", "2024-03-05") && Type(editor, "DateEndDate", "2024-03-21"));
        editor.findChild<QWidget *>("cxMemoComment")->setFocus(Qt::MouseFocusReason);
        QVERIFY(Trigger(editor, "btnSave"));
        QCOMPARE(answers.texts, QStringList{"Entered date is outside allowed range."});
        QVERIFY(Trigger(editor, "Radio4_Quarantine") && Trigger(editor, "RadioLapaB") && Type(editor, "DateStartDate", "2024-03-02"));
        QCOMPARE(TextOf(editor, "DateEndDate"), "2024-03-21");
        QVERIFY(!editor.findChild<QWidget *>("DateEndDate")->property("fault").toBool());
    }

    void onlyDaysThatTheFormProposesMove()
    {
        CaseBooks desk;
        StartSeries(desk);
        const auto period = [](QWidget &editor) { return TextOf(editor, "DateStartDate") + " - " + TextOf(editor, "DateEndDate"); };
        desk.Show(515);
        Editor &fresh = *desk.Open<Editor>(newSheet);
        fresh.findChild<QLineEdit *>("DateFirstDay")->setFocus();
        fresh.findChild<QLineEdit *>("DateFirstDay")->setText("-20");       // still as it was typed when "Save" is clicked
        Answers answers{mrYes, mrYes};
        QVERIFY(Trigger(fresh, "cbPrint") && fresh.Save());
        QCOMPARE(Newest(desk).PeriodText(), "2024-05-26 - 2024-06-04");
        QVERIFY2(!answers.texts.join('|').contains("Warning"), qPrintable(answers.texts.join('|')));

        desk.Show(517);
        Editor &sheet = *desk.Open<Editor>(OpenFrameText(miSickLeaveLv, mcEdit, vsEdit, DataRowID(1814)));
        const QString before = period(sheet), outside = "Entered date is outside allowed range.";
        for (const auto &[field, typed] : {std::pair("DateEndDate", "2024-06-20"), {"DateEndDate", "+9"}, {"DateStartDate", "240601"}, {"DateFirstDay", "2024-05-20"}}) {
            Answers refusal;
            auto *const day = sheet.findChild<QLineEdit *>(field);
            const QString former = day->text();
            day->setText(typed);
            QVERIFY(!sheet.Save());
            QCOMPARE(refusal.texts, QStringList{outside});
            day->setText(former);
            QCOMPARE(period(sheet), before);
        }
        Answers anyway{mrYes};
        sheet.findChild<QLineEdit *>("DateEndDate")->setText("-1");
        QVERIFY(sheet.Save());
        QCOMPARE(FromRow<SickLeaveSheet>(desk.clinic.Load(rcSickLeaveLv, DataRowID(1814))).PeriodText(), "2024-06-03 - 2024-06-11");
    }

    void aDayThatTheUserGivesStays()
    {
        const auto choose = [](TZVDropDownMonthCalendar &field, Qt::Key to) {
            field.DropDown();
            QTest::keyClick(field.GetCalendar()->findChild<QAbstractItemView *>(), to);
            QTest::keyClick(field.GetCalendar()->findChild<QAbstractItemView *>(), Qt::Key_Return);
        };
        CaseBooks desk;
        for (const bool isTyped : {true, false}) {
            desk.Show(isTyped ? 515 : 517);
            Editor &editor = *desk.Open<Editor>(newSheet);
            QVERIFY(Type(editor, "DateFirstDay", "2024-06-13"));
            auto &last = *editor.findChild<TZVDropDownMonthCalendar *>("DateEndDate");
            QCOMPARE(last.text(), "2024-06-15");                // as proposed, and the user says the same
            if (isTyped)
                QVERIFY(Type(editor, "DateEndDate", "2024-06-15"));
            else
                choose(last, Qt::Key_Shift);
            for (const char *const first : {"2024-06-14", "2024-06-01"}) {
                QVERIFY(Type(editor, "DateFirstDay", first));
                QCOMPARE(last.text(), "2024-06-15");
                QCOMPARE(last.property("fault").toBool(), first == QByteArray("2024-06-01"));
            }
            Answers answers;
            QVERIFY(!editor.Save());
            QCOMPARE(answers.texts, QStringList{"Entered date is outside allowed range."});

            QVERIFY(Trigger(editor, "RadioLapaB") && Trigger(editor, "Radio11_Pregnancy") && last.text() == "2024-06-15");
            QVERIFY(Type(editor, "DateFirstDay", "2024-06-03"));
            auto &start = *editor.findChild<TZVDropDownMonthCalendar *>("DateStartDate");
            QCOMPARE(start.text(), "2024-06-03");               // the form's own still follows
            if (isTyped)
                QVERIFY(Type(editor, "DateStartDate", "2024-06-04"));
            else
                choose(start, Qt::Key_Right);
            QVERIFY(Type(editor, "DateFirstDay", "2024-06-05"));
            QCOMPARE(start.text(), "2024-06-04");
            QVERIFY(start.property("fault").toBool());
        }
    }

    void aProposedEndFollowsTheReasonAndTheStart()
    {
        CaseBooks desk;
        StartSeries(desk);
        desk.Show(515);
        Editor &editor = *desk.Open<Editor>(newSheet);
        const QString today = TextOf(editor, "DateEndDate");
        QVERIFY(Trigger(editor, "RadioLapaB") && Trigger(editor, "RadioFirstSickLeave"));
        struct Step {
            const char *choice, *firstDay;
            QString end;
        };
        for (const auto &[choice, firstDay, end] : {Step{"Radio11_Pregnancy", "2024-07-01", "2024-09-09"}, {"Radio9_Oupatient", "2024-07-01", "2024-07-01"},
                                                    {"Radio11_Pregnancy", "2024-07-02", "2024-09-10"}, {"RadioLapaA", "2024-06-15", {}},
                                                    {"Radio8_Other", "2024-06-15", today}, {"RadioLapaB", "2024-06-15", today},
                                                    {"Radio11_Pregnancy", "2024-06-15", "2024-08-24"}}) {
            QVERIFY(Trigger(editor, choice) && Type(editor, "DateFirstDay", firstDay));
            if (!end.isEmpty())
                QCOMPARE(TextOf(editor, "DateEndDate"), end);
        }
        Answers answers{mrYes, mrYes};
        QVERIFY(Trigger(editor, "cbPrint") && editor.Save());
        QCOMPARE(Newest(desk).PeriodText(), "2024-06-15 - 2024-08-24");

        // What goes on after the 70 days has no further 70.
        Editor &extension = *desk.Open<Editor>(OpenFrameText(miSickLeaveLv, mcNew, vsNew, Newest(desk).id, "Extend"));
        for (const char *const choice : {"Radio11_Pregnancy", "Radio10_Inpatient", "Radio11_Pregnancy"}) {
            QVERIFY(Trigger(extension, choice));
            QCOMPARE(TextOf(extension, "DateStartDate") + TextOf(extension, "DateEndDate"), "2024-08-252024-08-25");
        }
    }

    void aPassingLimitTakesNoDays()
    {
        CaseBooks desk;
        desk.Show(517);
        const auto period = [](QWidget &editor) { return TextOf(editor, "DateStartDate") + " - " + TextOf(editor, "DateEndDate"); };
        Editor &fresh = *desk.Open<Editor>(newSheet);
        QVERIFY(Type(fresh, "DateFirstDay", "2024-03-11") && Type(fresh, "DateEndDate", "2024-03-19"));
        QVERIFY(Type(fresh, "DateFirstDay", "2024-03-01") && Type(fresh, "DateFirstDay", "2024-03-11"));
        QCOMPARE(period(fresh), "2024-03-11 - 2024-03-19");

        Editor &sheet = *desk.Open<Editor>(OpenFrameText(miSickLeaveLv, mcEdit, vsEdit, DataRowID(1813)));
        QVERIFY(Trigger(sheet, "RadioLapaA") && Trigger(sheet, "RadioLapaB"));
        QCOMPARE(period(sheet), "2024-05-01 - 2024-05-14");
        QVERIFY(Trigger(sheet, "RadioLapaA"));
        Answers answers{mrOk, mrYes};
        QVERIFY(!sheet.Save());
        QCOMPARE(answers.texts, QStringList{"Entered date is outside allowed range."});
        QVERIFY(Trigger(sheet, "RadioLapaB"));
        QCOMPARE(period(sheet), "2024-05-01 - 2024-05-14");
        QVERIFY(Type(sheet, "DateEndDate", "2024-04-30") && Trigger(sheet, "Radio12_Delivery"));
        QVERIFY(sheet.findChild<QWidget *>("DateEndDate")->property("fault").toBool());         // it may be left out, but not stand there
        QVERIFY(Type(sheet, "DateEndDate", "2024-05-13") && sheet.Save());
        QCOMPARE(FromRow<SickLeaveSheet>(desk.clinic.Load(rcSickLeaveLv, DataRowID(1813))).PeriodText(), period(sheet));
    }

    void aTextBelongsToItsCode()
    {
        CaseBooks desk;
        desk.Show(517);
        Editor &editor = *desk.Open<Editor>(OpenFrameText(miSickLeaveLv, mcEdit, vsEdit, DataRowID(1813)));
        TFrameDiagnosis &final = *editor.findChild<TFrameDiagnosis *>("FrameDiagnosis2");
        QVERIFY(Type(final, "EditDiagnosisCode", "M75.1"));
        QCOMPARE(final.ComboDiagnosis->currentText(), "Rotatorkuffsyndrom");
        QVERIFY(Type(final, "EditDiagnosisCode", "J20.9"));
        QCOMPARE(final.ComboDiagnosis->currentText(), "");
        QVERIFY(Type(final, "ComboDiagnosis", "Akut bronkit") && Type(final, "EditDiagnosisCode", "J20.9"));
        QCOMPARE(final.ComboDiagnosis->currentText(), "Akut bronkit");
        QVERIFY(Type(final, "ComboDiagnosis", "") && Type(final, "EditDiagnosisCode", ""));
        QVERIFY(Type(*editor.findChild<TFrameDiagnosis *>("FrameDiagnosis1"), "EditDiagnosisCode", "M75"));
        QCOMPARE(final.EditDiagnosisCode->text() + final.ComboDiagnosis->currentText(), "");

        desk.Show(516);
        Editor &fresh = *desk.Open<Editor>(newSheet);       // whose final diagnosis follows
        TFrameDiagnosis &first = *fresh.findChild<TFrameDiagnosis *>("FrameDiagnosis1"), &copy = *fresh.findChild<TFrameDiagnosis *>("FrameDiagnosis2");
        const int chosen = first.ComboDiagnosis->findText("Knäledsartros");
        QVERIFY(chosen > 0);
        first.ComboDiagnosis->setCurrentIndex(chosen);
        emit first.ComboDiagnosis->activated(chosen);
        QCOMPARE(copy.EditDiagnosisCode->text(), first.EditDiagnosisCode->text());
        QVERIFY(Type(first, "EditDiagnosisCode", "J20.9"));
        const auto copied = [&] { return copy.EditDiagnosisCode->text() + ' ' + copy.ComboDiagnosis->currentText(); };
        QCOMPARE(copied(), "J20.9 ");
        QVERIFY(Type(first, "ComboDiagnosis", "Akut bronkit") && Type(first, "EditDiagnosisCode", "M75.1"));
        QCOMPARE(copied(), "M75.1 Akut bronkit");
        QVERIFY(Type(copy, "EditDiagnosisCode", "M75.10"));
        QCOMPARE(copied(), "M75.10 Akut bronkit");
        QVERIFY(Type(copy, "EditDiagnosisCode", "M17.9"));
        QCOMPARE(copied(), "M17.9 ");
    }

    void aDeliveryNeedsNoEnd()
    {
        CaseBooks desk;
        StartSeries(desk);
        desk.Show(515);
        FormPrinter printer;
        Editor &editor = *desk.Open<Editor>(newSheet);
        QVERIFY(Type(editor, "DateFirstDay", "2024-03-01"));
        for (const char *const choice : {"RadioLapaB", "RadioFirstSickLeave", "Radio11_Pregnancy"})
            QVERIFY(Trigger(editor, choice));
        QVERIFY(Type(editor, "cxMemoForward", "VDEĀK"));
        QCOMPARE(TextOf(editor, "DateEndDate"), "2024-05-10");
        Answers answers{mrYes, mrYes, mrYes, mrYes, mrYes};
        QVERIFY(Type(editor, "DateEndDate", "2024-05-10") && Trigger(editor, "Radio12_Delivery") && Trigger(editor, "btnSave"));
        const DataRowID id = Newest(desk).id;
        QVERIFY2(printer.words.contains("2024 g. desmitajam maijam") && printer.words.contains("2024 g. vienpadsmita maija")
                 && printer.words.contains("Referral VDEĀK"), qPrintable(printer.words));

        Editor &again = *desk.Open<Editor>(OpenFrameText(miSickLeaveLv, mcEdit, vsEdit, id));
        QVERIFY(!again.HasUnsavedChanges());
        QVERIFY(Type(again, "DateEndDate", "") && Trigger(again, "cbPrint") && Trigger(again, "btnSave"));
        QVERIFY(Newest(desk).end.IsEmpty() && printer.jobs == 2 && !printer.words.contains(" g. "));

        Editor &extension = *desk.Open<Editor>(OpenFrameText(miSickLeaveLv, mcNew, vsNew, id, "Extend"));
        QCOMPARE(TextOf(extension, "DateStartDate"), "2024-06-15");
        QVERIFY(Type(extension, "DateEndDate", "2024-06-30") && Trigger(extension, "btnSave"));
        QVERIFY(Newest(desk).origin == id && Newest(desk).extension);
        QCOMPARE(Newest(desk).extensionType + Newest(desk).extensionSeqID, "B21");
    }

    void tenDaysGoOnAsFormB()
    {
        CaseBooks desk;
        StartSeries(desk);
        desk.Show(517);
        auto *const list = desk.Open<TfrmSickLeaveLvOverView>(sheetList);
        QCOMPARE(Texts(list->TreeList, 1), QStringList({"4", "3", "2", "1"}));
        for (int row = 3; row > 0; --row) {
            list->TreeList->SetSelectedRow(row);
            list->Refresh();
            QVERIFY(!list->findChild<QAction *>("btnExtend")->isEnabled());
        }
        list->TreeList->SetSelectedRow(0);
        list->Refresh();
        FormPrinter printer;
        Answers answers;
        QVERIFY(Trigger(*list, "btnExtend"));
        QApplication::processEvents();
        Editor &editor = *qobject_cast<Editor *>(desk.active->GetActiveFrame());
        QCOMPARE(TextOf(editor, "DateStartDate"), "2024-06-13");
        AnswerDialog([](QWidget &dialog) { Trigger(dialog, "btnOK"); });
        QVERIFY(!Trigger(editor, "RadioLapaA") && Trigger(editor, "Radio10_Inpatient") && Trigger(editor, "ButtonGetChild") && Trigger(editor, "btnSave"));
        QCOMPARE(answers.texts, QStringList{"Only possible to make continuation as Lapa B"});
        const SickLeaveSheet sheet = Newest(desk);
        QCOMPARE(QStringList({sheet.formType, sheet.childName, sheet.childCodeNumber}), QStringList({"B", "Ozola, Līga", "010318-90011"}));
        QCOMPARE(sheet.extensionType + sheet.extensionSeqID, "A4");
        QVERIFY2(printer.words.contains(QRegularExpression("2024-06-03 - 2024-06-12.*2024-06-13 - 2024-06-13")), qPrintable(printer.words));
        TestPrinter::Confirm();
        desk.Open<TfrmSickLeaveLvView>(OpenFrameText(miSickLeaveLv, mcView, vsView, sheet.origin))->Print();
        QVERIFY2(printer.words.contains("2024-06-03 - 2024-06-12") && !printer.words.contains("2024-06-13 - "), qPrintable(printer.words));

        auto *const view = desk.Open<TfrmSickLeaveLvView>(OpenFrameText(miSickLeaveLv, mcView, vsView, sheet.id));
        QVERIFY(view->findChild<TRichView *>()->toPlainText().contains(QRegularExpression("Previous\\s+2024-06-03 - 2024-06-12")));
        Editor &third = *desk.Open<Editor>(OpenFrameText(miSickLeaveLv, mcNew, vsNew, sheet.id, "Extend"));
        QCOMPARE(third.findChild<QComboBox *>("cxComboContinueLapa")->currentText() + TextOf(third, "cxMaskRegNumber"), "B21");
        for (const bool ticked : {false, true}) {
            list->TreeList->GetRow(0)->SetChecked(ticked);
            TestPrinter::Confirm();
            list->Print();
            QCOMPARE(printer.words.contains("M75.1"), !ticked);
        }
    }

    void theSenderIsTheUnitThatIssuedIt()
    {
        CaseBooks desk;
        desk.Show(517);
        desk.clinic.Run("UPDATE DataRow SET UnitID = 4 WHERE DataRowID = 1811");
        FormPrinter printer;
        TestPrinter::Confirm();
        desk.Open<TfrmSickLeaveLvView>("miSickLeaveLv;mcView;vsView:1811:")->Print();
        QVERIFY2(printer.words.contains("Södra torget 4") && !printer.words.contains("Norra"), qPrintable(printer.words));
    }

    void theSheetsForTwoIllChildrenAreToldApart()
    {
        CaseBooks desk;
        desk.clinic.Run("UPDATE SickLeaveLv SET CauseOfDisability = 9, ChildName = CASE WHEN Sequence > 2 THEN 'Ozola, Anna' ELSE 'Ozola, Ance' END");
        desk.Show(517);
        const QStringList causes = Texts(desk.Open<TfrmSickLeaveLvOverView>(sheetList)->TreeList, 9);
        QCOMPARE(causes.first() + '|' + causes.last(), "Anna Outpatient childcare|Ance Outpatient childcare");
    }

    void myWorkFollowsWhatIsClosed()
    {
        CaseBooks desk;
        SetNow(DateTime(QDate(2024, 6, 13), QTime(9, 0)));
        TZVFramesetContainer &myWork = desk.Show(0, 0);
        auto *const mine = desk.Open<TfrmSickLeaveLvOverViewUser>(sheetList);
        QVERIFY(mine);
        mine->findChild<TZVDropDownMonthCalendar *>("DateFrom")->SetDate(DateTime(QDate(2024, 5, 1)));
        QCOMPARE(Texts(mine->TreeList, 8), QStringList({"Open", "-1", "-30", "Closed"}));
        for (const auto &[day, order] : {std::pair("2024-01-02T00:00:00.000", "-30 -1"), {"2024-06-03T00:00:00.000", "-1 -30"}}) {
            desk.clinic.Run("UPDATE DataRowVersion SET DataDate = ? WHERE DataRowID = 1814", {QString(day)});
            mine->Refresh();
            QCOMPARE(Texts(mine->TreeList, 8).mid(1, 2).join(' '), order);          // whatever was entered last
        }

        desk.Show(517);
        auto *const list = desk.Open<TfrmSickLeaveLvOverView>(sheetList);
        list->TreeList->SetSelectedRow(1);
        list->Refresh();
        AnswerDialog([](QWidget &dialog) { Trigger(dialog, "RadioDisabilityContinues"), Trigger(dialog, "ButtonOK"); });
        QVERIFY(Trigger(*list, "btnCloseSickleave"));
        QVERIFY(!Trigger(*list, "btnCloseSickleave"));
        QCOMPARE(desk.clinic.Load(rcSickLeaveLv, DataRowID(1813)).Int("WorkStatus"), swDisabilityContinues);
        desk.GoTo(myWork);
        QTRY_COMPARE(Texts(mine->TreeList, 1), QStringList({"Open", "4", "Closed", "3"}));
        FormPrinter printer;
        TestPrinter::Confirm();
        mine->Print();
        QVERIFY2(printer.words.contains("Ozols"), qPrintable(printer.words));
    }
};

TEST_CLASS(TestSickLeaveSheets)
#include "sickleavesheets.moc"
