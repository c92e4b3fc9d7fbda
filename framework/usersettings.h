#pragma once
#include "core/session/settings.h"

// For what the user saves by name: only this change is written, at once, into his settings as they are stored by now. He may be at work at another
// desk, too. Paths begin with "dbUser".
void ChangeUserSettings(const std::function<void(TRegItem &root)> &change);
// The same for what is noted beside the user's work. A failure does not disturb him: the change is then written with the next one or at logout.
void NoteUserSettings(const std::function<void(TRegItem &root)> &change);
void RefreshUserSettings();             // before a dialog shows the settings to be changed

// What a frame or page shows of the user's settings. Only what he changes there is stored: a default, or a value that only this desk
// remembers, must not take the place of what he has chosen at another desk.
class ShownSettings {
public:
    using Write = std::function<void(TRegItem *node)>;      // all that is shown now
    void Begin(const QString &path, const Write &write);
    void Store(const Write &write);                         // again and again, as it changes

private:
    QString path_;
    std::unique_ptr<TRegItem> shown_;
};
