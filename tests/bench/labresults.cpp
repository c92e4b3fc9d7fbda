#include "modules/lab/result/result_overview.h"
#include "modules/lab/tracking/lab_watch.h"
#include "tests/support/casebooks.h"
#include "tests/support/run/run.h"

// Each list is to be there in half a second.
class BenchLabResults : public QObject {
    Q_OBJECT

    static void Copy(TZVLabData &lab, DataRowID model, int times)
    {
        const RecordRows source = lab.GetRow(model);
        for (int i = 0; i < times; ++i) {
            RecordRows copy = TZVLabData::IsResult(source) ? lab.NewResult() : lab.NewRow();
            copy.children[lcAddress] = Rewritten(copy.children[lcAddress], FromRows<LabAddress>(source.children[lcAddress]));
            if (TZVLabData::IsResult(source))
                WriteSamples(copy, LabResult::Read(source).samples);
            else
                copy.children[lcOrdered] = Rewritten(copy.children[lcOrdered], LabOrder::Read(source).analyses);
            lab.SaveRows(copy);
        }
    }

private slots:
    void initTestCase() { RegisterModuleDataClass<TZVLabData>(); }

    void fiveThousandSamples()
    {
        CaseBooks desk;
        auto *const list = desk.Open<TfrmLabResultOverView>("miLab;mcOverView;vsNone:-1:Results|True");
        list->findChild<QRadioButton *>("rdoSample")->setChecked(true);
        Copy(*static_cast<TZVLabData *>(list->GetDataModule()), DataRowID(1002), 2500);
        QBENCHMARK { list->Refresh(); }
        QVERIFY(list->TreeList->GetRowCount() > 2 * 5000);
    }

    void threeThousandTrackedOrders()
    {
        CaseBooks desk;
        Copy(*static_cast<TZVLabData *>(desk.Show(516).FindModule(miLab)), DataRowID(1005), 3000);
        desk.Show(0, 0);
        auto *const list = desk.Open<LabWatchList>("miLab;mcCustom1;");
        QBENCHMARK { list->Refresh(); }
        QVERIFY(list->TreeList->GetRowCount() > 3000);
    }
};

TEST_CLASS(BenchLabResults)
#include "labresults.moc"
