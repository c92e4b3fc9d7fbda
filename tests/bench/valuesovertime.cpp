#include "modules/measurements/statuscheck/status_table.h"
#include "modules/measurements/timeseries/timeserie_data.h"
#include "tests/support/casebooks.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"

class BenchValuesOverTime : public QObject {
    Q_OBJECT

    static void Measure(OverTimeFrame *frame, size_t columns)
    {
        frame->findChild<QListWidget *>()->item(0)->setCheckState(Qt::Checked);
        QBENCHMARK {
            frame->Refresh();
            frame->grab();
        }
        QCOMPARE(frame->StrGrid->Table().columns.size(), columns);
    }

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<TZVStatusData>();
        RegisterModuleDataClass<TZVTimeSerieData>();
    }

    void twentyThousandValuesInAColumnEach()        // 1 s
    {
        CaseBooks desk;
        for (int id = 1611; id <= 1620; ++id)           // ten of the weekly samples
            for (int value = 0; value < 2000; ++value)
                desk.clinic.Run("INSERT INTO LabResultAnalysis (DataRowID, Version, AnalysisNo, GroupID, Analysis, Result) SELECT DataRowID, LastVersion, ?, 1, ?, '5.5' "
                                "FROM DataRow WHERE DataRowID = ?", {100 + value, QString("Analys %1").arg(value % 400), id});
        desk.Show(603);
        auto *const frame = desk.Open<OverTimeFrame>("miTimeSerie;mcOverView;-1:");
        QVERIFY(Type(*frame, "cmbColMode", "All"));
        Measure(frame, 20015);
    }

    void threeHundredChecksOfFortyItems()           // 500 ms
    {
        CaseBooks desk;
        for (int item = 0; item < 36; ++item) {
            desk.clinic.Run("INSERT INTO Term (TermID, TermName, TermType) VALUES (?, 'Punkt', 1)", {90000 + item});
            desk.clinic.Run("INSERT INTO StatusTemplateItem (TemplateID, SortOrder, TermID) VALUES (16001, ?, ?)", {10 + item, 90000 + item});
        }
        for (int day = 0; day < 300; ++day)
            desk.clinic.Run("INSERT INTO StatusCheckItem (DataRowID, Version, SortOrder, ItemID, ItemName, ItemValue) SELECT DataRowID, LastVersion, SortOrder, TermID, 'Punkt', 'Gott' "
                            "FROM DataRow, StatusTemplateItem WHERE TemplateID = 16001 AND DataRowID = ?",
                            {desk.clinic.Add(rcStatusCheck, {{"DataDate", Today().AddDays(-day).ToQDate()}, {"SectionID", 16001}}, 700)});
        desk.Show(700);
        Measure(desk.Open<OverTimeFrame>("miStatus;mcCustom1;vsCustom1:-1:"), 300);
    }
};

TEST_CLASS(BenchValuesOverTime)
#include "valuesovertime.moc"
