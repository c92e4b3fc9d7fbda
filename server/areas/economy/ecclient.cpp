#include "core/base/moduleid.h"
#include "core/facade/economy/ecadmin.h"
#include "server/areas/economy/economy.h"
#include "server/people.h"
#include "server/server.h"
#include "server/terms.h"

// The operations of the cash register. This file has the statements that read; the rules for writing stand in the files beside it.
namespace {
using namespace economy;

enum { tuRefundTypes = 240, tuCancellationTypes = 241 };

constexpr char articleFields[] = "a.EcArticleID, a.Name, a.ShortName, a.EcArticleCode, a.Account, a.TaxPercentage, a.PayingPart";
constexpr char itemFields[] = "i.EcItemID, i.EcItemName, i.EcItemTypeID, t.Name AS EcItemTypeName, i.Fee, i.Compensation, i.ReplaceFee, i.TaxPercentage, "
                              "i.PrimaryFunction, i.PrimFuncPara, i.SecondaryFunction, i.SecFuncPara, i.SubEcItemTypeID";
constexpr char offered[] =
    "a.Active = 1 AND NOT EXISTS (SELECT 1 FROM EcCashRegExclusion n WHERE n.EcCashRegID = r.EcCashRegID "
    "AND n.EcArticleID = a.EcArticleID)";
constexpr char ownCodes[] = "SELECT CodeSysID, CodeValue FROM EcCode WHERE OwnerKind = ? AND OwnerID = ? ORDER BY CodeSysID";
constexpr char coreCodes[] =
    "SELECT r.CodeSysID, c.Code AS CodeValue FROM EcCodeRule r JOIN Code c ON c.OwnerKind = ? AND c.OwnerID = ? AND c.TermID = r.CodeSysID "
                             "WHERE r.EcModuleID = ? ORDER BY r.CodeSysID";
constexpr char ofModule[] = "s.EcCashRegID IN (SELECT EcCashRegID FROM EcCashReg WHERE EcModuleID = ?)";
constexpr char summed[] = "TrSessionID IN (SELECT y.TrSessionID FROM TrSummationSession y WHERE y.TrSummationID = ?)";
// The VAT of the payment m: the sum of its lines as they are shown. They are stored with more decimals.
#define VAT "(SELECT COALESCE(SUM(ORE(l.SubTax)), 0) FROM TrArticle l WHERE l.TrMainID = m.TrMainID)"
constexpr char refunded[] = "COALESCE(SUM(CASE WHEN m.RefundTypeID IS NOT NULL THEN -m.SubFee END), 0) AS rSubFee:money, "
                            "COALESCE(SUM(CASE WHEN m.RefundTypeID IS NOT NULL THEN -" VAT " END), 0) AS rSubTax:money";
// The condition that m is an invoice, or cancels or refunds one. (A company can also pay at the register.)
constexpr char isInvoice[] = "COALESCE((SELECT o.EcPaymentType FROM TrMain o WHERE o.TrMainID = m.OrgTrMainID), m.EcPaymentType) IN (2, 4)";
constexpr char ofUser[] = "IN (SELECT UserDataID FROM UserData WHERE UserID = ?)";      // under any name that the user has had

QString Registers(const char *condition)
{
    return QString("SELECT e.EcModuleID, e.Name AS EcModuleName, r.EcCashRegID, r.Name AS EcCashRegName FROM EcCashRegUser x "
                   "JOIN EcCashReg r ON r.EcCashRegID = x.EcCashRegID JOIN EcModule e ON e.EcModuleID = r.EcModuleID "
                   "WHERE x.UserID = ? AND %1 ORDER BY e.EcModuleID, r.EcCashRegID").arg(condition);
}

QString EcUnits(const char *condition)
{
    return QString("SELECT u.EcUnitID, u.EcUnitName, u.EcContractID, c.Name AS EcContractName, u.EcPriceLevelID, u.EcCategoryID, u.ExtFilterValue "
                   "FROM EcUnit u LEFT JOIN EcContract c ON c.EcContractID = u.EcContractID WHERE %1 ORDER BY u.EcUnitID").arg(condition);
}

QString ArticleItems(const QString &fields)
{
    return QString("SELECT %1 FROM EcArticle a JOIN EcArticleItem x ON x.EcArticleID = a.EcArticleID JOIN EcItem i ON i.EcItemID = x.EcItemID "
                   "JOIN EcItemType t ON t.EcItemTypeID = i.EcItemTypeID WHERE a.EcModuleID = ? ORDER BY a.EcArticleID, x.SortOrder").arg(fields);
}

QString Sessions(const QString &condition)
{
    const char *const events = "FROM TrSessionEvent e WHERE e.TrSessionID = s.TrSessionID AND e.EventType";
    return QString("SELECT s.EcCashRegID, r.Name AS EcCashRegName, s.TrSessionID, s.Start, s.Stop, "
                   "(SELECT COALESCE(SUM(e.Amount), 0) %1 IN (%2, %3)) AS Diff:money, (SELECT MAX(e.UserID) %1 = %4) AS ClosedByID:int "
                   "FROM EcCashReg r JOIN TrSession s ON s.EcCashRegID = r.EcCashRegID WHERE %5 ORDER BY s.EcCashRegID, s.TrSessionID")
        .arg(events).arg(evDeficit).arg(evSurplus).arg(evClosed).arg(condition);
}

// How the payment m was undone by u, or undoes another.
constexpr char corrected[] = "m.CancellationTypeID AS CancellationTypeID_Canceled, m.RefundTypeID AS RefundTypeID_Refunded, "
                             "u.CancellationTypeID AS CancellationTypeID_CanceledBy, u.RefundTypeID AS RefundTypeID_RefundedBy";

QString Payments(const QString &condition, const QString &fields = {}, const QString &joins = {})
{
    return QString("SELECT m.TrMainID, m.EcModuleID, m.EcCashRegID, m.TrSessionID, m.Number, m.TrDate, m.CreatedBy, m.EcPaymentType, m.EcPaymentTypeID, "
                   "m.PatientID, m.AddressID, m.RelativeID, m.UnitID, m.RelativeName, m.ZipCode, m.City, m.District, m.State, m.CityCode, m.DistrictCode, "
                   "m.StateCode, m.InvoiceStatus1, m.InvoiceStatus2, m.Comment, m.SubFee, m.SubComp, " VAT " AS SubTax:money, m.SubUnits, %4%1 "
                   "FROM TrMain m LEFT JOIN TrMain u ON u.OrgTrMainID = m.TrMainID %2 WHERE %3 ORDER BY m.TrDate, m.TrMainID").arg(fields, joins, condition, corrected);
}

// Without the diagnosis of the claim, which must be on no list and no invoice to a company.
constexpr char lineFields[] = "a.TrArticleID, a.TrMainID, a.EcArticleID, a.EcArticleCode, a.ArticleName, a.ArticleDate, a.Account, a.EcUnitID, "
                              "a.EcUnitName, a.UnitID, a.Created, a.CreatedBy, a.OwnedBy, a.PatientID, a.AddressID, a.SubFee, a.SubComp, "
                              "ORE(a.SubTax) AS SubTax:money, a.SubUnits";

QString Lines(const QString &condition, const QString &fields = {}, const QString &joins = {})
{
    return QString("SELECT %4, a.EcModuleID, a.EditedArticleClaim, a.DeletedBy, a.DeletedDate, v.TrArticleClaimID, p.Name AS PatientName, "
                   PATIENT_NUMBER "%1 FROM TrArticle a LEFT JOIN TrArticleClaimVersion v ON v.TrArticleID = a.TrArticleID LEFT JOIN Patient p ON p.PatientID = a.PatientID %2 "
                   "WHERE %3 ORDER BY a.TrMainID, a.TrArticleID").arg(fields, joins, condition, lineFields);
}

std::array<Recordset, 2> PaymentList(Store &store, const char *condition, const SqlValues &values, const char *lines = nullptr)
{
    const QString person = ", p.BirthDate, p.PhoneNumber, h.CareOf, h.Address1, h.Address2, h.ZipCode AS PatientZipCode, h.City AS PatientCity, "
                           "h.State AS PatientState, h.Country";
    const QString home = "LEFT JOIN PatientAddress h ON h.PatientID = p.PatientID AND h.Domiciled = 1";
    return {store.Read(Payments(condition,
                                person + ", SUBSTR(m.TrDate, 1, 10) || 'T00:00:00.000' AS TrDateFloor:day, d.Name AS CreatedByName, d.Initial, "
                                         "n.Name AS AddressName, p.Name AS PatientName, " PATIENT_NUMBER ", r.Name AS CashRegName",
                                "LEFT JOIN EcCashReg r ON r.EcCashRegID = m.EcCashRegID LEFT JOIN UserData d ON d.UserDataID = m.CreatedBy "
                                "LEFT JOIN Address n ON n.AddressID = m.AddressID LEFT JOIN Patient p ON p.PatientID = m.PatientID " + home), values),
            // Not every column: a year has 150,000 lines.
            store.Read(QString("SELECT %4, p.Name AS PatientName, " PATIENT_NUMBER "%1, (SELECT MAX(x.Name) FROM TrArticleItem x "
                               "JOIN EcItem i ON i.EcItemID = x.EcItemID WHERE x.TrArticleID = a.TrArticleID "
                               "AND i.EcItemTypeID = e.StatusEcItemTypeID) AS StatusItemName:text50 FROM TrArticle a "
                               "LEFT JOIN EcModule e ON e.EcModuleID = a.EcModuleID LEFT JOIN Patient p ON p.PatientID = a.PatientID %2 "
                               "WHERE %3 ORDER BY a.TrMainID, a.TrArticleID")
                           .arg(person, home,
                                lines ? QString(lines) : QString("a.TrMainID IN (SELECT m.TrMainID FROM TrMain m WHERE %1)").arg(condition),
                                lineFields),
                       values)};
}

template<class T> T Committed(Call &call, T result)
{
    call.Commit();
    return result;
}

class EcClientServer : public ReadingServer<miEconomy, IEcClient> {
public:
    using ReadingServer::ReadingServer;

    // Modules and registers
    Recordset GetEcModules(const Ticket &ticket) override { return Rows(ticket, "SELECT EcModuleID, Name FROM EcModule ORDER BY EcModuleID"); }
    Recordset GetEcModule(const Ticket &ticket, int module) override
    {
        return Rows(ticket, "SELECT EcModuleID, Name, EcItemTypeID, StatusEcItemTypeID, Settings FROM EcModule WHERE EcModuleID = ?", {module});
    }
    Recordset GetCashRegisters(const Ticket &ticket, int module) override
    {
        return Rows(ticket, "SELECT EcCashRegID, Name FROM EcCashReg WHERE EcModuleID = ? ORDER BY EcCashRegID", {module});
    }
    Recordset GetCashRegister(const Ticket &ticket, int cashReg) override
    {
        return Rows(ticket, "SELECT EcCashRegID, Name FROM EcCashReg WHERE EcCashRegID = ?", {cashReg});
    }
    Recordset GetUnitCashRegisters(const Ticket &ticket, UnitID unit) override
    {
        Call call(store, ticket, miEconomy);
        return store.Read(Registers("r.EcCashRegID IN (SELECT EcCashRegID FROM EcCashRegUnit WHERE UnitID = ?)"), {call.user, unit});
    }
    Recordset GetUserCashRegisters(const Ticket &ticket, AnyUserID user) override
    {
        Call call(store, ticket, miEconomy);
        return store.Read(Registers("1 = 1"), {call.User(user)});
    }
    Recordset GetCashRegisterEcUnits(const Ticket &ticket, int cashReg) override
    {
        return Rows(ticket, EcUnits("u.EcUnitID IN (SELECT EcUnitID FROM EcCashRegEcUnit WHERE EcCashRegID = ?)"), {cashReg});
    }
    Recordset GetModuleEcUnits(const Ticket &ticket, int module) override { return Rows(ticket, EcUnits("u.EcModuleID = ?"), {module}); }
    Recordset GetEcUnitOwners(const Ticket &ticket, int module) override
    {
        return Alphabetical(Rows(ticket, "SELECT o.EcUnitID, o.UserID, d.Name, d.Initial, d.Title FROM EcUnit e JOIN EcUnitOwner o ON o.EcUnitID = e.EcUnitID "
                            "JOIN UserAccount u ON u.UserID = o.UserID JOIN UserData d ON d.UserDataID = u.UserDataID "
                            "WHERE e.EcModuleID = ? AND u.Active = 1", {module}), "Name", {"Initial", "Title"});
    }
    Recordset GetEcUnitUnits(const Ticket &ticket, int module) override
    {
        return Alphabetical(Rows(ticket, "SELECT x.EcUnitID, x.UnitID, n.Name, n.Address1, n.City FROM EcUnit e JOIN EcUnitUnit x ON x.EcUnitID = e.EcUnitID "
                            "JOIN Unit n ON n.UnitID = x.UnitID WHERE e.EcModuleID = ? AND n.Active = 1", {module}), "Name", {"Address1", "City"});
    }
    Recordset GetPaymentTypes(const Ticket &ticket, int module, bool activeOnly) override
    {
        return Rows(ticket,
                    "SELECT t.* FROM EcPaymentType t WHERE t.EcModuleID = ? AND t.Active >= ? ORDER BY t.SortOrder, t.EcPaymentTypeID",
                    {module, activeOnly});
    }
    Recordset GetRefundTypes(const Ticket &ticket) override { return Reasons(ticket, tuRefundTypes); }
    Recordset GetCancellationTypes(const Ticket &ticket) override { return Reasons(ticket, tuCancellationTypes); }
    Recordset GetPriceLevels(const Ticket &ticket, int module) override
    {
        return Rows(ticket, "SELECT EcPriceLevelID, Name, CompUnitPrice, Active FROM EcPriceLevel WHERE EcModuleID = ? ORDER BY EcPriceLevelID", {module});
    }
    Recordset GetFeeCalculationList(const Ticket &ticket, int module) override
    {
        return Rows(ticket, "SELECT EcFeeCalculateID FROM EcFeeCalculate WHERE EcModuleID = ? ORDER BY EcFeeCalculateID", {module});
    }
    Recordset GetFeeCalculation(const Ticket &ticket, int rule) override
    {
        return Rows(ticket, "SELECT EcFeeCalculateID, Name, Expr, ExprVar, VAT, FeeIncludesVAT FROM EcFeeCalculate WHERE EcFeeCalculateID = ?", {rule});
    }

    // Catalogue
    Recordset GetArticles(const Ticket &ticket, int module) override              // those in use first
    {
        return Rows(ticket, QString("SELECT %1 FROM EcArticle a WHERE a.EcModuleID = ? ORDER BY a.Active DESC, a.EcArticleID").arg(articleFields), {module});
    }
    Recordset GetArticlesNotExcluded(const Ticket &ticket, int cashReg) override
    {
        return Rows(ticket, QString("SELECT %1 FROM EcCashReg r JOIN EcArticle a ON a.EcModuleID = r.EcModuleID WHERE r.EcCashRegID = ? AND %2 "
                            "ORDER BY a.EcArticleID").arg(articleFields, offered), {cashReg});
    }
    Recordset GetItems(const Ticket &ticket, int module) override
    {
        return Rows(ticket, QString("SELECT %1, i.EcItemTag, i.Units, i.Active FROM EcItemType t JOIN EcItem i ON i.EcItemTypeID = t.EcItemTypeID "
                            "WHERE t.EcModuleID = ? ORDER BY i.EcItemID").arg(itemFields), {module});
    }
    Recordset GetArticleItems(const Ticket &ticket, int module) override
    {
        return Rows(ticket, ArticleItems(QString("a.EcArticleID, t.Type, ") + itemFields), {module});
    }
    Recordset GetArticleItemPrices(const Ticket &ticket, int module) override
    {
        return Rows(ticket, ArticleItems("a.EcArticleID, i.EcItemID, i.EcItemTypeID, x.SortOrder, i.Fee, i.Compensation, i.ReplaceFee, a.Account, "
                                         "i.ExtFilterValue, i.CompLevel, i.Ackumulate, i.NetCompensation"), {module});
    }
    Recordset GetArticleCategories(const Ticket &ticket, int module) override
    {
        return Alphabetical(Rows(ticket, "SELECT EcCategoryID, Name, Active FROM EcCategory WHERE EcModuleID = ?", {module}), "Name");
    }
    Recordset GetCashRegisterCategories(const Ticket &ticket, int cashReg) override
    {
        return Alphabetical(Rows(ticket, "SELECT c.EcCategoryID, c.Name, c.Active FROM EcCashRegCategory x "
                            "JOIN EcCategory c ON c.EcCategoryID = x.EcCategoryID WHERE x.EcCashRegID = ?", {cashReg}), "Name");
    }
    Recordset GetCashRegisterArticleCategories(const Ticket &ticket, int cashReg) override
    {
        return Rows(ticket, QString("SELECT x.EcCategoryID, x.EcArticleID FROM EcCashRegCategory r "
                            "JOIN EcArticleCategory x ON x.EcCategoryID = r.EcCategoryID JOIN EcArticle a ON a.EcArticleID = x.EcArticleID "
                            "WHERE r.EcCashRegID = ? AND %1 ORDER BY x.EcCategoryID, x.SortOrder, x.EcArticleID").arg(offered), {cashReg});
    }
    Recordset GetStructureArticles(const Ticket &ticket, int module) override
    {
        return Rows(ticket, "SELECT EcStructureArticleID, Name FROM EcStructureArticle WHERE EcModuleID = ? ORDER BY EcStructureArticleID", {module});
    }
    Recordset GetStructureArticleLines(const Ticket &ticket, int module) override
    {
        return Rows(ticket, "SELECT l.EcStructureArticleID, l.EcArticleID, l.PayingPart, l.SortOrder FROM EcStructureArticle s "
                            "JOIN EcStructureArticleLine l ON l.EcStructureArticleID = s.EcStructureArticleID "
                            "WHERE s.EcModuleID = ? ORDER BY l.EcStructureArticleID, l.SortOrder", {module});
    }
    Recordset GetStructureArticleCategories(const Ticket &ticket, int module) override
    {
        return Rows(ticket, "SELECT x.EcStructureArticleID, x.EcCategoryID FROM EcStructureArticle s "
                            "JOIN EcStructureArticleCategory x ON x.EcStructureArticleID = s.EcStructureArticleID "
                            "WHERE s.EcModuleID = ? ORDER BY x.EcStructureArticleID", {module});
    }
    std::array<Recordset, 2> NewArticle(const Ticket &ticket) override
    {
        Call call(store, ticket, miEconomy);
        return {Empty(sent::article, "EcArticle"), Empty(sent::articleItem, "EcArticleItem")};
    }
    std::array<Recordset, 2> GetArticle(const Ticket &ticket, int article) override
    {
        Call call(store, ticket, miEconomy);
        return {store.Read(QString("SELECT EcArticleID, %1 FROM EcArticle WHERE EcArticleID = ?").arg(sent::article), {article}),
                store.Read(QString("SELECT EcArticleID, %1 FROM EcArticleItem WHERE EcArticleID = ? ORDER BY SortOrder").arg(sent::articleItem), {article})};
    }
    int SaveArticle(const Ticket &ticket, const Recordset &article, const Recordset &items) override
    {
        Writing call(store, ticket);
        return Committed(call, economy::SaveArticle(call, article, items));
    }
    void AddArticleToCategory(const Ticket &ticket, int article, int category, int sortOrder) override
    {
        Writing call(store, ticket);
        AddToCategory(call, article, category, sortOrder);
        call.Commit();
    }

    // Codes for the bookkeeping
    Recordset GetCashRegisterCodes(const Ticket &ticket, int module) override
    {
        return Rows(ticket, "SELECT r.* FROM EcCodeRule r WHERE r.EcModuleID = ? ORDER BY r.CodeSysID", {module});
    }
    Recordset GetCashRegisterCodeValues(const Ticket &ticket, int cashReg) override { return Rows(ticket, ownCodes, {"R", cashReg}); }
    Recordset GetPaymentTypeCodeValues(const Ticket &ticket, int paymentType) override { return Rows(ticket, ownCodes, {"T", paymentType}); }
    Recordset GetArticleCodeValues(const Ticket &ticket, int article) override { return Rows(ticket, ownCodes, {"A", article}); }
    Recordset GetEcUnitCodeValues(const Ticket &ticket, int ecUnit, int) override { return Rows(ticket, ownCodes, {"E", ecUnit}); }
    Recordset GetOwnerCodeValues(const Ticket &ticket, AnyUserID owner, int module) override
    {
        Call call(store, ticket, miEconomy);
        return store.Read(coreCodes, {"U", call.User(owner), module});
    }
    Recordset GetUnitCodeValues(const Ticket &ticket, UnitID unit, int module) override { return Rows(ticket, coreCodes, {"N", unit, module}); }
    Recordset GetItemCodes(const Ticket &ticket, int module) override
    {
        return Rows(ticket, "SELECT i.EcItemID, c.CodeSysID, c.CodeValue FROM EcItemType t JOIN EcItem i ON i.EcItemTypeID = t.EcItemTypeID "
                            "JOIN EcCode c ON c.OwnerKind = 'I' AND c.OwnerID = i.EcItemID WHERE t.EcModuleID = ? ORDER BY i.EcItemID, c.CodeSysID", {module});
    }

    // The patient
    Recordset GetPatient(const Ticket &ticket, PatientID patient) override
    {
        return Rows(ticket, "SELECT PatientID, Name, CodeNumberType, CodeNumber, BirthDate, PhoneNumber FROM Patient WHERE PatientID = ?", {patient});
    }
    Recordset GetPatientRelatives(const Ticket &ticket, PatientID patient) override
    {
        return Rows(ticket, "SELECT RelativeID, Name, Address1, Address2, ZipCode, City, State, Country, CareOf, PhoneNumber FROM PatientRelative "
                            "WHERE PatientID = ? ORDER BY RelativeID", {patient});
    }
    Recordset GetPatientEcCodes(const Ticket &ticket, int module, PatientID patient) override
    {
        return Rows(ticket, "SELECT c.Code, t.TermName, x.Alert FROM EcPatientCode x JOIN Term t ON t.TermID = x.TermID "
                            "JOIN Code c ON c.OwnerKind = 'P' AND c.OwnerID = ? AND c.TermID = x.TermID WHERE x.EcModuleID = ? ORDER BY x.TermID", {patient, module});
    }
    Recordset NewPatientPayingParty(const Ticket &ticket) override { return GetPatientPayingParty(ticket, {}); }
    Recordset GetPatientPayingParty(const Ticket &ticket, PatientID patient) override
    {
        return Rows(ticket, "SELECT x.PatientID, x.AddressID, r.RelativeID FROM PatientPayingParty x "
                            "LEFT JOIN PatientRelative r ON r.RelativeID = x.RelativeID AND r.PatientID = x.PatientID WHERE x.PatientID = ?", {patient});
    }
    void SavePatientPayingParty(const Ticket &ticket, const Recordset &party) override
    {
        Writing call(store, ticket);
        SavePayingParty(call, party);
        call.Commit();
    }
    Recordset GetRebateStatus(const Ticket &ticket, int module, PatientID patient) override
    {
        return OfPerson(ticket, patient, "SELECT r.* FROM TrRebateStatus r WHERE r.PatientID IN ? AND r.EcModuleID = ? ORDER BY r.TrRebateStatusID", {module});
    }
    Recordset GetPatientFeeCategories(const Ticket &ticket, PatientID patient, int module) override
    {
        return OfPerson(ticket, patient, "SELECT r.*, i.EcItemName, d.Name AS CreatedByName FROM TrRebateStatus r JOIN EcItem i ON i.EcItemID = r.EcItemID "
                        "LEFT JOIN UserData d ON d.UserDataID = r.CreatedBy WHERE r.PatientID IN ? AND r.EcModuleID = ? "
                        "AND (r.ValidTo IS NULL OR r.ValidTo >= ?) ORDER BY r.TrRebateStatusID", {module, Today()});
    }
    void SaveRebateStatus(const Ticket &ticket, const Recordset &rebates) override
    {
        Writing call(store, ticket);
        SaveFreePasses(call, rebates);
        call.Commit();
    }

    // Sessions
    std::tuple<DateTime, int> GetOpenSession(const Ticket &ticket, int cashReg) override
    {
        const Recordset open = Rows(ticket, "SELECT Start, TrSessionID FROM TrSession WHERE EcCashRegID = ? AND Stop IS NULL", {cashReg});
        return {open.Date("Start"), open.Int("TrSessionID")};
    }
    int GetLastSessionID(const Ticket &ticket, int cashReg) override
    {
        Call call(store, ticket, miEconomy);
        return LastSession(store, cashReg);
    }
    Recordset GetNewSession(const Ticket &ticket) override { return Empty(ticket, "Start, EcCashRegID", "TrSession"); }
    Recordset GetSession(const Ticket &ticket, int session) override
    {
        return Rows(ticket, "SELECT s.* FROM TrSession s WHERE s.TrSessionID = ?", {session});
    }
    int SaveSession(const Ticket &ticket, const Recordset &session) override
    {
        Writing call(store, ticket);
        return Committed(call, economy::SaveSession(call, session));
    }
    Recordset GetSessionsFrom(const Ticket &ticket, int module, DateTime from) override
    {
        return Rows(ticket, Sessions(QString(ofModule) + " AND (s.Stop >= ? OR s.Stop IS NULL)"), {module, Since(from)});
    }
    Recordset GetNewSessionEvents(const Ticket &ticket) override { return Empty(ticket, sent::event, "TrSessionEvent"); }
    Recordset GetSessionEvents(const Ticket &ticket, int session) override
    {
        return Rows(ticket, QString("SELECT %1 FROM TrSessionEvent WHERE TrSessionID = ? ORDER BY TrSessionEventID").arg(sent::event), {session});
    }
    Recordset GetCashRegisterEvents(const Ticket &ticket, int cashReg, DateTime from) override
    {
        return Rows(ticket,
                    QString("SELECT %1 FROM TrSessionEvent WHERE EcCashRegID = ? AND EventDate >= ? "
                            "ORDER BY TrSessionEventID").arg(sent::event), {cashReg, Since(from)});
    }
    void SaveSessionEvents(const Ticket &ticket, const Recordset &events) override
    {
        Writing call(store, ticket);
        SaveEvents(call, events);
        call.Commit();
    }
    Recordset GetSessionArticleSums(const Ticket &ticket, int session, int paymentKind, AnyUserID user, const QList<int> &articles) override
    {
        return Sums(ticket, "m.TrSessionID = ?", {session}, paymentKind, user, articles);
    }
    Recordset GetPeriodArticleSums(const Ticket &ticket, DateTime from, DateTime to, int paymentKind, AnyUserID user, const QList<int> &articles) override
    {
        return Sums(ticket, "m.EcModuleID IN (SELECT EcModuleID FROM EcModule) AND m.TrDate >= ? AND m.TrDate < ?", {Since(from), After(to)},
                    paymentKind, user, articles, After(to) > Since(from).AddDays(31));
    }
    Recordset GetSessionCorrectionTotals(const Ticket &ticket, int session) override
    {
        return Rows(ticket, QString("SELECT COUNT(CASE WHEN o.TrSessionID = m.TrSessionID THEN m.CancellationTypeID END) AS ccSameSession:int, "
                            "COUNT(CASE WHEN u.TrSessionID <> m.TrSessionID THEN u.CancellationTypeID END) AS ccInOtherSession:int, "
                            "COUNT(CASE WHEN o.TrSessionID <> m.TrSessionID THEN m.CancellationTypeID END) AS ccByOtherSession:int, "
                            "COUNT(m.RefundTypeID) AS rCount:int, %1 FROM TrMain m LEFT JOIN TrMain o ON o.TrMainID = m.OrgTrMainID "
                            "LEFT JOIN TrMain u ON u.OrgTrMainID = m.TrMainID WHERE m.TrSessionID = ?").arg(refunded), {session});
    }
    Recordset GetSessionNumberRange(const Ticket &ticket, int session) override
    {
        return Rows(ticket, "SELECT MIN(TrDate) AS MinTrDate:time, MAX(TrDate) AS MaxTrDate:time, MIN(Number) AS MinNumber:int, "
                            "MAX(Number) AS MaxNumber:int FROM TrMain WHERE TrSessionID = ? GROUP BY TrSessionID", {session});
    }

    // Article lines
    NewLine NewTrArticle(const Ticket &ticket) override
    {
        Call call(store, ticket, miEconomy);
        return {Empty(QString("TrArticleID, ") + sent::line, "TrArticle"), Empty(sent::code, "TrArticleCode"),
                Empty(sent::item, "TrArticleItem"), Empty(sent::itemCode, "TrArticleItemCode"), Empty(sent::itemFunc, "TrArticleItemFunc")};
    }
    int ReserveTrArticle(const Ticket &ticket) override
    {
        Call call(store, ticket, miEconomy, Call::Write);
        return Committed(call, store.NextID("TrArticleID"));
    }
    int SaveNewTrArticle(const Ticket &ticket, const NewLine &line) override
    {
        Writing call(store, ticket);
        return Committed(call, SaveLine(call, line));
    }
    void SaveTrArticles(const Ticket &ticket, const QList<LineToPay> &lines) override
    {
        Writing call(store, ticket);
        SaveUnsaved(call, lines);
        call.Commit();
    }
    Recordset GetTrArticle(const Ticket &ticket, int line) override { return Rows(ticket, Lines("a.TrArticleID = ?"), {line}); }
    int SaveTrArticle(const Ticket &ticket, const Recordset &line) override
    {
        Writing call(store, ticket);
        return Committed(call, ChangeLines(call, line));
    }
    Recordset GetTrArticleItems(const Ticket &ticket, int line) override
    {
        return Rows(ticket, "SELECT x.EcItemID, i.EcItemTypeID, t.Name AS EcItemTypeName, x.Name, x.SubFee, x.SubComp, x.SubTax, x.Units, x.SortOrder, "
                            "x.ParentEcItemID, CASE WHEN t.EcItemTypeID = e.StatusEcItemTypeID THEN 1 ELSE 0 END AS IsStatus:bool FROM TrArticleItem x "
                            "JOIN EcItem i ON i.EcItemID = x.EcItemID JOIN EcItemType t ON t.EcItemTypeID = i.EcItemTypeID "
                            "JOIN EcModule e ON e.EcModuleID = t.EcModuleID WHERE x.TrArticleID = ? ORDER BY x.SortOrder", {line});
    }
    Recordset GetTrArticleItemFuncs(const Ticket &ticket, int line) override
    {
        return Rows(ticket, "SELECT EcItemID, FuncID, FuncValue FROM TrArticleItemFunc WHERE TrArticleID = ? ORDER BY EcItemID, FuncID", {line});
    }
    Recordset GetTrArticleCodeValues(const Ticket &ticket, int line) override
    {
        return Rows(ticket, "SELECT InformationLevel, CodeSysID, CodeValue FROM TrArticleCode WHERE TrArticleID = ? UNION ALL "
                            "SELECT c.InformationLevel, c.CodeSysID, c.CodeValue FROM TrArticle a JOIN TrMainCode c ON c.TrMainID = a.TrMainID "
                            "WHERE a.TrArticleID = ? AND c.InformationLevel = 1 ORDER BY 1, 2", {line, line});
    }
    Recordset GetTrArticleItemCodeValues(const Ticket &ticket, int line, int item) override
    {
        return Rows(ticket, "SELECT CodeSysID, CodeValue FROM TrArticleItemCode WHERE TrArticleID = ? AND EcItemID = ? ORDER BY CodeSysID", {line, item});
    }
    Recordset GetTrArticleItemCodes(const Ticket &ticket, int line) override
    {
        return Rows(ticket, "SELECT EcItemID, CodeValue FROM TrArticleItemCode WHERE TrArticleID = ? ORDER BY EcItemID, CodeSysID", {line});
    }
    Recordset GetPendingArticles(const Ticket &ticket, int module, PatientID patient) override
    {
        return OfPerson(ticket, patient, Lines(QString("a.PatientID IN ? AND a.EcModuleID = ? AND ") + pending, ", d.Name AS OwnedByName, d.Initial AS OwnedByInit",
                                               "LEFT JOIN UserData d ON d.UserDataID = a.OwnedBy"), {module});
    }
    Recordset GetPatientsWithPendingArticles(const Ticket &ticket, int module) override
    {
        return Alphabetical(Rows(ticket, QString("SELECT p.PatientID, " PATIENT_NUMBER ", p.Name, COUNT(*) AS ArticleCount:int FROM TrArticle a "
                            "CROSS JOIN Patient p WHERE p.PatientID = a.PatientID AND a.EcModuleID = ? AND %1 "
                            "GROUP BY p.PatientID, p.CodeNumber, p.Name").arg(pending), {module}), "Name");
    }
    Recordset GetCompanyPendingArticles(const Ticket &ticket, int module, AddressID company) override
    {
        return Rows(ticket, "SELECT a.TrArticleID, a.ArticleDate, a.CreatedBy, a.SubFee, a.EcArticleCode, a.ArticleName, " PATIENT_NUMBER ", p.Name, a.DeletedBy "
                            "FROM TrArticle a LEFT JOIN Patient p ON p.PatientID = a.PatientID WHERE a.AddressID = ? AND a.TrMainID IS NULL "
                            "AND a.EcModuleID = ? AND a.EditedArticleClaim = 0 ORDER BY a.ArticleDate, a.TrArticleID", {company, module});
    }
    Recordset NewTrArticleDeletion(const Ticket &ticket) override { return Empty(ticket, "TrArticleID, DeletedBy, DeletedDate", "TrArticle"); }
    void SaveTrArticleDeletion(const Ticket &ticket, const Recordset &deletions) override
    {
        Writing call(store, ticket);
        DeleteLines(call, deletions);
        call.Commit();
    }

    // Payments, refunds and cancellations
    std::array<Recordset, 4> GetNewTransaction(const Ticket &ticket) override
    {
        Call call(store, ticket, miEconomy);
        return {Empty(sent::head, "TrMain"), Empty("TrArticleID", "TrArticle"), Empty("RelativeID, Name", "PatientRelative"), Empty(sent::code, "TrMainCode")};
    }
    int SavePayment(const Ticket &ticket, const Recordset &head, const Recordset &lines, const Recordset &relative, const Recordset &codes,
                    const QList<LineToPay> &unsaved) override
    {
        Writing call(store, ticket);
        SaveUnsaved(call, unsaved);
        return Committed(call, economy::SavePayment(call, head, lines, relative, codes));
    }
    int SaveRefund(const Ticket &ticket, const Recordset &head, const Recordset &lines, int payment, TermID refundType,
                   const QList<LineToPay> &unsaved) override
    {
        Writing call(store, ticket);
        SaveUnsaved(call, unsaved);
        return Committed(call, economy::SaveRefund(call, head, lines, payment, refundType));
    }
    std::tuple<Recordset, int> SaveCancellation(const Ticket &ticket, const Recordset &head, int payment, TermID cancellationType) override
    {
        Writing call(store, ticket);
        return Committed(call, economy::SaveCancellation(call, head, payment, cancellationType));
    }
    Recordset GetNewInvoiceEvent(const Ticket &ticket) override { return Empty(ticket, sent::invoiceEvent, "TrInvoiceEvent"); }
    int SaveInvoiceEvent(const Ticket &ticket, const Recordset &events) override
    {
        Writing call(store, ticket);
        return Committed(call, SaveInvoiceEvents(call, events));
    }
    Recordset GetTransaction(const Ticket &ticket, int payment) override { return Rows(ticket, Payments("m.TrMainID = ?"), {payment}); }
    Recordset GetTransactionNumber(const Ticket &ticket, int payment) override
    {
        return Rows(ticket, "SELECT Number FROM TrMain WHERE TrMainID = ?", {payment});
    }
    Recordset GetTransactionArticles(const Ticket &ticket, int payment) override { return Rows(ticket, Lines("a.TrMainID = ?"), {payment}); }
    Recordset GetRefund(const Ticket &ticket, int payment) override
    {
        return Rows(ticket, "SELECT OrgTrMainID, RefundTypeID FROM TrMain WHERE TrMainID = ? AND RefundTypeID IS NOT NULL", {payment});
    }
    Recordset GetCancellation(const Ticket &ticket, int payment) override
    {
        return Rows(ticket, "SELECT OrgTrMainID, CancellationTypeID FROM TrMain WHERE TrMainID = ? AND CancellationTypeID IS NOT NULL", {payment});
    }
    Recordset GetPatientPayments(const Ticket &ticket, int module, PatientID patient) override
    {
        return OfPerson(ticket, patient, Payments("m.PatientID IN ? AND m.EcModuleID = ?"), {module});
    }
    Recordset GetPatientPaymentArticles(const Ticket &ticket, int module, PatientID patient) override
    {
        return OfPerson(ticket, patient, QString("SELECT a.TrMainID, a.ArticleName, a.ArticleDate, CASE WHEN m.PatientID IS NULL THEN m.AddressID END AS AddressID:int, "
                                                 "a.SubFee, %1 FROM TrArticle a JOIN TrMain m ON m.TrMainID = a.TrMainID LEFT JOIN TrMain u ON u.OrgTrMainID = m.TrMainID "
                                                 "WHERE a.PatientID IN ? AND a.EcModuleID = ? AND m.CancellationTypeID IS NULL ORDER BY a.TrMainID, a.TrArticleID").arg(corrected),
                        {module});
    }
    Recordset GetCompanyInvoices(const Ticket &ticket, int module, AddressID company, DateTime from, DateTime to) override
    {
        return Rows(ticket, Payments(QString("m.AddressID = ? AND m.EcModuleID = ? AND m.TrDate >= ? AND m.TrDate < ? AND ") + isInvoice),
                    {company, module, Since(from), After(to)});
    }
    std::array<Recordset, 2> GetTransactionList(const Ticket &ticket, int module, DateTime from, DateTime to, int session) override
    {
        Call call(store, ticket, miEconomy);
        if (session > 0)
            return PaymentList(store, "m.TrSessionID = ?", {session});
        return PaymentList(store, "m.EcModuleID = ? AND m.TrDate >= ? AND m.TrDate < ?", {module, Since(from), After(to)});
    }

    // Summations
    Recordset GetSummationTypes(const Ticket &ticket, int module) override
    {
        return Rows(ticket,
                    "SELECT EcSummationTypeID, Name, Description, Mode, Active FROM EcSummationType WHERE EcModuleID = ? "
                    "ORDER BY EcSummationTypeID", {module});
    }
    Recordset GetUnsummedSessions(const Ticket &ticket, int module, int type) override
    {
        return Rows(ticket, Sessions(QString(ofModule) + " AND NOT EXISTS (SELECT 1 FROM TrSummationSession y "
                                     "WHERE y.EcSummationTypeID = ? AND y.TrSessionID = s.TrSessionID)"), {module, type});
    }
    int CreateModuleSummation(const Ticket &ticket, int module, DateTime to, int type, const QList<int> &sessions) override
    {
        Writing call(store, ticket);
        return Committed(call, CreateSummation(call, module, 0, to, type, sessions));
    }
    int CreateCashRegisterSummation(const Ticket &ticket, int cashReg, DateTime to, int type, const QList<int> &sessions) override
    {
        Writing call(store, ticket);
        const int module = store.Value("SELECT EcModuleID FROM EcCashReg WHERE EcCashRegID = ?", {cashReg}).toInt();
        return Committed(call, CreateSummation(call, module, cashReg, to, type, sessions));
    }
    Recordset GetSummations(const Ticket &ticket, int module, DateTime from, int type) override
    {
        return Rows(ticket, "SELECT s.* FROM TrSummation s WHERE s.EcModuleID = ? AND s.Created >= ? AND s.EcSummationTypeID = ? "
                            "ORDER BY s.TrSummationID DESC", {module, Since(from), type});
    }
    Recordset GetSummation(const Ticket &ticket, int summation) override
    {
        return Rows(ticket, "SELECT s.* FROM TrSummation s WHERE s.TrSummationID = ?", {summation});
    }
    Recordset GetSummationSessions(const Ticket &ticket, int summation) override { return Rows(ticket, Sessions(QString("s.") + summed), {summation}); }
    Recordset GetSummationPaymentTotals(const Ticket &ticket, int summation) override
    {
        return Rows(ticket, QString("SELECT m.EcPaymentType, SUM(m.SubFee) AS SubFee:money, SUM(" VAT ") AS SubTax:money FROM TrMain m WHERE m.%1 "
                            "GROUP BY m.EcPaymentType ORDER BY m.EcPaymentType").arg(summed), {summation});
    }
    Recordset GetSummationRefundTotals(const Ticket &ticket, int summation) override
    {
        return Rows(ticket, QString("SELECT COUNT(m.CancellationTypeID) AS cCount:int, %1 FROM TrMain m WHERE m.%2").arg(refunded, summed), {summation});
    }
    Recordset GetSummationCashEvents(const Ticket &ticket, int summation) override
    {
        return Rows(ticket, QString("SELECT EventType, Amount FROM TrSessionEvent WHERE %1 ORDER BY TrSessionEventID").arg(summed), {summation});
    }
    // The last session that was summed up before, whether or not the register was used since.
    Recordset GetSummationOpeningSession(const Ticket &ticket, int cashReg, int summation, int type) override
    {
        return Rows(ticket, "SELECT s.TrSessionID FROM TrSession s WHERE s.EcCashRegID = ? AND EXISTS (SELECT 1 FROM TrSummationSession y "
                            "WHERE y.EcSummationTypeID = ? AND y.TrSessionID = s.TrSessionID AND y.TrSummationID < ?) ORDER BY s.TrSessionID DESC LIMIT 1",
                    {cashReg, type, summation});
    }
    Recordset GetFileExports(const Ticket &ticket, int module) override
    {
        return Rows(ticket, "SELECT EcFileExportID, PluginReportID FROM EcFileExport WHERE EcModuleID = ? ORDER BY EcFileExportID", {module});
    }
    int SaveExportFile(const Ticket &ticket, int fileExport, int summation, const QString &description, const QString &text) override
    {
        Writing call(store, ticket);
        return Committed(call, economy::SaveExportFile(call, fileExport, summation, description, text));
    }
    Recordset GetSummationExportLogs(const Ticket &ticket, int summation) override
    {
        return Rows(ticket, "SELECT TrFileExportLogID, Description FROM TrFileExportLog WHERE TrSummationID = ? ORDER BY TrFileExportLogID", {summation});
    }
    Recordset GetExportLog(const Ticket &ticket, int log) override
    {
        return Rows(ticket, "SELECT Description, Created, CreatedBy, ExportFile FROM TrFileExportLog WHERE TrFileExportLogID = ?", {log});
    }

    // Agreements and claims
    Recordset GetEcContracts(const Ticket &ticket, int module, bool activeOnly) override
    {
        return Rows(ticket, "SELECT c.* FROM EcContract c WHERE c.EcModuleID = ? AND c.Active >= ? ORDER BY c.Active DESC, c.EcContractID",
                    {module, activeOnly});
    }
    Recordset GetEcContract(const Ticket &ticket, int contract) override
    {
        return Rows(ticket, "SELECT c.* FROM EcContract c WHERE c.EcContractID = ?", {contract});
    }
    Recordset GetModuleEcContractsByAddress(const Ticket &ticket, int module, AddressID address) override
    {
        return Rows(ticket,
                    "SELECT c.* FROM EcContract c WHERE c.EcModuleID = ? AND c.AddressID = ? AND c.Active = 1 ORDER BY c.EcContractID",
                    {module, address});
    }
    Recordset GetContractEcUnits(const Ticket &ticket, int contract) override
    {
        return Rows(ticket, "SELECT EcUnitID FROM EcUnit WHERE EcContractID = ? ORDER BY EcUnitID", {contract});
    }
    std::tuple<NewLine, Recordset> NewTrArticleWithClaim(const Ticket &ticket) override
    {
        return {NewTrArticle(ticket), GetTrArticleClaim(ticket, 0, 0)};
    }
    std::tuple<int, int, Recordset> SaveNewTrArticleWithClaim(const Ticket &ticket, const NewLine &line, const Recordset &claim,
                                                              int contract, int claimID) override
    {
        Writing call(store, ticket);
        const int id = SaveLine(call, line);
        return Committed(call, std::tuple_cat(std::tuple(id), SaveClaim(call, claim, contract, id, claimID)));
    }
    std::tuple<int, Recordset> SaveTrArticleClaim(const Ticket &ticket, const Recordset &claim, int contract, int line, int claimID) override
    {
        Writing call(store, ticket);
        return Committed(call, SaveClaim(call, claim, contract, line, claimID));
    }
    Recordset GetTrArticleClaimHead(const Ticket &ticket, int claim) override
    {
        return Rows(ticket, "SELECT TrArticleClaimID, LastVersion, EcContractID FROM TrArticleClaim WHERE TrArticleClaimID = ?", {claim});
    }
    Recordset GetTrArticleClaim(const Ticket &ticket, int claim, int version) override
    {
        return Rows(ticket,
                    QString("SELECT %1 FROM TrArticleClaimVersion v WHERE v.TrArticleClaimID = ? AND v.Version = ?").arg(newClaimFields),
                    {claim, version});
    }
    Recordset GetTrArticleClaimVersion(const Ticket &ticket, int claim, int version) override
    {
        return Rows(ticket, OfClaims(ClaimFields(false) + ", a.EcModuleID, o.TrArticleID AS OriginalTrArticleID, v.CreatedBy, v.Confirmed",
                                     "v.TrArticleClaimID = ? AND v.Version = ?"), {claim, version});
    }
    Recordset GetTrArticleClaimVersions(const Ticket &ticket, int claim) override
    {
        return Rows(ticket,
                    "SELECT TrArticleClaimID, Version, CreatedBy, Created FROM TrArticleClaimVersion WHERE TrArticleClaimID = ? "
                    "ORDER BY Version", {claim});
    }
    Recordset GetTrArticleClaims(const Ticket &ticket, int contract, DateTime from, DateTime to) override
    {
        return Rows(ticket, OfClaims(ClaimFields(false), "k.EcContractID = ? AND m.EcModuleID = k.EcModuleID AND m.TrDate >= ? AND m.TrDate < ? "
                                                    "AND v.Version = c.LastVersion"), {contract, Since(from), After(to)});
    }
    Recordset GetNewTrArticleClaims(const Ticket &ticket, int contract, DateTime to) override
    {
        Call call(store, ticket, miEconomy);
        NeedAgreement(call, contract);
        return NewClaims(store, contract, to);
    }
    Recordset GetUnconfirmedTrArticleClaims(const Ticket &ticket, int contract, DateTime to) override
    {
        return Rows(ticket,
                    OfClaims(newClaimFields, QString("c.EcContractID = ? AND m.TrDate < ? AND v.ConfirmedBy IS NULL AND ") + unclaimed),
                    {contract, After(to)});
    }
    void SaveTrArticleClaimConfirmation(const Ticket &ticket, const Recordset &claims) override
    {
        Writing call(store, ticket);
        ConfirmClaims(call, claims);
        call.Commit();
    }
    Recordset GetPatientTrArticleClaims(const Ticket &ticket, AnyUserID owner, PatientID patient) override
    {
        Call call(store, ticket, miEconomy);
        const UserID provider = call.User(owner);
        const QString fields = QString("%1, a.PatientID, a.ArticleDate, a.EcArticleCode, a.ArticleName, k.Name AS EcContractName, "
                                       "(SELECT e.Name FROM EcModule e WHERE e.EcModuleID = k.EcModuleID) AS EcModuleName:text50, %2, %3")
                                   .arg(newClaimFields, provider == call.user ? "a.DiagnoseName" : "NULL AS DiagnoseName:text500",
                                        ClaimDiagnosis(provider == call.user));
        return store.Read(OfClaims(fields, QString("a.PatientID IN ? AND a.OwnedBy %1 AND %2").arg(ofUser, unclaimed)),
                          {SqlValue::List(RegistrationsOf(store, patient)), provider});
    }
    Recordset GetTrArticleForDiagnosis(const Ticket &ticket, int line) override
    {
        Call call(store, ticket, miEconomy);
        if (HasOthersDiagnosis(call, line))
            throw ServerError(erNoReadAccess);
        return store.Read("SELECT TrArticleID, DiagnoseCode, DiagnoseName FROM TrArticle WHERE TrArticleID = ?", {line});
    }
    void SaveTrArticleDiagnosis(const Ticket &ticket, const Recordset &rows, bool confirm) override
    {
        Writing call(store, ticket);
        SaveDiagnoses(call, rows, confirm);
        call.Commit();
    }
    int CreateTrClaimBasis(const Ticket &ticket, int contract, DateTime to, const QList<int> &lines) override
    {
        Writing call(store, ticket);
        NeedAgreement(call, contract);
        return Committed(call, CreateClaimBasis(call, contract, to, lines));
    }
    Recordset GetTrClaimBasis(const Ticket &ticket, int basis) override
    {
        return Rows(ticket, "SELECT b.* FROM TrClaimBasis b WHERE b.TrClaimBasisID = ?", {basis});
    }
    Recordset GetTrClaimBases(const Ticket &ticket, int module, DateTime from) override
    {
        return Rows(ticket, "SELECT b.TrClaimBasisID, b.Created, c.Name, b.CreatedBy, b.Comment FROM TrClaimBasis b "
                            "JOIN EcContract c ON c.EcContractID = b.EcContractID WHERE c.EcModuleID = ? AND b.Created >= ? "
                            "ORDER BY b.TrClaimBasisID DESC", {module, Since(from)});
    }
    Recordset GetTrClaimBasisClaims(const Ticket &ticket, int basis) override
    {
        Call call(store, ticket, miEconomy);
        NeedAgreement(call, store.Value("SELECT EcContractID FROM TrClaimBasis WHERE TrClaimBasisID = ?", {basis}).toInt());
        return store.Read(OfClaims(ClaimFields(true, "v.CancelClaimBasisID = ?"), "(v.TrClaimBasisID = ? OR v.CancelClaimBasisID = ?)"), {basis, basis, basis});
    }

    // For the reports
    Recordset GetSessionArticles(const Ticket &ticket, int session) override { return Rows(ticket, SoldArticles(inSession), {session}); }
    Recordset GetSessionArticleItems(const Ticket &ticket, int session) override { return Rows(ticket, SoldArticleItems(inSession), {session}); }
    Recordset GetSessionItemTypes(const Ticket &ticket, int session) override { return Rows(ticket, SoldItemTypes(inSession), {session}); }
    Recordset GetPeriodArticles(const Ticket &ticket, int module, DateTime from, DateTime to) override
    {
        return Rows(ticket, SoldArticles(inPeriod), {module, Since(from), After(to)});
    }
    Recordset GetPeriodArticleItems(const Ticket &ticket, int module, DateTime from, DateTime to) override
    {
        return Rows(ticket, SoldArticleItems(inPeriod), {module, Since(from), After(to)});
    }
    Recordset GetPeriodItemTypes(const Ticket &ticket, int module, DateTime from, DateTime to) override
    {
        return Rows(ticket, SoldItemTypes(inPeriod), {module, Since(from), After(to)});
    }
    Recordset GetInvoiceArticles(const Ticket &ticket, int payment) override
    {
        return Rows(ticket, "SELECT TrArticleID FROM TrArticle WHERE TrMainID = ? ORDER BY TrArticleID", {payment});
    }
    Recordset GetCompaniesWithInvoices(const Ticket &ticket, int module, DateTime from, DateTime to) override
    {
        return Alphabetical(Rows(ticket, QString("SELECT n.Name, n.AddressID, n.Address1, n.City FROM Address n WHERE n.AddressID IN (SELECT m.AddressID "
                                                 "FROM TrMain m WHERE %1 AND %2)")
                                             .arg(inPeriod, isInvoice), {module, Since(from), After(to)}), "Name", {"Address1", "City"});
    }
    Recordset GetCompaniesWithPendingArticles(const Ticket &ticket, int module, DateTime to) override
    {
        return Alphabetical(Rows(ticket, QString("SELECT n.Name, n.AddressID, n.Address1, n.City FROM Address n WHERE n.AddressID IN (SELECT a.AddressID FROM TrArticle a "
                                                 "WHERE a.EcModuleID = ? AND a.ArticleDate < ? AND %1)").arg(pending), {module, After(to)}), "Name", {"Address1", "City"});
    }

private:
    // What is still to be paid, or holds for the fee, counts under each registration of who is registered twice. His registrations are the first value.
    Recordset OfPerson(const Ticket &ticket, PatientID patient, const QString &select, const SqlValues &values)
    {
        Call call(store, ticket, miEconomy);
        return store.Read(select, SqlValues{SqlValue::List(RegistrationsOf(store, patient))} + values);
    }
    Recordset Empty(const QString &fields, const char *table) { return store.Empty(QString("SELECT %1 FROM %2").arg(fields, table)); }
    Recordset Empty(const Ticket &ticket, const char *fields, const char *table)
    {
        Call call(store, ticket, miEconomy);
        return Empty(fields, table);
    }
    Recordset Reasons(const Ticket &ticket, int usage)
    {
        Call call(store, ticket, miEconomy);
        return OfferedTerms(store, usage);
    }
    // A report asks once for each article. Over a long period the lines of the article are fewer than the payments; over a session or a
    // few days they are more. CROSS JOIN has the store begin where there is less.
    Recordset Sums(const Ticket &ticket, QString condition, SqlValues values, int paymentKind, AnyUserID user, const QList<int> &articles,
                   bool longPeriod = false)
    {
        Call call(store, ticket, miEconomy);
        const auto only = [&](const QString &part, const SqlValue &value) {
            condition += " AND " + part;
            values << value;
        };
        if (paymentKind > 0)
            only("m.EcPaymentType = ?", paymentKind);
        if (user.value > 0)
            only(QString("m.CreatedBy ") + ofUser, call.User(user));
        if (!articles.isEmpty())
            only("a.EcArticleID IN ?", SqlValue::List(articles));
        return store.Read("SELECT COALESCE(SUM(a.SubFee), 0) AS SubFee:money, COALESCE(SUM(ORE(a.SubTax)), 0) AS SubTax:money, "
                          "COUNT(*) AS TrArticleCount:int, COUNT(DISTINCT m.TrMainID) AS TrMainCount:int FROM "
                          + QString(longPeriod && !articles.isEmpty() ? "TrArticle a CROSS JOIN TrMain m" : "TrMain m CROSS JOIN TrArticle a")
                          + " WHERE a.TrMainID = m.TrMainID AND " + condition, values);
    }
};

class EcAdminServer : public ServerOf<IEcAdmin> {
public:
    using ServerOf::ServerOf;

    Recordset GetItemTypes(const Ticket &ticket, int module) override
    {
        Call call(store, ticket, miEconomy);
        return store.Read("SELECT EcItemTypeID, Name, Type, Active FROM EcItemType WHERE EcModuleID = ? ORDER BY SortOrder, EcItemTypeID", {module});
    }
};
}

std::array<Recordset, 2> economy::ListOfLines(Store &store, const QList<int> &lines)
{
    return PaymentList(store, "m.TrMainID IN (SELECT l.TrMainID FROM TrArticle l WHERE l.TrArticleID IN ?)", {SqlValue::List(lines)},
                       "a.TrArticleID IN ? AND COALESCE(a.TrMainID, 0) > 0");
}

std::array<Recordset, 2> economy::ListOfPayments(Store &store, const QList<int> &payments)
{
    return PaymentList(store, "m.TrMainID IN ?", {SqlValue::List(payments)});
}

void AddEconomy(Server &server)
{
    server.Provide<CoEcClient, IEcClient, EcClientServer>().Provide<CoEcAdmin, IEcAdmin, EcAdminServer>();
}
