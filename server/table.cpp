#include "server/table.h"

QString FieldName(const TableColumn &column)
{
    const QString name = column.name;
    return name.endsWith('_') ? name.chopped(1) : name;
}

const TableColumn *TableInfo::Find(const QString &column) const
{
    for (const TableColumn &c : columns) {
        QLatin1StringView name(c.name);
        if (name.size() == column.size() + 1 && name.endsWith('_'))
            name.chop(1);
        if (column.compare(name, Qt::CaseInsensitive) == 0)
            return &c;
    }
    return nullptr;
}

const TableColumn *TableInfo::Counter() const
{
    const auto found = std::ranges::find_if(columns, [](const TableColumn &c) { return c.firstID > 0; });
    return found == columns.end() ? nullptr : &*found;
}

void Schema::Add(const Table &table)
{
    TableInfo info{table.name, QList<TableColumn>(table.columns), {}, table.grows};
    // Keys that point to another table, and keys of several columns, are given by the caller; only others are counted.
    const bool single = info.columns.size() < 2 || !info.columns[1].key;
    for (TableColumn &column : info.columns)
        if (!single || column.type != ColumnType::Int || column.table)
            column.firstID = 0;
    for (const char *index : table.indexes)
        info.indexes << index;
    Add(info);
}

void Schema::Add(const RecordClass &type)
{
    static constexpr TableColumn keys[] = {Ref(Key(Int("DataRowID"), 0), "DataRow"), Key(Int("Version"), 0)};
    const QList<TableColumn> key(std::begin(keys), std::end(keys));
    Add({type.table, key + QList<TableColumn>(type.columns.begin(), type.columns.end()),
         QStringList(type.indexes.begin(), type.indexes.end())});
    for (const ChildTable &child : type.children)
        Add({child.name, key + QList{Key(Int(child.key), child.firstID)} + QList<TableColumn>(child.columns.begin(), child.columns.end()),
             QStringList(child.indexes.begin(), child.indexes.end())});
    if (type.ofPerson)
        ofPerson_ << type.number;
}

void Schema::Add(const VersionedTable &table)
{
    const QList<TableColumn> keyBelow{Ref(Key(Guid(table.key), 0), table.name), Key(Int(table.version), 0)};
    const QList<TableColumn> content = QList<TableColumn>(table.columns.begin(), table.columns.end())
                                       + QList{Bool("Deleted"), Int("CreatedBy"), Time("Created")};
    Add({table.name, QList{Key(Guid(table.key), 0), Int(table.version)} + content, QStringList(table.indexes.begin(), table.indexes.end()), true});
    Add({table.name + QString("History"), keyBelow + content, {}});
    for (const Table &child : table.children) {
        TableInfo info{child.name, keyBelow + QList<TableColumn>(child.columns), QStringList(child.indexes.begin(), child.indexes.end())};
        for (TableColumn &column : info.columns)
            column.firstID = 0;
        Add(info);
    }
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

const TableColumn *Schema::Counter(const QString &key) const
{
    for (const TableInfo &table : tables_)
        if (const TableColumn *counter = table.Counter(); counter && !key.compare(counter->name, Qt::CaseInsensitive))
            return counter;
    return nullptr;
}

const TableInfo &Schema::Get(const QString &name) const
{
    if (const TableInfo *table = Find(name))
        return *table;
    throw std::logic_error("There is no table " + name.toStdString());
}
