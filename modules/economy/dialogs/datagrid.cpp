#include "modules/economy/dialogs/datagrid.h"
#include "controls/lists/rowmodel.h"
#include "core/base/amount.h"
#include "core/base/convert.h"

QString CellText(const Recordset &row, int field)
{
    if (row.IsNull(field))
        return {};
    return row.Fields()[field].type == FieldType::Currency ? MoneyText(row.Get<Amount>(field)) : ShownText(row.Value(field));
}

std::vector<int> OrderOfValues(const std::vector<QVariant> &values)
{
    if (std::ranges::any_of(values, [](const QVariant &value) { return value.typeId() == QMetaType::QString; })) {
        std::vector<QString> texts;
        std::ranges::transform(values, std::back_inserter(texts), &QVariant::toString);
        return OrderOfTexts(texts);
    }
    std::vector<double> numbers;
    for (const QVariant &value : values)
        numbers.push_back(value.isNull() ? std::numeric_limits<double>::lowest() : VarToDouble(value));
    std::vector<int> order(values.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::stable_sort(order, {}, [&](int place) { return numbers[place]; });
    return order;
}

DataGrid::DataGrid(const char *name, const QList<GridColumn> &columns) : columns_(columns)
{
    setObjectName(name);
    SetSource(this);
    for (const GridColumn &column : columns)
        AddColumn(column.caption, column.width ? column.width : 80).SetAutoWidth(!column.width).SetSingleLine(true);
    SubTreeList->setHeaderHidden(std::ranges::all_of(columns, &QString::isEmpty, &GridColumn::caption));
}

void DataGrid::Show(const Recordset &rows)
{
    Offer(rows);
    SelectFirstRow();
}

void DataGrid::Offer(const Recordset &rows)
{
    {
        const UpdateLock lock(this);
        Clear();
        rows_ = rows;
        for (int i = 0; i < columns_.size(); ++i)
            if (const int field = rows_.FindField(columns_[i].field); field >= 0) {
                const FieldType type = rows_.Fields()[field].type;
                GetColumn(i)->SetAlignment(type == FieldType::Currency || type == FieldType::Double || (type == FieldType::Integer && !columns_[i].text));
            }
        for (int recNo = 1; recNo <= rows_.RecordCount(); ++recNo)
            AddRow()->SetData(recNo);
        Sort();
    }
    if (GetRowCount() == 1)
        SelectFirstRow();
    FitColumns();
}

Recordset DataGrid::At(const TZVTreeListRow *row) const
{
    Recordset rows = rows_;
    if (row) {
        rows.MoveTo(row->GetData());
    } else if (rows.IsOpen()) {
        rows.Last();
        rows.Next();
    }
    return rows;
}

bool DataGrid::Locate(const QString &field, const QVariant &value)
{
    if (!rows_.IsOpen() || !rows_.Locate(field, value))
        return false;
    const int recNo = rows_.RecNo();
    for (int i = 0; i < GetRowCount(); ++i)
        if (GetRow(i)->GetData() == recNo)
            SetSelectedRow(i);
    return true;
}

void DataGrid::OnChoose(QObject *receiver, const std::function<void()> &handler)
{
    on(SubTreeList, &TZVCustomcxTreeList::RowDblClick, receiver, [handler] { handler(); });
    on(SubTreeList, &TZVCustomcxTreeList::KeyDown, receiver, [this, handler](QKeyEvent *key) {
        if ((key->key() != Qt::Key_Return && key->key() != Qt::Key_Enter) || !GetFocusedRow())
            return;
        key->accept();
        handler();
    });
}

QString DataGrid::Text(const TZVTreeListRow &row, int column) const
{
    rows_.MoveTo(row.GetData());
    if (columns_[column].text)
        return columns_[column].text(rows_);
    const int field = rows_.FindField(columns_[column].field);
    return field < 0 ? QString() : CellText(rows_, field);
}

std::vector<int> DataGrid::Order(const std::vector<const TZVTreeListRow *> &rows, int column) const
{
    const int field = columns_[column].text ? -1 : rows_.FindField(columns_[column].field);
    std::vector<QVariant> values;
    for (const TZVTreeListRow *row : rows) {
        rows_.MoveTo(row->GetData());
        values.push_back(field < 0 ? Text(*row, column) : rows_.Value(field));
    }
    return OrderOfValues(values);
}

#include "moc_datagrid.cpp"
