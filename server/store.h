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
    static SqlValue Of(const TableColumn &column, const QVariant &value);       // in the form that the column stores: an id of 0, say, may be null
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

class FolderThread;

// One site's data. The only place that knows what SQLite and PostgreSQL do differently. Everything happens between Begin and Commit;
// a Call does both.
class Store {
public:
    // Both create and upgrade the tables. They throw erNotConnected when the store cannot be opened, and erVersionsDiffer.
    static std::unique_ptr<Store> OpenFile(const QString &file, const Schema &schema);
    static std::unique_ptr<Store> OpenServer(const QString &host, const QString &database, const Schema &schema);
    ~Store();
    Store(const Store &) = delete;
    std::function<std::unique_ptr<Store>()> Again() const;             // opens a second connection, in the thread that runs it
    std::shared_ptr<FolderThread> folders;              // see server/folderthread.h

    using Origin = std::source_location;                // the caller's place: tests tell whose statement is slow

    // The select list names the fields of the recordset. A column has name, type and size of its table; "p.*" stands for all columns of p
    // that a client may see; a computed field has its type behind its name:
    //   Read("SELECT p.PatientID, p.Name, COUNT(*) AS Visits:int, '' AS Title:text50 FROM Patient p WHERE p.Name = ?", {name})
    // The types are int, bool, real, money, time, day, text, memo, blob and guid.
    Recordset Read(const QString &select, const SqlValues &values = {}, Origin origin = Origin::current());
    // For what the makers of reports write. A query without an end, such as a forgotten join, would freeze the window, so it is broken off.
    Recordset ReadLimited(const QString &select, const SqlValues &values, Origin origin = Origin::current());
    std::chrono::milliseconds longestQuery = std::chrono::minutes(1);
    Recordset Empty(const QString &select);                             // the fields alone
    // The first column of the first row; invalid without one.
    QVariant Value(const QString &select, const SqlValues &values = {}, Origin origin = Origin::current());
    int Run(const QString &statement, const SqlValues &values = {}, Origin origin = Origin::current());     // how many rows it touched
    void Insert(const char *table, const SqlColumns &columns);          // by Later
    // Runs the statement later, together with others, but before the next one that answers something: on PostgreSQL they are one trip through
    // the network. It may read no table but the one that it writes.
    void Later(const QString &table, const QString &statement, const SqlValues &values);
    void Put(const char *table, const SqlColumns &columns);             // adds a row, or writes these columns into the one with the same key
    // Deletes the row with this key. Where the table has the column "Active", a row that others name is made inactive instead: an old letter
    // keeps its address.
    void Remove(const char *table, int id);

    // The next key, or the first of several: NextID("PatientID"). A transaction that fails leaves a gap, so numbers that may have none, such as
    // those of receipts, are counted in a row of their own.
    int NextID(const char *key, int count = 1);
    void CountFrom(const char *key, int last);          // the next numbers are above this one

    // Writes the changed rows of the recordset, found by their key: only fields that were written and that the table has. "always" is written
    // into new rows, and changed rows are touched only where it holds; "onNew" is written into new rows only.
    Applied Apply(const char *table, const Recordset &rows, const SqlColumns &always = {}, const SqlColumns &onNew = {});

    // Conditions on a text that users search. They compare its folded twin ("NameFold" for "Name") and add their values to the list.
    static QString Begins(const QString &column, const QString &text, SqlValues &values);
    static QString Contains(const QString &column, const QString &text, SqlValues &values);
    static QString Fold(const QString &text);           // without case and accents

    // Put behind a statement that has to read a whole table that grows with the patients. Tests refuse such a statement without it.
    static constexpr char allRows[] = " /* all rows */";
    QStringList Plan(const QString &statement, const SqlValues &values);        // the steps that SQLite would take; none on PostgreSQL
    std::function<void(Store &store, const QString &statement, const SqlValues &values, const Origin &origin)> onNewStatement;
    const Schema &Tables() const { return schema_; }

    void Alone(const QString &name);                    // see Call::Alone

    void Begin(bool write) { Begin(write, {}, {}); }
    // Runs "select", too; on PostgreSQL in the same trip. While a transaction "grows" the tables, nobody else can write.
    Recordset Begin(bool write, const QString &select, const SqlValues &values, bool grows = false);
    void Commit();
    void Rollback() noexcept;
    // For work outside of the store, such as writing the files of messages: once, however often it is asked for. It must not throw.
    void AfterCommit(void (*work)(Store &store))
    {
        if (!afterCommit_.contains(work))
            afterCommit_ << work;
    }
    bool IsOpen() const { return open_; }
    void NoteSaved();                                   // a call of the user's has been stored
    quint64 Changes() const { return changes_; }        // grows with each statement that writes
    // Calls that are stored together or not at all (core/facade/together.h). Their first call begins the transaction, so that the click
    // itself costs no trip.
    struct Click {
        Ticket ticket;
        bool isEnded = false;                           // a call has failed, and the transaction was undone
        QHash<int, Recordset> callers;                  // user and rights of the caller, by module
        bool onlyReads = false;                         // others can write meanwhile
        QList<DataRowID> ahead;                         // records that will be read one after the other: the first reading reads all of them
        QHash<QString, QHash<DataRowID, Recordset>> read;       // by statement with values: what was read
        void NeedWhole() const;
    };
    std::optional<Click> click;
    QHash<int, DateTime> lastUses;                      // by session: the last use that could not be stored
    // Run at each call: another workstation may have been updated, and the tables with it, while this program runs.
    static constexpr char countSteps[] = "SELECT COUNT(*) FROM SchemaStep";
    void RefuseNewer(int stepsDone) const;
    QString Folder() const;                             // where the file of the store lies; empty for a database server
    bool IsEmpty();                                     // nobody has an account yet
    bool HasFailed() const { return failed_; }          // no further statement can run in this transaction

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
    QList<void (*)(Store &store)> afterCommit_;
    QPointer<QObject> saved_;                           // there until the command that has saved something is done
    QStringList alone_, counting_;                      // names and sequences that this transaction holds
    qint64 transaction_ = 0;                            // PostgreSQL's number of the writing transaction
    QString lastCrash_;                                 // when the server last crashed, or began to count
    std::unordered_map<QString, std::unique_ptr<Statement>> statements_;
    struct Write {
        QString table, statement;
        SqlValues values;
    };
    QList<Write> later_;
    QString firstRead_;                                 // the statement that is prepared as "first" on this connection
};
