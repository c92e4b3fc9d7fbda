#include "core/base/dates.h"
#include "core/facade/editpatient.h"
#include "core/session/ask.h"
#include "modules/economy/session/corrections.h"
#include "modules/economy/session/trrefund.h"
#include "tests/modules/economy/registerdesk.h"
#include "tests/support/run/run.h"

namespace {
using Desk = RegisterDesk;
const PatientID karl(516);

TThisEcSession At(int cashReg)
{
    TThisEcSession session;
    SelectCashRegister(session, cashReg);
    session.OpenSession();
    return session;
}

// To colleagues, not to who gets the receipt
void SayWhy(QWidget &dialog)
{
    QVERIFY(Type(dialog, "cxMemoComment", "Bråkar alltid"));
    Desk::OK(dialog);
}
}

class TestTransactions : public QObject {
    Q_OBJECT

private slots:
    void theVatOfALineIsInWholeOre()
    {
        TTrArticle line;
        line.taxPercentage = 12;
        line.SetItems({{.ecItemID = 1, .fee = Amount(10)}, {.ecItemID = 2, .fee = Amount(10)}},
                      {{.ecItemID = 3, .fee = Amount(10), .parentEcItemID = 2}, {.ecItemID = 4, .fee = Amount(99), .parentEcItemID = 7}});
        QCOMPARE(line.fee.Count(), 300000);
        QCOMPARE(line.tax.Count(), 32100);
    }

    void aReceiptTellsOfFreePassesAndJourneys()
    {
        QCOMPARE(FormatItemFunctionValue(ifFreePass, "N:FK-TY:1TY:2011TM:3TD:9"), "FK-TY:1 To: " + DateToDisplayString(false, QDate(2011, 3, 9)));
        QCOMPARE(FormatItemFunctionValue(ifFreePass, "N:FK-1TY:0TM:0TD:0"), "FK-1");
        QCOMPARE(FormatItemFunctionValue(ifKilometres, " 12"), "12 km");
    }

    void eachUserJoinsASessionOnce()
    {
        Desk d("anna");
        Cashier bo(d.desk.clinic, "bo", 2);
        bo.Open();
        QCOMPARE(At(2).trSessionID, bo.session);
        At(2);
        QCOMPARE(d.Count("TrSessionEvent WHERE EcCashRegID = 2 AND EventType = 8 AND UserID = 12"), 1);
    }

    void aPatientsAgeGivesHisStatus()
    {
        Desk d;
        TThisEcSession session = At(1);
        session.LoadPatient(PatientID(603), 0);
        SetNow(DateTime(QDate(2024, 2, 1)));    // eleven days before she is 26
        QCOMPARE(session.AgeStatus(25, 0, false), ageChild);
        QCOMPARE(session.AgeStatus(25, 0, true), ageNone);
        QCOMPARE(session.AgeStatus(30, 26, true), ageElderly);
        SetNow(DateTime(QDate(2024, 2, 12), QTime(8, 0)));
        QCOMPARE(session.AgeStatus(25, 26, false), ageElderly);
        QVERIFY(session.payment.personalId.contains("603"));
    }

    void codesFollowThePaymentAndItsLines()
    {
        Desk d;
        d.desk.clinic.Run("INSERT INTO EcCodeRule (EcModuleID, CodeSysID, EcCashRegCode, EcArticleCode, EcUnitCode) VALUES (1, 24001, 'M', 'O', 'MO')");
        d.desk.clinic.Run("INSERT INTO EcCode (OwnerKind, OwnerID, CodeSysID, CodeValue) VALUES "
                          "('R', 1, 24001, 'r'), ('A', 103, 24001, 'a'), ('E', 1, 24001, 'e'), ('E', 2, 24001, 'e'), ('I', 2, 24001, 'i')");
        d.Open(karl.value);
        d.Expect({Desk::Press("ButtonNoPrint")});
        d.Article("Intyg");
        QCOMPARE(d.Count("TrMainCode WHERE InformationLevel = 1 AND CodeValue = 'r'"), 1);
        QCOMPARE(d.desk.clinic.Value("SELECT GROUP_CONCAT(InformationLevel || CodeValue) FROM TrArticleCode"), "5a");
        QCOMPARE(d.Count("TrArticleItemCode WHERE EcItemID = 2 AND CodeValue = 'i'"), 1);
    }

    void aRefundLeavesNothingUnlessItIsStored()
    {
        Desk d;
        TThisEcSession session = At(1);
        const auto refund = [&] { return RefundPayment(2, pkCard, karl, session, nullptr); };
        const auto pending = [&] { return d.Count("TrArticle WHERE PatientID = 516 AND TrMainID IS NULL AND DeletedBy IS NULL"); };
        d.Expect({Desk::Press("ButtonCash"), Desk::Cancel});
        QVERIFY(!refund());
        QCOMPARE(pending(), 0);

        // The connection is lost, and nothing can be taken back.
        d.desk.clinic.Run("CREATE TRIGGER Fails BEFORE INSERT ON TrMain BEGIN SELECT RAISE(ABORT, 'lost'); END");
        d.desk.clinic.Run("CREATE TRIGGER FailsToo BEFORE UPDATE OF DeletedBy ON TrArticle BEGIN SELECT RAISE(ABORT, 'lost'); END");
        d.Expect({Desk::Press("ButtonCash"), Desk::OK});
        QVERIFY_THROWS_EXCEPTION(Error, refund());
        QCOMPARE(pending(), 0);
        d.desk.clinic.Run("DROP TRIGGER Fails");
        d.desk.clinic.Run("DROP TRIGGER FailsToo");

        d.desk.clinic.Run("INSERT INTO PatientPayingParty (PatientID, AddressID) VALUES (516, 21)");
        d.desk.clinic.Run("UPDATE TrArticle SET Account = '3010' WHERE TrMainID = 2");
        d.Expect({Desk::Press("ButtonCash"), SayWhy});
        QVERIFY(refund());
        QCOMPARE(d.Count("TrArticle WHERE Account = '3010' AND SubFee = -252.5 * 10000"), 1);       // or the bookkeeping never takes it off
        QCOMPARE(d.Last().Double("SubFee"), -252.5);
        QCOMPARE(d.Last().Int("EcPaymentType"), int(pkCash));
        for (const char *text : {"Original number 2", "Payer Persson, Karl", "Total: -252,50", "Of which VAT: -50,50"})
            QVERIFY2(d.printer.words.contains(text), qPrintable(d.printer.words));
        QVERIFY(d.Last().Text("Comment") == "Bråkar alltid" && !d.printer.words.contains("Bråkar"));
        QVERIFY2(d.Count("TrMain WHERE RefundTypeID = 24002") == 1 && !d.printer.words.contains("Uteblivet"), qPrintable(d.printer.words));

        const Answers told;
        d.Expect({Desk::Press("ButtonCard"), Desk::OK});
        QVERIFY(!refund());
        QCOMPARE(told.texts.size(), 1);
        QCOMPARE(pending(), 0);
    }

    void theCopyOfARefundNamesThePayerAsTheOriginalDoes()
    {
        Desk d;
        TThisEcSession session = At(1);
        Cashier anna(d.desk.clinic, "anna", 2);
        anna.Open();
        const int byPatient = anna.Pay({anna.Line(karl, 300)}, karl), byRelative = anna.Pay({anna.Line(karl, 300)}, karl);
        const int byCompany = anna.Pay({anna.Line(karl, 300)}, karl, pkInvoiceBasis, AddressID(21));
        d.desk.clinic.Run("UPDATE TrMain SET RelativeID = 6, RelativeName = 'Persson, Ulla' WHERE TrMainID = ?", {byRelative});
        for (const auto &[payment, payer] : {std::pair(byPatient, "Persson, Karl Hamngatan 41"), {byRelative, "Persson, Karl C/O Persson, Ulla Hamngatan 40"},
                                             {byCompany, "Byggbolaget Industrivägen 1"}}) {
            d.Expect({Desk::OK});
            QVERIFY(RefundPayment(payment, pkInvoice, karl, session, nullptr));
            const auto printed = [&] { return d.printer.words.section("Payer ", 1).section(" Visit date", 0, 0); };
            const QString original = printed();
            QVERIFY2(original.startsWith(payer), qPrintable(original));
            TTrRefund copy;
            QVERIFY(copy.Load(d.Last().Int("TrMainID")));
            d.printer.words.clear();
            copy.Print();
            QCOMPARE(printed(), original);
            if (payment != byRelative)
                continue;
            d.desk.clinic.Run("DELETE FROM PatientRelative WHERE RelativeID = 6");
            copy.Print();
            QCOMPARE(printed(), "Persson, Karl C/O Persson, Ulla");
        }
    }

    void anUnpaidInvoiceIsCreditedWithoutCash()
    {
        Desk d;
        TThisEcSession session = At(1);
        for (const auto &[payment, status, kind] : {std::tuple(1, "N", pkInvoice), {2, "P", pkCash}}) {
            d.desk.clinic.Run("UPDATE TrMain SET EcPaymentType = 2, InvoiceStatus2 = ? WHERE TrMainID = ?", {status, payment});
            d.Expect({Desk::OK});
            QVERIFY(RefundPayment(payment, pkInvoice, karl, session, nullptr));
            QCOMPARE(d.Last().Int("EcPaymentType"), int(kind));
        }

        Cashier anna(d.desk.clinic, "anna", 2);
        anna.Open();
        const int ofCompany = anna.Pay({8, 9}, {}, pkInvoice, AddressID(21));
        d.Expect({Desk::OK});
        QVERIFY(RefundPayment(ofCompany, pkInvoice, {}, session, nullptr));
        QCOMPARE(d.Count("TrArticle WHERE PatientID = 517 AND SubFee < 0"), 2);
        QVERIFY2(d.printer.words.contains("Patient R000517 Ozols, Jānis"), qPrintable(d.printer.words));

        d.Expect({Desk::OK});
        QVERIFY(RefundPayment(anna.Pay({anna.Line(karl, 900)}, karl, pkInvoiceBasis, AddressID(21)), pkInvoiceBasis, karl, session, nullptr));
        QCOMPARE(d.Last().Int("EcPaymentType"), int(pkInvoiceBasis));
    }

    void thePayerOnPaperIsTheOneWhoPaidWhereHeLivesNow()
    {
        Desk d;
        d.desk.clinic.Run("INSERT INTO PatientPayingParty (PatientID, AddressID) VALUES (516, 10)");
        d.Open(karl.value);
        const auto card = [&] { return d.frame->findChild<QLabel *>("LabelPatientName")->text() + d.frame->findChild<QLabel *>("LabelAddress")->text(); };
        const QString before = card();
        d.desk.clinic.Run("UPDATE Patient SET Name = 'Gift, Karl' WHERE PatientID = 516");
        d.desk.clinic.Run("UPDATE PatientAddress SET Active = 0 WHERE PatientID = 516");
        d.desk.clinic.Run("INSERT INTO PatientAddress (PatientAddressID, PatientID, AddressType, Active, Domiciled, Address1, ZipCode, City, Country) "
                          "VALUES (9999, 516, 2, 1, 0, 'Strandvägen 5', '0150', 'Oslo', 'Norge')");
        QVERIFY(FillPayingParty(karl, AddressID(21), 0).name.startsWith("Byggbolaget"));
        const TPayingParty payer = FillPayingParty(karl, {}, 0);
        QCOMPARE(QStringList({payer.name, payer.address1, payer.city, payer.country}), QStringList({"Gift, Karl", "Strandvägen 5", "Oslo", "Norge"}));
        QCOMPARE(FillPayingParty(PatientID(512), {}, 0).country, QString());          // at home

        Ask(&IEditPatient::SetDoubleRegistration, karl, PatientID(519));        // what stood open in his former registration is paid there
        QCOMPARE(FillPayingParty(PatientID(519), {}, 0).address1, "Strandvägen 5");

        QVERIFY(!before.contains("Gift") && !before.contains("Strandvägen"));
        d.frame->hide();            // while the user is in the casebook
        d.frame->show();
        QVERIFY2(card().contains("Gift, Karl") && card().contains("Strandvägen 5\n0150 Oslo"), qPrintable(card()));
    }

    void aCancellationGoesToTheRegisterOfThePayment()
    {
        Desk d("anna");
        Cashier bo(d.desk.clinic, "bo", 2);
        bo.Open();
        const int payment = bo.Pay({bo.Line(karl, 300)}, karl, pkCard);
        TThisEcSession session = At(1);
        const int own = session.trSessionID;
        const Answers told;
        d.Expect({SayWhy});
        QVERIFY(CancelPayment(2, bo.session, payment, karl, session, nullptr, false));
        QCOMPARE(told.texts, QStringList{"This cancellation will be saved in cash register Kassa 2 where the orginal payment was made."});
        QCOMPARE(d.Last().Int("TrSessionID"), bo.session);
        QCOMPARE(std::pair(session.ecCashRegID, session.trSessionID), std::pair(1, own));
        for (const char *text : {"Cancellation", "Original number 5", "Läkarbesök", "300,00"})
            QVERIFY2(d.printer.words.contains(text), qPrintable(d.printer.words));
        QVERIFY(d.Last().Text("Comment") == "Bråkar alltid" && !d.printer.words.contains("Bråkar"));

        d.Expect({SayWhy});
        QVERIFY(CancelPayment(2, bo.session, bo.Pay({8, 9}, {}, pkInvoice, AddressID(21)), {}, session, nullptr, false));
        QVERIFY2(d.printer.words.contains("Payer Byggbolaget"), qPrintable(d.printer.words));
    }

    void aCancellationNamesThePayerAsTheReceiptDoes()
    {
        Desk d("anna");
        Cashier anna(d.desk.clinic, "anna", 2);
        anna.Open();
        TThisEcSession session = At(2);
        const int byPatient = anna.Pay({anna.Line(karl, 300)}, karl);
        const int byCompany = anna.Pay({anna.Line(karl, 300)}, karl, pkInvoiceBasis, AddressID(21));
        for (const auto &[payment, payer] : {std::pair(byPatient, "Persson, Karl Hamngatan 41"), {byCompany, "Byggbolaget Industrivägen 1"}}) {
            const auto printed = [&](const char *next) { return d.printer.words.section("Payer ", 1).section(next, 0, 0); };
            TTrMain receipt;
            QVERIFY(receipt.Load(payment));
            receipt.Print();
            const QString ofReceipt = printed(" Visit date");
            QVERIFY2(ofReceipt.startsWith(payer), qPrintable(ofReceipt));
            d.Expect({Desk::OK});
            QVERIFY(CancelPayment(2, anna.session, payment, karl, session, nullptr, false));
            QCOMPARE(printed(" Original number"), ofReceipt);
        }
    }

    void aCancellationIsRefused_data()
    {
        QTest::addColumn<int>("cashReg");
        QTest::addColumn<int>("payment");
        QTest::addColumn<QString>("why");
        QTest::newRow("closed") << 1 << 1 << "Can not cancel payment in closed session";
        QTest::newRow("of others") << 3 << 5 << "You don´t have rights in original cashregister, Avtalskassa";
    }
    void aCancellationIsRefused()
    {
        QFETCH(int, cashReg);
        QFETCH(int, payment);
        QFETCH(QString, why);
        Desk d;
        TThisEcSession session;         // without a register: Siv's only one must not be taken for any other
        const Answers told;
        QVERIFY(!CancelPayment(cashReg, Desk::Payment(payment).Int("TrSessionID"), payment, karl, session, nullptr, false));
        QCOMPARE(told.texts, QStringList{why});
        QCOMPARE(d.NewPayments() + session.ecCashRegID, 0);
    }

    void aCopySaysThatItIsOne()
    {
        Desk d;
        TTrMain payment;
        QVERIFY(!payment.Load(99) && payment.Load(2));
        payment.Print();
        for (const char *const text : {"Copy Number 2", "Payer Persson, Karl Hamngatan 41", "Total: 252,50"})
            QVERIFY2(d.printer.words.contains(text), qPrintable(d.printer.words));
        Cashier siv(d.desk.clinic, "siv", 1);
        siv.Open();
        siv.Cancel(2);
        payment.Print();
        QVERIFY2(d.printer.words.contains("Copy, Cancelled Number 2"), qPrintable(d.printer.words));
    }
};

TEST_CLASS(TestTransactions)
#include "transactions.moc"
