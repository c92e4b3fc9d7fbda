#include "server/areas/economy/economy.h"
#include "server/people.h"

namespace economy {
namespace {
// The compensation of the newest version of a claim, as far as it counts towards the level of its agreement.
qint64 Accumulated(Store &store, int claim)
{
    return store.Value("SELECT a.SubComp FROM TrArticleClaim c JOIN TrArticleClaimVersion v ON v.TrArticleClaimID = c.TrArticleClaimID AND v.Version = c.LastVersion "
                       "JOIN TrArticle a ON a.TrArticleID = v.TrArticleID WHERE c.TrArticleClaimID = ? AND v.Ackumulate = 1", {claim}).toLongLong();
}

Recordset Accumulate(Store &store, int contract, qint64 amount)
{
    if (amount) {
        store.Run("UPDATE EcContract SET AckReimbursement = AckReimbursement + ? WHERE EcContractID = ?", {amount, contract});
        store.Run("UPDATE EcContract SET CurrentReimbLevel = CASE "
                  "WHEN ReimbursementLimit2 > 0 AND AckReimbursement + InitialReimbursement > ReimbursementLimit2 THEN 3 "
                  "WHEN ReimbursementLimit1 > 0 AND AckReimbursement + InitialReimbursement > ReimbursementLimit1 THEN 2 ELSE 1 END "
                  "WHERE EcContractID = ? AND ManualLevelShift = 0", {contract});
    }
    return store.Read("SELECT EcContractID, CurrentReimbLevel FROM EcContract WHERE EcContractID = ?", {amount ? contract : 0});
}

Recordset VersionOfLine(Store &store, int line)
{
    return store.Read("SELECT v.TrArticleClaimID, v.Version, v.TrClaimBasisID, c.LastVersion, c.EcContractID FROM TrArticleClaimVersion v "
                      "JOIN TrArticleClaim c ON c.TrArticleClaimID = v.TrArticleClaimID WHERE v.TrArticleID = ?", {line});
}

void NeedChangeable(const Recordset &version)
{
    if (version.Int("Version") != version.Int("LastVersion"))
        throw ServerError(erClaimNotLastVersion);
    if (!version.IsNull("TrClaimBasisID"))
        throw ServerError(erClaimReported);
}

// A line that is confirmed again keeps its first user and moment.
void Confirm(Call &call, int line)
{
    call.store.Run("UPDATE TrArticleClaimVersion SET ConfirmedBy = ?, Confirmed = ? WHERE TrArticleID = ? AND ConfirmedBy IS NULL",
                   {call.userData, call.now, line});
}

// The line of a later version is never paid, and is about the patient of the first.
int NextVersion(Store &store, int claim, int seen, int contract, int line)
{
    const Recordset now = store.Read(OfClaims("c.LastVersion, c.EcContractID, a.PatientID, a.OwnedBy, a.DiagnoseCode, a.DiagnoseName, "
                                              "CASE WHEN " WITHDRAWN " THEN 1 ELSE 0 END AS Withdrawn:bool",
                                              "c.TrArticleClaimID = ? AND v.Version = c.LastVersion"), {claim});
    if (now.IsEmpty() || now.Int("EcContractID") != contract)
        throw ServerError(erPaymentUnchangeable);
    if (now.Bool("Withdrawn"))
        throw ServerError(erClaimPaymentCanceled);
    if (now.Int("LastVersion") != seen)             // a colleague has corrected the claim since it was shown
        throw ServerError(erClaimNotLastVersion);
    const int patient = now.Int("PatientID"), version = now.Int("LastVersion") + 1;
    if (!store.Run("UPDATE TrArticle SET EditedArticleClaim = 1, PatientID = NULLIF(?, 0) WHERE TrArticleID = ? AND COALESCE(PatientID, ?) = ?",
                   {patient, line, patient, patient}))
        throw ServerError(erPaymentUnchangeable);
    if (!now.IsNull("DiagnoseCode"))        // users who may not see the diagnosis send none, and the funder needs it
        store.Run("UPDATE TrArticle SET DiagnoseCode = ?, DiagnoseName = ? WHERE TrArticleID = ? AND DiagnoseCode IS NULL AND COALESCE(OwnedBy, 0) = ?",
                  {now.Text("DiagnoseCode"), now.Text("DiagnoseName"), line, now.Int("OwnedBy")});
    store.Run("UPDATE TrArticleClaim SET LastVersion = ? WHERE TrArticleClaimID = ?", {version, claim});
    return version;
}
}

void NeedAgreement(Call &call, int contract)
{
    if (!call.store.Value("SELECT 1 FROM EcContract k JOIN EcCashReg r ON r.EcModuleID = k.EcModuleID JOIN EcCashRegUser u ON u.EcCashRegID = r.EcCashRegID "
                          "WHERE k.EcContractID = ? AND u.UserID = ?", {contract, call.user}).isValid())
        throw ServerError(erNoReadAccess);
}

// Whoever has corrected or deleted the diagnosis. A code that never stood in the casebook is the care provider's own, and what was claimed stays so.
QString ClaimDiagnosis(bool isShown)
{
    if (!isShown)
        return "NULL AS DiagnoseCode:text10, 0 AS DiagnosisGone:bool";
    return QString("a.DiagnoseCode, CASE WHEN v.TrClaimBasisID IS NULL THEN COALESCE((SELECT 1 - MAX(CASE WHEN r.Deleted = 0 AND g.Version = r.LastVersion "
                   "THEN 1 ELSE 0 END) FROM DataRow r JOIN Diagnosis g ON g.DataRowID = r.DataRowID WHERE r.PatientID IN %1 AND r.RecordClass = %2 "
                   "AND TRIM(g.Code) = TRIM(a.DiagnoseCode)), 0) ELSE 0 END AS DiagnosisGone:bool")
        .arg(QString(fields::allRegistrations).replace('?', "a.PatientID")).arg(rcDiagnosis);
}

QString ClaimFields(bool diagnosis, const QString &cancelled)
{
    return QString("v.TrArticleClaimID, v.TrArticleID, a.EcArticleID, a.EcArticleCode, a.ArticleName, v.Version, v.ReimbursementLevel, v.Ackumulate, a.SubComp, "
                   "a.SubFee, a.SubUnits, CASE WHEN v.NetCompensation = 1 THEN a.SubComp ELSE a.SubComp - a.SubFee END AS ClaimedComp:money, v.NetCompensation, "
                   "a.OwnedBy, a.EcUnitID, a.EcUnitName, a.PatientID, p.PatientID AS ClaimedPatientID, p.Name AS PatientName, " PATIENT_NUMBER ", "
                   "CASE WHEN p.CodeNumberType = 'C' THEN p.CodeNumber END AS StoredNumber:text16, m.TrDate, m.Number, v.Created, a.ArticleDate, v.Preliminary, v.ConfirmedBy, "
                   "CASE WHEN %1 THEN 1 ELSE 0 END AS Cancelled:int, %2")
        .arg(cancelled, ClaimDiagnosis(diagnosis));
}

// Only claims of paid lines. They name the patient p as he is known now, and for good once they are in a basis.
QString OfClaims(const QString &fields, const QString &condition)
{
    return QString("SELECT %1 FROM TrArticleClaimVersion v JOIN TrArticleClaim c ON c.TrArticleClaimID = v.TrArticleClaimID "
                   "JOIN TrArticle a ON a.TrArticleID = v.TrArticleID JOIN TrArticleClaimVersion f ON f.TrArticleClaimID = v.TrArticleClaimID AND f.Version = 1 "
                   "JOIN TrArticle o ON o.TrArticleID = f.TrArticleID JOIN TrMain m ON m.TrMainID = o.TrMainID JOIN EcContract k ON k.EcContractID = c.EcContractID "
                   "LEFT JOIN TrMain x ON x.OrgTrMainID = m.TrMainID LEFT JOIN Patient p ON p.PatientID = "
                   "CASE WHEN v.TrClaimBasisID IS NULL THEN %3 ELSE COALESCE(v.ClaimedPatientID, a.PatientID) END "
                   "WHERE %2 ORDER BY v.TrArticleClaimID, v.Version").arg(fields, condition, fields::PersonOf("a"));
}

// The versions that are owed and not told yet, and those that were told and are owed no more: the claim was corrected or withdrawn since.
Recordset NewClaims(Store &store, int contract, DateTime to)
{
    const char *const told = "(v.TrClaimBasisID IS NOT NULL AND v.CancelClaimBasisID IS NULL)";
    const char *const open = "SELECT w.TrArticleClaimID FROM TrArticleClaimVersion w WHERE w.TrClaimBasisID IS NULL UNION "
                             "SELECT w.TrArticleClaimID FROM TrMain y CROSS JOIN TrArticle l CROSS JOIN TrArticleClaimVersion w "      // corrections are few
                             "WHERE y.OrgTrMainID > 0 AND l.TrMainID = y.OrgTrMainID AND w.TrArticleID = l.TrArticleID";
    return store.Read(OfClaims(ClaimFields(true, told), QString("c.EcContractID = ? AND m.TrDate < ? AND " OWED " <> %1 AND v.TrArticleClaimID IN (%2)")
                                                            .arg(told, open)), {contract, After(to)});
}

std::tuple<int, Recordset> SaveClaim(Call &call, const Recordset &claim, int contract, int line, int claimID)
{
    Store &store = call.store;
    const SentRow row = Only(claim, erMultipleTrArticles);
    if (const Recordset known = VersionOfLine(store, line); !known.IsEmpty()) {
        // After a failed payment the client tries again with the lines and claims that were stored.
        if (known.Int("TrArticleClaimID") != claimID)
            throw ServerError(erPaymentUnchangeable);
        return {claimID, Accumulate(store, contract, 0)};
    }
    if (!store.Value("SELECT 1 FROM TrArticle a JOIN EcContract k ON k.EcModuleID = a.EcModuleID "
                     "WHERE a.TrArticleID = ? AND k.EcContractID = ? AND a.TrMainID IS NULL AND a.DeletedBy IS NULL", {line, contract}).isValid())
        throw ServerError(erPaymentUnchangeable);
    const qint64 before = Accumulated(store, claimID);
    int version = 1;
    if (claimID > 0) {
        version = NextVersion(store, claimID, row.Int("Version"), contract, line);
    } else {
        claimID = store.NextID("TrArticleClaimID");
        store.Insert("TrArticleClaim", {{"TrArticleClaimID", claimID}, {"EcContractID", contract}, {"LastVersion", version}});
    }
    store.Insert("TrArticleClaimVersion", row.Columns(store, "TrArticleClaimVersion", "ReimbursementLevel, Ackumulate, NetCompensation, Preliminary",
                                                      {{"TrArticleClaimID", claimID}, {"Version", version}, {"TrArticleID", line}, {"Created", call.now},
                                                       {"CreatedBy", call.userData}}));
    if (!row["Preliminary"].toBool() || row.Int("ConfirmedBy") > 0)
        Confirm(call, line);
    return {claimID, Accumulate(store, contract, Accumulated(store, claimID) - before)};
}

Recordset WithdrawClaims(Call &call, const QList<int> &lines)
{
    QMap<int, qint64> amounts;
    for (const int line : lines)
        if (const Recordset version = VersionOfLine(call.store, line); !version.IsEmpty())
            amounts[version.Int("EcContractID")] += Accumulated(call.store, version.Int("TrArticleClaimID"));
    Recordset levels = Accumulate(call.store, 0, 0);
    for (const auto &[contract, amount] : amounts.asKeyValueRange())
        if (const Recordset level = Accumulate(call.store, contract, -amount); !level.IsEmpty())
            levels.AddRow({level.Int("EcContractID"), level.Int("CurrentReimbLevel")});
    levels.First();
    return levels;
}

void ConfirmClaims(Call &call, const Recordset &claims)
{
    for (const SentRow &row : Touched(claims)) {
        const Recordset version = VersionOfLine(call.store, row.Int("TrArticleID"));
        if (version.IsEmpty())
            throw ServerError(erNoRecordAffected, "TrArticleClaimVersion");
        NeedChangeable(version);
        if (row.Int("ConfirmedBy") > 0)
            Confirm(call, row.Int("TrArticleID"));
    }
}

bool HasOthersDiagnosis(Call &call, int line)
{
    return call.store.Value("SELECT 1 FROM TrArticle a JOIN UserData d ON d.UserDataID = a.OwnedBy "
                            "WHERE a.TrArticleID = ? AND a.DiagnoseCode IS NOT NULL AND d.UserID <> ?", {line, call.user}).isValid();
}

void SaveDiagnoses(Call &call, const Recordset &rows, bool confirm)
{
    for (const SentRow &row : Touched(rows)) {
        const int line = row.Int("TrArticleID");
        NeedChangeable(VersionOfLine(call.store, line));
        if (HasOthersDiagnosis(call, line))         // the care provider may have given the diagnosis a moment ago
            throw ServerError(erPaymentUnchangeable);
        const QString code = row["DiagnoseCode"].toString().trimmed();
        if (!call.store.Run("UPDATE TrArticle SET DiagnoseCode = NULLIF(?, ''), DiagnoseName = ? WHERE TrArticleID = ?",
                            {code, row["DiagnoseName"].toString(), line}))
            throw ServerError(erNoRecordAffected, "TrArticle");
        if (confirm)
            Confirm(call, line);
    }
}

int CreateClaimBasis(Call &call, int contract, DateTime to, const QList<int> &seen)
{
    Store &store = call.store;
    Recordset claims = NewClaims(store, contract, to);
    QSet<int> waiting;      // a version is taken back together with the one that replaces it
    for (; !claims.Eof(); claims.Next())
        if (claims.IsNull("ConfirmedBy") || !seen.contains(claims.Int("TrArticleID")))
            waiting << claims.Int("TrArticleClaimID");
    int id = 0;
    for (claims.First(); !claims.Eof(); claims.Next()) {
        if (waiting.contains(claims.Int("TrArticleClaimID")))
            continue;
        if (!id) {
            id = NextBatch(store, "TrClaimBasisID");
            store.Insert("TrClaimBasis", {{"TrClaimBasisID", id}, {"EcContractID", contract}, {"ToDate", to.Day()}, {"Created", call.now},
                                          {"CreatedBy", call.userData}});
        }
        store.Run(QString("UPDATE TrArticleClaimVersion SET %1 = ?, ClaimedPatientID = NULLIF(?, 0) "
                          "WHERE TrArticleID = ?").arg(claims.Int("Cancelled") ? "CancelClaimBasisID" : "TrClaimBasisID"),
                  {id, claims.Int("ClaimedPatientID"), claims.Int("TrArticleID")});
    }
    return id;
}
}
