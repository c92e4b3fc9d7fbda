#include "modules/economy/claims/claimhelpers.h"
#include "core/base/msgdialogs.h"
#include "core/facade/economy/ecclient.h"
#include "core/session/ask.h"
#include "modules/economy/module/economy_data.h"
#include "modules/economy/session/economyfunctions.h"

namespace {
constexpr FieldType String = FieldType::String, Integer = FieldType::Integer, Double = FieldType::Double, Currency = FieldType::Currency;

Recordset ClaimListRows()
{
    return Recordset({{"ArticleCode", String, 15}, {"ArticleName", String, 50}, {"PatientName", String, 50}, {"CodeNumber", String, 38},
                      {"CareProviderName", String, 50}, {"ConfirmedByName", String, 50}, {"Specialty", String, 50}, {"TrArticleClaimID", Integer},
                      {"Version", Integer}, {"ReimbAkumulated", Currency}, {"ReimbNotAkumulated", Currency}, {"Units", Double}, {"ClaimedAmount", Currency},
                      {"Fee", Currency}, {"VersionCreatedDate", FieldType::DateTime}, {"VisitDate", FieldType::DateTime}, {"TrArticleID", Integer},
                      {"EcUnitID", Integer}, {"OwnedBy", Integer}, {"Preliminary", FieldType::Boolean}});
}
}

void EcClaim::TakeBack()
{
    takenBack = true;
    for (Amount *const amount : {&reimbursement, &fee, &claimed})
        *amount = -*amount;
    units = 0 - units;
}

void AddClaimToTotals(const EcClaim &claim, TClaimTotals &totals)
{
    totals.cancelledCount += claim.cancelled;
    if (claim.cancelled && !claim.takenBack)
        return;
    (claim.ackumulate ? totals.ackumulatedReimb : totals.notAckumulatedReimb) += claim.reimbursement;
    totals.fee += claim.fee;
    totals.claimTotal += claim.claimed;
    totals.unitsTotal += claim.units;
    if (claim.cancelled)
        return;
    totals.newVersionCount += claim.version > 1;
    totals.firstCreated = totals.claimCount++ ? std::min(totals.firstCreated, claim.created.Day()) : claim.created.Day();
    totals.lastCreated = std::max(totals.lastCreated, claim.created.Day());
}

TClaimTotals ClaimTotals(const EcClaims &claims)
{
    TClaimTotals totals;
    for (const EcClaim &claim : claims)
        AddClaimToTotals(claim, totals);
    return totals;
}

ClaimPrintDataSets BuildClaimPrintDataSets(const EcClaims &claims)
{
    ClaimPrintDataSets sets{ClaimListRows(), ClaimListRows(), {}, {}};
    QSet<int> units, owners;
    for (EcClaim claim : claims) {
        if (claim.takenBack)
            claim.TakeBack();           // the printouts write the minus themselves
        const QString owner = GetUserName(claim.ownedBy);
        const QVariant reimbursement = claim.reimbursement;
        (claim.cancelled ? sets.cancelledClaims : sets.claimList)
            .AddRow({claim.articleCode, claim.articleName, claim.patientName, claim.codeNumber, owner, GetUserName(claim.confirmedBy),
                     claim.ecUnitName, claim.id,
                     claim.version, claim.ackumulate ? reimbursement : QVariant(), claim.ackumulate ? QVariant() : reimbursement, claim.units, claim.claimed,
                     claim.fee, QVariant::fromValue(claim.created), QVariant::fromValue(claim.visitDate), claim.trArticleID, claim.ecUnitID,
                     claim.ownedBy.value,
                     claim.preliminary});
        sets.newVersionCount += claim.version > 1 && !claim.cancelled;
        if (!units.contains(claim.ecUnitID))
            sets.specialties << claim.ecUnitName.trimmed();
        if (!owners.contains(claim.ownedBy.value) && claim.ownedBy)
            sets.careProviders << owner.trimmed();
        units << claim.ecUnitID;
        owners << claim.ownedBy.value;
    }
    sets.claimList.First();
    sets.cancelledClaims.First();
    return sets;
}

Recordset ClaimPrintHeader(const QString &moduleName, DateTime created, const QString &creator, const Recordset &agreement, const TClaimTotals &totals,
                           const QList<FieldDef> &further)
{
    Recordset header(QList<FieldDef>{{"EcModuleName", String, 50}, {"CreatedDate", FieldType::DateTime}, {"CreatedByName", String, 50},
                                     {"AgreementID", Integer},
                                     {"AgreementName", String, 50}, {"AgreementCode", String, 10}, {"NewAckumulatedReimb", Currency},
                                     {"NewNOTAckumulatedReimb", Currency}, {"Count", Integer}, {"Units", Double}, {"FirstDate", FieldType::DateTime},
                                     {"LastDate", FieldType::DateTime}} + further);
    header.Append();
    header.Set("EcModuleName", moduleName);
    header.Set("CreatedDate", created);
    header.Set("CreatedByName", creator);
    header.Set("AgreementID", agreement.Int("AgreementID"));
    header.Set("AgreementName", agreement.Text("Name"));
    header.Set("AgreementCode", agreement.Text("AgreementCode"));
    header.Set("NewAckumulatedReimb", totals.ackumulatedReimb);
    header.Set("NewNOTAckumulatedReimb", totals.notAckumulatedReimb);
    header.Set("Count", totals.claimCount);
    header.Set("Units", totals.unitsTotal);
    header.Set("FirstDate", totals.firstCreated);
    header.Set("LastDate", totals.lastCreated);
    return header;
}

bool ConfirmClaim(int trArticleClaimID, int version)
{
    const QString caption = QObject::tr("Confirm claims");
    if (MessageDlgCaption(caption, QObject::tr("Do you want to confirm selected claim(s)"), mtConfirmation, mbYes | mbNo, {}, mbYes) != mrYes)
        return false;
    Recordset claim = Ask(&IEcClient::GetTrArticleClaim, trArticleClaimID, version);
    claim.Set("ConfirmedBy", FrameData()->user.userDataID);
    claim.Set("Confirmed", Now());
    claim.Post();
    return TellIfOvertaken(caption, [&] { Ask(&IEcClient::SaveTrArticleClaimConfirmation, claim); });
}

bool SaveClaimDiagnosis(Recordset line, const QString &code, const QString &name)
{
    if (!name.isEmpty() || code != line.Text("DiagnoseCode"))       // a new code must not keep the text of the former
        line.Set("DiagnoseName", name);
    line.Set("DiagnoseCode", code);
    line.Post();
    return TellIfOvertaken(QObject::tr("Edit/View diagnosis"), [&] { Ask(&IEcClient::SaveTrArticleDiagnosis, line, false); });
}

QString BuildClaimViewCommand(int trArticleClaimID, int version)
{
    const Recordset head = Ask(&IEcClient::GetTrArticleClaimHead, trArticleClaimID);
    if (version < 1)
        version = head.Int("LastVersion");
    const Recordset claim = Ask(&IEcClient::GetTrArticleClaimVersion, trArticleClaimID, version),
        agreement = Ask(&IEcClient::GetEcContract, head.Int("EcContractID"));
    QList<std::pair<QString, QString>> parameters{
        {"EcModuleID", claim.Text("EcModuleID")}, {"EcModuleName", Ask(&IEcClient::GetEcModule, claim.Int("EcModuleID")).Text("Name")},
        {"EcContractID", head.Text("EcContractID")}, {"AgreementName", agreement.Text("Name")}, {"AgreementCode", agreement.Text("AgreementCode")},
        {"AgreementID", agreement.Text("AgreementID")}, {"TrArticleClaimID", QString::number(trArticleClaimID)}, {"Version", QString::number(version)}};
    if (claim.Int("PatientID") > 0)
        parameters.emplace_back("EcPatientID", claim.Text("PatientID"));
    return EconomyCommand("ClaimView", parameters, mcView, vsView);
}

QString EditClaimCommand(const EcClaim &claim, int ecModuleID)
{
    const Recordset head = Ask(&IEcClient::GetTrArticleClaimHead, claim.id);
    if (head.RecordCount() == 1 && head.Int("LastVersion") != claim.version) {
        MessageDlgCaption(QObject::tr("Edit claim"), QObject::tr("Current claim has a later version. Can not edit old version."), mtError, mbOK, {}, mbOK);
        return {};
    }
    if (Ask(&IEcClient::GetTrArticleClaimVersion, claim.id, claim.version).Int("Cancelled")) {
        MessageDlgCaption(QObject::tr("Edit claim"), QObject::tr("The payment of this claim was cancelled or refunded. Nothing is claimed for it any more."), mtError, mbOK, {}, mbOK);
        return {};
    }
    const auto whole = [](int number) { return QString::number(number); };
    const auto money = [](Amount amount) { return QString::number(amount.ToDouble(), 'f', Amount::decimals); };     // the same on every workstation
    QList<std::pair<QString, QString>> parameters{
        {"EcModuleID", whole(ecModuleID)}, {"EcModuleName", Ask(&IEcClient::GetEcModule, ecModuleID).Text("Name")},
        {"EcUnitID", whole(claim.ecUnitID)}, {"EcContractID", head.Text("EcContractID")}, {"TrArticleClaimID", whole(claim.id)},
        {"Version", whole(claim.version)}, {"ReimbursementLevel", whole(claim.level)},
        {"OwnedByID", whole(claim.ownedBy.value)}, {"EcArticleID", whole(claim.ecArticleID)},
        {"EcArticleName", claim.articleName}, {"EcArticleCode", claim.articleCode}, {"VisitDate", whole(int(claim.visitDate.Value()))},
        {"Fee", money(claim.fee)}, {"ClaimedComp", money(claim.claimed)}};
    if (claim.patientID)
        parameters.emplace_back("EcPatientID", whole(claim.patientID.value));
    return EconomyCommand("CashRegister", parameters, mcOverView, vsView);
}
