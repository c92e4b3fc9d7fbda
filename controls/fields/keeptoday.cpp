#include "controls/fields/keeptoday.h"
#include "controls/fields/monthcalendar.h"

void KeepToday(QWidget *filters)
{
    const QDate today = Today().ToQDate(), before = filters->property("today").toDate();
    filters->setProperty("today", today);
    if (!before.isValid() || before == today)
        return;
    for (TZVDropDownMonthCalendar *const field : filters->findChildren<TZVDropDownMonthCalendar *>())
        if (!field->IsDateEmpty() && field->GetDate().ToQDate() == before)
            field->SetDate(Today());
}
