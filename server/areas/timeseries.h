#pragma once
#include "server/call.h"

// The values of a record of growth or measurements, one in each line. No module shows such records, but a printed casebook has them.
QString MeasuredText(Store &store, DataRowID id);
