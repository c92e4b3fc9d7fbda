#include "controls/richtext/richpreview.h"
#include "modules/prescriptions/international/presc_dosech.h"
#include "modules/prescriptions/international/presc_overview.h"
#include "tests/support/casebooks.h"
#include "tests/support/prescint.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/run/questions.h"

namespace {
// The headings above a row, from the top.
QString PlaceOf(const TZVTreeList &list, int index)
{
    QStringList headings;
    for (const TZVTreeListRow *row = list.GetRow(index)->GetParent(); row; row = row->GetParent())
        headings.prepend(row->GetText(0));
    return headings.join('/');
}

struct Desk : CaseBooks {
    Desk() { Show(517); }           // Jānis Ozols
};

void AddEnding(CaseBooks &desk, const char *name, int daysFromToday)
{
    const QVariant day = QVariant::fromValue(Today().AddDays(daysFromToday));
    desk.clinic.Add(rcPresc, {{"Name", name}, {"Strength", "1 g"}, {"StartDate", day}, {"EndDate", day}}, 517);
}
}

class TestPrescIntReading : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModuleDataClass<TZVPrescData>(); }

    void changedAndDiscontinuedDrugsExpire()
    {
        Desk desk;
        AddEnding(desk, "Idag", 0);
        AddEnding(desk, "Igår", -1);
        auto *const overview = desk.Open<TfrmPrescOverView>(prescIntOverview);
        TZVTreeList &list = *overview->TreeList;
        QCOMPARE(PlaceOf(list, list.FindRow(1, "Idag, 1 g")), "Temporary - time limited");
        QCOMPARE(PlaceOf(list, list.FindRow(1, "Igår, 1 g")), "Expired/Temporary - time limited");
        const QString day = ShownText(Today().ToQDate());

        for (const auto &[name, typed] : {std::pair("Kardprov, 25 mg", ""), {"Betaprov, 50 mg", "Yrsel"}}) {
            list.SetSelectedRow(list.FindRow(1, name));
            AnswerDialog([typed](QWidget &dialog) {
                QTest::keyClicks(dialog.findChild<QPlainTextEdit *>("memCancelComm"), typed);
                Trigger(dialog, "btnOK");
            });
            QVERIFY(Trigger(*overview, "btnDiscont"));
        }
        QCOMPARE(desk.clinic.Load(rcPresc, DataRowID(1251)).Text("Comment"), "Blodtryck om tre månader.\r\nKreatinin före besöket.");
        QTRY_COMPARE(list.GetRow(list.FindRow(1, "Betaprov, 50 mg"))->GetText(11), QString("Discontinued " + day + " by AB/Discontinue comment:Yrsel"));

        list.SetSelectedRow(list.FindRow(1, "Dolprov, 500 mg"));
        QVERIFY(Trigger(*overview, "btnDoseCh"));
        TZVFrame &change = *desk.active->GetActiveFrame();
        QVERIFY(Type(change, "memDosage", "En halv") && Trigger(change, "cbNecessary") && Trigger(change, "btnSave"));
        desk.Open<TfrmPrescOverView>(prescIntOverview);
        QTRY_VERIFY(list.FindRow(11, "Dosage changed " + day + " by AB/") >= 0);
        QCOMPARE(list.GetFocusedRow()->GetText(2), "En halv");         // else the next command would take another drug
        const int old = list.FindRow(11, "Dosage changed " + day + " by AB/");
        QCOMPARE(PlaceOf(list, old), "Expired/When necessary");
        QCOMPARE(list.GetRow(list.FindRow(1, "Dolprov, 500 mg"))->GetText(2), "En halv");         // the former code is not its dose
        list.FullExpand();
        list.SetSelectedRow(old);
        QTRY_VERIFY(!overview->findChild<QAction *>("btnDoseCh")->isEnabled() && !overview->findChild<QAction *>("btnDiscont")->isEnabled());
    }

    // Two men were taken for one, and a colleague has parted them since the list was read.
    void whatStandsThereByAWrongLinkIsNotEnded()
    {
        Desk desk;
        desk.clinic.Run("UPDATE Patient SET MasterPatientID = 517 WHERE PatientID = 519");
        desk.Show(517);
        const DataRowID drug = desk.clinic.Add(rcPresc, {{"Name", "Sovprov"}, {"Strength", "1 g"}, {"StartDate", QVariant::fromValue(Today())}}, 519);
        auto *const overview = desk.Open<TfrmPrescOverView>(prescIntOverview);
        overview->TreeList->SetSelectedRow(overview->TreeList->FindRow(1, "Sovprov, 1 g"));
        desk.clinic.Run("UPDATE Patient SET MasterPatientID = NULL WHERE PatientID = 519");
        int refused = 0;
        SetErrorHandler([&](QObject *, std::exception_ptr) { ++refused; });
        const auto end = qScopeGuard([] { SetErrorHandler({}); });
        AnswerDialog([](QWidget &dialog) {
            Trigger(dialog, "btnOK");
            AnswerDialog([](QWidget &again) { Trigger(again, "btnCancel"); });
        });
        QVERIFY(Trigger(*overview, "btnDiscont"));
        QCOMPARE(refused, 1);
        QVERIFY(desk.clinic.Load(rcPresc, drug).IsNull("CancelDataRowID"));
    }

    void settingsReachAnOpenOverview()
    {
        Desk desk;
        TZVTreeList &list = *desk.Open<TfrmPrescOverView>(prescIntOverview)->TreeList;
        QVERIFY(!list.GetColumn(6)->GetVisible());
        TZVPrescSettingsFrame page(nullptr);
        page.SetModuleID(miPresc);
        page.LoadSettings();
        page.show();
        QVERIFY(!Type(page, "cbPreselectedRegister", "Läkemedel") && Trigger(page, "chkRememberRegister") && Type(page, "cbPreselectedRegister", "Läkemedel"));
        QVERIFY(Trigger(page, "chkAmountShow"));
        page.ShowPage(1);
        QVERIFY(Type(page, "cxColorCombo1", "red"));
        page.SaveSettings();
        QTRY_VERIFY(list.GetColumn(6)->GetVisible() && !list.GetColumn(7)->GetVisible());
        QCOMPARE(list.GetRow(list.FindRow(1, "Kardprov, 25 mg"))->GetText(6), "100x2");
        QCOMPARE(TZVPrescSettings::Load().color1, QColor(Qt::red));
        QCOMPARE(desk.Open<TfrmPrescEdit>(newPrescInt)->findChild<QComboBox *>("cbRegister")->currentText(), "Läkemedel");
    }

    void printouts()
    {
        Desk desk;
        AddEnding(desk, "Idag", 0);
        desk.clinic.Run("UPDATE Presc SET Comment = 'Glömmer ofta'");
        TestPrinter printer;
        auto *const overview = desk.Open<TfrmPrescOverView>(prescIntOverview);
        TestPrinter::Confirm();
        overview->Print();
        QVERIFY(printer.words.indexOf("Idag") > printer.words.indexOf("Expired") && printer.words.contains("Doxiprov 100 mg")
                && printer.words.contains("Glömmer ofta"));

        overview->findChild<QComboBox *>("cbxPrints")->setCurrentIndex(1);
        Answers answers{mrYes, mrOk};           // to dropping the comment, and to deleting
        for (const char *const button : {"btnCancel", "btnOk"}) {
            AnswerDialog([button](QWidget &dialog) {
                Type(dialog, "memComment", "Ta med listan") && Trigger(dialog, button);
                TestPrinter::Confirm();
            });
            overview->Print();
            QCOMPARE(printer.words.contains("Ta med listan"), printer.jobs == 3);
            QVERIFY(printer.words.contains("Tensprov") && !printer.words.contains("Idag") && !printer.words.contains("Doxiprov"));
            QVERIFY(!printer.words.contains("Glömmer"));        // the patient takes it along
        }

        for (const int row : {3, 2, 1})
            overview->TreeList->GetRow(row)->SetChecked(true);
        TestPrinter::Confirm();
        overview->Print();
        QCOMPARE(printer.jobs, 6);
        QVERIFY(printer.words.contains("Lipiprov 20 mg, tablett") && printer.words.contains("Comment Glömmer ofta"));
        answers.texts.clear();
        QVERIFY(Trigger(*overview, "btnDelete"));
        QCOMPARE(Questions(answers), QStringList{"Do you want to delete 3 registrations?"});
        QCOMPARE(overview->TreeList->FindRow(1, "Kardprov, 25 mg"), -1);
    }

    void viewLeadsToTheEditor()
    {
        Desk desk;
        auto *const view = desk.Open<TfrmPrescView>("miPresc;mcView;vsView:1258:");
        QVERIFY(view->findChild<TfrmPreViewRich *>()->RichView1->toPlainText().contains("Continuous from " + ShownText(QDate(2024, 2, 12))
                                                                                        + " External prescription"));
        QVERIFY(Trigger(*view, "btnEdit"));
        QTRY_VERIFY(qobject_cast<TfrmPrescEdit *>(desk.active->GetActiveFrame()));
    }

    void theMiniHasAllThatIsTaken()
    {
        Desk desk;
        desk.clinic.Run("UPDATE Presc SET EndDate = ? WHERE DataRowID = 1252", {SqlValue::Of(Day("EndDate"), QVariant::fromValue(Today()))});
        desk.clinic.Run("UPDATE Presc SET StartDate = '2024-07-01' WHERE DataRowID = 1253");
        desk.clinic.Run("UPDATE Presc SET Dosage = NULL WHERE DataRowID = 1256");
        const std::unique_ptr<QWidget> mini(desk.active->FindModule(miPresc)->CreateModuleFrame(nullptr, TZVOpenModuleCommand(QString("miPresc;mcMini;"))));
        mini->resize(400, 5 * 16);
        static_cast<TZVMiniFrame &>(*mini).LoadData();
        auto &lines = *mini->findChild<TZVMiniStringGrid *>();
        QStringList drugs;
        for (int row = 0; row < lines.GetVisibleRowCount(); ++row)
            lines.GetText(0, row).isEmpty() && !drugs.isEmpty() ? void(drugs.last() += ' ' + lines.GetText(1, row)) : void(drugs << lines.GetText(1, row));
        QStringList names;
        for (const QString &drug : drugs)
            names << drug.section(',', 0, 0);
        QCOMPARE(names.join('|'), "Kardprov 25 mg|Dolprov 500 mg|Tensprov 10 mg|Lipiprov 20 mg|Glukoprov 500 mg|Magprov 20 mg|Tyroprov 50 mikrog");
        QVERIFY(drugs[1].startsWith("Dolprov 500 mg, from 2024-07-01: when necessary: 1 tablett"));
        QCOMPARE(drugs[4], "Glukoprov 500 mg, 1x2");
    }

    void graph()
    {
        CaseBooks desk;
        desk.Show(514);
        for (const int days : {0, 30, 31})
            desk.clinic.Add(rcPresc, {{"Name", QString("P%1").arg(days)}, {"StartDate", QVariant::fromValue(Today().AddDays(-9))},
                                      {"EndDate", QVariant::fromValue(Today().AddDays(days))}}, 514);
        auto *const graph = desk.Open<TfrmPrescGraphView>("miPresc;mcOverView;-1:graph");
        const auto &bars = graph->findChild<MedicationChart *>()->Bars();
        const GraphSettings colors;
        QCOMPARE(bars.size(), 3u);
        QCOMPARE(std::tuple(bars[0].color, bars[1].color, bars[1].arrow, bars[2].arrow), std::tuple(colors.color6, colors.color3, false, true));
        QVERIFY(bars[0].hint.contains(", from "));
        graph->findChild<QRadioButton *>("rdoX3")->click();
        QCOMPARE(bars[0].place.width(), 3 * 9 + 3);
        QVERIFY(desk.Open<TfrmPrescOverView>("miPresc;mcOverView;-1:Graph"));
        QCOMPARE(desk.Open<TfrmPrescGraphView>("miPresc;mcOverView;vsView:-1:graph"), graph);
    }

    void inTheGraphNoDrugHidesAnotherOfItsName()
    {
        CaseBooks desk;
        desk.Show(514);
        for (const auto &[name, from, to] : {std::tuple{"Morfinprov", -9, 0}, {"Morfinprov", -5, 0}, {"Penprov", -9, 5}, {"Penprov", 5, 9}})
            desk.clinic.Add(rcPresc, {{"Name", name}, {"StartDate", QVariant::fromValue(Today().AddDays(from))},
                                      {"EndDate", to ? QVariant::fromValue(Today().AddDays(to)) : QVariant()}}, 514);
        QStringList rows;
        for (const MedicationChart::Bar &bar : desk.Open<TfrmPrescGraphView>("miPresc;mcOverView;-1:graph")->findChild<MedicationChart *>()->Bars())
            rows << QString::number(bar.place.top() / 18);
        rows.sort();
        QCOMPARE(rows.join(' '), "0 1 2 2");
    }
};

TEST_CLASS(TestPrescIntReading)
#include "prescintreading.moc"
