#include "modules/diagnoses/warning/warning_overview.h"
#include "tests/support/casebooks.h"
#include "tests/support/run/run.h"

// The longest overview: 10,000 records, from the store to the screen.
class BenchRecords : public QObject {
    Q_OBJECT

    std::unique_ptr<CaseBooks> desk_;

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<TZVWarningData>();
        desk_ = std::make_unique<CaseBooks>();
        RecordRows rows;
        TZVFramesetContainer &casebook = desk_->Show(516);
        auto &module = static_cast<TZVWarningData &>(*casebook.FindModule(miWarning));
        rows = module.NewRow();
        for (int i = 0; i < 10000; ++i) {
            if (i)
                rows.Append();
            module.WriteHead(rows);
            rows.Set("DataDate", Today().AddDays(-i));
            rows.Set("Text", QString("Warning %1").arg(i));
            rows.Set("Comment", "A longer comment that nobody reads to its end.");
            rows.Post();
        }
        module.SaveRows(rows);
    }
    void openOverview()
    {
        QBENCHMARK {
            auto *const overview = desk_->Open<TfrmWarningOverView>("miWarning;mcOverView;-1:");
            overview->grab();
            overview->CloseFrame();
            QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        }
    }
    void refreshOverview()
    {
        auto *const overview = desk_->Open<TfrmWarningOverView>("miWarning;mcOverView;-1:");
        QBENCHMARK { overview->Refresh(); }
    }
};

TEST_CLASS(BenchRecords)
#include "records.moc"
