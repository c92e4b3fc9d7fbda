#pragma once
#include "core/base/moduleid.h"
#include "framework/usersettings.h"

class TfrmMain;

// What the user has chosen for the frame of the main window, and the dialog where he chooses.
class FramesetSettings : public QObject {
    Q_OBJECT

public:
    explicit FramesetSettings(TfrmMain &main);

    void LoadFramesetSettings(bool navigatorToo = true);
    void StoreNavigator();
    void LoadDesktopMenu();
    void RefreshActionState(bool firstActivation);      // another container is shown: its tool bars, buttons and shortcuts
    void ShowSettingsDialog(TModuleID module = miNone, const QString &parameters = {});

protected:
    bool eventFilter(QObject *object, QEvent *e) override;

private:
    void WriteNavigator(TRegItem *node) const;

    TfrmMain &main_;
    ShownSettings navigator_;
    int hintHidePause_ = -1;
};
