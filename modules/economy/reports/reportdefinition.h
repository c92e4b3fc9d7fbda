#pragma once
#include "core/base/recordset.h"
#include "formats/xml/ecreport.h"

// Handles: the copies of one are the same element.
using IXMLEcReport = EconomyReportXML::TXMLEcReport;
using IXMLConditionType = EconomyReportXML::TXMLConditionType;
using IXMLConditionTypeList = EconomyReportXML::TXMLConditionTypeList;
using IXMLOutputCell = EconomyReportXML::TXMLOutputCell;

enum EcReportType { ertReport = 1, ertList };
enum EcOutputType { eoNone, eoCount, eoFee, eoComp, eoItemCount, eoItemFee, eoItemComp, eoTax, eoNetFee, eoItemTax, eoItemNetFee };

// The elements of "RefundCancelFilter": for ordinary lines, then for each bit of a line's status.
inline constexpr std::array refundCancelFlags{"AllNoRefundCancel", "Refunded", "Refunds", "Canceled", "Cancellations"};
std::array<bool, 5> ReadRefundCancelFlags(const IXMLConditionType &condition);         // an absent one is false
void WriteRefundCancelFlags(const IXMLConditionType &condition, const std::array<bool, 5> &flags);
void InitEcReportCondition(const IXMLConditionType &condition, int sortOrder, int id, bool allFlags);

// None when there is none.
IXMLConditionType FindEcReportCondition(const IXMLEcReport &report, int id);
IXMLOutputCell FindEcReportOutputCell(const EconomyReportXML::TXMLOutputCellList &cells, int row, int column);

Recordset EcReportConditionsToRecordset(const IXMLConditionTypeList &conditions);      // SortOrder, ID
QList<IXMLConditionType> SortedConditions(const IXMLEcReport &report, const IXMLConditionTypeList &conditions);

// In old definitions the conditions have no IDs, and output cells name them by their positions.
void UpgradeEcReportIDs(const IXMLEcReport &report);

template<class Value> QList<Value> ValuesOf(const TXMLValueList<Value> &list)
{
    QList<Value> values;
    for (const Value &value : list)
        values << value;
    return values;
}

template<class Value> void SetValues(const TXMLValueList<Value> &list, const QList<Value> &values)
{
    list.Clear();
    for (const Value &value : values)
        list.Add(value);
}
