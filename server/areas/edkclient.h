#pragma once
#include "server/store.h"

inline constexpr char collectiveBillMessage[] = "ZRKEconomyDkCollectiveBill";

// The payer never got this message, or could not process it: the bills of its collective bill can be corrected, and are claimed anew. Its
// invoice is still to be sent.
void ReleaseBills(Store &store, int message);
void SendInvoiceAfterAll(Store &store, int message);        // a canceled message is restored; refused when another one has replaced it
