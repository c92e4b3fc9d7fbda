#include "core/base/clinicclock.h"

namespace {
constexpr QDate epoch = QDate::fromJulianDay(2415019);         // 30 December 1899, there before any static date needs it
double standingClock = EmptyDate.Value();

QTimeZone &ToldZone()
{
    static QTimeZone zone;
    return zone;
}
}

DateTime::DateTime(QDate date, QTime time)
{
    if (date.isValid())
        days_ = double(epoch.daysTo(date)) + (time.isValid() ? time.msecsSinceStartOfDay() / 86400000.0 : 0);
}

DateTime::DateTime(const QDateTime &value) : DateTime(value.date(), value.time()) {}

DateTime DateTime::Day() const
{
    return IsEmpty() ? *this : DateTime(ToQDate());
}

QDate DateTime::ToQDate() const
{
    return IsEmpty() ? QDate() : epoch.addDays(std::llround(days_ * 86400000.0) / 86400000 - (std::llround(days_ * 86400000.0) % 86400000 < 0));
}

QTime DateTime::ToQTime() const
{
    if (IsEmpty())
        return QTime(0, 0);
    const qint64 rest = std::llround(days_ * 86400000.0) % 86400000;
    return QTime::fromMSecsSinceStartOfDay(int(rest < 0 ? rest + 86400000 : rest));
}

// In UTC, and not in a real time zone, where a change of the clocks leaves out an hour. In Denmark and Latvia some days began with that hour, and
// patients who were born on them would have no birth date.
QDateTime DateTime::ToQDateTime() const
{
    return IsEmpty() ? QDateTime() : QDateTime(ToQDate(), ToQTime(), Qt::UTC);
}

DateTime DateTime::AddMinutes(int minutes) const
{
    return IsEmpty() ? *this : DateTime(days_ + minutes / 1440.0);
}

DateTime DateTime::AddMonths(int months) const
{
    return IsEmpty() ? *this : DateTime(ToQDate().addMonths(months), ToQTime());
}

DateTime Now()
{
    const DateTime set(standingClock);
    return set.IsEmpty() ? DateTime(QDateTime::currentDateTimeUtc().toTimeZone(ClinicZone())) : set;
}

DateTime UtcNow()
{
    const DateTime set(standingClock);
    return DateTime(set.IsEmpty() ? QDateTime::currentDateTimeUtc() : QDateTime(set.ToQDate(), set.ToQTime(), ClinicZone()).toUTC());
}

void SetClinicZone(const QTimeZone &zone)
{
    ToldZone() = zone;
}

QTimeZone ClinicZone()
{
    return ToldZone().isValid() ? ToldZone() : QTimeZone::systemTimeZone();
}

QLocale::Territory ClinicCountry()
{
    return ToldZone().isValid() ? ToldZone().territory() : QLocale::AnyTerritory;
}

QLocale ClinicLocale()
{
    const QLocale::Territory country = ClinicCountry();
    if (country == QLocale::AnyTerritory)
        return {};
    // Of these Qt takes another language first: American patients would be told the time in Cherokee.
    const bool isEnglish = country == QLocale::UnitedStates || country == QLocale::UnitedKingdom || country == QLocale::SouthAfrica;
    return QLocale(isEnglish ? QLocale::English : QLocale::AnyLanguage, country);
}

DateTime Today()
{
    return Now().Day();
}

void SetNow(DateTime moment)
{
    standingClock = moment.Value();
}
