#include "controls/style.h"
#include "core/base/clinicclock.h"
#include "core/facade/economy/ecreport.h"
#include "modules/economy/reports/companyoverview.h"
#include "modules/economy/reports/definitiondialog.h"
#include "modules/economy/reports/sessionreport.h"
#include "tests/modules/economy/ledgerdesk.h"
#include "tests/support/run/run.h"

namespace {
using Step = RegisterDesk::Step;
const EconomyFrame::Parameters kassan{{"EcModuleID", "1"}};

void SetPeriod(QWidget &frame, int daysAgo)
{
    for (const char *name : {"DateFrom", "DateTo"})
        frame.findChild<TZVDropDownMonthCalendar *>(name)->SetDate(Today().AddDays(-daysAgo));
}

// Takes the entries that hold these texts, in a picker of either kind.
Step Pick(const QStringList &texts)
{
    return [texts](QWidget &dialog) {
        auto *const two = qobject_cast<EcTwoListForm *>(&dialog);
        EcIdList *const list = two ? two->ListBoxAll : dialog.findChild<EcIdList *>();
        for (const QString &text : texts) {
            list->setCurrentItem(list->findItems(text, Qt::MatchContains).value(0), QItemSelectionModel::Select);
            Trigger(dialog, "ButtonAdd");
        }
        Trigger(dialog, "ButtonOK");
    };
}

// "Kontant:1;300|Kort:1;202"
QString Result(const QWidget *display)
{
    const auto *const grid = display ? display->findChild<QTableWidget *>() : nullptr;
    QStringList lines;
    for (int row = 0; grid && row < grid->rowCount(); ++row) {
        QStringList cells;
        for (int column = 0; column < grid->columnCount(); ++column)
            cells << grid->item(row, column)->text().replace(',', '.');
        lines << grid->verticalHeaderItem(row)->text() + ':' + cells.join(';');
    }
    return lines.join('|');
}

// The definition dialog, worked without being shown.
struct Designer {
    Designer(RegisterDesk &desk, int type, int id) : desk(desk) { dialog.Setup(1, type, id); }
    void Page(int page) { Pages()->setCurrentIndex(page); }
    QTabWidget *Pages() { return dialog.findChild<QTabWidget *>(); }
    TZVTreeList *Grid() { return qobject_cast<TZVTreeList *>(Pages()->currentWidget()); }
    void Write(int row, int column, const QString &text)
    {
        Grid()->EditCell(Grid()->GetRow(row), column);
        Grid()->findChildren<QLineEdit *>().last()->setText(text);
        Grid()->CommitCell();
    }
    void Add(const char *button, const QString &entry)
    {
        desk.Expect({Pick({entry})});
        Trigger(dialog, button);
    }
    QTableWidget *Output() { return dialog.findChild<QTableWidget *>(); }
    void Set(int row, int column, const QString &type) { Output()->item(row, column)->setText(type); }
    bool OK() { return Trigger(dialog, "ButtonOK") && dialog.result() == QDialog::Accepted; }

    RegisterDesk &desk;
    TFormEconomyReportDef dialog;
};

// The newest report or list, for yesterday.
TfrmEcReportDisplay *Run(LedgerDesk &siv, bool list = false)
{
    if (const auto *const open = siv.desk.active)
        for (TZVFrame *const frame : open->GetFrames())
            frame->CloseFrame();
    QApplication::processEvents();
    EconomyFrame *const frame = siv.Show("CustReports", kassan);
    SetPeriod(*frame, 1);
    frame->findChild<QTabWidget *>()->setCurrentIndex(list);
    auto *const grid = frame->findChild<TZVTreeList *>(list ? "cxGridLists" : "cxGridReports");
    grid->SetSelectedRow(grid->GetRowCount() - 1);
    Trigger(*frame, list ? "ButtonRunList" : "ButtonRunReport");
    return siv.Front<TfrmEcReportDisplay>();
}

Step Parts(const QStringList &captions)
{
    return [captions](QWidget &dialog) {
        for (QCheckBox *const box : dialog.findChildren<QCheckBox *>())
            box->setChecked(captions.contains(box->text().remove('&').trimmed()));
        RegisterDesk::OK(dialog);
    };
}
}

class TestEconomyReports : public QObject {
    Q_OBJECT

private slots:
    void aReportIsDefinedRunAndChanged()
    {
        LedgerDesk siv;
        Answers answers;
        {
            Designer d(siv, ertReport, 0);
            QVERIFY(Type(d.dialog, "EditReportName", "  ") && !d.OK());
            QCOMPARE(answers.texts, QStringList{"Report/list name must not be empty."});
            Type(d.dialog, "EditReportName", "Dagskassa");
            for (int i = 0; const auto &[name, type] : {std::pair("Kontant", "Cash"), {"Kort", "Card"}}) {
                QVERIFY(!i || Trigger(d.dialog, "ButtonNew"));
                d.Write(i++, 0, name);
                d.Add("ButtonAddPaymentType", type);
            }
            d.Page(1);
            Trigger(d.dialog, "ButtonNew");
            d.Page(2);
            for (const int row : {0, 1})
                d.Set(row, 1, "Count"), d.Set(row, 2, "Net fee");
            QVERIFY(d.OK());
        }
        QCOMPARE(Result(Run(siv)), "Kontant:1;300|Kort:1;202");
        const int id = siv.desk.clinic.Value("SELECT MAX(EcReportID) FROM EcReport").toInt();
        for (const auto &[page, expected] : {std::pair(0, "Kontant:1;300|Kort:1;202"), {1, "Kontant:3;300|Kort:1;202"}}) {
            Designer d(siv, ertReport, id);
            d.Page(page);
            QVERIFY(Trigger(d.dialog, "CheckBoxRefunded") && Trigger(d.dialog, "CheckBoxRefunding") && d.OK());
            QCOMPARE(Result(Run(siv)), expected);
        }
        Designer d(siv, ertReport, id);
        d.Write(0, 1, "10");
        QCOMPARE(d.Grid()->GetRow(0)->GetText(0), "Kort");
        d.Page(2);
        d.Set(0, 1, "No output"), d.Set(0, 2, "VAT"), d.Set(1, 2, "Item fee");
        d.Page(0);
        QVERIFY(!d.OK() && answers.texts.last().startsWith("Selected output type requires") && d.Pages()->currentIndex() == 2);
        QVERIFY(Type(d.dialog, "ComboBoxEcItem", "Läkarbesök (1)/Besök") && d.OK());
        QCOMPARE(Result(Run(siv)), "Kort:;50.50|Kontant:3;300");
        QVERIFY2(siv.printer.words.contains(QRegularExpression("Dagskassa.*Kort 50.50 Kontant 3 300")), qPrintable(siv.printer.words));
    }

    void anOldReportSurvivesEditing()
    {
        SetLook(MakeScheme(csZRK, {}));         // it paints the figures
        LedgerDesk siv;
        const Answers answers{mrOk};
        const QString figures = "Kontant:1;300;0|Kort:1;252.50;50.50";
        auto *const grid = Run(siv)->findChild<QTableWidget *>();
        QCOMPARE(Result(grid->parentWidget()), figures);
        const QStringList whole = figures.split(QRegularExpression("[^0-9.]+")) << "…";
        for (int width = 160; width < 560; width += 5) {
            grid->resize(width, 200);
            grid->horizontalScrollBar()->setValue(width % 3 * 40);
            const PaintedTexts painted(*grid->viewport());
            for (QString text : painted.texts)
                QVERIFY2(whole.contains(text.replace(',', '.')) && painted.begin >= 0 && painted.end <= grid->viewport()->width(), qPrintable(text));
        }
        QVERIFY(Designer(siv, ertReport, 1).OK());
        QVERIFY(siv.desk.clinic.Value("SELECT ReportDef FROM EcReport").toString().contains("<ID>5</ID>"));
        QCOMPARE(Result(Run(siv)), figures);

        Designer d(siv, ertReport, 1);
        d.Page(2);
        d.Page(0);
        QVERIFY(Trigger(d.dialog, "ButtonDelete") && Trigger(d.dialog, "ButtonNew") && d.OK());
        QCOMPARE(Result(Run(siv)), "Kort:1;252.50;50.50|:;;");
    }

    void whatTwoDefineAtOnceIsStoredTwice()
    {
        LedgerDesk siv;
        Answers answers;
        Designer d(siv, ertReport, 1);
        {
            Designer colleague(siv, ertReport, 1);
            colleague.Write(0, 0, "Hans");
            QVERIFY(colleague.OK() && answers.texts.isEmpty());
        }
        d.Write(0, 0, "Min");
        QVERIFY(d.OK() && answers.texts.value(0).startsWith("A colleague has changed this definition"));
        QCOMPARE(siv.desk.clinic.Value("SELECT COUNT(*) FROM EcReport WHERE ReportDef LIKE '%Min%' OR (EcReportID = 1 "
                                       "AND ReportDef LIKE '%Hans%')").toInt(), 2);
    }

    void eachUnitGetsItsOwnResult()
    {
        LedgerDesk siv;
        Answers answers{mrOk, mrYes};
        EconomyFrame *const frame = siv.Show("CustReports", kassan);
        SetPeriod(*frame, 2);
        QVERIFY(Trigger(*frame, "ButtonRunReport"));
        QCOMPARE(answers.texts, QStringList{"No items found!"});
        SetPeriod(*frame, 1);
        siv.Expect({Pick({"Mottagningen", "Jouren"})});
        QVERIFY(Trigger(*frame, "ButtonSelectEcUnits") && Trigger(*frame, "CheckBoxPerEcUnit"));
        frame->findChild<QComboBox *>("ComboBoxPrintDef")->setCurrentText("Economy report, one figure a line");
        QVERIFY(Trigger(*frame, "ButtonRunReport"));
        QCOMPARE(Result(siv.Front<TfrmEcReportDisplay>()), "Kontant:0;0;0|Kort:1;252.50;50.50");
        QVERIFY(siv.printer.jobs == 2 && siv.desk.active->GetFrames().size() == 3 && siv.printer.words.contains("Kort Antal 1"));

        siv.desk.clinic.Run("UPDATE EcReport SET ReportDef = '<EcRep'");
        const RegisterDesk::Errors errors;
        QVERIFY(Trigger(*frame, "ButtonRunReport") && errors.count == 1);
        QCOMPARE(frame->findChild<EcIdList *>("ListBoxEcUnit")->Ids(), QList({1, 2}));
        QVERIFY(Trigger(*frame, "ButtonDeleteReport") && siv.Count("EcReport") == 0);
    }

    void noColumnIsLostOnPaper()
    {
        LedgerDesk siv;
        Designer d(siv, ertReport, 1);
        d.Page(1);
        for (int column = 3; column < 11; ++column)
            Trigger(d.dialog, "ButtonNew");
        d.Write(10, 0, "Elfte");
        d.Page(2);
        d.Set(1, 11, "Net fee");
        QVERIFY(d.OK() && Run(siv));
        QVERIFY2(siv.printer.words.contains("Kort Elfte 202") && !siv.printer.words.contains("Kort Antal"), qPrintable(siv.printer.words));
    }

    void aKeptCommandFindsNoResultOfItsOwn()
    {
        LedgerDesk siv;
        TfrmEcReportDisplay *const first = Run(siv);
        QVERIFY(!siv.desk.active->GetLayoutCommand(true, false).contains("EcReportDisplay"));       // nor does saved work bring it back
        const int index = TZVModuleParamCommand(first->GetCommandParams()).params.GetValue("CurrReportIndex").toInt();
        const auto show = [&](int number) {
            return siv.desk.Open<TfrmEcReportDisplay>(EconomyCommand("EcReportDisplay", {{"EcModuleID", "1"}, {"EcModuleName", "Kassan"}, {"EcReportType", "1"},
                                                                                         {"CurrReportIndex", QString::number(number)}}, mcOverView, vsEdit));
        };
        first->CloseFrame();
        QApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        QCOMPARE(Result(show(index)) + Result(show(index + 1)), "");
        QVERIFY(Trigger(*siv.Show("CustReports", kassan), "ButtonRunReport"));
        QVERIFY(Result(siv.Front<TfrmEcReportDisplay>()).startsWith("Kontant:1"));
    }

    void aListShowsOnlyItsArticles()
    {
        LedgerDesk siv;
        siv.desk.clinic.Run("UPDATE TrArticle SET TrMainID = 1 WHERE TrArticleID = 9");
        Designer d(siv, ertList, 0);
        d.Add("ButtonAddArticle", "Intyg");
        QVERIFY(Type(d.dialog, "EditListName", "Intygen") && d.OK() && Run(siv, true));
        QCOMPARE(siv.Texts("cxGridArticleView", 1) + siv.Texts("cxGridArticleView", 6), QStringList({"1", "2", "Intyg", "Intyg"}));
        siv.Expect({});
        siv.Key("cxGridArticleView", 1, "2", Qt::Key_Return);
        QCOMPARE(siv.seen.size(), 1);

        siv.List("cxGridArticleView")->SetSelectedRow(0);
        siv.Expect({RegisterDesk::OK});
        siv.Front<TfrmEcReportDisplay>()->Print();
        QVERIFY(siv.printer.words.contains("Intyg"));
        QCOMPARE(siv.List("cxGridArticleView")->GetSelectedRow(), 0);           // what is cancelled next is still that payment
    }

    void theInstantReportSumsListsAndPrints()
    {
        LedgerDesk siv;
        siv.Show("CompanyOverview");            // it has the focus
        EconomyFrame *const frame = siv.Show("CustReports", {{"ReportType", "InstantReport"}});
        QCOMPARE(frame->windowTitle(), "Instant report - Kassan");
        QVERIFY(frame->findChild<QRadioButton *>("RadioButtonListAll")->hasFocus());        // the chosen one, not the first
        SetPeriod(*frame, 1);
        QVERIFY(!Trigger(*frame, "ButtonEditCondition") && Trigger(*frame, "RadioButtonSum"));
        siv.Expect({[](QWidget &dialog) {
            dialog.findChild<EcIdList *>("ListBoxPaymentType")->Add("Cash", pkCash);
            Trigger(dialog, "ButtonOK");
        }});
        QVERIFY(Trigger(*frame, "ButtonEditCondition") && Trigger(*frame, "ButtonRunInstant") && siv.Front<TfrmEcCustReport>());
        QCOMPARE(frame->findChild<QLabel *>("LabelCount")->text() + frame->findChild<QLabel *>("LabelFee")->text(), "1" + MoneyText(Amount(300), 2));
        QVERIFY(Trigger(*frame, "RadioButtonListAll") && Trigger(*frame, "ButtonRunInstant") && siv.Front<TfrmEcReportDisplay>());
        QCOMPARE(siv.Texts("cxGridArticleView", 1), QStringList({"1", "2", "3", "4"}));

        siv.desk.clinic.Run("DELETE FROM EcArticleItem WHERE EcArticleID = 101 AND EcItemID = 1");
        siv.desk.clinic.Run("INSERT INTO EcArticleItem (EcArticleID, EcItemID, SortOrder) VALUES (104, 12, 3)");
        siv.Expect({RegisterDesk::OK});
        QVERIFY(Trigger(*frame, "RadioButtonAutoReport") && Trigger(*frame, "ButtonRunInstant"));
        QTRY_COMPARE(siv.printer.jobs, 1);
        QVERIFY2(siv.printer.text.simplified().contains(QRegularExpression(
                     "Statistics - articles.*103 Intyg 1.*Statistics - item.*Intyg.Vuxen 1.*Provtagning.Vuxen 2.*Provtagning.Barn 2.*Undecided.Vuxen 1\\D+300\\D00\\D+4 ")), qPrintable(siv.printer.text));
    }

    void aLongReportHasEachLineOnceAndHeadsOnEveryPage()
    {
        LedgerDesk siv;
        const QString counted = "WITH RECURSIVE n(i) AS (SELECT 1000 UNION ALL SELECT i + 1 FROM n WHERE i < 1099) ";
        siv.desk.clinic.Run(counted + "INSERT INTO EcArticle (EcArticleID, EcModuleID, Name) "
                                      "SELECT i, 1, 'Vaccination mot fästingburen hjärnhinneinflam ' || i FROM n");
        siv.desk.clinic.Run(counted + "INSERT INTO TrArticle (TrArticleID, EcModuleID, EcArticleID, TrMainID, SubFee) SELECT i, 1, i, 1, 12345678900 FROM n");
        EconomyFrame *const frame = siv.Show("SessionReport", {{"EcModuleID", "1"}, {"EcCashRegID", "1"}, {"EcCashRegName", "Kassa 1"}, {"SessionID", "1"}});
        siv.Expect({Parts({"Print", "Show statistics by article"})});
        QVERIFY(Trigger(*frame, "ButtonStandardReport") && siv.printer.pages > 2);
        QCOMPARE(siv.printer.words.count("Code Article Cnt Fee VAT"), siv.printer.pages);
        QCOMPARE(siv.printer.words.count("Vaccination"), 100);
    }

    void statesAndItemsOfTheDefinitionNarrowTheResult()
    {
        LedgerDesk siv;
        siv.desk.clinic.Run("UPDATE TrMain SET State = CASE WHEN TrMainID = 2 THEN 'Södra länet' ELSE '' END");
        const auto changed = [&](const std::function<void(Designer &)> &change) {
            Designer d(siv, ertReport, 1);
            change(d);
            return d.OK() ? Result(Run(siv)) : QString();
        };
        QCOMPARE(changed([](Designer &d) { d.Add("ButtonSelectState", "SÖDRA"); }), "Kontant:0;0;0|Kort:1;252.50;50.50");
        QVERIFY2(siv.printer.words.contains("; SÖDRA LÄNET"), qPrintable(siv.printer.words));
        QCOMPARE(changed([](Designer &d) { Trigger(d.dialog, "CheckBoxExclude"); }), "Kontant:1;300;0|Kort:0;0;0");
        QVERIFY(siv.printer.words.contains("All states except SÖDRA LÄNET"));
        QCOMPARE(changed([](Designer &d) {
            d.Page(1);
            d.Add("ButtonAddItem1", "Läkarbesök");
            d.dialog.findChild<QComboBox *>("ComboBoxItemCond1")->setCurrentText("Not any of");
        }), "Kontant:0;300;0|Kort:0;0;0");
        siv.desk.clinic.Run("UPDATE TrArticle SET SubFee = -10000 WHERE TrMainID = 1");
        QCOMPARE(changed([](Designer &) {}), "Kontant:0;-1;0|Kort:0;0;0");
    }

    void aSessionIsReportedAndItsPaymentsFiltered()
    {
        LedgerDesk siv;
        EconomyFrame *const frame = siv.Show("SessionReport", {{"EcModuleID", "1"}, {"EcCashRegID", "1"}, {"EcCashRegName", "Kassa 1"}, {"SessionID", "1"}});
        auto *const tabs = frame->findChild<QTabWidget *>("TabControl1");
        siv.Expect({Parts({"Print", "Show summary", "Show events", "Show statistics item", "Show statistics by article"}), [](QWidget &dialog) {
            TZVTreeList *const tree = LedgerDesk::ListOf(&dialog);
            tree->GetRow(tree->FindRow(0, "Provtagning"))->SetChecked(true);
            Trigger(dialog, "CheckBoxFilterPaymentList");
            RegisterDesk::OK(dialog);
        }});
        QVERIFY(!tabs->isTabVisible(2) && Trigger(*frame, "ButtonStandardReport") && tabs->currentIndex() == 2 && siv.printer.jobs == 1);
        const QString text = siv.Figures(frame);
        QVERIFY2(text.startsWith("Cash register: Kassa 1") && text.contains(siv.Figure("Card registrations:", 252.5))
                 && text.contains(siv.Figure("Refunded", 100))
                     && text.contains(QRegularExpression("New cash payments: [^0-9]*Siv[^0-9]*300.00")), qPrintable(text));
        siv.Expect({RegisterDesk::OK});
        frame->Print();
        QVERIFY(siv.printer.jobs == 2 && siv.printer.words.contains("Selection Provtagning") && !siv.printer.words.contains("Intyg"));
        tabs->setCurrentIndex(1);
        QCOMPARE(siv.Texts("cxGridPayments", 1), QStringList({"3", "4"}));

        tabs->setCurrentIndex(0);
        QVERIFY(Trigger(*frame, "ButtonDefinedReport") && Trigger(*siv.Front<TfrmEcCustReport>(), "ButtonRunReport"));
        QCOMPARE(Result(siv.Front<TfrmEcReportDisplay>()), "Kontant:1;300;0|Kort:1;252.50;50.50");
    }

    void closingASessionBringsItsReport()
    {
        LedgerDesk siv;
        const Answers answers{mrYes};
        auto *const pages = siv.Open(516)->findChild<QTabWidget *>("PageControl1");
        pages->setCurrentIndex(1);
        QApplication::processEvents();
        siv.Expect({RegisterDesk::OK});
        QVERIFY(Trigger(*siv.frame, "ButtonCloseSession"));
        QCOMPARE(pages->tabText(pages->currentIndex()), "Reports");
        QVERIFY(siv.Figures(pages->currentWidget()).contains("No payments registered") && siv.printer.words.contains("Attest:"));
    }

    void aCompanyListLeftOpenOvernightHasWhatIsSavedTheNextDay()
    {
        LedgerDesk siv;
        EconomyFrame *const frame = siv.Show("CompanyOverview");
        SetNow(Now().AddDays(1));
        siv.desk.clinic.Run("UPDATE Session SET LastUse = ?", {UtcNow()});
        Cashier(siv.desk.clinic, "anna", 1).Line(PatientID(516), 300, AddressID(22));
        frame->Refresh();
        QVERIFY(siv.ListOf(frame)->FindRow(0, "Norra Taxi") > 0);
    }

    void aCompanyLeadsToItsInvoices()
    {
        LedgerDesk siv;
        EconomyFrame *const frame = siv.Show("CompanyOverview");
        QCOMPARE(frame->windowTitle(), "Company list (Kassan)");
        TZVTreeList *const list = siv.ListOf(frame);
        QCOMPARE(list->GetFocusedRow()->GetText(0), "Byggbolaget");
        Cashier anna(siv.desk.clinic, "anna", 1);
        anna.Open();
        const int invoice = anna.Pay({8, 9}, {}, pkInvoice, AddressID(21));
        frame->findChild<TZVDropDownMonthCalendar *>("cxDateEditFrom")->SetDate(Today().AddDays(-90));
        frame->Refresh();
        QVERIFY(list->GetRowCount() == 1 && !Trigger(*frame, "btnViewCompanyInvoice"));
        const auto *const told = frame->findChild<QLabel *>("lblSelection");
        QCOMPARE(told->text(), "");                             // this date does not count yet
        frame->findChild<QRadioButton *>("RadioButtonPeriod")->click();
        frame->Refresh();
        QVERIFY2(told->text().startsWith("Show all within period; From: "), qPrintable(told->text()));
        QTest::keyClick(list->SubTreeList, Qt::Key_Return);
        QCOMPARE(siv.Front<EconomyFrame>()->windowTitle(), "Company invoice - Byggbolaget - Kassan");

        QCOMPARE(siv.Show("EcReportDisplay", kassan + EconomyFrame::Parameters{{"AddressID", "21"}, {"AddressName", "Byggbolaget"}, {"Number", "5"},
                                                                               {"TrMainID", QString::number(invoice)}})->windowTitle(),
                                                                               "Company invoice/Byggbolaget - 5");
        QCOMPARE(siv.Texts("cxGridArticleView", 6), QStringList({"Hälsokontroll", "Intyg"}));
        siv.Expect({RegisterDesk::OK});
        siv.Front<EconomyFrame>()->Print();
        QVERIFY2(siv.printer.words.contains(QRegularExpression("Company Byggbolaget, Industrivägen 1, .* Invoice # 5")), qPrintable(siv.printer.words));
    }
};

TEST_CLASS(TestEconomyReports)
#include "economyreports.moc"
