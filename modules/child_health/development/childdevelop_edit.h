#pragma once
#include "modules/child_health/development/childdevelop_data.h"
#include "modules/record/recordedit.h"

class TZVChildDevelopBase;

class TfrmChildDevelopEdit : public RecordEdit<TZVChildDevelopData> {
    Q_OBJECT

public:
    explicit TfrmChildDevelopEdit(QWidget *parent);
    bool Save() override { return frame_ && RecordEdit::Save(); }

protected:
    void FillChoices() override;
    void ShowRecord() override;
    void StoreInputs() override;
    bool MayBeSaved() override;
    void UpdateButtons() override;

private:
    void ChooseStep();
    void ReadExisting();
    static QString ExistsText(int examType);
    void Host(int examType);            // no form for a number that is no step

    QComboBox *const cmbExamination;
    QAction *const btnDefault;
    QWidget *const pnlContainer;
    TZVChildDevelopBase *frame_ = nullptr;
    QSet<int> existing_;                // the steps that the child has been examined at
};
