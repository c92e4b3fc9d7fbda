#include "server/store.h"

namespace {
const char *TypeText(ColumnType type, bool postgres)
{
    switch (type) {
    case ColumnType::Int: return "INTEGER";
    case ColumnType::Bool: return "SMALLINT";
    case ColumnType::Real: return "DOUBLE PRECISION";
    case ColumnType::Money: return "BIGINT";
    case ColumnType::Blob: return postgres ? "BYTEA" : "BLOB";
    default: return postgres ? "TEXT COLLATE \"C\"" : "TEXT";       // byte by byte, whatever the language of the database
    }
}

QString ColumnText(const TableColumn &column, bool postgres)
{
    QString text = QString("%1 %2").arg(column.name, TypeText(column.type, postgres));
    if (column.key)
        text += " NOT NULL";
    else if (column.type <= ColumnType::Money && !column.null)
        text += " NOT NULL DEFAULT 0";
    return text;
}

QString ReferenceText(const TableColumn &column, const Schema &schema)
{
    return QString(" REFERENCES %1 (%2) DEFERRABLE INITIALLY DEFERRED").arg(column.table, schema.Get(column.table).columns.first().name);
}

// "unique EID WHERE EID <> ''" of Address: the index Address_EID
struct Index {
    QString name, text;
    Index(const TableInfo &table, QString columns)
    {
        const bool unique = columns.startsWith("unique ");
        if (unique)
            columns.remove(0, 7);
        const QString where = columns.section(" WHERE ", 1);
        columns = columns.section(" WHERE ", 0, 0);
        name = (table.name + '_' + QString(columns).replace(QRegularExpression(R"(\W+)"), "_") + (unique ? "_unique" : "")).toLower();
        text = QString("CREATE %1INDEX %2 ON %3 (%4)%5").arg(unique ? "UNIQUE " : "", name, table.name, columns, where.isEmpty() ? "" : " WHERE " + where);
    }
};

// "Not connected" alone would send the user to a cable.
[[noreturn]] void CannotOpen(const QString &file, const QString &reason)
{
    throw FacadeError(erNotConnected, QCoreApplication::translate("Store", "The records in %1 cannot be opened: %2").arg(file, reason));
}
}

std::unique_ptr<Store> Store::OpenFile(const QString &file, const Schema &schema)
{
    QDir().mkpath(QFileInfo(file).path());
    // For programs that start at the same moment on a new file: neither the change to a write-ahead log nor the creation of tables waits for others.
    QLockFile lock(file + ".lock");
    lock.setStaleLockTime(0);
    if (!lock.tryLock(60000))
        CannotOpen(file, lock.error() == QLockFile::LockFailedError ? QCoreApplication::translate("Store", "another program is busy with them")
                                                                    : QCoreApplication::translate("Store", "the folder is not writable"));
    std::unique_ptr<Store> store(new Store("QSQLITE", schema));
    store->db_.setDatabaseName(file);
    store->db_.setConnectOptions("QSQLITE_BUSY_TIMEOUT=5000");
    if (!store->db_.open())
        CannotOpen(file, store->db_.lastError().databaseText());
    // The file holds patients' records, so no other account of this computer may read it.
    QFile::setPermissions(file, QFile::ReadOwner | QFile::WriteOwner);
    for (const char *pragma : {"journal_mode = WAL", "synchronous = FULL", "foreign_keys = ON", "case_sensitive_like = ON", "cache_size = -32000"})
        if (QSqlQuery query(store->db_); !query.exec(QString("PRAGMA ") + pragma))
            CannotOpen(file, query.lastError().databaseText());
    store->Upgrade();
    return store;
}

std::unique_ptr<Store> Store::OpenServer(const QString &host, const QString &database, const Schema &schema)
{
    std::unique_ptr<Store> store(new Store("QPSQL", schema));
    store->db_.setHostName(host);
    store->db_.setDatabaseName(database);
    // These limits keep every wait of a user below ten seconds. A locked row is waited for twice: for colleagues who wait already, and for the
    // one who holds the lock. A broken connection is noticed after five seconds, and a new one takes up to four. A workstation that falls
    // silent within a save loses its locks. jit compiles each statement anew, which costs more than ours gain by it.
    QString options = "connect_timeout=4;tcp_user_timeout=5000;keepalives_idle=2;keepalives_interval=1;"
                      "options='-c lock_timeout=4s -c idle_in_transaction_session_timeout=30s -c jit=off'";
    if (!host.startsWith('/'))          // over the network: encrypted, and to that host and no other
        options += ";sslmode=verify-full";
    store->db_.setConnectOptions(options);
    if (!store->db_.open()) {
        qWarning("Store: %s", qPrintable(store->db_.lastError().databaseText()));
        throw ServerError(erNotConnected);
    }
    store->Opened();
    if (QSqlQuery encoding("SHOW server_encoding", store->db_); !encoding.next() || encoding.value(0) != "UTF8")
        throw FacadeError(erNotConnected, QCoreApplication::translate("Store", "The database \"%1\" must be made with the encoding UTF8.").arg(database));
    store->Upgrade();
    return store;
}

// What stands in the store: "table.column", "index." and "area.step" of the steps done.
QSet<QString> Store::Existing()
{
    const char *structure = postgres_
        ? "SELECT LOWER(c.relname || '.' || CASE WHEN c.relkind = 'r' THEN a.attname ELSE '' END) FROM pg_class c "
          "JOIN pg_attribute a ON a.attrelid = c.oid AND a.attnum > 0 "
          "WHERE c.relkind IN ('r', 'i', 'S') AND c.relnamespace = CURRENT_SCHEMA()::regnamespace"
        : "SELECT LOWER(m.name || '.' || c.name) FROM sqlite_master m JOIN pragma_table_info(m.name) c WHERE m.type = 'table' "
          "UNION ALL SELECT LOWER(name || '.') FROM sqlite_master WHERE type = 'index'";
    QSet<QString> existing;
    const auto read = [&](const char *select) {
        QSqlQuery query(db_);
        if (!query.exec(select))
            Fail(query, select);
        while (query.next())
            existing << query.value(0).toString();
    };
    read(structure);
    if (existing.contains("schemastep.area"))
        read("SELECT Area || '.' || CAST(Step AS TEXT) FROM SchemaStep");
    return existing;
}

// When a later version of the program has given stored records another form, this version would misread and spoil them.
void Store::RefuseNewer(int stepsDone) const
{
    if (stepsDone > schema_.Steps().size())
        throw FacadeError(erVersionsDiffer, QCoreApplication::translate("Store",
            "These records are kept by a newer version of ZRK now, so this one can neither show nor save them. Install that version on this computer."));
}

// Creates missing tables and columns in one transaction. Columns are never dropped nor given another meaning, so that workstations with an
// older program go on working.
void Store::Upgrade()
{
    const auto stepName = [](const SchemaStep &step) { return QString("%1.%2").arg(step.area).arg(step.number); };
    const auto missing = [&](const QSet<QString> &existing) {
        for (const TableInfo &table : schema_.Tables()) {
            for (const TableColumn &column : table.columns)
                if (!existing.contains((table.name + '.' + column.name).toLower()))
                    return true;
            for (const QString &index : table.indexes)
                if (!existing.contains(Index(table, index).name + '.'))
                    return true;
            if (const TableColumn *counter = table.Counter(); counter && postgres_ && !existing.contains(SequenceOf(counter->name) + '.'))
                return true;
        }
        return std::ranges::any_of(schema_.Steps(), [&](const SchemaStep &step) { return !existing.contains(stepName(step)); });
    };
    QSet<QString> existing = Existing();
    if (existing.contains("schemastep.area")) {
        Begin(false);
        const int done = Value(countSteps).toInt();
        Rollback();
        RefuseNewer(done);
    }
    if (!missing(existing))
        return;
    if (!postgres_ && existing.contains("nextid.name")) {
        const QString copy = db_.databaseName() + ".before-upgrade";
        QFile::remove(copy);
        // The empty file gets its permissions before the copy is written into it.
        if (QFile file(copy); file.open(QFile::WriteOnly))
            file.setPermissions(QFile::ReadOwner | QFile::WriteOwner);
        if (QSqlQuery query(db_); !query.exec("VACUUM INTO '" + QString(copy).replace('\'', "''") + '\'')) {
            QFile::remove(copy);        // an unfinished copy may have filled the disk
            Fail(query, "VACUUM INTO");
        }
    }

    const auto run = [this](const QString &text) {
        QSqlQuery query(db_);
        if (!query.exec(text))
            Fail(query, text);
    };
    if (postgres_)
        run("SET lock_timeout = '60s'");
    // Waits for what others have begun to save, which would keep the old form, and for those who are doing the same.
    Begin(true, {}, {}, true);
    if (postgres_)
        run("SET lock_timeout TO DEFAULT");
    existing = Existing();      // another workstation may have been faster
    const bool isNew = !existing.contains("nextid.name");
    const auto grow = [&] {
        QStringList references;     // for PostgreSQL: tables point to each other in circles, so references are added when all tables exist
        for (const TableInfo &table : schema_.Tables()) {
            const auto lacks = [&](const TableColumn &column) { return !existing.contains((table.name + '.' + column.name).toLower()); };
            bool create = lacks(table.columns.first());
            // Stored rows have no value for a longer key. Once a step of their area has deleted them, the table is made anew.
            if (!create && std::ranges::any_of(table.columns, [&](const TableColumn &column) { return column.key && lacks(column); })) {
                if (Value("SELECT 1 FROM " + table.name + " LIMIT 1" + allRows).isValid())
                    continue;
                run("DROP TABLE " + table.name);
                create = true;
            }
            QStringList columns, keys;
            for (const TableColumn &column : table.columns) {
                if (column.key)
                    keys << column.name;
                if (!create && !lacks(column))
                    continue;
                // A new reference must allow null, whatever its declaration says: existing rows have no value for it.
                TableColumn added = column;
                added.null |= !create && column.table;
                columns << ColumnText(added, postgres_) + (column.table && !postgres_ ? ReferenceText(column, schema_) : "");
                if (column.table && postgres_)
                    references << QString("ALTER TABLE %1 ADD FOREIGN KEY (%2)").arg(table.name, column.name) + ReferenceText(column, schema_);
            }
            if (create)
                run(QString("CREATE TABLE %1 (%2, PRIMARY KEY (%3))").arg(table.name, columns.join(", "), keys.join(", ")));
            else
                for (const QString &column : columns)
                    run(QString("ALTER TABLE %1 ADD COLUMN %2").arg(table.name, column));
            for (const QString &text : table.indexes)
                if (const Index index(table, text); !existing.contains(index.name + '.'))
                    run(index.text);
        }
        for (const QString &reference : references)
            run(reference);
    };
    grow();
    if (existing.contains("lastsent.toldid") && !existing.contains("tells.toldid"))        // what has left before may still be refused
        run("INSERT INTO Tells (ToldID, MsgOutID) SELECT ToldID, MsgOutID FROM LastSent");
    for (const TableInfo &table : schema_.Tables())
        if (const TableColumn *counter = table.Counter(); counter && postgres_)
            if (const QString sequence = SequenceOf(counter->name); !existing.contains(sequence + '.')) {
                const int last = Value("SELECT Value FROM NextID WHERE Name = ?", {counter->name}).toInt();      // what an earlier version has given
                run(QString("CREATE SEQUENCE %1 START %2").arg(sequence).arg(std::max(counter->firstID, last + 1)));
                existing << sequence + '.';
            }
    for (const SchemaStep &step : schema_.Steps())
        if (!existing.contains(stepName(step))) {
            if (!isNew)
                step.run(*this);
            Insert("SchemaStep", {{"Area", step.area}, {"Step", step.number}, {"Done", Now()}});
        }
    existing = Existing();
    grow();
    Commit();
}

bool Store::IsEmpty()
{
    return !Value("SELECT UserID FROM UserAccount LIMIT 1").isValid();
}
