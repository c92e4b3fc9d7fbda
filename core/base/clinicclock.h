#pragma once
#include "core/base/datetime.h"

// Where the clinic is, which every desk hears from its store: Now() is the time there, and money is that of the country. As long as nobody has
// told, this computer stands there.
void SetClinicZone(const QTimeZone &zone);
QTimeZone ClinicZone();
QLocale::Territory ClinicCountry();     // any, as long as nobody has told
QLocale ClinicLocale();                 // the language and forms of that country, until then those of this desk

// For sessions and locks: the night in which the clocks change would end them all.
DateTime UtcNow();
