#include "modules/economy/invoices/companyinvoice.h"
#include "modules/economy/module/economy_data.h"
#include "tests/support/casebooks.h"
#include "tests/support/run/run.h"

// A company with 2,000 invoices of three lines each: 2 s.
class BenchCompanyInvoices : public QObject {
    Q_OBJECT

    std::unique_ptr<CaseBooks> desk_;
    QPointer<TfrmEconomyCompanyInvoice> frame_;

private slots:
    void initTestCase()
    {
        RegisterModuleDataClass<TZVEconomyData>();
        desk_ = std::make_unique<CaseBooks>();
        Store &store = desk_->clinic.store;
        store.Begin(true);
        for (int i = 100; i < 2100; ++i) {
            store.Insert("TrMain", {{"TrMainID", i}, {"EcModuleID", 1}, {"EcCashRegID", 1}, {"TrSessionID", 1}, {"Number", i}, {"TrDate", Today().AddDays(-i)},
                                    {"CreatedBy", 100015}, {"EcPaymentType", 2}, {"AddressID", 22}, {"SubFee", 27000000}});
            for (int line = 0; line < 3; ++line)
                store.Insert("TrArticle", {{"TrArticleID", 3 * i + line}, {"TrMainID", i}, {"EcModuleID", 1}, {"EcArticleID", 201},
                                           {"ArticleName", "Hälsokontroll"},
                                           {"ArticleDate", Today().AddDays(-i)}, {"CreatedBy", 100015},
                                           {"PatientID", 601 + (i + line) % 120}, {"AddressID", 22},
                                           {"SubFee", 9000000}});
        }
        store.Commit();
        desk_->Show(0, 0);
    }

    void openTheCompany()
    {
        if (frame_) {       // of the warm-up: the command would only bring it to the front
            frame_->CloseFrame();
            QTRY_VERIFY(!frame_);
        }
        QBENCHMARK_ONCE {
            frame_ = desk_->Open<TfrmEconomyCompanyInvoice>(EconomyCommand("CompanyInvoice", {{"EcModuleID", "1"}, {"AddressID", "22"}}));
        }
        QCOMPARE(frame_->findChild<TZVTreeList *>()->GetRowCount(), 8001);
    }
};

TEST_CLASS(BenchCompanyInvoices)
#include "manyinvoices.moc"
