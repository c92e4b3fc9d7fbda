#pragma once
#include "frames/editframe.h"
#include "modules/cases_groups/cases/case_plan.h"

class TfrmAttatchments;
class TZVPatientAddressCard;

// A case: whose it is and what it is about, its plan, and the records that belong to it.
class TfrmCaseEdit : public EditOf<Case> {
    Q_OBJECT

public:
    explicit TfrmCaseEdit(QWidget *parent);
    void PasteLinks(const TZVDataRowLinkList &links) override;
    void NewLinks() override { UpdateButtons(); }
    void Notify(int message, TModuleID sender, int value) override;

protected:
    void FillChoices() override;
    Recordsets NewRows() override;
    Recordsets LoadRows() override;
    void ShowRows() override;
    bool MayBeSaved() override;
    void WriteRows(Recordsets &copies) override;
    std::optional<RowKey> StoreRows(const Recordsets &copies) override;
    void UpdateButtons() override;
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    QWidget *CasePage();
    QWidget *PlanPage();
    bool IsIn(ContainerKind kind) const;
    void CheckDates();
    void LoadTemplates();
    void ApplyTemplate();
    void SetPatient(PatientID patient);
    void AddCareProvider(const QString &name, UserID user);
    QList<std::pair<QString, UserID>> CareProviders() const;
    void SelectCareProviders();
    void DeleteCareProvider();
    void ShowDiagnosisPicker();
    void TakePicked();
    void ShowLinked(DataRowID id, const QString &code = {}, const QString &text = {});

    QTabWidget *const PageControl1;
    TfrmAttatchments *const frmAttatchments1;
    TZVPatientAddressCard *const PatientCard1;
    class DiagnosisCombo *cmbDiagnoses_;
    CasePlanLists *plan_;
    Occasions untouched_;               // the plan as its template gave it
    QComboBox *cboTemplates_;
    QListWidget *lbCareLiables_;
    QRadioButton *rdoDiagnose_, *rdoHealthIssue_;
    QLineEdit *edtCode_, *edtText_;
    QPushButton *btnAddCareliable_, *btnDelCareLiable_, *btnAddPatient_, *btnRemove_, *btnClear_;
    PatientID patient_;
    DataRowID linked_;                  // the diagnosis or the health issue
};
