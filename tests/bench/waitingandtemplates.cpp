#include "modules/planner/templates/templatesframe.h"
#include "modules/planner/waiting/sortlist.h"
#include "modules/planner/waiting/waitinglist.h"
#include "tests/support/casebooks.h"
#include "tests/support/run/run.h"

// A waiting list of 5,000 places; a cycle of 28 days with 300 blocks.
class BenchWaitingAndTemplates : public QObject {
    Q_OBJECT

    std::unique_ptr<CaseBooks> desk_;
    QPointer<TfrmplannerWaitingList> list_;

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<TZVplannerData>();
        desk_ = std::make_unique<CaseBooks>();
        Store &store = desk_->clinic.store;
        store.Begin(true);
        for (int i = 0; i < 5000; ++i) {
            const QString id = QUuid::createUuid().toString().toUpper();
            store.Insert("TmWItem", {{"TmWItemID", id}, {"TmWItemVersion", 1}, {"TmWaitListID", 9}, {"Priority", QString("HNL").mid(i % 3, 1)},
                                     {"BookFrom", Today().AddDays(i % 90 - 60)}, {"BookBefore", Today().AddDays(i % 200 - 20)},
                                     {"Description", QString("Patient %1").arg(i * 7919 % 5000)}, {"CreatedBy", 100012}});
            store.Insert("TmWItemPatient", {{"TmWItemID", id}, {"TmWItemVersion", 1}, {"PatientID", 601 + i % 120}});
        }
        store.Run("UPDATE TmPeriod SET NumDays = 28 WHERE TmPeriodID = 1");
        for (int i = 0; i < 300; ++i)
            store.Insert("TmPeriodItem", {{"TmPeriodID", 1}, {"SlotNo", 10 + i}, {"TmCodeID", 1 + i % 3}, {"DayOfPeriod", i % 28},
                                          {"StartTime", 720 + i / 28 * 30}, {"Length", 10}, {"NumSlots", 3}});
        store.Commit();
        desk_->Show(0, 0);
    }

    void openTheList()
    {
        if (list_) {        // of the warm-up: the command would only bring it to the front
            list_->CloseFrame();
            QTRY_VERIFY(!list_);
        }
        QBENCHMARK_ONCE {
            list_ = desk_->Open<TfrmplannerWaitingList>("miPlanner;mcOverView;-1:OverViewType|WaitingList:WLstID|9");
        }
        QCOMPARE(list_->TreeList->GetRowCount(), 5002);
    }

    void sortTheList()
    {
        auto *const order = list_->findChild<TZVSortList *>();
        order->SetSettingsText("PRIORITY=Prio,0;DESCRIPTION=Description,0");
        QBENCHMARK {
            order->ToggleDirection(0);
            QApplication::processEvents();
        }
    }

    void filterTheList()
    {
        auto *const priority = list_->findChild<QComboBox *>("cmbPriority");
        QBENCHMARK {
            priority->setCurrentIndex(1 - priority->currentIndex());
            QApplication::processEvents();
        }
    }

    void previewAMonth()
    {
        const QPointer<TZVFrame> before = desk_->active->GetActiveFrame();
        before->CloseFrame();
        QTRY_VERIFY(!before);
        auto *const frame = desk_->Open<TfrmPlannerTemplates>("miPlanner;mcOverView;-1:OverViewType|TemplatesEdit");
        auto *const people = frame->findChild<QListWidget *>("cxLstAvailResources");
        QTest::mouseClick(people->viewport(), Qt::LeftButton, {}, people->visualItemRect(people->item(0)).center());
        QCOMPARE(frame->findChild<QListWidget *>("ListView1")->count(), 1);
        QBENCHMARK_ONCE {
            frame->findChild<QTabWidget *>("PageControl1")->setCurrentIndex(1);
            frame->repaint();
        }
    }

    void cleanupTestCase() { desk_.reset(); }
};

TEST_CLASS(BenchWaitingAndTemplates)
#include "waitingandtemplates.moc"
