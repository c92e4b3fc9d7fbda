#include "core/base/clinicclock.h"
#include "core/base/clinicforms.h"
#include "core/base/error.h"

namespace {
thread_local const ClinicForms *clinicForms = nullptr;

FormatSettings ReadFormats(const QLocale &locale)
{
    FormatSettings formats{locale.dateFormat(QLocale::ShortFormat), locale.timeFormat(QLocale::ShortFormat), {}};
    // Two digits of a birth year do not tell the child from the great-grandmother.
    if (!formats.shortDate.contains("yyyy"))
        formats.shortDate.replace("yy", "yyyy");
    if (formats.shortDate.contains("MMM") || !formats.shortDate.contains("yyyy"))
        formats.shortDate = "yyyy-MM-dd";
    if (!formats.shortTime.contains("mm") || formats.shortTime.contains("ss"))
        formats.shortTime = "HH:mm";
    formats.longTime = formats.shortTime;
    const qsizetype minutes = formats.longTime.indexOf("mm");
    formats.longTime.insert(minutes + 2, formats.longTime.mid(minutes - 1, 1) + "ss");      // "08.30.15" where it is "08.30"
    return formats;
}

QString Text(DateTime value, const QString &format)
{
    return value.IsEmpty() ? QString() : FormsLocale().toString(value.ToQDateTime(), format);
}

// A year of two digits can mean one that is up to so many years ahead; otherwise it lies in the past.
constexpr int yearsAhead = 10;

QDate DateOf(const QString &year, const QString &month, const QString &day)
{
    int y = year.toInt();
    if (year.size() == 2) {
        const int last = Today().ToQDate().year() + yearsAhead;
        y += last / 100 * 100;
        if (y > last)
            y -= 100;
    }
    // Eight digits that begin with the year, read from the day on, always end in an earlier "year": so both orders can be told apart.
    return (year.size() == 2 || year.size() == 4) && y >= 1700 ? QDate(y, month.toInt(), day.toInt()) : QDate();
}

// The three parts in the order in which they were typed.
QDate InRegionalOrder(const QStringList &parts)
{
    const QString &format = RegionalFormats().shortDate;
    const qsizetype y = format.indexOf('y'), m = format.indexOf('M'), d = format.indexOf('d');
    const auto place = [&](qsizetype at) { return int(y < at) + int(m < at) + int(d < at); };
    return DateOf(parts[place(y)], parts[place(m)], parts[place(d)]);
}

QDate ParseDate(const QString &text)
{
    static const QRegularExpression parted("^(\\d{1,4})\\s*([-./ ])\\s*(\\d{1,2})\\s*([-./ ])\\s*(\\d{1,4})\\.?$");
    static const QRegularExpression digits("^(\\d\\d)(\\d\\d)(\\d\\d)(\\d\\d)?$");
    if (const auto match = parted.match(text); match.hasMatch()) {
        const QStringList parts{match.captured(1), match.captured(3), match.captured(5)};
        if (parts[0].size() == 4)
            return DateOf(parts[0], parts[1], parts[2]);
        // Where the year comes first, a short year is only read with the country's own separator: with others, "13/1-27" means the 13th of January.
        const QString &format = RegionalFormats().shortDate;
        const QString sign = format.mid(format.lastIndexOf('y') + 1, 1);
        return format.startsWith('y') && (match.captured(2) != sign || match.captured(4) != sign) ? QDate() : InRegionalOrder(parts);
    }
    if (!digits.match(text).hasMatch())
        return {};
    const bool yearFirst = RegionalFormats().shortDate.startsWith('y');
    if (text.size() == 6)
        return InRegionalOrder({text.mid(0, 2), text.mid(2, 2), text.mid(4, 2)});
    const QDate iso = DateOf(text.left(4), text.mid(4, 2), text.mid(6, 2));
    return iso.isValid() || yearFirst ? iso : InRegionalOrder({text.mid(0, 2), text.mid(2, 2), text.mid(4, 4)});
}

QString Count(int number, const char *one, const char *many)
{
    return number == 1 ? QCoreApplication::translate("Dates", one) : QCoreApplication::translate("Dates", many).arg(number);
}
}

const FormatSettings &RegionalFormats()
{
    static const FormatSettings formats = ReadFormats(QLocale());
    return clinicForms ? clinicForms->formats : formats;
}

ClinicForms::ClinicForms() : ClinicForms(ClinicLocale(), ReadFormats(ClinicLocale())) {}

ClinicForms::ClinicForms(const QLocale &locale, const FormatSettings &formats)
    : locale(locale), formats(formats), outer_(std::exchange(clinicForms, this))
{
}

YearFirstDates::YearFirstDates() : ClinicForms(FormsLocale(), {"yyyy-MM-dd", RegionalFormats().shortTime, RegionalFormats().longTime}) {}

ClinicForms::~ClinicForms()
{
    clinicForms = outer_;
}

DeskForms::DeskForms() : outer_(std::exchange(clinicForms, nullptr)) {}

DeskForms::~DeskForms()
{
    clinicForms = outer_;
}

QLocale FormsLocale()
{
    return clinicForms ? clinicForms->locale : QLocale();
}

QString DateToDisplayString(bool withTime, DateTime value)
{
    return withTime ? DateTimeToShortString(value) : Text(value, RegionalFormats().shortDate);
}

QString DateTimeToShortString(DateTime value)
{
    return Text(value, RegionalFormats().shortDate + ' ' + RegionalFormats().shortTime);
}

QString MomentText(DateTime moment)
{
    const FormatSettings &formats = RegionalFormats();
    return Text(moment, moment == moment.Day() ? formats.shortDate : formats.shortDate + ' ' + formats.longTime);
}

QString TimeToShortString(DateTime value)
{
    return Text(value, RegionalFormats().shortTime);
}

QString DateTimeToXML(DateTime value)
{
    return value.ToQDateTime().toString(u"yyyy-MM-dd'T'HH:mm:ss.zzz");
}

QString DateTimeToXMLDate(DateTime value)
{
    return DateTimeToXML(value).left(10);
}

DateTime XMLToDateTime(const QString &text)
{
    static const QRegularExpression form("^(\\d{4}-\\d\\d-\\d\\d)(?:T(\\d\\d:\\d\\d:\\d\\d)(?:\\.(\\d+))?)?(?:Z|[+-]\\d\\d:?\\d\\d)?$");
    const auto match = form.match(text.trimmed());
    const QDate date = QDate::fromString(match.captured(1), Qt::ISODate);
    const QTime time = match.captured(2).isEmpty() ? QTime(0, 0) : QTime::fromString(match.captured(2), Qt::ISODate);
    if (!date.isValid() || !time.isValid())
        throw ConvertError(QCoreApplication::translate("Dates", "\"%1\" is not a date and time.").arg(text));
    const bool isEndOfDay = match.captured(2).startsWith("24");         // QTime takes 24:00:00 for 0:00
    return DateTime(date.addDays(isEndOfDay), time.addMSecs(match.captured(3).left(3).leftJustified(3, '0').toInt()));
}

bool TryParseDate(const QString &text, DateTime &date)
{
    const QDate parsed = ParseDate(text.trimmed());
    if (parsed.isValid())
        date = DateTime(parsed);
    return parsed.isValid();
}

bool TryParseTime(const QString &text, QTime &time)
{
    static const QRegularExpression form("^(\\d{1,2})(?:[:.]?(\\d\\d)(?:[:.](\\d\\d))?)?(?:\\s*([AaPp])\\.?[Mm]\\.?)?$");
    const auto match = form.match(text.trimmed());
    int hour = match.captured(1).toInt();
    if (const QString half = match.captured(4).toLower(); !half.isEmpty()) {
        if (hour < 1 || hour > 12)
            return false;
        hour = hour % 12 + (half == "p" ? 12 : 0);
    }
    const QTime parsed(hour, match.captured(2).toInt(), match.captured(3).toInt());
    if (!match.hasMatch() || !parsed.isValid())
        return false;
    time = parsed;
    return true;
}

bool TryParseDateTime(const QString &text, DateTime &value)
{
    if (TryParseDate(text, value))
        return true;
    static const QRegularExpression withTime("^(.*\\d\\.?)[ T]\\s*(\\d{1,2}[:.]\\d\\d.*)$");
    const auto match = withTime.match(text.trimmed());
    const QDate date = ParseDate(match.captured(1).trimmed());
    QTime time;
    if (!date.isValid() || !TryParseTime(match.captured(2), time))
        return false;
    value = DateTime(date, time);
    return true;
}

QString FormatAgeBetween(DateTime one, DateTime other)
{
    if (one.IsEmpty() || other.IsEmpty())
        return {};
    const QDate birth = std::min(one, other).ToQDate(), day = std::max(one, other).ToQDate();
    const int months = (day.year() - birth.year()) * 12 + day.month() - birth.month() - (day.day() < birth.day());
    if (months < 2)
        return Count(int(birth.daysTo(day)), QT_TRANSLATE_NOOP("Dates", "1 day"), QT_TRANSLATE_NOOP("Dates", "%1 days"));
    const QString rest = Count(months < 24 ? months : months % 12, QT_TRANSLATE_NOOP("Dates", "1 month"), QT_TRANSLATE_NOOP("Dates", "%1 months"));
    if (months < 24)
        return rest;
    const QString years = QCoreApplication::translate("Dates", "%1 years").arg(months / 12);
    return months % 12 == 0 ? years : years + ' ' + rest;
}

int DiffMinutes(DateTime later, DateTime earlier)
{
    const auto minutes = [](DateTime t) { return std::llround(std::floor(double(std::llround(t.Value() * 86400000.0)) / 60000)); };
    return int(minutes(later) - minutes(earlier));
}
