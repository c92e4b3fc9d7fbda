#pragma once
#include "core/session/party.h"

// The records of one module, read and written for its party. The module's data class owns it, and all its frames use it.
class TZVDRFacade {
public:
    void SetParty(const TZVParty *party) { party_ = party; }
    void SetClassID(const QString &id) { classID_ = id; }       // of the server's record class

    Recordset NewDataRow() const;                       // one row with the party's patient, casebook and unit
    DataRowID SaveDataRows(const Recordset &rows) const;        // new, changed and deleted ones; the answer is the first of them
    Recordset GetDataRows() const;                      // of the patient, in every casebook that the unit may read
    Recordset GetDataRow(DataRowID row) const;          // the newest version
    Recordset GetDataRowVersion(DataRowID row, int version) const;
    void SignDataRow(DataRowID row, int version) const;
    bool DeleteDataRow(DataRowID row) const;

private:
    std::shared_ptr<class IDRFacade> Remote() const;

    const TZVParty *party_ = nullptr;
    QString classID_;
};
