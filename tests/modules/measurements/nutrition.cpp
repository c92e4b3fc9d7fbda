#include "controls/fields/monthcalendar.h"
#include "modules/measurements/nutrition/nutrition_edit.h"
#include "modules/measurements/nutrition/nutrition_overview.h"
#include "tests/support/casebooks.h"
#include "tests/support/print/testprinter.h"
#include "tests/support/run/answers.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"

namespace {
DateTime Iso(const char *iso)
{
    return DateTime(QDate::fromString(iso, Qt::ISODate));
}

QString Dates(const QWidget &edit)
{
    return edit.findChild<QLineEdit *>("FromDate")->text() + ' ' + edit.findChild<QLineEdit *>("ToDate")->text();
}

QColor BarAt(const QWidget &frame, int x, int row)
{
    return frame.findChild<TNutritionGraph *>()->grab().toImage().pixelColor(x, 55 + 20 * row);
}
}

class TestNutrition : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModuleDataClass<TZVNutritionData>(); }

    void ageScale()
    {
        for (const auto &[birth, date, x] : {std::tuple{"2020-01-31", "2020-05-15", 235}, {"2021-01-01", "2022-01-01", 460}, {"2021-01-01", "2021-01-01", 130},
                                             {"2021-01-01", "2023-01-02", 520}, {"2021-01-01", "2027-01-02", 640}})
            QCOMPARE(TNutritionInterval::DateToX(Iso(date), Iso(birth)), x);
        QCOMPARE(TNutritionInterval::DatesToWidth(Iso("2031-01-01"), Iso("2023-01-02"), Iso("2021-01-01")), 121);
        QCOMPARE(TNutritionInterval::DatesToWidth(Iso("2031-01-01"), Iso("2030-01-01"), Iso("2021-01-01")), 1);
    }

    void severalPeriods()
    {
        CaseBooks desk;
        desk.Show(512, 9);
        auto *const list = desk.Open<TfrmNutritionOverView>("miNutrition;mcOverView;-1:");
        auto *const edit = desk.Open<TfrmNutritionEdit>("miNutrition;mcNew;vsNew:-1:");
        const QString today = Today().ToQDate().toString(Qt::ISODate);
        QCOMPARE(Dates(*edit), "2022-11-20 " + today);
        QVERIFY(!edit->HasUnsavedChanges() && Trigger(*edit, "BreastMilk"));
        QCOMPARE(BarAt(*edit, 145, 0), TZVNutritionSettings().InterFocCol);
        QVERIFY(Type(*edit, "ToDate", "2023-05-20") && Trigger(*edit, "NewBtn"));
        QCOMPARE(Dates(*edit), "2023-05-21 " + today);
        QVERIFY(Type(*edit, "ToDate", "2023-06-01") && Type(*edit, "FromDate", "2023-07-01") && Trigger(*edit, "Other") && Type(*edit, "OtherText", "Välling"));
        QCOMPARE(Dates(*edit), "2023-07-01 2023-07-01");                // the other day follows when the field is left
        for (const auto &[field, early, shown] : {std::tuple{"FromDate", "2023-08-01", "2023-08-01 2023-07-01"}, {"ToDate", "2023-06-01", "2023-07-01 2023-06-01"}}) {
            QVERIFY(Type(*edit, field, early));
            Answers answers;
            QVERIFY(!edit->Save());
            QCOMPARE(answers.texts, QStringList("The period ends before it begins."));
            QCOMPARE(Dates(*edit), shown);
            QVERIFY(Type(*edit, field, "2023-07-01"));
        }
        QVERIFY(Type(*edit, "FromDate", "2023-07-02"));
        QTest::keyClick(edit->focusWidget(), Qt::Key_Tab);
        QTest::keyClicks(edit->focusWidget(), "2023-07-03");
        QCOMPARE(Dates(*edit), "2023-07-02 2023-07-03");
        QVERIFY(Type(*edit, "ToDate", "2023-07-01") && Type(*edit, "OtherText", "Välling") && Trigger(*edit, "Other") && Trigger(*edit, "Other"));     // a slip
        QVERIFY(Trigger(*edit, "NewBtn") && Trigger(*edit, "Other") && Type(*edit, "OtherText", "Fel") && Trigger(*edit, "Other"));
        QVERIFY(Trigger(*edit, "btnSave"));
        const std::vector<Nutrition> stored = static_cast<TZVNutritionData *>(desk.active->FindModule(miNutrition))->GetPatientNutrition();
        QStringList periods;
        for (const Nutrition &period : stored)
            periods << ShownText(period.from.ToQDate()) + ' ' + ShownText(period.to.ToQDate()) + period.otherText;
        periods.sort();
        QCOMPARE(periods.join('|'), "2022-11-20 2023-05-20|2023-07-01 2023-07-01Välling|2023-07-02 " + today);
        QTRY_COMPARE(list->TreeList->GetRowCount(), 3);
        QVERIFY(BarAt(*list, 145, 0) != Qt::white);
    }

    void nothingLeft()
    {
        CaseBooks desk;
        desk.Show(513, 9);
        auto *const edit = desk.Open<TfrmNutritionEdit>("miNutrition;mcNew;vsNew:-1:");
        QVERIFY(edit->findChild<QPushButton *>("DeleteBtn")->shortcut() != edit->findChild<QCheckBox *>("ADVitamines")->shortcut());
        QVERIFY(Trigger(*edit, "NormalDiet") && Trigger(*edit, "DeleteBtn"));
        QVERIFY(!edit->HasUnsavedChanges() && !Trigger(*edit, "NormalDiet") && Trigger(*edit, "NewBtn"));
        QVERIFY(Dates(*edit).startsWith("2021-03-02"));
    }

    void occasion()
    {
        CaseBooks desk;
        desk.clinic.Run("UPDATE Nutrition SET Occasion = '3Y' WHERE DataRowID = 1642");
        desk.clinic.Run("UPDATE Patient SET BirthDate = ? WHERE PatientID = 513", {Iso("2020-03-10")});        // corrected since
        desk.Show(513, 9);
        auto *edit = desk.Open<TfrmNutritionEdit>("miNutrition;mcEdit;vsEdit:1641:");
        QVERIFY(Dates(*edit).startsWith("2020-03-03"));
        QVERIFY(Type(*edit, "ComboBoxOccasion", "") && Trigger(*edit, "btnSave"));
        edit = desk.Open<TfrmNutritionEdit>("miNutrition;mcEdit;vsEdit:1642:");
        QVERIFY(Trigger(*edit, "SpecialDiet") && Trigger(*edit, "btnSave"));
        for (const auto &[id, code] : {std::pair{1641, ""}, {1642, "3Y"}})
            QCOMPARE(desk.clinic.Value("SELECT Occasion FROM Nutrition WHERE DataRowID = ? ORDER BY Version DESC", {id}).toString(), code);
    }

    void coloursAndPaper()
    {
        CaseBooks desk;
        TestPrinter printer;
        desk.Show(513, 9);
        auto *const list = desk.Open<TfrmNutritionOverView>("miNutrition;mcOverView;-1:");
        const std::unique_ptr<QWidget> page(desk.active->FindModule(miNutrition)->CreateModuleFrame(nullptr, TZVOpenModuleCommand(QString("miNutrition;mcSettings;"))));
        page->show();
        static_cast<TZVSettingsFrame &>(*page).LoadSettings();
        QVERIFY(Type(*page, "cmbFocused", "red"));
        static_cast<TZVSettingsFrame &>(*page).SaveSettings();
        QTRY_COMPARE(BarAt(*list, 355, 1), Qt::red);
        QCOMPARE(BarAt(*list, 145, 0), Qt::black);
        TestPrinter::Confirm();
        list->Print();
        QVERIFY2(printer.words.contains("2020-03-03 2020-09-03 6 month Breast milk, D-vitamines"), qPrintable(printer.text));
        list->TreeList->GetRow(0)->SetChecked(true);
        TestPrinter::Confirm();
        list->Print();
        QVERIFY2(printer.words.contains("Normal diet") && !printer.words.contains("Breast milk"), qPrintable(printer.text));
    }
};

TEST_CLASS(TestNutrition)
#include "nutrition.moc"
