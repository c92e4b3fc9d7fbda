#pragma once
#include "core/base/datetime.h"

// Whole years, new ones from the birthday on; 29 February is the last of the month in other years.
inline int AgeInYears(DateTime birth, DateTime day)
{
    const QDate born = birth.ToQDate(), on = day.ToQDate();
    const int years = on.year() - born.year();
    return years - (born.addYears(years) > on);
}
