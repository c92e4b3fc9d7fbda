#pragma once
#include "core/facade/prescriptions/prescsv.h"
#include "modules/prescriptions/formmodule.h"

// What the pharmacy is told of a patient.
struct PrescPatientInfo {
    bool apoDos = false;
    QString deliveryLocation, information, language;
    AddressID pharmacyID;

    static constexpr auto Fields()
    {
        using R = PrescPatientInfo;
        return std::tuple{Field{"ApoDos", &R::apoDos}, Field{"DeliveryLocation", &R::deliveryLocation}, Field{"Information", &R::information},
                          Field{"Language", &R::language}, Field{"PharmacyID", &R::pharmacyID}};
    }
};

// The Swedish prescriptions.
class TZVPrescriptionData : public FormModule<IPrescSV> {
    Q_OBJECT

public:
    static constexpr ModuleInfo module{miPrescription, mfMini | mfSettings | mfCaseBook | mfSendQueue | mfPatAttributes};
    explicit TZVPrescriptionData(QObject *container);

    PrescPatientInfo PatientInfo() const;               // all empty for a patient who has none
    static QAction *AddApoDosIndicator(QToolBar *toolBar);      // hidden; near the left, where a narrow window does not cut it off
    void OpenPatientInfo();

    QWidget *CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *target) override;
    QIcon GetImage(const QString &parameters = {}) const override;
    void GetMiniOptions(int containerKind, TMiniInfo &info) override;
    QSize GetMiniSize(const QString &) const override { return {350, 100}; }
    bool SendRow(DataRowID id) override;
    Recordset GetWarnings(PatientID patient, CaseBookID caseBook) override { return Ask(&IPrescSV::GetWarningATCCodes, patient, caseBook); }
    Recordset GetAttentions(PatientID patient, CaseBookID caseBook) override { return Ask(&IPrescSV::GetAttentionATCCodes, patient, caseBook); }

    DataRowID SaveDoseChange(const Recordset &entry, DataRowID changed, int version) override
    {
        return Ask(&IPrescSV::SaveDoseChange, entry, changed, version);
    }
    RecordRows GetRows() override { return OfPatient(&IPrescSV::GetPrescriptionList); }
    DataRowID SaveRows(const RecordRows &rows) override;

private:
    Recordset GetDosageHistory(DataRowID entry) override { return OfPatient(&IPrescSV::GetDosageHistory, entry); }
    std::pair<QString, QString> CaseBookTexts(const PrescFormLine &line, const std::vector<PrescPackage> &packages) const override;
    void WritePatientPreview(TRichView &view);
};
