#pragma once
#include "server/call.h"

// Rows that keep their former versions and are no data rows: appointments, cases, class notes. The rights are checked by mayRead and
// maySave of the VersionedTable. Lists are statements of the area's own on the table itself, with "Deleted = 0".
class VersionedRows {
public:
    VersionedRows(Call &call, const VersionedTable &table) : call_(call), table_(table) {}

    // All columns of the table t, and "fields", of one version (0 or less: the newest); also of a deleted row. An empty or unknown key gives no
    // row, a missing version erVersionNotFound.
    Recordset Get(const QString &key, int version = 0, const QString &fields = {}, const QString &joins = {});
    // The rows below one that Get has answered: the child tables in their order, then the links. "row" may be empty.
    QList<Recordset> Below(const Recordset &row);
    // A row for each version, the oldest first, with its number, CreatedBy and Created, or with these fields of t.
    Recordset Versions(const QString &key, const QString &fields = {});

    // Gives a new row a key, and adds a version to a changed one: its written fields, and the former version for the others.
    // erModifyNotLastVersion when a colleague was faster. A deleted row, or one whose Deleted was set, gets a version that only says so.
    // Each recordset of "below" replaces all rows of its child table, below every row of "rows", also untouched ones; child tables that are left
    // out or closed stay as they were. Child rows without a running number get the next one. "always" is written whatever the rows say.
    // Answers the key of the first row that is not deleted.
    QString Save(const Recordset &rows, const QList<Recordset> &below = {}, const SqlColumns &always = {});

    // The next version of whichever is the newest; erNoRecordAffected for an unknown key.
    void Change(const QString &key, const SqlColumns &columns);
    void Delete(const QString &key, int version);       // the version that the user saw, or erDeleteNotLastVersion; twice is no error
    void Erase(const QString &key);                     // with all versions, without a trace and without asking maySave

    static QString KeyOf(const QString &text);          // the form in which keys are stored; empty for a text that is no GUID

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
