#include "modules/economy/reports/sessionreport.h"
#include "modules/economy/accounting/accounting.h"
#include "modules/economy/reports/genericreport.h"

TfrmEcSessionReport::TfrmEcSessionReport(QWidget *parent) : EcReportFrame(parent, tr("Session report"), 113073), TabControl1(new QTabWidget)
{
    TabControl1->setObjectName("TabControl1");
    TabControl1->setDocumentMode(true);
    client_->addWidget(TabControl1);
    setFocusProxy(TabControl1);
    Tool("btnSettings")->setVisible(false);
}

TfrmEcSessionReport::~TfrmEcSessionReport()
{
    TabControl1->disconnect(this);
}

bool TfrmEcSessionReport::Begin()
{
    session.ecCashRegID = Param("EcCashRegID").toInt();
    session.ecCashRegName = Param("EcCashRegName");
    session.trSessionID = Param("SessionID").toInt();
    if (session.ecModuleID <= 0 && !SelectCashRegister(session))
        return false;
    setWindowTitle(tr("Session report") + ' ' + QString::number(session.trSessionID) + " (" + session.ecCashRegName.trimmed() + ')');
    accounting_ = new TFrameAccounting(session.ecCashRegID, session.ecCashRegName, false, session.ecModuleID, session.ecModuleName);
    TabControl1->addTab(accounting_, tr("Session accounting"));
    MakeSessionList();
    ZVSlidePanel->hide();
    TabControl1->addTab(list_, tr("Payment list"));
    TabControl1->setTabVisible(TabControl1->addTab(report_ = new TFrameGenericReport, tr("Report")), false);
    accounting_->OnStandardReport = [this](const TCurrentAccounting &figures, const Recordset &events, const SessionReportOptions &options) {
        report_->ShowSessionReport(figures, events, options, [this] {
            TabControl1->setTabVisible(ReportTab, true);
            TabControl1->setCurrentIndex(ReportTab);
        });
    };
    accounting_->OnDefinedReport = [this](int ecCashRegID, const QString &cashRegName, int trSessionID, const QString &, int) {
        Parameters parameters{{"EcCashRegID", QString::number(ecCashRegID)}, {"EcCashRegName", cashRegName}};
        if (trSessionID > 0)
            parameters.append({"TrSessionID", QString::number(trSessionID)});
        Open("CustReports", parameters, mcOverView, vsEdit);
    };
    accounting_->LoadSession(session.trSessionID, session.ecCashRegID);
    on(TabControl1, &QTabWidget::currentChanged, this, [this](int tab) {
        ZVSlidePanel->setVisible(tab == PaymentListTab);
        if (tab == PaymentListTab)
            LoadPaymentList();
    });
    return true;
}

void TfrmEcSessionReport::Load()
{
    accounting_->LoadSession(session.trSessionID, session.ecCashRegID);
    LoadPaymentList();
    SetCanRefresh(false);
}

void TfrmEcSessionReport::LoadPaymentList()
{
    if (session.trSessionID <= 0)       // the server would list the payments of all time
        return;
    list_->ArticleFilter = report_->PaymentListFilter();
    list_->LoadList({.trSessionID = session.trSessionID, .ecCashRegID = session.ecCashRegID, .cashRegName = session.ecCashRegName});
}

void TfrmEcSessionReport::Print()
{
    if (TabControl1->currentIndex() != ReportTab)
        return;
    LoadPaymentList();
    list_->PrintList();
}

#include "moc_sessionreport.cpp"
