#include "core/base/dates.h"
#include "core/session/ask.h"
#include "formats/xml/grappointmentdata.h"
#include "modules/cases_groups/cases/case_data.h"
#include "modules/cases_groups/groups/groups_data.h"
#include "modules/cases_groups/procedures/measure_picker.h"
#include "tests/bench/openlist.h"
#include "tests/support/run/run.h"

// A unit with 3,000 cases, 100 of them one patient's with 5,000 activities; 500 groups with 10,000 members; 40,000 procedures.
class BenchCasesGroups : public QObject {
    Q_OBJECT

    std::unique_ptr<CaseBooks> desk_;

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<TZVCaseData>();
        RegisterModuleDataClass<TZVGroupsData>();
        desk_ = std::make_unique<CaseBooks>();
        Store &store = desk_->clinic.store;
        store.Begin(true);
        for (int i = 0; i < 3000; ++i) {
            const SqlColumns key{{"CaseId", QUuid::createUuid().toString().toUpper()}, {"Version", 1}};
            store.Insert("CasePlan", key + SqlColumns{{"Name", QString("Ärende %1").arg(i)}, {"Type", 19001 + i % 2}, {"Status", i % 3},
                                                      {"StartDate", Today().AddDays(-i)},
                                                      {"PatientID", i < 100 ? 515 : 601 + i % 100}, {"JournalTypeID", 7}, {"UnitID", 3},
                                                      {"CreatedBy", 100012}});
            store.Insert("CaseCareProvider", key + SqlColumns{{"UserDataID", 100012}});
            for (int step = 0; i < 100 && step < 50; ++step) {
                if (step % 5 == 0)
                    store.Insert("CaseOccasion", key + SqlColumns{{"SortOrder", step / 5}, {"Name", "Besök"}});
                store.Insert("CaseActivity", key + SqlColumns{{"SortOrderOcc", step / 5}, {"SortOrder", step % 5}, {"Name", "Anteckning"}});
            }
        }
        for (int group = 100; group < 600; ++group) {
            store.Insert("GrGroup", {{"GrGroupId", group}, {"UnitId", 3}, {"Name", QString("Grupp %1").arg(group)}});
            for (int i = 0; i < 20; ++i)
                store.Insert("GrGroupPatient", {{"GrGroupId", group}, {"PatientId", 601 + (group + i) % 100}});
        }
        for (int i = 100; i < 40100; ++i)
            store.Insert("MeasureItem", {{"MeasureItemId", i}, {"MeasureListId", 1}, {"Code", QString("A%1").arg(i)}, {"Name", QString("Åtgärd %1").arg(i)},
                                         {"Folder", i % 100 == 0}, {"ParentMeasureItemId", i % 100 ? i / 100 * 100 : 0}});
        store.Commit();
    }

    void listCasesInMyWork()
    {
        desk_->Show(0, 0);
        MeasureList(*desk_, "miCasePlan;mcOverView;-1:", 3000);
    }
    void listGroups() { MeasureList(*desk_, "miGroups;mcOverView;-1:", 1500); }
    void listPlans()
    {
        desk_->Show(515);
        MeasureList(*desk_, "miCasePlan;mcOverView;-1:", 6100);
    }
    void openRegister()
    {
        QBENCHMARK { TZVGroupMeasure(nullptr, CaseBookID(7), {}, {}).grab(); }
    }
    void checkBookings()
    {
        QBENCHMARK {
            const auto question = NewGrAppointments();
            for (int i = 0; i < 3000; ++i) {
                const auto one = question.User().Add();
                one.SetID(12 + i / 100);
                one.Occasion().SetAppStart(DateTimeToXML(Today().AddDays(i % 100).AddMinutes(13 * 60)));
                one.Occasion().SetDuration(60);
            }
            QVERIFY(!Ask(&IGroup::GetBookedAppointments, question.XML()).IsEmpty());
        }
    }
    void cleanupTestCase() { desk_.reset(); }
};

TEST_CLASS(BenchCasesGroups)
#include "casesgroups.moc"
