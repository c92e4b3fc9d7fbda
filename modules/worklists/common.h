#pragma once
#include "core/base/moduleid.h"
#include "frames/rowfilters.h"

int DaysLeft(DateTime due);                             // calendar days; below 0 when it is overdue
int UrgencyImage(const QString &priority);             // of "H" and "L", in Common_Images16
QColor OverdueColor();

// From "My work" into a casebook: to a record there, without the pop-ups on the way; or as if the user had opened it himself.
QString OpenRecordCommand(PatientID patient, CaseBookID caseBook, TModuleID module, DataRowID row, TModuleClass kind = mcView);
QString OpenCaseBookCommand(PatientID patient, CaseBookID caseBook, bool runMacro);
