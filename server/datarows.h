#pragma once
#include "server/call.h"

// More than the common fields of a record, or fewer rows. The record's tables are r (DataRow), v (DataRowVersion) and c (the class).
struct DataRowSelect {
    QString fields;             // "a.Name AS AddressName"
    QString joins;              // "LEFT JOIN Address a ON a.AddressID = c.AddressID"
    QString where;              // "c.Chronic = ?"
    SqlValues values;
    QString order;              // newest first without one
    int limit = 0;              // 0 or less: all
};

// Versioned records: the one place that knows who may see, change and sign them.
class DataRows {
public:
    explicit DataRows(Call &call) : call_(call) {}

    Recordset New(const RecordClass &type, PatientID patient, CaseBookID casebook, UnitID unit);      // one inserted row
    Recordset Get(const RecordClass &type, DataRowID id, const DataRowSelect &more = {});             // the newest version
    Recordset GetVersion(const RecordClass &type, DataRowID id, int version, const DataRowSelect &more = {});
    // The visible records of the patient in every casebook type that the unit may read.
    Recordset List(const RecordClass &type, PatientID patient, CaseBookID casebook, const DataRowSelect &more = {});
    // Further rows of one version, -1 for the newest; "child" is the number in the class's list of child tables.
    Recordset Children(const RecordClass &type, int child, DataRowID id, int version = -1);

    // Saves new, changed and deleted records; children in the order of the class. Answers the id of the first record saved.
    DataRowID Save(const RecordClass &type, const Recordset &rows, const QList<Recordset> &children = {});
    void Sign(const RecordClass &type, DataRowID id, int version);
    void Delete(const RecordClass &type, DataRowID id, int version);
    void Cancel(const RecordClass &type, DataRowID id, int version, AnyUserID by, DateTime date, const QString &comment);

    // For interfaces that take one record at a time; each has a number of its own for this.
    static void RefuseMultiple(const Recordset &rows, int error);

private:
    Call &call_;
};
