#include "server/versionedrows.h"
#include "server/links.h"

namespace {
bool Has(const SqlColumns &columns, const char *name)
{
    return std::ranges::any_of(columns, [&](const auto &column) { return qstricmp(column.first, name) == 0; });
}

// The store fills folded columns from the text itself.
bool IsFold(const TableColumn &column)
{
    return QLatin1StringView(column.name).endsWith(QLatin1StringView("Fold"));
}

// Invalid also for a field that the recordset does not have.
QVariant Sent(const Recordset &rows, int row, const QString &name)
{
    const int field = rows.FindField(name);
    return field < 0 ? QVariant() : rows.ValueAt(row, field);
}

bool IsWritten(const Recordset &rows, int row, const QString &name)
{
    const int field = rows.FindField(name);
    return field >= 0 && (rows.State(row) == RowState::New ? rows.ValueAt(row, field).isValid() : rows.IsWritten(row, field));
}

std::span<const TableColumn> Keys(const Table &table)
{
    return {table.columns.begin(), std::ranges::find(table.columns, false, &TableColumn::key)};
}

QString Names(std::span<const TableColumn> columns)
{
    QString names;
    for (const TableColumn &column : columns)
        names += QString(", ") + column.name;
    return names;
}
}

QString VersionedRows::KeyOf(const QString &text)
{
    const QUuid key = QUuid::fromString(text);
    return key.isNull() ? QString() : key.toString().toUpper();
}

Recordset VersionedRows::Newest(const QString &key)
{
    return call_.store.Read(QString("SELECT t.* FROM %1 t WHERE t.%2 = ?").arg(table_.name, table_.key), {key});
}

Recordset VersionedRows::Get(const QString &text, int version, const QString &fields, const QString &joins)
{
    const QString key = KeyOf(text);
    const auto read = [&](const char *suffix, int number) {
        return call_.store.Read(QString("SELECT t.*%1 FROM %2%3 t %4 WHERE t.%5 = ? AND t.%6 = ?")
                                    .arg(fields.isEmpty() ? fields : ", " + fields, table_.name, suffix, joins, table_.key, table_.version), {key, number});
    };
    const Recordset newest = Newest(key);
    if (!newest.IsEmpty() && table_.mayRead)
        table_.mayRead(call_, newest);
    const int last = newest.Int(table_.version);
    if (newest.IsEmpty() || version <= 0 || version == last)
        return fields.isEmpty() ? newest : read("", last);
    const Recordset former = read("History", version);
    if (former.IsEmpty())
        throw ServerError(erVersionNotFound);
    if (table_.mayRead)     // the row may have been private in that version
        table_.mayRead(call_, former);
    return former;
}

QList<Recordset> VersionedRows::Below(const Recordset &row)
{
    const QString key = row.Text(table_.key);
    const int version = row.Int(table_.version);
    QList<Recordset> below;
    for (const Table &child : table_.children) {
        const QString order = Names(Keys(child)).mid(2);
        below << call_.store.Read(QString("SELECT t.* FROM %1 t WHERE t.%2 = ? AND t.%3 = ? ORDER BY %4").arg(child.name, table_.key, table_.version, order),
                                  {key, version});
    }
    if (table_.links)
        below << ReadLinks(call_.store, {table_.links, key, version}, table_.key);
    return below;
}

Recordset VersionedRows::Versions(const QString &text, const QString &fields)
{
    const QString key = Get(text).Text(table_.key);
    const auto read = [&](const char *suffix) {
        const QString list = fields.isEmpty() ? QString("t.%1, t.CreatedBy, t.Created").arg(table_.version) : fields;
        return call_.store.Read(QString("SELECT %1 FROM %2%3 t WHERE t.%4 = ? "
                                        "ORDER BY t.%5").arg(list, table_.name, suffix, table_.key, table_.version), {key});
    };
    Recordset versions = read("History");
    if (const Recordset newest = read(""); !newest.IsEmpty())
        versions.AddRow(ValuesOfRow(newest, 0));
    versions.First();
    return versions;
}

// The newest version, which stays the newest until the call ends: a second writer waits here.
Recordset VersionedRows::Lock(const QString &key)
{
    if (!call_.store.Run(QString("UPDATE %1 SET %2 = %2 WHERE %3 = ?").arg(table_.name, table_.version, table_.key), {key}))
        throw ServerError(erNoRecordAffected, table_.name);
    return Newest(key);
}

QString VersionedRows::Save(const Recordset &rows, const QList<Recordset> &below, const SqlColumns &always)
{
    for (const char *name : {table_.key, table_.version})
        if (!rows.HasField(QString(name)))
            throw ServerError(erFieldMissing, name);
    // Every caller locks rows in the same order, so that no two callers wait for each other.
    std::multimap<QString, int> byKey;
    for (int row = 0; row < rows.RowCount(); ++row)     // a new row can be a copy, which has the key of its original
        byKey.emplace(rows.State(row) == RowState::New ? QString() : KeyOf(Sent(rows, row, table_.key).toString()), row);

    const bool hasBelow = std::ranges::any_of(below, &Recordset::IsOpen);
    std::map<int, QString> standing;
    QList<Saved> saved;
    for (const auto &[key, row] : byKey) {
        const bool deletes = rows.State(row) == RowState::Deleted || (IsWritten(rows, row, "Deleted") && Sent(rows, row, "Deleted").toBool());
        if (key.isEmpty() && deletes)
            continue;
        if (rows.State(row) == RowState::Untouched && !hasBelow) {
            if (!Sent(rows, row, "Deleted").toBool())
                standing[row] = key;
            continue;
        }
        const Recordset before = key.isEmpty() ? Newest(key) : Lock(key);
        if (before.Bool("Deleted")) {
            if (deletes)
                continue;       // a colleague has done it already
            throw ServerError(erDataRowDeleted);
        }
        if (!key.isEmpty() && Sent(rows, row, table_.version).toInt() != before.Int(table_.version))
            throw ServerError(erModifyNotLastVersion);
        if (deletes) {
            saved << AddVersion(key, before, {{"Deleted", true}}, {});
        } else {
            saved << AddVersion(key.isEmpty() ? QUuid::createUuid().toString().toUpper() : key, before, Written(rows, row, always), below);
            standing[row] = saved.last().key;
        }
    }
    for (const Saved &one : saved)      // only now, since rules between rows need all of them written
        Check(one);
    return standing.empty() ? QString() : standing.begin()->second;
}

SqlColumns VersionedRows::Written(const Recordset &rows, int row, const SqlColumns &always)
{
    SqlColumns columns = always;
    for (const TableColumn &column : table_.columns)
        if (!IsFold(column) && !Has(always, column.name) && IsWritten(rows, row, FieldName(column)))
            columns.emplace_back(column.name, SqlValue::Of(column, Sent(rows, row, FieldName(column))));
    if (!table_.createdAsSent)
        return columns;
    if (const SqlValue date = SqlValue::Of(Time("Created"), Sent(rows, row, "Created")); date.Value().isValid() && IsWritten(rows, row, "Created"))
        columns.emplace_back("Created", date);
    if (const UserDataID by(Sent(rows, row, "CreatedBy").toInt()); by && IsWritten(rows, row, "CreatedBy")) {
        if (const UserID user = call_.User(by); user != call_.user && !call_.WorksAt(user, call_.unit))
            throw ServerError(erOwnerNoWriteAccess);
        columns.emplace_back("CreatedBy", call_.UserData(by));
    }
    return columns;
}

VersionedRows::Saved VersionedRows::AddVersion(const QString &key, const Recordset &before, SqlColumns columns, const QList<Recordset> &below)
{
    Store &store = call_.store;
    const int former = before.Int(table_.version), version = former + 1;
    const QString keys = QString("%1, %2").arg(table_.key, table_.version), ofVersion = QString(" WHERE %1 = ? AND %2 = ?").arg(table_.key, table_.version);
    if (former)
        store.Run(QString("INSERT INTO %1History (%2) SELECT %2 FROM %1").arg(table_.name,
                                                                              keys + Names(table_.columns)
                                                                              + ", Deleted, CreatedBy, Created") + ofVersion,
                  {key, former});
    for (const auto &own : SqlColumns{{table_.key, key}, {table_.version, version}, {"CreatedBy", call_.userData}, {"Created", call_.now}})
        if (!Has(columns, own.first))
            columns << own;
    store.Put(table_.name, columns);

    for (int i = 0; const Table &child : table_.children)
        if (const Recordset sent = below.value(i++); sent.IsOpen())
            WriteChildren(child, key, version, sent);
        else if (former)
            store.Run(QString("INSERT INTO %1 (%2%3) SELECT %2 + 1%3 FROM %1").arg(child.name, keys, Names(child.columns)) + ofVersion, {key, former});
    if (table_.links) {
        const Recordset sent = below.value(qsizetype(table_.children.size()));
        ReplaceLinks(store, {table_.links, key, version}, sent.IsOpen() ? sent : ReadLinks(store, {table_.links, key, former}));
    }
    return {key, before};
}

void VersionedRows::WriteChildren(const Table &child, const QString &key, int version, const Recordset &rows)
{
    const TableColumn &lastKey = Keys(child).back();
    const bool isNumbered = lastKey.type == ColumnType::Int && !lastKey.table;
    int highest = 0;
    for (int row = 0; row < rows.RowCount(); ++row)
        highest = std::max(highest, Sent(rows, row, FieldName(lastKey)).toInt());
    for (int row = 0; row < rows.RowCount(); ++row) {
        if (rows.State(row) == RowState::Deleted)
            continue;
        SqlColumns columns{{table_.key, key}, {table_.version, version}};
        for (const TableColumn &column : child.columns) {
            const QVariant value = Sent(rows, row, FieldName(column));
            if (&column == &lastKey && isNumbered && !value.isValid())
                columns.emplace_back(column.name, ++highest);
            else if (column.key && !value.isValid())
                throw ServerError(erFieldMissing, column.name);
            else if (!IsFold(column))
                columns.emplace_back(column.name, SqlValue::Of(column, value));
        }
        // A participant who is named twice is stored once. Where a row has more than its key, two rows with one key are a mistake of the caller,
        // and Insert throws.
        if (Keys(child).size() == child.columns.size())
            call_.store.Put(child.name, columns);
        else
            call_.store.Insert(child.name, columns);
    }
}

void VersionedRows::Check(const Saved &saved)
{
    const Recordset now = Newest(saved.key);
    if (const int field = now.FindField(u"PatientID"); field >= 0) {
        if (!saved.before.IsEmpty() && now.Int(field) != saved.before.Int(field))
            throw ServerError(erPatientChanged);
        if (!now.IsNull(field) && !now.Get<PatientID>(field))
            throw ServerError(erPatientMissing);
    }
    if (table_.maySave)
        table_.maySave(call_, saved.before, now);
}

void VersionedRows::Change(const QString &text, const SqlColumns &columns)
{
    const QString key = KeyOf(text);
    const Recordset before = Lock(key);
    if (before.Bool("Deleted"))
        throw ServerError(erDataRowDeleted);
    Check(AddVersion(key, before, columns, {}));
}

void VersionedRows::Delete(const QString &text, int version)
{
    const QString key = KeyOf(text);
    const Recordset now = Lock(key);
    if (now.Bool("Deleted"))
        return;
    if (version != now.Int(table_.version))
        throw ServerError(erDeleteNotLastVersion);
    Check(AddVersion(key, now, {{"Deleted", true}}, {}));
}

void VersionedRows::Erase(const QString &text)
{
    const QString key = KeyOf(text);
    const int last = Lock(key).Int(table_.version);
    for (int version = 1; table_.links && version <= last; ++version)
        DeleteLinks(call_.store, {table_.links, key, version});
    QStringList tables;
    for (const Table &child : table_.children)
        tables << child.name;
    for (const QString &table : tables << QString(table_.name) + "History" << table_.name)
        call_.store.Run(QString("DELETE FROM %1 WHERE %2 = ?").arg(table, table_.key), {key});
}
