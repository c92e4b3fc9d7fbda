#include "modules/economy/reports/reportevaluation.h"
#include "core/session/ask.h"

namespace {
std::map<int, std::shared_ptr<const TEcReport>> registered;

void SetFilter(TMatrixFilter &filter, const IXMLConditionType &condition)
{
    const auto negated = [](const EconomyReportXML::TXMLIDItemType &items) { return items.IdList().Count() > 0 && items.NotOption(); };
    filter.SetArticles(ValuesOf(condition.EcArticleID()), false);
    filter.SetPaymentTypes(ValuesOf(condition.EcPaymentType()));
    filter.SetItemCond1(ValuesOf(condition.EcItemCond1().IdList()), negated(condition.EcItemCond1()));
    filter.SetItemCond2(ValuesOf(condition.EcItemCond2().IdList()), negated(condition.EcItemCond2()));
    filter.SetItemCond3(ValuesOf(condition.EcItemCond3().IdList()), negated(condition.EcItemCond3()), condition.EcItemCond3().Operand() == "OR");
    filter.SetRefundCancelFlags(ReadRefundCancelFlags(condition));
}

auto AmountsOf(const Recordset &rows)
{
    return [&rows, fee = rows.Field(u"SubFee"), comp = rows.Field(u"SubComp"), tax = rows.Field(u"SubTax")] {
        return EcAmounts{rows.Get<Amount>(fee), rows.Get<Amount>(comp), rows.Get<Amount>(tax)};
    };
}
}

void TOutPutCell::Calculate(const TMatrixCell &cell)
{
    TArticleItem items;
    for (const int id : std::as_const(itemIDs_)) {
        const TArticleItem item = cell.GetItem(id);
        items = {{items.fee + item.fee, items.comp + item.comp, items.tax + item.tax}, items.count + item.count};
    }
    const TArticleItem &lines = cell.GetTotal();
    switch (outputType_) {
    case eoNone: value_ = -1; break;
    case eoCount: value_ = lines.count; break;
    case eoFee: value_ = lines.fee.ToDouble(); break;
    case eoComp: value_ = lines.comp.ToDouble(); break;
    case eoTax: value_ = lines.tax.ToDouble(); break;
    case eoNetFee: value_ = (lines.fee - lines.tax).ToDouble(); break;
    case eoItemCount: value_ = items.count; break;
    case eoItemFee: value_ = items.fee.ToDouble(); break;
    case eoItemComp: value_ = items.comp.ToDouble(); break;
    case eoItemTax: value_ = items.tax.ToDouble(); break;
    case eoItemNetFee: value_ = (items.fee - items.tax).ToDouble(); break;
    }
}

TEcReport::TEcReport(const TXMLDocument &definition, int ecModuleID, const EcReportSelection &selection)
    : definition_(EconomyReportXML::GetEcReport(definition)), ecModuleID_(ecModuleID), selection_(selection)
{
}

qint64 TEcReport::RunSession(int trSessionID)
{
    sessionID_ = trSessionID;
    return Execute();
}

qint64 TEcReport::RunPeriod(DateTime from, DateTime to)
{
    SetPeriod(from, to);
    return Execute();
}

qint64 TEcReport::Execute()
{
    UpgradeEcReportIDs(definition_);
    matrix_.emplace(definition_.RowCond().Count(), definition_.ColCond().Count());
    if (!matrix_->GetRowCount() || !matrix_->GetColCount())
        return 0;
    Prepare();
    const auto [lines, items] = sessionID_ > 0 ? Ask(&IEcReport::GetSessionReportData, {sessionID_}, selection_)
                                               : Ask(&IEcReport::GetPeriodReportData, ecModuleID_, from_, to_, selection_);
    Fill(lines, items);
    for (int row = 0; row < matrix_->GetRowCount() && matrix_->GetHitCount() > 0; ++row)
        for (int column = 0; column < matrix_->GetColCount(); ++column)
            output_[row][column].Calculate(matrix_->GetCell(row, column));
    return matrix_->GetHitCount();
}

void TEcReport::Prepare()
{
    QHash<int, int> rowOf, columnOf;
    for (int row = 0; const IXMLConditionType &condition : SortedConditions(definition_, definition_.RowCond())) {
        SetFilter(matrix_->GetRowFilter(row), condition);
        rowNames_ << condition.Name();
        rowOf[condition.ID()] = row++;
    }
    for (int column = 0; const IXMLConditionType &condition : SortedConditions(definition_, definition_.ColCond())) {
        SetFilter(matrix_->GetColFilter(column), condition);
        columnNames_ << condition.Name();
        columnOf[condition.ID()] = column++;
    }
    selection_.includedStates = ValuesOf(definition_.ReportCond().IncludeState());
    selection_.excludedStates = ValuesOf(definition_.ReportCond().ExcludeState());
    if (!selection_.includedStates.isEmpty())
        header.states = selection_.includedStates.join(", ");
    else if (!selection_.excludedStates.isEmpty())
        header.states = QCoreApplication::translate("TFrameReport", "All states except %1").arg(selection_.excludedStates.join(", "));
    output_.assign(matrix_->GetRowCount(), std::vector<TOutPutCell>(matrix_->GetColCount()));
    for (const IXMLOutputCell &cell : definition_.OutputCell())
        if (rowOf.contains(cell.Row()) && columnOf.contains(cell.Col()))
            output_[rowOf[cell.Row()]][columnOf[cell.Col()]].SetOutput(cell.OutputType(), ValuesOf(cell.ItemID()));
}

void TEcReport::Fill(Recordset lines, Recordset items)
{
    struct Items {
        QVarLengthArray<int, 3> ids;
        QVarLengthArray<EcAmounts, 3> amounts;
    };
    std::unordered_map<int, Items> itemsOf(lines.RecordCount());
    const auto itemAmounts = AmountsOf(items), lineAmounts = AmountsOf(lines);
    items.First();
    for (const int line = items.Field(u"TrArticleID"), item = items.Field(u"EcItemID"); !items.Eof(); items.Next()) {
        Items &own = itemsOf[items.Int(line)];
        own.ids.push_back(items.Int(item));
        own.amounts.push_back(itemAmounts());
    }
    const int line = lines.Field(u"TrArticleID"), article = lines.Field(u"EcArticleID"), paymentType = lines.Field(u"EcPaymentType"),
              status = lines.Field(u"CancelRefundStatus");
    for (lines.First(); !lines.Eof(); lines.Next()) {
        const Items &own = itemsOf[lines.Int(line)];
        for (TMatrixCell *const cell : matrix_->AddTransaction(lines.Int(article), lines.Int(paymentType), {own.ids.data(), size_t(own.ids.size())},
                                                               lineAmounts(), lines.Int(line), lines.Int(status)))
            for (qsizetype i = 0; i < own.ids.size(); ++i)
                cell->AddItem(own.ids[i], own.amounts[i]);
    }
}

int RegisterEcReport(std::shared_ptr<const TEcReport> report)
{
    static int next = 0;
    registered[next] = std::move(report);
    return next++;
}

std::shared_ptr<const TEcReport> GetRegisteredEcReport(int index)
{
    const auto found = registered.find(index);
    return found == registered.end() ? nullptr : found->second;
}

void ReleaseEcReport(int index)
{
    registered.erase(index);
}
