#pragma once
#include "frames/framediagnosis.h"
#include "modules/prescriptions/formline.h"
#include "modules/prescriptions/international/presc_settings.h"
#include "modules/prescriptions/international/presc_templates.h"

class DosageFields;
class TreatmentPeriod;

// What the lines of one editor share. The editor keeps it up to date, and tells them when it has changed.
struct PrescLineContext {
    TZVParty *party = nullptr;
    TZVPrescSettings settings;
    Recordset dosageCodes;
    std::vector<PreparationForm> forms;
    PatientDiagnoses diagnoses;
};

// One drug line. It is loaded once, before anybody listens to it.
class TZVPrescDrug : public DrugLine {
    Q_OBJECT

public:
    explicit TZVPrescDrug(const PrescLineContext &context);

    void LoadNew(const std::optional<PrescArticle> &article, const std::optional<TZVPrescTemplateInt> &from = {});
    void LoadRenewal(const Recordset &former, const std::optional<PrescArticle> &article);
    void LoadStored(const Recordset &stored);
    void GoOnWith(const Recordset &stored);             // when it is stored and the editor stays open

    // When the context has changed
    void ApplySettings();
    void FillDiagnoses(bool proposes = true);

    QString DisplayName() const override { return (edtName->text() + ' ' + edtStrength->text() + ' ' + form_.singular).simplified(); }
    bool IsExternal() const { return CheckExternal->isChecked(); }
    Amount GetLineCost() const override;
    void FocusFirstField() override;

    bool Commit() override;
    bool Validate(TMsgDlgType kind) override;
    PrescInt Drug() const;
    void WriteMedicationEntry(Recordset &entry) const override;
    QString AmountTreatment() const;
    TZVPrescTemplateInt FillTemplate() const;

signals:
    void OnStoreTemplate(int itemID);   // -1: as a new one

private:
    QStringList AtcCodes() const override { return edtATCcode->text().split(','); }
    void Connect();
    bool HasName() const;
    void TakeArticle(const PrescArticle &article);
    void Show();
    void SetForm(const PreparationForm &form);
    void cbFormChange();
    bool IsSameDrug() const;            // as the line began with
    bool IsSamePackage() const;
    void NameChanged();
    void PackageChanged();
    void btnDDDcalcClick();
    void ChooseDiagnosis();
    void ShowDiagnosis(const TPatDiaRec &diagnosis);
    void MarkProposed();
    void DoDataChanged();

    const PrescLineContext &context_;
    PrescInt drug_;                     // what has no field here, and what the fields began with
    PreparationForm form_;
    std::optional<TZVPrescTemplateInt> template_;
    double ddd_ = 0;
    Amount cost_;
    bool isFree_ = true;
    bool takesTodaysDiagnosis_ = false; // a new line does, until the user gives one himself

    mutable Bind<PrescInt> bind;
    DosageFields *const dosage_;
    TreatmentPeriod *const period_;
    QLineEdit *const edtName, *const edtStrength, *const edtATCcode, *const edtPackage, *const EditDiagnosisCode, *const EditDiagnosisText;
    QComboBox *const cbForm, *const ComboReimbursment;
    DiagnosisCombo *const ComboDiagnosis;
    QSpinBox *const SpinEditPackageNum, *const SpinIterations;
    QCheckBox *const CheckExternal;
    QPushButton *const btnDDDcalc;
    QPlainTextEdit *const memComment;
    TZVFrameManageTemplateInt *const ZVFrameManageTemplateInt1;
};
