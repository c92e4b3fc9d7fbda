#include "core/base/convert.h"
#include "core/base/dates.h"
#include "core/base/msgdialogs.h"
#include "extcommon/vbvalues.h"

namespace {
using Arguments = const QVariantList &;
constexpr int any = 1000;

QVariant Date(DateTime value) { return QVariant::fromValue(value); }
DateTime Day(const QVariant &value)
{
    const DateTime date = VBIs<DateTime>(value) ? value.value<DateTime>() : VarToDateTime(VBIsNull(value) ? VBText(value) : value);
    return date.IsEmpty() ? DateTime(0.0) : date;
}
int Count(Arguments a, int index, int standard) { return a.size() > index ? VBInteger(a[index]) : standard; }
Qt::CaseSensitivity Case(Arguments a, int index) { return Count(a, index, 0) == 1 ? Qt::CaseInsensitive : Qt::CaseSensitive; }

bool Is(const std::function<void()> &conversion)
{
    try {
        conversion();
        return true;
    } catch (const std::exception &) {
        return false;
    }
}

QString TypeName(const QVariant &value)
{
    static const QHash<int, QString> names{{QMetaType::UnknownType, "Empty"}, {QMetaType::Nullptr, "Null"}, {QMetaType::Bool, "Boolean"}, {QMetaType::Int, "Long"},
                                           {QMetaType::Double, "Double"}, {QMetaType::QString, "String"}, {QMetaType::fromType<DateTime>().id(), "Date"},
                                           {QMetaType::fromType<VBArray>().id(), "Variant()"}};
    return names.value(value.typeId(), "Object");
}

// How many of an interval lie between the year 0 and the date: the difference of two is DateDiff.
qint64 Intervals(const QString &interval, DateTime date)
{
    const QDate day = date.ToQDate();
    const qint64 seconds = std::llround(date.Value() * 86400);
    if (interval == "yyyy")
        return day.year();
    if (interval == "q")
        return day.year() * 4 + (day.month() - 1) / 3;
    if (interval == "m")
        return day.year() * 12 + day.month();
    if (interval == "d" || interval == "y")
        return day.toJulianDay();
    if (interval == "ww")
        return (day.toJulianDay() + 1) / 7;             // weeks begin on Sunday
    if (interval == "h" || interval == "n" || interval == "s")
        return seconds / (interval == "h" ? 3600 : interval == "n" ? 60 : 1);
    throw Error("Invalid procedure call");
}

DateTime Add(const QString &interval, double number, DateTime date)
{
    const int whole = VarToInt(number);
    if (interval == "yyyy" || interval == "q" || interval == "m")
        return date.AddMonths(whole * (interval == "yyyy" ? 12 : interval == "q" ? 3 : 1));
    static const QHash<QString, double> days{{"d", 1}, {"y", 1}, {"w", 1}, {"ww", 7}, {"h", 1 / 24.0}, {"n", 1 / 1440.0}, {"s", 1 / 86400.0}};
    if (!days.contains(interval))
        throw Error("Invalid procedure call");
    return DateTime(date.Value() + whole * days[interval]);
}

int Part(const QString &interval, DateTime date)
{
    const QDate day = date.ToQDate();
    const QTime time = date.ToQTime();
    const QHash<QString, int> parts{{"yyyy", day.year()}, {"q", (day.month() + 2) / 3}, {"m", day.month()}, {"d", day.day()}, {"y", day.dayOfYear()},
                                    {"w", day.dayOfWeek() % 7 + 1}, {"ww", (day.dayOfYear() + QDate(day.year(), 1, 1).dayOfWeek() % 7 + 6) / 7},
                                    {"h", time.hour()}, {"n", time.minute()}, {"s", time.second()}};
    if (!parts.contains(interval))
        throw Error("Invalid procedure call");
    return parts[interval];
}

QVariant MsgBox(Arguments a)
{
    constexpr TMsgDlgButtons buttons[] = {mbOK, mbOK | mbCancel, mbAbort | mbRetry, mbYes | mbNo | mbCancel, mbYes | mbNo, mbRetry | mbCancel};
    const int wanted = Count(a, 1, 0) & 7;
    return int(MessageDlgCaption(a.size() > 2 ? VBText(a[2]) : QString(), VBText(a[0]), mtInformation, buttons[wanted > 5 ? 0 : wanted], HelpContext(),
                                 wanted < 2 ? mbOK : wanted == 3 || wanted == 4 ? mbYes : mbRetry));
}

QVariant InputBox(Arguments a)
{
    return QInputDialog::getText(nullptr, a.size() > 1 ? VBText(a[1]) : QString(), VBText(a[0]), QLineEdit::Normal, a.size() > 2 ? VBText(a[2]) : QString());
}

double RoundHalfEven(double number, int digits)
{
    const double scale = std::pow(10.0, digits);
    return std::nearbyint(number * scale) / scale;
}

QHash<QString, VBFunction> MakeFunctions()
{
    QHash<QString, VBFunction> all;
    const auto add = [&](const char *name, int least, int most, auto run) { all[name] = {least, most, run}; };
    const auto constant = [&](const char *name, const QVariant &value) { all[name] = {0, 0, [value](Arguments) { return value; }}; };

    constant("true", true);
    constant("false", false);
    constant("empty", QVariant());
    constant("null", vbNull);
    constant("nothing", QVariant::fromValue(VBObjectPtr()));
    for (const auto &[name, text] : {std::pair("vbcr", "\r"), {"vblf", "\n"}, {"vbcrlf", "\r\n"}, {"vbnewline", "\r\n"}, {"vbtab", "\t"}, {"vbnullstring", ""}})
        constant(name, QString(text));
    for (const auto &[name, number] : {std::pair("vbbinarycompare", 0), {"vbtextcompare", 1}, {"vbokonly", 0}, {"vbokcancel", 1}, {"vbyesnocancel", 3}, {"vbyesno", 4},
                                       {"vbok", 1}, {"vbcancel", 2}, {"vbyes", 6}, {"vbno", 7}, {"vbcritical", 16}, {"vbquestion", 32}, {"vbexclamation", 48}, {"vbinformation", 64},
                                       {"vbsunday", 1}, {"vbmonday", 2}, {"vbtuesday", 3}, {"vbwednesday", 4}, {"vbthursday", 5}, {"vbfriday", 6}, {"vbsaturday", 7}})
        constant(name, number);

    // Texts
    add("len", 1, 1, [](Arguments a) { return int(VBText(a[0]).size()); });
    add("left", 2, 2, [](Arguments a) { return VBText(a[0]).left(VBInteger(a[1])); });
    add("right", 2, 2, [](Arguments a) { return VBText(a[0]).right(VBInteger(a[1])); });
    add("mid", 2, 3, [](Arguments a) { return VBText(a[0]).mid(VBInteger(a[1]) - 1, Count(a, 2, -1)); });
    add("trim", 1, 1, [](Arguments a) { return VBText(a[0]).remove(QRegularExpression("^ +| +$")); });
    add("ltrim", 1, 1, [](Arguments a) { return VBText(a[0]).remove(QRegularExpression("^ +")); });
    add("rtrim", 1, 1, [](Arguments a) { return VBText(a[0]).remove(QRegularExpression(" +$")); });
    add("ucase", 1, 1, [](Arguments a) { return VBText(a[0]).toUpper(); });
    add("lcase", 1, 1, [](Arguments a) { return VBText(a[0]).toLower(); });
    add("space", 1, 1, [](Arguments a) { return QString(qBound(0, VBInteger(a[0]), 1'000'000), ' '); });
    add("string", 2, 2, [](Arguments a) {
        const QString sign = a[1].typeId() == QMetaType::QString ? VBText(a[1]).left(1) : QString(QChar(VBInteger(a[1])));
        return sign.repeated(qBound(0, VBInteger(a[0]), 1'000'000));
    });
    add("strreverse", 1, 1, [](Arguments a) {
        QString text = VBText(a[0]);
        std::ranges::reverse(text);
        return text;
    });
    add("strcomp", 2, 3, [](Arguments a) {
        const int order = VBText(a[0]).compare(VBText(a[1]), Case(a, 2));
        return order < 0 ? -1 : int(order > 0);
    });
    add("instr", 2, 4, [](Arguments a) {                // the first place may be left out
        const int skip = a.size() > 2 && a[0].typeId() != QMetaType::QString ? 1 : 0;
        return int(VBText(a[skip]).indexOf(VBText(a[skip + 1]), skip ? VBInteger(a[0]) - 1 : 0, Case(a, skip + 2))) + 1;
    });
    add("instrrev", 2, 4, [](Arguments a) { return int(VBText(a[0]).lastIndexOf(VBText(a[1]), Count(a, 2, 0) - 1, Case(a, 3))) + 1; });
    add("replace", 3, 6, [](Arguments a) { return VBText(a[0]).mid(Count(a, 3, 1) - 1).replace(VBText(a[1]), VBText(a[2]), Case(a, 5)); });
    add("split", 1, 4, [](Arguments a) {
        QVariantList parts;
        for (const QString &part : VBText(a[0]).split(a.size() > 1 ? VBText(a[1]) : " "))
            parts << part;
        return QVariant::fromValue(VBArray::Of(VBText(a[0]).isEmpty() ? QVariantList() : parts));
    });
    add("join", 1, 2, [](Arguments a) {
        QStringList parts;
        for (const QVariant &part : a[0].value<VBArray>().items)
            parts << VBText(part);
        return parts.join(a.size() > 1 ? VBText(a[1]) : " ");
    });
    add("asc", 1, 1, [](Arguments a) { return int(VBText(a[0]).at(0).unicode()); });
    add("chr", 1, 1, [](Arguments a) { return QString(QChar(VBInteger(a[0]))); });
    all["ascw"] = all["asc"];
    all["chrw"] = all["chr"];
    add("hex", 1, 1, [](Arguments a) { return QString::number(uint(VBInteger(a[0])), 16).toUpper(); });

    // Numbers
    add("abs", 1, 1, [](Arguments a) { return VBCompute("*", a[0], VBNumber(a[0]) < 0 ? -1 : 1); });
    add("sgn", 1, 1, [](Arguments a) { return VBNumber(a[0]) < 0 ? -1 : int(VBNumber(a[0]) > 0); });
    add("int", 1, 1, [](Arguments a) { return VBCompute("+", std::floor(VBNumber(a[0])), 0); });
    add("fix", 1, 1, [](Arguments a) { return VBCompute("+", std::trunc(VBNumber(a[0])), 0); });
    add("round", 1, 2, [](Arguments a) { return RoundHalfEven(VBNumber(a[0]), Count(a, 1, 0)); });
    add("sqr", 1, 1, [](Arguments a) { return std::sqrt(VBNumber(a[0])); });
    add("exp", 1, 1, [](Arguments a) { return std::exp(VBNumber(a[0])); });
    add("log", 1, 1, [](Arguments a) { return std::log(VBNumber(a[0])); });
    add("rnd", 0, 1, [](Arguments) { return QRandomGenerator::global()->generateDouble(); });
    add("randomize", 0, 1, [](Arguments) { return QVariant(); });
    add("formatnumber", 1, 2, [](Arguments a) { return QLocale().toString(VBNumber(a[0]), 'f', Count(a, 1, 2)); });
    add("cdbl", 1, 1, [](Arguments a) { return VBNumber(a[0]); });
    add("clng", 1, 1, [](Arguments a) { return VBInteger(a[0]); });
    add("cstr", 1, 1, [](Arguments a) { return VBText(a[0]); });
    add("cbool", 1, 1, [](Arguments a) { return VBTruth(a[0]); });
    add("cdate", 1, 1, [](Arguments a) { return Date(Day(a[0])); });
    for (const auto &[name, same] : {std::pair("csng", "cdbl"), {"ccur", "cdbl"}, {"cint", "clng"}, {"cbyte", "clng"}})
        all[name] = all[same];

    // What a value is
    add("isnumeric", 1, 1, [](Arguments a) { return Is([&] { VBNumber(a[0]); }) && !VBIs<DateTime>(a[0]); });
    add("isdate", 1, 1, [](Arguments a) { return VBIs<DateTime>(a[0]) || (a[0].typeId() == QMetaType::QString && Is([&] { Day(a[0]); })); });
    add("isempty", 1, 1, [](Arguments a) { return !a[0].isValid(); });
    add("isnull", 1, 1, [](Arguments a) { return VBIsNull(a[0]); });
    add("isarray", 1, 1, [](Arguments a) { return VBIs<VBArray>(a[0]); });
    add("isobject", 1, 1, [](Arguments a) { return VBIs<VBObjectPtr>(a[0]); });
    add("typename", 1, 1, [](Arguments a) { return TypeName(a[0]); });
    add("array", 0, any, [](Arguments a) { return QVariant::fromValue(VBArray::Of(a)); });
    add("lbound", 1, 2, [](Arguments) { return 0; });
    add("ubound", 1, 2, [](Arguments a) {
        const QList<int> bounds = a[0].value<VBArray>().bounds;
        const int dimension = Count(a, 1, 1);
        if (dimension < 1 || dimension > bounds.size())
            throw Error("Subscript out of range");
        return bounds[dimension - 1];
    });

    // Dates
    add("now", 0, 0, [](Arguments) { return Date(Now()); });
    add("date", 0, 0, [](Arguments) { return Date(Today()); });
    add("time", 0, 0, [](Arguments) { return Date(DateTime(Now() - Today())); });
    add("timer", 0, 0, [](Arguments) { return (Now() - Today()) * 86400; });
    for (const auto &[name, interval] : {std::pair("year", "yyyy"), {"month", "m"}, {"day", "d"}, {"hour", "h"}, {"minute", "n"}, {"second", "s"}})
        add(name, 1, 1, [interval](Arguments a) { return Part(interval, Day(a[0])); });
    add("weekday", 1, 2, [](Arguments a) { return (Part("w", Day(a[0])) - Count(a, 1, 1) + 7) % 7 + 1; });
    add("weekdayname", 1, 2, [](Arguments a) { return QLocale().dayName((VBInteger(a[0]) + 5) % 7 + 1, a.size() > 1 && VBTruth(a[1]) ? QLocale::ShortFormat : QLocale::LongFormat); });
    add("monthname", 1, 2, [](Arguments a) { return QLocale().monthName(VBInteger(a[0]), a.size() > 1 && VBTruth(a[1]) ? QLocale::ShortFormat : QLocale::LongFormat); });
    add("dateadd", 3, 3, [](Arguments a) { return Date(Add(VBText(a[0]).toLower(), VBNumber(a[1]), Day(a[2]))); });
    add("datediff", 3, 5, [](Arguments a) {
        const QString interval = VBText(a[0]).toLower();
        return interval == "w" ? int((Intervals("d", Day(a[2])) - Intervals("d", Day(a[1]))) / 7) : int(Intervals(interval, Day(a[2])) - Intervals(interval, Day(a[1])));
    });
    add("datepart", 2, 4, [](Arguments a) { return Part(VBText(a[0]).toLower(), Day(a[1])); });
    add("dateserial", 3, 3, [](Arguments a) {           // month 13 is January of the next year, day 0 the last of the month before
        return Date(DateTime(QDate(VBInteger(a[0]), 1, 1).addMonths(VBInteger(a[1]) - 1).addDays(VBInteger(a[2]) - 1)));
    });
    add("timeserial", 3, 3, [](Arguments a) { return Date(DateTime((VBInteger(a[0]) * 3600 + VBInteger(a[1]) * 60 + VBInteger(a[2])) / 86400.0)); });
    add("datevalue", 1, 1, [](Arguments a) { return Date(Day(a[0]).Day()); });
    add("formatdatetime", 1, 2, [](Arguments a) {
        const DateTime date = Day(a[0]);
        return Count(a, 1, 0) == 2 ? DateToDisplayString(false, date) : Count(a, 1, 0) > 2 ? TimeToShortString(date) : VBText(Date(date));
    });

    add("msgbox", 1, 5, MsgBox);
    add("inputbox", 1, 7, InputBox);
    return all;
}
}

const VBFunction *FindVBFunction(const QString &name)
{
    static const QHash<QString, VBFunction> all = MakeFunctions();
    const auto found = all.find(name);
    return found == all.end() ? nullptr : &*found;
}
