#pragma once
#include "core/base/datetime.h"

// The user's regional formats. Filters, commands and texts take them from here, so that each reads what another has written.
struct FormatSettings {
    QString shortDate, shortTime, longTime;
};
const FormatSettings &RegionalFormats();

// No date gives an empty text.
QString DateToDisplayString(bool withTime, DateTime value);
QString DateTimeToShortString(DateTime value);          // with its time
QString TimeToShortString(DateTime value);
QString DateTimeToXML(DateTime value);                  // always with milliseconds, never with a zone
QString DateTimeToXMLDate(DateTime value);
DateTime XMLToDateTime(const QString &text);            // a zone is cut off, not applied; throws ConvertError

// What a user types: the order of the regional format, any separator, or six or eight digits without one.
bool TryParseDate(const QString &text, DateTime &date);
bool TryParseTime(const QString &text, QTime &time);             // "8:30", "0830", "8", "8.30 pm"
bool TryParseDateTime(const QString &text, DateTime &value);     // the same, with or without a time behind it

QString FormatAgeBetween(DateTime one, DateTime other); // the earlier one is the birth date
int DiffMinutes(DateTime later, DateTime earlier);      // between whole minutes
