#pragma once
#include "frames/framediagnosis.h"
#include "modules/prescriptions/cautions.h"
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
    std::unique_ptr<PatientCautions> cautions;
};

// One drug line. It is loaded once, before anybody listens to it.
class TZVPrescDrug : public QWidget {
    Q_OBJECT

public:
    explicit TZVPrescDrug(const PrescLineContext &context);

    void LoadNew(const std::optional<PrescArticle> &article, const std::optional<TZVPrescTemplateInt> &from = {});
    void LoadRenewal(const PrescInt &former, const std::optional<PrescArticle> &article);
    void LoadStored(const PrescInt &stored);

    // When the context has changed
    void ApplySettings();
    void FillDiagnoses(bool proposes = true);
    void UpdateWarnings();              // and attentions

    QString Caption() const;
    bool HasName() const;
    bool HasWarning() const { return !sbWarning->isHidden(); }
    bool IsExternal() const { return CheckExternal->isChecked(); }
    Amount GetCost() const;
    void FocusFirstField();

    bool Commit();                      // takes what is being typed, for a tool button leaves the focus where it is; false: told as wrong
    bool Validate();
    PrescInt Drug() const;
    QString AmountTreatment() const;
    TZVPrescTemplateInt FillTemplate() const;

    // Of the editor: the row once it is stored, as it was read. A save that has failed half-way goes on with it.
    DataRowID storedID;
    Recordset storedRow;

signals:
    void OnDataChanged();
    void OnSummaryChanged();            // caption, cost, warning, or whether it is external
    void OnOpenOverview(TModuleID module);
    void OnStoreTemplate(int itemID);   // -1: as a new one

protected:
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    void Connect();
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
    void ShowDiagnosis(const TPatDiaRec &diagnosis, bool isProposed);
    void DoDataChanged();

    const PrescLineContext &context_;
    PrescInt drug_;                     // what has no field here, and what the fields began with
    PreparationForm form_;
    std::optional<TZVPrescTemplateInt> template_;
    double ddd_ = 0;
    Amount cost_;
    bool isFree_ = true, takesTodaysDiagnosis_ = false, isDroppedDown_ = false;

    mutable Bind<PrescInt> bind;
    DosageFields *const dosage_;
    TreatmentPeriod *const period_;
    QLineEdit *const edtName, *const edtStrength, *const edtATCcode, *const edtPackage, *const EditDiagnosisCode, *const EditDiagnosisText;
    QComboBox *const cbForm, *const ComboReimbursment;
    DiagnosisCombo *const ComboDiagnosis;
    QSpinBox *const SpinEditPackageNum, *const SpinIterations;
    QCheckBox *const CheckExternal;
    QToolButton *const sbWarning, *const sbAttention;
    QPushButton *const btnDDDcalc;
    QPlainTextEdit *const memComment;
    TZVFrameManageTemplateInt *const ZVFrameManageTemplateInt1;
};
