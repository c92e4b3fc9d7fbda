#include "core/facade/economy/ecreport.h"
#include "core/base/moduleid.h"
#include "server/areas/economy/economy.h"
#include "server/people.h"
#include "server/server.h"

namespace economy {
namespace {
constexpr Table tables[] = {
    {"EcReport",
     {Key(Int("EcReportID")), Ref(Int("EcModuleID"), "EcModule"), Text("Name", 50), Ref(OrNull(Int("ReportDefID")), "ReportDef"), Int("Type"), Bool("Active"),
      Memo("ReportDef"), Int("RowVersion")}},
};

QString SoldArticleIDs(const char *payments)
{
    return QString("(SELECT a.EcArticleID FROM TrMain m JOIN TrArticle a ON a.TrMainID = m.TrMainID WHERE %1)").arg(payments);
}

// The states on these payments that the selection admits. They are compared here, because the stores do not know that "LÄNET" is "länet".
QStringList AdmittedStates(Store &store, const QString &payments, const SqlValues &values, const EcReportSelection &who)
{
    QStringList admitted;
    for (Recordset rows = store.Read("SELECT DISTINCT m.State FROM TrMain m WHERE " + payments, values); !rows.Eof(); rows.Next()) {
        const auto same = [state = rows.Text(0).trimmed().toUpper()](const QString &other) { return other.trimmed().toUpper() == state; };
        if ((who.includedStates.isEmpty() || std::ranges::any_of(who.includedStates, same)) && std::ranges::none_of(who.excludedStates, same))
            admitted << rows.Text(0);
    }
    return admitted;
}

std::array<Recordset, 2> ReportData(Store &store, QString condition, SqlValues values, const EcReportSelection &who)
{
    if (!who.includedStates.isEmpty() || !who.excludedStates.isEmpty()) {
        values << SqlValue::List(AdmittedStates(store, condition, values, who));
        condition += " AND COALESCE(m.State, '') IN ?";
    }
    const std::pair<const char *, const QList<int> &> lists[] = {
        {"m.EcCashRegID IN ?", who.cashRegisters}, {"a.EcUnitID IN ?", who.ecUnits},
        {"m.CreatedBy IN (SELECT UserDataID FROM UserData WHERE UserID IN ?)", who.cashiers},
        {"a.OwnedBy IN (SELECT UserDataID FROM UserData WHERE UserID IN ?)", who.careProviders},
        {"COALESCE(m.AddressID, 0) IN ?", who.companies},
        // Few registers ask for the unit of a line. Without it the unit of the payment counts, also for a refund that was made at another unit.
        {"COALESCE(a.UnitID, (SELECT o.UnitID FROM TrMain o WHERE o.TrMainID = m.OrgTrMainID), m.UnitID) IN ?", who.units}};
    for (const auto &[part, ids] : lists)
        if (!ids.isEmpty()) {
            condition += QString(" AND ") + part;
            values << SqlValue::List(ids);
        }
    const auto bit = [](const char *reason, int value) { return QString("CASE WHEN %1 IS NULL THEN 0 ELSE %2 END").arg(reason).arg(value); };
    const QString status = QStringList{bit("u.RefundTypeID", 1), bit("m.RefundTypeID", 2), bit("u.CancellationTypeID", 4),
                                       bit("m.CancellationTypeID", 8)}.join(" + ");
    const QString lines = "FROM TrMain m JOIN TrArticle a ON a.TrMainID = m.TrMainID";
    return {store.Read(QString("SELECT a.TrArticleID, a.EcArticleID, m.EcPaymentType, %1 AS CancelRefundStatus:int, a.SubFee, a.SubComp, ORE(a.SubTax) AS SubTax:money %2 "
                               "LEFT JOIN TrMain u ON u.OrgTrMainID = m.TrMainID WHERE %3 ORDER BY m.TrDate, a.TrArticleID").arg(status, lines, condition), values),
            store.Read(QString("SELECT x.TrArticleID, x.EcItemID, x.SubFee, x.SubComp, ORE(x.SubTax) AS SubTax:money %1 JOIN TrArticleItem x ON x.TrArticleID = a.TrArticleID "
                               "WHERE %2").arg(lines, condition), values)};
}

class EcReportServer : public ReadingServer<miEconomy, IEcReport> {
public:
    using ReadingServer::ReadingServer;

    std::array<Recordset, 2> GetSessionReportData(const Ticket &ticket, const QList<int> &sessions, const EcReportSelection &who) override
    {
        Call call(store, ticket, miEconomy);
        return ReportData(store, "m.TrSessionID IN ?", {SqlValue::List(sessions)}, who);
    }
    std::array<Recordset, 2> GetPeriodReportData(const Ticket &ticket, int module, DateTime from, DateTime to, const EcReportSelection &who) override
    {
        Call call(store, ticket, miEconomy);
        return ReportData(store, inPeriod, {module, Since(from), After(to)}, who);
    }
    Recordset GetItems(const Ticket &ticket, int module) override
    {
        return Rows(ticket, "SELECT i.EcItemID, i.EcItemName, i.EcItemTypeID, t.Name AS EcItemTypeName, i.Active FROM EcItemType t "
                            "JOIN EcItem i ON i.EcItemTypeID = t.EcItemTypeID WHERE t.EcModuleID = ? ORDER BY t.SortOrder, i.EcItemID", {module});
    }
    Recordset GetArticles(const Ticket &ticket, int module) override
    {
        return Rows(ticket, "SELECT EcArticleID, ShortName, Name, Active FROM EcArticle WHERE EcModuleID = ? ORDER BY EcArticleID", {module});
    }
    Recordset GetItemTypes(const Ticket &ticket, int module) override
    {
        return Rows(ticket, "SELECT EcItemTypeID, Name, Active FROM EcItemType WHERE EcModuleID = ? ORDER BY SortOrder, EcItemTypeID", {module});
    }
    Recordset NewReport(const Ticket &ticket) override { return GetReport(ticket, 0); }
    Recordset GetReport(const Ticket &ticket, int report) override { return Rows(ticket, "SELECT r.* FROM EcReport r WHERE r.EcReportID = ?", {report}); }
    int SaveReports(const Ticket &ticket, const Recordset &reports) override
    {
        Call call(store, ticket, miEconomy, Call::Write);
        const int rows = call.Apply("EcReport", reports).rows;
        call.Commit();
        return rows;
    }
    Recordset GetStates(const Ticket &ticket) override { return Alphabetical(Rows(ticket, "SELECT DISTINCT State FROM ZipCode WHERE State <> ''"), "State"); }
    Recordset GetCashRegisterUnits(const Ticket &ticket, int module) override
    {
        return Rows(ticket, "SELECT EcUnitID, EcUnitName FROM EcUnit WHERE EcModuleID = ? ORDER BY EcUnitID", {module});
    }
    Recordset GetUnits(const Ticket &ticket) override { return Alphabetical(Rows(ticket, "SELECT UnitID, Name FROM Unit WHERE Active = 1"), "Name"); }
    Recordset GetUnitUsers(const Ticket &ticket, UnitID unit) override
    {
        Call call(store, ticket, miEconomy);
        return UsersOfUnit(store, unit);
    }
    Recordset GetReportList(const Ticket &ticket, int module) override
    {
        return Rows(ticket, "SELECT EcReportID, Name, ReportDefID, Type FROM EcReport WHERE EcModuleID = ? AND Active = 1 ORDER BY EcReportID", {module});
    }
    Recordset GetPrintDefinitions(const Ticket &ticket, const QString &reportItem) override
    {
        return Alphabetical(Rows(ticket, "SELECT d.ReportDefID, d.Name FROM ReportDef d JOIN ReportItem i ON i.ReportItemID = d.ReportItemID "
                                         "WHERE i.ReportNameFold = ? AND d.Active = 1", {Store::Fold(reportItem)}), "Name");
    }
    Recordset GetCashRegisters(const Ticket &ticket, AnyUserID user) override
    {
        Call call(store, ticket, miEconomy);
        return store.Read("SELECT r.EcModuleID, r.EcCashRegID, r.Name AS EcCashRegName FROM EcCashRegUser x JOIN EcCashReg r ON r.EcCashRegID = x.EcCashRegID "
                          "WHERE x.UserID = ? ORDER BY r.EcModuleID, r.EcCashRegID", {call.User(user)});
    }
    std::array<Recordset, 2> GetTransactionLists(const Ticket &ticket, const QList<int> &lines) override
    {
        Call call(store, ticket, miEconomy);
        return ListOfLines(store, lines);
    }
    std::array<Recordset, 2> GetPaymentLists(const Ticket &ticket, const QList<int> &payments) override
    {
        Call call(store, ticket, miEconomy);
        return ListOfPayments(store, payments);
    }
};
}

QString SoldArticles(const char *payments)
{
    return "SELECT e.EcArticleID, e.Name FROM EcArticle e WHERE e.EcArticleID IN " + SoldArticleIDs(payments) + " ORDER BY e.EcArticleID";
}

// Items are taken from the catalogue and not from the lines: the statistics count by article, and must not show it under every discount that it was
// sold with.
QString SoldArticleItems(const char *payments)
{
    return "SELECT i.EcItemTypeID, i.EcItemID, i.EcItemName AS Name, x.EcArticleID FROM EcArticleItem x JOIN EcItem i ON i.EcItemID = x.EcItemID "
           "WHERE x.EcArticleID IN " + SoldArticleIDs(payments) + " ORDER BY i.EcItemID, x.EcArticleID";
}

QString SoldItemTypes(const char *payments)
{
    return "SELECT t.EcItemTypeID, t.Name, t.Type FROM EcItemType t WHERE t.EcItemTypeID IN (SELECT i.EcItemTypeID FROM EcArticleItem x "
           "JOIN EcItem i ON i.EcItemID = x.EcItemID WHERE x.EcArticleID IN " + SoldArticleIDs(payments) + ") ORDER BY t.SortOrder, t.EcItemTypeID";
}
}

void AddEconomyReports(Server &server)
{
    server.Add(economy::tables).Provide<CoEcReport, IEcReport, economy::EcReportServer>();
}
