#pragma once
#include "modules/diagnoses/healthissue/healthissue_data.h"
#include "modules/record/recordedit.h"

// Left a register, right the health issues that were picked from it.
class TfrmHealthIssuesEdit : public RecordEdit<TZVHealthIssuesData> {
    Q_OBJECT

public:
    explicit TfrmHealthIssuesEdit(QWidget *parent);
    void LoadUserSettings(TRegItem *settings) override;
    void SaveUserSettings(TRegItem *settings) override;

protected:
    void FillChoices() override;
    void ShowRecord() override;
    void StoreInputs() override;

private:
    void LoadRegister();

    int lastRegister_ = -1;
    QComboBox *cmbRegisters, *cmbIssueType;
    TZVTreeList *TreeList;
};
