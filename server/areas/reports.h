#pragma once
#include "server/store.h"

// Adds the forms of resources/reports/ that were never added before, and the printouts of which the clinic has none: so a printout that an
// administrator has spoiled comes back when he deletes it. What he has changed stays so.
void ShipReports(Store &store);

// Replaces printouts of earlier versions by those of this one, but for those that the clinic has designed itself. Done only on request, since
// workstations with different versions would otherwise change them to and fro.
void RenewReports(Store &store);

// To be called before a form gets another template. Documents that are written in it keep the former template, which cannot be chosen any more.
void KeepFormerForm(Store &store, int form, const QByteArray &next);
