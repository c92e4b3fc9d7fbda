#include "core/base/moduleid.h"
#include "core/facade/economy/ecadmin.h"
#include "core/facade/economy/ecreport.h"
#include "core/facade/editpatient.h"
#include "server/areas/economy/economy.h"
#include "tests/support/clinic/cashier.h"
#include "tests/support/clinic/operations.h"
#include "tests/support/clinic/twoworkstations.h"
#include "tests/support/run/run.h"

namespace {
const PatientID maria(515), karl(516), janis(517);
const TermID mistake(24001);
enum { cash = 1, invoice = 2, card = 3 };

Operations Economy()
{
    using E = IEcClient;
    Operations all;
    all.Add<IEcClient>(miEconomy,
        &E::GetEcModules, &E::GetEcModule, &E::GetCashRegisters, &E::GetCashRegister, &E::GetUnitCashRegisters, &E::GetUserCashRegisters,
        &E::GetCashRegisterEcUnits, &E::GetModuleEcUnits, &E::GetEcUnitOwners, &E::GetEcUnitUnits, &E::GetPaymentTypes, &E::GetRefundTypes,
        &E::GetCancellationTypes, &E::GetPriceLevels, &E::GetFeeCalculationList, &E::GetFeeCalculation, &E::GetArticles,
        &E::GetArticlesNotExcluded, &E::GetItems, &E::GetArticleItems, &E::GetArticleItemPrices, &E::GetArticleCategories,
        &E::GetCashRegisterCategories, &E::GetCashRegisterArticleCategories, &E::GetStructureArticles, &E::GetStructureArticleLines,
        &E::GetStructureArticleCategories, &E::NewArticle, &E::GetArticle, &E::SaveArticle, &E::AddArticleToCategory,
        &E::GetCashRegisterCodes, &E::GetCashRegisterCodeValues, &E::GetPaymentTypeCodeValues, &E::GetArticleCodeValues,
        &E::GetEcUnitCodeValues, &E::GetOwnerCodeValues, &E::GetUnitCodeValues, &E::GetItemCodes, &E::GetPatient, &E::GetPatientRelatives,
        &E::GetPatientEcCodes, &E::NewPatientPayingParty, &E::GetPatientPayingParty, &E::SavePatientPayingParty, &E::GetRebateStatus,
        &E::GetPatientFeeCategories, &E::SaveRebateStatus, &E::GetOpenSession, &E::GetLastSessionID, &E::GetNewSession, &E::GetSession,
        &E::SaveSession, &E::GetSessionsFrom, &E::GetNewSessionEvents, &E::GetSessionEvents, &E::GetCashRegisterEvents,
        &E::SaveSessionEvents, &E::GetSessionArticleSums, &E::GetPeriodArticleSums, &E::GetSessionCorrectionTotals,
        &E::GetSessionNumberRange, &E::NewTrArticle, &E::ReserveTrArticle, &E::SaveNewTrArticle, &E::GetTrArticle, &E::SaveTrArticle,
        &E::SaveTrArticles, &E::GetTrArticleItems,
        &E::GetTrArticleItemFuncs, &E::GetTrArticleCodeValues, &E::GetTrArticleItemCodeValues, &E::GetTrArticleItemCodes,
        &E::GetPendingArticles, &E::GetPatientsWithPendingArticles, &E::GetCompanyPendingArticles, &E::NewTrArticleDeletion,
        &E::SaveTrArticleDeletion, &E::GetNewTransaction, &E::SavePayment, &E::SaveRefund, &E::SaveCancellation, &E::GetNewInvoiceEvent,
        &E::SaveInvoiceEvent, &E::GetTransaction, &E::GetTransactionNumber, &E::GetTransactionArticles, &E::GetRefund, &E::GetCancellation,
        &E::GetPatientPayments, &E::GetPatientPaymentArticles, &E::GetCompanyInvoices, &E::GetTransactionList, &E::GetSummationTypes,
        &E::GetUnsummedSessions, &E::CreateModuleSummation, &E::CreateCashRegisterSummation, &E::GetSummations, &E::GetSummation,
        &E::GetSummationSessions, &E::GetSummationPaymentTotals, &E::GetSummationRefundTotals, &E::GetSummationCashEvents,
        &E::GetSummationOpeningSession, &E::GetFileExports, &E::SaveExportFile, &E::GetSummationExportLogs, &E::GetExportLog,
        &E::GetEcContracts, &E::GetEcContract, &E::GetModuleEcContractsByAddress, &E::GetContractEcUnits, &E::NewTrArticleWithClaim,
        &E::SaveNewTrArticleWithClaim, &E::SaveTrArticleClaim, &E::GetTrArticleClaimHead, &E::GetTrArticleClaim,
        &E::GetTrArticleClaimVersion, &E::GetTrArticleClaimVersions, &E::GetTrArticleClaims, &E::GetNewTrArticleClaims,
        &E::GetUnconfirmedTrArticleClaims, &E::SaveTrArticleClaimConfirmation, &E::GetPatientTrArticleClaims, &E::GetTrArticleForDiagnosis,
        &E::SaveTrArticleDiagnosis, &E::CreateTrClaimBasis, &E::GetTrClaimBasis, &E::GetTrClaimBases, &E::GetTrClaimBasisClaims);
    all.Add<IEcAdmin>(miEconomy, &IEcAdmin::GetItemTypes);
    all.Add<IEcClient>(miEconomy, &E::GetSessionArticles, &E::GetSessionArticleItems, &E::GetSessionItemTypes, &E::GetPeriodArticles, &E::GetPeriodArticleItems,
                       &E::GetPeriodItemTypes, &E::GetInvoiceArticles, &E::GetCompaniesWithInvoices, &E::GetCompaniesWithPendingArticles);
    using R = IEcReport;
    all.Add<IEcReport>(miEconomy, &R::GetSessionReportData, &R::GetPeriodReportData, &R::GetItems, &R::GetArticles, &R::GetItemTypes,
                       &R::NewReport, &R::GetReport,
                       &R::SaveReports, &R::GetStates, &R::GetCashRegisterUnits, &R::GetUnits, &R::GetUnitUsers, &R::GetReportList, &R::GetPrintDefinitions,
                       &R::GetCashRegisters, &R::GetTransactionLists, &R::GetPaymentLists);
    return all;
}

// "1;2|3;4"
QString Cells(Recordset rows, const QString &fields)
{
    QStringList lines;
    for (rows.First(); !rows.Eof(); rows.Next()) {
        QStringList cells;
        for (const QString &field : fields.split(' '))
            cells << rows.Value(field).toString();
        lines << cells.join(';');
    }
    return lines.join('|');
}
}

class TestEconomyServer : public QObject {
    Q_OBJECT
private slots:
    void everyOperationAsksWhoCallsAndRuns()
    {
        QCOMPARE(UnguardedOperations(Economy), "");
        SampleClinic clinic;
        const Ticket anna = clinic.Open();
        for (const Operation &operation : Economy())
            QVERIFY2(ErrorOf([&] { operation.work(anna, {.number = 1}); }) != erUndefined, qPrintable(operation.name));
    }

    void moneyIsWrittenOnlyAtOnesOwnRegister()
    {
        SampleClinic clinic;
        Cashier siv(clinic, "siv", 1), bo(clinic, "bo", 1);
        QCOMPARE(Cells(bo.ec->GetUnitCashRegisters(bo.ticket, UnitID(3)), "EcCashRegName"), "Kassa 2");
        QCOMPARE(ErrorOf([&] { bo.Open(); }), erInsufficientRights);
        bo.session = siv.Open();
        QCOMPARE(ErrorOf([&] { bo.Event(3, -100); }), erInsufficientRights);
        QCOMPARE(ErrorOf([&] { bo.Pay({7}, maria); }), erInsufficientRights);
        QCOMPARE(ErrorOf([&] { bo.Cancel(1); }), erInsufficientRights);
        QCOMPARE(ErrorOf([&] { bo.Close(); }), erInsufficientRights);
        bo.cashReg = 2;
        bo.Open();
        QCOMPARE(ErrorOf([&] { bo.Cancel(1); }), erOtherCashRegister);
    }

    void theCashIsCarriedOverOnce()
    {
        SampleClinic clinic;
        Cashier siv(clinic, "siv", 1);
        const int first = siv.Open();
        QCOMPARE(ErrorOf([&] { siv.Open(); }), erCashSessionOpen);
        for (const auto &[type, amount] : {std::pair(1, 0.0), {2, 300}, {8, 0}, {8, 0}, {3, -100}, {4, -0.5}, {103, 50}})
            siv.Event(type, amount);
        siv.Pay({7}, maria);
        siv.Pay({siv.Line(karl, 80)}, karl, card);
        siv.Event(6, 999);
        QCOMPARE(Cells(siv.ec->GetSessionEvents(siv.ticket, first), "EventType Amount"), "1;0|2;300|8;0|3;-100|4;-0.5|103;50|6;100|7;0");
        QCOMPARE(ErrorOf([&] { siv.Pay({siv.Line(karl, 80)}, karl); }), erCashSessionClosed);
        QCOMPARE(ErrorOf([&] { siv.Close(); }), erCashSessionClosed);

        const int second = siv.Open();
        Recordset stop = siv.ec->GetSession(siv.ticket, first);
        stop.Set("Stop", Now());
        stop.Post();
        siv.ec->SaveSession(siv.ticket, stop);
        QCOMPARE(Cells(siv.ec->GetSessionEvents(siv.ticket, second), "EventType Amount"), "1;0|2;299.5|101;50");
        QCOMPARE(Cells(siv.ec->GetSessionsFrom(siv.ticket, 1, Today()), "Diff ClosedByID"), "-0.5;15|0;");
    }

    void aLineIsPaidOnceAndByItsPatient()
    {
        SampleClinic clinic;
        Cashier siv(clinic, "siv", 1);
        siv.Open();
        QCOMPARE(ErrorOf([&] { siv.Pay({7}, karl); }), erPaymentUnchangeable);
        QCOMPARE(ErrorOf([&] { siv.Pay({7, 7}, maria); }), erPaymentUnchangeable);
        QCOMPARE(ErrorOf([&] { siv.Pay({9}, {}, invoice, AddressID(10)); }), erPaymentUnchangeable);      // it waits for another company
        QCOMPARE(ErrorOf([&] { siv.Pay({7}, {}, invoice, AddressID(21)); }), erPaymentUnchangeable);
        siv.Delete(8);
        QCOMPARE(ErrorOf([&] { siv.Pay({8, 9}, {}, invoice, AddressID(21)); }), erPaymentUnchangeable);
        Recordset line = siv.ec->GetTrArticle(siv.ticket, 7);

        const int payment = siv.Pay({7}, maria), billed = siv.Pay({9}, {}, invoice, AddressID(21));
        QCOMPARE(Cells(siv.ec->GetTransaction(siv.ticket, payment), "Number SubFee CreatedBy"), "5;100;100015");
        QCOMPARE(Cells(siv.ec->GetTransaction(siv.ticket, billed), "Number SubFee SubTax"), "6;252.5;50.5");
        QCOMPARE(Cells(siv.ec->GetPatientPaymentArticles(siv.ticket, 1, janis), "ArticleName AddressID"), "Intyg;21");
        clinic.Run("UPDATE Patient SET CodeNumberType = 'B', CodeNumber = 'xxxxxxxxxxxxxxxx' WHERE PatientID = 517");
        QCOMPARE(Cells(siv.ec->GetTransactionArticles(siv.ticket, billed), "CodeNumber"), "1975-04-02");       // tells two newborns apart
        QVERIFY(siv.ec->GetPatientsWithPendingArticles(siv.ticket, 1).IsEmpty());
        QCOMPARE(ErrorOf([&] { siv.Pay({7}, maria); }), erPaymentUnchangeable);
        QCOMPARE(ErrorOf([&] { siv.Delete(7); }), erPaymentUnchangeable);
        line.Set("AddressID", 21);
        line.Post();
        QCOMPARE(ErrorOf([&] { siv.ec->SaveTrArticle(siv.ticket, line); }), erPaymentUnchangeable);
    }

    // Karl Persson is registered twice (516 and 519).
    void whoIsRegisteredTwiceOwesUnderBothNumbers()
    {
        SampleClinic clinic;
        Cashier siv(clinic, "siv", 1), karin(clinic, "karin", 3);
        siv.Open();
        const PatientID karlsDouble(519);
        const int fee = siv.Line(karlsDouble, 300);
        karin.Open();
        karin.Pay({std::get<0>(karin.Claim(karlsDouble, 0, 800))}, karlsDouble);
        clinic.Run("INSERT INTO TrRebateStatus (TrRebateStatusID, PatientID, EcModuleID, EcItemID, FuncID, Data) VALUES (50, 519, 1, 3, 1, 'FK-1')");
        for (const PatientID patient : {karl, karlsDouble}) {
            QCOMPARE(Cells(siv.ec->GetPendingArticles(siv.ticket, 1, patient), "TrArticleID"), QString::number(fee));
            QCOMPARE(siv.ec->GetPatientTrArticleClaims(karin.ticket, UserID(14), patient).RecordCount(), 2);
            QVERIFY(siv.ec->GetRebateStatus(siv.ticket, 1, patient).Locate("Data", "FK-1"));
            Recordset passes = siv.ec->GetPatientFeeCategories(siv.ticket, patient, 1);
            QVERIFY(passes.RecordCount() > 1);
            for (passes.First(); !passes.Eof(); passes.Next())      // those of both registrations stand in one list
                passes.Set("New", true);
            siv.ec->SaveRebateStatus(siv.ticket, passes);
        }
        const int payment = siv.Pay({fee}, karl);
        QVERIFY(siv.ec->GetPendingArticles(siv.ticket, 1, karlsDouble).IsEmpty());
        QVERIFY(siv.ec->GetPatientPayments(siv.ticket, 1, karlsDouble).Locate("TrMainID", payment));
        QVERIFY(siv.ec->GetPatientPaymentArticles(siv.ticket, 1, karl).Locate("TrMainID", payment));
        CoEditPatient::CreateRemote("localhost")->RemoveDoubleRegistration(siv.ticket, karlsDouble);
        QCOMPARE(ErrorOf([&] { siv.Pay({siv.Line(karlsDouble, 300)}, karl); }), erPaymentUnchangeable);
    }

    void aClaimNamesWhoThePatientIsKnownToBe()
    {
        SampleClinic clinic;
        Cashier karin(clinic, "karin", 3);
        const PatientID karlsDouble(519);           // has no number
        const auto newest = [](const Recordset &claims) { return Cells(claims, "PatientID StoredNumber").section('|', -1); };
        const auto fresh = [&] { return karin.ec->GetNewTrArticleClaims(karin.ticket, 1, Today()); };
        karin.Open();
        const auto [line, claim, level] = karin.Claim(karlsDouble, 0, 800);
        karin.Pay({line}, karlsDouble);
        QCOMPARE(newest(fresh()), "519;19510630T055");
        const int basis = karin.ClaimBasis();

        // He was somebody else. What the funder has stays as it was told, and is taken back under the same number.
        CoEditPatient::CreateRemote("localhost")->RemoveDoubleRegistration(karin.ticket, karlsDouble);
        QCOMPARE(newest(karin.ec->GetTrClaimBasisClaims(karin.ticket, basis)), "519;19510630T055");
        karin.Claim(karlsDouble, 0, 700, claim);
        QCOMPARE(Cells(fresh(), "Cancelled StoredNumber"), "1;19510630T055|0;");
    }

    void aCorrectionTakesTheMoneyFromWhereItWent()
    {
        SampleClinic clinic;
        Cashier siv(clinic, "siv", 1);
        const int session = siv.Open(), cancellation = siv.Cancel(2);
        const auto sum = [&](int kind) { return Cells(siv.ec->GetSessionArticleSums(siv.ticket, session, kind, UserID(15), {}), "SubFee SubTax"); };
        QCOMPARE(sum(cash), "0;0");
        QCOMPARE(sum(card), "-252.5;-50.5");
        for (const int undone : {2, 3, cancellation})
            QCOMPARE(ErrorOf([&] { siv.Cancel(undone); }), erPaymentUnchangeable);
        siv.ec->SaveRefund(siv.ticket, siv.Head({}, cash), siv.Links({siv.Line(karl, -300)}), 1, mistake, {});
        siv.Cancel(siv.Pay({7}, maria));

        const QString totals = "ccSameSession ccInOtherSession ccByOtherSession rCount rSubFee";
        QCOMPARE(Cells(siv.ec->GetSessionCorrectionTotals(siv.ticket, session), totals), "1;0;1;1;300");
        QCOMPARE(Cells(siv.ec->GetSessionCorrectionTotals(siv.ticket, 1), totals), "0;1;0;1;100");
        QCOMPARE(Cells(siv.ec->GetPatientPayments(siv.ticket, 1, karl),
                       "Number CancellationTypeID_Canceled CancellationTypeID_CanceledBy RefundTypeID_Refunded RefundTypeID_RefundedBy"),
                 "1;;;;24001|2;;24101;;|5;24101;;;|6;;;24001;");
        QCOMPARE(Cells(siv.ec->GetPatientPaymentArticles(siv.ticket, 1, karl), "SubFee"), "300|252.5|-300");
        const auto [payments, lines] = siv.ec->GetTransactionList(siv.ticket, 1, Today().AddDays(-1), Today().AddDays(-1), 0);
        QCOMPARE(Cells(payments, "Number Initial"), "1;SN|2;SN|3;SN|4;SN");
        QCOMPARE(payments.Date("TrDateFloor"), Today().AddDays(-1));
        QCOMPARE(Cells(lines, "StatusItemName SubFee"), "Vuxen;300|Vuxen;252.5|Vuxen;100|Vuxen;-100");
    }

    void aSessionIsSummedOnce()
    {
        SampleClinic clinic;
        Cashier siv(clinic, "siv", 1);
        const auto sum = [&](int day) { return siv.Summation(Today().AddDays(day)); };
        siv.Open();
        siv.Pay({7}, maria);
        QCOMPARE(sum(-2), 0);
        QCOMPARE(sum(0), 10000);
        QCOMPARE(Cells(siv.ec->GetSummationPaymentTotals(siv.ticket, 10000), "EcPaymentType SubFee SubTax"), "1;300;0|3;252.5;50.5");
        QCOMPARE(sum(0), 0);
        siv.Close();
        QCOMPARE(siv.Summation(2), 0);
        QCOMPARE(sum(0), 10001);
        Cashier karin(clinic, "karin", 3);
        QCOMPARE(ErrorOf([&] { siv.ec->CreateTrClaimBasis(siv.ticket, 1, Today(), {5}); }), erNoReadAccess);      // she works at none of its registers
        QCOMPARE(karin.ClaimBasis(), 10002);        // the plug-ins would take 10000 for the summation
        QCOMPARE(Cells(siv.ec->GetSummationOpeningSession(siv.ticket, 1, 10001, 1), "TrSessionID"), "1");
        QVERIFY(siv.ec->GetSummationOpeningSession(siv.ticket, 1, 10000, 1).IsEmpty());

        const auto store = [&](int summation) { return siv.ec->SaveExportFile(siv.ticket, 1, summation, "Fil", "a;b"); };
        QCOMPARE(store(10000), store(10000));
        QCOMPARE(ErrorOf([&] { store(10002); }), erNoRecordAffected);
    }

    void aClaimGoesThroughItsVersionsAndBases()
    {
        SampleClinic clinic;
        Cashier karin(clinic, "karin", 3);
        IEcClient &ec = *karin.ec;
        const auto used = [&] { return Cells(ec.GetEcContract(karin.ticket, 1), "AckReimbursement CurrentReimbLevel"); };
        const auto fresh = [&] { return Cells(ec.GetNewTrArticleClaims(karin.ticket, 1, Today()), "TrArticleClaimID Version ClaimedComp Cancelled"); };
        const auto confirm = [&](int claim, int version) {
            Recordset row = ec.GetTrArticleClaim(karin.ticket, claim, version);
            row.Set("ConfirmedBy", 14);
            row.Post();
            return ErrorOf([&] { ec.SaveTrArticleClaimConfirmation(karin.ticket, row); });
        };
        karin.Open();
        const auto [line, claim, level] = karin.Claim(janis, 100, 50000, 0, true);
        QCOMPARE(Cells(level, "EcContractID CurrentReimbLevel"), "1;2");
        QCOMPARE(fresh(), "1;1;800;0|2;1;500;0");
        karin.Pay({line}, janis);
        QCOMPARE(ErrorOf([&] { karin.Claim(maria, 0, 500, 1); }), erPaymentUnchangeable);
        clinic.Run("UPDATE TrArticle SET DiagnoseCode = 'M17', DiagnoseName = 'Gonartros' WHERE TrArticleID = 5");
        QCOMPARE(Cells(ec.GetTrArticleForDiagnosis(karin.ticket, std::get<0>(karin.Claim(karl, 0, 500, 1))), "DiagnoseCode DiagnoseName"), "M17;Gonartros");
        QCOMPARE(used(), "74700;2");
        QCOMPARE(confirm(1, 1), erClaimNotLastVersion);
        QVERIFY(ec.GetPendingArticles(karin.ticket, 2, karl).IsEmpty());
        QCOMPARE(Cells(ec.GetPatientTrArticleClaims(karin.ticket, UserID(14), karl), "Version EcContractName EcModuleName"), "2;Region Norr;Avtalet");
        QVERIFY(ec.GetPatientTrArticleClaims(karin.ticket, UserID(12), karl).IsEmpty());

        QCOMPARE(karin.ClaimBasis(), 10000);
        QCOMPARE(fresh(), QString("%1;1;49900;0").arg(claim));
        QCOMPARE(karin.ClaimBasis(), 0);
        QCOMPARE(confirm(1, 2), erClaimReported);
        karin.Claim(karl, 0, 700, 1);
        QCOMPARE(fresh(), QString("1;2;500;1|1;3;700;0|%1;1;49900;0").arg(claim));
        karin.Cancel(5);
        karin.Cancel(ec.GetTrArticle(karin.ticket, line).Int("TrMainID"));
        QCOMPARE(used(), "24200;1");
        QCOMPARE(ErrorOf([&] { karin.Claim(karl, 0, 800, 1); }), erClaimPaymentCanceled);
        QCOMPARE(fresh(), "1;2;500;1");
        QCOMPARE(karin.ClaimBasis(), 10001);
        QCOMPARE(fresh(), "");
        QCOMPARE(Cells(ec.GetTrClaimBasisClaims(karin.ticket, 10000), "TrArticleClaimID Cancelled"), "1;0|2;0");
        QCOMPARE(Cells(ec.GetTrClaimBasisClaims(karin.ticket, 10001), "TrArticleClaimID Cancelled"), "1;1");
    }

    void aSentClaimIsTakenBackWithItsFee()
    {
        SampleClinic clinic;
        Cashier karin(clinic, "karin", 3);
        karin.Open();
        karin.ClaimBasis();
        karin.ec->SaveRefund(karin.ticket, karin.Head({}, 1), karin.Links({karin.Line(maria, 0)}), 6, TermID(24001), {});
        QCOMPARE(karin.ClaimBasis(), 10001);
    }

    void aCancellationWithdrawsTheClaimsOfEveryAgreement()
    {
        SampleClinic clinic;
        Cashier karin(clinic, "karin", 3);
        karin.Open();
        clinic.Run("INSERT INTO EcContract (EcContractID, EcModuleID, Name, CurrentReimbLevel, AckReimbursement, Active) "
                   "VALUES (2, 2, 'Region Syd', 1, 5000000, 1)");
        const auto [first, firstClaim, level] = karin.Claim(karl, 100, 800);
        const auto [second, secondClaim, sameLevel] = karin.Claim(karl, 100, 500);
        clinic.Run("UPDATE TrArticleClaim SET EcContractID = 2 WHERE TrArticleClaimID = ?", {secondClaim});
        const int payment = karin.Pay({first, second}, karl);
        const auto [levels, cancellation] = karin.ec->SaveCancellation(karin.ticket, karin.Head({}, 1), payment, TermID(24101));
        QCOMPARE(Cells(levels, "EcContractID CurrentReimbLevel"), "1;1|2;1");
        QCOMPARE(Cells(karin.ec->GetEcContract(karin.ticket, 1), "AckReimbursement") + ' '
                 + Cells(karin.ec->GetEcContract(karin.ticket, 2), "AckReimbursement"), "25500 0");
        QVERIFY(karin.ec->GetNewTrArticleClaims(karin.ticket, 2, Today()).IsEmpty());
    }

    void aClaimWhosePaymentFailedCountsOnceOrNotAtAll()
    {
        SampleClinic clinic;
        Cashier karin(clinic, "karin", 3);
        const auto [line, claim, level] = karin.Claim(karl, 0, 800);
        const Recordset row = karin.ec->GetTrArticleClaim(karin.ticket, claim, 1);
        QVERIFY(std::get<1>(karin.ec->SaveTrArticleClaim(karin.ticket, row, 1, line, claim)).IsEmpty());
        QCOMPARE(ErrorOf([&] { karin.ec->SaveTrArticleClaim(karin.ticket, row, 1, line, 0); }), erPaymentUnchangeable);
        karin.Delete(line);
        QCOMPARE(Cells(karin.ec->GetEcContract(karin.ticket, 1), "AckReimbursement"), "25000");
    }

    void theDiagnosisOfAClaimIsItsCareProviders()
    {
        SampleClinic clinic;
        const auto read = [&](const char *login) {
            const Cashier cashier(clinic, login, 3);
            return ErrorOf([&] { cashier.ec->GetTrArticleForDiagnosis(cashier.ticket, 5); });
        };
        const auto save = [&](const char *login, const char *code) {
            const Cashier cashier(clinic, login, 3);
            Recordset line = cashier.ec->GetTrArticleForDiagnosis(cashier.ticket, 5);
            line.Set("DiagnoseCode", code);
            line.Post();
            return ErrorOf([&] { cashier.ec->SaveTrArticleDiagnosis(cashier.ticket, line, false); });
        };
        QCOMPARE(save("siv", "M17"), -1);
        QCOMPARE(save("karin", "M16"), -1);
        QCOMPARE(read("karin"), -1);
        QCOMPARE(read("siv"), erNoReadAccess);
        const Cashier siv(clinic, "siv", 3), karin(clinic, "karin", 3);
        Recordset seen = siv.ec->GetTrArticleForDiagnosis(siv.ticket, 6);       // one without, changed to look like the other
        seen.Set("TrArticleID", 5);
        seen.Set("DiagnoseCode", "M17");
        seen.Post();
        QCOMPARE(ErrorOf([&] { siv.ec->SaveTrArticleDiagnosis(siv.ticket, seen, false); }), erPaymentUnchangeable);
        QVERIFY(!siv.ec->GetTransactionArticles(siv.ticket, 5).HasField(u"DiagnoseCode"));
        QCOMPARE(Cells(siv.ec->GetTrArticleClaims(siv.ticket, 1, {}, Today()), "TrArticleClaimID DiagnoseCode"), "1;|2;");
        QCOMPARE(Cells(karin.ec->GetNewTrArticleClaims(karin.ticket, 1, Today()), "TrArticleClaimID DiagnoseCode"), "1;M16|2;");
        QCOMPARE(ErrorOf([&] { siv.ec->GetNewTrArticleClaims(siv.ticket, 1, Today()); }), erNoReadAccess);
    }

    void articlesAreComposedByThoseWhoMay()
    {
        SampleClinic clinic;
        const auto save = [&](const char *login, const char *code) {
            const Cashier cashier(clinic, login, 1);
            auto [article, items] = cashier.ec->NewArticle(cashier.ticket);
            AddRow(article, {{"Name", "Ny"}, {"EcModuleID", 1}, {"EcArticleCode", code}});
            AddRow(items, {{"EcItemID", 1}, {"SortOrder", 1}});
            return ErrorOf([&] { cashier.ec->SaveArticle(cashier.ticket, article, items); });
        };
        QCOMPARE(save("siv", "Å1"), -1);
        QCOMPARE(save("siv", "å1"), erArticleExists);
        clinic.Run("UPDATE EcModule SET Settings = '<S><ShowLiable>true</ShowLiable><AdminLevelForConfigureMode>1</AdminLevelForConfigureMode></S>'");
        QCOMPARE(save("siv", "2"), erAdminRightsRequired);
        QCOMPARE(save("nils", "2"), -1);
    }

    // The faster one has written and waits with his commit until the slower one stands behind him.
    void ofTwoWorkstationsOneIsFirst()
    {
        if (qgetenv("ZRK_TEST_STORE") != "postgres")
            return;         // the other store lets one write at a time
        SampleClinic clinic;
        Cashier siv(clinic, "siv", 1), anna(clinic, "anna", 1);
        const auto race = [&](const std::function<void(Call &)> &faster, const std::function<void()> &slower) {
            int error = 0;
            WhileAnotherWrites(clinic, siv.ticket, miEconomy, [&](Call &call) { call.Alone("Economy"), faster(call); }, [&] { error = ErrorOf(slower); });
            return error;
        };
        Recordset session = siv.ec->GetNewSession(siv.ticket);
        AddRow(session, {{"EcCashRegID", 1}});
        QCOMPARE(race([&](Call &call) { siv.session = economy::SaveSession(call, session); }, [&] { anna.Open(); }), erCashSessionOpen);
        anna.session = siv.session;

        const Recordset head = siv.Head(maria, cash), pending = siv.Links({7}), back = siv.Links({siv.Line(karl, -300)});
        QCOMPARE(race([&](Call &call) { economy::SavePayment(call, head, pending, {}, {}); }, [&] { anna.Pay({7}, maria); }), erPaymentUnchangeable);
        const Recordset again = anna.Links({anna.Line(karl, -300)});
        QCOMPARE(race([&](Call &call) { economy::SaveRefund(call, head, back, 1, mistake); },
                      [&] { anna.ec->SaveRefund(anna.ticket, head, again, 1, mistake, {}); }), erPaymentUnchangeable);

        // A payment that meets the closing is in the next balance, or refused.
        const Recordset late = siv.Links({siv.Line(maria, 40)});
        QCOMPARE(race([&](Call &call) { economy::SavePayment(call, head, late, {}, {}); }, [&] { anna.Close(); }), -1);
        siv.session = anna.Open();
        QCOMPARE(Cells(anna.ec->GetSessionEvents(anna.ticket, anna.session), "EventType Amount"), "1;0|2;140");
        const int tooLate = anna.Line(maria, 40);
        Recordset closing = siv.Events(6, 0);
        QCOMPARE(race([&](Call &call) { economy::SaveEvents(call, closing); }, [&] { anna.Pay({tooLate}, maria); }), erCashSessionClosed);
        siv.session = anna.Open();
        closing = siv.Events(6, 0);
        QCOMPARE(race([&](Call &call) { economy::SaveEvents(call, closing); }, [&] { anna.Close(); }), erCashSessionClosed);

        int second = -1;
        const QList<int> closed = anna.UnsummedSessions();
        race([&](Call &call) { economy::CreateSummation(call, 1, 0, Today(), 1, closed); }, [&] { second = anna.Summation(); });
        QCOMPARE(std::exchange(second, -1), 0);
        Cashier karin(clinic, "karin", 3);
        race([&](Call &call) { economy::CreateClaimBasis(call, 1, Today(), {5, 6}); }, [&] { second = karin.ClaimBasis(); });
        QCOMPARE(second, 0);
    }
};

TEST_CLASS(TestEconomyServer)
#include "economyserver.moc"
