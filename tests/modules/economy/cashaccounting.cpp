#include "core/base/ansi.h"
#include "core/base/savefile.h"
#include "modules/economy/accounting/accounting.h"
#include "modules/economy/accounting/sessionhistory.h"
#include "modules/economy/accounting/sessionlist.h"
#include "modules/economy/accounting/tableexport.h"
#include "modules/economy/session/ecsession.h"
#include "tests/modules/economy/registerdesk.h"
#include "tests/support/refusals.h"
#include "tests/support/run/run.h"
#include <freexl.h>

namespace {
const PatientID karl(516);

QString Label(QWidget &form, const char *name)
{
    return form.findChild<QLabel *>(name)->text();
}

// As a reader that we did not write finds it.
QVariant ExcelCell(const QString &fileName, unsigned row, unsigned short column)
{
    const void *book = nullptr;
    const auto close = qScopeGuard([&] { freexl_close(book); });
    FreeXL_CellValue cell{};
    if (freexl_open(qPrintable(fileName), &book) != FREEXL_OK || freexl_select_active_worksheet(book, 0) != FREEXL_OK
        || freexl_get_cell_value(book, row, column, &cell) != FREEXL_OK || cell.type == FREEXL_CELL_NULL)
        return {};
    return cell.type == FREEXL_CELL_DOUBLE ? QVariant(cell.value.double_value) : cell.type == FREEXL_CELL_INT ? QVariant(cell.value.int_value) : QString(cell.value.text_value);
}
}

class TestCashAccounting : public QObject {
    Q_OBJECT

private slots:
    void theCashBoxIsCountedAndCarriedOver()
    {
        RegisterDesk siv;
        Cashier anna(siv.desk.clinic, "anna", 1);
        anna.Open();
        anna.Pay({anna.Line(karl, 120)}, karl);
        anna.Pay({9}, PatientID(517), pkCard);
        anna.Cancel(anna.Pay({anna.Line(karl, 55)}, karl));
        TFrameAccounting page(1, "Kassa 1", true, 1, "Kassan");
        int closed = 0;
        page.OnSessionClosed = [&] { ++closed; };
        page.LoadSession(anna.session, 1);
        QCOMPARE(Label(page, "LabelCashTotal"), MoneyText(Amount(420)));
        QCOMPARE(Label(page, "LabelOthersCard") + Label(page, "LabelTaxTotal"), MoneyText(Amount(252.5)) + MoneyText(Amount(50.5)));
        QCOMPARE(Label(page, "LabelCancellations") + ' ' + Label(page, "LabelNumber"), "1 5 - 8");

        QVERIFY(Type(page, "EditDeposit", "100") && Type(page, "EditSurplus", "5") && Trigger(page, "ButtonRegisterEvent"));
        QCOMPARE(siv.Texts("cxGridEvents", 2).last(), MoneyText(Amount(-100)));
        QVERIFY(Type(page, "EditIncreaseChange", "12,50\n"));
        QCOMPARE(page.findChild<QLineEdit *>("EditSurplus")->text() + page.findChild<QLineEdit *>("EditDeposit")->text(), "5");
        {
            const Answers refused;
            QVERIFY(Type(page, "EditDeposit", "333\n") && Type(page, "EditDeposit", "-5\n") && Type(page, "EditDeposit", ""));
            QVERIFY(Type(page, "EditDeficit", "-5\n") && Type(page, "EditDeficit", ""));
            QVERIFY(Type(page, "EditDecreaseChange", "333\n") && Type(page, "EditDecreaseChange", ""));
            const QString tooMuch = "There is " + MoneyText(Amount(332.5)) + " in the cash box.";
            QCOMPARE(refused.texts, QStringList({tooMuch, "Deposit: '-5' cannot be entered here.", "Deficit: '-5' cannot be entered here.", tooMuch}));
        }
        QCOMPARE(Label(page, "LabelCashTotal"), MoneyText(Amount(332.5)));

        Answers answers{mrOk, mrOk, mrYes};
        siv.Expect({RegisterDesk::OK});
        QVERIFY(Type(page, "EditDeficit", "3 kr") && Trigger(page, "ButtonCloseSession") && Type(page, "EditDeficit", "")
                && Trigger(page, "ButtonCloseSession"));
        QVERIFY(!closed && answers.texts.last() == "This amount has not been registered yet.");
        QVERIFY(Type(page, "EditSurplus", "") && Trigger(page, "ButtonCloseSession"));
        QVERIFY(closed == 1 && !Trigger(page, "ButtonCloseSession"));
        page.LoadSession(anna.Open(), 1);
        QCOMPARE(Label(page, "LabelIncoming") + Label(page, "LabelChange"), MoneyText(Amount(320)) + MoneyText(Amount(12.5)));
        QCOMPARE(Label(page, "LabelNumber") + Label(page, "LabelPeriod"), "No payments registered");
    }

    // She is asked to look whether it was saved. What does not stand there she registers again.
    void thePageInFrontIsReadAgainWhenAnAnswerWasLost()
    {
        RegisterDesk siv;
        siv.Open(karl.value);
        Cashier stored(siv.desk.clinic, "siv", 1);
        stored.session = siv.desk.clinic.Value("SELECT MAX(TrSessionID) FROM TrSession").toInt();
        const auto loseAnswer = [] {
            PostAppMessage({.number = amDataRowsChanged, .sender = miAll});
            QApplication::processEvents();
        };
        const int payment = stored.Pay({stored.Line(karl, 120)}, karl);
        siv.frame->findChild<QTabWidget *>("PageControlPatientStuff")->setCurrentIndex(1);
        QVERIFY(!siv.Texts("cxGridPrevRegistrations", 0).contains("C"));
        stored.Cancel(payment);
        loseAnswer();
        QVERIFY(siv.Texts("cxGridPrevRegistrations", 0).contains("C"));

        auto *const pages = siv.frame->findChild<QTabWidget *>("PageControl1");
        pages->setCurrentIndex(1);
        stored.Event(3, -100);
        loseAnswer();
        QCOMPARE(siv.Texts("cxGridEvents", 2).last(), MoneyText(Amount(-100)));

        pages->setCurrentIndex(2);
        siv.List("cxGridPayments")->SetSelectedRow(1);
        stored.Pay({stored.Line(karl, 70)}, karl);
        loseAnswer();
        QCOMPARE(siv.List("cxGridPayments")->GetRowCount(), 3);
        QCOMPARE(siv.List("cxGridPayments")->GetFocusedRow()->GetIndex(), 1);
    }

    void theReportHasWhatAColleagueHasTakenMeanwhile()
    {
        RegisterDesk siv;
        Cashier anna(siv.desk.clinic, "anna", 1);
        TFrameAccounting page(1, "Kassa 1", true, 1, "Kassan");
        Amount cash;
        page.OnStandardReport = [&](const TCurrentAccounting &figures, const Recordset &, const SessionReportOptions &) { cash = figures.cashTotal; };
        page.LoadSession(anna.Open(), 1);
        anna.Pay({anna.Line(karl, 120)}, karl);
        siv.Expect({RegisterDesk::OK});
        QVERIFY(Trigger(page, "ButtonStandardReport"));
        QCOMPARE(cash, Amount(120));
    }

    void aSessionThatAColleagueClosedIsLeftAlone_data()
    {
        QTest::addColumn<bool>("closes");
        QTest::newRow("closing") << true;
        QTest::newRow("deposit") << false;
    }
    void aSessionThatAColleagueClosedIsLeftAlone()
    {
        QFETCH(bool, closes);
        RegisterDesk siv;
        Cashier anna(siv.desk.clinic, "anna", 1);
        TFrameAccounting page(1, "Kassa 1", true, 1, "Kassan");
        page.LoadSession(anna.Open(), 1);
        anna.Close();
        anna.Open();
        const int events = siv.Count("TrSessionEvent");
        Answers answers{mrYes};
        siv.Expect({RegisterDesk::OK});
        QVERIFY(closes ? Trigger(page, "ButtonCloseSession") : Type(page, "EditDeposit", "100\n"));
        QVERIFY(answers.texts.last().contains(closes ? "already been closed" : "Somebody else"));
        QCOMPARE(siv.Count("TrSessionEvent"), events);
        QCOMPARE(siv.Count("TrSession WHERE Stop IS NULL"), 1);
        QVERIFY(!Trigger(page, "ButtonCloseSession"));
    }

    void theListShowsAndPrintsWhatWasChosen()
    {
        RegisterDesk siv;
        {
            TFrameSessionList list(1, nullptr, LoadEcModuleCommonSettings(1));
            list.LoadList({.trSessionID = 2, .ecCashRegID = 3, .cashRegName = "Avtalskassa"});
            list.LoadList({.trSessionID = 1, .ecCashRegID = 1, .cashRegName = "Kassa 1"});
            QCOMPARE(siv.Texts("cxGridPayments", 2), QStringList({"", "", "Refunded", "Refunding"}));
            QCOMPARE(siv.Texts("cxGridPaymentArticles", 3), QStringList{MoneyText(Amount(-100))});
            siv.Expect({RegisterDesk::OK});
            list.PrintList();
            QVERIFY2(siv.printer.words.contains("Kassa 1 Session ID 1") && siv.printer.words.contains("103 Intyg") && !siv.printer.words.contains("Invoice #"),
                     qPrintable(siv.printer.words));
            QVERIFY(siv.printer.words.contains("Fee total " + FixedText(Amount(552.5))));

            QVERIFY(!Trigger(*list.PanelListSettings, "ShowAccount"));
            for (const char *option : {"ShowViewAsArticle", "ShowEnableFilter", "ShowEnableGrouping", "ButtonUpdateList"})
                QVERIFY(Trigger(*list.PanelListSettings, option));
        }
        TFrameSessionList list(1, nullptr, LoadEcModuleCommonSettings(1));
        list.ArticleFilter = {101, 104};
        list.LoadList({.mode = SessionListQuery::Payments, .ids = {1, 2, 3, 4}});
        QWidget &view = *list.findChild<TZVTreeList *>("cxGridArticleView")->parentWidget();
        const auto lines = [&] {
            QStringList texts;
            for (TZVTreeListRow *row = view.findChild<TZVTreeList *>()->GetRow(0); row; row = row->GetNext())
                texts << row->GetText(row->GetRowKind() == rkGroup ? 0 : 1);
            return texts;
        };
        QVERIFY(Type(view, "cmbGroup", "Article"));
        QCOMPARE(lines(), QStringList({"Article: Läkarbesök", "1", "Article: Provtagning", "3", "4"}));
        QVERIFY(Type(view, "cmbFilterColumn", "Status") && Type(view, "cmbFilterValue", "Refunding"));
        QCOMPARE(lines(), QStringList({"Article: Provtagning", "4"}));
        siv.Expect({RegisterDesk::OK});
        list.PrintList();
        QVERIFY(siv.printer.words.contains("104 Provtagning Cash Refunding") && siv.printer.words.count("Läkarbesök") == 1);
        QVERIFY2(siv.printer.words.contains("Selection Läkarbesök, Provtagning; Status = 'Refunding'"), qPrintable(siv.printer.words));
        list.ArticleFilter = {105};
        list.LoadList({.mode = SessionListQuery::Payments, .ids = {1, 2, 3, 4}});
        QVERIFY2(list.findChild<QLabel *>("LabelListType")->text().endsWith("(Resa)"), "an empty list that passes for a day without payments");
        list.LoadList({.mode = SessionListQuery::Payments, .fromDate = DateTime(QDate(2024, 1, 1)), .toDate = DateTime(QDate(2024, 12, 28)),
                       .ids = {1, 2, 3, 4}});
        siv.Expect({RegisterDesk::OK});
        list.PrintList();
        QVERIFY2(siv.printer.words.contains("Period 2024-01-01 - 2024-12-28"), qPrintable(siv.printer.words));
    }

    void paymentsThatCouldNotBeReadAreNoDayWithoutPayments()
    {
        RegisterDesk siv;
        TFrameSessionList list(1, nullptr, LoadEcModuleCommonSettings(1));
        const auto isTold = [&] { return !list.findChild<QLabel *>("lblNotRead")->isHidden(); };
        for (const auto &read : {std::function([&] { list.LoadList({.trSessionID = 1, .ecCashRegID = 1, .cashRegName = "Kassa 1"}); }), {[&] { list.Reload(); }}}) {
            {
                const BrokenLine line(1);
                guarded(nullptr, read);
            }
            QVERIFY(Trigger(*list.PanelListSettings, "ButtonUpdateList") && isTold());      // other columns of the same
            list.Reload();
            QVERIFY(!isTold());
            QCOMPARE(siv.Texts("cxGridPayments", 2).size(), 4);
        }
    }

    // What a half-read list would show when it is grouped has been freed.
    void theFormerPaymentsStayWhenTheLineBreaksWithinAReading()
    {
        RegisterDesk siv;
        TFrameSessionList list(1, nullptr, LoadEcModuleCommonSettings(1));
        QVERIFY(Trigger(*list.PanelListSettings, "ShowEnableGrouping") && Trigger(*list.PanelListSettings, "ButtonUpdateList"));
        list.ArticleFilter = {101, 104};
        list.LoadList({.trSessionID = 1, .ecCashRegID = 1, .cashRegName = "Kassa 1"});
        const QStringList former = siv.Texts("cxGridPayments", 2);
        bool hasBroken = true;
        for (int call = 1; hasBroken; ++call) {
            {
                const BrokenLine line(call);
                guarded(nullptr, [&] { list.Reload(); });
                hasBroken = line.HasBroken();
            }
            QCOMPARE(siv.Texts("cxGridPayments", 2), former);
            QVERIFY(Type(*siv.List("cxGridPayments")->parentWidget(), "cmbGroup", "Status"));
            QVERIFY(Type(*siv.List("cxGridPayments")->parentWidget(), "cmbGroup", "(None)"));
        }
    }

    void aPaymentCancelledFromTheListIsSeenAndPrintedSo()
    {
        RegisterDesk siv;
        const Answers answers;
        Cashier(siv.desk.clinic, "anna", 1).Open();
        siv.desk.clinic.Run("UPDATE TrMain SET TrSessionID = 10000 WHERE TrSessionID = 1");
        TFrameSessionList list(1, nullptr, LoadEcModuleCommonSettings(1));
        list.Handlers.OnCancel = [](int trMainID, int cashReg, int trSessionID, PatientID patient) {
            TThisEcSession session;
            return SelectCashRegister(session, cashReg) && CancelPayment(cashReg, trSessionID, trMainID, patient, session, nullptr, false);
        };
        list.LoadList({.trSessionID = 10000, .ecCashRegID = 1, .cashRegName = "Kassa 1"});
        siv.List("cxGridPayments")->SetSelectedRow(1);
        siv.Expect({[&](QWidget &dialog) {
            siv.Expect({RegisterDesk::OK});
            Trigger(dialog, "ButtonCancellation");
            RegisterDesk::OK(dialog);
        }});
        QVERIFY(Trigger(list, "ButtonViewPayment"));
        QCOMPARE(siv.Texts("cxGridPayments", 2), QStringList({"", "Cancelled", "Refunded", "Refunding", "Cancelling"}));
        QCOMPARE(siv.List("cxGridPayments")->GetFocusedRow()->GetIndex(), 1);
    }

    void theListIsSavedAsFiles()
    {
        SampleClinic clinic;
        const SampleSession session(clinic, "siv");
        const TestPrinter printer;
        Cashier anna(clinic, "anna", 1);
        anna.Open();
        anna.Pay({9}, PatientID(517));
        TFrameSessionList list(1, nullptr, LoadEcModuleCommonSettings(1));
        list.LoadList({.trSessionID = anna.session});
        const QTemporaryDir folder;
        const auto name = [&](QWidget &files) { ChooseFile(files, folder.filePath("list")); };
        AnswerDialog([&](QWidget &dialog) {
            for (const char *box : {"CheckBoxExcel", "CheckBoxText"}) {
                AnswerDialog(name);
                Trigger(dialog, box);
            }
            Trigger(dialog, "CheckBoxPrinter");
            Trigger(dialog, "btnOK");
        });
        SetAnsiCodePage("windows-1252");
        list.PrintList();
        QCOMPARE(printer.jobs, 0);
        const QString book = folder.filePath("list.xls");
        QCOMPARE(QVariantList({ExcelCell(book, 0, 4), ExcelCell(book, 1, 0), ExcelCell(book, 1, 4), ExcelCell(book, 1, 7)}),
                 QVariantList({"Patient", "2024-06-15", "Ozols, Jānis", 252.5}));
        QFile text(folder.filePath("list.txt"));
        QVERIFY(text.open(QIODevice::ReadOnly));
        const QByteArray heads = text.readLine(), payment = text.readLine();
        QVERIFY(payment.endsWith("\r\n") && payment.indexOf("Ozols, J?nis") == heads.indexOf("Patient"));
    }

    void aLongListFillsAnExcelFileOrIsRefused()
    {
        ExportTable table;
        for (int row = 0; row < 65536; ++row)
            table.push_back({QString("Återbesök nummer %1").arg(row), row, 0.5, row, 1.5, row});
        const QTemporaryDir folder;
        SaveFile(folder.filePath("long.xls"), TableAsExcel(table));
        QCOMPARE(ExcelCell(folder.filePath("long.xls"), 65535, 0), "Återbesök nummer 65535");
        QVERIFY_THROWS_EXCEPTION(Error, SaveFile(folder.filePath("missing/long.xls"), {}));
        table.emplace_back();
        QVERIFY_THROWS_EXCEPTION(Error, TableAsExcel(table));
    }

    void theHistoryListsClosedSessionsAndAllEvents()
    {
        RegisterDesk anna("anna");
        const QString open = QString::number(Cashier(anna.desk.clinic, "bo", 2).Open());
        anna.desk.Show(0, 0);
        auto *const history = anna.desk.Open<TfrmEconomySessionHistoryView>(EconomyCommand("SessionHistory"));
        QCOMPARE(history->windowTitle(), "Session overview (Kassan)");
        QCOMPARE(anna.Texts("TreeList", 0), QStringList({"Kassa 1", "1"}));
        history->findChild<QRadioButton *>("RadioButtonEvents")->click();
        history->findChild<QPushButton *>("ButtonUpdate")->click();
        QCOMPARE(anna.Texts("TreeList", 0).mid(4, 3), QStringList({"1", "Kassa 2", open}));
        TZVParamList opened;
        history->owner.executeCommand = [&](QObject *, const QString &text) { opened = TZVOpenModuleCommand(text).param.params; };
        anna.List("TreeList")->SetSelectedRow(6);
        QVERIFY(Trigger(*history, "btnViewSession"));
        QCOMPARE(opened.GetValue("EcCashRegID") + opened.GetValue("EcCashRegName") + opened.GetValue("SessionID"), "2Kassa 2" + open);
    }
};

TEST_CLASS(TestCashAccounting)
#include "cashaccounting.moc"
