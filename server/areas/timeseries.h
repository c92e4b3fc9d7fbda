#pragma once
#include "server/call.h"

// What a record of growth or of measurements holds, a line for each value. No module shows these two, and paper needs them all the same.
QString MeasuredText(Store &store, DataRowID id);
