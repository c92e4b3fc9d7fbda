#include "modules/planner/controls/dayplanner.h"
#include "modules/planner/data/plannercalls.h"
#include "modules/planner/planner_data.h"
#include "tests/support/clinic/sampleclinic.h"
#include "tests/support/run/run.h"

// Fourteen days of a large clinic in one view: 10,000 appointments, each with a patient of its own.
class BenchPlannerGrids : public QObject {
    Q_OBJECT

    const TSPPlannerResource anna_{UnitID(3), 12};
    const DateTime monday_{QDate(2024, 7, 1)};
    std::unique_ptr<SampleClinic> clinic_;
    std::unique_ptr<SampleSession> session_;
    std::unique_ptr<TSPDayPlanner> planner_;
    TZVPlannerSource source_;

private slots:
    void initTestCase()
    {
        clinic_ = std::make_unique<SampleClinic>();
        session_ = std::make_unique<SampleSession>(*clinic_);
        Store &store = clinic_->store;
        store.Begin(true);
        for (int i = 0; i < 10000; ++i) {
            const DateTime start = monday_.AddDays(i % 14).AddMinutes(i / 14 * 2);
            const QString id = QUuid::createUuid().toString().toUpper(), number = QString("19%1T%2").arg(500101 + i % 28).arg(i / 28, 3, 10, QChar('0'));
            store.Insert("Patient", {{"PatientID", 50000 + i}, {"Name", QString("Patient, %1").arg(i)}, {"CodeNumberType", "C"}, {"CodeNumber", number}});
            store.Insert("TmItem", {{"TmItemID", id}, {"TmItemVersion", 1}, {"UnitID", 3}, {"UserID", 12}, {"AppStart", start},
                                    {"AppStop", start.AddMinutes(2)},
                                    {"Description", ""}, {"Why", "Kontroll"}, {"CreatedBy", 100012}});
            store.Insert("TmItemPatient", {{"TmItemID", id}, {"TmItemVersion", 1}, {"PatientID", 50000 + i}});
        }
        store.Commit();
        source_.OnFillItem = TZVplannerData::FillPlanItemTexts;
        planner_ = std::make_unique<TSPDayPlanner>();
        planner_->resize(1200, 700);
        planner_->SetSource(&source_);
        planner_->SetDate(monday_);
        planner_->SetDayCount(14);
        planner_->SetResources({anna_});
        planner_->show();
    }
    void cleanupTestCase()
    {
        planner_.reset();
        session_.reset();
        clinic_.reset();
    }

    void loadedAndLaidOut()         // 300 ms
    {
        source_.ClearItems();
        QBENCHMARK_ONCE { planner_->RequestData(); }
        QCOMPARE(source_.Count(), 10000);
    }
    void serversPartOfIt()
    {
        QBENCHMARK { GetAppointments(anna_.resourceID, monday_, monday_.AddDays(13)); }
    }
    void dragStep()                 // 30 ms
    {
        planner_->SelectItem(source_.Items().first());
        QApplication::processEvents();
        int step = 0;
        QBENCHMARK {
            QVERIFY(planner_->DragOver(planner_.get(), planner_->CellRect(step++ % 14, planner_->TopRow()).center()));
            planner_->viewport()->repaint();
        }
    }

    void searchATemplateTo2099()        // 2 s
    {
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
        QBENCHMARK { QVERIFY(source.FindFreeTemplateSlots({}, {anna_}, true, 3, 10, monday_).isEmpty()); }
    }
};

TEST_CLASS(BenchPlannerGrids)
#include "plannergrids.moc"
