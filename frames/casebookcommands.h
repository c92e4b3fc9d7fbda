#pragma once
#include "core/base/moduleid.h"
#include "core/facade/types.h"

// Into a casebook (-1: the user is asked which): to a record there, without the pop-ups on the way; or as if the user had opened it himself.
QString OpenRecordCommand(PatientID patient, CaseBookID caseBook, TModuleID module, DataRowID row, TModuleClass kind = mcView);
QString OpenCaseBookCommand(PatientID patient, CaseBookID caseBook = CaseBookID(-1), bool runMacro = false);
