#include "core/base/amount.h"
#include "core/base/clinicclock.h"
#include "core/base/numbertext.h"

namespace {
constexpr qint64 scale = 10000;
constexpr qint64 limit = 1'000'000'000'000'000;         // the fifteen digits that a recordset carries unchanged

Amount Nearest(long double counts)
{
    if (!(std::abs(counts) < limit))
        throw ConvertError(QCoreApplication::translate("Amount", "The amount is too large"));
    const long double below = std::floor(counts), rest = counts - below;
    const auto count = qint64(below);
    // 0.1 is a little more than a tenth for the machine, and would decide a tie that the bookkeeper sees.
    const bool isTie = std::abs(rest - 0.5L) <= std::min(std::abs(counts) * 1e-15L, 1e-3L);
    return Amount::FromCount(count + (isTie ? count % 2 != 0 : rest > 0.5L));
}

// The plain minus, which can be typed and which every printer's font has.
template<class F> QString Signed(Amount amount, int decimals, F write)
{
    const Amount rounded = amount.Rounded(decimals);
    return (rounded < Amount() ? "-" : "") + write(std::abs(rounded.ToDouble()));
}

// The locale of the clinic's country: with the desktop's, fees would stand in dollars on an English one. QLocale::system() is not used, since it
// ignores the number of decimals, and its name follows the language.
QLocale MoneyLocale()
{
    if (ClinicCountry() != QLocale::AnyTerritory)
        return ClinicLocale();
    const QLocale locale;
    if (locale != QLocale::system())
        return locale;
    for (const char *const setting : {"LC_ALL", "LC_MONETARY", "LANG"})
        if (const QString region = qEnvironmentVariable(setting); !region.isEmpty())
            return QLocale(region);
    return QLocale::c();
}
}

Amount::Amount(double number) : Amount(Nearest(static_cast<long double>(number) * scale)) {}

Amount Amount::Rounded(int wanted) const
{
    qint64 step = 1;
    for (int i = std::max(wanted, 0); i < decimals; ++i)
        step *= 10;
    const qint64 size = std::abs(count_), steps = size / step, twice = size % step * 2;
    const qint64 rounded = (steps + (twice > step || (twice == step && steps % 2))) * step;
    return FromCount(count_ < 0 ? -rounded : rounded);
}

Amount Amount::operator*(double factor) const
{
    return Nearest(static_cast<long double>(count_) * factor);
}

Amount Amount::operator/(double divisor) const
{
    if (divisor == 0)
        throw ConvertError(QCoreApplication::translate("Amount", "Division by zero"));
    return Nearest(static_cast<long double>(count_) / divisor);
}

int CurrencyDecimals()
{
    const QLocale locale = MoneyLocale();
    return int(locale.toCurrencyString(0.0, "x").count(locale.zeroDigit())) - 1;
}

Amount RoundMoney(Amount amount)
{
    return amount.Rounded(CurrencyDecimals());
}

QString MoneyText(Amount amount, int decimals)
{
    return Signed(amount, decimals, [&](double size) {
        const QLocale locale = MoneyLocale();
        return locale.toCurrencyString(0.0, locale.currencySymbol(), 0).replace(locale.zeroDigit(), Grouped(PlainNumber(size, decimals)));
    });
}

QString NumberText(Amount amount, int decimals)
{
    return Signed(amount, decimals, [&](double size) { return Grouped(PlainNumber(size, decimals)); });
}

QString FixedText(Amount amount, int decimals)
{
    return Signed(amount, decimals, [&](double size) { return PlainNumber(size, decimals); });
}

QString AmountEditText(Amount amount)
{
    int decimals = CurrencyDecimals();
    while (amount.Rounded(decimals) != amount)
        ++decimals;
    return FixedText(amount, decimals);
}

std::optional<Amount> ReadAmount(const QString &text)
{
    const QLocale locale;
    QString bare = text;
    if (const QString symbol = MoneyLocale().currencySymbol(); !symbol.isEmpty())
        bare.remove(symbol);
    // Not accepted, since nobody knows what is meant: "1.250" is twelve hundred and fifty in Denmark, and one and a quarter in Sweden.
    if (bare.trimmed().contains(QRegularExpression("^\\D?[1-9]\\d{0,2}(" + QRegularExpression::escape(locale.groupSeparator()) + "\\d{3})+$")))
        bare.remove(locale.groupSeparator());
    static const QRegularExpression form("^(?<sign>[-+\\x{2212}]?)\\s*(?<whole>[0-9]*|[0-9]{1,3}(?<group>[\\s.,'\\x{2019}])[0-9]{3}(?:\\k<group>[0-9]{3})*)"
                                         "(?:(?<point>[.,])(?<part>[0-9]*))?$", QRegularExpression::UseUnicodePropertiesOption);
    static const QRegularExpression noDigit("[^0-9]");
    const QRegularExpressionMatch match = form.match(bare.trimmed());
    const QString whole = match.captured("whole").remove(noDigit), part = match.captured("part");
    if ((whole.isEmpty() && part.isEmpty()) || whole.size() > 11 || (!match.captured("point").isEmpty() && match.captured("point") == match.captured("group")))
        return {};
    qint64 count = whole.toLongLong() * scale + part.leftJustified(Amount::decimals, '0', true).toLongLong();
    const QString rest = part.mid(Amount::decimals), half = QString("5").leftJustified(rest.size(), '0');
    count += rest > half || (rest == half && count % 2);
    return Amount::FromCount(match.captured("sign").isEmpty() || match.captured("sign") == "+" ? count : -count);
}
