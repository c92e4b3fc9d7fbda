#include "modules/economy/reports/reportdefinition.h"
#include "core/base/msgdialogs.h"

std::array<bool, 5> ReadRefundCancelFlags(const IXMLConditionType &condition)
{
    const TXMLNode filter = condition.RefundCancelFilter();
    std::array<bool, 5> flags{};
    for (size_t i = 0; i < flags.size(); ++i)
        flags[i] = filter.HasChild(refundCancelFlags[i]) && XMLValue<bool>(filter.Child(refundCancelFlags[i]).NodeText());
    return flags;
}

void WriteRefundCancelFlags(const IXMLConditionType &condition, const std::array<bool, 5> &flags)
{
    for (size_t i = 0; i < flags.size(); ++i)
        condition.RefundCancelFilter().Child(refundCancelFlags[i]).SetNodeText(XMLText(flags[i]));
}

void InitEcReportCondition(const IXMLConditionType &condition, int sortOrder, int id, bool allFlags)
{
    condition.SetName({});
    WriteRefundCancelFlags(condition, {true, allFlags, allFlags, allFlags, allFlags});
    condition.SetID(id);
    condition.SetSortOrder(sortOrder);
}

IXMLConditionType FindEcReportCondition(const IXMLEcReport &report, int id)
{
    for (const IXMLConditionTypeList &conditions : {report.RowCond(), report.ColCond()})
        for (int i = conditions.Count() - 1; i >= 0; --i)
            if (const IXMLConditionType condition = conditions.Items(i); condition.ID() == id)
                return condition;
    return {};
}

IXMLOutputCell FindEcReportOutputCell(const EconomyReportXML::TXMLOutputCellList &cells, int row, int column)
{
    for (const IXMLOutputCell &cell : cells)
        if (cell.Row() == row && cell.Col() == column)
            return cell;
    return {};
}

Recordset EcReportConditionsToRecordset(const IXMLConditionTypeList &conditions)
{
    Recordset rows({{"SortOrder", FieldType::Integer}, {"ID", FieldType::Integer}});
    for (const IXMLConditionType &condition : conditions)
        rows.AddRow({condition.SortOrder(), condition.ID()});
    return rows;
}

QList<IXMLConditionType> SortedConditions(const IXMLEcReport &report, const IXMLConditionTypeList &conditions)
{
    Recordset rows = EcReportConditionsToRecordset(conditions);
    rows.SetSort("SortOrder ASC, ID ASC");
    QList<IXMLConditionType> sorted;
    for (rows.First(); !rows.Eof(); rows.Next())
        sorted << FindEcReportCondition(report, rows.Int("ID"));
    return sorted;
}

void UpgradeEcReportIDs(const IXMLEcReport &report)
{
    const int rows = report.RowCond().Count(), columns = report.ColCond().Count();
    if (rows == 0 || report.RowCond().Items(0).HasChild("ID"))
        return;
    int id = 0;
    for (const IXMLConditionTypeList &conditions : {report.RowCond(), report.ColCond()})
        for (const IXMLConditionType &condition : conditions) {
            condition.SetID(++id);
            condition.SetSortOrder(id);
        }
    for (const IXMLOutputCell &cell : report.OutputCell()) {
        if (const int row = cell.Row(); row >= 0 && row < rows)
            cell.SetRow(row + 1);
        else
            MessageDlgDefault("err", mtCustom, mbOK);
        if (const int column = cell.Col(); column >= 0 && column < columns)
            cell.SetCol(rows + column + 1);
        else
            MessageDlgDefault("err2", mtCustom, mbOK);
    }
}
