#pragma once
#include "core/base/clinicclock.h"

// The end of a minute, so that whoever comes back just in time does not find the session ended.
inline DateTime ThisMinute()
{
    constexpr double minutes = 24 * 60;
    return DateTime(std::ceil(std::round(UtcNow().Value() * minutes * 60000) / 60000) / minutes);
}

// In which minute somebody was last at work. It goes to the server with every call, as the ticket does, and a session lasts and ends by it alone.
// The client sets it to that of the last key or click. A program without keys calls when somebody wants something of it.
inline std::function<DateTime()> lastUse = ThisMinute;
