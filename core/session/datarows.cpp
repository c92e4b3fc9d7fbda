#include "core/session/datarows.h"
#include "core/facade/drfacade.h"

std::shared_ptr<IDRFacade> TZVDRFacade::Remote() const
{
    if (classID_.isEmpty())
        throw Error("ClassID not initzialised....)");
    return CreateDataRowFacade(classID_, party_->GetFrameData()->host);
}

Recordset TZVDRFacade::NewDataRow() const
{
    const TZVFrameData &session = *party_->GetFrameData();
    return Remote()->NewDataRow(session.ticket, party_->GetPatient().patientID, party_->GetCaseBookID(), session.unitID);
}

DataRowID TZVDRFacade::SaveDataRows(const Recordset &rows) const
{
    return Remote()->SaveDataRows(party_->GetFrameData()->ticket, rows);
}

Recordset TZVDRFacade::GetDataRows() const
{
    Recordset rows = Remote()->GetDataRows(party_->GetFrameData()->ticket, party_->GetCaseBookID(), party_->GetPatient().patientID);
    rows.SetModifiedOnly(true);
    return rows;
}

Recordset TZVDRFacade::GetDataRow(DataRowID row) const
{
    return Remote()->GetDataRow(party_->GetFrameData()->ticket, row);
}

Recordset TZVDRFacade::GetDataRowVersion(DataRowID row, int version) const
{
    return Remote()->GetDataRowVersion(party_->GetFrameData()->ticket, row, version);
}

void TZVDRFacade::SignDataRow(DataRowID row, int version) const
{
    Remote()->SignDataRow(party_->GetFrameData()->ticket, row, version);
}

bool TZVDRFacade::DeleteDataRow(DataRowID row) const
{
    Recordset rows = GetDataRow(row);
    rows.Delete();
    SaveDataRows(rows);
    return true;
}
