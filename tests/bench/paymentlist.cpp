#include "controls/lists/treelist.h"
#include "modules/economy/accounting/sessionlist.h"
#include "tests/support/clinic/sampleclinic.h"
#include "tests/support/run/run.h"

// A year of a large clinic: 60,000 payments with 150,000 lines.
class BenchPaymentList : public QObject {
    Q_OBJECT

private slots:
    void showsAYear()
    {
        SampleClinic clinic;
        const SampleSession session(clinic, "siv");
        const QString counted = "WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n WHERE i + 1 < ?) ";
        clinic.Run(counted + "INSERT INTO TrMain (TrMainID, EcModuleID, EcCashRegID, TrSessionID, Number, TrDate, CreatedBy, EcPaymentType, PatientID, SubFee) "
                             "SELECT 100 + i, 1, 1, 1, 100 + i, TrDate, CreatedBy, 1 + i % 4, 601 + i % 100, SubFee FROM n, TrMain WHERE TrMainID = 1", {60000});
        clinic.Run(counted + "INSERT INTO TrArticle (TrArticleID, EcModuleID, EcArticleID, EcUnitID, ArticleName, ArticleDate, Created, CreatedBy, PatientID, TrMainID, SubFee) "
                             "SELECT 100 + i, 1, 101, 1, ArticleName, ArticleDate, Created, CreatedBy, 601 + i % 100, 100 + i % 60000, SubFee "
                             "FROM n, TrArticle WHERE TrArticleID = 1", {150000});
        TFrameSessionList list(1, nullptr, LoadEcModuleCommonSettings(1));
        list.resize(1024, 700);
        QBENCHMARK {
            list.LoadList({.mode = SessionListQuery::Period, .fromDate = Today().AddDays(-365), .toDate = Today()});
            list.grab();
        }
        QCOMPARE(list.findChild<TZVTreeList *>("cxGridPayments")->GetRowCount(), 60004);
    }
};

TEST_CLASS(BenchPaymentList)
#include "paymentlist.moc"
