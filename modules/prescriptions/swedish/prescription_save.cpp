#include "modules/prescriptions/swedish/prescription_edit.h"
#include "modules/prescriptions/swedish/prescription_settings.h"

Recordset TfrmPrescriptionEdit::PrintRows() const
{
    Recordset rows = PrescPrintRows();
    for (const FormLine *const line : LinesOnForm())
        line->AddPrintRow(rows);
    rows.First();
    return rows;
}

SendRequest TfrmPrescriptionEdit::LinesToSend() const
{
    SendRequest request;
    for (const FormLine *const line : LinesOnForm()) {
        request.names << line->DisplayName();
        request.hasSpecialForm |= static_cast<const TZVPrescriptionBase *>(line)->LineType == ltDrugX;
    }
    return request;
}

void TfrmPrescriptionEdit::StoredNew()
{
    auto settings = TZVPrescriptionSettings::Load();
    settings.lastPrescriptionPatID = GetParty()->GetPatient().patientID;
    settings.Save();
}
