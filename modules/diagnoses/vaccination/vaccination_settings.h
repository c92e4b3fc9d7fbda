#pragma once
#include "framework/settingsframe.h"

// The lot numbers that the editor offers. Changes are stored at once.
class TZVVaccinationSettingsFrame : public TZVSettingsFrame {
    Q_OBJECT

public:
    explicit TZVVaccinationSettingsFrame(QWidget *parent);

    void LoadSettings() override;
    void SaveSettings() override {}
    void CancelSettings() override {}

private:
    bool IsNewLotNumber(const QString &number);         // else the user was told why not
    void UpdateButtons();

    QListWidget *memBatch;
    QPushButton *btnDelete, *btnRename;
};
