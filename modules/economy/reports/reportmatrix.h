#pragma once
#include "core/base/amount.h"

struct EcAmounts {
    Amount fee, comp, tax;
};

// A number of article lines, or of item lines, and their sums.
struct TArticleItem : EcAmounts {
    int count = 0;

    void Add(const EcAmounts &amounts) { ++count, fee += amounts.fee, comp += amounts.comp, tax += amounts.tax; }
};

class TMatrixCell {
public:
    void AddTransaction(int trArticleID, const EcAmounts &amounts) { total_.Add(amounts), transactionIDs_.push_back(trArticleID); }
    void AddItem(int itemID, const EcAmounts &amounts) { items_[itemID].Add(amounts); }

    const TArticleItem &GetTotal() const { return total_; }
    TArticleItem GetItem(int itemID) const { return items_.value(itemID); }     // zeros for one that was never met
    QList<int> GetTransactionIDs() const;                                       // each once, as they first came

private:
    TArticleItem total_;
    std::vector<int> transactionIDs_;
    QHash<int, TArticleItem> items_;
};

// Which article lines belong to a row or a column. An empty list passes its test; without a flag nothing is accepted.
class TMatrixFilter {
public:
    void SetArticles(const QList<int> &ids, bool negated) { articles_ = {ids, negated}; }
    void SetPaymentTypes(const QList<int> &ids) { paymentTypes_ = {ids, false}; }
    void SetItemCond1(const QList<int> &ids, bool negated) { items1_ = {ids, negated}; }
    void SetItemCond2(const QList<int> &ids, bool negated) { items2_ = {ids, negated}; }
    void SetItemCond3(const QList<int> &ids, bool negated, bool isOr) { items3_ = {ids, negated}, isOr_ = isOr; }
    void SetRefundCancelFlags(const std::array<bool, 5> &flags);        // ordinary lines, then those with status bit 1, 2, 4, 8

    bool Accepts(int article, int paymentType, int status, std::span<const int> items) const;

private:
    struct Test {
        Test(const QList<int> &ids, bool negated);
        bool Passes(std::span<const int> carried) const;
        std::vector<int> ids;           // sorted
        bool negated;
    };
    Test articles_{{}, false}, paymentTypes_{{}, false}, items1_{{}, false}, items2_{{}, false}, items3_{{}, false};
    bool isOr_ = false, ordinary_ = false;
    int statusBits_ = 0;
};

using TMatrixCellList = std::vector<TMatrixCell *>;

// Files each article line into the cells whose row and whose column both accept it.
class TMatrix {
public:
    TMatrix(int rows, int columns) : rowFilters_(rows), colFilters_(columns), cells_(size_t(rows) * columns) {}

    int GetRowCount() const { return int(rowFilters_.size()); }
    int GetColCount() const { return int(colFilters_.size()); }
    TMatrixFilter &GetRowFilter(int row) { return rowFilters_.at(row); }
    TMatrixFilter &GetColFilter(int column) { return colFilters_.at(column); }
    const TMatrixCell &GetCell(int row, int column) const { return cells_.at(size_t(row) * colFilters_.size() + column); }
    qint64 GetHitCount() const { return hits_; }

    // The caller adds the line's items to the cells that it answers.
    TMatrixCellList AddTransaction(int article, int paymentType, std::span<const int> items, const EcAmounts &amounts, int trArticleID, int status);

private:
    std::vector<TMatrixFilter> rowFilters_, colFilters_;
    std::vector<TMatrixCell> cells_;
    qint64 hits_ = 0;
};
