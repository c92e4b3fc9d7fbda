#pragma once
#include "core/base/datetime.h"

// Day and time to the second in the user's regional format. At midnight it is the day alone; no date gives an empty text.
QString MomentText(DateTime moment);
