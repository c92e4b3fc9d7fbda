#include "modules/economy/reports/reportviews.h"
#include "controls/layout.h"
#include "core/base/dates.h"
#include "core/facade/economy/ecclient.h"
#include "core/session/ask.h"
#include "frames/addresses/addressformlist.h"
#include "modules/economy/claims/claimhelpers.h"
#include "modules/economy/module/economy_data.h"
#include "modules/economy/reports/genericreport.h"
#include "modules/economy/reports/reportrun.h"
#include "modules/economy/session/ecprint.h"

namespace {
void PrintResult(TZVParty *party, int reportDefID, const EcReportPrintData &data)
{
    const QString name = "Economy_Report";
    EcReportManager manager(party, name, {});
    manager.AddXDataset("Column_Names", data.columnNames);
    manager.AddXDataset("Head_information", data.head);
    manager.AddXDataset("Output_Cells", data.cells);
    manager.AddMainDataSet("Output_Items", data.items);
    if (reportDefID > 0)
        manager.PrintReportDef(reportDefID, name);
    else
        manager.Execute();
}

QString DayNumber(DateTime day)
{
    return QString::number(day.Value(), 'f', 0);
}
}

EcReportFrame::EcReportFrame(QWidget *parent, const QString &caption, int help) : EconomyFrame(parent, caption, help), client_(ui::areas())
{
    SetContents(client_);
    SetCanRefresh(false);
    SetCanPrint(true);
}

void EcReportFrame::MakeSessionList()
{
    const IXMLEcModuleCommonSettings settings = LoadEcModuleCommonSettings(session.ecModuleID);
    list_ = new TFrameSessionList(session.ecModuleID, GetParty(), settings);
    list_->Handlers.OnViewClaim = [this](int claim) { ExecuteCommand(BuildClaimViewCommand(claim)); };
    list_->Handlers.OnCancel = [this, settings](int trMainID, int ecCashRegID, int trSessionID, PatientID patient) {
        TThisEcSession cancelling = session;        // it joins the session that is open now; the frame stays with the one it shows
        const bool done = CancelPayment(ecCashRegID, trSessionID, trMainID, patient, cancelling, GetParty(), settings.AllowCancelationInClosedSession());
        if (done)
            SetCanRefresh(true);
        return done;
    };
    ShowSlidePanel(ui::column(list_->PanelListSettings, ui::stretch()));
    SetHidesRows(list_->PanelListSettings, false);
    ZVSlidePanel->SetOpenWidth(260);
}

TfrmEcCustReport::TfrmEcCustReport(QWidget *parent) : EcReportFrame(parent, tr("Reports"), 113070) {}

bool TfrmEcCustReport::Begin()
{
    const bool instant = Param("ReportType") == "InstantReport";
    session.ecCashRegID = Param("EcCashRegID").toInt();
    session.trSessionID = Param("TrSessionID").toInt();
    if (!NeedModule())
        return false;
    setWindowTitle((instant ? tr("Instant report") : tr("Reports")) + " - " + session.ecModuleName.trimmed());
    auto *const run = new TFrameReport(session, LoadEcModuleCommonSettings(session.ecModuleID).EcUnitCaption(), instant);
    run->OnShowResult = [this](int type, int index) {
        Open("EcReportDisplay", {{"EcReportType", QString::number(type)}, {"CurrReportIndex", QString::number(index)}}, mcOverView, vsEdit);
    };
    run->OnAutoReport = [this](DateTime to, DateTime from) {
        Open("EcReportDisplay", {{"AutoReport", "True"}, {"FromDate", DayNumber(from)}, {"ToDate", DayNumber(to)}}, mcOverView, vsEdit);
    };
    run->OnPrintReport = [this](int reportDefID, const EcReportPrintData &data) { PrintResult(GetParty(), reportDefID, data); };
    run->OnSelectCompany = [this] {
        TZVAddressFormList book(this);
        return book.ShowModal() == mrOk ? std::pair(book.ChosenAddressID, book.GetAddressField(book.ChosenAddressID, "Name"))
            : std::pair(AddressID(), QString());
    };
    client_->addWidget(run);
    setFocusProxy(run);
    return true;
}

TfrmEcReportDisplay::TfrmEcReportDisplay(QWidget *parent) : EcReportFrame(parent, tr("Report result"), 113072) {}

TfrmEcReportDisplay::~TfrmEcReportDisplay()
{
    if (report_)
        ReleaseEcReport(index_);
}

bool TfrmEcReportDisplay::Begin()
{
    const auto has = [this](std::initializer_list<const char *> names) { return std::ranges::none_of(names, [this](const char *name) { return Param(name).isEmpty(); }); };
    if (!has({"TrMainID"}))
        commandText.clear();            // results end with the program, and an automatic report must not ask and print at the next login
    if (session.ecModuleID <= 0)
        return true;
    if (has({"CurrReportIndex", "EcReportType"})) {
        index_ = Param("CurrReportIndex").toInt();
        setWindowTitle(tr("Report result") + " (" + QString::number(index_) + ')');
        report_ = GetRegisteredEcReport(index_);
        if (!report_)
            return true;
        const EcReportHeader &header = report_->header;
        if (Param("EcReportType").toInt() == ertReport)
            ShowGrid();
        else
            ShowList({.mode = report_->Matrix() ? SessionListQuery::Payments : SessionListQuery::Period, .trSessionID = report_->SessionID(),
                      .fromDate = report_->From(), .toDate = report_->To(),
                      .ids = report_->Matrix() ? report_->Matrix()->GetCell(0, 0).GetTransactionIDs() : QList<int>(), .listName = header.reportName,
                      .applicationName = header.moduleName, .cashRegisters = header.cashRegisters, .cashRegUnits = header.cashRegUnits,
                      .responsibleCareProviders = header.responsibleCareProviders, .cashiers = header.cashiers, .states = header.states,
                      .companies = header.companies, .units = header.units,
                      .reportDefID = report_->reportDefID});
    } else if (has({"AddressID", "TrMainID", "Number"})) {
        setWindowTitle(tr("Company invoice") + '/' + Param("AddressName") + " - " + Param("Number"));
        QList<int> lines;
        for (Recordset rows = Ask(&IEcClient::GetInvoiceArticles, Param("TrMainID").toInt()); !rows.Eof(); rows.Next())
            lines << rows.Int("TrArticleID");
        ShowList({.mode = SessionListQuery::Payments, .ids = lines, .applicationName = session.ecModuleName, .invoiceNumber = Param("Number").toInt(),
                  .companyAddressID = AddressID(Param("AddressID").toInt())});
        list_->Handlers.OnViewClaim = {};
    } else if (has({"FromDate", "ToDate", "AutoReport"})) {
        ShowAutoReport();
    }
    return true;
}

// An empty tab, which only an old command opens, bears a number that the next result gets too; an automatic report is made anew each time.
bool TfrmEcReportDisplay::MatchesCommand(const TZVModuleParamCommand &command)
{
    return (report_ || list_) && EcReportFrame::MatchesCommand(command);
}

void TfrmEcReportDisplay::ShowGrid()
{
    const QStringList &rows = report_->RowNames(), &columns = report_->ColumnNames();
    auto *const grid = new QTableWidget(int(rows.size()), int(columns.size()));
    grid->setObjectName("StringGridReport");
    grid->setEditTriggers(QAbstractItemView::NoEditTriggers);
    grid->setTabKeyNavigation(false);
    grid->setHorizontalHeaderLabels(columns);
    grid->setVerticalHeaderLabels(rows);
    grid->horizontalHeader()->setDefaultAlignment(Qt::AlignRight | Qt::AlignVCenter);
    grid->verticalHeader()->setMinimumWidth(150);
    for (int column = 0; column < columns.size(); ++column) {
        grid->setColumnWidth(column, std::max(125, grid->horizontalHeader()->sectionSizeHint(column)));
        for (int row = 0; row < rows.size(); ++row) {
            const TOutPutCell &output = report_->Output(row, column);
            const double value = output.GetValue();
            auto *const cell = new QTableWidgetItem(output.HasOutput() ? FixedText(Amount(value), value == std::trunc(value) ? 0 : 2) : QString());
            cell->setTextAlignment(Qt::AlignRight | Qt::AlignVCenter);
            grid->setItem(row, column, cell);
        }
    }
    // With several results beside each other, the figures alone would not tell of when and whose they are.
    const EcReportHeader &header = report_->header;
    const QString when = report_->SessionID() > 0 ? tr("Session ID:") + ' ' + QString::number(report_->SessionID())
                                                  : DateToDisplayString(false, report_->From()) + " - " + DateToDisplayString(false, report_->To());
    QLabel *const about = ui::title(QStringList{header.reportName + " (" + when + ')', header.cashRegisters, header.cashRegUnits}.join(" - "));
    about->setObjectName("LabelReport");
    about->setTextFormat(Qt::PlainText);
    about->setWordWrap(true);
    about->setContentsMargins(8, 6, 8, 6);
    client_->addWidget(about);
    client_->addWidget(grid, 1);
    setFocusProxy(grid);
}

void TfrmEcReportDisplay::ShowList(const SessionListQuery &query)
{
    MakeSessionList();
    client_->addWidget(list_);
    list_->ViewAsArticles();
    list_->LoadList(query);
    setFocusProxy(list_);
    QTimer::singleShot(0, list_, qOverload<>(&QWidget::setFocus));      // when the container has shown the page
}

void TfrmEcReportDisplay::ShowAutoReport()
{
    const DateTime from(Param("FromDate").toDouble()), to(Param("ToDate").toDouble());
    auto *const report = new TFrameGenericReport;
    client_->addWidget(report);
    setFocusProxy(report);
    QTimer::singleShot(0, this, [=, this] {     // when the tab shows
        guarded(this, [&] { report->ShowPeriodReport(session.ecModuleID, {.showSummary = false, .showByItem = true, .showByArticle = true}, from, to, session.ecModuleName); });
    });
}

void TfrmEcReportDisplay::Load()
{
    if (list_)
        list_->Reload();
    SetCanRefresh(false);
}

void TfrmEcReportDisplay::Print()
{
    const auto told = ReadForPaper();
    if (list_)
        list_->PrintList();
}

#include "moc_reportviews.cpp"
