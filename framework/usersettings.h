#pragma once
#include "core/session/settings.h"

// What the user saves by name: it is written at once, and only that, into his settings as they are stored by now. He may be at work at another
// desk, too. Paths begin with "dbUser".
void ChangeUserSettings(const std::function<void(TRegItem &root)> &change);
// The same for what is noted beside his work, and no reason to disturb it: when it cannot be written now, it is with the next change or at logout.
void NoteUserSettings(const std::function<void(TRegItem &root)> &change);
void RefreshUserSettings();             // before a dialog shows them to be changed

// What a frame or page shows of the user's settings. Only what he changes there is stored: what it shows because nothing was stored, or because this
// desk remembers it, must not take the place of what he has chosen at another desk.
class ShownSettings {
public:
    using Write = std::function<void(TRegItem *node)>;      // all that is shown now
    void Begin(const QString &path, const Write &write);
    void Store(const Write &write);                         // again and again, as it changes

private:
    QString path_;
    std::unique_ptr<TRegItem> shown_;
};
