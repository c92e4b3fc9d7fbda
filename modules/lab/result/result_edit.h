#pragma once
#include "modules/lab/lab_edit.h"

class CodeComboBox;
class LabCatalogPage;
class LabCopyToPage;
class LabMedicationGrid;
class LabSamplesPage;
class LabUserBox;

// "Full mode": all that a result can hold.
class TfrmLabResultEdit : public LabEdit {
    Q_OBJECT

public:
    explicit TfrmLabResultEdit(QWidget *parent);
    void InitFrame() override;

private:
    void FillChoices() override;
    void Open() override;
    bool Check() override;
    void Write(RecordRows &copy) override;
    void ShowCatalog() override;
    bool HasAnalyses() const override;
    void DropAnalyses() override;

    QWidget *MakeHeader();
    QWidget *MakeWorkPanel();
    void AddTools();
    void OpenCatalog(bool open);
    void UpdatePanes();

    LabCatalogPage *const catalogPage_;
    LabSamplesPage *const samples_;
    LabCopyToPage *const copyTo_;
    LabMedicationGrid *const AdvGrMedi;
    CodeComboBox *const cmbStatus, *const cmbPriority;
    LabUserBox *const cmbReferredBy;
    QTabWidget *const pgcResult = new QTabWidget;
    QPushButton *const btnAddAna, *const btnRemoveAna;
    QWidget *header_, *catalogPane_;
    Bind<LabResult> bind_;
    LabResult result_;                                  // as it was read, or as its order begins it
    bool showsStructure_ = true;
};
