#include "server/store.h"
#include "core/base/text.h"
#include "core/facade/answerlost.h"
#include "server/folderthread.h"
#include "server/statementcount.h"
#include "server/select.h"
#include <sqlite3.h>

namespace {
QString ToStored(DateTime value)
{
    const QDate date = value.ToQDate();
    const int ms = value.ToQTime().msecsSinceStartOfDay();
    char text[32];
    const int length = snprintf(text, sizeof text, "%04d-%02d-%02dT%02d:%02d:%02d.%03d", date.year(), date.month(), date.day(),
                                ms / 3600000, ms / 60000 % 60, ms / 1000 % 60, ms % 1000);
    return QString::fromLatin1(text, length);
}

// Lists have three dates a row; QDateTime would take longer for them than all the rest together.
DateTime FromStored(const QString &text)
{
    const QChar *c = text.constData();
    const auto number = [&](int at, int count) {
        int value = 0;
        for (int i = at; i < at + count; ++i)
            value = value * 10 + c[i].unicode() - '0';
        return value;
    };
    if (text.size() == 23 && c[4] == '-' && c[10] == 'T')
        return DateTime(QDate(number(0, 4), number(5, 2), number(8, 2)),
                        QTime::fromMSecsSinceStartOfDay(((number(11, 2) * 60 + number(14, 2)) * 60 + number(17, 2)) * 1000 + number(20, 3)));
    return DateTime(QDate::fromString(text.left(10), Qt::ISODate), QTime::fromString(text.mid(11), Qt::ISODateWithMs));
}

QVariant ToField(ColumnType type, const QVariant &stored)
{
    if (stored.isNull())
        return {};
    switch (type) {
    case ColumnType::Int: return stored.toInt();
    case ColumnType::Bool: return stored.toInt() != 0;
    case ColumnType::Real: return stored.toDouble();
    case ColumnType::Money: return double(stored.toLongLong()) / 10000;
    case ColumnType::Time:
    case ColumnType::Day: return QVariant::fromValue(FromStored(stored.toString()));
    case ColumnType::Blob: return stored.toByteArray();
    default: return stored.typeId() == QMetaType::QString ? stored : stored.toString();
    }
}

bool IsID(const TableColumn &column)
{
    const QLatin1StringView name(column.name);
    return column.type == ColumnType::Int && !column.fromZero
        && (column.table || name.endsWith(QLatin1StringView("ID")) || name.endsWith(QLatin1StringView("By")));
}

SqlValue Fitted(Store &store, const TableColumn &column, const SqlValue &value)
{
    const QVariant &v = value.Value();
    if (!v.isValid() || !IsID(column))
        return value;
    if (column.null && (v.toInt() == 0 || v.toInt() == -1))     // how a client says "none"
        return nullptr;
    // People are stored by the UserData row of their present name, also where the client sends the number of the account. "...By" can also
    // point to a term.
    if (!column.table && v.toInt() > 0 && !AnyUserID(UserDataID(v.toInt())).IsUserData() && QLatin1StringView(column.name).endsWith(QLatin1StringView("By"))) {
        const QVariant newest = store.Value("SELECT UserDataID FROM UserAccount WHERE UserID = ?", {v.toInt()});
        if (!newest.isValid())
            throw ServerError(erUserIDNotFound);
        return newest.toInt();
    }
    return value;
}

enum class Trouble { Other, Lost, Busy, Taken, Gone, Full, Disk, TooLong };

Trouble TroubleOf(const QSqlError &error, bool postgres)
{
    const QString code = error.nativeErrorCode();
    if (!postgres) {
        if (code == "1555" || code == "2067")       // a key, another unique column
            return Trouble::Taken;
        if (code == "787")
            return Trouble::Gone;
        switch (code.toInt() & 0xFF) {
        case 5: case 6: return Trouble::Busy;
        case 9: return Trouble::TooLong;
        case 13: return Trouble::Full;
        case 8: case 10: case 11: case 14: case 26: return Trouble::Disk;       // read-only, input or output, damaged, not to be opened, no store
        default: return Trouble::Other;
        }
    }
    // Without a code the server has not answered. 08, 57P and 25P03: the connection, a server that stops, our own long silence.
    if (code.isEmpty() || code.startsWith("08") || code.startsWith("57P") || code == "25P03")
        return Trouble::Lost;
    return code == "55P03" || code == "40P01" ? Trouble::Busy : code == "23505" ? Trouble::Taken : code == "23503" ? Trouble::Gone
           : code == "53100" ? Trouble::Full : code.startsWith("58") ? Trouble::Disk : code == "57014" ? Trouble::TooLong : Trouble::Other;
}

// The order in which a transaction takes several names of Alone, so that no two transactions wait for each other: "Messages 3" before "Messages 4".
// Other names come last.
std::pair<qsizetype, int> PlaceOfAlone(const QString &name)
{
    static const QStringList order{"MessageStatus", "CasebookImport", "StoreName", "DoubleRegistration", "CodeNumber", "School", "ChildCare", "Planner", "PrescSV", "PrescDk",
                                   "Presc", "SickLeaveLv", "Documents", "Economy", "Billing", "Messages", "Talons"};
    const qsizetype place = order.indexOf(name.section(' ', 0, 0));
    return {place < 0 ? order.size() : place, name.section(' ', 1).toInt()};
}

struct Texts {
    Q_DECLARE_TR_FUNCTIONS(Store)
};

// A list is bound as one value, so that the same prepared statement takes any number of ids. ORE(a.SubTax) rounds money as Amount does:
// half an öre goes to the even one.
QString WithLists(QString sql, bool postgres)
{
    static const QRegularExpression notIn(R"(\bNOT IN \?)"), in(R"(\bIN \?)"), ore(R"(\bORE\((\w+\.\w+)\))");
    sql.replace(ore, R"(((\1 + CASE WHEN \1 < 0 THEN -49 ELSE 49 END + \1 / 100 % 2) / 100 * 100))");
    return postgres ? sql.replace(notIn, "<> ALL(?)").replace(in, "= ANY(?)").replace("GROUP_CONCAT(", "STRING_AGG(")
                    : sql.replace(in, "IN (SELECT value FROM json_each(?))");
}

QVariant Bound(const QVariant &value, bool postgres)
{
    if (value.typeId() != QMetaType::QVariantList)
        return value;
    if (!postgres)
        return QString::fromUtf8(QJsonDocument(QJsonArray::fromVariantList(value.toList())).toJson(QJsonDocument::Compact));
    QStringList items;
    for (const QVariant &item : value.toList())
        items << (item.isValid() ? '"' + item.toString().replace('\\', "\\\\").replace('"', "\\\"") + '"' : QString("NULL"));
    return QString('{' + items.join(',') + '}');
}

// Columns and values of a statement, with the folded twin of each text that has one.
struct Written {
    Store &store;
    const TableInfo &table;
    QStringList names = {};
    SqlValues values = {};

    void Add(const TableColumn &column, const SqlValue &value)
    {
        names << column.name;
        values << Fitted(store, column, value);
        // "Name" has "NameFold", "LoginName" has "LoginFold".
        for (const QString &twin : {QString(column.name) + "Fold", QString(column.name).replace("Name", "Fold")})
            if (const TableColumn *fold = table.Find(twin); fold && fold->name != QString(column.name)) {
                names << fold->name;
                values << (value.Value().isValid() ? SqlValue(Store::Fold(value.Value().toString())) : SqlValue(nullptr));
            }
    }
    void Add(const SqlColumns &columns)
    {
        for (const auto &[name, value] : columns)
            if (const TableColumn *column = table.Find(name))
                Add(*column, value);
            else
                throw std::logic_error(QString("%1 has no column %2").arg(table.name, name).toStdString());
    }
    // Of several rows with the same columns the names stand here once and the values of all.
    QString InsertText() const
    {
        const QString row = '(' + QStringList(names.size(), "?").join(", ") + ')';
        return QString("INSERT INTO %1 (%2) VALUES %3").arg(table.name, names.join(", "), QStringList(values.size() / names.size(), row).join(", "));
    }
};
}

SqlValue::SqlValue(const QString &value) : value_(value.isNull() ? QString("") : value)
{
    if (value.contains(QChar(0)))       // PostgreSQL would end the whole statement there
        value_ = QString(value).remove(QChar(0));
}

SqlValue::SqlValue(DateTime value)
{
    if (!value.IsEmpty())
        value_ = ToStored(value);
}

SqlValue SqlValue::Of(const TableColumn &column, const QVariant &value)
{
    const bool isNumber = column.type <= ColumnType::Money;
    if (!value.isValid() || value.isNull())
        return isNumber && !column.null ? SqlValue(0) : SqlValue(nullptr);
    switch (column.type) {
    case ColumnType::Int: return value.toInt();
    case ColumnType::Bool: return value.toBool();
    case ColumnType::Real: return value.toDouble();
    case ColumnType::Money: return qint64(std::llround(value.toDouble() * 10000));
    case ColumnType::Time:
    case ColumnType::Day: {
        const DateTime date = value.value<DateTime>();
        if (date == DateTime(0))        // how a client writes "no date" into a number
            return nullptr;
        return column.type == ColumnType::Day ? date.Day() : date;
    }
    case ColumnType::Blob: return value.toByteArray();
    case ColumnType::Guid: return value.toString().toUpper();
    default: return value.toString();
    }
}

static Recordset TakeRows(QSqlQuery &query, const Select &select)
{
    Recordset rows(select.fields);
    while (query.next()) {
        QVariantList row;
        row.reserve(select.types.size());
        for (int i = 0; i < select.types.size(); ++i)
            row << ToField(select.types[i], query.value(i));
        rows.AddRow(std::move(row));
    }
    rows.First();
    return rows;
}

struct Store::Statement {
    QSqlQuery query;
    Select select;
    int parameters = 0;
    bool hasRun = false;
};

Store::Store(const char *driver, const Schema &schema) : schema_(schema), postgres_(qstrcmp(driver, "QPSQL") == 0)
{
    static std::atomic<int> count = 0;
    db_ = QSqlDatabase::addDatabase(driver, QString("store%1").arg(++count));
}

std::function<std::unique_ptr<Store>()> Store::Again() const
{
    return [isServer = postgres_, host = db_.hostName(), name = db_.databaseName(), &schema = schema_, onNewStatement = onNewStatement] {
        std::unique_ptr<Store> store = isServer ? OpenServer(host, name, schema) : OpenFile(name, schema);
        store->onNewStatement = onNewStatement;
        return store;
    };
}

Store::~Store()
{
    if (folders)
        folders->End();
    Rollback();
    watch_.Begin();                // the server is told of each statement that goes
    statements_.clear();
    db_.close();
    const QString name = db_.connectionName();
    db_ = QSqlDatabase();
    QSqlDatabase::removeDatabase(name);
}

Store::Statement &Store::Prepare(const QString &text, bool read)
{
    // A statement that was prepared for Value or Run has no fields yet, and is prepared anew for Read.
    if (const auto found = statements_.find(text); found != statements_.end() && (!read || !found->second->select.fields.isEmpty()))
        return *found->second;
    auto statement = std::make_unique<Statement>(Statement{QSqlQuery(db_), {}, CountParameters(text)});
    if (read)
        statement->select = ReadSelect(text, schema_);
    statement->query.setForwardOnly(!postgres_);        // without it SQLite's rows are kept twice; PostgreSQL would fetch row by row
    if (!statement->query.prepare(WithLists(read ? statement->select.sql : text, postgres_)))
        Fail(statement->query, text);
    return *(statements_[text] = std::move(statement));
}

Store::Statement &Store::Execute(const QString &text, const SqlValues &values, bool read, const Origin &origin)
{
    RunLater();
    if (!open_ || failed_)
        throw std::logic_error("A statement outside of a transaction, or after one that failed: " + text.toStdString());
    Statement &statement = Prepare(text, read);
    if (values.size() != statement.parameters)          // missing values would be those of the last call
        throw std::logic_error(QString("%1 values for %2").arg(values.size()).arg(text).toStdString());
    if (!std::exchange(statement.hasRun, true) && onNewStatement)
        onNewStatement(*this, read ? statement.select.sql : text, values, origin);
    for (int i = 0; i < values.size(); ++i)
        statement.query.bindValue(i, Bound(values[i].Value(), postgres_));
    ++statementsRun;
    watch_.Step();
    if (!statement.query.exec())
        Fail(statement.query, text);
    return statement;
}

void Store::Click::NeedWhole() const
{
    if (isEnded)
        throw FacadeError(erUndefined, Texts::tr("Nothing was saved, because a part of it could not be saved."));
}

// Qt deletes it when the user has the word again, but not in a dialog that the command shows.
void Store::NoteSaved()
{
    if (!saved_)
        (saved_ = new QObject)->deleteLater();
}

// An earlier part of the same command may be stored already: ticked records, say, are signed one by one.
QString Store::Unsaved() const
{
    return saved_ ? Texts::tr("Not everything was saved. Look what is missing before you save again.") : Texts::tr("Nothing was saved.");
}

void Store::ThrowLost(const QString &reason, bool writes) const
{
    if (writes)
        throw CallLost(erNotConnected, reason + ' ' + Unsaved());
    throw FacadeError(erNotConnected, reason);
}

// The first line says what is wrong; the next ones quote stored values, which belong in no message.
void Store::Fail(const QSqlQuery &query, const QString &text)
{
    failed_ = true;
    const QString reason = query.lastError().databaseText().section('\n', 0, 0);
    qWarning("Store: %s in: %s", qPrintable(reason), qPrintable(text.simplified().left(300)));
    const QString unsaved = writes_ ? ' ' + Unsaved() : QString();
    switch (TroubleOf(query.lastError(), postgres_)) {
    case Trouble::Lost:
        if (text == "COMMIT" && writes_)
            throw AnswerLost(erNotConnected, Texts::tr("The connection to the server was lost.") + ' '
                             + Texts::tr("Look whether it was saved before you save again."));
        ThrowLost(Texts::tr("The connection to the server was lost."), writes_);
    case Trouble::Busy:             // who reads is shown it within the minute, as when the server was silent
        throw FacadeError(writes_ ? erUndefined : erNotConnected, Texts::tr("Somebody else is writing to the records. Try again in a moment.") + unsaved);
    case Trouble::Taken:            // two colleagues have found no such row at the same moment, and both add one
        throw FacadeError::RowChanged(Texts::tr("Somebody else has entered the same meanwhile. Open it again to see it.") + unsaved);
    case Trouble::Gone:
        throw FacadeError::RowChanged(Texts::tr("Somebody else has deleted meanwhile what this refers to.") + unsaved);
    case Trouble::Full:
        throw FacadeError(erUndefined, Texts::tr("The disk that holds the records is full, so no further casebook can be opened: "
                                                   "its access could not be logged. Tell your administrator.") + unsaved);
    case Trouble::Disk:
        throw FacadeError(erUndefined, Texts::tr("The place that holds the records cannot be read or written. Tell your administrator.") + unsaved);
    case Trouble::TooLong:
        throw FacadeError(erUndefined, Texts::tr("The query took too long and was broken off. Choose a shorter period, or tell who made the report.") + unsaved);
    case Trouble::Other:
        break;
    }
    throw FacadeError(erUndefined, ServerErrorText(erUndefined) + ": " + reason);
}

Recordset Store::Read(const QString &select, const SqlValues &values, Origin origin)
{
    Statement &statement = Execute(select, values, true, origin);
    const Recordset rows = TakeRows(statement.query, statement.select);
    if (statement.query.lastError().isValid())          // SQLite reads while the rows are taken: half of a list would pass for all of it
        Fail(statement.query, select);
    statement.query.finish();
    return rows;
}

Recordset Store::ReadLimited(const QString &select, const SqlValues &values, Origin origin)
{
    constexpr int mostRows = 500'000;   // more than a large clinic has visits in a year; many times that would fill the memory within the minute
    static const QRegularExpression ownLimit("\\bLIMIT\\b[^)]*$", QRegularExpression::CaseInsensitiveOption);
    const auto read = [&] {
        const Recordset rows = Read(select.contains(ownLimit) ? select : select + QString("\nLIMIT %1").arg(mostRows + 1), values, origin);
        if (rows.RecordCount() > mostRows)
            throw FacadeError(erUndefined, Texts::tr("The query found more than %1 rows and was broken off. Choose a shorter period, or tell who made the "
                                                     "report.").arg(QLocale().toString(mostRows)));
        return rows;
    };
    if (postgres_) {
        const QString limit = QString("SET LOCAL statement_timeout = %1").arg(longestQuery.count());
        if (QSqlQuery query(db_); !query.exec(limit))
            Fail(query, limit);
        return read();
    }
    QDeadlineTimer end(longestQuery);
    sqlite3 *const file = *static_cast<sqlite3 *const *>(db_.driver()->handle().constData());
    sqlite3_progress_handler(file, 10000, [](void *end) { return int(static_cast<QDeadlineTimer *>(end)->hasExpired()); }, &end);
    const auto unlimited = qScopeGuard([&] { sqlite3_progress_handler(file, 0, nullptr, nullptr); });
    return read();
}

Recordset Store::Empty(const QString &select)
{
    return Recordset(Prepare(select, true).select.fields);
}

QVariant Store::Value(const QString &select, const SqlValues &values, Origin origin)
{
    Statement &statement = Execute(select, values, false, origin);
    QVariant value;
    if (statement.query.next() && !statement.query.isNull(0))
        value = statement.query.value(0);
    statement.query.finish();           // an open statement would keep SQLite from committing
    return value;
}

int Store::Run(const QString &statement, const SqlValues &values, Origin origin)
{
    QSqlQuery &query = Execute(statement, values, false, origin).query;
    const int rows = query.numRowsAffected();
    query.finish();
    ++changes_;
    return rows;
}

void Store::Later(const QString &table, const QString &statement, const SqlValues &values)
{
    if (std::ranges::any_of(later_, [&](const Write &write) { return write.table == table; }))
        RunLater();             // PostgreSQL runs them together, and none sees what the others write
    later_ << Write{table, statement, values};
    ++changes_;
}

void Store::RunLater()
{
    QList<Write> writes = std::exchange(later_, {});
    const QScopedValueRollback counted(changes_);
    if (postgres_ && writes.size() > 1) {
        const Write last = writes.takeLast();
        QStringList before;
        SqlValues values;
        for (const Write &write : writes) {
            before << QString("w%1 AS (%2)").arg(before.size()).arg(write.statement);
            values += write.values;
        }
        writes = {{{}, "WITH " + before.join(", ") + ' ' + last.statement, values + last.values}};
    }
    for (const Write &write : writes)
        Run(write.statement, write.values);
    statementsRun -= std::max<qint64>(writes.size() - 1, 0);
}

QStringList Store::Plan(const QString &statement, const SqlValues &values)
{
    QStringList steps;
    if (postgres_)
        return steps;
    QSqlQuery query(db_);
    query.prepare("EXPLAIN QUERY PLAN " + WithLists(statement, postgres_));
    for (int i = 0; i < values.size(); ++i)
        query.bindValue(i, Bound(values[i].Value(), postgres_));
    if (!query.exec())
        Fail(query, statement);
    while (query.next())
        steps << query.value("detail").toString();
    return steps;
}

void Store::Alone(const QString &name)
{
    if (!open_ || !writes_)     // a reading call would wait, and then still see the store as it was before
        throw std::logic_error("Alone in a call that does not write");
    if (alone_.contains(name))
        return;
    Q_ASSERT_X(alone_.isEmpty() || PlaceOfAlone(name) >= PlaceOfAlone(alone_.last()), "Alone, in another order", qPrintable(name));
    if (postgres_)              // SQLite lets one writer in at a time
        Value("SELECT 1 FROM pg_advisory_xact_lock(7312, hashtext(?))", {name});
    alone_ << name;
}

void Store::Insert(const char *table, const SqlColumns &columns)
{
    Written written{*this, schema_.Get(table)};
    written.Add(columns);
    Later(written.table.name, written.InsertText(), written.values);
}

void Store::Put(const char *table, const SqlColumns &columns)
{
    const TableInfo &info = schema_.Get(table);
    Written written{*this, info};
    written.Add(columns);
    QStringList keys, changes;
    for (const TableColumn &column : info.columns)
        if (column.key)
            keys << column.name;
    for (const QString &name : written.names)
        if (!keys.contains(name))
            changes << QString("%1 = excluded.%1").arg(name);
    Run(QString("%1 ON CONFLICT (%2) DO %3").arg(written.InsertText(), keys.join(", "),
                                                 changes.isEmpty() ? "NOTHING" : "UPDATE SET " + changes.join(", ")), written.values);
}

// Whether other rows name this one, so that it cannot be deleted. Only asked of tables whose rows can be made inactive instead.
bool Store::IsNamed(const TableInfo &table, int id)
{
    if (!table.Find("Active"))
        return false;
    for (const TableInfo &other : schema_.Tables())
        for (const TableColumn &column : other.columns)
            if (column.table == table.name      // too seldom asked to be worth an index on every reference
                && Value(QString("SELECT 1 FROM %1 WHERE %2 = ? LIMIT 1").arg(other.name, column.name) + allRows, {id}).isValid())
                return true;
    return false;
}

void Store::Remove(const char *name, int id)
{
    const TableInfo &table = schema_.Get(name);
    Run(QString(IsNamed(table, id) ? "UPDATE %1 SET Active = 0 WHERE %2 = ?"
                : "DELETE FROM %1 WHERE %2 = ?").arg(table.name, table.columns.first().name), {id});
}

int Store::NextID(const char *key, int count)
{
    const TableColumn *const counter = schema_.Counter(key);
    QList<Write> later = std::exchange(later_, {});      // not to be run for this
    int last = 0;
    if (postgres_ && counter)       // a counter in a row would keep everybody waiting until the first transaction has committed
        while (!last)               // when another workstation got a number in between
            last = Value("SELECT CASE WHEN MAX(n) - MIN(n) = ? THEN MAX(n) ELSE 0 END FROM (SELECT nextval(CAST(? AS regclass)) AS n "
                         "FROM generate_series(1, ?)) x", {count - 1, SequenceOf(key), count}).toInt();
    else
        last = Value("INSERT INTO NextID (Name, Value) VALUES (?, ?) ON CONFLICT (Name) DO UPDATE SET Value = NextID.Value + ? RETURNING Value",
                     {key, (counter ? counter->firstID : 10000) + count - 1, count}).toInt();
    later_ = std::move(later);
    return last - count + 1;
}

void Store::CountFrom(const char *key, int last)
{
    if (!postgres_) {
        Run("INSERT INTO NextID (Name, Value) VALUES (?, ?) ON CONFLICT (Name) DO UPDATE SET Value = excluded.Value WHERE NextID.Value < excluded.Value",
            {key, last});
        return;
    }
    const QString sequence = SequenceOf(key);
    if (!counting_.contains(sequence)) {        // a colleague who wants a number meanwhile has to wait, or the same one would be given twice
        if (QSqlQuery lock(db_); !lock.exec("ALTER SEQUENCE " + sequence + " OWNED BY NONE"))
            Fail(lock, "ALTER SEQUENCE");
        counting_ << sequence;
    }
    Value(QString("SELECT setval(CAST(? AS regclass), ?) FROM %1 WHERE last_value < ? OR (last_value = ? AND NOT is_called)").arg(sequence),
          {sequence, last, last, last});
}

Applied Store::Apply(const char *name, const Recordset &rows, const SqlColumns &always, const SqlColumns &onNew)
{
    const TableInfo &table = schema_.Get(name);
    const TableColumn *counter = table.Counter();
    const TableColumn *rowVersion = table.Find("RowVersion");
    struct Field {
        int number;
        const TableColumn *column;
    };
    const auto isSet = [&](const TableColumn &column) {
        const auto same = [&](const auto &set) { return qstricmp(set.first, column.name) == 0; };
        return &column == rowVersion || std::ranges::any_of(always, same) || std::ranges::any_of(onNew, same)
               || qstricmp(column.name, "Created") == 0 || qstricmp(column.name, "CreatedBy") == 0 || qstricmp(column.name, "SignedDate") == 0;
    };
    QList<Field> keys, fields;
    for (const TableColumn &column : table.columns) {
        if (!column.key)
            break;
        const int field = rows.FindField(QString(column.name));
        if (field < 0 && !isSet(column))
            throw ServerError(erFieldMissing, column.name);
        if (field >= 0 && !isSet(column))
            keys << Field{field, &column};
    }
    for (int i = 0; i < rows.FieldCount(); ++i)
        // What texts are found by follows the text itself: nobody is found under another's name.
        if (const TableColumn *column = table.Find(rows.Fields()[i].name);
            column && !column->key && !isSet(*column) && !QLatin1StringView(column->name).endsWith(QLatin1StringView("Fold")))
            fields << Field{i, column};
    const int versionField = rowVersion ? rows.Field(u"RowVersion") : -1;

    const auto idOf = [&](int row) { return counter && !keys.isEmpty() ? rows.ValueAt(row, keys[0].number).toInt() : 0; };
    // A row without an id is new, also when its state says "changed".
    const auto isNew = [&](int row) {
        return rows.State(row) == RowState::New || (rows.State(row) == RowState::Changed && counter && idOf(row) <= 0);
    };
    // Adds the conditions of "always": rows where they do not hold must not be touched.
    const auto limited = [&](QStringList conditions, SqlValues &values) {
        for (const auto &[column, value] : always) {
            conditions << QString(column) + (value.Value().isValid() ? " = ?" : " IS NULL");
            if (value.Value().isValid())
                values << value;
        }
        return " WHERE " + conditions.join(" AND ");
    };
    const auto where = [&](int row, SqlValues &values) {
        QStringList conditions;
        for (const Field &key : keys) {
            conditions << QString(key.column->name) + " = ?";
            values << SqlValue::Of(*key.column, rows.ValueAt(row, key.number));
        }
        return limited(conditions, values);
    };
    const auto change = [&](int row, const QString &statement, SqlValues values) {
        SqlValues found;
        QString condition = where(row, found);
        if (rowVersion) {
            condition += " AND RowVersion = ?";
            found << SqlValue::Of(*rowVersion, rows.ValueAt(row, versionField));
        }
        if (Run(statement + condition, values + found))
            return;
        SqlValues again;
        const bool isGone = always.isEmpty() && rows.State(row) == RowState::Changed;       // otherwise it may be another owner's
        if (rowVersion && (isGone || Value("SELECT 1 FROM " + table.name + where(row, again), again).isValid()))
            throw FacadeError::RowChanged(Texts::tr("Somebody else has changed this since you opened it, so nothing was saved. "
                                                    "Copy what you have written, close this and open it again."));
        throw ServerError(erNoRecordAffected, table.name);
    };

    Applied applied;
    int news = 0;
    for (int row = 0; row < rows.RowCount(); ++row)
        news += isNew(row);
    int next = news && counter ? NextID(counter->name, news) : 0;
    int firstSaved = std::numeric_limits<int>::max();
    const auto saved = [&](int row, int id) {
        ++applied.rows;
        if (row < firstSaved) {
            firstSaved = row;
            applied.id = id;
        }
    };
    // On PostgreSQL each statement is a trip through the network, so rows are written together where their results need not be looked at.
    const bool goTogether = (keys.size() == 1 || (keys.size() > 1 && keys[0].column != &table.columns.first())) && !rowVersion && !table.Find("Active")
                            && std::ranges::all_of(keys, [](const Field &key) { return key.column->type == ColumnType::Int; });
    QList<SqlValue> gone;
    for (int row = 0; row < rows.RowCount(); ++row)
        if (rows.State(row) == RowState::Deleted) {
            ++applied.rows;
            QStringList numbers;
            for (const Field &key : keys)
                numbers << QString::number(rows.ValueAt(row, key.number).toInt());
            if (goTogether)
                gone << (keys.size() == 1 ? SqlValue(numbers[0].toInt()) : SqlValue(numbers.join(',')));
            else
                change(row, IsNamed(table, idOf(row)) ? "UPDATE " + table.name + " SET Active = 0" + (rowVersion ? ", RowVersion = RowVersion + 1" : "")
                                                      : "DELETE FROM " + table.name, {});
        }
    if (!gone.isEmpty()) {
        QStringList names;
        for (const Field &key : keys)
            names << key.column->name;
        SqlValues values{SqlValue::List(gone)};
        const QString condition = limited({names.join(" || ',' || ") + " IN ?"}, values);
        if (Run("DELETE FROM " + table.name + condition, values) != gone.size())
            throw ServerError(erNoRecordAffected, table.name);
    }
    for (int row = 0; row < rows.RowCount(); ++row)
        if (rows.State(row) == RowState::Changed && !isNew(row)) {
            Written written{*this, table};
            for (const Field &field : fields)
                if (rows.IsWritten(row, field.number))
                    written.Add(*field.column, SqlValue::Of(*field.column, rows.ValueAt(row, field.number)));
            if (rowVersion)
                written.names << "RowVersion = RowVersion + 1";
            for (int i = 0; i < written.values.size(); ++i)
                written.names[i] += " = ?";
            if (!written.names.isEmpty())
                change(row, "UPDATE " + table.name + " SET " + written.names.join(", "), written.values);
            saved(row, idOf(row));
        }
    Written written{*this, table};
    const auto insert = [&] {
        if (!written.values.isEmpty())
            Later(table.name, written.InsertText(), written.values);
        written.values.clear();
    };
    for (int row = 0; row < rows.RowCount(); ++row)
        if (isNew(row)) {
            written.names.clear();
            const int id = counter ? next++ : 0;
            if (counter)
                written.Add(*counter, id);
            else
                for (const Field &key : keys)
                    written.Add(*key.column, SqlValue::Of(*key.column, rows.ValueAt(row, key.number)));
            for (const Field &field : fields)
                written.Add(*field.column, SqlValue::Of(*field.column, rows.ValueAt(row, field.number)));
            if (rowVersion)
                written.Add(*rowVersion, 1);
            written.Add(always);
            for (const auto &[column, value] : onNew)
                if (const TableColumn *there = table.Find(column))
                    written.Add(*there, value);
            if (written.values.size() > 2000)       // no statement takes any number of them
                insert();
            saved(row, id);
        }
    insert();
    return applied;
}

QString Store::Fold(const QString &text)
{
    return WithoutAccents(text).simplified().toCaseFolded();
}

QString Store::Begins(const QString &column, const QString &text, SqlValues &values)
{
    const QString fold = Fold(text);
    const char32_t last = 0x10FFFF;
    values << fold << fold + QString::fromUcs4(&last, 1);
    return QString("(%1Fold >= ? AND %1Fold < ?)").arg(column);
}

QString Store::Contains(const QString &column, const QString &text, SqlValues &values)
{
    static const QRegularExpression special(R"(([\\%_]))");
    values << '%' + Fold(text).replace(special, "\\\\1") + '%';
    return column + "Fold LIKE ? ESCAPE '\\'";
}

// The statement that is sent together with "BEGIN". It has its values in the text, in the form that the driver gives to bound values.
QString Store::FirstRead(const QString &select, const SqlValues &values) const
{
    if (!postgres_ || select.isEmpty())
        return {};
    QString prepare;
    if (firstRead_ != select) {
        QString sql = ReadSelect(select, schema_).sql;
        for (int number = 1; number <= values.size(); ++number)
            sql.replace(sql.indexOf('?'), 1, QString("$%1").arg(number));
        prepare = (firstRead_.isEmpty() ? "; PREPARE first AS " : "; DEALLOCATE first; PREPARE first AS ") + sql;
    }
    QStringList written;
    for (const SqlValue &value : values) {
        const QVariant bound = Bound(value.Value(), postgres_);
        QSqlField field({}, bound.metaType());
        field.setValue(bound);
        written << db_.driver()->formatValue(field);
    }
    return prepare + "; EXECUTE first (" + written.join(", ") + ')';
}

Recordset Store::Begin(bool write, const QString &select, const SqlValues &values, bool grows)
{
    if (open_)
        throw std::logic_error("A call inside of another call");
    if (watch_.IsSilent())
        ThrowLost(ServerErrorText(erNotConnected) + (write ? "." : ""), write);
    watch_.Begin();
    if (statements_.size() > 2000)
        statements_.clear();
    statementsRun += 2;         // "BEGIN" and its end
    // Several statements that make up one list must see the same moment. SQLite sees to that by itself.
    const QString begin = !postgres_ ? write ? "BEGIN IMMEDIATE" : "BEGIN"
                          : write ? QString("BEGIN; SELECT txid_current() FROM pg_advisory_xact_lock%1(7311)").arg(grows ? "" : "_shared")
                          : "BEGIN ISOLATION LEVEL REPEATABLE READ, READ ONLY";
    writes_ = write;
    QElapsedTimer asked;
    asked.start();
    QSqlQuery query(db_);
    if (!query.exec(begin + FirstRead(select, values))) {
        if (!postgres_)
            Fail(query, begin);
        // The server was restarted since the last call: nothing is lost by connecting again. But a server that stands still would let the user wait twice.
        if (asked.elapsed() > 3000 || !Reconnect() || !(query = QSqlQuery(db_)).exec(begin + FirstRead(select, values))) {
            watch_.End();
            if (asked.elapsed() > 1000)
                watch_.Lose();
            ThrowLost(ServerErrorText(erNotConnected) + (write ? "." : ""), write);
        }
    }
    open_ = true;
    failed_ = false;
    alone_.clear();
    counting_.clear();
    if (postgres_ && write) {
        if (!query.nextResult() || !query.next()) {         // an upgrade takes longer than a user may wait
            Rollback();
            Fail(query, begin);
        }
        transaction_ = query.value(0).toLongLong();
    }
    if (select.isEmpty())
        return {};
    if (!postgres_) {
        --statementsRun;
        return Read(select, values);
    }
    while (query.nextResult()) {
        if (query.isSelect())
            return TakeRows(query, Prepare(select, true).select);
        firstRead_ = select;        // prepared on this connection
    }
    Fail(query, select);
}

bool Store::Reconnect()
{
    statements_.clear();
    firstRead_.clear();
    db_.close();
    if (db_.open())
        Opened();
    return db_.isOpen();
}

void Store::Opened()
{
    watch_.Follow(db_);
    QSqlQuery query("SELECT stats_reset::text FROM pg_stat_bgwriter", db_);
    lastCrash_ = query.next() ? query.value(0).toString() : QString();
}

QString Store::Folder() const
{
    return postgres_ ? QString() : QFileInfo(db_.databaseName()).absolutePath();
}

// The connection broke during COMMIT. The server is asked whether the transaction was stored, so that nobody types it a second time.
bool Store::HasCommitted(const QSqlQuery &failed, const QElapsedTimer &sinceCommit)
{
    const QString lastCrash = lastCrash_;
    if (!postgres_ || !writes_ || TroubleOf(failed.lastError(), postgres_) != Trouble::Lost
        || sinceCommit.elapsed() > 3000 || !Reconnect()             // a silent network would let the user wait twice
        || lastCrash_.isEmpty() || lastCrash_ != lastCrash)         // after a crash the number can be that of another transaction
        return false;
    QString status = "in progress";
    for (int attempt = 0; attempt < 20 && status == "in progress"; ++attempt) {         // the server may not have noticed yet that the line is broken
        QThread::msleep(attempt ? 100 : 0);
        QSqlQuery query(db_);
        status = query.exec(QString("SELECT txid_status(%1)").arg(transaction_)) && query.next() ? query.value(0).toString() : QString();
    }
    if (status == "aborted")
        ThrowLost(Texts::tr("The connection to the server was lost."), true);
    return status == "committed";
}

void Store::Commit()
{
    RunLater();
    if (!open_ || failed_)      // PostgreSQL would answer this COMMIT with a silent ROLLBACK
        throw std::logic_error("Commit without a transaction, or after a failed statement");
    QElapsedTimer sinceCommit;
    sinceCommit.start();
    if (QSqlQuery query(db_); !query.exec("COMMIT") && !HasCommitted(query, sinceCommit))
        Fail(query, "COMMIT");
    open_ = false;
    watch_.End();
    const QScopedValueRollback isOver(click);
    click.reset();
    for (const auto work : std::exchange(afterCommit_, {}))
        work(*this);
}

void Store::Rollback() noexcept
{
    if (open_) {
        for (const auto &[text, statement] : statements_)
            statement->query.finish();
        QSqlQuery(db_).exec("ROLLBACK");
    }
    open_ = failed_ = false;
    later_.clear();
    afterCommit_.clear();
    watch_.End();
}
