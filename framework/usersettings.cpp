#include "framework/usersettings.h"
#include "core/session/framedata.h"
#include "framework/customsettings.h"

void RefreshUserSettings()
{
    FrameData()->settings->GetItem("dbUser")->TakeValues(*LoadDbSettings("dbUser"));
}

void ChangeUserSettings(const std::function<void(TRegItem &root)> &change)
{
    RefreshUserSettings();
    TRegItem &root = *FrameData()->settings;
    change(root);
    SaveDbSettings(*root.GetItem("dbUser"));
}

void NoteUserSettings(const std::function<void(TRegItem &root)> &change)
{
    try {
        ChangeUserSettings(change);
    } catch (const std::exception &) {
        change(*FrameData()->settings);
    }
}

void ShownSettings::Begin(const QString &path, const Write &write)
{
    path_ = path;
    shown_ = FrameData()->settings->CloneItem(path);
    write(shown_.get());
    shown_->ChangesAreStored();
}

void ShownSettings::Store(const Write &write)
{
    if (!shown_)
        return;                 // the page was never shown, so its fields hold nothing that the user has chosen
    write(shown_.get());
    if (!shown_->IsModified())
        return;
    NoteUserSettings([&](TRegItem &root) { shown_->ApplyChangesTo(*root.GetItem(path_)); });
    shown_->ChangesAreStored();
}
