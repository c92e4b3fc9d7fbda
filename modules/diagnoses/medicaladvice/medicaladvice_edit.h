#pragma once
#include "modules/diagnoses/medicaladvice/medicaladvice_data.h"
#include "modules/record/recordedit.h"

class TZVPreViewSlide;

class TfrmMedicalAdviceEdit : public RecordEdit<TZVMedicalAdviceData> {
    Q_OBJECT

public:
    explicit TfrmMedicalAdviceEdit(QWidget *parent);
    void LoadLocalSettings(TRegItem *settings) override;
    void SaveLocalSettings(TRegItem *settings) override;
    void Notify(int message, TModuleID sender, int value) override;

protected:
    void FillChoices() override;
    void ShowRecord() override;
    void StoreInputs() override;
    bool MayBeSaved() override;

private:
    DataRowID ChosenHealthIssue() const;
    void ShowHealthIssues(DataRowID chosen);
    void ShowHealthIssue();

    Recordset issues_;
    TZVTreeList *chkHealthIssues, *chkGivenTo, *chkGivenBy;
    TZVPreViewSlide *ZVPreViewSlide1;
    QWidget *issue_;                                    // where the preview of the chosen health issue stands
    std::optional<DataRowID> shownIssue_;
};
