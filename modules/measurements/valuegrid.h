#pragma once
#include "core/base/datetime.h"
#include "core/base/ids.h"

// Values over time: a row for each thing that is followed, below headings, and a column for each date.
struct ValueTable {
    struct Row {
        QString name, hint;
        bool isHeading = false;
        int group = 0, id = 0;
        QString unit = {};              // which all its values share

        QString Title() const { return unit.isEmpty() ? name : name + " (" + unit + ')'; }
    };
    struct Value {
        QString text, unit;             // the unit where those of the row have different ones
        DateTime date;
        DataRowID record;
        int version = 0;                // of the record, where it can be signed
        int row = 0;
        int source = 0;                 // its place among the owner's own
        bool isMarked = false, hasComment = false, hasMore = false, ofOtherCaseBook = false;
        bool coversOthers = false;      // older ones fell into the same cell
        bool coversMarked = false;      // a marked one among them
    };

    std::vector<Row> rows;
    std::vector<DateTime> columns;
    bool showsTime = false;
    QString selection;                  // what it is limited to, as paper says it

    void Put(Value value);              // into the last column, over what stands there
    const Value *At(int row, int column) const;

private:
    QHash<std::pair<int, int>, Value> cells_;
};

class ValueGrid : public QTableView {
    Q_OBJECT

public:
    explicit ValueGrid(int nameWidth);

    void Show(ValueTable table);        // the same value stays the current one; none takes the place of one that has changed
    const ValueTable &Table() const { return table_; }
    const ValueTable::Value *Current() const { return table_.At(currentIndex().row(), currentIndex().column()); }
    std::function<QString(const ValueTable::Value &value)> HintOf;

signals:
    void CellSelected();
    void CellOpened();                  // Enter or a double click

protected:
    void currentChanged(const QModelIndex &current, const QModelIndex &previous) override;
    void keyPressEvent(QKeyEvent *event) override;

private:
    class Model;
    ValueTable table_;
    Model *const model_;
};
