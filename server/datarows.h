#pragma once
#include "server/call.h"

namespace fields {
// What all records have in common; r is DataRow, v DataRowVersion.
inline constexpr char record[] = "r.DataRowID, v.Version, r.FirstSignedVersion, r.PatientID, r.JournalTypeID, r.UnitID, v.OwnedBy, v.SignedBy, v.SignedDate, "
                                 "v.DataDate, v.UseTime, r.Private, v.Draft, r.Deleted, v.Created, v.CreatedBy";

// The place of a record in its day. One without a time stands where it was written, or the last of a day could pass for the first. Of an imported
// one that moment is unknown.
inline constexpr char moment[] = "CASE WHEN v.UseTime = 1 THEN v.DataDate ELSE (SELECT CASE WHEN COALESCE(r.ImportedFrom, '') <> '' "
                                 "AND SUBSTR(f.Created, 1, 10) <> SUBSTR(v.DataDate, 1, 10) THEN v.DataDate ELSE f.Created END "
                                 "FROM DataRowVersion f WHERE f.DataRowID = r.DataRowID AND f.Version = 1) END";
inline const QString oldestFirst = QString("SUBSTR(v.DataDate, 1, 10), ") + moment + ", r.DataRowID";
inline const QString newestFirst = QString("SUBSTR(v.DataDate, 1, 10) DESC NULLS LAST, ") + moment + " DESC, r.DataRowID DESC";
}

// More than the common fields of a record, or fewer rows. The record's tables are r (DataRow), v (DataRowVersion) and c (the class).
struct DataRowSelect {
    QString fields = {};        // "a.Name AS AddressName"
    QString joins = {};         // "LEFT JOIN Address a ON a.AddressID = c.AddressID"
    QString where = {};         // "c.Chronic = ?"
    SqlValues values = {};      // for the "?" of fields, joins and where, in this order
    QString order = {};         // empty: newest first
    int limit = 0;              // 0 or less: all
};

// Versioned records: the one place that knows which users may see, change and sign them.
class DataRows {
public:
    explicit DataRows(Call &call) : call_(call) {}

    Recordset New(const RecordClass &type, PatientID patient, CaseBookID casebook, UnitID unit);      // one inserted row
    Recordset Get(const RecordClass &type, DataRowID id, const DataRowSelect &more = {});             // the newest version
    Recordset GetVersion(const RecordClass &type, DataRowID id, int version, const DataRowSelect &more = {});     // -1 for the newest
    // The visible records of the patient in every casebook type that the unit may read. "casebook" is the one that the user has open.
    Recordset List(const RecordClass &type, PatientID patient, CaseBookID casebook, const DataRowSelect &more = {});
    SqlValue Whose(const RecordClass &type, PatientID patient);         // the registrations whose records of this class count; a list
    // The records of all patients that were written at this unit.
    Recordset ListOfUnit(const RecordClass &type, UnitID unit, const DataRowSelect &more = {});
    // The rows below a record that Get, GetVersion or List has answered, for each child table of the class. "record" may be empty.
    QList<Recordset> Children(const RecordClass &type, const Recordset &record);

    // Saves new, changed and deleted records, and answers the id of the first. Children come in the order of the class, and only with a
    // single record. With Instead they are all that the record has; with Changes the others of the former version stay.
    enum Below { Changes, Instead };
    DataRowID Save(const RecordClass &type, const Recordset &rows, const QList<Recordset> &children = {}, Below below = Changes);
    void Sign(const RecordClass &type, DataRowID id, int version);
    void Delete(const RecordClass &type, DataRowID id, int version);
    void Cancel(const RecordClass &type, DataRowID id, int version, AnyUserID by, DateTime date, const QString &comment,
                const std::optional<QString> &endDate = {});            // of records that have one

    // For a record of any class that the caller may change; the row that notes its discontinuation gets the same mark. Only the unit or the
    // owner of a record makes it readable to others again.
    void SetPrivate(DataRowID id, bool isPrivate);

    // For interfaces that take one record at a time; each has an error number of its own for more.
    static void RefuseMultiple(const Recordset &rows, ErrorNumber error);

    // The condition under which the caller sees a row r of DataRow, for the statements of an area. Private entries of another unit are seen
    // only in the casebook in which the caller has opened them, or in any when no casebook is given. For a table other than DataRow,
    // "owner", "isPrivate" and "recordClass" name the columns by which the same rule is checked.
    QString Visible(CaseBookID casebook, SqlValues &values, const char *owner = "r.OwnerID", const char *isPrivate = "r.Private",
                    const char *recordClass = "r.RecordClass");
    UserID OwnerIfVisible(DataRowID id);                // none: the caller may not read it
    void NeedVisible(DataRowID id);                     // a record of any class; erDataRowNotFound or erNoReadAccess
    // Whether the patient is registered twice, and has notes, diagnoses or orders that stand only in his other casebooks.
    bool HasRecordsElsewhere(PatientID patient);

private:
    struct Stored;
    struct Content;
    Recordset About(DataRowID id, const QString &select, const SqlValues &before = {}, const SqlValues &after = {});
    Stored Find(const RecordClass &type, DataRowID id);
    Stored Changeable(const RecordClass &type, DataRowID id);
    Recordset Read(const RecordClass &type, const DataRowSelect &more, const QString &where, const SqlValues &values);
    Recordset List(const RecordClass &type, const QString &whose, const SqlValue &owner, CaseBookID casebook, const DataRowSelect &more);
    DataRowID SaveNew(const RecordClass &type, const Content &content, int id);
    DataRowID SaveChanged(const RecordClass &type, const Recordset &rows, int row, Below below);
    void AddVersion(const RecordClass &type, const Stored &stored, const Content &content, Below below = Changes, bool isOver = false);
    void WriteVersion(const RecordClass &type, DataRowID id, int version, const Content &content, AnyUserID ownedBy, bool draft, bool isSigned);
    bool IsSigned(const Content &content, UserID owner);
    void AddSignature(DataRowID id, int version, const char *kind);
    void OnePatient(PatientID patient);

    Call &call_;
    PatientID patient_;
};

// Whole operations of an interface whose records are of one class. They need the right for its module.
DataRowID SaveRecords(Store &store, const Ticket &ticket, const RecordClass &type, const Recordset &rows, const QList<Recordset> &children = {});
void SignRecord(Store &store, const Ticket &ticket, const RecordClass &type, DataRowID id, int version);
void CancelRecord(Store &store, const Ticket &ticket, const RecordClass &type, DataRowID id, int version, AnyUserID by, DateTime date,
                  const QString &comment, const std::optional<QString> &endDate = {});
// A version, -1 for the newest; behind it stands a set for each child table of the class.
template<class Sets> Sets ReadRecord(Call &call, const RecordClass &type, DataRowID id, int version)
{
    DataRows rows(call);
    Sets sets{rows.GetVersion(type, id, version)};
    std::ranges::copy(rows.Children(type, sets[0]), sets.begin() + 1);
    return sets;
}
template<class Sets> Sets ReadRecord(Store &store, const Ticket &ticket, const RecordClass &type, DataRowID id, int version)
{
    Call call(store, ticket, type.Module());
    return ReadRecord<Sets>(call, type, id, version);
}
