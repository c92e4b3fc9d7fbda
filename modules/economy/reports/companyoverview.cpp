#include "modules/economy/reports/companyoverview.h"
#include "controls/layout.h"
#include "core/facade/economy/ecclient.h"
#include "core/session/ask.h"

using namespace ui;

TfrmEconomyCompanyOverview::TfrmEconomyCompanyOverview(QWidget *parent)
    : EconomyFrame(parent, tr("Company list "), 113074), ZVTreeList1(new TZVTreeList),
      RadioButtonPending(MakeField<QRadioButton>("RadioButtonPending", tr("Show articles not invoiced"))),
      cxDateEditPendingTo(DayField("cxDateEditPendingTo", 0)),
      cxDateEditFrom(DayField("cxDateEditFrom", 180)), cxDateEditTo(DayField("cxDateEditTo", 0)), PopupMenu1(new QMenu(this))
{
    ZVTreeList1->setObjectName("ZVTreeList1");
    ZVTreeList1->AddColumn(tr("Company/Organisation"), 300).SetAutoWidth(true);
    SetContents(areas(ZVTreeList1));
    SetCanRefresh(false);
    AddTool("btnViewCompanyInvoice", tr("View &company invoice"), "view", [this] { ViewCompanyInvoice(); });
    on(PopupMenu1->addAction(tr("View company invoice")), &QAction::triggered, this, &TfrmEconomyCompanyOverview::ViewCompanyInvoice);
    RadioButtonPending->setChecked(true);
    auto *const period = MakeField<QRadioButton>("RadioButtonPeriod", tr("Show all within period"));
    SetHidesRows(period, true);
    ShowSlidePanel(column(RadioButtonPending, line(tr("Up to and including:"), cxDateEditPendingTo), period, line(tr("From:"), cxDateEditFrom),
                          line(tr("To:"), cxDateEditTo),
                          row(UpdateButton()), stretch()));
    OnChoose(ZVTreeList1, [this] { ViewCompanyInvoice(); });
    on(ZVTreeList1->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, &TfrmEconomyCompanyOverview::UpdateButtons);
}

bool TfrmEconomyCompanyOverview::Begin()
{
    if (!NeedModule())
        return false;
    setWindowTitle(tr("Company list ").trimmed() + " (" + session.ecModuleName.trimmed() + ')');
    Load();
    ZVTreeList1->FitColumns();
    return true;
}

void TfrmEconomyCompanyOverview::Load()
{
    const bool isPending = RadioButtonPending->isChecked();
    SetHidesRows(cxDateEditPendingTo, isPending);
    for (QWidget *const ofPeriod : {cxDateEditFrom, cxDateEditTo})
        SetHidesRows(ofPeriod, !isPending);
    Recordset companies = isPending
        ? Ask(&IEcClient::GetCompaniesWithPendingArticles, session.ecModuleID, cxDateEditPendingTo->GetDate())
        : Ask(&IEcClient::GetCompaniesWithInvoices, session.ecModuleID, cxDateEditFrom->GetDate(), cxDateEditTo->GetDate());
    {
        const UpdateLock lock(ZVTreeList1);
        ZVTreeList1->Clear();
        TZVTreeListRow *const heading = ZVTreeList1->AddRow(0, true, tr("Companies with invoices/pending articles within period"));
        heading->SetRowKind(rkGroup);
        for (; !companies.Eof(); companies.Next())
            heading->AddChild(companies.Text("Name"))->SetTag(companies.Int("AddressID"));
    }
    ZVTreeList1->SelectFirstRow();
    UpdateButtons();
}

const TZVTreeListRow *TfrmEconomyCompanyOverview::Company() const
{
    const TZVTreeListRow *const row = ZVTreeList1->GetFocusedRow();
    return row && row->GetTag() > 0 ? row : nullptr;
}

void TfrmEconomyCompanyOverview::UpdateButtons()
{
    for (QAction *const view : {Tool("btnViewCompanyInvoice"), PopupMenu1->actions().first()})
        view->setEnabled(Company());
}

void TfrmEconomyCompanyOverview::ViewCompanyInvoice()
{
    if (const TZVTreeListRow *const row = Company())
        Open("CompanyInvoice", {{"EcCashRegID", "0"}, {"EcCashRegName", {}}, {"AddressID", QString::number(row->GetTag())}, {"SessionID", "0"}},
             mcOverView, vsEdit);
}

#include "moc_companyoverview.cpp"
