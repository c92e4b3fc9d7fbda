#pragma once
#include "core/base/datetime.h"

// A value read as another type. Null gives 0, false, no date or an empty text; what cannot be read throws ConvertError.
// Texts are read and written in the regional forms.
int VarToInt(const QVariant &value);                    // rounded
double VarToDouble(const QVariant &value);              // of a date its days
bool VarToBool(const QVariant &value);
DateTime VarToDateTime(const QVariant &value);
QString VarToText(const QVariant &value);
bool IsDateTime(const QVariant &value);
