#pragma once
#include "core/facade/types.h"
#include "server/table.h"

// What stands in for a "?" of a statement. Values never become part of the statement's text.
class SqlValue {
public:
    SqlValue(std::nullptr_t) {}
    SqlValue(int value) : value_(value) {}
    SqlValue(qint64 value) : value_(value) {}
    SqlValue(bool value) : value_(int(value)) {}
    SqlValue(double value) : value_(value) {}
    SqlValue(const char *value) : value_(QString::fromUtf8(value)) {}
    SqlValue(const QString &value);
    SqlValue(const QByteArray &value) : value_(value) {}
    SqlValue(DateTime value);                                           // EmptyDate is null
    SqlValue(AnyUserID id) : value_(id.value) {}
    template<class Tag> SqlValue(Id<Tag> id) : value_(id.value) {}
    static SqlValue Of(const TableColumn &column, const QVariant &value);       // a field's value, as the column stores it
    const QVariant &Value() const { return value_; }

private:
    QVariant value_;
};
using SqlValues = QList<SqlValue>;

// Columns that the server sets itself, whatever a recordset says: {{"PatientID", patient}}
using SqlColumns = QList<std::pair<const char *, SqlValue>>;

struct Applied {
    int rows = 0;       // how many were written
    int id = 0;         // key of the first row saved
};

// One site's data. The only place that knows what SQLite and PostgreSQL do differently.
class Store {
public:
    // "localhost" is a file in the data folder, any other site a PostgreSQL server. Creates and upgrades the tables.
    static std::unique_ptr<Store> Open(const QString &site, std::span<const Table *const> tables);
    virtual ~Store() = default;

    // The select list is the recordset's field list. A column takes name, type and size from its table; "p.*" stands for all columns of
    // p that a client may see; what is computed says its type after the name:
    //   Read("SELECT p.PatientID, p.Name, COUNT(*) AS Visits:int, '' AS Title:text50 FROM Patient p WHERE p.Name = ?", {name})
    Recordset Read(const QString &select, const SqlValues &values = {});
    Recordset Empty(const QString &select);                             // the fields alone
    QVariant Value(const QString &select, const SqlValues &values = {});        // first column of the first row; invalid without one
    int Run(const QString &statement, const SqlValues &values = {});    // answers how many rows it touched

    // The next key, or the first of several, of a table's own kind: NextID("PatientID"). Take it before other rows are changed.
    int NextID(const char *key, int count = 1);

    // Writes what was changed in the recordset: only written fields, found by the key; fields that the table does not have are passed
    // over. "always" holds for every row, and a row where it does not hold is not touched; "onNew" is written with new rows.
    Applied Apply(const Table &table, const Recordset &rows, const SqlColumns &always = {}, const SqlColumns &onNew = {});

    // Conditions on a column that has a folded twin: "Name" is compared through "NameFold". They add their values to the list.
    static QString Begins(const QString &column, const QString &text, SqlValues &values);
    static QString Contains(const QString &column, const QString &text, SqlValues &values);
    static QString Fold(const QString &text);

    void Begin(bool write);
    void Commit();
    void Rollback();
};
