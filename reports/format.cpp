#include "reports/format.h"
#include "core/base/clinicforms.h"
#include "core/base/convert.h"
#include "core/base/dates.h"
#include "core/base/expression.h"
#include "core/base/numbertext.h"

namespace {
QString NumberText(double value, const QRegularExpressionMatch &format)
{
    const QString whole = format.captured("whole"), decimals = format.captured("decimals");
    value = Rounded(value, int(decimals.size()));
    int shown = int(decimals.size());
    while (shown > decimals.count('0') && Rounded(value, shown - 1) == value)
        --shown;
    const QString digits = PlainNumber(std::abs(value), shown);
    const QString zeros(std::max<qsizetype>(0, whole.count('0') - digits.section(FormsLocale().decimalPoint(), 0, 0).size()), '0');
    return format.captured("before") + (value < 0 ? "-" : "") + (whole.contains(',') ? Grouped(zeros + digits) : zeros + digits) + format.captured("after");
}

// Templates write months as "m" and minutes as "n", but "hh:mm" is meant as everybody reads it.
QString DateText(DateTime value, QString format)
{
    static const QRegularExpression minutes("(h:)m(m?)");
    format = format.toLower().replace(minutes, "\\1n\\2").replace("nm", "nn").replace('m', 'M').replace('n', 'm').replace('h', 'H');
    return value.IsEmpty() ? QString() : FormsLocale().toString(value.ToQDateTime(), format);
}
}

std::optional<QString> Formatted(const QVariant &value, const QString &format)
{
    if (format.isEmpty())
        return VarToText(value);
    static const QRegularExpression number("^(?<before>[^#0-9]*)(?<whole>[#0][#0,]*)(\\.(?<decimals>0*#*))?(?<after>[^#0-9]*)$");
    static const QRegularExpression date("^[ ./:,-]*((d{1,4}+|m{1,4}+|yyyy|yy|hh?+|nn?+|ss?+)[ ./:,-]*)+$", QRegularExpression::CaseInsensitiveOption);
    const QRegularExpressionMatch digits = number.match(format);
    const bool regional = format == "date" || format == "time" || format == "datetime";
    if (!regional && !digits.hasMatch() && !date.match(format).hasMatch())
        return std::nullopt;
    if (value.isNull() || (value.typeId() == QMetaType::QString && value.toString().isEmpty()))
        return QString();
    try {
        if (digits.hasMatch())
            return IsDateTime(value) ? VarToText(value) : NumberText(VarToDouble(value), digits);
        const DateTime day = VarToDateTime(value);
        if (!regional)
            return DateText(day, format);
        return format == "time" ? TimeToShortString(day) : format == "date" ? DateToDisplayString(false, day) : DateTimeToShortString(day);
    } catch (const ConvertError &) {
        return VarToText(value);
    }
}

double Rounded(double value, int decimals)
{
    const double scale = std::pow(10.0, std::clamp(decimals, -15, 15)), scaled = value * scale;
    return std::isfinite(scaled) ? std::nearbyint(WithoutDust(scaled, scaled)) / scale + 0.0 : value;      // the sum turns -0 into 0
}

bool IsFigure(const QString &text)
{
    static const QRegularExpression figure("^([^\\d\\s]{1,4} ?)?\\d([\\d.,:/\\x{A0}\\x{202F}-]| (?=\\d{3}(?!\\d)))*(\\s?[^\\d\\s]{1,4})?$");
    return text.size() <= 40 && figure.match(text).hasMatch();
}
