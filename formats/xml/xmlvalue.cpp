#include "formats/xml/xmlvalue.h"
#include "core/base/error.h"
#include "core/base/storedtext.h"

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

std::optional<bool> Truth(const QString &text)
{
    for (const bool value : {false, true})
        if (text.compare(XMLText(value), Qt::CaseInsensitive) == 0)
            return value;
    const auto number = ReadStoredNumber(text);
    return number ? std::optional(*number != 0) : std::nullopt;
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
    return QString::fromLatin1(text, end - text).replace(exponent, "E\\1");
}

template<> int XMLValue(const QString &text)
{
    if (text.isEmpty())
        NotConvertible(text, "Integer");
    std::optional<double> number = ReadStoredNumber(text);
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
    const auto number = ReadStoredNumber(text);
    if (!number)
        NotConvertible(text, "Double");
    return *number;
}

void RefuseEmptyXML(const char *kind)
{
    NotConvertible("", kind);
}
