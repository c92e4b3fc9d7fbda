#pragma once
#include "controls/fields/monthcalendar.h"
#include "controls/layout.h"
#include "core/base/dates.h"

namespace ui {
// A day that is never left empty.
inline TZVDropDownMonthCalendar *DayField(const char *name, DateTime day = Today())
{
    auto *const field = MakeField<TZVDropDownMonthCalendar>(name);
    field->SetAllowEmpty(false);
    field->SetDate(day);
    return field;
}
}
