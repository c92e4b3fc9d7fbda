#pragma once
#include "server/store.h"

inline constexpr char collectiveBillMessage[] = "ZRKEconomyDkCollectiveBill";

// The payer never got this message, or could not process it: its bills can be corrected, and are claimed anew.
void ReleaseCollectiveBill(Store &store, int message);
