#pragma once
#include "server/store.h"

inline constexpr char talonReportMessage[] = "ZRKTalonLvReport";

// For a report that the agency never got, or could not process: its Talons are to be reported again, unless another report has them.
void ReleaseTalons(Store &store, int message);
