#pragma once
#include "server/store.h"

inline constexpr char talonReportMessage[] = "ZRKTalonLvReport";

// For a report that the agency never got, or could not process: its Talons are to be reported again, unless another report has them.
// Whoever calls it has taken the name "Talons" by Alone, or a colleague who saves a Talon at this moment would write back that it is reported.
void ReleaseTalons(Store &store, int message);
