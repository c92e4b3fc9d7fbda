#include "modules/economy/reports/reportmatrix.h"
#include <unordered_set>

QList<int> TMatrixCell::GetTransactionIDs() const
{
    QList<int> ids;
    std::unordered_set<int> seen;
    for (const int id : transactionIDs_)
        if (seen.insert(id).second)
            ids << id;
    return ids;
}

TMatrixFilter::Test::Test(const QList<int> &list, bool negated) : ids(list.begin(), list.end()), negated(negated)
{
    std::ranges::sort(ids);
}

bool TMatrixFilter::Test::Passes(std::span<const int> carried) const
{
    return ids.empty() || std::ranges::any_of(carried, [this](int id) { return std::ranges::binary_search(ids, id); }) != negated;
}

void TMatrixFilter::SetRefundCancelFlags(const std::array<bool, 5> &flags)
{
    ordinary_ = flags[0];
    statusBits_ = flags[1] * 1 + flags[2] * 2 + flags[3] * 4 + flags[4] * 8;
}

bool TMatrixFilter::Accepts(int article, int paymentType, int status, std::span<const int> items) const
{
    if (!(status ? status & statusBits_ : ordinary_) || !paymentTypes_.Passes({&paymentType, 1}) || !articles_.Passes({&article, 1}))
        return false;
    if (!items3_.ids.empty() && items3_.Passes(items) == isOr_)
        return isOr_;
    return items1_.Passes(items) && items2_.Passes(items);
}

TMatrixCellList TMatrix::AddTransaction(int article, int paymentType, std::span<const int> items, const EcAmounts &amounts, int trArticleID, int status)
{
    QVarLengthArray<size_t, 32> columns;
    for (size_t column = 0; column < colFilters_.size(); ++column)
        if (colFilters_[column].Accepts(article, paymentType, status, items))
            columns.push_back(column);
    TMatrixCellList filed;
    filed.reserve(columns.size());
    for (size_t row = 0; row < rowFilters_.size() && !columns.isEmpty(); ++row)
        if (rowFilters_[row].Accepts(article, paymentType, status, items))
            for (const size_t column : columns)
                filed.emplace_back(&cells_[row * colFilters_.size() + column])->AddTransaction(trArticleID, amounts);
    hits_ += qint64(filed.size());
    return filed;
}
