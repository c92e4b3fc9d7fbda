#pragma once
#include "core/facade/errors.h"
#include "server/numbers.h"

// How tables are declared. Everything here is constexpr: static objects could be used before they are constructed.

enum class ColumnType { Int, Bool, Real, Money, Time, Day, Text, Memo, Blob, Guid };

enum class Carries { Nothing, Content, Picture };

struct TableColumn {
    const char *name = nullptr;
    ColumnType type = ColumnType::Text;
    int size = 0;                       // of a text: what an editor lets in
    bool null = false;                  // numbers only; all other types may always be null
    bool key = false;
    int firstID = 0;                    // for a key: the first number that new rows get
    const char *table = nullptr;        // the table it points to
    bool fromZero = false;              // 0 is a number like others, and does not mean "none"
    Carries carries = Carries::Nothing; // what a copy of the casebook has in place of the number
};

constexpr TableColumn Int(const char *name) { return {name, ColumnType::Int}; }
constexpr TableColumn Bool(const char *name) { return {name, ColumnType::Bool}; }
constexpr TableColumn Real(const char *name) { return {name, ColumnType::Real}; }
constexpr TableColumn Money(const char *name) { return {name, ColumnType::Money}; }
constexpr TableColumn Time(const char *name) { return {name, ColumnType::Time}; }
constexpr TableColumn Day(const char *name) { return {name, ColumnType::Day}; }
constexpr TableColumn Text(const char *name, int size) { return {name, ColumnType::Text, size}; }
constexpr TableColumn Memo(const char *name) { return {name, ColumnType::Memo}; }
constexpr TableColumn Blob(const char *name) { return {name, ColumnType::Blob}; }
constexpr TableColumn Guid(const char *name) { return {name, ColumnType::Guid, 38}; }

constexpr TableColumn OrNull(TableColumn c) { c.null = true; return c; }                       // OrNull(Int("UnitID"))
constexpr TableColumn FromZero(TableColumn c) { c.null = c.fromZero = true; return c; }        // FromZero(Int("ParentKeyID"))
constexpr TableColumn Key(TableColumn c, int firstID = 10000) { c.key = true; c.firstID = firstID; return c; }
constexpr TableColumn Ref(TableColumn c, const char *table) { c.table = table; return c; }     // Ref(Int("PatientID"), "Patient")

// A Ref whose row is part of a copy of the casebook, since the same number at the other clinic is another patient's file or sound. The
// receiver adds the row; its column DataRowID, if it has one, gets the new record. Carried(Int("ContentID"), "DocumentContent")
constexpr TableColumn Carried(TableColumn c, const char *table) { c.carries = Carries::Content; return Ref(c, table); }
// The same for a register of pictures. The receiver takes a row of its own register with the same blobs, or adds one that is not Active.
constexpr TableColumn CarriedPicture(TableColumn c, const char *table) { c.carries = Carries::Picture; return Ref(c, table); }

// constexpr Table vaccine{"Vaccine", {Key(Int("VaccineID")), Text("Name", 50), Ref(OrNull(Int("UnitID")), "Unit")}, {"Name", "UnitID, Name"}};
struct Table {
    const char *name;
    std::initializer_list<TableColumn> columns;         // the key stands first
    std::initializer_list<const char *> indexes = {};   // besides that of the key; "unique EID WHERE EID <> ''" lets no value in twice
    bool grows = false;                                 // its size grows with the patients, although no column points to one
};

class Call;

// A table of further rows of a record. Its key is (DataRowID, Version, key), and "columns" are the others.
struct ChildTable {
    const char *name;
    const char *key;
    std::span<const TableColumn> columns;
    int firstID = 10000;                                // 0: the caller numbers the rows
    std::initializer_list<const char *> indexes = {};   // as those of a Table
    const char *keyPicture = nullptr;                   // the key is the number of a CarriedPicture of this table; with firstID 0
};

// A kind of versioned record of a casebook. Its table holds the key (DataRowID, Version) and its own columns; what all records
// have in common stands in DataRow and DataRowVersion.
struct RecordClass {
    int number;                                         // a RecordClassNumber
    const char *table;
    const char *classID = "";                           // the name under which IDRFacade serves it
    ErrorNumber canceledError = erUndefined;            // raised when the record is discontinued a second time
    std::span<const TableColumn> columns;
    std::span<const ChildTable> children = {};
    std::initializer_list<const char *> indexes = {};   // as those of a Table
    void (*mayDelete)(Call &call, DataRowID id) = nullptr;      // throws when the record has to stay
    void (*maySave)(Call &call, DataRowID id, int version) = nullptr;       // throws when what has just been written must not stand
    // For a record that comes in another clinic's copy of the casebook, before it is saved.
    void (*importing)(Recordset &row) = nullptr;                // clears what is no concern of this clinic, such as "to be phoned in"
    // For classes with a single record in each casebook: adds the imported text to that record and answers its id, or none when there is none.
    DataRowID (*addImported)(Call &call, const Recordset &row, const QString &origin) = nullptr;
    // For classes whose unfinished records are listed for a whole unit: whether a record with these fields is unfinished. The statement of the
    // list must ask for r.Unfinished = 1, or it reads ten years of finished records.
    bool (*isUnfinished)(const std::function<QVariant(const QString &field)> &value) = nullptr;
    // The records hold for the person: when a patient is registered twice, and so has two casebooks, they are listed in both.
    bool ofPerson = false;

    constexpr int Module() const { return number / 10; }
};

// Rows with versions that are no records of a casebook; see VersionedRows. The table holds the newest version: key (a GUID), version,
// these columns, Deleted, CreatedBy, Created. Former versions stand in a second table, with "History" behind the name.
struct VersionedTable {
    const char *name;
    const char *key;
    const char *version = "Version";
    std::span<const TableColumn> columns;
    std::initializer_list<const char *> indexes = {};
    std::span<const Table> children = {};               // rows below each version; key and version are put before their own keys
    LinkKind links = lkNone;
    bool createdAsSent = false;                         // Created and CreatedBy are stored as the client sends them
    void (*mayRead)(Call &call, const Recordset &row) = nullptr;        // mayRead and maySave throw when the caller may not
    void (*maySave)(Call &call, const Recordset &before, const Recordset &now) = nullptr;       // after writing; "before" is empty for a new row
};

QString FieldName(const TableColumn &column);           // "Order" of "Order_": a name that the stores keep for themselves

class Store;

// A change of stored rows, beyond new tables and columns. Each step runs once, in the order of its area; a new store only notes the steps
// as done. Steps of a released version are never edited.
struct SchemaStep {
    const char *area;
    int number;                                         // 1, 2, ... within the area
    void (*run)(Store &store);
};

// All tables by name, as the store creates and reads them.
struct TableInfo {
    QString name;
    QList<TableColumn> columns;
    QStringList indexes;
    bool grows = false;

    const TableColumn *Find(const QString &column) const;  // without regard to case; "Order" finds "Order_"
    const TableColumn *Counter() const;                 // the key, when new rows are numbered by the store
};

class Schema {
public:
    void Add(const Table &table);
    void Add(const RecordClass &type);
    void Add(const VersionedTable &table);
    void Add(const SchemaStep &step) { steps_ << step; }
    const TableInfo *Find(const QString &name) const;      // without regard to case
    const TableInfo &Get(const QString &name) const;       // the same, but a missing table is a fault of the program
    const TableColumn *Counter(const QString &key) const;  // that gives new rows this key; tables can share it
    const std::vector<TableInfo> &Tables() const { return tables_; }
    const QList<SchemaStep> &Steps() const { return steps_; }
    const QList<int> &ClassesOfPerson() const { return ofPerson_; }     // the numbers of the record classes that are ofPerson

private:
    void Add(TableInfo table);
    std::vector<TableInfo> tables_;                     // in the order of their declaration
    QHash<QString, int> numbers_;
    QList<SchemaStep> steps_;
    QList<int> ofPerson_;
};
