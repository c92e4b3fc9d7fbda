#pragma once
#include "core/base/moduleid.h"

class TfrmMain;

// What the user has chosen for the frame of the main window, and the dialog where he chooses.
class FramesetSettings : public QObject {
    Q_OBJECT

public:
    explicit FramesetSettings(TfrmMain &main) : main_(main) {}

    void LoadFramesetSettings();
    void RefreshActionState(bool firstActivation);      // another container is shown: its tool bars, buttons and shortcuts
    void SaveToolbars() {}
    void ShowSettingsDialog(TModuleID module = miNone, const QString &parameters = {});

private:
    TfrmMain &main_;
};
