#include "modules/diagnoses/healthissue/healthissue_tracking.h"
#include "tests/support/casebooks.h"
#include "tests/support/run/run.h"

// A unit that keeps track of 5,000 health issues.
class BenchHealthIssues : public QObject {
    Q_OBJECT

    std::unique_ptr<CaseBooks> desk_;

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<TZVHealthIssuesData>();
        desk_ = std::make_unique<CaseBooks>();
        desk_->clinic.Run("DELETE FROM UnitSchool");
        auto &module = static_cast<TZVHealthIssuesData &>(*desk_->Show(601).FindModule(miHealthIssue));
        for (int patient = 601; patient <= 700; ++patient) {
            RecordRows rows = module.NewRow();
            for (int i = 0; i < 50; ++i) {
                if (i)
                    rows.Append();
                module.WriteHead(rows);
                rows.Set("PatientID", patient);
                rows.Set("DataDate", Today().AddDays(-i));
                rows.Set("Name", i % 2 ? "Astma" : "Eksem");
                rows.Set("HealthIssuesListID", 1);
                rows.Set("HPrivate", true);
                rows.Set("Comment", "A longer comment that nobody reads to its end.");
                rows.Post();
            }
            module.SaveRows(rows);
        }
        desk_->Show(0, 0);
    }
    void openTracking()
    {
        QBENCHMARK {
            auto *const tracking = desk_->Open<TfrmHealthIssueTrackingOverView>("miHealthIssue;mcOverView;-1:");
            tracking->grab();
            tracking->CloseFrame();
            QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        }
    }
    void select()
    {
        auto *const tracking = desk_->Open<TfrmHealthIssueTrackingOverView>("miHealthIssue;mcOverView;-1:");
        for (const char *const choice : {"cmbRegister", "cmbHealthIssue"})
            tracking->findChild<QComboBox *>(choice)->setCurrentIndex(1);
        QCOMPARE(tracking->findChild<QLabel *>("lblCount")->text(), "2501");        // asthma, with that of Per Holm
        QBENCHMARK { tracking->Refresh(); }
    }

    void cleanupTestCase() { desk_.reset(); }
};

TEST_CLASS(BenchHealthIssues)
#include "healthissues.moc"
