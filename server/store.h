#pragma once
#include "server/serverwatch.h"
#include "server/table.h"
#include <source_location>

// What stands in for a "?" of a statement. Values never become part of the statement's text.
class SqlValue {
public:
    SqlValue(std::nullptr_t) {}
    SqlValue(int value) : value_(value) {}
    SqlValue(qint64 value) : value_(value) {}
    SqlValue(bool value) : value_(int(value)) {}
    SqlValue(double value) : value_(value) {}
    SqlValue(const char *value) : SqlValue(QString::fromUtf8(value)) {}
    SqlValue(const QString &value);
    SqlValue(const QByteArray &value) : value_(value) {}
    SqlValue(DateTime value);                                           // EmptyDate is null
    SqlValue(AnyUserID id) : value_(id.value) {}
    template<class Tag> SqlValue(Id<Tag> id) : value_(id.value) {}
    // Numbers, ids or texts, however many, for "PatientID IN ?" and "NOT IN ?".
    template<class T> static SqlValue List(const QList<T> &items)
    {
        QVariantList values;
        for (const T &item : items)
            values << SqlValue(item).value_;
        SqlValue list(nullptr);
        list.value_ = values;
        return list;
    }
    static SqlValue Of(const TableColumn &column, const QVariant &value);       // as the column stores it: an id of 0 may be null there
    const QVariant &Value() const { return value_; }

private:
    QVariant value_;
};
using SqlValues = QList<SqlValue>;

// {{"PatientID", patient}, {"Created", call.now}}
using SqlColumns = QList<std::pair<const char *, SqlValue>>;

struct Applied {
    int rows = 0;       // how many were written
    int id = 0;         // key of the first row saved
};

// One site's data. The only place that knows what SQLite and PostgreSQL do differently. Everything happens between Begin and Commit;
// a Call does both.
class Store {
public:
    // Both create and upgrade the tables. They throw erNotConnected when the store cannot be opened, and erVersionsDiffer.
    static std::unique_ptr<Store> OpenFile(const QString &file, const Schema &schema);
    static std::unique_ptr<Store> OpenServer(const QString &host, const QString &database, const Schema &schema);
    ~Store();
    Store(const Store &) = delete;

    using Origin = std::source_location;                // the caller's place: tests tell whose statement is slow

    // The select list is the recordset's field list. A column takes name, type and size from its table; "p.*" stands for all columns of
    // p that a client may see; what is computed says its type after the name:
    //   Read("SELECT p.PatientID, p.Name, COUNT(*) AS Visits:int, '' AS Title:text50 FROM Patient p WHERE p.Name = ?", {name})
    // The types are int, bool, real, money, time, day, text, memo, blob and guid.
    Recordset Read(const QString &select, const SqlValues &values = {}, Origin origin = Origin::current());
    Recordset Empty(const QString &select);                             // the fields alone
    // The first column of the first row; invalid without one.
    QVariant Value(const QString &select, const SqlValues &values = {}, Origin origin = Origin::current());
    int Run(const QString &statement, const SqlValues &values = {}, Origin origin = Origin::current());     // how many rows it touched
    void Insert(const char *table, const SqlColumns &columns);          // by Later
    // Runs it before the next statement that answers, together with others: on PostgreSQL they are one trip through the network. It may
    // read no table but the one that it writes.
    void Later(const QString &table, const QString &statement, const SqlValues &values);
    void Put(const char *table, const SqlColumns &columns);             // a row; one that is there already gets these columns
    // Deletes the row with this key. A row that others still name stays, inactive, where its table knows that: an old letter keeps its address.
    void Remove(const char *table, int id);

    // The next key, or the first of several: NextID("PatientID"). Some are never used: what may have no gaps, such as the numbers of
    // receipts, is counted in a row of its own.
    int NextID(const char *key, int count = 1);
    void CountFrom(const char *key, int last);          // the next numbers are above this one

    // Writes what was changed in the recordset: only written fields, found by the key; fields that the table does not have are passed
    // over. "always" holds for every row, and a stored row where it does not hold is not touched; "onNew" is written with new rows.
    Applied Apply(const char *table, const Recordset &rows, const SqlColumns &always = {}, const SqlColumns &onNew = {});

    // Conditions on a text that users search, through its folded twin ("NameFold" for "Name"). They add their values to the list.
    static QString Begins(const QString &column, const QString &text, SqlValues &values);
    static QString Contains(const QString &column, const QString &text, SqlValues &values);
    static QString Fold(const QString &text);

    // Behind a statement that means to read a table from end to end although it grows with the patients; the tests refuse any other.
    static constexpr char allRows[] = " /* all rows */";
    QStringList Plan(const QString &statement, const SqlValues &values);        // the steps that SQLite would take; none on PostgreSQL
    std::function<void(const QString &statement, const SqlValues &values, const Origin &origin)> onNewStatement;
    const Schema &Tables() const { return schema_; }

    void Alone(const QString &name);                    // see Call::Alone

    void Begin(bool write) { Begin(write, {}, {}); }
    Recordset Begin(bool write, const QString &select, const SqlValues &values);        // and reads this; on PostgreSQL in the same trip
    void Commit();
    void Rollback() noexcept;
    // For what leaves the store, such as a message: it must not throw, and takes transactions of its own.
    void AfterCommit(std::function<void()> work) { afterCommit_ << std::move(work); }
    bool IsOpen() const { return open_; }
    quint64 Changes() const { return changes_; }        // goes on with each statement that writes
    // Calls that are stored together or not at all (core/facade/together.h). The first one begins the transaction, so the click itself
    // costs no trip.
    struct Click {
        Ticket ticket;
        bool isEnded = false;                           // one of them has failed, and the transaction is gone
        QHash<int, Recordset> callers;                  // who calls and what he may, by the module
        bool onlyReads = false;                         // and keeps nobody from writing
        QList<DataRowID> ahead;                         // records that are read one after the other: the first one reads them all,
        QHash<QString, QHash<DataRowID, Recordset>> read;       // by the statement and its values
        void NeedWhole() const;
    };
    std::optional<Click> click;
    QHash<int, DateTime> lastUses;                      // of the sessions for which it could not be noted
    // The steps are counted again at each call: another workstation may have been updated while this program runs.
    static constexpr char countSteps[] = "SELECT COUNT(*) FROM SchemaStep";
    void RefuseNewer(int stepsDone) const;
    QString Folder() const;                             // where its file lies; empty for a database server
    bool IsEmpty();                                     // nobody has an account yet

private:
    struct Statement;
    Store(const char *driver, const Schema &schema);
    void Upgrade();
    QSet<QString> Existing();
    bool Reconnect();
    void Opened();
    bool HasCommitted(const QSqlQuery &failed, const QElapsedTimer &sinceCommit);
    QString FirstRead(const QString &select, const SqlValues &values) const;
    [[noreturn]] void Fail(const QSqlQuery &query, const QString &text);
    [[noreturn]] void ThrowLost(const QString &reason, bool writes) const;
    QString Unsaved() const;
    static QString SequenceOf(const QString &key) { return "next_" + key.toLower(); }       // PostgreSQL's
    bool IsNamed(const TableInfo &table, int id);
    void RunLater();
    Statement &Prepare(const QString &text, bool read);
    Statement &Execute(const QString &text, const SqlValues &values, bool read, const Origin &origin);

    QSqlDatabase db_;
    ServerWatch watch_;
    const Schema &schema_;
    const bool postgres_;
    bool open_ = false, failed_ = false, writes_ = false;
    quint64 changes_ = 0;
    QList<std::function<void()>> afterCommit_;
    QStringList alone_, counting_;                      // names and sequences that this transaction holds
    qint64 transaction_ = 0;                            // PostgreSQL's number of the one that writes
    QString lastCrash_;                                 // or since when the server counts, before the first one
    std::unordered_map<QString, std::unique_ptr<Statement>> statements_;
    struct Write {
        QString table, statement;
        SqlValues values;
    };
    QList<Write> later_;
    QString firstRead_;                                 // the one that this connection knows as "first"
};
