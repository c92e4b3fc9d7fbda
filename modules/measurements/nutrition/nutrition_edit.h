#pragma once
#include "modules/measurements/nutrition/nutritiongraph.h"
#include "modules/record/recordedit.h"

// One stored period, or new ones that follow each other, below the chart of all that the child has.
class TfrmNutritionEdit : public RecordEdit<TZVNutritionData> {
    Q_OBJECT

public:
    explicit TfrmNutritionEdit(QWidget *parent);

    void InitFrame() override;
    void PrivateUpdate(int value) override;

protected:
    void FillChoices() override;
    void ShowRecord() override;
    void StoreInputs() override;
    bool MayBeSaved() override;
    void UpdateButtons() override;

private:
    void AddInterval();
    void ShowGraph();

    TNutritionGraph *const graph_;
    QComboBox *const ComboBoxOccasion;
    QPushButton *const NewBtn, *const DeleteBtn;
    QGroupBox *IntervalBox;
    std::vector<Nutrition> stored_;
    DateTime birth_;
};
