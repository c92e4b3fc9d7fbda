#include "modules/school_health/classes/classadmin_edit.h"
#include "modules/school_health/classes/classadminframe.h"
#include "tests/modules/school_health/schooldesk.h"

// A school of 1,500 pupils in 60 classes, with 200,000 absences.
class BenchSchoolHealth : public QObject {
    Q_OBJECT

    std::unique_ptr<SchoolDesk> desk_;
    ListFrame *overview_ = nullptr;

private slots:
    void initTestCase()
    {
        desk_ = std::make_unique<SchoolDesk>();
        Store &store = desk_->clinic.store;
        const DateTime first(QDate(2023, 8, 21)), last(QDate(2024, 8, 16));
        store.Begin(true);
        for (int i = 0; i < 60; ++i)
            store.Insert("SchoolClass", {{"ClassID", 100 + i}, {"Name", QString("1-%1").arg(10 + i)}, {"AddressID", 6}, {"SchoolYearID", 1}});
        for (int i = 0; i < 1500; ++i) {
            const int id = 20000 + i;
            store.Insert("Patient", {{"PatientID", id}, {"Name", QString("Elev, %1").arg(i)}, {"Sex", i % 2 ? "F" : "M"},
                                     {"CodeNumber", QString("R0%1").arg(id)}});
            store.Insert("SchoolAttendance", {{"SAID", id}, {"PatientID", id}, {"ClassID", i < 30 ? 100 : 101 + i % 59},
                                              {"StartDate", first}, {"EndDate", last}});
        }
        for (int i = 0; i < 200000; ++i) {
            const DateTime day = first.AddDays(i / 1500 * 2);
            store.Insert("SchoolAbsence", {{"SchoolAbsenceID", 100 + i}, {"SAID", 20000 + i % 1500}, {"PatientID", 20000 + i % 1500},
                                           {"StartDate", day}, {"EndDate", day}});
        }
        store.Commit();
        overview_ = desk_->Open<ListFrame>("miClassAdmin;mcOverView;-1:");
        overview_->ToggleSlidePanel();
        QVERIFY(Type(*overview_, "cboSchoolYear", "2023/2024") && Type(*overview_, "cboSchool", "Norra skolan"));
    }
    void treeIn300ms()
    {
        QBENCHMARK {
            overview_->Refresh();
            overview_->grab();
        }
    }
    void classOpenedIn50ms()
    {
        TZVTreeList &list = *overview_->TreeList;
        overview_->Refresh();           // each of these two is run once more beforehand
        TZVTreeListRow *const row = list.GetRow(list.FindRow(0, "1-10"));
        QBENCHMARK_ONCE { list.FullExpand(row); }
        QCOMPARE(row->GetChild(2)->GetChildCount(), 30);
    }
    void thirtyMovedIn1s()
    {
        desk_->clinic.Run("DELETE FROM SchoolAttendance WHERE ClassID = 2");
        desk_->clinic.Run("UPDATE SchoolAttendance SET EndDate = ? WHERE ClassID = 100", {DateTime(QDate(2024, 8, 16))});
        auto *const frame = desk_->Open<TfrmClassAdminEdit>("miClassAdmin;mcNew;vsNew:-1:6:1:100");
        QWidget &main = *frame->findChild<TfrmClassAdmin *>("frmClassAdmin1");
        frame->ToggleSlidePanel();
        QVERIFY(Type(main, "cboSchoolYear", "2023/2024") && Type(main, "cboSchool", "Norra skolan") && Type(main, "cboClass", "5B"));
        QBENCHMARK_ONCE { Trigger(*frame, "btnMoveAll"); }
        QCOMPARE(main.findChild<TZVTreeList *>("lstPupils")->GetRowCount(), 30);
        frame->CloseFrame();
        QApplication::processEvents();
    }
    void classesWithAbsenceIn100ms()
    {
        QBENCHMARK { Ask(&IAbsence::GetSchoolAbsenceClasses, AddressID(6), Today()); }      // nearly nobody is away: all are looked through
    }
    void absenceOfAClassIn50ms()
    {
        QBENCHMARK { Ask(&IAbsence::GetClassAbsences, SchoolClassID(100), DateTime(QDate(2024, 4, 1))); }
    }
    void cleanupTestCase() { desk_.reset(); }
};

TEST_CLASS(BenchSchoolHealth)
#include "schoolhealth.moc"
