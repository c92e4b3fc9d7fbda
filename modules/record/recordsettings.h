#pragma once
#include "controls/layout.h"
#include "core/session/framedata.h"
#include "framework/customsettings.h"
#include "framework/settingsframe.h"

// The settings page of a module whose settings are a struct (see customsettings.h). Its constructor lays out the fields:
//     setLayout(column(bind("chkShowEnded", tr("&Show ended warnings"), &WarningSettings::showEnded)));
template<class S> class RecordSettings : public TZVSettingsFrame {
public:
    void LoadSettings() override
    {
        if (!IsLoaded())
            bind.Show(Node().template Read<S>());
        TZVSettingsFrame::LoadSettings();
    }
    void SaveSettings() override
    {
        if (!IsModified())
            return;
        S settings = Node().template Read<S>();
        bind.Read(settings);
        Node().Write(settings);
        SetModified(false);
        PostPrivateUpdate(0);
    }
    void CancelSettings() override {}

protected:
    RecordSettings(QWidget *parent, const QString &caption) : TZVSettingsFrame(parent)
    {
        setWindowTitle(caption);
        bind.OnChanged(this, [this] { SetModified(); });
    }
    Bind<S> bind;

private:
    TZVCustomSettings Node() const { return TZVCustomSettings(FrameData()->settings.get(), ModuleSettingsPath(GetModuleID())); }
};
