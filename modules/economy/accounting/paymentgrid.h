#pragma once
#include "controls/lists/treelist.h"
#include "modules/economy/accounting/tableexport.h"

// A long list whose columns the user can group and filter by. Its rows are numbers: values are asked for when they are needed.
class PaymentGrid : public QWidget, private RowSource {
    Q_OBJECT

public:
    using Reader = std::function<QVariant(int row)>;
    struct ListColumn {
        QString field, caption;
        int width = 80;
        const char *option = nullptr;                   // that shows it; none: always shown
    };
    PaymentGrid(const char *name, const QList<ListColumn> &columns);
    ~PaymentGrid() override { List->SetSource(nullptr); }

    TZVTreeList *const List;

    // What is switched off, or belongs to a column that is no longer shown, is undone.
    void Arrange(const std::function<bool(const char *option)> &isChecked, bool grouping, bool filtering);
    void Show(std::vector<int> rows, const std::function<Reader(const QString &field)> &readerOf);      // on the last row
    int CurrentRow() const { return List->GetFocusedRow() ? List->GetFocusedRow()->GetData() : -1; }
    void SelectRow(const std::function<bool(int row)> &which);
    std::vector<int> ShownRows() const;                 // in their order on the screen
    QString Choices() const { return lblChoices->text(); }      // what the user has filtered by
    ExportTable Table() const;                          // without what stands below a closed heading

private:
    void Fill();
    void AddRows(TZVTreeListRow *heading, const std::vector<int> &rows, int level);
    void ToggleGroup(int column);
    void OfferValues();
    void ShowChoices();
    QString CellText(int row, int column) const;
    QString Text(const TZVTreeListRow &row, int column) const override { return CellText(row.GetData(), column); }
    QString Key(const TZVTreeListRow &row) const override { return QString::number(row.GetData()); }
    int ImageIndex(const TZVTreeListRow &, int) const override { return -1; }
    std::vector<int> Order(const std::vector<const TZVTreeListRow *> &rows, int column) const override;
    std::vector<int> OrderOf(const std::vector<int> &rows, int column) const;

    const QList<ListColumn> columns_;
    std::vector<Reader> readers_;
    std::vector<int> rows_;
    QList<int> groups_;                                 // columns, the outermost first
    std::map<int, QString> filters_;                    // the text that a column must have
    QComboBox *const cmbGroup, *const cmbFilterColumn, *const cmbFilterValue;
    QLabel *const lblChoices;
    QWidget *const bar_;
};
