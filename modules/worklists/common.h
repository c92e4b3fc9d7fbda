#pragma once
#include "framework/messagehub.h"
#include "modules/record/waitingrecords.h"

int DaysLeft(DateTime due);                             // calendar days; below 0 when it is overdue
int UrgencyImage(const QString &priority);             // of "H" and "L", in Common_Images16
QColor OverdueColor();
// Signed in a list of "My work". The lists of an open casebook hear only what the record's own module says.
void PostSigned(const ModuleListener &list, int module, const DataRow &record);
