#include "modules/worklists/common.h"
#include "core/session/colours.h"
#include "core/session/framedata.h"

int DaysLeft(DateTime due)
{
    return due.IsEmpty() ? 0 : int(Today().ToQDate().daysTo(due.ToQDate()));
}

int UrgencyImage(const QString &priority)
{
    return priority == "H" ? 2 : priority == "L" ? 3 : -1;
}

QColor OverdueColor()
{
    return FrameData()->Colors().Div().GetHighLightTextColor();
}

void PostSigned(const ModuleListener &list, int module, const DataRow &record)
{
    for (const DataRowID id : {record.id, record.cancelRow})        // who signs a drug has signed that it was stopped
        if (id)
            PostAppMessage({.number = amDataRowSigned, .sender = module, .value = id.value, .patient = record.patientID, .from = &list.Events()});
}
