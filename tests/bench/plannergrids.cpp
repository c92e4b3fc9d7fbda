#include "modules/planner/controls/dayplanner.h"
#include "modules/planner/controls/monthplanner.h"
#include "modules/planner/data/plannercalls.h"
#include "modules/planner/planner_data.h"
#include "tests/support/clinic/sampleclinic.h"
#include "tests/support/run/run.h"

class BenchPlannerGrids : public QObject {
    Q_OBJECT

    const TSPPlannerResource anna_{UnitID(3), 12};
    const DateTime monday_{QDate(2024, 7, 1)};

private slots:
    void tenThousandAppointments()
    {
        SampleClinic clinic;
        SampleSession session(clinic);
        for (int i = 0; i < 10000; ++i) {
            const DateTime start = monday_.AddDays(i % 14).AddMinutes(i / 14 * 2);
            PlannerRows rows = NewAppointment();
            rows.items.Append();
            rows.items.Set("UnitID", 3);
            rows.items.Set("UserID", 12);
            rows.items.Set("AppStart", start);
            rows.items.Set("AppStop", start.AddMinutes(2));
            rows.items.Set("Why", "Kontroll");
            rows.items.Post();
            rows.patients.Append();
            rows.patients.Set("PatientID", 516);
            rows.patients.Post();
            SaveAppointment(rows);
        }
        TZVPlannerSource source;
        source.OnFillItem = TZVplannerData::FillPlanItemTexts;
        TSPDayPlanner planner;
        planner.resize(1200, 700);
        planner.SetSource(&source);
        planner.SetDate(monday_);
        planner.SetDayCount(14);
        planner.SetResources({anna_});
        planner.show();
        QElapsedTimer clock;
        clock.start();
        planner.RequestData();
        qInfo() << source.Count() << "loaded and laid out in" << clock.elapsed() << "ms";
        clock.restart();
        GetAppointments(anna_.resourceID, monday_, monday_.AddDays(13));
        qInfo() << "the server's part of it is" << clock.elapsed() << "ms";
        planner.SelectItem(source.Items().first());
        // By the clock: QBENCHMARK would book them all again for each of its rounds.
        QApplication::processEvents();
        clock.restart();
        for (int col = 0; col < 14; ++col) {
            QVERIFY(planner.DragOver(&planner, planner.CellRect(col, planner.TopRow()).center()));
            planner.viewport()->repaint();
        }
        qInfo() << "a step of a drag takes" << clock.elapsed() / 14 << "ms";
    }

    void aLongTemplate()
    {
        SampleClinic clinic;
        SampleSession session(clinic);
        TZVPlannerSource source;
        source.LoadTemplatePeriods(anna_, false);
        TzvTemplatePeriod *const cycle = source.AddTemplatePeriod(anna_.unitID, anna_.resourceID);
        cycle->SetFromDate(monday_);
        cycle->SetToDate(QDate(2099, 12, 31));
        cycle->SetNumDays(28);
        cycle->SetSortOrder(-1);
        for (int i = 0; i < 300; ++i)
            cycle->AddItem(1, monday_.AddDays(i % 28).AddMinutes(480 + i / 28 * 30), 15, 2);
        cycle->AddItem(3, monday_.AddDays(30), 10, 1);      // beyond the cycle: the search runs to its end and finds nothing
        TSPMonthPlanner month;
        month.SetSource(&source);
        month.SetDisplayMode(dmTemplates);
        month.SetResources({anna_});
        QElapsedTimer clock;
        clock.start();
        month.SetDate(monday_);
        month.grab();
        qInfo() << source.TemplateItems().size() << "blocks previewed in" << clock.elapsed() << "ms";
        QBENCHMARK { QVERIFY(source.FindFreeTemplateSlots({}, {anna_}, true, 3, 10, monday_).isEmpty()); }
    }
};

TEST_CLASS(BenchPlannerGrids)
#include "plannergrids.moc"
