#pragma once
#include "server/call.h"

// Rows that keep their former versions and are no data rows: appointments, cases, class notes. Which users may read and save them is said by
// the two functions of their VersionedTable. Lists are statements of the area's own on the table itself, with "Deleted = 0".
class VersionedRows {
public:
    VersionedRows(Call &call, const VersionedTable &table) : call_(call), table_(table) {}

    // All columns of the table t and more fields, of the newest version (0 or less) or of that one; deleted rows too. An empty or
    // unknown key gives no row, a missing version erVersionNotFound.
    Recordset Get(const QString &key, int version = 0, const QString &fields = {}, const QString &joins = {});
    // What stands below the row that Get gave: its child tables in their order, then its links. No rows below no row.
    QList<Recordset> Below(const Recordset &row);
    // A row for each version, the oldest first: its number, CreatedBy and Created, or these fields of t.
    Recordset Versions(const QString &key, const QString &fields = {});

    // A new row gets a key, a changed one a version with the written fields over the former one; erModifyNotLastVersion when somebody
    // else was faster. A deleted row, or one whose Deleted was set, gets a version that only says so.
    // "below" is complete and holds for every row, also for untouched ones; what is left out or closed stays as it was. Rows of it
    // that lack their running number get the next. "always" is written whatever the rows say.
    // Answers the key of the first row that is not deleted.
    QString Save(const Recordset &rows, const QList<Recordset> &below = {}, const SqlColumns &always = {});

    // The next version of whichever is the newest; erNoRecordAffected for an unknown key.
    void Change(const QString &key, const SqlColumns &columns);
    void Delete(const QString &key, int version);       // the version that the user saw, or erDeleteNotLastVersion; twice is no error
    void Erase(const QString &key);                     // with all versions, without a trace and without asking maySave

    static QString KeyOf(const QString &text);          // as it is stored; empty for what is no GUID

private:
    struct Saved {
        QString key;
        Recordset before;
    };
    Recordset Newest(const QString &key);
    Recordset Lock(const QString &key);
    SqlColumns Written(const Recordset &rows, int row, const SqlColumns &always);
    Saved AddVersion(const QString &key, const Recordset &before, SqlColumns columns, const QList<Recordset> &below);
    void WriteChildren(const Table &child, const QString &key, int version, const Recordset &rows);
    void Check(const Saved &saved);

    Call &call_;
    const VersionedTable &table_;
};
