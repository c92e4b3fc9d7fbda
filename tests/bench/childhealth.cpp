#include "modules/child_health/childcare/childcare_overview_user.h"
#include "modules/child_health/development/childdevelop_table.h"
#include "modules/child_health/development/stepframes.h"
#include "tests/support/casebooks.h"
#include "tests/support/run/run.h"

// A child with all nine examinations, a centre with 3,000 children, and 200 closed centres.
class BenchChildHealth : public QObject {
    Q_OBJECT

    std::unique_ptr<CaseBooks> desk_;

    void Register(int child, int centre, DateTime end)
    {
        Store &store = desk_->clinic.store;
        store.Insert("Patient", {{"PatientID", child}, {"Name", QString("Barn, Nummer %1").arg(child)}, {"BirthDate", Today().AddDays(-child % 2000)}});
        store.Insert("CentreRegistration", {{"CCItemID", QUuid::createUuid().toString().toUpper()}, {"Version", 1}, {"PatientID", child},
                                            {"ChildCareCentralID", centre},
                                            {"StartDate", Today().AddDays(-400)}, {"EndDate", end}, {"CreatedBy", 100017}});
    }

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<TZVChildDevelopData>();
        RegisterModuleDataClass<TZVChildCareData>();
        desk_ = std::make_unique<CaseBooks>();
        for (int step = 1; step <= ageStepCount; ++step) {
            TZVChildDevelopBase form(step);
            form.Reset();
            desk_->clinic.Add(rcChildDevelopment, {{"ExamType", step}, {"Development", form.SaveToDocument().OwnerDocument().Bytes()}}, 512, 9);
        }
        Store &store = desk_->clinic.store;
        store.Begin(true);
        for (int child = 50000; child < 53000; ++child)
            Register(child, 5, EmptyDate);
        for (int id = 60000; id < 60200; ++id) {
            store.Insert("Address", {{"AddressID", id}, {"Name", QString("Nedlagd BVC %1").arg(id)}});
            Register(id, id, Today().AddDays(-30));
        }
        store.Commit();
    }
    void openStep()
    {
        QBENCHMARK { TZVChildDevelopBase(ageStepCount).grab(); }
    }
    void showNineExaminations()
    {
        desk_->Show(512, 9);
        auto *const table = desk_->Open<TfrmChildDevelopTable>("miChildDevelop;mcOverView;-1:");
        QCOMPARE(table->StrGrid->rowCount(), 32);
        QBENCHMARK {
            table->Refresh();
            table->grab();
        }
    }
    void listChildren()
    {
        desk_->Show(0, 0);
        auto *const list = desk_->Open<TfrmChildCareOverViewUser>("miChildCare;mcOverView;-1:");
        QCOMPARE(list->TreeList->GetRowCount(), 3003);
        QBENCHMARK {
            list->Refresh();
            list->grab();
        }
    }
    void passOverClosedCentres()
    {
        QComboBox centres;
        QBENCHMARK { FillCentres(&centres, Now(), {}); }
        QCOMPARE(centres.count(), 1);
    }

    void cleanupTestCase() { desk_.reset(); }
};

TEST_CLASS(BenchChildHealth)
#include "childhealth.moc"
