#pragma once
#include "server/store.h"

// Adds the printouts and forms of resources/reports/ that the store does not know yet. What an administrator has changed or deleted
// stays so, because the store remembers each name.
void ShipReports(Store &store);
