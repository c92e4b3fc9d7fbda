#include "server/datarows.h"
#include "server/messagenetwork.h"
#include "server/people.h"
#include "server/select.h"

namespace {
const char versionField[] = ", r.LastVersion", cancelFields[] = ", r.CancelDataRowID, r.CanceledBy, r.CanceledDate";

QString ClassFields(const RecordClass &type)
{
    QString fields;
    for (const TableColumn &column : type.columns)
        fields += QString(", c.") + column.name;
    return fields;
}

TSignState SignState(bool isSigned, bool draft)
{
    return isSigned ? ssSigned : draft ? ssDraft : ssWaiting;
}

int NeedField(const Recordset &rows, const char *name)
{
    const int field = rows.FindField(QString(name));
    if (field < 0)
        throw ServerError(erFieldMissing, name);
    return field;
}

// The further rows of a new record are all new, also those that were copied from another record.
Recordset AllNew(const Recordset &rows)
{
    Recordset copy(rows.Fields());
    for (int row = 0; row < rows.RowCount(); ++row) {
        if (rows.State(row) == RowState::Deleted)
            continue;
        copy.Append();
        for (int i = 0; i < rows.FieldCount(); ++i)
            if (const QVariant value = rows.ValueAt(row, i); value.isValid())
                copy.Set(i, value);
        copy.Post();
    }
    return copy;
}
}

// What is true of a record as a whole.
struct DataRows::Stored {
    DataRowID id, canceledBy;
    int version = 0;
    PatientID patient;
    CaseBookID casebook;
    UnitID unit;
    UserID owner;
    bool isDeleted = false, isVisible = false;
};

// The next version of a record: the written fields of a recordset's row, and the former version for the others.
struct DataRows::Content {
    const Recordset &rows;
    int row = 0;
    const Recordset *old = nullptr;

    bool IsWritten(const char *field) const
    {
        const int number = rows.FindField(QString(field));
        return number >= 0 && rows.IsWritten(row, number);
    }
    QVariant operator()(const QString &field) const
    {
        const int number = rows.FindField(field);
        if (number >= 0 && (!old || rows.IsWritten(row, number)))
            return rows.ValueAt(row, number);
        return old ? old->Value(field) : QVariant();
    }
};

QString DataRows::Visible(CaseBookID casebook, SqlValues &values, const char *owner, const char *isPrivate, const char *recordClass)
{
    if (casebook)
        call_.NeedRead(casebook);       // or an open list becomes empty without a word when the unit loses the right to the casebook
    values << patientAdministration << call_.unit << alRead << call_.unit << call_.user << call_.sessionID << casebook << casebook
           << SqlValue::List(call_.store.Tables().ClassesOfPerson());
    return QString("((r.JournalTypeID = ? OR EXISTS (SELECT 1 FROM UnitJournalType a WHERE a.UnitID = ? AND a.JournalTypeID = r.JournalTypeID AND a.AccessType >= ?)) "
                   "AND (r.UnitID = ? OR %1 = ? "
                   "OR (%2 = 0 AND EXISTS (SELECT 1 FROM JournalType j WHERE j.JournalTypeID = r.JournalTypeID AND j.UnitPrivate = 0)) "
                   "OR EXISTS (SELECT 1 FROM UnitView w WHERE w.SessionID = ? AND w.UnitID = r.UnitID AND w.Private = %2 "
                   "AND (w.JournalTypeID = ? OR ? = 0) AND ((%3 IN ? AND %4 = %5) OR (w.PatientID = r.PatientID "
                   "AND NOT EXISTS (SELECT 1 FROM CasebookAccess c WHERE c.AccessID = w.AccessID AND c.CloseDateTime IS NOT NULL))))))")
        .arg(owner, isPrivate, recordClass, fields::PersonOf("w"), fields::PersonOf("r"));
}

UserID DataRows::OwnerIfVisible(DataRowID id)
{
    SqlValues values{id};
    const QString visible = Visible({}, values);
    return UserID(call_.store.Value("SELECT r.OwnerID FROM DataRow r WHERE r.DataRowID = ? AND " + visible, values).toInt());
}

void DataRows::NeedVisible(DataRowID id)
{
    SqlValues values;
    const QString select = "SELECT CASE WHEN " + Visible({}, values) + " THEN 1 ELSE 0 END FROM DataRow r WHERE r.DataRowID = ?";
    const QVariant visible = call_.store.Value(select, values + SqlValues{id});
    if (!visible.isValid())
        throw ServerError(erDataRowNotFound);
    if (!visible.toInt())
        throw ServerError(erNoReadAccess);
}

bool DataRows::HasRecordsElsewhere(PatientID patient)
{
    QList<PatientID> others = RegistrationsOf(call_.store, patient);
    others.removeAll(patient);
    SqlValues values{SqlValue::List(others), SqlValue::List(call_.store.Tables().ClassesOfPerson())};
    const QString visible = Visible({}, values);
    return !others.isEmpty() && call_.store.Value("SELECT 1 FROM DataRow r WHERE r.PatientID IN ? AND r.RecordClass NOT IN ? AND r.ModuleID > 0 AND r.Deleted = 0 "
                                                  "AND " + visible + " LIMIT 1", values).isValid();
}

// The rows that a statement finds for one record. The statement's first column is the record's number, and "%1 ?" stands for "= ?" or "IN ?".
Recordset DataRows::About(DataRowID id, const QString &select, const SqlValues &before, const SqlValues &after)
{
    Store &store = call_.store;
    if (!store.click || !store.click->ahead.contains(id))
        return store.Read(select.arg("="), before + SqlValues{id} + after);
    QString question = select;          // the same words can ask for records of another class
    for (const SqlValue &value : before + after)
        question += '\n' + value.Value().toString();
    QHash<DataRowID, Recordset> &read = store.click->read[question];
    if (read.isEmpty()) {
        const Recordset all = store.Read(select.arg("IN"), before + SqlValues{SqlValue::List(store.click->ahead)} + after);
        for (const DataRowID each : store.click->ahead)
            read[each] = Recordset(all.Fields());
        for (int row = 0; row < all.RowCount(); ++row) {
            QVariantList values = ValuesOfRow(all, row);
            read[DataRowID(values[0].toInt())].AddRow(std::move(values));
        }
        for (Recordset &rows : read)
            rows.First();
    }
    return read[id];
}

// Without an id when there is no such record. The row that notes a discontinuation stands for the record that was discontinued.
DataRows::Stored DataRows::Find(const RecordClass &type, DataRowID id)
{
    SqlValues values;
    const QString select = "SELECT x.DataRowID AS Asked:int, r.DataRowID, r.CancelDataRowID, r.LastVersion, r.PatientID, r.JournalTypeID, r.UnitID, r.OwnerID, "
                           "r.Deleted, CASE WHEN " + Visible({}, values) + " THEN 1 ELSE 0 END AS Visible:bool FROM DataRow x "
                           "JOIN DataRow r ON r.DataRowID = COALESCE(x.CancelsDataRowID, x.DataRowID) WHERE x.DataRowID %1 ? AND r.RecordClass = ?";
    const Recordset row = About(id, select, values, {type.number});
    if (row.IsEmpty())
        return {};
    return {row.Get<DataRowID>(1), row.Get<DataRowID>(2), row.Int(3), row.Get<PatientID>(4), row.Get<CaseBookID>(5), row.Get<UnitID>(6), row.Get<UserID>(7),
            row.Bool(8), row.Bool(9)};
}

// A user who cannot read a record changes nothing in it either.
DataRows::Stored DataRows::Changeable(const RecordClass &type, DataRowID id)
{
    const Stored stored = Find(type, id);
    if (!stored.id)
        throw ServerError(erDataRowNotFound);
    if (!stored.isVisible)
        throw ServerError(erNoWriteAccess);
    call_.NeedWrite(stored.casebook);
    OnePatient(stored.patient);
    return stored;
}

void DataRows::OnePatient(PatientID patient)
{
    if (patient_ && patient_ != patient)
        throw ServerError(erMultiplePatients);
    patient_ = patient;
}

// The statement up to the condition that every statement has.
static QString Select(const RecordClass &type, const DataRowSelect &more)
{
    QString select = QString("SELECT ") + fields::record + versionField + cancelFields + ClassFields(type);
    if (!more.fields.isEmpty())
        select += ", " + more.fields;
    select += QString(", r.ImportedFrom FROM DataRow r JOIN DataRowVersion v ON v.DataRowID = r.DataRowID "
                      "JOIN %1 c ON c.DataRowID = v.DataRowID AND c.Version = v.Version %2 WHERE ")
                  .arg(type.table, more.joins);
    if (!more.where.isEmpty())
        select += '(' + more.where + ") AND ";
    return select;
}

// No "where": the fields alone.
Recordset DataRows::Read(const RecordClass &type, const DataRowSelect &more, const QString &where, const SqlValues &values)
{
    return where.isEmpty() ? call_.store.Empty(Select(type, more) + "1 = 0") : call_.store.Read(Select(type, more) + where, more.values + values);
}

Recordset DataRows::New(const RecordClass &type, PatientID patient, CaseBookID casebook, UnitID unit)
{
    Recordset rows = call_.store.Empty(QString("SELECT ") + fields::record + versionField + ClassFields(type)
                                       + " FROM DataRow r JOIN DataRowVersion v ON 1 = 1 JOIN " + type.table + " c ON 1 = 1");
    rows.Append();
    rows.Set("PatientID", patient);
    rows.Set("JournalTypeID", casebook);
    rows.Set("UnitID", unit);
    rows.Post();
    return rows;
}

Recordset DataRows::Get(const RecordClass &type, DataRowID id, const DataRowSelect &more)
{
    return GetVersion(type, id, -1, more);
}

Recordset DataRows::GetVersion(const RecordClass &type, DataRowID id, int version, const DataRowSelect &more)
{
    const Stored stored = id ? Find(type, id) : Stored();
    if (!stored.id)
        return Read(type, more, {}, {});
    if (!stored.isVisible)
        throw ServerError(erNoReadAccess);
    const Recordset rows = version == -1 ? About(stored.id, Select(type, more) + "r.DataRowID %1 ? AND v.Version = r.LastVersion", more.values)
                                         : Read(type, more, "r.DataRowID = ? AND v.Version = ?", {stored.id, version});
    if (rows.IsEmpty())
        throw ServerError(erVersionNotFound);
    return rows;
}

Recordset DataRows::List(const RecordClass &type, PatientID patient, CaseBookID casebook, const DataRowSelect &more)
{
    return List(type, "r.PatientID " + (type.ofPerson ? "IN " + fields::allRegistrations : "= ?"), patient, casebook, more);
}

SqlValue DataRows::Whose(const RecordClass &type, PatientID patient)
{
    return SqlValue::List(type.ofPerson ? RegistrationsOf(call_.store, patient) : QList{patient});
}

Recordset DataRows::ListOfUnit(const RecordClass &type, UnitID unit, const DataRowSelect &more)
{
    call_.NeedUnit(unit);
    return List(type, "r.UnitID = ?", unit, {}, more);
}

Recordset DataRows::List(const RecordClass &type, const QString &whose, const SqlValue &owner, CaseBookID casebook, const DataRowSelect &more)
{
    SqlValues values{owner, type.number};
    QString where = whose + (" AND r.RecordClass = ? AND r.Deleted = 0 AND v.Version = r.LastVersion AND " + Visible(casebook, values))
                    + " ORDER BY " + (more.order.isEmpty() ? fields::newestFirst : more.order);
    if (more.limit > 0) {
        where += " LIMIT ?";
        values << more.limit;
    }
    return Read(type, more, where, values);
}

// All child rows in one statement: each has the fields of every child table, and those of its own table are filled.
QList<Recordset> DataRows::Children(const RecordClass &type, const Recordset &record)
{
    QList<Recordset> children;
    QStringList fields{"r.DataRowID", "k.Child AS Child:int"}, numbers, order{"k.Child"};
    const bool isNewest = record.HasField(u"LastVersion") && record.Int("LastVersion") == record.Int("Version");
    QString joins;
    SqlValues versions;
    for (const ChildTable &table : type.children) {
        const int child = int(children.size());
        const QString t = QString("t%1").arg(child);
        QList<FieldDef> own;
        for (const TableColumn &column : call_.store.Tables().Get(table.name).columns) {
            own << FieldOf(column);
            fields << QString("%1.%2 AS f%3").arg(t, column.name).arg(fields.size());
            if (!qstrcmp(column.name, "SortOrder"))
                order << t + ".SortOrder";
        }
        order << t + '.' + table.key;
        numbers << QString("SELECT %1 AS Child").arg(child);
        joins += QString(" LEFT JOIN %1 %2 ON k.Child = %3 AND %2.DataRowID = r.DataRowID AND %2.Version = %4").arg(table.name, t).arg(child)
                     .arg(isNewest ? "r.LastVersion" : "?");
        if (!isNewest)
            versions << record.Int("Version");
        children << Recordset(own);
    }
    if (record.IsEmpty() || children.isEmpty())
        return children;
    const Recordset all = About(record.Get<DataRowID>("DataRowID"), "SELECT " + fields.join(", ") + " FROM DataRow r CROSS JOIN (" + numbers.join(" UNION ALL ")
                                + ") k" + joins + " WHERE r.DataRowID %1 ? ORDER BY " + order.join(", "), versions);
    for (int row = 0; row < all.RowCount(); ++row) {
        const int child = all.ValueAt(row, 1).toInt();
        int field = 2;
        for (int before = 0; before < child; ++before)
            field += children[before].FieldCount();
        if (!all.ValueAt(row, field).isValid())         // the table has none
            continue;
        QVariantList own;
        for (int i = 0; i < children[child].FieldCount(); ++i)
            own << all.ValueAt(row, field + i);
        children[child].AddRow(std::move(own));
    }
    for (Recordset &rows : children)
        rows.First();
    return children;
}

void DataRows::RefuseMultiple(const Recordset &rows, ErrorNumber error)
{
    int count = 0;
    for (int row = 0; row < rows.RowCount(); ++row)
        count += rows.State(row) == RowState::New || rows.State(row) == RowState::Changed;
    if (count > 1)
        throw ServerError(error);
}

DataRowID DataRows::Save(const RecordClass &type, const Recordset &rows, const QList<Recordset> &children, Below below)
{
    const int idField = NeedField(rows, "DataRowID"), versionField = NeedField(rows, "Version"), deleted = rows.FindField(u"Deleted");
    const bool childrenChanged = below == Instead || std::ranges::any_of(children, &Recordset::HasChanges);
    QList<int> gone, changed, added;
    for (int row = 0; row < rows.RowCount(); ++row) {
        const RowState state = rows.State(row);
        const bool hasID = rows.ValueAt(row, idField).toInt() > 0;
        if (state == RowState::Deleted || (state == RowState::Changed && hasID && deleted >= 0 && rows.IsWritten(row, deleted)
                                           && rows.ValueAt(row, deleted).toBool()))
            gone << row;
        else if (state == RowState::New || (state == RowState::Changed && !hasID))
            added << row;           // also a copy of another record, which has that record's id
        else if (state != RowState::Untouched || (childrenChanged && rows.RowCount() == 1))
            changed << row;     // also when only its further rows were changed
    }
    const qsizetype written = changed.size() + added.size();
    if (!children.isEmpty() && (written > 1 || (childrenChanged && !written && gone.isEmpty())))
        throw ServerError(erMultipleRecords);      // nothing tells to which record the further rows belong

    const int next = added.isEmpty() ? 0 : call_.newRecord ? call_.newRecord.value : call_.store.NextID("DataRowID", int(added.size()));
    patient_ = {};
    std::map<int, DataRowID> saved;
    for (const int row : gone) {
        saved[row] = DataRowID(rows.ValueAt(row, idField).toInt());
        Delete(type, saved[row], rows.ValueAt(row, versionField).toInt());
    }
    for (const int row : changed)
        saved[row] = SaveChanged(type, rows, row, below);
    for (int i = 0; i < added.size(); ++i)
        saved[added[i]] = SaveNew(type, {rows, added[i]}, next + i);
    if (written)
        for (int i = 0; i < children.size(); ++i) {
            const DataRowID id = saved[added.isEmpty() ? changed[0] : added[0]];
            const int version = added.isEmpty() ? rows.ValueAt(changed[0], versionField).toInt() + 1 : 1;
            call_.store.Apply(type.children[i].name, added.isEmpty() && below == Changes ? children[i] : AllNew(children[i]),
                              {{"DataRowID", id}, {"Version", version}});
        }
    if (type.maySave) {
        for (const int row : changed)
            type.maySave(call_, saved[row], rows.ValueAt(row, versionField).toInt() + 1);
        for (const int row : added)
            type.maySave(call_, saved[row], 1);
    }
    return saved.empty() ? DataRowID() : saved.begin()->second;
}

DataRowID DataRows::SaveNew(const RecordClass &type, const Content &content, int id)
{
    Store &store = call_.store;
    const PatientID patient(content("PatientID").toInt());
    const CaseBookID casebook(content("JournalTypeID").toInt());
    const UnitID unit(content("UnitID").toInt());
    if (!patient)
        throw ServerError(erPatientMissing);
    OnePatient(patient);
    if (unit != call_.unit)
        throw ServerError(erNoAccessToUnit);
    call_.NeedWrite(casebook);
    const int sent = content("OwnedBy").toInt();
    const AnyUserID ownedBy = sent > 0 ? call_.UserData(UserDataID(sent)) : call_.userData;
    const UserID owner = call_.User(ownedBy);
    if (!call_.WorksAt(owner, unit) || (call_.Access(casebook) == alChange && !call_.WorksFor(unit, casebook).contains(owner)))
        throw ServerError(erOwnerNoWriteAccess);
    if (type.Module() && store.Value("SELECT 1 FROM JournalTypeModule m WHERE m.JournalTypeID = ? AND NOT EXISTS (SELECT 1 FROM JournalTypeModule x "
                                     "WHERE x.JournalTypeID = m.JournalTypeID AND x.ModuleID = ?)", {casebook, type.Module()}).isValid())
        throw ServerError(erInsufficientRights);
    const QVariant chosen = content.IsWritten("Private") ? content("Private") : QVariant();
    const QVariant isPrivate = chosen.isValid() ? chosen : PatientSummary(store, patient).Value("Private");
    const bool isSigned = IsSigned(content, owner), draft = !isSigned && content("Draft").toBool();
    store.Insert("DataRow", {{"DataRowID", id}, {"RecordClass", type.number}, {"ModuleID", type.Module()}, {"PatientID", patient}, {"JournalTypeID", casebook},
                             {"UnitID", unit}, {"LastVersion", 1}, {"FirstSignedVersion", int(isSigned)}, {"Private", isPrivate.toInt() != 0},
                             {"OwnerID", owner}, {"SignState", SignState(isSigned, draft)}, {"Unfinished", type.isUnfinished && type.isUnfinished(content)}});
    WriteVersion(type, DataRowID(id), 1, content, ownedBy, draft, isSigned);
    if (isSigned)
        AddSignature(DataRowID(id), 1, owner == call_.user ? "S" : "F");
    return DataRowID(id);
}

DataRowID DataRows::SaveChanged(const RecordClass &type, const Recordset &rows, int row, Below below)
{
    const Stored stored = Changeable(type, DataRowID(rows.ValueAt(row, NeedField(rows, "DataRowID")).toInt()));
    if (stored.isDeleted)
        throw ServerError(erDataRowDeleted);
    const std::tuple<const char *, int, ErrorNumber> fixed[] = {{"PatientID", stored.patient.value, erPatientChanged},
                                                                {"JournalTypeID", stored.casebook.value, erCaseBookChanged},
                                                                {"UnitID", stored.unit.value, erUnitChanged}};
    for (const auto &[name, value, error] : fixed)
        if (const int field = rows.FindField(QString(name)); field >= 0 && rows.ValueAt(row, field).toInt() != value)
            throw ServerError(error);
    if (rows.ValueAt(row, NeedField(rows, "Version")).toInt() != stored.version)
        throw ServerError(erModifyNotLastVersion);
    const Recordset old = Read(type, {}, "r.DataRowID = ? AND v.Version = ?", {stored.id, stored.version});
    AddVersion(type, stored, {rows, row, &old}, below);
    return stored.id;
}

void DataRows::AddVersion(const RecordClass &type, const Stored &stored, const Content &content, Below below, bool isOver)
{
    Store &store = call_.store;
    const int sent = content.IsWritten("OwnedBy") ? content("OwnedBy").toInt() : 0;
    const AnyUserID ownedBy = sent > 0 ? call_.UserData(UserDataID(sent)) : content.old->Get<UserDataID>("OwnedBy");
    const UserID owner = sent > 0 ? call_.User(ownedBy) : stored.owner;
    if (owner != stored.owner && !call_.WorksAt(owner, stored.unit))
        throw ServerError(erOwnerNoWriteAccess);
    const bool isSigned = IsSigned(content, owner), draft = !isSigned && content("Draft").toBool();
    const int version = stored.version + 1;
    // A mark that was only read is not written back: a colleague may have marked the record as private since.
    if (content.IsWritten("Private"))
        SetPrivate(stored.id, content("Private").toBool());
    // This locks the record. When a colleague was faster, the version exists already and no row is found.
    if (!store.Run("UPDATE DataRow SET LastVersion = LastVersion + 1, OwnerID = ?, SignState = ?, Countersigned = 0, Unfinished = ?, "
                   "FirstSignedVersion = CASE WHEN FirstSignedVersion = 0 THEN ? ELSE FirstSignedVersion END "
                   "WHERE DataRowID = ? AND LastVersion = ? AND Deleted = 0",
                   {owner, SignState(isSigned, draft), !stored.canceledBy && type.isUnfinished && type.isUnfinished(content), isSigned ? version : 0, stored.id,
                    stored.version}))
        throw ServerError(erModifyNotLastVersion);
    WriteVersion(type, stored.id, version, content, ownedBy, draft, isSigned);
    if (isSigned)
        AddSignature(stored.id, version, owner == call_.user ? "S" : "F");
    for (const ChildTable &child : below == Changes ? type.children : std::span<const ChildTable>()) {
        QString columns = QString(", ") + child.key;
        for (const TableColumn &column : child.columns)
            columns += QString(", ") + column.name;
        store.Later(child.name, QString("INSERT INTO %1 (DataRowID, Version%2) SELECT DataRowID, Version + 1%2 FROM %1 WHERE DataRowID = ? AND Version = ?")
                                    .arg(child.name, columns), {stored.id, stored.version});
    }
    store.Later("JournalCache", "DELETE FROM JournalCache WHERE DataRowID = ?", {stored.id});
    CallBack(call_, stored.id, isOver ? Because::Changed : Because::Corrected);
}

void DataRows::SetPrivate(DataRowID id, bool isPrivate)
{
    Store &store = call_.store;
    if (!store.Run("UPDATE DataRow SET Private = ?, PrivateChanged = CASE WHEN Private = ? THEN PrivateChanged ELSE ? END "
                   "WHERE DataRowID = ? AND (Private <= ? OR UnitID = ? OR OwnerID = ?)",
                   {isPrivate, isPrivate, call_.now, id, isPrivate, call_.unit, call_.user}))
        throw ServerError(erNoWriteAccess);
    // A statement of its own: the record may have been discontinued while the first one waited.
    store.Run("UPDATE DataRow SET Private = ? WHERE DataRowID = (SELECT x.CancelDataRowID FROM DataRow x WHERE x.DataRowID = ?)", {isPrivate, id});
}

void DataRows::WriteVersion(const RecordClass &type, DataRowID id, int version, const Content &content, AnyUserID ownedBy, bool draft, bool isSigned)
{
    call_.store.Insert("DataRowVersion", {{"DataRowID", id}, {"Version", version}, {"Created", call_.now}, {"CreatedBy", call_.userData},
                                          {"DataDate", content("DataDate").value<DateTime>()}, {"UseTime", content("UseTime").toBool()}, {"Draft", draft},
                                          {"OwnedBy", ownedBy}, {"SignedBy", isSigned ? call_.userData : UserDataID()},
                                          {"SignedDate", isSigned ? call_.now : EmptyDate}});
    SqlColumns columns{{"DataRowID", id}, {"Version", version}};
    for (const TableColumn &column : type.columns)
        columns.emplace_back(column.name, SqlValue::Of(column, content(FieldName(column))));
    call_.store.Insert(type.table, columns);
}

// A signature that merely came back from an earlier version does not count. Where the client names the owner as signer, the caller must
// have the right to sign for the owner, and the signature bears the caller's own name.
bool DataRows::IsSigned(const Content &content, UserID owner)
{
    const int by = content.IsWritten("SignedBy") ? content("SignedBy").toInt() : 0;
    if (by <= 0)
        return false;
    if (!call_.MaySignFor(call_.User(UserDataID(by))) || !call_.MaySignFor(owner))
        throw ServerError(erMayNotSign);
    return true;
}

void DataRows::AddSignature(DataRowID id, int version, const char *kind)
{
    call_.store.Insert("DataRowSignature", {{"DataRowID", id}, {"Version", version}, {"SignedBy", call_.userData}, {"SignedDate", call_.now}, {"Kind", kind}});
}

void DataRows::Sign(const RecordClass &type, DataRowID id, int version)
{
    Store &store = call_.store;
    const Stored stored = Find(type, id);
    if (!stored.id)
        throw ServerError(erDataRowNotFound);
    if (!stored.isVisible)
        throw ServerError(erMayNotSign);
    if (stored.isDeleted)
        throw ServerError(erDataRowDeleted);
    if (version != stored.version)
        throw ServerError(version < 1 || version > stored.version ? erVersionNotFound : erSignNotLastVersion);
    if (call_.Access(stored.casebook) < alChange)
        throw ServerError(erMayNotSign);
    if (store.Run("UPDATE DataRow SET SignState = ?, FirstSignedVersion = CASE WHEN FirstSignedVersion = 0 THEN ? ELSE FirstSignedVersion END "
                  "WHERE DataRowID = ? AND LastVersion = ? AND SignState <> ?", {ssSigned, version, stored.id, version, ssSigned})) {
        if (!call_.MaySignFor(stored.owner))        // only here is it certain that the record was unsigned; the error takes the change back
            throw ServerError(erMayNotSign);
        const SqlValues signature{call_.userData, call_.now};
        store.Run("UPDATE DataRowVersion SET SignedBy = ?, SignedDate = ?, Draft = 0 WHERE DataRowID = ? AND Version = ?",
                  signature + SqlValues{stored.id, version});
        AddSignature(stored.id, version, stored.owner == call_.user ? "S" : "F");
        if (stored.canceledBy) {
            store.Run("UPDATE DataRowVersion SET SignedBy = ?, SignedDate = ? WHERE DataRowID = ?", signature + SqlValues{stored.canceledBy});
            store.Run("UPDATE DataRow SET SignState = ?, FirstSignedVersion = 1 WHERE DataRowID = ?", {ssSigned, stored.canceledBy});
        }
        return;
    }
    const Recordset now = store.Read("SELECT r.LastVersion, v.DataDate FROM DataRow r JOIN DataRowVersion v ON v.DataRowID = r.DataRowID AND v.Version = r.LastVersion "
                                     "WHERE r.DataRowID = ?", {stored.id});
    if (now.Int(0) != version)
        throw ServerError(erSignNotLastVersion);
    if (call_.MaySignFor(stored.owner, "C", now.IsNull(1) ? call_.now : now.Date(1))
        && store.Run("INSERT INTO DataRowSignature (DataRowID, Version, SignedBy, SignedDate, Kind) VALUES (?, ?, ?, ?, 'C') ON CONFLICT DO NOTHING",
                     {stored.id, version, call_.userData, call_.now}))
        store.Run("UPDATE DataRow SET Countersigned = 1 WHERE DataRowID = ?", {stored.id});
}

void DataRows::Delete(const RecordClass &type, DataRowID id, int version)
{
    Store &store = call_.store;
    const Stored stored = Changeable(type, id);
    if (stored.isDeleted)
        return;     // a colleague has done it already
    if (type.mayDelete)
        type.mayDelete(call_, stored.id);
    const SqlValues by{call_.userData, call_.now};
    if (version != stored.version
        || !store.Run("UPDATE DataRow SET Deleted = 1, DeletedBy = ?, DeletedDate = ? WHERE DataRowID = ? AND LastVersion = ?",
                      by + SqlValues{stored.id, version}))
        throw ServerError(erDeleteNotLastVersion);
    store.Run("UPDATE DataRow SET Deleted = 1, DeletedBy = ?, DeletedDate = ? WHERE CancelsDataRowID = ?", by + SqlValues{stored.id});
    for (const char *table : {"JournalCache", "DocWatch", "ToSend"})
        store.Run(QString("DELETE FROM %1 WHERE DataRowID = ?").arg(table), {stored.id});
    CallBack(call_, stored.id, Because::Changed);
}

void DataRows::Cancel(const RecordClass &type, DataRowID id, int version, AnyUserID by, DateTime date, const QString &comment,
                      const std::optional<QString> &endDate)
{
    Store &store = call_.store;
    const int next = store.NextID("DataRowID");
    const Stored stored = Changeable(type, id);
    if (stored.isDeleted)
        throw ServerError(erDataRowDeleted);
    if (stored.canceledBy)
        throw ServerError(type.canceledError);
    if (version != stored.version)
        throw ServerError(erModifyNotLastVersion);
    const UserID person = call_.User(by);
    if (person != call_.user && !call_.WorksAt(person, call_.unit))
        throw ServerError(erOwnerNoWriteAccess);
    const UserDataID personData = call_.UserData(person);
    const Recordset old = Read(type, {}, "r.DataRowID = ? AND v.Version = ?", {stored.id, version});
    Recordset written(QList<FieldDef>{{"Comment", FieldType::Memo}, {"EndDate", FieldType::String, 50}});
    written.Append();
    written.Set("Comment", comment);
    if (endDate)
        written.Set("EndDate", *endDate);
    written.Post();
    AddVersion(type, stored, {written, 0, &old}, Changes, true);
    const int isPrivate = store.Value("SELECT Private FROM DataRow WHERE DataRowID = ?", {stored.id}).toInt();      // now that the record is locked
    store.Insert("DataRow", {{"DataRowID", next}, {"RecordClass", type.number}, {"ModuleID", type.Module()}, {"PatientID", stored.patient},
                             {"JournalTypeID", stored.casebook}, {"UnitID", stored.unit}, {"LastVersion", 1}, {"Private", isPrivate},
                             {"CancelsDataRowID", stored.id}, {"OwnerID", person}, {"SignState", ssNotNeeded}});
    store.Insert("DataRowVersion", {{"DataRowID", next}, {"Version", 1}, {"Created", call_.now}, {"CreatedBy", call_.userData}, {"DataDate", date},
                                    {"OwnedBy", personData}});
    store.Run("UPDATE DataRow SET CancelDataRowID = ?, CanceledBy = ?, CanceledDate = ?, Unfinished = 0 WHERE DataRowID = ?", {next, personData, date, stored.id});
}

DataRowID SaveRecords(Store &store, const Ticket &ticket, const RecordClass &type, const Recordset &rows, const QList<Recordset> &children)
{
    Call call(store, ticket, type.Module(), Call::Write);
    const DataRowID id = DataRows(call).Save(type, rows, children);
    call.Commit();
    return id;
}

void SignRecord(Store &store, const Ticket &ticket, const RecordClass &type, DataRowID id, int version)
{
    Call call(store, ticket, type.Module(), Call::Write);
    DataRows(call).Sign(type, id, version);
    call.Commit();
}

void CancelRecord(Store &store, const Ticket &ticket, const RecordClass &type, DataRowID id, int version, AnyUserID by, DateTime date,
                  const QString &comment, const std::optional<QString> &endDate)
{
    Call call(store, ticket, type.Module(), Call::Write);
    DataRows(call).Cancel(type, id, version, by, date, comment, endDate);
    call.Commit();
}
