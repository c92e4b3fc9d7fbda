#pragma once
#include "core/base/moduleid.h"

class TfrmMain;

// What the user has chosen for the frame of the main window, and the dialog where he chooses.
class FramesetSettings : public QObject {
    Q_OBJECT

public:
    explicit FramesetSettings(TfrmMain &main);

    void LoadFramesetSettings();
    void LoadDesktopMenu();
    // Another container is shown, or the settings are others: its tool bars, buttons and shortcuts.
    void RefreshActionState(bool firstActivation, bool mainShortCuts = false);
    void ShowSettingsDialog(TModuleID module = miNone, const QString &parameters = {});

protected:
    bool eventFilter(QObject *object, QEvent *e) override;

private:
    void StoreSettings();

    TfrmMain &main_;
    int hintHidePause_ = -1;
};
