#include "core/base/convert.h"
#include "core/base/dates.h"
#include "extcommon/vbvalues.h"

namespace {
using Arguments = const QVariantList &;
enum FirstWeek { FirstJanuary = 1, FourDays, FullWeek };

[[noreturn]] void Refuse() { throw ScriptError(ScriptError::InvalidCall); }

QVariant Date(DateTime value)
{
    if (value.IsEmpty() || !(value.Value() < DateTime(QDate(9999, 12, 31)).Value() + 1))
        Refuse();
    return QVariant::fromValue(value);
}

DateTime Day(const QVariant &value)
{
    if (VBIs<DateTime>(value))
        return value.value<DateTime>();
    if (value.typeId() != QMetaType::QString)
        return Date(DateTime(VBNumber(value))).value<DateTime>();
    if (QTime time; value.toString().contains(':') && TryParseTime(value.toString(), time))
        return DateTime(time.msecsSinceStartOfDay() / 86400000.0);
    const DateTime date = VarToDateTime(value);
    return date.IsEmpty() ? throw ScriptError(ScriptError::TypeMismatch) : date;
}

// Days count from Sunday, 1. The choice 0 is that of the workstation.
int FirstDay(Arguments a, int index)
{
    const int chosen = VBArgumentIn(a, index, 1, 0, 7);
    return chosen ? chosen : QLocale().firstDayOfWeek() % 7 + 1;
}

int FirstWeekRule(Arguments a, int index)
{
    const int chosen = VBArgumentIn(a, index, FirstJanuary, 0, FullWeek);
    return chosen ? chosen : QLocale().firstDayOfWeek() == Qt::Monday ? FourDays : FirstJanuary;
}

int WeekDay(QDate day, int first) { return (day.dayOfWeek() % 7 + 8 - first) % 7 + 1; }

int Week(QDate day, int first, int rule)
{
    const auto begin = [&](int year) {
        const int before = WeekDay(QDate(year, 1, 1), first) - 1;
        return QDate(year, 1, 1).addDays(-before + ((rule == FourDays && before > 3) || (rule == FullWeek && before > 0) ? 7 : 0));
    };
    if (rule == FourDays && day >= begin(day.year() + 1))
        return 1;
    return int(begin(day.year() - (day < begin(day.year()))).daysTo(day) / 7 + 1);
}

// How many of an interval lie between the year 0 and the date: the difference of two is DateDiff.
qint64 Intervals(const QString &interval, DateTime date, int firstDay)
{
    const QDate day = date.ToQDate();
    const qint64 seconds = day.toJulianDay() * 86400 + date.ToQTime().msecsSinceStartOfDay() / 1000;
    if (interval == "yyyy")
        return day.year();
    if (interval == "q")
        return day.year() * 4 + (day.month() - 1) / 3;
    if (interval == "m")
        return day.year() * 12 + day.month();
    if (interval == "d" || interval == "y" || interval == "w")
        return day.toJulianDay();
    if (interval == "ww")
        return (day.toJulianDay() - WeekDay(day, firstDay)) / 7;
    if (interval == "h" || interval == "n" || interval == "s")
        return seconds / (interval == "h" ? 3600 : interval == "n" ? 60 : 1);
    Refuse();
}

DateTime Add(const QString &interval, int number, DateTime date)
{
    if (interval == "yyyy" || interval == "q" || interval == "m")
        return std::abs(number) > 120000 ? EmptyDate : date.AddMonths(number * (interval == "yyyy" ? 12 : interval == "q" ? 3 : 1));
    static const QHash<QString, double> days{{"d", 1}, {"y", 1}, {"w", 1}, {"ww", 7}, {"h", 1 / 24.0}, {"n", 1 / 1440.0}, {"s", 1 / 86400.0}};
    return days.contains(interval) ? DateTime(date.Value() + number * days[interval]) : EmptyDate;
}

int Part(const QString &interval, DateTime date, int firstDay = 1, int firstWeek = FirstJanuary)
{
    const QDate day = date.ToQDate();
    const QTime time = date.ToQTime();
    const QHash<QString, int> parts{{"yyyy", day.year()}, {"q", (day.month() + 2) / 3}, {"m", day.month()}, {"d", day.day()}, {"y", day.dayOfYear()},
                                    {"w", WeekDay(day, firstDay)}, {"ww", Week(day, firstDay, firstWeek)},
                                    {"h", time.hour()}, {"n", time.minute()}, {"s", time.second()}};
    return parts.contains(interval) ? parts[interval] : (Refuse(), 0);
}

// Month 13 is January of the next year, day 0 the last of the month before. Years of two digits lie between 1930 and 2029.
QVariant DateSerial(Arguments a)
{
    const int year = VBArgumentIn(a, 0, 0, 0, 9999), whole = year < 30 ? year + 2000 : year < 100 ? year + 1900 : year;
    return Date(DateTime(QDate(whole, 1, 1).addMonths(VBArgumentIn(a, 1, 0, -32768, 32767) - 1).addDays(VBArgumentIn(a, 2, 0, -32768, 32767) - 1)));
}

QVariant FormatDateTime(Arguments a)
{
    const DateTime date = Day(a[0]);
    switch (VBArgumentIn(a, 1, 0, 0, 4)) {
    case 1: return QLocale().toString(date.ToQDate(), QLocale::LongFormat);
    case 2: return DateToDisplayString(false, date);
    case 3: return QLocale().toString(date.ToQTime(), RegionalFormats().longTime);
    case 4: return date.ToQTime().toString("HH:mm");
    default: return VBText(Date(date));
    }
}

QLocale::FormatType NameForm(Arguments a) { return a.size() > 1 && VBTruth(a[1]) ? QLocale::ShortFormat : QLocale::LongFormat; }
}

void AddVBDateFunctions(VBFunctions &all)
{
    const auto add = [&](const char *name, int least, int most, auto run, bool passesNull = false) { all[name] = {least, most, run, passesNull}; };
    add("now", 0, 0, [](Arguments) { return Date(Now()); });
    add("date", 0, 0, [](Arguments) { return Date(Today()); });
    add("time", 0, 0, [](Arguments) { return Date(DateTime(Now().ToQTime().msecsSinceStartOfDay() / 86400000.0)); });
    add("timer", 0, 0, [](Arguments) { return Now().ToQTime().msecsSinceStartOfDay() / 1000.0; });
    add("cdate", 1, 1, [](Arguments a) { return Date(Day(a[0])); });
    add("datevalue", 1, 1, [](Arguments a) { return Date(Day(a[0]).Day()); });
    add("timevalue", 1, 1, [](Arguments a) { return Date(DateTime(Day(a[0]).ToQTime().msecsSinceStartOfDay() / 86400000.0)); });
    add("dateserial", 3, 3, DateSerial);
    add("timeserial", 3, 3, [](Arguments a) { return Date(DateTime((VBInteger(a[0]) * 3600.0 + VBInteger(a[1]) * 60.0 + VBInteger(a[2])) / 86400)); });
    add("formatdatetime", 1, 2, FormatDateTime);
    for (const auto &[name, interval] : {std::pair("year", "yyyy"), {"month", "m"}, {"day", "d"}, {"hour", "h"}, {"minute", "n"}, {"second", "s"}})
        add(name, 1, 1, [interval](Arguments a) { return Part(interval, Day(a[0])); }, true);
    add("weekday", 1, 2, [](Arguments a) { return Part("w", Day(a[0]), FirstDay(a, 1)); }, true);
    add("datepart", 2, 4, [](Arguments a) { return Part(VBText(a[0]).toLower(), Day(a[1]), FirstDay(a, 2), FirstWeekRule(a, 3)); }, true);
    add("weekdayname", 1, 3, [](Arguments a) { return QLocale().dayName((VBArgumentIn(a, 0, 0, 1, 7) + FirstDay(a, 2) + 4) % 7 + 1, NameForm(a)); });
    add("monthname", 1, 2, [](Arguments a) { return QLocale().monthName(VBArgumentIn(a, 0, 0, 1, 12), NameForm(a)); });
    add("dateadd", 3, 3, [](Arguments a) { return Date(Add(VBText(a[0]).toLower(), VBInteger(a[1]), Day(a[2]))); }, true);
    add("datediff", 3, 5, [](Arguments a) {
        const QString interval = VBText(a[0]).toLower();
        const qint64 between = Intervals(interval, Day(a[2]), FirstDay(a, 3)) - Intervals(interval, Day(a[1]), FirstDay(a, 3));
        return VBInteger(double(interval == "w" ? between / 7 : between));
    }, true);
}
