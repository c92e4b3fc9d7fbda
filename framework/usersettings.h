#pragma once
#include "core/session/settings.h"

// What the user saves by name: it is written at once, and only that, into his settings as they are stored by now. He may be at work at another
// desk, too. Paths begin with "dbUser".
void ChangeUserSettings(const std::function<void(TRegItem &root)> &change);
