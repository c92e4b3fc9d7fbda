#include "server/table.h"

const TableColumn *TableInfo::Find(const QString &column) const
{
    for (const TableColumn &c : columns) {
        QLatin1StringView name(c.name);
        if (name.endsWith('_'))
            name.chop(1);
        if (column.compare(name, Qt::CaseInsensitive) == 0 || column.compare(QLatin1StringView(c.name), Qt::CaseInsensitive) == 0)
            return &c;
    }
    return nullptr;
}

const TableColumn *TableInfo::Counter() const
{
    const TableColumn &first = columns.first();
    const bool single = columns.size() < 2 || !columns[1].key;
    return single && first.type == ColumnType::Int && !first.table ? &first : nullptr;
}

void Schema::Add(const Table &table)
{
    TableInfo info{table.name, QList<TableColumn>(table.columns), {}};
    for (const char *index : table.indexes)
        info.indexes << index;
    Add(info);
}

void Schema::Add(const RecordClass &type)
{
    static constexpr TableColumn keys[] = {Ref(Key(Int("DataRowID")), "DataRow"), Key(Int("Version"))};
    const QList<TableColumn> key(std::begin(keys), std::end(keys));
    Add({type.table, key + QList<TableColumn>(type.columns.begin(), type.columns.end()), {}});
    for (const ChildTable &child : type.children)
        Add({child.name, key + QList{Key(Int(child.key))} + QList<TableColumn>(child.columns.begin(), child.columns.end()), {}});
}

void Schema::Add(TableInfo table)
{
    const QString name = table.name.toLower();
    if (numbers_.contains(name))
        throw std::logic_error("Two tables are called " + table.name.toStdString());
    numbers_[name] = int(tables_.size());
    tables_.push_back(std::move(table));
}

const TableInfo *Schema::Find(const QString &name) const
{
    const auto found = numbers_.find(name.toLower());
    return found == numbers_.end() ? nullptr : &tables_[*found];
}

const TableInfo &Schema::Get(const QString &name) const
{
    if (const TableInfo *table = Find(name))
        return *table;
    throw std::logic_error("There is no table " + name.toStdString());
}
