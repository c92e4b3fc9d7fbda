#pragma once
#include "core/facade/prescriptions/prescdk.h"
#include "modules/prescriptions/formmodule.h"

// The Danish prescriptions. A form is called a set here.
class TZVPrescriptionDkData : public FormModule<IPrescDk> {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miPrescriptionDk, mfMini | mfSettings | mfCaseBook | mfSendQueue};
    explicit TZVPrescriptionDkData(QObject *container);

    Recordset GetPatientInfoData() const { return Ask(&IPrescDk::GetPatientPrescriptionInfo, GetParty()->GetPatient().patientID); }
    void EditPrescDkPatientInfo(QWidget *owner);

    void GetMiniOptions(int containerKind, TMiniInfo &info) override;
    QSize GetMiniSize(const QString &) const override { return {420, 100}; }
    bool SendRow(DataRowID id) override;
    Recordset GetWarnings(PatientID patient, CaseBookID caseBook) override { return Ask(&IPrescDk::GetWarnings, patient, caseBook); }
    Recordset GetAttentions(PatientID patient, CaseBookID caseBook) override { return Ask(&IPrescDk::GetAttentions, patient, caseBook); }

    DataRowID SaveDoseChange(const Recordset &entry, DataRowID changed, int version) override
    {
        return Ask(&IPrescDk::ChangeDosage, entry, changed, version);
    }
    bool IsCurrent(const PrescEntry &entry) const override { return !entry.IsOver(); }      // also past its end, until somebody discontinues it
    RecordRows GetRows() override { return OfPatient(&IPrescDk::GetPrescriptions); }
    DataRowID SaveRows(const RecordRows &rows) override;

private:
    Recordset GetDosageHistory(DataRowID entry) override { return OfPatient(&IPrescDk::GetDoseChanges, entry); }
    std::pair<QString, QString> CaseBookTexts(const PrescFormLine &line, const std::vector<PrescPackage> &) const override;
    void WriteDispensing(const PrescFormLine &line, TfrmDataRowPreViewRich &preview, bool inView) override;
};
