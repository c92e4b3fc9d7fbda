#include "core/base/moduleid.h"
#include "server/areas/economy/economy.h"

namespace economy {
Writing::Writing(Store &store, const Ticket &ticket) : Call(store, ticket, miEconomy, Write)
{
    Alone("Economy");
}

QVariant SentRow::operator[](const char *field) const
{
    const int number = rows->FindField(QString(field));
    return number < 0 ? QVariant() : rows->ValueAt(row, number);
}

bool SentRow::Wrote(const char *field) const
{
    const int number = rows->FindField(QString(field));
    return number >= 0 && rows->IsWritten(row, number);
}

SqlColumns SentRow::Columns(Store &store, const char *table, const char *fields, SqlColumns ours) const
{
    const TableInfo &info = store.Tables().Get(table);
    for (const QString &field : QString(fields).split(", ")) {
        const TableColumn &column = *info.Find(field);
        if (std::ranges::none_of(ours, [&](const auto &set) { return qstrcmp(set.first, column.name) == 0; }))
            ours.emplace_back(column.name, SqlValue::Of(column, (*this)[column.name]));
    }
    return ours;
}

static QList<SentRow> Without(const Recordset &rows, RowState state)
{
    QList<SentRow> found;
    for (int row = 0; rows.IsOpen() && row < rows.RowCount(); ++row)
        if (rows.State(row) != state)
            found.append({&rows, row});
    return found;
}

QList<SentRow> Present(const Recordset &rows)
{
    return Without(rows, RowState::Deleted);
}

QList<SentRow> Touched(const Recordset &rows)
{
    return Without(rows, RowState::Untouched);
}

SentRow Only(const Recordset &rows, ErrorNumber several)
{
    const QList<SentRow> all = Present(rows);
    if (all.size() != 1)
        throw ServerError(all.isEmpty() ? erNotEnoughParameters : several);
    return all.first();
}
}
