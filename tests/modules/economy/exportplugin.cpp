#include "core/bus/bus.h"
#include "core/facade/reportplugin.h"
#include "modules/economy/accounting/sessionlist.h"
#include "modules/economy/cashregister/patientarea.h"
#include "shell/link/externalcommand.h"
#include "tests/modules/economy/ledgerdesk.h"
#include "tests/support/run/run.h"
#include "tests/support/run/testbus.h"

namespace {
// The sample clinic's "Bokföring", with this test in the place of the hub.
class Bookkeeping {
public:
    Bookkeeping(LedgerDesk &desk, const Ticket &ticket) : desk_(desk)
    {
        hub_.TakeName(bus::hub);
        hub_.Publish(bus::reportPlugin, {{"ExecuteQuery", "s aGUID, s aName, s aParamList", "ay", [ticket](const BusCall &call) {
            call.Answer(CoReportPlugin::CreateRemote("localhost")->ExecuteQuery(ticket, call.Text(0), call.Text(1), call.Text(2)).Save());
        }}});
        hub_.Publish(bus::server, {{"Execute", "s Command", "i CmdResult", [this](const BusCall &call) {
            if (!busy.isEmpty())
                return call.Answer(busy.takeFirst());
            QString steps;
            call.Answer(ExternalCommand({}, false).Parse(call.Text(0), steps));
            desk_.desk.active->ExecuteCommand(steps.remove('#'));
        }}});
    }
    QLabel *Start(int summation)
    {
        const auto form = reinterpret_cast<QWidget *(*)(QWidget *, QWidget *, int)>(library_.resolve("GetWinHandle_3"));
        return static_cast<QLabel *>(form(&panel_, nullptr, summation));
    }
    QString FileOf(int summation) const
    {
        return desk_.desk.clinic.Value("SELECT ExportFile FROM TrFileExportLog WHERE TrSummationID = ?", {summation}).toString();
    }

    QList<int> busy;                    // answers that tell it to try again

private:
    LedgerDesk &desk_;
    BusConnection hub_;
    QLibrary library_{QCoreApplication::applicationDirPath() + "/bokforing.so"};
    QWidget panel_;
};
}

class TestExportPlugin : public QObject {
    Q_OBJECT
private slots:
    void initTestCase() { StartTestBus(); }

    void itsFileIsStoredOnceTheClientHasTime()
    {
        LedgerDesk siv;
        Answers answers;
        siv.desk.Show(0, 0);
        siv.desk.clinic.Run("UPDATE TrArticle SET ArticleName = 'Intyg; [kort] #2|x:y' WHERE TrArticleID = 2");
        const Cashier anna(siv.desk.clinic, "anna", 1);
        const int summation = anna.Summation();
        Bookkeeping plugin(siv, anna.ticket);
        plugin.busy = {2, 6};
        const QLabel *const unknown = plugin.Start(summation + 1);
        QTRY_VERIFY(unknown->text().startsWith("Ingen fil skapades"));
        plugin.Start(summation);
        QTRY_COMPARE(answers.texts, QStringList{"New summation created. All files are generated. Do you want to view the summation report?"});
        QCOMPARE(plugin.FileOf(summation),
                 "Datum;Kvitto;Betalsätt;Artikel;Konto;Benämning;Belopp;Moms\r\n2024-06-14;1;1;101;;Läkarbesök;300.00;0.00\r\n"
                 "2024-06-14;2;3;103;;Intyg   kort  #2|x:y;252.50;50.50\r\n2024-06-14;3;1;104;;Provtagning;100.00;0.00\r\n"
                 "2024-06-14;4;1;104;;Provtagning;-100.00;0.00\r\n");
    }

    // 12 % of 10.50 are 1.125, which counts as 1.12 wherever it stands. A visit costs 100 and is reimbursed with 800.
    void theFiguresOfADayAgreeEverywhere()
    {
        LedgerDesk karin("karin");
        SampleClinic &clinic = karin.desk.clinic;
        for (const char *const setting : {"EcFeeCalculate", "AddDiagnosisToArticle", "DiagnosisRequiredLevel"})
            karin.Set(setting, "0", 2);
        for (const char *const row : {
                 "EcItem (EcItemID, EcItemTypeID, EcItemName, Fee, Compensation, CompLevel, Ackumulate, Active) VALUES "
                 "(61, 3, 'Förband', 105000, 0, NULL, 0, 1), (62, 3, 'Intyg', 2525000, 0, NULL, 0, 1), (63, 3, 'Besök', 1000000, 8000000, 1, 1, 1)",
                 "EcArticle (EcArticleID, EcModuleID, Name, EcArticleCode, TaxPercentage, Active) VALUES "
                 "(311, 2, 'Förband', '311', 12, 1), (312, 2, 'Intyg', '312', 25, 1), (313, 2, 'Besök', '313', 0, 1)",
                 "EcArticleItem (EcArticleID, EcItemID, SortOrder) VALUES (311, 61, 1), (312, 62, 1), (313, 63, 1)",
                 "EcUnit (EcUnitID, EcModuleID, EcUnitName) VALUES (4, 2, 'Disken')", "EcCashRegEcUnit (EcCashRegID, EcUnitID) VALUES (3, 4)",
                 "EcSummationType (EcSummationTypeID, EcModuleID, Name, Mode, Active) VALUES (2, 2, 'Dag', 0, 1)",
                 "EcFileExport (EcFileExportID, EcModuleID, PluginReportID) SELECT 2, 2, PluginReportID FROM EcFileExport"})
            clinic.Run(QString("INSERT INTO ") + row);
        const Cashier server(clinic, "karin", 3);
        server.ClaimBasis();            // of yesterday: 800 and 500
        karin.Open(516, 3);
        const Answers answers;
        enum { cash = 5, card, invoice, invoiceBasis };
        const auto pay = [&](int type, const QStringList &articles) {
            for (const QString &article : articles) {
                Type(*karin.frame, "cxComboBoxEcUnit", article == "Besök" ? "Ortopedi - Region Norr" : "Disken");       // who reimburses it, or nobody
                karin.Article(article, Qt::Key_Insert);
            }
            karin.Expect({[type](QWidget &dialog) {
                static_cast<TFormPaymentType &>(dialog).SelectPaymentType(type);
                Trigger(dialog, "ButtonRegister");
            }});
            Trigger(*karin.frame, "ButtonRegister");
            return karin.Last().Int("TrMainID");
        };
        const auto undo = [&](int payment, const char *how, const QList<RegisterDesk::Step> &steps = {RegisterDesk::OK}) {
            karin.Expect(QList<RegisterDesk::Step>{[how](QWidget &receipt) {
                Trigger(receipt, how);
                RegisterDesk::Cancel(receipt);
            }} + steps);
            ShowTransaction(payment, nullptr, {}, karin.frame->findChild<EcPatientArea *>()->Handlers());
        };

        pay(cash, {"Förband", "Förband", "Förband", "Intyg"});          // 284.00, VAT 53.86
        const QString receipt = karin.printer.words;
        pay(card, {"Besök", "Förband"});                                // 110.50, VAT 1.12
        pay(invoice, {"Förband"});
        pay(invoiceBasis, {"Intyg"});                                   // 252.50, VAT 50.50
        undo(pay(cash, {"Besök"}), "ButtonRefund");
        undo(pay(card, {"Förband"}), "ButtonRefund", {karin.Press("ButtonCard"), karin.OK});
        undo(pay(invoice, {"Förband"}), "ButtonRefund");
        undo(pay(cash, {"Besök"}), "ButtonCancellation");
        undo(pay(card, {"Intyg"}), "ButtonCancellation");
        undo(6, "ButtonRefund");                                        // the 500 of yesterday
        const int session = karin.Last().Int("TrSessionID");
        QCOMPARE(karin.Count(QString("TrMain WHERE TrSessionID = %1").arg(session)), 15);

        const auto has = [](const QString &text, const QStringList &figures) {
            QStringList missing;
            for (const QString &figure : figures)
                if (!text.contains(figure))
                    missing << figure;
            return missing.isEmpty() ? QString() : missing.join(" | ") + " in " + text;
        };
        QCOMPARE(has(receipt, {"Total: 284,00", "Of which VAT: 53,86"}), "");
        QCOMPARE(receipt.count("1,12"), 3);

        TFrameSessionList list(2, nullptr, LoadEcModuleCommonSettings(2));
        list.LoadList({.trSessionID = session, .ecCashRegID = 3, .cashRegName = "Avtalskassa"});
        karin.Expect({karin.OK});
        list.PrintList();
        QCOMPARE(has(karin.printer.words, {"Fee total 657,50", "VAT 106,60", "Reimbursement 300,00"}), "");

        karin.frame->findChild<QTabWidget *>("PageControl1")->setCurrentIndex(1);
        QApplication::processEvents();
        const Answers close{mrYes};
        karin.Expect({karin.OK});
        QVERIFY(Trigger(*karin.frame, "ButtonCloseSession"));
        QCOMPARE(has(karin.frame->findChild<TRichView *>("RichViewSessionReport")->toPlainText().simplified(),
                     {karin.Figure("Cash total:", 284), karin.Figure("Card registrations:", 110.5), karin.Figure("Invoice total:", 10.5),
                      karin.Figure("Invoicebasis total:", 252.5), karin.Figure("Refunded", 121), "VAT Cash and card payments 54,98",
                      "VAT Invoices 1,12", "Reversed by refunds 2,24"}), "");

        const int summation = server.ec->CreateModuleSummation(server.ticket, 2, Today(), 2, {session});
        const QString figures = karin.Figures(karin.Show("PeriodSummationView", {{"EcModuleID", "2"}, {"TrSummationID", QString::number(summation)}}));
        QCOMPARE(has(figures, {karin.Figure("Cash registrations:", 284), karin.Figure("Card registrations:", 110.5), karin.Figure("Invoice total:", 10.5),
                               karin.Figure("Invoice basis total:", 252.5), karin.Figure("Cash and card payments:", 54.98), karin.Figure("Invoices:", 1.12),
                               karin.Figure("Refunded:", 121), karin.Figure("Refunds:", 2.24), "No of cancellations: 2"}), "");

        QCOMPARE(has(karin.Figures(karin.Show("ClaimBasisView", {{"EcContractID", "1"}})),
                     {"Count: 1", karin.Figure("Claim total:", 200), "Retroactive cancellations: 1"}), "");
        QCOMPARE(Amount::FromCount(clinic.Value("SELECT AckReimbursement FROM EcContract").toLongLong()), Amount(25000 + 800 - 500));

        Bookkeeping plugin(karin, server.ticket);
        plugin.Start(summation);
        QTRY_VERIFY(!plugin.FileOf(summation).isEmpty());
        double fee = 0, vat = 0;
        for (const QString &line : plugin.FileOf(summation).split("\r\n", Qt::SkipEmptyParts).mid(1)) {
            fee += line.section(';', -2, -2).toDouble();
            vat += line.section(';', -1).toDouble();
        }
        QCOMPARE(FixedText(Amount(fee)) + ' ' + FixedText(Amount(vat)), "657,50 106,60");
    }
};

TEST_CLASS(TestExportPlugin)
#include "exportplugin.moc"
