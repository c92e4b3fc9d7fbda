#pragma once
#include "framework/settingsframe.h"
#include "modules/child_health/development/stepframes.h"

// The answers that "Set default values" gives at each age.
class TZVChildDevelopSettingsFrame : public TZVSettingsFrame {
    Q_OBJECT

public:
    explicit TZVChildDevelopSettingsFrame(QWidget *parent);

    void LoadSettings() override;
    void SaveSettings() override;
    void CancelSettings() override {}

private:
    void ShowStep();

    QComboBox *const cmbExamination;
    QWidget *const container_;
    std::map<int, TZVSettingsChildDevelopBase *> frames_;       // those that were opened keep what was chosen in them
};
