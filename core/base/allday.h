#pragma once
#include "core/base/datetime.h"

// An event of the whole day has no time of its own: it is stored with these few seconds after midnight.
inline std::pair<DateTime, DateTime> AllDayTimes(DateTime day)
{
    return {DateTime(day.ToQDate(), QTime(0, 0, 5)), DateTime(day.ToQDate(), QTime(0, 0, 15))};
}

inline bool IsAllDay(DateTime start, DateTime end)
{
    return start.ToQTime() < QTime(0, 0, 7) && end.ToQTime() < QTime(0, 0, 17) && end - start < 0.5;
}
