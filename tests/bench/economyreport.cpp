#include "modules/economy/reports/reportevaluation.h"
#include "modules/economy/session/economyfunctions.h"
#include "tests/support/clinic/sampleclinic.h"
#include "tests/support/run/run.h"

// A year of a large clinic: 200,000 lines with 300,000 items.
class BenchEconomyReport : public QObject {
    Q_OBJECT

    std::unique_ptr<SampleClinic> clinic_;
    std::unique_ptr<SampleSession> session_;

private slots:
    void initTestCase()
    {
        clinic_ = std::make_unique<SampleClinic>();
        session_ = std::make_unique<SampleSession>(*clinic_, "siv");
        SampleClinic &clinic = *clinic_;
        const QString counted = "WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n WHERE i + 1 < ?) ";
        clinic.Run(counted + "INSERT INTO TrMain (TrMainID, EcModuleID, EcCashRegID, TrSessionID, Number, TrDate, CreatedBy, EcPaymentType) "
                             "SELECT 100 + i, 1, 1, 1, 100 + i, TrDate, CreatedBy, 1 + i % 4 FROM n, TrMain WHERE TrMainID = 1", {100000});
        clinic.Run(counted + "INSERT INTO TrArticle (TrArticleID, EcModuleID, EcArticleID, EcUnitID, ArticleDate, Created, CreatedBy, TrMainID, SubFee) "
                             "SELECT 100 + i, 1, 101 + i % 5, 1, ArticleDate, Created, CreatedBy, 100 + i / 2, SubFee FROM n, TrArticle WHERE TrArticleID = 1", {200000});
        clinic.Run(counted + "INSERT INTO TrArticleItem (TrArticleID, SortOrder, EcItemID, SubFee) "
                             "SELECT 100 + i % 200000, 1 + i / 200000, 1 + i % 3, 10000 FROM n", {300000});
    }
    void cleanupTestCase()
    {
        session_.reset();
        clinic_.reset();
    }

    void thirtyRowsAndTwelveColumns()       // 2 s
    {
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

    // The report of a period asks for each article by itself, here one of 200: 1 ms.
    void oneArticleOfAPeriod_data()
    {
        QTest::addColumn<int>("days");
        for (const int days : {1, 31, 365})
            QTest::addRow("%d days", days) << days;
        clinic_->Run("INSERT INTO EcArticle (EcArticleID, EcModuleID, Name, Active) WITH RECURSIVE n(i) AS (SELECT 1000 UNION ALL SELECT i + 1 FROM n WHERE i < 1199) "
                     "SELECT i, 1, 'Artikel', 1 FROM n");
        clinic_->Run("UPDATE TrArticle SET EcArticleID = 1000 + TrArticleID % 200");
        clinic_->Run("UPDATE TrMain SET TrDate = STRFTIME('%Y-%m-%dT%H:%M:%f', ?, '-' || (TrMainID % 365) || ' days')", {Now()});
    }
    void oneArticleOfAPeriod()
    {
        QFETCH(const int, days);
        int article = 1000;
        QBENCHMARK { ReadPeriodArticleSums({1000 + ++article % 200}, Today().AddDays(1 - days), Today()); }
    }
};

TEST_CLASS(BenchEconomyReport)
#include "economyreport.moc"
