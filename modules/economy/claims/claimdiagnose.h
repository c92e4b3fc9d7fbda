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
    // When the user has claims for the patient: lets the user give one of them one of these diagnoses. It proposes that of the day with the former code.
    static void Offer(PatientID patient, const QList<Diagnosis> &diagnoses, DateTime day, const QString &formerCode = {});
    // After a diagnosis was corrected or deleted: the same for each claim that tells a disease which the patient does not have.
    static void OfferInPlaceOf(DataRowID changed, PatientID patient, CaseBookID caseBook);

protected:
    void changeEvent(QEvent *event) override;
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    TFormClaimDiagnoseAndConfirm(const QList<Diagnosis> &diagnoses, const Recordset &claims, DateTime day, const QString &formerCode);
    void SelectVisit(DateTime day);
    bool MayTakeDiagnosis();
    void GoToClaims();

    const QString formerCode_;
    QComboBox *const cxComboBoxDiagnoses;
    DataGrid *const cxGridClaims;
    QCheckBox *const CheckBoxConfirmed;
    bool activated_ = false;
};
