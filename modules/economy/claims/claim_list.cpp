#include "modules/economy/claims/claim_list.h"
#include "controls/layout.h"
#include "core/facade/economy/ecclient.h"
#include "core/session/ask.h"
#include "modules/economy/dialogs/selectdialogs.h"
#include "modules/economy/session/ecprint.h"

using G = ClaimGrid;

TfrmEcClaimList::TfrmEcClaimList(QWidget *parent)
    : EconomyFrame(parent, tr("Claim list"), 113004),
      grid_(new G({{G::ID}, {G::Cancelled}, {G::Preliminary, tr("Prel.")}, {G::Code, tr("Article no")}, {G::Article}, {G::Version}, {G::Level},
                   {G::Ack}, {G::NoAck}, {G::Net, tr("Net")}, {G::Fee}, {G::Claimed}, {G::Units}, {G::Number}, {G::Owner}, {G::Specialty}, {G::PaymentDate}, {G::Patient},
                   {G::CodeNumber}, {G::Created}})),
      from_(DayField("ZVDropDownMonthCalendarFrom", 30)), to_(DayField("ZVDropDownMonthCalendarTo", 0))
{
    using namespace ui;
    SetCanPrint(true);
    SetContents(areas(grid_));
    AddTool("btnEdit", tr("Edit"), "edit", [this] { EditClaim(); });
    AddTool("btnView", tr("View"), "view", [this] {
        if (const std::optional<EcClaim> claim = grid_->Current())
            ExecuteCommand(BuildClaimViewCommand(claim->id));
    });
    ShowSlidePanel(column(group(tr("Period"), line(tr("From:"), from_), line(tr("To:"), to_)), UpdateButton(), stretch()));
    OnChoose(grid_, [this] { EditClaim(); });
}

bool TfrmEcClaimList::Begin()
{
    int contract = Param("EcContractID").toInt();
    if (!NeedModule() || (contract < 1 && !SelectEcContract(Ask(&IEcClient::GetEcContracts, session.ecModuleID, false), contract)))
        return false;
    agreement_ = Ask(&IEcClient::GetEcContract, contract);
    setWindowTitle(tr("Claim list") + " - " + agreement_.Text("Name"));
    const WaitCursor wait;
    Load();
    return true;
}

void TfrmEcClaimList::Load()
{
    grid_->Show(FromRows<EcClaim>(Ask(&IEcClient::GetTrArticleClaims, agreement_.Int("EcContractID"), from_->GetDate(), to_->GetDate())));
    const EcClaims &claims = grid_->Claims();
    grid_->SetVisible(G::Net, std::ranges::any_of(claims, &EcClaim::net) && !std::ranges::all_of(claims, &EcClaim::net));
}

void TfrmEcClaimList::EditClaim()
{
    if (const std::optional<EcClaim> claim = grid_->Current())
        OpenEditor(EditClaimCommand(*claim, session.ecModuleID));
}

void TfrmEcClaimList::Print()
{
    const auto told = ReadForPaper();
    const ClaimPrintDataSets sets = BuildClaimPrintDataSets(grid_->Claims());
    Recordset header = ClaimPrintHeader(session.ecModuleName, Today(), FrameData()->user.name, agreement_, ClaimTotals(grid_->Claims()));
    header.Post();
    EcReportManager manager(GetParty(), "Economy_ClaimList", {});
    manager.AddXDataset("HeaderInformation", header);
    manager.AddXDataset("CancelledClaims", sets.cancelledClaims);
    manager.AddMainDataSet("ClaimList", sets.claimList);
    manager.Execute();
}

#include "moc_claim_list.cpp"
