#pragma once
#include "server/store.h"

inline constexpr char collectiveBillMessage[] = "ZRKEconomyDkCollectiveBill";

// For a message that the payer never got, or could not process: the bills of its collective bill can be corrected and claimed again, or its
// invoice is to be sent again.
void ReleaseBills(Store &store, int message);
void SendInvoiceAfterAll(Store &store, int message);        // when a canceled message is restored; throws when another message has replaced it
