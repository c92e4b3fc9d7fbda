#include "tests/support/casebooks.h"
#include "tests/support/prescribing.h"
#include "tests/support/run/run.h"
#include "tests/support/samplesil.h"

class BenchDrugSearch : public QObject {
    Q_OBJECT

private slots:
    // Both answers of the service are in the time.
    void listsAThousandDrugs()
    {
        RegisterModuleDataClass<TZVPrescriptionData>();
        CaseBooks desk;
        SampleSil sil(desk.clinic);
        for (int i = 0; i < 1000; ++i) {
            sil.data.drugs << sil::Drug{.drugId = QString::number(i), .tradeName = QString("Mass %1").arg(i * 7919 % 1000)};
            sil.data.products << sil::DistributedDrug{.drugId = QString::number(i), .tradeName = sil.data.drugs.last().tradeName};
        }
        QWidget &form = *desk.Open<TfrmPrescriptionEdit>(newPrescription);
        QBENCHMARK {
            QVERIFY(SearchDrug(form, "mass"));
            form.grab();
        }
        QCOMPARE(form.findChild<TZVTreeList *>("cxTreeList")->GetRowCount(), 1000);
    }

    void readsTwoMegabytes()
    {
        const QList<sil::DrugArticle> sent(1200, SilSample().packages[0]);
        const QByteArray answer = WriteSoapMessage({.name = "answer", .children = {soap::Write("return", sent)}}, sil::Namespaces());
        QVERIFY(answer.size() > 2'000'000);
        QBENCHMARK {
            QList<sil::DrugArticle> read;
            soap::Read(ReadSoapMessage(answer).children.at(0), read);
            QCOMPARE(read.size(), sent.size());
        }
    }
};

TEST_CLASS(BenchDrugSearch)
#include "drugsearch.moc"
