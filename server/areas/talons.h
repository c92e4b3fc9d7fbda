#pragma once
#include "server/store.h"

inline constexpr char talonReportMessage[] = "ZRKTalonLvReport";

// The agency never got this report, or could not process it: Talons that no other report has told of are to be sent anew.
void ReleaseTalons(Store &store, int message);
