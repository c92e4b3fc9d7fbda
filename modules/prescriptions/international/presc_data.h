#pragma once
#include "core/facade/prescriptions/presc.h"
#include "modules/prescriptions/international/presc_record.h"
#include "modules/prescriptions/medicationmodule.h"

// The international prescriptions, which are written against the drug registers of the clinic.
class TZVPrescData : public MedicationModule {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miPresc, mfMini | mfSettings | mfCaseBook | mfSendQueue};
    explicit TZVPrescData(QObject *container);

    QSize GetMiniSize(const QString &) const override { return {300, 100}; }
    bool SendRow(DataRowID id) override;
    Recordset GetWarnings(PatientID patient, CaseBookID caseBook) override { return Ask(&IPresc::GetWarnings, patient, caseBook); }
    Recordset GetAttentions(PatientID patient, CaseBookID caseBook) override { return Ask(&IPresc::GetAttentions, patient, caseBook); }

    Recordset NewEntry() override { return Ask(&IPresc::NewPrescription); }
    DataRowID SaveDoseChange(const Recordset &entry, DataRowID changed, int version) override
    {
        return Ask(&IPresc::ChangeDosage, entry, changed, version);
    }
    RecordRows GetRows() override { return OfPatient(&IPresc::GetPrescriptions); }
    RecordRows GetRow(DataRowID id, int version = -1) override { return Ask(&IPresc::GetPrescriptionVersion, id, version); }
    DataRowID SaveRows(const RecordRows &rows) override { return Ask(&IPresc::SavePrescription, rows); }
    void SignRow(DataRowID id, int version) override { Ask(&IPresc::SignPrescription, id, version); }
    void DiscontinueRow(DataRowID id, int version, const QString &comment, const QString &endDate) override;

protected:
    void WriteDrug(const RecordRows &record, TfrmDataRowPreViewRich &preview) const override;
    void WriteEntry(const RecordRows &record, IDataRow &entry) override;
    Recordset PrintFields(const RecordRows &rows) const override;
};
