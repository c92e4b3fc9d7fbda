#pragma once
#include "core/facade/economy/ecclient.h"
#include "server/call.h"

// The number of the patient p on lists and bills. Patients without a number have the same text stored, so they are named by their date of birth.
// Only the file for the funder has the stored text.
#define PATIENT_NUMBER "CASE WHEN p.CodeNumberType = 'B' THEN SUBSTR(p.BirthDate, 1, 10) ELSE p.CodeNumber END AS CodeNumber:text16"

// What the files of the cash register's server share. The functions that write expect a Writing call.
namespace economy {
enum EventType { evOpened = 1, evBalance = 2, evDeficit = 4, evSurplus = 5, evCashTotal = 6, evClosed = 7, evLogOn = 8, evChange = 101 };
constexpr int cash = 1;     // the kind of payment that lies in the box

// One workstation at a time writes payments: each checks before it writes, and on PostgreSQL two could pass the same check.
class Writing : public Call {
public:
    Writing(Store &store, const Ticket &ticket);
};

// The fields that are taken from the client, by table. Other fields that it sends are not stored.
namespace sent {
inline constexpr char article[] = "Name, ShortName, EcArticleCode, EcModuleID, TaxPercentage, Account";
inline constexpr char articleItem[] = "EcItemID, SortOrder";
inline constexpr char head[] = "EcModuleID, EcCashRegID, TrDate, CreatedBy, State, City, District, StateCode, CityCode, DistrictCode, ZipCode, "
                               "PatientID, AddressID, UnitID, EcPaymentType, EcPaymentTypeID, InvoiceStatus1, InvoiceStatus2, TrSessionID, Comment";
inline constexpr char line[] = "EcModuleID, EcArticleID, EcArticleCode, ArticleName, ArticleDate, CreatedBy, Created, OwnedBy, UnitID, EcUnitID, "
                               "EcUnitName, PatientID, AddressID, Account, EditedArticleClaim, DiagnoseCode, DiagnoseName";
inline constexpr char code[] = "CodeSysID, InformationLevel, CodeValue";
inline constexpr char item[] = "EcItemID, Name, SortOrder, SubFee, SubComp, SubTax, Units, ParentEcItemID";
inline constexpr char itemCode[] = "EcItemID, CodeSysID, CodeValue";
inline constexpr char itemFunc[] = "EcItemID, FuncID, FuncValue";
inline constexpr char event[] = "TrSessionID, EcCashRegID, EventDate, EventType, UserID, Amount";
inline constexpr char invoiceEvent[] = "TrMainID, Created, CreatedBy, EventType, EventDate, InvoiceStatus, Amount";
}

// A row that a client has sent, also one that it has deleted.
struct SentRow {
    const Recordset *rows;
    int row;

    RowState State() const { return rows->State(row); }
    QVariant operator[](const char *field) const;       // invalid where the row has no such field
    int Int(const char *field) const { return (*this)[field].toInt(); }
    bool Wrote(const char *field) const;
    SqlColumns Columns(Store &store, const char *table, const char *fields, SqlColumns ours = {}) const;    // ours go before those of the client
};
QList<SentRow> Present(const Recordset &rows);          // all but the deleted ones
QList<SentRow> Touched(const Recordset &rows);          // new, changed and deleted ones
SentRow Only(const Recordset &rows, ErrorNumber several);

inline DateTime After(DateTime day) { return day >= DateTime(QDate(9999, 12, 31)) ? DateTime(QDate(9999, 12, 31)) : day.Day().AddDays(1); }
inline DateTime Since(DateTime day) { return day.IsEmpty() ? DateTime(0.0) : day.Day(); }

inline constexpr char pending[] = "a.TrMainID IS NULL AND a.DeletedBy IS NULL AND a.EditedArticleClaim = 0";     // of TrArticle a

// ecclient.cpp
std::array<Recordset, 2> ListOfLines(Store &store, const QList<int> &lines);
std::array<Recordset, 2> ListOfPayments(Store &store, const QList<int> &payments);

// ecreport.cpp: statements about the payments m of one of these two conditions
inline constexpr char inSession[] = "m.TrSessionID = ?", inPeriod[] = "m.EcModuleID = ? AND m.TrDate >= ? AND m.TrDate < ?";
QString SoldArticles(const char *payments);
QString SoldArticleItems(const char *payments);
QString SoldItemTypes(const char *payments);

// catalog.cpp
int SaveArticle(Call &call, const Recordset &article, const Recordset &items);
void AddToCategory(Call &call, int article, int category, int sortOrder);
void SavePayingParty(Call &call, const Recordset &party);

// sessions.cpp
int NextBatch(Store &store, const char *key);           // of a summation or a claim basis: a plug-in gets the bare number, and no two have the same
void NeedRegister(Call &call, int cashReg);
Recordset NeedOpenSession(Call &call, int session);     // EcCashRegID, EcModuleID
int LastSession(Store &store, int cashReg);
int SaveSession(Call &call, const Recordset &session);
void SaveEvents(Call &call, const Recordset &events);
int CreateSummation(Call &call, int module, int cashReg, DateTime to, int type, const QList<int> &sessions);     // no register: all of the module
int SaveExportFile(Call &call, int fileExport, int summation, const QString &description, const QString &text);

// payments.cpp
int SaveLine(Call &call, const IEcClient::NewLine &line);
int ChangeLines(Call &call, const Recordset &lines);
void DeleteLines(Call &call, const Recordset &deletions);
void SaveUnsaved(Call &call, const QList<IEcClient::LineToPay> &lines);
int SavePayment(Call &call, const Recordset &head, const Recordset &lines, const Recordset &relative, const Recordset &codes);
int SaveRefund(Call &call, const Recordset &head, const Recordset &lines, int payment, TermID type);
std::tuple<Recordset, int> SaveCancellation(Call &call, const Recordset &head, int payment, TermID type);
int SaveInvoiceEvents(Call &call, const Recordset &events);
void SaveFreePasses(Call &call, const Recordset &passes);

// claims.cpp. Tables in the conditions: v (version), c (claim), a (line), m (payment), x (refund or cancellation of the payment).
inline constexpr char newClaimFields[] = "v.TrArticleClaimID, v.Version, v.TrArticleID, v.ReimbursementLevel, v.Preliminary, v.Ackumulate, "
                                         "v.NetCompensation, v.ConfirmedBy, v.Confirmed";
#define WITHDRAWN "x.TrMainID IS NOT NULL"
#define OWED "(v.Version = c.LastVersion AND NOT " WITHDRAWN ")"
inline constexpr char unclaimed[] = "v.TrClaimBasisID IS NULL AND " OWED;
void NeedAgreement(Call &call, int contract);           // the caller works at a register of the contract's module
// DiagnoseCode, DiagnosisGone: the patient does not have it any more. Both are empty for those who may not see it.
QString ClaimDiagnosis(bool isShown);
// "diagnosis" only for the claims that go to the funder, and after NeedAgreement.
QString ClaimFields(bool diagnosis, const QString &cancelled = WITHDRAWN);
QString OfClaims(const QString &fields, const QString &condition);
Recordset NewClaims(Store &store, int contract, DateTime to);
std::tuple<int, Recordset> SaveClaim(Call &call, const Recordset &claim, int contract, int line, int claimID);
Recordset WithdrawClaims(Call &call, const QList<int> &lines);     // the new level of each agreement
void ConfirmClaims(Call &call, const Recordset &claims);
bool HasOthersDiagnosis(Call &call, int line);          // only the care provider of the line sees and changes its diagnosis
void SaveDiagnoses(Call &call, const Recordset &rows, bool confirm);
int CreateClaimBasis(Call &call, int contract, DateTime to, const QList<int> &lines);
}
