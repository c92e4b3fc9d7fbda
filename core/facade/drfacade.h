#pragma once
#include "core/facade/remote.h"

// The versioned records of one class.
// [row] = DataRowID, Version, FirstSignedVersion, PatientID, JournalTypeID, UnitID, OwnedBy, SignedBy, SignedDate, DataDate, UseTime, Private,
//     Draft, Deleted, Created, CreatedBy, LastVersion; then CancelDataRowID, CanceledBy, CanceledDate and the fields of the class
class IDRFacade {
public:
    virtual ~IDRFacade() = default;

    virtual Recordset NewDataRow(const Ticket &ticket, PatientID patient, CaseBookID caseBook, UnitID unit) = 0;    // one inserted row
    virtual DataRowID SaveDataRows(const Ticket &ticket, const Recordset &rows) = 0;
    virtual Recordset GetDataRows(const Ticket &ticket, CaseBookID caseBook, PatientID patient) = 0;
    virtual Recordset GetDataRow(const Ticket &ticket, DataRowID row) = 0;                  // the newest version
    virtual void SignDataRow(const Ticket &ticket, DataRowID row, int version) = 0;
    virtual Recordset GetDataRowVersion(const Ticket &ticket, DataRowID row, int version) = 0;
};

// The class id is a GUID in braces and upper case.
std::shared_ptr<IDRFacade> CreateDataRowFacade(const QString &classId, const QString &host);
