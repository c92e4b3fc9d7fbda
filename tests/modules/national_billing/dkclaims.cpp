#include "formats/messages/zrkmessage.h"
#include "modules/national_billing/bills/bill_lines.h"
#include "modules/national_billing/bills/collectivebills.h"
#include "modules/national_billing/bills/dkmessages.h"
#include "modules/national_billing/bills/dkpreviews.h"
#include "modules/national_billing/bills/dkprint.h"
#include "tests/modules/national_billing/dkdesk.h"
#include "tests/support/print/testprinter.h"

namespace {
int FormWeek23()
{
    return Ask(&IEDkClient::CreateCollectiveBill, QDate(2024, 6, 3), QDate(2024, 6, 9), 1);
}

QString Words(const TfrmPreViewRich &preview)
{
    return preview.RichView1->toPlainText().simplified();
}

QString Shown(double amount)
{
    return MoneyText(Amount(amount)).simplified();
}
}

class TestDanishClaims : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() { RegisterModuleDataClass<TZVEconomyDkData>(); }

    void aCollectiveBillIsShown()
    {
        DanishDesk desk;
        const auto open = [&](int id) { return desk.Run<TfrmEconomyDkViewCollectiveBill>(QString("mcView;vsView:%1:Module|CollectiveBills").arg(id)); };
        const auto shown = [](QWidget *view, const char *label) { return view->findChild<QLabel *>(label)->text(); };
        QCOMPARE(shown(open(Ask(&IEDkClient::CreateCollectiveBill, QDate(2024, 1, 1), QDate(2024, 1, 7), 1)), "lblRegistered"), "-");
        QWidget *const view = open(FormWeek23());
        QCOMPARE(shown(view, "lblBills"), "3 stk");
        QCOMPARE(shown(view, "lblReimbursement"), FixedText(Amount(420)) + " DKK");
        QCOMPARE(shown(view, "lblUnknown"), QLocale().toString(66.7) + " %");
    }

    void messages_data()
    {
        QTest::addColumn<QLocale>("locale");
        QTest::newRow("Danish") << QLocale(QLocale::Danish);
        QTest::newRow("English") << QLocale(QLocale::English);
    }
    void messages()
    {
        QFETCH(QLocale, locale);
        DanishDesk desk;
        const auto restore = qScopeGuard([before = QLocale()] { QLocale::setDefault(before); });
        QLocale::setDefault(locale);
        desk.clinic.Run("UPDATE EDkPatientArticle SET Quantity = 1.5, AlternativeFee = 1000000 WHERE EDkBillID = 5");
        desk.clinic.Run("UPDATE EDkPatientArticle SET Reimbursement = NULL WHERE EDkPatientArticleID = 2");
        DkInvoice invoice{.agreementID = 1, .patientID = PatientID(4711), .addressID = AddressID(2601), .responsible = UserDataID(100012),
                          .invoiceDate = Today()};
        invoice = TEconomyDk::GetInvoice(TEconomyDk::CreateInvoice(invoice, {5}));
        DkBillData data = TEconomyDk::GetInvoiceData(invoice.id);
        data.lines.push_back({{.billID = 5}, 1, 6001});
        data.lines.back().patientFee = Amount(300);
        const QString xml = BuildInvoiceMessage(invoice, data, "<7>", EmptyDate).remove(QRegularExpression("(?<=>)\\s+"));
        for (const QString &part : QStringList{
                 "</Agreement><RequisitionNumber>&lt;7&gt;</RequisitionNumber><Invoice><InvoiceNo>2</InvoiceNo>",
                 "<OrgType>Region</OrgType><OrgNo>26010001</OrgNo>",
                 "<Referral><Date>2024-06-10</Date><Type>1</Type><AgreementNo>080123</AgreementNo></Referral>", "<SurName>Holm</SurName></BillPatient>",
                 "<Quantity>1,5</Quantity><Reimbursement>180,00</Reimbursement><Fee>250,00</Fee><TaxPercentage>25,00</TaxPercentage>"
                 "<FeeIncludingTax>125,00</FeeIncludingTax></DkArticle>"})
            QVERIFY2(xml.contains(part), qPrintable(part + " in " + xml));
        QVERIFY(!xml.contains("6001"));         // without a reimbursement
        QVERIFY(xml.contains(QRegularExpression("<DateTime>2024-06-13T14:00:00\\.000(Z|[+-]\\d\\d:\\d\\d)<")));
        data.bills[0].agreementID = 99;
        QVERIFY_THROWS_EXCEPTION(Error, BuildInvoiceMessage(invoice, data, {}, EmptyDate));

        data = TEconomyDk::GetCollectiveBillData(FormWeek23());
        data.lines.push_back({{.billID = 3}, 1, 4001});
        QStringList bills;
        for (const auto &bill : GetZRKMessage(LoadXMLText(BuildCollectiveBillMessage(data))).Body().ZRKEconomyDkCollectiveBill().Bill()) {
            bills << bill.BillNo() + ' ' + bill.BillPatient().SurName() + ' ' + bill.BillPatient().PatientGroup();
            for (const auto &article : bill.DkArticle())
                bills << article.ArticleNo();
        }
        QCOMPARE(bills, QStringList({"1 Holm 1", "2101", "3 Nilsson ", "2102"}));
        const auto numbers = [&] { return BuildCollectiveBillMessage(data).count("<CodeNumber>"); };
        QCOMPARE(numbers(), 2);
        data.bills[0].codeNumberType = "B";
        QCOMPARE(numbers(), 1);
    }

    void anInvoiceHasTheReferralAsItIsNow()
    {
        DanishDesk desk;
        DkInvoice invoice{.agreementID = 1, .patientID = PatientID(4711), .addressID = AddressID(2601),
                          .responsible = UserDataID(100012), .invoiceDate = Today()};
        invoice.id = TEconomyDk::CreateInvoice(invoice, {5});
        desk.clinic.Run("UPDATE EDkBill SET EDkCollectiveBillID = 1 WHERE EDkBillID = 5");         // the region has it
        Recordset referral = Ask(&IEDkClient::GetReferral, 1);
        referral.Set("AgreementNr", "080999");
        referral.Post();
        Ask(&IEDkClient::SaveReferral, referral);
        TEconomyDk::SendInvoice(invoice, invoice.addressID, 0, Today(), "7");
        const QString sent = desk.Text("SELECT Msg FROM MessageOut WHERE MsgType = 'ZRKEconomyDkInvoice'");
        QVERIFY2(sent.contains("<AgreementNo>080999<"), qPrintable(sent));
        QCOMPARE(desk.Text("SELECT ReferralAgreementNr FROM EDkBill WHERE EDkBillID = 5"), "080123");
    }

    void previews()
    {
        DanishDesk desk;
        TfrmPreViewRich preview;
        desk.clinic.Run("UPDATE EDkPatientArticle SET Quantity = 2 WHERE EDkBillID = 5");
        desk.clinic.Run("UPDATE EDkPatientArticle SET Reimbursement = NULL WHERE EDkBillID = 4");
        ShowBillPreview(preview, 5);
        QVERIFY2(Words(preview).startsWith("Private " + Shown(625) + " Health Insurance " + Shown(360) + " Articles 2* 2102"), qPrintable(Words(preview)));
        QVERIFY(Words(preview).endsWith("ReferralBillCount 1"));
        ShowBillPreview(preview, 4);
        QVERIFY(Words(preview).contains(Shown(0).replace('0', '-') + " Articles 2101"));
        ShowBillPreview(preview, 99);
        QCOMPARE(Words(preview), "");
        desk.clinic.Run("UPDATE EDkInvoice SET InvoiceNr = 77 WHERE EDkInvoiceID = 1");
        ShowInvoicePreview(preview, 1, dpView);
        QVERIFY(Words(preview).startsWith("InvoiceNr 77 Agreement Nord Respite 30 days"));
        QVERIFY(Words(preview).contains("VAT " + Shown(50) + " Fee incl VAT " + Shown(250)));
    }

    // 100.50 with 25 % VAT are 125.625, which counts as 125.62.
    void totalsAddUpWhatTheLinesShow()
    {
        DanishDesk desk;
        TestPrinter printer;
        desk.clinic.Run("UPDATE EDkPatientArticle SET PatientFee = 1005000");
        desk.clinic.Run("UPDATE EDkPatientArticle SET EDkBillID = 1 WHERE EDkBillID = 2");
        const int id = TEconomyDk::CreateInvoice({.agreementID = 1, .patientID = PatientID(4711), .addressID = AddressID(2601),
                                                  .responsible = UserDataID(100012), .invoiceDate = Today()}, {1});
        DkBillLines bill({});
        bill.SetLines(FromRows<DkPatientArticle>(Ask(&IEDkClient::GetPatientArticles, 1)));
        QCOMPARE(bill.Totals().includingTax, Amount(251.24));
        TfrmPreViewRich preview;
        ShowBillPreview(preview, 1);
        QVERIFY2(Words(preview).startsWith("Private " + Shown(251.24)), qPrintable(Words(preview)));
        ShowInvoicePreview(preview, id, dpView);
        const QString totals = "Fee excl VAT " + Shown(201) + " VAT " + Shown(50.24) + " Fee incl VAT " + Shown(251.24);
        QVERIFY2(Words(preview).contains(totals) && Words(preview).count(Shown(125.62)) == 2, qPrintable(Words(preview)));
        desk.Show(0, 0);
        TestPrinter::Confirm();
        PrintInvoice(desk.active->GetParty(), id, false);
        QVERIFY2(printer.words.contains("Fee excl VAT 201,00 VAT 50,24 Fee incl VAT 251,24"), qPrintable(printer.words));
        TestPrinter::Confirm();
        PrintBill(desk.active->GetParty(), 1, false);
        QVERIFY2(printer.words.contains("Fee excl VAT 201,00 Fee incl VAT 251,24"), qPrintable(printer.words));
    }

    void printouts_data()
    {
        QTest::addColumn<QStringList>("expected");
        QTest::newRow("bill") << QStringList{"Holm", "2102 KONL Kontrol, lang 2", "080123", "Fee incl VAT 625"};
        QTest::newRow("invoices") << QStringList{"Holm", "C/O Familjen Ek Skolgatan 7 111 11 Norrstad Norge", "11 Norrstad InvoiceDate",
                                                         "Fee incl VAT 500", "Fee incl VAT 312", "0000-1234561"};
        QTest::newRow("bills") << QStringList{"Holm, Per", "Nilsson, Maria", "Persson, Karl"};
        QTest::newRow("collective") << QStringList{"Nilsson", "2102 Kontrol, lang, Quantity 2 360", "3 stk", "Reimbursement 600"};
        QTest::newRow("collectives") << QStringList{"Overenskomst med Region Nord", "Berg"};
    }
    void printouts()
    {
        QFETCH(QStringList, expected);
        DanishDesk desk;
        TestPrinter printer;
        desk.clinic.Run("UPDATE PatientAddress SET CareOf = 'Familjen Ek', Country = 'Norge' WHERE PatientID = 4711");
        desk.clinic.Run("UPDATE EDkPatientArticle SET Quantity = 2 WHERE EDkBillID = ?", {QTest::currentDataTag() == QString("collective") ? 3 : 5});
        const int collective = FormWeek23();
        auto *const list = desk.Run<TfrmEconomyDkCollectiveBills>("mcOverView;-1:Module|CollectiveBills");
        QCOMPARE(list->TreeList->GetRow(0)->GetText(0), "w23 2024");
        const QString what = QTest::currentDataTag();
        TestPrinter::Confirm();
        if (what == "bill")
            PrintBill(list->GetParty(), 5, false);
        else if (what == "bills")
            PrintBillList(list->GetParty(), "EconomyDk_Bill_List_MyWork", FromRows<DkBill>(TEconomyDk::GetBillList(1, {}, sinceEver, Today(), bsAny)));
        else if (what == "invoices")
            PrintInvoiceList(list->GetParty(),
                             FromRows<DkInvoice>(Ask(&IEDkClient::CreateInvoiceBatch, Today(), QDate(2024, 6, 3), QDate(2024, 6, 9), 1,
                                                     UserDataID(100012))));
        else if (what == "collective")
            PrintCollectiveBillById(list->GetParty(), collective, false);
        else
            list->Print();
        for (const QString &words : expected)
            QVERIFY2(printer.words.contains(words), qPrintable(words + " in " + printer.words));
        QCOMPARE(printer.pages, what == "invoices" ? 2 : 1);
    }
};

TEST_CLASS(TestDanishClaims)
#include "dkclaims.moc"
