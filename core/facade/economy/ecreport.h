#pragma once
#include "core/facade/remote.h"

// Whose article lines a report is about. An empty list stands for all.
struct EcReportSelection {
    QList<int> cashRegisters, ecUnits, cashiers, careProviders;         // the last two by user id
    QStringList includedStates, excludedStates;                         // in any case
    QList<int> companies, units;
};

// The economy reports. "module" is an EcModuleID. "from" and "to" are days, and the whole last day counts.
//
// [data]   = TrArticleID, EcArticleID, EcPaymentType, CancelRefundStatus, SubFee, SubComp, SubTax; TrArticleID, EcItemID, SubFee, SubComp, SubTax.
//            The status: 1 refunded later, 2 a refund, 4 cancelled later, 8 a cancellation.
// [report] = EcReportID, EcModuleID, Name, ReportDefID, Type (1 report, 2 list), Active, ReportDef
class IEcReport {
public:
    static constexpr char remoteName[] = "IEcReport";
    virtual ~IEcReport() = default;

    virtual std::array<Recordset, 2> GetSessionReportData(const Ticket &ticket, const QList<int> &sessions, const EcReportSelection &who) = 0;     // [data]
    virtual std::array<Recordset, 2> GetPeriodReportData(const Ticket &ticket, int module, DateTime from, DateTime to, const EcReportSelection &who) = 0;
    virtual Recordset GetItems(const Ticket &ticket, int module) = 0;           // EcItemID, EcItemName, EcItemTypeID, EcItemTypeName, Active
    virtual Recordset GetArticles(const Ticket &ticket, int module) = 0;        // EcArticleID, ShortName, Name, Active
    virtual Recordset GetItemTypes(const Ticket &ticket, int module) = 0;       // EcItemTypeID, Name, Active
    virtual Recordset NewReport(const Ticket &ticket) = 0;                      // [report]
    virtual Recordset GetReport(const Ticket &ticket, int report) = 0;
    virtual int SaveReports(const Ticket &ticket, const Recordset &reports) = 0;        // new, changed and deleted rows; answers their number
    virtual Recordset GetStates(const Ticket &ticket) = 0;                              // State
    virtual Recordset GetCashRegisterUnits(const Ticket &ticket, int module) = 0;       // EcUnitID, EcUnitName
    virtual Recordset GetUnits(const Ticket &ticket) = 0;                               // UnitID, Name
    virtual Recordset GetUnitUsers(const Ticket &ticket, UnitID unit) = 0;              // UserID, Name
    virtual Recordset GetReportList(const Ticket &ticket, int module) = 0;              // EcReportID, Name, ReportDefID, Type; the newest last
    virtual Recordset GetPrintDefinitions(const Ticket &ticket, const QString &reportItem) = 0;     // ReportDefID, Name
    virtual Recordset GetCashRegisters(const Ticket &ticket, AnyUserID user) = 0;       // EcModuleID, EcCashRegID, EcCashRegName
    // As IEcClient::GetTransactionList gives them: these lines and their payments; these payments and all their lines.
    virtual std::array<Recordset, 2> GetTransactionLists(const Ticket &ticket, const QList<int> &lines) = 0;
    virtual std::array<Recordset, 2> GetPaymentLists(const Ticket &ticket, const QList<int> &payments) = 0;
};

using CoEcReport = Remote<IEcReport>;
