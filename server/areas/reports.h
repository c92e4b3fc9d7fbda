#pragma once
#include "server/store.h"

// Adds the printouts and forms of resources/reports/ that the store does not know yet. What an administrator has changed or deleted
// stays so, because the store remembers each name.
void ShipReports(Store &store);

// Brings the printouts that a clinic was given by an earlier version to those of this one, but for what its administrators have designed.
// Only on request: workstations of two versions would change them to and fro.
void RenewReports(Store &store);

// Before a form of documents gets another template: those that are written go on with the former one, which nobody can choose any more.
void KeepFormerForm(Store &store, int form, const QByteArray &next);
