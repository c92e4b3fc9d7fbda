#pragma once
#include "core/base/amount.h"

// One version of a claim: what the funder of an agreement owes for an article line.
struct EcClaim {
    int id = 0, version = 0, trArticleID = 0, ecArticleID = 0, ecUnitID = 0, level = 0, number = 0;
    QString articleCode, articleName, ecUnitName, patientName, codeNumber, storedNumber, diagnoseCode;
    PatientID patientID;
    UserDataID ownedBy, confirmedBy;
    Amount reimbursement, fee, claimed;
    double units = 0;
    DateTime paid, created, visitDate;
    bool ackumulate = false, net = false, preliminary = false, cancelled = false;
    bool diagnosisGone = false;         // from the casebook, but the claim still has it
    bool takenBack = false;             // by a basis, since an earlier one has claimed it: its amounts are negative

    bool IsUnconfirmed() const { return preliminary && !confirmedBy; }
    void TakeBack();
    static constexpr auto Fields()
    {
        using C = EcClaim;
        return std::tuple{
            Field{"TrArticleClaimID", &C::id}, Field{"Version", &C::version}, Field{"TrArticleID", &C::trArticleID}, Field{"EcArticleID", &C::ecArticleID},
            Field{"EcUnitID", &C::ecUnitID}, Field{"ReimbursementLevel", &C::level}, Field{"Number", &C::number}, Field{"EcArticleCode", &C::articleCode},
            Field{"ArticleName", &C::articleName}, Field{"EcUnitName", &C::ecUnitName}, Field{"PatientName", &C::patientName},
            Field{"CodeNumber", &C::codeNumber}, Field{"StoredNumber", &C::storedNumber}, Field{"DiagnoseCode", &C::diagnoseCode},
            Field{"PatientID", &C::patientID}, Field{"OwnedBy", &C::ownedBy}, Field{"ConfirmedBy", &C::confirmedBy}, Field{"SubComp", &C::reimbursement}, Field{"SubFee", &C::fee}, Field{"ClaimedComp", &C::claimed},
            Field{"SubUnits", &C::units}, Field{"TrDate", &C::paid}, Field{"Created", &C::created}, Field{"ArticleDate", &C::visitDate},
            Field{"Ackumulate", &C::ackumulate}, Field{"NetCompensation", &C::net}, Field{"Preliminary", &C::preliminary}, Field{"Cancelled", &C::cancelled},
            Field{"DiagnosisGone", &C::diagnosisGone}};
    }
};
using EcClaims = std::vector<EcClaim>;

struct TClaimTotals {
    Amount ackumulatedReimb, notAckumulatedReimb, fee, claimTotal;
    int claimCount = 0, newVersionCount = 0, cancelledCount = 0;
    double unitsTotal = 0;
    DateTime firstCreated, lastCreated;     // empty without claims
};
void AddClaimToTotals(const EcClaim &claim, TClaimTotals &totals);      // of what was cancelled only what is taken back
TClaimTotals ClaimTotals(const EcClaims &claims);

struct ClaimPrintDataSets {
    Recordset claimList, cancelledClaims;
    QStringList specialties, careProviders;     // each once, as they occur
    int newVersionCount = 0;
};
ClaimPrintDataSets BuildClaimPrintDataSets(const EcClaims &claims);
// "HeaderInformation" with the fields that all printouts of claims have, and these; not yet posted.
Recordset ClaimPrintHeader(const QString &moduleName, DateTime created, const QString &creator, const Recordset &agreement, const TClaimTotals &totals,
                           const QList<FieldDef> &further = {});

// Both answer whether it was stored; when a colleague was faster the user is told.
bool ConfirmClaim(int trArticleClaimID, int version);
bool SaveClaimDiagnosis(Recordset line, const QString &code, const QString &name);       // the row of GetTrArticleForDiagnosis

QString BuildClaimViewCommand(int trArticleClaimID, int version = 0);       // 0: the newest
QString EditClaimCommand(const EcClaim &claim, int ecModuleID);     // empty, after a message, when it can not be edited
