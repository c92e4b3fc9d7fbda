#include "modules/national_billing/bills/dkarticles.h"
#include "modules/national_billing/bills/dkmessages.h"
#include "modules/national_billing/bills/dkprint.h"
#include "tests/modules/national_billing/dkdesk.h"

namespace {
const QString counted = "WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n WHERE i + 1 < ?) ";
}

class BenchDanishBilling : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModuleDataClass<TZVEconomyDkData>(); }

    // 20,000 articles with 30,000 codes, within a second.
    void listsAFeeSchedule()
    {
        DanishDesk desk;
        auto *const list = desk.Run<TfrmEconomyDkMyWorkArticles>("mcOverView;-1:Module|Articles");
        desk.clinic.Run(counted + "INSERT INTO EDkArticle (ArticleNr, ArticleNrFold, InconvenienceCode, SpecialityType, SpecialityNr, ArticleGroup, MainArticle, Local, PatientFee) "
                                  "SELECT 10000 + i, 10000 + i, '000', 'SPC', '58', 'P', 'J', 'N', 2000000 FROM n", {20000});
        desk.clinic.Run(counted + "INSERT INTO EDkArticleCode (ArticleNr, InconvenienceCode, SpecialityType, SpecialityNr, ArticleCode, ArticleCodeFold, ArticleText, ArticleTextFold) "
                                  "SELECT 10000 + i % 20000, '000', 'SPC', '58', i, i, 'Attest', 'attest' FROM n", {30000});
        QBENCHMARK {
            list->Refresh();
            list->grab();
        }
        QCOMPARE(list->TreeList->GetRowCount(), 20005);
    }

    // 3,000 bills with 15,000 lines, within two seconds.
    void writesACollectiveBill()
    {
        DanishDesk desk;
        desk.clinic.Run(counted + "INSERT INTO EDkBill (EDkBillID, PatientID, AgreementID, Responsible, BillDate, InconvenienceCode, SpecialityType, SpecialityNr, Closed, Created, CreatedBy) "
                                  "SELECT 100 + i, 601 + i % 100, 1, Responsible, BillDate, '000', 'SPC', '58', Closed, Created, CreatedBy FROM n, EDkBill WHERE EDkBillID = 1", {3000});
        desk.clinic.Run(counted + "INSERT INTO EDkPatientArticle (EDkPatientArticleID, EDkBillID, SortOrder, ArticleNr, ArticleText, DataDate, Quantity, Reimbursement, Responsible, Created, CreatedBy) "
                                  "SELECT 100 + i, 100 + i / 5, i % 5, 2101, ArticleText, DataDate, 1, Reimbursement, Responsible, Created, CreatedBy "
                                  "FROM n, EDkPatientArticle WHERE EDkPatientArticleID = 1", {15000});
        QBENCHMARK {
            const DkBillData data = TEconomyDk::GetCollectiveBillData(Ask(&IEDkClient::CreateCollectiveBill, QDate(2024, 6, 3), QDate(2024, 6, 9), 1));
            QCOMPARE(ComputeCollectiveBillStatistics(data).totalBillsCount, 3003);
            QCOMPARE(BuildCollectiveBillMessage(data).count("<DkArticle>"), 15003);
        }
    }
};

TEST_CLASS(BenchDanishBilling)
#include "danishbilling.moc"
