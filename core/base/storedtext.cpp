#include "core/base/storedtext.h"
#include "core/base/clinicforms.h"

namespace {
QString WithDecimalSign(QString text, const QString &sign)
{
    static const QRegularExpression number("^\\s*[-+]?\\d*([.,])\\d*\\s*$");
    const auto found = number.match(text);
    return found.hasMatch() ? text.replace(found.capturedStart(1), 1, sign) : text;
}
}

QString StoredDate(const QString &typed)
{
    DateTime day;
    return TryParseDate(typed, day) ? DateTimeToXMLDate(day) : typed;
}

QString ShownDate(const QString &stored)
{
    const QDate day = QDate::fromString(stored, u"yyyy-MM-dd");
    return day.isValid() ? DateToDisplayString(false, DateTime(day)) : stored;
}

QString StoredNumber(const QString &typed) { return WithDecimalSign(typed, "."); }
QString ShownNumber(const QString &stored) { return WithDecimalSign(stored, FormsLocale().decimalPoint()); }

std::optional<double> ReadStoredNumber(const QString &text)
{
    bool fits = false;
    double number = text.toDouble(&fits);
    if (fits)
        return std::isfinite(number) ? std::optional(number) : std::nullopt;
    static const QRegularExpression form("^([-+\\x{2212}]?)([0-9]*|[0-9]{1,3}(?<group>[\\s.,'])[0-9]{3}(?:\\k<group>[0-9]{3})*)(?:(?!\\k<group>)[.,]([0-9]*))?([Ee][-+]?[0-9]+)?$",
                                         QRegularExpression::UseUnicodePropertiesOption);
    const auto found = form.match(text.trimmed());
    static const QRegularExpression noDigit("[^0-9]");
    const QString whole = found.captured(2).remove(noDigit), part = found.captured(4);
    if (whole.isEmpty() && part.isEmpty())
        return {};
    number = (whole + '.' + part + found.captured(5)).toDouble(&fits);
    return !fits ? std::nullopt : std::optional(found.captured(1).isEmpty() || found.captured(1) == "+" ? number : -number);
}
