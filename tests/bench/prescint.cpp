#include "modules/prescriptions/international/presc_overview.h"
#include "tests/support/casebooks.h"
#include "tests/support/prescint.h"
#include "tests/support/run/run.h"

// A register of 30,000 articles, and a patient with 1,000 prescriptions in thirty years.
class BenchPrescInt : public QObject {
    Q_OBJECT

    std::unique_ptr<CaseBooks> desk_;

    void Measure(const char *command)
    {
        QBENCHMARK {
            auto *const frame = desk_->Open<TZVFrame>(command);
            frame->grab();
            frame->CloseFrame();
            QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        }
    }

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<TZVPrescData>();
        desk_ = std::make_unique<CaseBooks>();
        desk_->clinic.Run("WITH RECURSIVE n(i) AS (SELECT 1000 UNION ALL SELECT i + 1 FROM n WHERE i < 30999) "
                          "INSERT INTO PrescRegItem (PrescItemID, PrescRegID, PrescFormID, Name, NameFold, Strength, Package) "
                          "SELECT i, 1, 1, 'Medel' || i, 'medel' || i, '5 mg', '100 st' FROM n");
        for (int i = 0; i < 1000; ++i)
            desk_->clinic.Add(rcPresc, {{"Name", QString("Prov %1").arg(i % 200)}, {"StartDate", QVariant::fromValue(Today().AddDays(-11 * i))}}, 516);
    }
    void overview() { Measure(prescIntOverview); }
    void graph() { Measure("miPresc;mcOverView;-1:graph"); }
    void search()
    {
        auto *const editor = desk_->Open<TfrmPrescEdit>(newPrescInt);
        QBENCHMARK {
            QVERIFY(SearchRegister(*editor, "el12"));
        }
        QCOMPARE(editor->findChild<TZVTreeList *>("cxTreeList")->GetRowCount(), 1100);
    }
};

TEST_CLASS(BenchPrescInt)
#include "prescint.moc"
