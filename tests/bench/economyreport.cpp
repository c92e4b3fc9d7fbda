#include "modules/economy/reports/reportevaluation.h"
#include "tests/support/clinic/sampleclinic.h"
#include "tests/support/run/run.h"

// 200,000 lines with 300,000 items in a report of 30 rows and 12 columns: 2 s.
class BenchEconomyReport : public QObject {
    Q_OBJECT

private slots:
    void evaluatesAYear()
    {
        SampleClinic clinic;
        const SampleSession session(clinic, "siv");
        const QString counted = "WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n WHERE i + 1 < ?) ";
        clinic.Run(counted + "INSERT INTO TrMain (TrMainID, EcModuleID, EcCashRegID, TrSessionID, Number, TrDate, CreatedBy, EcPaymentType) "
                             "SELECT 100 + i, 1, 1, 1, 100 + i, TrDate, CreatedBy, 1 + i % 4 FROM n, TrMain WHERE TrMainID = 1", {100000});
        clinic.Run(counted + "INSERT INTO TrArticle (TrArticleID, EcModuleID, EcArticleID, EcUnitID, ArticleDate, Created, CreatedBy, TrMainID, SubFee) "
                             "SELECT 100 + i, 1, 101 + i % 5, 1, ArticleDate, Created, CreatedBy, 100 + i / 2, SubFee FROM n, TrArticle WHERE TrArticleID = 1", {200000});
        clinic.Run(counted + "INSERT INTO TrArticleItem (TrArticleID, SortOrder, EcItemID, SubFee) SELECT 100 + i % 200000, 1 + i / 200000, 1 + i % 3, 10000 FROM n", {300000});
        const IXMLEcReport definition = EconomyReportXML::NewEcReport();
        for (int i = 0; i < 42; ++i) {
            const IXMLConditionType condition = (i < 30 ? definition.RowCond() : definition.ColCond()).Add();
            InitEcReportCondition(condition, i, i + 1, true);
            if (i < 30) {
                condition.EcArticleID().Add(101 + i % 5);
                condition.EcPaymentType().Add(1 + i % 4);
            }
        }
        QBENCHMARK {
            QVERIFY(TEcReport(definition.OwnerDocument(), 1, {}).RunPeriod(Today().AddDays(-365), Today()) > 200000 * 12);
        }
    }
};

TEST_CLASS(BenchEconomyReport)
#include "economyreport.moc"
