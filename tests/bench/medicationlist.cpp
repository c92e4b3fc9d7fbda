#include "modules/prescriptions/swedish/prescription_overview.h"
#include "modules/prescriptions/swedish/prescwatch.h"
#include "tests/support/casebooks.h"
#include "tests/support/run/run.h"

// A patient with 500 prescriptions on 100 forms, and 200 forms to telephone.
class BenchMedicationList : public QObject {
    Q_OBJECT

    std::unique_ptr<CaseBooks> desk_;

    template<class Frame> void Measure(const char *command, int rows)
    {
        QBENCHMARK {
            auto *const frame = desk_->Open<Frame>(command);
            frame->TreeList->FullExpand();
            frame->grab();
            QVERIFY(frame->TreeList->GetRowCount() > rows);
            frame->CloseFrame();
            QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        }
    }

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<TZVPrescriptionData>();
        RegisterModuleDataClass<TZVPrescWatchData>();
        desk_ = std::make_unique<CaseBooks>();
        for (int i = 0; i < 500; ++i)
            desk_->clinic.Add(10, {{"Name", QString("Prov %1").arg(i)}, {"ShortDosage", "1x3"}}, 516);
        for (int i = 0; i < 200; ++i) {
            const DataRowID form = desk_->clinic.Add(11, {{"DeliveryType", "T"}, {"AddressID", 7}}, i < 100 ? 516 : 514);
            for (int line = 1; line <= 5; ++line) {
                desk_->clinic.Run("INSERT INTO PrescSVFormLine (DataRowID, Version, SortOrder, Name) VALUES (?, 1, ?, 'Prov')", {form, line});
                desk_->clinic.Run("INSERT INTO PrescSVFormPackage (DataRowID, Version, PackageNo, SortOrder, Package) VALUES (?, 1, ?, ?, '20 st')",
                                  {form, line, line});
            }
        }
    }
    void overview() { Measure<TfrmPrescriptionOverView>("miPrescription;mcOverView;-1:", 1000); }
    void telephoneList()
    {
        desk_->Show(0, 0);
        Measure<TfrmPrescWatchOverView>("miPrescWatch;mcOverView;-1:", 1200);
    }
};

TEST_CLASS(BenchMedicationList)
#include "medicationlist.moc"
