#pragma once
#include "modules/lab/lab_edit.h"

class CodeComboBox;
class QuickResultGrid;

// "Simple mode": the values of a result in one grid. Texts, images, medication and receivers of a stored one stay as they are.
class TfrmQuickResultEdit : public LabEdit {
    Q_OBJECT

public:
    explicit TfrmQuickResultEdit(QWidget *parent);
    void InitFrame() override;

private:
    void Open() override;
    bool Check() override;
    void Write(RecordRows &copy) override;
    void ShowCatalog() override;
    bool HasAnalyses() const override;
    void DropAnalyses() override;
    void UpdateButtons() override;

    DateTime Day() const { return GetParty()->GetDate().Day(); }
    void InGrid(const std::function<void()> &work);
    void btnGroupsClick();
    void ForgetIfEmpty();

    QuickResultGrid *const AdvStringGrid1;
    CodeComboBox *const cmbStatus, *const cmbPriority;
    Bind<LabResult> bind_;
    LabResult result_;                                  // as it was read, or as its order begins it
};
