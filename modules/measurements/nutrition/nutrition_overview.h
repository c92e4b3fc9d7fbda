#pragma once
#include "modules/measurements/nutrition/nutritiongraph.h"
#include "modules/record/recordmini.h"
#include "modules/record/recordoverview.h"
#include "modules/record/recordsettings.h"
#include "modules/record/recordview.h"

class TfrmNutritionOverView : public RecordOverview<TZVNutritionData> {
    Q_OBJECT

public:
    explicit TfrmNutritionOverView(QWidget *parent);
    void PrivateUpdate(int value) override;

protected:
    void Fill() override;
    void UpdateButtons() override;

private:
    TNutritionGraph *const graph_;
};

class TfrmNutritionView : public RecordView {
    Q_OBJECT

public:
    explicit TfrmNutritionView(QWidget *parent) : RecordView(parent, tr("View Nutrition")) { helpContext = 30001; }
};

class TfrmNutritionMini : public RecordMini<TZVNutritionData, MiniBase> {
    Q_OBJECT

public:
    explicit TfrmNutritionMini(QWidget *parent);

private:
    void Show() override;
    TNutritionGraph *const graph_;
};

class TZVNutritionSettingsFrame : public RecordSettings<TZVNutritionSettings> {
    Q_OBJECT

public:
    explicit TZVNutritionSettingsFrame(QWidget *parent);
};
