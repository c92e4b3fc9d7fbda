#pragma once
#include "framework/storedposform.h"
#include "modules/economy/dialogs/datagrid.h"

// Which of the diagnoses that were just saved goes to which of the patient's claims.
class TFormClaimDiagnoseAndConfirm : public TZVStoredPosForm {
    Q_OBJECT

public:
    struct Diagnosis {
        QString code, name;
    };
    // When the user has claims for the patient: lets the user give one of them one of these diagnoses.
    static void Offer(PatientID patient, const QList<Diagnosis> &diagnoses, DateTime day);

protected:
    void changeEvent(QEvent *event) override;
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    TFormClaimDiagnoseAndConfirm(const QList<Diagnosis> &diagnoses, const Recordset &claims, DateTime day);
    void SelectVisit(DateTime day);
    bool MayTakeDiagnosis();
    void GoToClaims();

    QComboBox *const cxComboBoxDiagnoses;
    DataGrid *const cxGridClaims;
    QCheckBox *const CheckBoxConfirmed;
    bool activated_ = false;
};
