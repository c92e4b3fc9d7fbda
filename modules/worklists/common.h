#pragma once
#include "controls/lists/rowkey.h"
#include "frames/rowfilters.h"
#include "framework/messagehub.h"
#include "modules/record/datarow.h"

int DaysLeft(DateTime due);                             // calendar days; below 0 when it is overdue
int UrgencyImage(const QString &priority);             // of "H" and "L", in Common_Images16
QColor OverdueColor();
// A choice in a list stands for what was shown: when a colleague has changed the record since, it is neither ticked nor selected any more.
RowKey KeyOfShown(const DataRow &record);
// Signed in a list of "My work". The lists of an open casebook hear only what the record's own module says.
void PostSigned(const ModuleListener &list, int module, const DataRow &record);
