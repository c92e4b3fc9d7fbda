#pragma once
#include "server/store.h"

// Adds the printouts and forms of resources/reports/ that were never added before. The store remembers their names, so printouts that an
// administrator has changed or deleted stay so.
void ShipReports(Store &store);

// Replaces printouts of earlier versions by those of this one, but for those that the clinic has designed itself. Done only on request, since
// workstations with different versions would otherwise change them to and fro.
void RenewReports(Store &store);

// To be called before a form gets another template. Documents that are written in it keep the former template, which cannot be chosen any more.
void KeepFormerForm(Store &store, int form, const QByteArray &next);
