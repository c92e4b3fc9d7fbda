#include "core/base/amount.h"
#include "core/facade/economy/ecreport.h"
#include "tests/support/clinic/cashier.h"
#include "tests/support/run/run.h"

// Who may call these operations is tested with those of the cash register.
class TestEconomyReportServer : public QObject {
    Q_OBJECT

private slots:
    void theSelectionNarrowsTheLines()
    {
        SampleClinic clinic;
        clinic.Run("UPDATE TrMain SET State = CASE WHEN TrMainID = 2 THEN 'Södra länet' ELSE '' END");
        Cashier anna(clinic, "anna", 2);
        anna.Open();
        anna.Cancel(anna.Pay({8}, {}, 2, AddressID(21)));
        const auto statuses = [&](const EcReportSelection &who, DateTime to = Today()) {
            QStringList found;
            for (Recordset rows = CoEcReport::CreateRemote("localhost")->GetPeriodReportData(anna.ticket, 1, Today().AddDays(-1), to, who)[0]; !rows.Eof(); rows.Next())
                found << rows.Text("EcArticleID") + ':' + rows.Text("CancelRefundStatus");
            return found.join(' ');
        };
        QCOMPARE(statuses({}, Today().AddDays(-1)), "101:0 103:0 104:1 104:2");
        QCOMPARE(statuses({.cashiers = {12}}), "201:4 201:8");
        QCOMPARE(statuses({.cashRegisters = {2}, .companies = {21}}), "201:4 201:8");
        QCOMPARE(statuses({.ecUnits = {2}, .careProviders = {12}, .units = {3}}), "103:0");
        clinic.Run("UPDATE TrArticle SET UnitID = NULL WHERE TrArticleID > 2");
        clinic.Run("UPDATE TrMain SET UnitID = 4 WHERE TrMainID = 4");          // the refund of 3
        QCOMPARE(statuses({.units = {3}}, Today().AddDays(-1)), "101:0 103:0 104:1 104:2");
        QCOMPARE(statuses({.includedStates = {"SÖDRA LÄNET"}}), "103:0");
        QCOMPARE(statuses({.cashiers = {15}, .excludedStates = {"SÖDRA LÄNET"}}), "101:0 104:1 104:2");
        QCOMPARE(statuses({.careProviders = {13}}) + statuses({.units = {4}}) + statuses({.includedStates = {"Månen"}}), "");

        Cashier siv(clinic, "siv", 1);
        siv.Open();
        siv.Cancel(2);
        QCOMPARE(statuses({.includedStates = {"SÖDRA LÄNET"}}), "103:4 103:8");

        const auto reports = CoEcReport::CreateRemote("localhost");
        const auto [payments, lines] = reports->GetTransactionLists(anna.ticket, {2, 7});
        QVERIFY(payments.RecordCount() == 1 && lines.RecordCount() == 1 && lines.Int("TrArticleID") == 2);
    }

    void shortAndLongPeriodsAreSummedAlike()
    {
        SampleClinic clinic;
        Cashier anna(clinic, "anna", 2);
        clinic.Run("UPDATE TrMain SET TrDate = ? WHERE TrSessionID <> 1", {Today().AddDays(-400)});
        for (const int days : {1, 365}) {
            const Recordset sums = anna.ec->GetPeriodArticleSums(anna.ticket, Today().AddDays(-days), Today().AddDays(-1), 0, UserID(), {103, 104});
            QCOMPARE(sums.Int("TrArticleCount"), 3);
            QCOMPARE(sums.Get<Amount>("SubFee").ToDouble(), 252.5);
        }
    }
};

TEST_CLASS(TestEconomyReportServer)
#include "economyreportserver.moc"
