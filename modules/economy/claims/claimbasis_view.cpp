#include "modules/economy/claims/claimbasis_view.h"
#include "controls/layout.h"
#include "core/base/dates.h"
#include "core/facade/economy/ecclient.h"
#include "core/facade/errors.h"
#include "core/session/ask.h"
#include "formats/xml/ecclaimbasis.h"
#include "frames/addresses/addressformlist.h"
#include "framework/storefrom.h"
#include "modules/economy/dialogs/selectdialogs.h"
#include "modules/economy/dialogs/smalldialogs.h"
#include "modules/economy/session/economyfunctions.h"
#include "modules/economy/session/ecprint.h"

namespace {
using G = ClaimGrid;
enum { askForDiagnoses = 1, needDiagnoses = 2 };

// Without those that are taken back. What is owed follows when these are, too.
TClaimTotals NewClaimTotals(EcClaims claims)
{
    std::erase_if(claims, &EcClaim::takenBack);
    return ClaimTotals(claims);
}
}

TfrmEcClaimBasisView::TfrmEcClaimBasisView(QWidget *parent)
    : EconomyFrame(parent, tr("Claim basis"), 113003), RichViewClaimBasisHeader(FiguresView("RichViewClaimBasisHeader")), PanelClaimBasisSettings(new QWidget),
      to_(DayField("ZVDropDownMonthCalendarToDate", 0)), CheckBoxCreateFile(ui::MakeField<QCheckBox>("CheckBoxCreateFile", tr("Create file(s)"))),
      grid_(new G({{G::ID}, {G::Cancelled}, {G::Preliminary}, {G::Owner}, {G::Specialty}, {G::Code}, {G::Article}, {G::Version}, {G::Level},
                   {G::Ack}, {G::NoAck},
                   {G::Net}, {G::Fee}, {G::Claimed}, {G::Units}, {G::PaymentDate}, {G::Number}, {G::Patient}, {G::CodeNumber}, {G::Created}, {G::Diagnosis}}))
{
    using namespace ui;
    SetCanPrint(true);
    PanelClaimBasisSettings->setObjectName("PanelClaimBasisSettings");
    PanelClaimBasisSettings->setLayout(column(group(tr("Claim basis settings"), line(tr("Include up to:"), to_, CheckBoxCreateFile))));
    SetHidesRows(CheckBoxCreateFile, false);
    grid_->setMinimumHeight(9 * fontMetrics().height());        // a small screen is scrolled to it
    SetContents(areas(RichViewClaimBasisHeader, PanelClaimBasisSettings, grid_));
    LoadOnReturn();
    AddTool("btnCreateFiles", tr("Create file(s)"), "export", [this] { CreateFiles(); });
    AddTool("btnEdit", tr("&Edit"), "edit", [this] { EditClaim(); });
    AddTool("btnView", tr("&View "), "view", [this] {
        if (const std::optional<EcClaim> claim = grid_->Current())
            ExecuteCommand(BuildClaimViewCommand(claim->id, claim->version));
    });
    AddTool("btnCreateClaimBasis", tr("Create claim basis"), "new", [this] { CreateClaimBasis(); });
    AddTool("btnConfirmClaim", tr("Confirm claim"), "done", [this] {
        if (const std::optional<EcClaim> claim = grid_->Current()) {
            ConfirmClaim(claim->id, claim->version);
            Refresh();
        }
    });
    AddTool("btnDiagnosis", tr("Edit/View diagnosis"), "diagnosis", [this] { EditDiagnosis(); });
    AddTool("btnGroupByOwner", tr("Group by care prov"), "people", [this] { grid_->GroupBy(G::Owner); });
    AddTool("btnExportXML", tr("Export to XML"), "save", [this] { ExportClaimBasisToXML({}); });
    on(to_, &TZVDropDownMonthCalendar::EditValueChanged, this, &EconomyFrame::Refresh);
    on(grid_->SubTreeList, &TZVCustomcxTreeList::FocusedNodeChanged, this, &TfrmEcClaimBasisView::UpdateButtons);
    OnChoose(grid_, [this] { EditClaim(); });
}

bool TfrmEcClaimBasisView::Begin()
{
    basis_ = Param("TrClaimBasisID").toInt();
    contract_ = Param("EcContractID").toInt();
    if (!NeedModule())
        return false;
    if (contract_ < 1 && basis_ < 1 && !SelectEcContract(Ask(&IEcClient::GetEcContracts, session.ecModuleID, false), contract_))
        return false;
    const bool hasFiles = !Ask(&IEcClient::GetFileExports, session.ecModuleID).IsEmpty();
    CheckBoxCreateFile->setEnabled(hasFiles);
    CheckBoxCreateFile->setChecked(hasFiles);
    Tool("btnCreateFiles")->setVisible(hasFiles);
    settings_ = LoadEcModuleCommonSettings(session.ecModuleID);
    {
        const WaitCursor wait;
        Load();
    }
    if (grid_->Claims().empty())
        Tell(tr("Confirm claim basis"), tr("No new claims found."), mtError);
    return !grid_->Claims().empty();
}

bool TfrmEcClaimBasisView::MatchesCommand(const TZVModuleParamCommand &command)
{
    if (command.params.GetValue("Name") != "ClaimBasisView" || command.params.GetValue("TrClaimBasisID").trimmed() != QString::number(basis_))
        return false;
    const WaitCursor wait;
    BuildHeader();
    return true;
}

void TfrmEcClaimBasisView::Load()
{
    const bool isNew = basis_ < 1;
    setWindowTitle(isNew ? tr("Claim basis") + " - " + tr("New") : QString("%1 (%2)").arg(tr("Claim basis")).arg(basis_));
    PanelClaimBasisSettings->setVisible(isNew);
    SetHidesRows(to_, isNew);
    Tool("btnCreateClaimBasis")->setVisible(isNew);
    Tool("btnDiagnosis")->setVisible(isNew && settings_.AddDiagnosisToArticle() > 0);
    created_ = Today();
    creator_ = FrameData()->user.name;
    if (!isNew) {
        const Recordset head = Ask(&IEcClient::GetTrClaimBasis, basis_);
        created_ = head.Date("Created");
        creator_ = GetUserName(head.Get<UserDataID>("CreatedBy"));
        contract_ = head.Int("EcContractID");
    }
    EcClaims claims = FromRows<EcClaim>(isNew ? Ask(&IEcClient::GetNewTrArticleClaims, contract_, to_->GetDate()) : Ask(&IEcClient::GetTrClaimBasisClaims, basis_));
    for (EcClaim &claim : claims)
        if (claim.cancelled)
            claim.TakeBack();
    grid_->Show(std::move(claims));
    grid_->SetVisible(G::Units, std::ranges::any_of(grid_->Claims(), [](const EcClaim &claim) { return claim.units != 0; }));
    grid_->SetVisible(G::Net, std::ranges::any_of(grid_->Claims(), &EcClaim::net));
    BuildHeader();
    UpdateButtons();
}

QString TfrmEcClaimBasisView::Funder() const
{
    return TZVAddressFormList().GetAddressField(agreement_.Get<AddressID>("AddressID"), "Name");
}

void TfrmEcClaimBasisView::BuildHeader()
{
    agreement_ = Ask(&IEcClient::GetEcContract, contract_);
    const bool isNew = basis_ < 1;
    const TClaimTotals totals = NewClaimTotals(grid_->Claims()), owed = ClaimTotals(grid_->Claims());
    const ClaimPrintDataSets occurring = BuildClaimPrintDataSets(grid_->Claims());
    const auto day = [](DateTime date) { return DateToDisplayString(false, date); };

    QStringList info = isNew ? QStringList{tr("New claim basis")} : QStringList{QString("# %1").arg(basis_), session.ecModuleName, day(created_), creator_};
    info << QString() << tr("Occuring specialties:") << occurring.specialties << QString() << tr("Occuring care providers:") << occurring.careProviders;

    QList<FigureLine> agreement{{tr("ID:"), agreement_.Text("AgreementID")}, {tr("Name:"), agreement_.Text("Name")}};
    if (agreement_.Int("AddressID") > 0)
        agreement.append({tr("Responsible for funding:"), Funder()});
    if (Amount accumulated; isNew) {
        agreement.append({tr("Current reimb level:"), QString::number(GetCurrentReimbursementLevel(agreement_, accumulated))});
        agreement.append({tr("Ack reimbursement:"), MoneyText(accumulated, 2)});
    }

    QList<FigureLine> summary{{tr("Count:"), QString::number(totals.claimCount)},
                              {tr("Reimb (Ackumulate):"), MoneyText(totals.ackumulatedReimb, 2)},
                              {tr("Reimb (No ack):"), MoneyText(totals.notAckumulatedReimb, 2)}};
    if (owed.cancelledCount)
        summary.append({tr("Retroactive cancellations:"), QString("%1 (%2)").arg(owed.cancelledCount).arg(MoneyText(owed.claimTotal - totals.claimTotal, 2))});
    summary.append({tr("Claim total:"), MoneyText(owed.claimTotal, 2)});
    if (totals.unitsTotal > 0)
        summary.append({tr("Units:"), FixedText(Amount(totals.unitsTotal))});
    if (!isNew && totals.claimCount)
        summary.append({tr("Period"), day(totals.firstCreated) + " - " + day(totals.lastCreated)});

    const RichTable table = NewFigures(*RichViewClaimBasisHeader);
    for (int column = 0; const QString &heading : {tr("Info"), tr("Agreement"), tr("Claim basis summary")})
        AddFigureHeading(table, 0, column++, heading);
    table.Cell(1, 0).AddText(info.join('\n'));
    AddFigureLines(table.Cell(1, 1), agreement, rpText);
    AddFigureLines(table.Cell(1, 2), summary);
    RichViewClaimBasisHeader->moveCursor(QTextCursor::Start);
}

void TfrmEcClaimBasisView::UpdateButtons()
{
    const std::optional<EcClaim> claim = grid_->Current();
    Tool("btnCreateFiles")->setEnabled(basis_ > 0);     // the plug-ins know a basis by its number
    Tool("btnDiagnosis")->setEnabled(claim.has_value());
    Tool("btnConfirmClaim")->setEnabled(claim && claim->IsUnconfirmed());
    Tool("btnEdit")->setEnabled(claim && !claim->cancelled);
}

void TfrmEcClaimBasisView::CreateClaimBasis()
{
    const DateTime to = to_->GetDate();
    QList<int> seen;        // what has come since waits for the next basis
    for (const EcClaim &claim : grid_->Claims())
        seen << claim.trArticleID;
    if (!Confirm(tr("Confirm claim basis"), tr("Creating claim basis including claims up to %1. Do you want to proceed?").arg(DateToDisplayString(false, to))))
        return;
    Refresh();      // diagnoses may have come, too
    if (!MayLackDiagnoses(to, seen) || !ConfirmAll(to, seen))
        return;
    basis_ = Ask(&IEcClient::CreateTrClaimBasis, contract_, to, seen);
    Refresh();
    if (basis_ < 1)     // a colleague has taken them
        return Tell(tr("Confirm claim basis"), tr("No new claims found."), mtError);
    if (settings_.ExportEcClaimBasisToDefaultXML())     // a folder that is gone is told, and the basis is printed all the same
        guarded(this, [this] { ExportClaimBasisToXML(settings_.EcClaimBasisDefaultXMLPath()); });
    Print();
    if (CheckBoxCreateFile->isChecked())
        CreateFiles();
}

bool TfrmEcClaimBasisView::MayLackDiagnoses(DateTime to, const QList<int> &seen) const
{
    QStringList gone;
    int lacking = 0;
    for (const EcClaim &claim : grid_->Claims())
        if (claim.paid.Day() <= to && !claim.cancelled && seen.contains(claim.trArticleID)) {       // a cancelled one can get none any more
            lacking += claim.diagnoseCode.isEmpty();
            if (claim.diagnosisGone)
                gone << QString("%1  %2 (%3)").arg(claim.patientName, claim.codeNumber, GetUserName(claim.ownedBy));
        }
    // Whoever changed the casebook may not have been the care provider, who alone can change the claim.
    if (!gone.isEmpty()
        && !Confirm(tr("New claim basis"), tr("These claims have a diagnosis that was corrected or deleted in the casebook. Only the care provider can change it:"
                                              "\r\n\r\n%1\r\n\r\nDo you want to continue anyway?").arg(gone.join("\r\n")), mbNo))
        return false;
    const int level = lacking ? settings_.DiagnosisRequiredLevel() : 0;
    if (level == askForDiagnoses)
        return Confirm(tr("New claim basis"), tr("There are %1 claims without diagnoses. Do you want to continue anyway?").arg(lacking));
    if (level == needDiagnoses)
        Tell(tr("New claim basis"),
             tr("There are %1 claims without diagnoses. You have to add diagnoses to \r\nthese claims before you can create this claim basis").arg(lacking));
    return level != needDiagnoses;
}

bool TfrmEcClaimBasisView::ConfirmAll(DateTime to, const QList<int> &seen)
{
    Recordset claims = Ask(&IEcClient::GetUnconfirmedTrArticleClaims, contract_, to);
    claims.SetOnFilterRecord([&](const Recordset &row) { return seen.contains(row.Int("TrArticleID")); });
    claims.SetFiltered(true);
    if (claims.IsEmpty())
        return true;
    if (!Confirm(tr("New claim basis"), tr("%1 claims has not been confirmed. Do you want to confirm them all and continue?").arg(claims.RecordCount())))
        return false;
    for (; !claims.Eof(); claims.Next()) {
        claims.Set("ConfirmedBy", FrameData()->user.userDataID);
        claims.Set("Confirmed", Now());
        claims.Post();
    }
    if (TellIfOvertaken(tr("New claim basis"), [&] { Ask(&IEcClient::SaveTrArticleClaimConfirmation, claims); }))
        return true;
    Refresh();
    return false;
}

void TfrmEcClaimBasisView::EditDiagnosis()
{
    const std::optional<EcClaim> claim = grid_->Current();
    if (!claim)
        return;
    Recordset diagnosis;
    try {
        diagnosis = Ask(&IEcClient::GetTrArticleForDiagnosis, claim->trArticleID);
    } catch (const FacadeError &error) {
        if (error.Number() != erNoReadAccess)
            throw;
        return Tell(tr("View claim diagnosis"), tr("Only the responsible care provider can view the claim diagnosis."));
    }
    TZVCustomSettings userSettings = TZVEconomySettings::Node(session.ecModuleID);
    const QString shortList = userSettings.ReadString("DiagnoseList", {});
    TFormEcSelectDiagnose dialog({.code = diagnosis.Text("DiagnoseCode"), .name = diagnosis.Text("DiagnoseName")});
    dialog.setWindowTitle(dialog.windowTitle() + " - " + claim->patientName + "  " + claim->codeNumber);      // his column may lie beyond the edge of the window
    dialog.SetShortList(shortList);
    if (!StoreFrom(dialog, [&] { SaveClaimDiagnosis(diagnosis, dialog.EditDiagnosisCode->text(), dialog.EditDiagnoseText->text()); }))
        return;
    if (dialog.GetShortList() != shortList)
        userSettings.WriteString("DiagnoseList", dialog.GetShortList());
    Refresh();
}

void TfrmEcClaimBasisView::EditClaim()
{
    if (const std::optional<EcClaim> claim = grid_->Current())
        OpenEditor(EditClaimCommand(*claim, session.ecModuleID));
}

void TfrmEcClaimBasisView::ExportClaimBasisToXML(QString fileName)
{
    // Whoever sends that file claims the same once more by the next one.
    if (basis_ < 1 && !Confirm(tr("Export to XML"), tr("This claim basis has not been created yet, so the next one will have the same claims again.\r\n\r\n"
                                                       "Do you want to export it anyway?"), mbNo))
        return;
    if (fileName.isEmpty() || QFile::exists(fileName)) {        // the basis of another agreement may still wait there to be sent
        QFileDialog dialog(this, {}, fileName, "*.xml (*.xml)");
        dialog.setAcceptMode(QFileDialog::AcceptSave);
        dialog.setDefaultSuffix("xml");
        if (!dialog.exec())
            return;
        fileName = dialog.selectedFiles().first();
    }
    const auto basis = NewECCLAIM_BASIS();
    basis.OwnerDocument().SetEncoding("UTF-8");
    basis.SetEcClaimBasisID(basis_);
    basis.SetCreatedDate(DateTimeToXML(created_));
    basis.SetAgreementName(agreement_.Text("Name"));
    basis.SetAgreementID(agreement_.Int("AgreementID"));
    basis.SetAgreementCode(agreement_.Text("AgreementCode"));
    if (agreement_.Int("AddressID") > 0)
        basis.SetResponsibleForFunding(Funder());
    for (const EcClaim &claim : grid_->Claims()) {
        const auto element = basis.Claims().Add();
        element.SetClaimID(claim.id);
        element.SetCareProvider(GetUserName(claim.ownedBy));
        element.SetSpecialty(claim.ecUnitName);
        element.SetArticleCode(claim.articleCode);
        element.SetArticleName(claim.articleName);
        element.SetVersion(claim.version);
        element.SetReimbursementLevel(claim.level);
        if (claim.ackumulate)
            element.SetReimbursementAckumulated(claim.reimbursement.ToDouble());
        else
            element.SetReimbursementNotAckumulated(claim.reimbursement.ToDouble());
        element.SetFee(claim.fee.ToDouble());
        element.SetClaim(claim.claimed.ToDouble());
        element.SetUnits(claim.units);
        element.SetPaymentDate(DateTimeToXML(claim.paid));
        element.SetPaymentNumber(claim.number);
        element.SetPatientName(claim.patientName);
        element.SetPatientCodeNumber(claim.storedNumber);
        element.SetCreatedDate(DateTimeToXML(claim.created));
        element.SetDiagnosisCode(claim.diagnoseCode);
    }
    basis.OwnerDocument().SaveToFile(fileName);
}

void TfrmEcClaimBasisView::Print()
{
    Refresh();
    const auto told = TellOnPaper(*PanelClaimBasisSettings);
    TFormSelectClaimBasisPrintOut dialog(this);
    if (dialog.ShowModal() != mrOk)
        return;
    QList<int> units;
    QHash<int, EcClaims> claims;
    for (const EcClaim &claim : grid_->Claims()) {
        const int unit = settings_.GroupClaimBasisPrintOutByEcUnitID() ? claim.ecUnitID : 0;
        if (!claims.contains(unit))
            units << unit;
        claims[unit].push_back(claim);
    }
    for (const int unit : units)
        PrintClaims(claims[unit], dialog.CheckBoxSummary->isChecked(), dialog.CheckBoxList->isChecked());
}

void TfrmEcClaimBasisView::PrintClaims(const EcClaims &claims, bool summary, bool list)
{
    ClaimPrintDataSets sets = BuildClaimPrintDataSets(claims);
    Recordset header = ClaimPrintHeader(session.ecModuleName, created_, creator_, agreement_, NewClaimTotals(grid_->Claims()),
                                        {{"TrClaimBasisID", FieldType::Integer}, {"OccuringSpecialties", FieldType::String, 200},
                                         {"OccuringCareProviders", FieldType::String, 200}, {"CurrentReimbursementLevel", FieldType::Integer},
                                         {"TotalAckumulatedReimbursement", FieldType::Currency}, {"NewVersionsSent", FieldType::Integer},
                                         {"ClaimTotal", FieldType::Currency}});
    header.Set("TrClaimBasisID", basis_);
    header.Set("OccuringSpecialties", sets.specialties.join(", "));
    header.Set("OccuringCareProviders", sets.careProviders.join(", "));
    header.Set("CurrentReimbursementLevel", agreement_.Int("CurrentReimbLevel"));
    header.Set("TotalAckumulatedReimbursement", agreement_.Get<Amount>("AckReimbursement"));
    header.Set("NewVersionsSent", sets.newVersionCount);
    header.Set("ClaimTotal", ClaimTotals(claims).claimTotal);
    header.Post();
    const auto print = [&](const char *report, const char *order) {
        sets.claimList.SetSort(order);
        EcReportManager manager(GetParty(), report, {});
        manager.AddXDataset("HeaderInformation", header);
        manager.AddXDataset("CancelledClaimsInPrevClaimBasis", sets.cancelledClaims);
        manager.AddMainDataSet("ClaimList", sets.claimList);
        manager.Execute();
    };
    if (summary && settings_.GroupClaimBasisPrintOutByEcUnitID())
        print("Economy_ClaimBasis_GroupEcUnit", "EcUnitID ASC, ArticleCode ASC, ArticleName ASC");
    else if (summary)
        print("Economy_ClaimBasis", "ArticleCode ASC, ArticleName ASC");
    if (list)
        print("Economy_ClaimBasisList", "");
}

TFormSelectClaimBasisPrintOut::TFormSelectClaimBasisPrintOut(QWidget *owner)
    : TZVStoredPosForm(owner, "FormSelectClaimBasisPrintOut"), CheckBoxSummary(ui::MakeField<QCheckBox>("CheckBoxSummary", tr("&Summary of claims"))),
      CheckBoxList(ui::MakeField<QCheckBox>("CheckBoxList", tr("&List of claims")))
{
    setWindowTitle(tr("Print claim basis"));
    helpContext = HelpContext(113003);
    CheckBoxSummary->setChecked(true);
    setLayout(ui::column(ui::group(tr("Select print out type"), CheckBoxSummary, CheckBoxList), ButtonRow()));
}

#include "moc_claimbasis_view.cpp"
