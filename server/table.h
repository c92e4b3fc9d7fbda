#pragma once
#include "core/facade/errors.h"
#include "server/numbers.h"

// How tables are declared. Everything here is constexpr: a declaration in a static object would be read before it is made.

enum class ColumnType { Int, Bool, Real, Money, Time, Day, Text, Memo, Blob, Guid };

enum class Carries { Nothing, Content, Picture };

struct TableColumn {
    const char *name = nullptr;
    ColumnType type = ColumnType::Text;
    int size = 0;                       // of a text: what an editor lets in
    bool null = false;                  // numbers only; all other types may always be null
    bool key = false;
    int firstID = 0;                    // of a key: new rows take it from a counter that begins here
    const char *table = nullptr;        // the table it points to
    bool fromZero = false;              // 0 is the first of its numbers and not "none"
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

// A Ref whose row goes along in a copy of the casebook: at the other clinic the number would name another patient's file or sound. The
// row is added there; a column DataRowID in it gets the record. Carried(Int("ContentID"), "DocumentContent")
constexpr TableColumn Carried(TableColumn c, const char *table) { c.carries = Carries::Content; return Ref(c, table); }
// The same for a register of pictures: a row that has the same blobs there is taken, else one is added that is not Active.
constexpr TableColumn CarriedPicture(TableColumn c, const char *table) { c.carries = Carries::Picture; return Ref(c, table); }

// constexpr Table vaccine{"Vaccine", {Key(Int("VaccineID")), Text("Name", 50), Ref(OrNull(Int("UnitID")), "Unit")}, {"Name", "UnitID, Name"}};
struct Table {
    const char *name;
    std::initializer_list<TableColumn> columns;         // the key stands first
    std::initializer_list<const char *> indexes = {};   // besides that of the key; "unique EID WHERE EID <> ''" lets no value in twice
    bool grows = false;                                 // with the patients, although none of its columns leads to one
};

class Call;

// A table of further rows of a record. Its key is (DataRowID, Version, key); the columns are what comes after.
struct ChildTable {
    const char *name;
    const char *key;
    std::span<const TableColumn> columns;
    int firstID = 10000;                                // 0: whoever saves the rows numbers them
    std::initializer_list<const char *> indexes = {};   // as those of a Table
    const char *keyPicture = nullptr;                   // the key is the number of a CarriedPicture of this table; with firstID 0
};

// A kind of versioned record of a casebook. Its table holds the key (DataRowID, Version) and its own columns; what all records
// have in common stands in DataRow and DataRowVersion.
struct RecordClass {
    int number;                                         // a RecordClassNumber
    const char *table;
    const char *classID = "";                           // the name under which IDRFacade serves it
    ErrorNumber canceledError = erUndefined;            // raised when it is discontinued already
    std::span<const TableColumn> columns;
    std::span<const ChildTable> children = {};
    std::initializer_list<const char *> indexes = {};   // as those of a Table
    void (*mayDelete)(Call &call, DataRowID id) = nullptr;      // throws when the record has to stay
    void (*maySave)(Call &call, DataRowID id, int version) = nullptr;       // throws when what has just been written must not stand
    // For a record that comes in another clinic's copy of the casebook, before it is saved.
    void (*importing)(Recordset &row) = nullptr;                // changes what must not hold here, such as "to be phoned in"
    // Of a class with one record to a casebook: adds the new one to that and answers its id; none when there is no such record yet.
    DataRowID (*addImported)(Call &call, const Recordset &row, const QString &origin) = nullptr;
    // Of a class whose unfinished records are listed for a whole unit: whether one is, by its fields. The statement of that list asks for
    // r.Unfinished = 1, or it reads ten years of finished ones.
    bool (*isUnfinished)(const std::function<QVariant(const QString &field)> &value) = nullptr;
    // A patient who is registered twice has two casebooks. Such records hold for him whichever of them they stand in, and are listed in both.
    bool ofPerson = false;

    constexpr int Module() const { return number / 10; }
};

// Rows with versions that are no records of a casebook; see VersionedRows. The table holds the newest version: key (a GUID), version,
// these columns, Deleted, CreatedBy, Created. The former ones stand in a table of the same name with "History" behind it.
struct VersionedTable {
    const char *name;
    const char *key;
    const char *version = "Version";
    std::span<const TableColumn> columns;
    std::initializer_list<const char *> indexes = {};
    std::span<const Table> children = {};               // rows below each version; key and version are put before their own keys
    LinkKind links = lkNone;
    bool createdAsSent = false;                         // Created and CreatedBy are the documentation's, and count where they were written
    void (*mayRead)(Call &call, const Recordset &row) = nullptr;        // both functions throw when the caller may not
    void (*maySave)(Call &call, const Recordset &before, const Recordset &now) = nullptr;       // after writing; no row before a new one
};

QString FieldName(const TableColumn &column);           // "Order" of "Order_": a name that the stores keep for themselves

class Store;

// A change that creating tables and adding columns cannot do. Each runs once, in the order of its area; those of a released version
// are never edited. A new store has them noted without running them.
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
    const TableColumn *Counter() const;                 // the key, when new rows get it from its counter
};

class Schema {
public:
    void Add(const Table &table);
    void Add(const RecordClass &type);
    void Add(const VersionedTable &table);
    void Add(const SchemaStep &step) { steps_ << step; }
    const TableInfo *Find(const QString &name) const;      // without regard to case
    const TableInfo &Get(const QString &name) const;       // the same, but a missing table is a fault of the program
    const TableColumn *Counter(const QString &key) const;  // which new rows take their key from; tables can share one
    const std::vector<TableInfo> &Tables() const { return tables_; }
    const QList<SchemaStep> &Steps() const { return steps_; }

private:
    void Add(TableInfo table);
    std::vector<TableInfo> tables_;                     // in the order of their declaration
    QHash<QString, int> numbers_;
    QList<SchemaStep> steps_;
};
