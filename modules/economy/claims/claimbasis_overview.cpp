#include "modules/economy/claims/claimbasis_overview.h"
#include "controls/layout.h"
#include "core/facade/economy/ecclient.h"
#include "core/session/ask.h"
#include "modules/economy/session/economyfunctions.h"

TfrmEcClaimBasisOverView::TfrmEcClaimBasisOverView(QWidget *parent)
    : EconomyFrame(parent, tr("Claim basis overview"), 113002),
      list_(new DataGrid("ZVTreeList1", {{"TrClaimBasisID", "#", 60},
                                         {"Created", tr("Date"), 132},
                                         {"Name", tr("Agreement"), 200},
                                         {"CreatedBy", tr("Created by"), 150,
                                          [](const Recordset &row) { return GetUserName(row.Get<UserDataID>("CreatedBy")); }},
                                         {"Comment", tr("Comment"), 0}})),
      from_(DayField("ZVDropDownMonthCalendarFrom", 180)), menu_(new QMenu(this))
{
    const auto create = [this] { Open("ClaimBasisView", {}, mcNew, vsNew); };
    const auto view = [this] {
        if (list_->GetFocusedRow())
            Open("ClaimBasisView", {{"TrClaimBasisID", list_->Current().Text("TrClaimBasisID")}});
    };
    SetContents(ui::areas(list_));
    AddTool("btnNew", tr("New"), "new", create);
    on(menu_->addAction(tr("New claim basis")), &QAction::triggered, this, create);
    menu_->addAction(AddTool("btnView", tr("View claim basis"), "view", view));
    ShowSlidePanel(ui::column(ui::group(tr("Period"), ui::line(tr("From:"), from_)), UpdateButton(), ui::stretch()));
    OnChoose(list_, view);
}

bool TfrmEcClaimBasisOverView::Begin()
{
    if (!NeedModule())
        return false;
    setWindowTitle(QString("%1 (%2)").arg(tr("Claim basis overview"), session.ecModuleName.trimmed()));
    Load();
    return true;
}

void TfrmEcClaimBasisOverView::Load()
{
    list_->Show(Ask(&IEcClient::GetTrClaimBases, session.ecModuleID, from_->GetDate()));
}

#include "moc_claimbasis_overview.cpp"
