#include "core/base/recordset.h"
#include "core/base/ansi.h"
#include "core/base/recordvalue.h"

using namespace recordset;

namespace {
// The fields that were found last, by the address of the literal: in a loop only the first search takes time.
struct Remembered {
    const char *name = nullptr;
    int field = -1;
};
}

struct Recordset::Row {
    QVariantList values;
    RowState state = RowState::Untouched;
    bool gone = false;                      // a new row that was deleted, or a deleted one that the server has taken
    QBitArray written;
};

struct Recordset::Table {
    QList<FieldDef> fields;
    QByteArrayList names;                   // lower case
    std::deque<Row> rows;                   // rows are never moved or removed, since the views of all copies point to them
    std::vector<int> order;
    int changes = 0, removals = 0;
    int inserted = -1;                      // the last row that was not put at the end
    bool modifiedOnly = false;
    mutable std::array<Remembered, 64> remembered;

    int Find(const char *name) const
    {
        Remembered &last = remembered[(quintptr(name) ^ quintptr(name) >> 6) % remembered.size()];
        if (last.name != name || qstricmp(name, names[last.field].constData()) != 0) {
            const int found = int(names.indexOf(QByteArray(name).toLower()));
            if (found < 0)
                return -1;
            last = {name, found};
        }
        return last.field;
    }

    int Add(QVariantList values, RowState state, std::vector<int>::iterator before)
    {
        if (before != order.end())
            inserted = int(rows.size());
        order.insert(before, int(rows.size()));
        rows.push_back({std::move(values), state, false, {}});
        ++changes;
        return int(rows.size()) - 1;
    }

    void Remove(int place)
    {
        Row &row = rows[place];
        if (row.state == RowState::New) {
            row = {.gone = true};
            order.erase(std::find(order.rbegin(), order.rend(), place).base() - 1);
        } else {
            row.state = RowState::Deleted;
        }
        ++changes;
        ++removals;
    }

    bool Shows(int place) const { return !rows[place].gone && rows[place].state != RowState::Deleted; }
};

struct Recordset::View {
    std::vector<int> rows;                  // places in Table::rows
    int current = 0;                        // -1 before the first row, the number of rows after the last
    bool gap = false;                       // another copy has deleted the current row, and "current" is the row behind it
    int changes = 0, removals = 0;          // the changes of the table that this view has taken over
    size_t seen = 0;

    QString filter, sort;
    bool filtered = false;
    Test test;
    std::function<bool(const Recordset &)> accept;

    bool editing = false;
    Row before;                             // what Cancel brings back
    bool added = false;                     // Cancel takes the row away ...
    int from = 0;                           // ... and goes back to where the user came from

    bool HasRow() const { return !gap && current >= 0 && current < int(rows.size()); }
};

int FieldKey::In(const Recordset &rows) const
{
    if (text_)
        return rows.Field(*text_);
    if (name_) {
        const int found = rows.Opened().Find(name_);
        if (found < 0)
            throw RecordsetError(QString("Field '%1' not found").arg(QString::fromUtf8(name_)));
        return found;
    }
    if (number_ < 0 || number_ >= rows.FieldCount())
        throw RecordsetError(QString("There is no field number %1").arg(number_));
    return number_;
}

Recordset::Recordset() = default;

Recordset::Recordset(const QList<FieldDef> &fields)
{
    table_ = std::make_shared<Table>();
    for (const FieldDef &field : fields)
        AddField(field);
}

Recordset::Recordset(const Recordset &other) : table_(other.table_)
{
    if (!other.view_)
        return;
    view_ = std::make_unique<View>(*other.view_);
    view_->editing = false;
    view_->before = {};
}

Recordset::Recordset(Recordset &&) noexcept = default;
Recordset &Recordset::operator=(Recordset &&) noexcept = default;
Recordset::~Recordset() = default;

Recordset &Recordset::operator=(const Recordset &other)
{
    return *this = Recordset(other);
}

bool Recordset::IsOpen() const
{
    return table_ != nullptr;
}

void Recordset::Close()
{
    *this = Recordset();
}

Recordset Recordset::Clone() const
{
    Recordset clone(*this);
    if (table_)
        clone.table_ = std::make_shared<Table>(*table_);
    return clone;
}

Recordset::Table &Recordset::Opened() const
{
    if (!table_)
        throw RecordsetError("The recordset is closed");
    return *table_;
}

Recordset::View &Recordset::Seen() const
{
    if (!view_)
        view_ = std::make_unique<View>();
    View &view = *view_;
    if (!table_ || view.changes == table_->changes)
        return view;
    if (view.removals != table_->removals) {
        const auto current = view.rows.begin() + std::clamp(view.current, 0, int(view.rows.size()));
        const int before = int(std::count_if(view.rows.begin(), current, [&](int place) { return table_->Shows(place); }));
        if (view.HasRow() && !table_->Shows(*current))
            view.gap = true;
        if (view.current > 0)
            view.current = before;
        std::erase_if(view.rows, [&](int place) { return !table_->Shows(place); });
        view.removals = table_->removals;
    }
    view.changes = table_->changes;
    const bool inserted = table_->inserted >= int(view.seen);
    for (; view.seen < table_->rows.size(); ++view.seen)
        if (table_->Shows(int(view.seen)) && Accepts(int(view.seen)))
            view.rows.push_back(int(view.seen));
    if (inserted && view.sort.isEmpty()) {
        const int current = view.HasRow() ? view.rows[view.current] : -1;
        std::vector<bool> shown(table_->rows.size());
        for (int place : view.rows)
            shown[place] = true;
        view.rows.clear();
        std::copy_if(table_->order.begin(), table_->order.end(), std::back_inserter(view.rows), [&](int place) { return shown[place]; });
        if (current >= 0)
            view.current = int(std::find(view.rows.begin(), view.rows.end(), current) - view.rows.begin());
    }
    return view;
}

bool Recordset::Accepts(int place) const
{
    const View &view = *view_;
    if (!view.filtered)
        return true;
    if (view.test && !view.test(table_->rows[place].values))
        return false;
    if (!view.accept)
        return true;
    Recordset probe;
    probe.table_ = table_;
    probe.view_ = std::make_unique<View>();
    probe.view_->rows = {place};
    probe.view_->seen = table_->rows.size();
    probe.view_->changes = table_->changes;
    probe.view_->removals = table_->removals;
    return view.accept(probe);
}

const QList<FieldDef> &Recordset::Fields() const
{
    static const QList<FieldDef> none;
    return table_ ? table_->fields : none;
}

int Recordset::FieldCount() const
{
    return int(Fields().size());
}

int Recordset::FindField(QStringView name) const
{
    const QList<FieldDef> &fields = Fields();
    for (int i = 0; i < fields.size(); ++i)
        if (fields[i].name.size() == name.size() && name.compare(fields[i].name, Qt::CaseInsensitive) == 0)
            return i;
    return -1;
}

int Recordset::Field(QStringView name) const
{
    Opened();
    const int found = FindField(name);
    if (found < 0)
        throw RecordsetError(QString("Field '%1' not found").arg(name));
    return found;
}

void Recordset::AddField(const FieldDef &field)
{
    if (!table_)
        table_ = std::make_shared<Table>();
    if (!table_->rows.empty())
        throw RecordsetError("Fields can only be added while there are no rows");
    if (HasField(field.name))
        throw RecordsetError(QString("Field '%1' already exists").arg(field.name));
    table_->fields << field;
    table_->names << field.name.toUtf8().toLower();
}

const QVariant *Recordset::Cell(int field) const
{
    const View &view = Seen();
    if (!view.HasRow())
        return nullptr;
    const QVariant &value = table_->rows[view.rows[view.current]].values[field];
    return value.isValid() ? &value : nullptr;
}

QVariant Recordset::Value(FieldKey field) const
{
    const QVariant *cell = Cell(field.In(*this));
    return cell ? *cell : QVariant();
}

bool Recordset::IsNull(FieldKey field) const
{
    return !Cell(field.In(*this));
}

QString Recordset::Text(FieldKey field) const
{
    const int number = field.In(*this);
    const QVariant *cell = Cell(number);
    return cell ? ToText(table_->fields[number].type, *cell) : QString();
}

int Recordset::Int(FieldKey field) const
{
    const int number = field.In(*this);
    const QVariant *cell = Cell(number);
    return cell ? To<int>(FieldType::Integer, table_->fields[number], *cell) : 0;
}

double Recordset::Double(FieldKey field) const
{
    const int number = field.In(*this);
    const QVariant *cell = Cell(number);
    return cell ? To<double>(FieldType::Double, table_->fields[number], *cell) : 0;
}

bool Recordset::Bool(FieldKey field) const
{
    const int number = field.In(*this);
    const QVariant *cell = Cell(number);
    return cell && To<bool>(FieldType::Boolean, table_->fields[number], *cell);
}

DateTime Recordset::Date(FieldKey field) const
{
    const int number = field.In(*this);
    const QVariant *cell = Cell(number);
    return cell ? To<DateTime>(FieldType::DateTime, table_->fields[number], *cell) : EmptyDate;
}

QByteArray Recordset::Bytes(FieldKey field) const
{
    const int number = field.In(*this);
    const QVariant *cell = Cell(number);
    return cell ? To<QByteArray>(FieldType::Blob, table_->fields[number], *cell) : QByteArray();
}

Recordset::Row &Recordset::Current()
{
    View &view = Seen();
    if (!view.HasRow())
        throw RecordsetError("There is no current row");
    return table_->rows[view.rows[view.current]];
}

// Writes the row itself, and keeps its former content for Cancel. So a save finds all changes, also without Post.
void Recordset::Set(FieldKey field, const QVariant &value)
{
    const int number = field.In(*this);
    QVariant converted = Converted(table_->fields[number], value);
    Edit();
    Row &row = Current();
    row.values[number] = std::move(converted);
    if (row.state == RowState::Untouched)
        row.state = RowState::Changed;
    if (row.written.isEmpty())
        row.written.resize(table_->fields.size());
    row.written.setBit(number);
}

void Recordset::Set(FieldKey field, DateTime value)
{
    Set(field, value.IsEmpty() ? QVariant() : QVariant::fromValue(value));
}

void Recordset::Clear(FieldKey field)
{
    Set(field, QVariant());
}

void Recordset::Edit()
{
    Opened();
    View &view = Seen();
    if (view.editing && view.HasRow())
        return;
    if (view.rows.empty())
        return Append();
    view.before = Current();
    view.added = false;
    view.editing = true;
}

void Recordset::AddNew(bool before)
{
    Table &table = Opened();
    Post();
    View &view = Seen();
    view.from = view.current;
    if (!before || !view.HasRow())
        view.current = int(view.rows.size());
    const auto next = view.current < int(view.rows.size()) ? std::find(table.order.begin(), table.order.end(), view.rows[view.current])
                                                           : table.order.end();
    const int place = table.Add(QVariantList(table.fields.size()), RowState::New, next);
    view.rows.insert(view.rows.begin() + view.current, place);      // also when the filter would hide the row, since it is being written
    view.changes = table.changes;
    view.seen = table.rows.size();
    view.gap = false;
    view.editing = view.added = true;
}

void Recordset::Append()
{
    AddNew(false);
}

void Recordset::Insert()
{
    AddNew(true);
}

void Recordset::Post()
{
    if (!view_)
        return;
    view_->editing = false;
    view_->before = {};
}

void Recordset::Cancel()
{
    if (!IsEditing())
        return;
    View &view = *view_;
    if (view.added) {
        Delete();
        view.current = view.from;
        return;
    }
    if (view.HasRow())
        Current() = view.before;
    Post();
}

void Recordset::Delete()
{
    Current();
    View &view = *view_;
    Post();
    table_->Remove(view.rows[view.current]);
    view.rows.erase(view.rows.begin() + view.current);
    if (view.current == int(view.rows.size()) && view.current > 0)
        --view.current;
    view.changes = table_->changes;
    view.removals = table_->removals;
}

bool Recordset::IsEditing() const
{
    return view_ && Seen().editing;
}

void Recordset::First()
{
    MoveTo(1);
}

void Recordset::Next()
{
    const View &view = Seen();
    MoveTo(view.current + (view.gap ? 1 : 2));
}

void Recordset::Prior()
{
    MoveTo(Seen().current);
}

void Recordset::Last()
{
    MoveTo(RecordCount());
}

bool Recordset::Eof() const
{
    const View &view = Seen();
    return view.rows.empty() || (!view.gap && view.current >= int(view.rows.size()));
}

bool Recordset::Bof() const
{
    const View &view = Seen();
    return view.rows.empty() || view.current < 0;
}

int Recordset::RecordCount() const
{
    return int(Seen().rows.size());
}

int Recordset::RecNo() const
{
    const View &view = Seen();
    return view.HasRow() ? view.current + 1 : 0;
}

void Recordset::MoveTo(int recNo)
{
    View &view = Seen();
    Post();
    view.current = std::clamp(recNo - 1, -1, int(view.rows.size()));
    view.gap = false;
}

bool Recordset::Locate(const QString &fields, const QVariantList &values, bool ignoreCase)
{
    const QStringList names = fields.split(';');
    if (names.size() != values.size())
        throw RecordsetError(QString("%1 values for the fields %2").arg(values.size()).arg(fields));
    std::vector<std::pair<int, QVariant>> wanted;
    bool possible = true;
    for (int i = 0; i < names.size(); ++i) {
        const int field = Field(names[i].trimmed());
        try {
            wanted.emplace_back(field, Converted(table_->fields[field], values[i]));
        } catch (const RecordsetError &) {
            possible = false;       // no field of this type can hold such a value
        }
    }
    if (!possible)
        return false;
    const View &view = Seen();
    for (int i = 0; i < int(view.rows.size()); ++i) {
        const QVariantList &row = table_->rows[view.rows[i]].values;
        if (std::all_of(wanted.begin(), wanted.end(), [&](const auto &each) {
                return IsSame(table_->fields[each.first].type, row[each.first], each.second, ignoreCase); })) {
            MoveTo(i + 1);
            return true;
        }
    }
    return false;
}

// Goes to the first row: callers that filter or sort count on that.
void Recordset::Rearrange()
{
    Refresh();
    First();
}

void Recordset::SetFilter(const QString &text)
{
    Test test = ReadFilter(text, *this);
    Seen().filter = text;
    view_->test = std::move(test);
    if (view_->filtered)
        Rearrange();
}

QString Recordset::Filter() const
{
    return Seen().filter;
}

void Recordset::SetFiltered(bool on)
{
    if (Seen().filtered == on)
        return;
    view_->filtered = on;
    Rearrange();
}

bool Recordset::Filtered() const
{
    return Seen().filtered;
}

void Recordset::SetOnFilterRecord(std::function<bool(const Recordset &)> accept)
{
    Seen().accept = std::move(accept);
    if (view_->filtered)
        Rearrange();
}

void Recordset::SetSort(const QString &text)
{
    ReadSort(text, *this);
    Seen().sort = text.trimmed();
    Rearrange();
}

QString Recordset::Sort() const
{
    return Seen().sort;
}

void Recordset::Refresh()
{
    if (!table_)
        return;
    View &view = Seen();
    Post();
    const int current = view.HasRow() ? view.rows[view.current] : -1;
    std::vector<int> rows;
    rows.reserve(table_->order.size());
    for (int place : table_->order)
        if (table_->Shows(place) && Accepts(place))
            rows.push_back(place);
    if (!view.sort.isEmpty()) {
        std::vector<const QVariantList *> values;
        values.reserve(rows.size());
        for (int place : rows)
            values.push_back(&table_->rows[place].values);
        std::vector<int> sorted;
        sorted.reserve(rows.size());
        for (int i : Sorted(ReadSort(view.sort, *this), table_->fields, values))
            sorted.push_back(rows[i]);
        rows = std::move(sorted);
    }
    view.rows = std::move(rows);
    // The current row stays, or becomes the first one when the filter hides it.
    const auto found = std::find(view.rows.begin(), view.rows.end(), current);
    view.current = found == view.rows.end() ? 0 : int(found - view.rows.begin());
    view.gap = false;
}

int Recordset::RowCount() const
{
    return table_ ? int(table_->order.size()) : 0;
}

RowState Recordset::State(int row) const
{
    return Opened().rows[table_->order.at(row)].state;
}

RowState Recordset::State() const
{
    const View &view = Seen();
    return view.HasRow() ? table_->rows[view.rows[view.current]].state : RowState::Untouched;
}

bool Recordset::IsWritten(int row, int field) const
{
    const QBitArray &written = Opened().rows[table_->order.at(row)].written;
    return field >= 0 && field < written.size() && written.testBit(field);
}

QVariant Recordset::ValueAt(int row, int field) const
{
    return Opened().rows[table_->order.at(row)].values.value(field);
}

bool Recordset::HasChanges() const
{
    return table_ && std::any_of(table_->order.begin(), table_->order.end(),
                                 [this](int place) { return table_->rows[place].state != RowState::Untouched; });
}

void Recordset::AcceptChanges()
{
    if (!table_)
        return;
    Post();
    std::erase_if(table_->order, [this](int place) {
        Row &row = table_->rows[place];
        if (row.state == RowState::Deleted)
            row = {.gone = true};
        row.state = RowState::Untouched;
        row.written.clear();
        return row.gone;
    });
}

void Recordset::SetModifiedOnly(bool on)
{
    Opened().modifiedOnly = on;
}

void Recordset::AddRow(QVariantList values)
{
    Table &table = Opened();
    if (values.size() > table.fields.size())
        throw RecordsetError("The row has more values than there are fields");
    values.resize(table.fields.size());
    for (int i = 0; i < values.size(); ++i)
        if (!Holds(table.fields[i].type, std::as_const(values)[i]))
            values[i] = Converted(table.fields[i], values[i]);
    table.Add(std::move(values), RowState::Untouched, table.order.end());
}

namespace {
constexpr quint32 savedMark = 0x5A525331;       // "ZRS1"
}

QByteArray Recordset::Save() const
{
    const Table &table = Opened();
    Writer out;
    out.Put(savedMark);
    out.Put(int(table.fields.size()));
    for (const FieldDef &field : table.fields) {
        out.Put(field.name.toUtf8());
        out.Put(int(field.type));
        out.Put(field.size);
    }
    for (int place : table.order) {
        const Row &row = table.rows[place];
        if (table.modifiedOnly && row.state == RowState::Untouched)
            continue;
        out.Put(char(row.state));
        out.Put(QByteArray(row.written.bits(), (row.written.size() + 7) / 8));
        for (int i = 0; i < row.values.size(); ++i)
            out.Put(table.fields[i].type, row.values[i]);
    }
    return out.Data();
}

Recordset Recordset::Load(const QByteArray &data)
{
    const auto check = [](bool valid) {
        if (!valid)
            throw RecordsetError("The stored recordset is damaged");
    };
    Reader in(data);
    check(in.Get<quint32>() == savedMark);
    Recordset rows{QList<FieldDef>()};
    for (int count = in.Get<int>(); count > 0; --count) {
        const QString name = QString::fromUtf8(in.GetBytes());
        const int type = in.Get<int>();
        check(type >= 0 && type <= int(FieldType::Guid));
        rows.AddField({name, FieldType(type), in.Get<int>()});
    }
    Table &table = *rows.table_;
    const qsizetype count = table.fields.size();
    while (!in.AtEnd()) {
        const char state = in.Get<char>();
        const QByteArrayView written = in.GetBytes();
        check(state >= 0 && state <= char(RowState::Deleted) && (written.isEmpty() || written.size() == (count + 7) / 8));
        QVariantList values;
        values.reserve(count);
        for (const FieldDef &field : table.fields)
            values.push_back(in.GetValue(field.type));
        table.Add(std::move(values), RowState(state), table.order.end());
        if (!written.isEmpty())
            table.rows.back().written = QBitArray::fromBits(written.data(), count);
    }
    return rows;
}

void CopyFieldDefs(Recordset &target, const Recordset &source, const QStringList &names)
{
    for (const QString &name : names)
        target.AddField(source.Fields()[source.Field(name)]);
}

void CopyFieldValues(Recordset &target, const Recordset &source, const QStringList &names)
{
    if (!target.IsEditing())
        throw RecordsetError("The target is not being edited");
    for (const QString &name : names)
        target.Set(name, source.Value(name));
}

void DeleteAllRecords(Recordset &rows)
{
    for (rows.Last(); !rows.IsEmpty(); rows.Last())
        rows.Delete();
}

void SetFieldAsString(Recordset &rows, FieldKey field, const QString &text, bool clearWhenEmpty)
{
    if (clearWhenEmpty && text.isEmpty())
        rows.Clear(field);
    else
        rows.Set(field, text);
}

void SetFieldAsVariant(Recordset &rows, FieldKey field, const QVariant &value, bool null)
{
    rows.Set(field, null ? QVariant() : value);
}

QString BlobFieldToBase64(const Recordset &rows, FieldKey field)
{
    return QString::fromLatin1(rows.Bytes(field).toBase64());
}

void StringToBlobField(const QString &text, Recordset &rows, FieldKey field)
{
    rows.Set(field, QVariant(ToAnsi(text)));
}
