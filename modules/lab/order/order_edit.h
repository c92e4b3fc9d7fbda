#pragma once
#include "frames/outputs.h"
#include "modules/lab/lab_edit.h"

class CodeComboBox;
class LabAddInfoPage;
class LabCatalogPage;
class LabCopyToPage;
class LabMedicationGrid;
class LabOrderedPage;
class LabUserBox;
class TZVTimePicker;

class TfrmLabOrderEdit : public LabEdit {
    Q_OBJECT

public:
    explicit TfrmLabOrderEdit(QWidget *parent);
    void InitFrame() override;
    void Print() override;                              // as it stands in the form; nothing is stored

private:
    QWidget *MakeWorkPanel();
    void ConnectPages();
    void FillChoices() override;
    void Open() override;
    bool Check() override;
    void Write(RecordRows &copy) override;
    void ShowCatalog() override;
    bool HasAnalyses() const override;
    void DropAnalyses() override;
    void UpdateButtons() override;
    void Stored(DataRowID order) override;
    bool PrintStored() override { return Module().PrintLabOrder(Module().GetRow(dataRowID)); }

    bool CheckOrder(bool onlyPrinted);
    void ShowAttentions();
    void ShowSentStatus();

    LabCatalogPage *const catalogPage_;
    LabOrderedPage *const ordered_;
    LabAddInfoPage *const addInfo_;
    LabCopyToPage *const copyTo_;
    LabMedicationGrid *const AdvGrMedi;
    CodeComboBox *const cmbPriority;
    LabUserBox *const cmbReferredBy, *const cmbReplyTo;
    TZVDropDownMonthCalendar *const ddcWantedDate;
    TZVTimePicker *const tpWantedTime;
    QTabWidget *const pgcOrder = new QTabWidget;
    QPushButton *const btnAddAna, *const btnRemoveAna, *const sbAttention;
    Outputs *const outputs_;
    QLabel *const lblSentstatus, *const lblSentDate, *const lblOrderId;
    Bind<LabOrder> bind_;
    LabOrder order_;                                    // as it was read
};
