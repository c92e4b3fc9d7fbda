#include "controls/recordheader.h"
#include "controls/richtext/richpreview.h"
#include "core/facade/errors.h"
#include "modules/lab/result/lab_view.h"
#include "modules/lab/result/result_overview.h"
#include "modules/lab/result/result_view.h"
#include "modules/lab/tracking/lab_watch.h"
#include "tests/support/casebooks.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"
#include "tests/support/run/questions.h"

namespace {
constexpr DataRowID glucoseOrder(1001), glucoseResult(1002), creatinineOrder(1003), creatinineResult(1004), westOrder(1005), westResult(1006);

struct Desk : CaseBooks {
    using CaseBooks::CaseBooks;
    TfrmLabResultOverView &Results() { return *Open<TfrmLabResultOverView>("miLab;mcOverView;vsNone:-1:Results|True"); }
    TfrmLabView &View(DataRowID id) { return *Open<TfrmLabView>(OpenFrameText(miLab, mcView, vsView, id)); }
    LabWatchList &Tracking(TModuleClass kind)
    {
        Show(0, 0);
        return *Open<LabWatchList>(OpenFrameText(miLab, kind));
    }
    void Set(const char *table, const char *column, DataRowID id, const SqlValue &value)
    {
        clinic.Run(QString("UPDATE %1 SET %2 = ? WHERE DataRowID = ?").arg(table, column), {value, id});
    }
};

QStringList Texts(const TZVTreeList &list, std::initializer_list<int> columns)
{
    QStringList texts;
    for (const TZVTreeListRow *row = list.GetRow(0); row; row = row->GetNext()) {
        QStringList cells;
        for (const int column : columns)
            cells << row->GetText(row->GetRowKind() == rkGroup ? 0 : column).trimmed();
        cells.removeDuplicates();
        texts << JoinFilled(cells, " ");
    }
    return texts;
}

DataRowID OrderOf(DataRowID result) { return Ask(&ILab::GetResultOrder, result).Get<DataRowID>("OrderDataRowID"); }

void ChooseOrder(int row)
{
    AnswerDialog([row](QWidget &dialog) {
        dialog.findChild<TZVTreeList *>()->SetSelectedRow(row);
        Trigger(dialog, "btnOk");
    });
}

QString Shown(TfrmLabView &view)
{
    for (TRichView *const text : view.findChildren<TRichView *>())
        if (text->isVisible())
            return text->toPlainText().simplified();
    return {};
}
}

class TestLabResultLists : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModuleDataClass<TZVLabData>(); }

    void samplesOpenToTheirAnalysesWhichAreNeverSignedOrDeleted()
    {
        Desk desk;
        auto &overview = desk.Results();
        TZVTreeList &list = *overview.TreeList;
        QCOMPARE(Texts(list, {2, 3}), QStringList({"West Lab Order results completed", "North Lab Partial results", "North Lab Order results completed"}));
        const auto marked = [&list] {
            QString marks;
            for (TZVTreeListRow *row = list.GetRow(0); row; row = row->GetNext())
                marks += row->GetFont().color.isValid() ? '*' : '-';
            return marks;
        };
        QCOMPARE(marked(), "*-*");
        overview.findChild<QRadioButton *>("rdoSample")->setChecked(true);
        QCOMPARE(marked(), "*-*---*-*---");
        QCOMPARE(Texts(list, {2, 4}).mid(6),
                 QStringList({"Plasma", "Result from North Lab", "*P-Glucose 7,9 mmol/l", "Blod", "Result from North Lab",
                              "B-Hb 142 g/l"}));
        QVERIFY(!list.GetRow(0)->GetCanCheck() && !list.GetRow(1)->GetCanCheck());

        Answers answers;
        QString command;
        overview.owner.executeCommand = [&](QObject *, const QString &text) { command = text; };
        for (const int row : {2, 8, 11})
            list.GetRow(row)->SetChecked(true);
        QVERIFY(Trigger(overview, "btnSign") && Trigger(overview, "btnDelete") && !Trigger(overview, "btnTimeSerie"));
        QVERIFY(answers.texts.isEmpty() && desk.clinic.Load(rcLabResult, westResult).IsNull("SignedBy"));
        overview.findChild<QAction *>("btnTimeSerie")->setVisible(true);
        QVERIFY(Trigger(overview, "btnTimeSerie"));
        QCOMPARE(TZVOpenModuleCommand(command).param.params.GetValue("FromLab"), "<a>B-Hb</a>\r\n<a>P-Glucose</a>\r\n");
        overview.Refresh();
        QCOMPARE(list.GetCheckedCount(), 0);
    }

    void aSampleSaysWhatTheLaboratoryHasTakenBack()
    {
        Desk desk;
        desk.Set("LabResult", "Status", glucoseResult, "D");
        desk.Set("LabResultAnalysis", "Status", creatinineResult, "P");
        auto &overview = desk.Results();
        overview.findChild<QRadioButton *>("rdoSample")->setChecked(true);
        const QString all = Texts(*overview.TreeList, {2, 4, 10}).join('|');
        QVERIFY2(all.contains("Result from North Lab Delete previously transmitted observation|*P-Glucose"), qPrintable(all));
        QVERIFY2(all.contains("µmol/l Preliminary results") && !all.contains("completed"), qPrintable(all));
    }

    void tickedResultsArePrintedAndDeleted()
    {
        Desk desk;
        auto &overview = desk.Results();
        TestPrinter printer;
        TestPrinter::Confirm();
        overview.Print();
        QVERIFY(printer.words.contains("*P-Glucose 7,9 mmol/l 4,0-6,0"));
        QCOMPARE(printer.words.count("B-Hb"), 2);
        for (const int row : {1, 2})
            overview.TreeList->GetRow(row)->SetChecked(true);
        TestPrinter::Confirm();
        overview.Print();
        QCOMPARE(printer.jobs, 3);
        QVERIFY(printer.words.contains("Kontrollera om med fasteprov") && printer.words.contains("142 g/l") && !printer.words.contains("Less.."));

        overview.TreeList->GetRow(0)->SetChecked(true);
        auto &view = desk.View(westResult);
        Answers answers{mrOk};
        QVERIFY(Trigger(overview, "btnDelete"));
        QCOMPARE(Questions(answers), QStringList{"Do you want to delete 3 registrations?"});
        QCOMPARE(overview.TreeList->GetRowCount(), 0);
        QTRY_VERIFY(!view.findChild<QAction *>("btnEditResult")->isEnabled());     // it no longer passes for a result that holds
    }

    void paperSaysWhatAColleagueHasChangedMeanwhile()
    {
        Desk desk;
        TestPrinter printer;
        for (const auto id : {westResult, westOrder}) {
            TfrmLabView &view = desk.View(id);
            desk.clinic.Run("UPDATE DataRow SET LastVersion = 2 WHERE DataRowID = ?", {id});
            TestPrinter::Confirm();
            view.Print();
            desk.clinic.Run("UPDATE DataRow SET LastVersion = 1 WHERE DataRowID = ?", {id});
            QVERIFY2(printer.words.contains("Version 1 of 2"), qPrintable(printer.words));
        }
    }

    // A laboratory's message is stored whole, whatever the fields of the editors hold.
    void paperCutsNoValue()
    {
        Desk desk;
        const QString words = QString("ingen växt ").repeated(8) + "slut";
        desk.clinic.Run("UPDATE LabResultAnalysis SET Analysis = ?, Result = ?, Unit = ?, Range = ?, AnalysisComment = ?, ResultText = ?, ResultExtID = 1 "
                        "WHERE DataRowID = ?", {words, words, words, words, words, words, westResult});
        auto &overview = desk.Results();
        TestPrinter printer;
        for (const bool asCard : {false, true}) {
            overview.TreeList->GetRow(0)->SetChecked(asCard);
            TestPrinter::Confirm();
            overview.Print();
            QCOMPARE(printer.words.count("slut"), 6);
        }
    }

    // On its further pages the values would pass for those of another day.
    void aResultThatGoesOnSaysWhoseItIs()
    {
        Desk desk;
        for (int i = 0; i < 180; ++i)
            desk.clinic.Run("INSERT INTO LabResultAnalysis (DataRowID, Version, AnalysisNo, GroupID, Analysis, Result) "
                            "SELECT DataRowID, Version, ?, GroupID, ?, '5.5' FROM LabResultAnalysis WHERE DataRowID = ? LIMIT 1",
                            {70000 + i, QString("Prov %1").arg(i), westResult});
        auto &overview = desk.Results();
        TestPrinter printer;
        TestPrinter::Confirm();
        overview.Print();
        QVERIFY2(printer.words.count("West Lab") > 3, qPrintable(printer.text));
    }

    void linkingAndUnlinking()
    {
        Desk desk;
        auto &overview = desk.Results();
        Answers answers{mrYes, mrNo, mrYes};
        QVERIFY(!Trigger(overview, "btnUnLink"));
        ChooseOrder(0);
        QVERIFY(Trigger(overview, "btnLinc"));
        QCOMPARE(OrderOf(westResult), westOrder);
        QVERIFY(Trigger(overview, "btnUnLink") && !OrderOf(westResult));

        auto &view = desk.View(creatinineResult);
        QVERIFY(Trigger(view, "btnLinc"));
        QCOMPARE(answers.texts.last(), "The result is already linked.\r\nDo You wish to continue?");
        ChooseOrder(2);
        QVERIFY(Trigger(view, "btnLinc"));
        QCOMPARE(OrderOf(creatinineResult), glucoseOrder);
        QCOMPARE(view.findChild<TZVTreeList *>("cxTLViews")->GetRowCount(), 3);
        QVERIFY(Shown(view).contains("P-Kreatinin 88"));
    }

    void theViewIsAboutItsFocusedEntry()
    {
        Desk desk;
        desk.Set("LabResultAnalysis", "ResultImage", glucoseResult, QByteArray("no image"));
        desk.clinic.Run("UPDATE LabResultAnalysis SET Status = CASE WHEN Analysis = 'B-Hb' THEN 'P' ELSE 'F' END");
        auto &view = desk.View(glucoseOrder);
        auto &entries = *view.findChild<TZVTreeList *>("cxTLViews");
        QCOMPARE(Texts(entries, {0}), QStringList({"Order", "Result - " + ShownText(QDate(2024, 5, 22))}));
        QVERIFY(Shown(view).startsWith("To: North Lab Norra vägen 20 111 11 Norrstad"));
        QVERIFY(Trigger(view, "btnRemove") && !Trigger(view, "btnRemove") && !Trigger(view, "btnLinc"));

        entries.SetSelectedRow(1);
        QVERIFY(Shown(view).contains("(4,0-6,0) Less.. Förhöjt värde") && Shown(view).contains("The image cannot be shown. Sample:"));
        auto *const preview = view.findChild<TViewResult *>()->PreView;
        preview->OnJump(preview->RichView1, 1, {});
        QVERIFY(Shown(view).contains("(4,0-6,0) More... See attached text. Less.."));
        QVERIFY(Shown(view).count("Preliminary results") == 1 && Shown(view).contains(") Preliminary results"));

        auto &other = desk.View(creatinineOrder);
        other.findChild<TZVTreeList *>("cxTLViews")->SetSelectedRow(1);
        QVERIFY(Trigger(other, "btnSign"));
        QVERIFY(!desk.clinic.Load(rcLabResult, creatinineResult).IsNull("SignedBy") && desk.clinic.Load(rcLabOrder, creatinineOrder).IsNull("SignedBy"));

        TZVParty &maria = *desk.Show(515).GetParty();
        QVERIFY_THROWS_EXCEPTION(Error, TViewResult(&maria, glucoseResult));
    }

    void arrowKeysMoveALongResult()
    {
        Desk desk;
        auto &view = desk.View(glucoseOrder);
        view.findChild<TZVTreeList *>("cxTLViews")->SetSelectedRow(1);
        auto *const result = view.findChild<TViewResult *>();
        QScrollArea *box = nullptr;
        for (QWidget *above = result; above && !box; above = above->parentWidget())
            box = qobject_cast<QScrollArea *>(above);
        QVERIFY(box);
        box->setFixedHeight(60);
        QTRY_VERIFY(box->verticalScrollBar()->maximum() > 0);
        const int before = box->verticalScrollBar()->value();
        QTest::keyClick(result->PreView->RichView1, Qt::Key_Down);
        QVERIFY(box->verticalScrollBar()->value() > before);
        QTest::keyClick(result->PreView->RichView1, Qt::Key_Up);
        QCOMPARE(box->verticalScrollBar()->value(), before);
    }

    void ordersAreTrackedByHowLongTheyHaveWaited()
    {
        Desk desk;
        auto &watch = desk.Tracking(mcCustom1);
        TZVTreeList &list = *watch.TreeList;
        QCOMPARE(Texts(list, {1, 3}), QStringList({"Not answered", "5 West Lab", "Partly answered", "10 North Lab", "Future orders"}));
        QVERIFY(list.GetCell(1, 1)->GetFont().color.isValid());
        desk.Set("LabOrder", "RequestedSampleTime", creatinineOrder, Today().AddDays(1));
        desk.Set("LabOrder", "RequestedSampleTime", westOrder, DateTime(0.5));
        watch.findChild<QSpinBox *>()->setValue(5);
        watch.Refresh();
        QCOMPARE(Texts(list, {1, 3}), QStringList({"Not answered", "5 West Lab", "Partly answered", "Future orders", "+1 North Lab"}));
        QVERIFY(!list.GetCell(1, 1)->GetFont().color.isValid());

        watch.findChild<QComboBox *>("cmbLab")->setCurrentText("West Lab");
        watch.Refresh();
        QCOMPARE(list.GetRowCount(), 4);
        list.GetRow(1)->SetChecked(true);
        Answers answers{mrOk};
        QVERIFY(Trigger(watch, "btnRemove"));
        QVERIFY2(answers.texts[0].contains("West Lab"), qPrintable(answers.texts[0]));      // the ticked one, whichever is selected
        QCOMPARE(Texts(list, {3}), QStringList({"Not answered", "Partly answered", "Future orders", "North Lab"}));
    }

    void resultsAreSignedFromTheirListAndOpenInTheirCaseBook()
    {
        Desk desk;
        desk.clinic.Run("UPDATE DataRow SET Deleted = 1 WHERE PatientID = 603");       // the weekly samples of a time series
        auto &watch = desk.Tracking(mcCustom2);
        TZVTreeList &list = *watch.TreeList;
        QCOMPARE(Texts(list, {2}), QStringList({"Not signed", "West Lab - Order results completed", "North Lab - Partial results", "Signed"}));
        QVERIFY(list.GetRow(1)->GetFont().color.isValid() && !list.GetRow(2)->GetFont().color.isValid());
        QString command;
        watch.owner.executeCommand = [&](QObject *, const QString &text) { command = text; };
        QVERIFY(Trigger(watch, "btnEdit"));
        QCOMPARE(command, "Journal:7:516#NoMacro#miLab;mcEdit;vsEdit:1006:Results|True:FromWatch|True");
        list.GetRow(1)->SetChecked(true);
        QVERIFY(Trigger(watch, "btnSign"));
        QTRY_COMPARE(Texts(list, {2}).indexOf("Signed"), 2);
        QCOMPARE(list.GetCheckedCount(), 0);
        watch.findChild<QCheckBox *>("cbOnlyPathological")->setChecked(true);
        watch.Refresh();
        QCOMPARE(Texts(list, {2}), QStringList({"Not signed", "Signed", "West Lab - Order results completed"}));
    }
};

TEST_CLASS(TestLabResultLists)
#include "labresultlists.moc"
