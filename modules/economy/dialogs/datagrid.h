#pragma once
#include "controls/lists/treelist.h"
#include "core/base/recordset.h"

// The rows of a recordset in a list. Amounts are shown as money.
//     auto *grid = new DataGrid("cxGrid1", {{"Name", tr("Article"), 0}, {"SubFee", tr("Fee"), 90}});
//     grid->Show(rows);
class DataGrid : public TZVTreeList, private RowSource {
    Q_OBJECT

public:
    struct GridColumn {
        QString field, caption;
        int width = 80;                                 // 0: it takes the spare width
        std::function<QString(const Recordset &row)> text;      // in place of that of the field
    };
    DataGrid(const char *name, const QList<GridColumn> &columns);
    ~DataGrid() override { SetSource(nullptr); }

    void Show(const Recordset &rows);                   // in their filter and order; the first becomes the current one
    void Offer(const Recordset &rows);                  // to choose one of them: only a single one is current already
    Recordset Current() const { return At(GetFocusedRow()); }
    Recordset At(const TZVTreeListRow *row) const;      // the shown rows, standing on that one; without one all reads as null
    bool Locate(const QString &field, const QVariant &value);
    // Enter and a double click on a row.
    void OnChoose(QObject *receiver, const std::function<void()> &handler);

private:
    QString Text(const TZVTreeListRow &row, int column) const override;
    QString Key(const TZVTreeListRow &row) const override { return QString::number(row.GetData()); }
    int ImageIndex(const TZVTreeListRow &, int) const override { return -1; }
    std::vector<int> Order(const std::vector<const TZVTreeListRow *> &rows, int column) const override;

    const QList<GridColumn> columns_;
    mutable Recordset rows_;
};

QString CellText(const Recordset &row, int field);      // as lists show it
std::vector<int> OrderOfValues(const std::vector<QVariant> &values);        // of one field; null comes first
