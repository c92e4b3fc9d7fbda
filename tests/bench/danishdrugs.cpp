#include "modules/prescriptions/danish/prescdk_overview.h"
#include "tests/support/casebooks.h"
#include "tests/support/prescribingdk.h"
#include "tests/support/run/run.h"

// A workbook of 10,000 drugs and 30,000 packages, and a patient with 1,000 prescriptions.
class BenchDanishDrugs : public QObject {
    Q_OBJECT

    const QTemporaryDir folder_;
    QString workbook_;

private slots:
    void initTestCase()
    {
        QStringList drugs{"Id"}, articles{"Id"};
        for (int i = 1; i <= 10000; ++i) {
            drugs << QString("%1|Prov %1|Provfarma|N02BE01|2.5|mg|2,5 mg|TRUE||TAB|tabletter|FALSE|FALSE|FALSE|FALSE|TRUE|FALSE|FALSE|TRUE|TRUE").arg(i);
            for (int size = 1; size <= 3; ++size)
                articles << QString("%1|%1%2|Prov %1||N02BE01|%2|stk.|%2 stk.|blister|A|20.25|1.01|6.08|20.25").arg(i).arg(size);
        }
        workbook_ = MakeWorkbook(folder_, {{"Drugs", drugs}, {"Articles", articles}});
    }
    void opensTheWorkbook()
    {
        QBENCHMARK {
            QVERIFY(MakeQVRDummy(workbook_)->getDrugByDrugId("10000"));
        }
    }
    void searchesIt()
    {
        const DrugDatabase source = MakeQVRDummy(workbook_);
        QBENCHMARK {
            QCOMPARE(source->getDrugsByTradeName("prov 99%").size() + source->getArticlesByTradeName("prov 99%").size(), 411);
        }
    }
    void showsAThousand_data()
    {
        QTest::addColumn<QString>("command");
        QTest::newRow("overview") << "miPrescriptionDk;mcOverView;-1:";
        QTest::newRow("graph") << "miPrescriptionDk;mcCustom1;vsView:-1:Graph";
    }
    void showsAThousand()
    {
        QFETCH(QString, command);
        RegisterModuleDataClass<TZVPrescriptionDkData>();
        CaseBooks desk;
        for (int i = 0; i < 1000; ++i)
            desk.clinic.Add(270, {{"Name", QString("Prov %1").arg(i % 200)}, {"Dosage", "1 tablet daglig"}}, 4712);
        desk.Show(4712);
        QBENCHMARK {
            auto *const frame = desk.Open<TZVFrame>(command);
            QVERIFY(frame->windowTitle().endsWith("(DK)"));
            frame->grab();
            frame->CloseFrame();
            QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        }
    }
};

TEST_CLASS(BenchDanishDrugs)
#include "danishdrugs.moc"
