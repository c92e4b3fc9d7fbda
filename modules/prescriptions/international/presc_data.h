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

    using Record = PrescInt;
    std::vector<PrescInt> Read(const RecordRows &rows) const { return FromRows<PrescInt>(rows); }

    QList<DataRowID> RenewList;         // the overview fills it, the editor that takes it empties it
    bool previewTellsExternal = false;  // while the view is filled

    static QString KindText(PrescKind kind);
    bool PrintPrescriptions(const QString &reportItem, const RecordRows &rows);        // a list

    TCopyPrescList TakeCopies() override;
    QSize GetMiniSize(const QString &) const override { return {300, 100}; }
    bool ProcessDataRow(DataRowID id) override;         // false also when it was only put on the "To send" list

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
    void WritePreview(const RecordRows &record, TfrmDataRowPreViewRich &preview) override;
    void WriteEntry(const RecordRows &record, IDataRow &entry) override;
    Recordset PrintFields(const RecordRows &rows) const override;

private:
    static QString TreatmentText(const PrescInt &drug, bool tellsExternal);
    static QList<std::pair<QString, QString>> Endings(const PrescInt &drug);        // caption and text
};
