#pragma once
#include "core/base/datetime.h"
#include "core/base/error.h"
#include "core/base/ids.h"

enum class FieldType { String, Memo, Integer, SmallInt, Double, Currency, Boolean, DateTime, Blob, Guid };
enum class RowState { Untouched, New, Changed, Deleted };

struct FieldDef {
    QString name;
    FieldType type = FieldType::String;
    int size = 0;                       // of a String: the longest text an editor lets in; longer stored texts stay whole
    bool operator==(const FieldDef &) const = default;
};

class RecordsetError : public Error {
public:
    using Error::Error;
};

// A field by name or by number. A name is looked up at each use; in loops take the number once with Recordset::Field.
class FieldKey {
public:
    constexpr FieldKey(int number) : number_(number) {}
    FieldKey(const char *name) : name_(name) {}
    FieldKey(const QString &name) : text_(&name) {}
    int In(const class Recordset &rows) const;      // throws RecordsetError for an unknown name

private:
    int number_ = -1;
    const char *name_ = nullptr;
    const QString *text_ = nullptr;
};

// The data carrier of every server call: typed fields, rows, the changes made to them, and a view with filter, sort and current row.
// A copy shares fields and rows but has a view of its own, so a function that walks through its copy does not move the caller's row.
// Clone() copies the rows as well.
class Recordset {
public:
    Recordset();                                            // closed: no fields, no rows
    explicit Recordset(const QList<FieldDef> &fields);
    Recordset(const Recordset &other);
    Recordset(Recordset &&) noexcept;
    Recordset &operator=(const Recordset &other);
    Recordset &operator=(Recordset &&) noexcept;
    ~Recordset();

    bool IsOpen() const;
    void Close();
    Recordset Clone() const;                                // own rows with the same states

    // Fields
    const QList<FieldDef> &Fields() const;
    int FieldCount() const;
    int FindField(QStringView name) const;                  // without regard to case; -1 when there is none
    int Field(QStringView name) const;                      // the same, but throws RecordsetError
    bool HasField(QStringView name) const { return FindField(name) >= 0; }
    void AddField(const FieldDef &field);                   // only while there are no rows

    // The current row. An empty view, or a place before the first or after the last row, reads as all null.
    QVariant Value(FieldKey field) const;                   // invalid for null; DateTime travels as QVariant of DateTime
    bool IsNull(FieldKey field) const;
    QString Text(FieldKey field) const;                     // any type as text; dates in the short form
    int Int(FieldKey field) const;
    double Double(FieldKey field) const;
    bool Bool(FieldKey field) const;
    DateTime Date(FieldKey field) const;                    // EmptyDate for null
    QByteArray Bytes(FieldKey field) const;
    template<class ID> ID Get(FieldKey field) const         // rows.Get<PatientID>("PatientID")
    {
        static_assert(!std::is_same_v<ID, DateTime> && !std::is_floating_point_v<ID>, "An afternoon would be rounded to the next day: use Date or Double");
        return ID(Int(field));
    }

    // Writing needs Edit, Append or Insert; without one the row goes into edit state by itself and is posted by the next move.
    // A written field is marked, also when the value stayed the same. A null QString is stored as an empty text: only Clear gives null.
    void Set(FieldKey field, const QVariant &value);        // converts to the field's type, throws RecordsetError when it cannot
    void Set(FieldKey field, DateTime value);               // EmptyDate clears the field
    void Set(FieldKey field, QDate value) { Set(field, DateTime(value)); }
    void Set(FieldKey field, const char *text) { Set(field, QVariant(QString::fromUtf8(text))); }
    // Without this a literal 0 would be taken for a text.
    template<class T> requires std::is_arithmetic_v<T> void Set(FieldKey field, T value) { Set(field, QVariant::fromValue(value)); }
    template<class Tag> void Set(FieldKey field, Id<Tag> id) { Set(field, QVariant(id.value)); }
    void Clear(FieldKey field);
    void Edit();                                            // an empty recordset gets a new row
    void Append();
    void Insert();                                          // before the current row
    void Post();
    void Cancel();
    void Delete();                                          // the row leaves the view and still travels; a new row vanishes.
                                                            // The next row becomes the current one, after the last row the one before
    bool IsEditing() const;

    // Moving through the view
    void First();
    void Next();
    void Prior();
    void Last();
    bool Eof() const;
    bool Bof() const;
    bool IsEmpty() const { return RecordCount() == 0; }
    int RecordCount() const;                                // rows in the view
    int RecNo() const;                                      // place in the view, from 1; 0 without a current row
    void MoveTo(int recNo);
    bool Locate(const QString &fields, const QVariantList &values, bool ignoreCase = false);    // several fields joined by ";"
    bool Locate(const QString &field, const QVariant &value, bool ignoreCase = false) { return Locate(field, QVariantList{value}, ignoreCase); }
    template<class Tag> bool Locate(const QString &field, Id<Tag> id) { return Locate(field, QVariantList{id.value}); }

    // Filter and sort of this view. Both filters act only while filtering is on. A change of the view goes to its first row.
    void SetFilter(const QString &text);                    // throws RecordsetError when it cannot be read
    QString Filter() const;
    void SetFiltered(bool on);
    bool Filtered() const;
    void SetOnFilterRecord(std::function<bool(const Recordset &)> accept);
    void SetSort(const QString &text);                      // "DataDate DESC, Name"; empty restores the server's order
    QString Sort() const;
    void Refresh();                                         // applies them again: until then a changed or added row stays where it stands

    // Pending changes, for the server and for tests; rows are counted over the whole table, in their own order.
    int RowCount() const;
    RowState State(int row) const;
    RowState State() const;                                 // of the current row
    bool IsWritten(int row, int field) const;
    QVariant ValueAt(int row, int field) const;
    bool HasChanges() const;
    void AcceptChanges();                                   // what stands there is as stored: deleted rows go, marks are cleared
    void SetModifiedOnly(bool on);                          // only new, changed and deleted rows travel

    // Filling in one go, without marks: a row of values in field order.
    void AddRow(QVariantList values);

    // The form in which recordsets are stored and sent between programs.
    QByteArray Save() const;
    static Recordset Load(const QByteArray &data);

private:
    struct Row;
    struct Table;
    struct View;
    Table &Opened() const;
    View &Seen() const;                                     // with what other copies have added and deleted
    const QVariant *Cell(int field) const;                  // none for null
    Row &Current();
    bool Accepts(int place) const;
    void Rearrange();
    void AddNew(bool before);

    std::shared_ptr<Table> table_;                          // none while closed
    mutable std::unique_ptr<View> view_;
    friend class FieldKey;
};

// A text as it must stand in a filter: in single quotes, inner quotes doubled. Every value from outside goes through here.
QString FilterValue(const QString &text);

void CopyFieldDefs(Recordset &target, const Recordset &source, const QStringList &names);
void CopyFieldValues(Recordset &target, const Recordset &source, const QStringList &names);
void DeleteAllRecords(Recordset &rows);
void SetFieldAsString(Recordset &rows, FieldKey field, const QString &text, bool clearWhenEmpty);
void SetFieldAsVariant(Recordset &rows, FieldKey field, const QVariant &value, bool null);
QString BlobFieldToBase64(const Recordset &rows, FieldKey field);
void StringToBlobField(const QString &text, Recordset &rows, FieldKey field);
