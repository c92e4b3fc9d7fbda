#pragma once
#include "core/session/settings.h"

// For what the user saves under a name: writes only this change, at once, into the settings as they are stored now, since the same user may
// work at another desk, too. Paths begin with "dbUser".
void ChangeUserSettings(const std::function<void(TRegItem &root)> &change);
// The same for what the program notes by itself. A failure is not shown: the change is then written with the next one, or at logout.
void NoteUserSettings(const std::function<void(TRegItem &root)> &change);
void RefreshUserSettings();             // before a dialog shows the settings to be changed

// The user's settings that a frame or page shows. Only those that the user changes there are stored: defaults and older values of this desk
// must not replace a choice that was made at another desk.
class ShownSettings {
public:
    using Write = std::function<void(TRegItem *node)>;      // all that is shown now
    void Begin(const QString &path, const Write &write);
    void Store(const Write &write);                         // again and again, as it changes

private:
    QString path_;
    std::unique_ptr<TRegItem> shown_;
};
