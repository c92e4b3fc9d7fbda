#pragma once
#include "framework/settingsframe.h"

// The page of a module that has nothing to set.
class EmptySettingsPage : public TZVSettingsFrame {
public:
    EmptySettingsPage(QWidget *parent, const QString &caption, int help = 0) : TZVSettingsFrame(parent)
    {
        setWindowTitle(caption);
        helpContext = help;
    }
    void SaveSettings() override {}
    void CancelSettings() override {}
};
