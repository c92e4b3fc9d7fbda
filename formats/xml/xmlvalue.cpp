#include "formats/xml/xmlvalue.h"
#include "core/base/error.h"

namespace {
[[noreturn]] void Refuse(const char *text, const char *from, const char *to)
{
    QString message = QCoreApplication::translate("XML", text);
    message.replace(message.indexOf("%s"), 2, from);
    throw ConvertError(message.replace("%s", to));
}

[[noreturn]] void NotConvertible(const QString &text, const char *kind)
{
    Refuse(QT_TRANSLATE_NOOP("XML", "Could not convert variant of type (%s) into type (%s)"), text.isEmpty() ? "Null" : "OleStr", kind);
}

bool IsDigit(QChar c)
{
    return c >= '0' && c <= '9';
}

// A number as people write it: blanks around it, a sign, groups of three, a fraction, an exponent.
std::optional<double> Number(const QString &text, QChar decimal, QChar group)
{
    QString plain;
    bool fraction = false, exponent = false;
    int digits = 0, sinceGroup = -1;
    const QString number = text.trimmed();
    for (qsizetype i = 0; i < number.size(); ++i) {
        const QChar c = number[i];
        if (IsDigit(c)) {
            plain += c;
            ++digits;
            if (sinceGroup >= 0 && !fraction && !exponent)
                ++sinceGroup;
            continue;
        }
        const bool ofGroup = c == group || (group.isSpace() && c.isSpace());
        if (sinceGroup >= 0 && sinceGroup != 3 && !fraction && !exponent)
            return {};
        if (c == '-' || c == '+' || c == QChar(0x2212)) {
            if (i > 0 && number[i - 1].toUpper() != 'E')
                return {};
            plain += c == '+' ? '+' : '-';
        } else if (c == decimal && !fraction && !exponent) {
            plain += '.';
            fraction = true;
        } else if (c.toUpper() == 'E' && digits && !exponent) {
            plain += 'e';
            exponent = true;
        } else if (ofGroup && digits && !fraction && !exponent) {
            sinceGroup = 0;
        } else {
            return {};
        }
    }
    if (!digits || (sinceGroup >= 0 && !fraction && !exponent && sinceGroup != 3))
        return {};
    bool ok;
    const double value = plain.toDouble(&ok);
    return ok ? std::optional(value) : std::nullopt;
}

std::optional<double> RegionalNumber(const QString &text)
{
    const QLocale user;
    return Number(text, user.decimalPoint().at(0), user.groupSeparator().at(0));
}

std::optional<bool> Truth(const QString &text)
{
    for (const bool value : {false, true})
        if (text.compare(XMLText(value), Qt::CaseInsensitive) == 0)
            return value;
    const auto number = RegionalNumber(text);
    return number ? std::optional(*number != 0) : std::nullopt;
}

// Another installation may have written the number with another decimal separator. A lone comma or point that cannot part
// groups of three is one, whatever the settings here; read otherwise, a dose of 12,5 would become another dose.
QChar ForeignDecimal(const QString &text)
{
    static const QRegularExpression lone("^[^.,]*([.,])[^.,]*$"), groups("^\\D*[1-9]\\d{0,2}[.,]\\d{3}(\\D.*)?$");
    const auto found = lone.match(text);
    return found.hasMatch() && !groups.match(text).hasMatch() ? found.capturedView(1).at(0) : QChar();
}
}

QString XMLText(int value)
{
    return QString::number(value);
}

QString XMLText(bool value)
{
    return value ? "true" : "false";
}

QString XMLText(double value)
{
    char text[32];
    const auto end = std::to_chars(text, text + sizeof text, value == 0 ? 0 : value, std::chars_format::general, 15).ptr;
    static const QRegularExpression exponent("e(-?)\\+?0*");
    return QString::fromLatin1(text, end - text).replace(exponent, "E\\1").replace('.', QLocale().decimalPoint());
}

template<> int XMLValue(const QString &text)
{
    if (text.isEmpty())
        NotConvertible(text, "Integer");
    std::optional<double> number = RegionalNumber(text);
    if (!number) {
        static const QRegularExpression hexadecimal("^\\s*(\\$|0x)([0-9a-f]{1,8})\\s*$", QRegularExpression::CaseInsensitiveOption);
        if (const auto found = hexadecimal.match(text); found.hasMatch())
            return int(found.capturedView(2).toUInt(nullptr, 16));
        const auto truth = Truth(text);
        if (!truth)
            NotConvertible(text, "Boolean");
        return *truth;
    }
    const double whole = std::nearbyint(*number);
    if (whole < std::numeric_limits<int>::min() || whole > std::numeric_limits<int>::max())
        Refuse(QT_TRANSLATE_NOOP("XML", "Overflow while converting variant of type (%s) into type (%s)"), "OleStr", "Integer");
    return int(whole);
}

template<> bool XMLValue(const QString &text)
{
    const auto truth = Truth(text);
    if (!truth)
        NotConvertible(text, "Boolean");
    return *truth;
}

template<> double XMLValue(const QString &text)
{
    const QChar foreign = ForeignDecimal(text);
    const auto number = foreign.isNull() ? RegionalNumber(text) : Number(text, foreign, QLocale().groupSeparator().at(0));
    if (!number)
        NotConvertible(text, "Double");
    return *number;
}

void RefuseEmptyXML(const char *kind)
{
    NotConvertible("", kind);
}
