#pragma once
#include "frames/rowfilters.h"

int DaysLeft(DateTime due);                             // calendar days; below 0 when it is overdue
int UrgencyImage(const QString &priority);             // of "H" and "L", in Common_Images16
QColor OverdueColor();
