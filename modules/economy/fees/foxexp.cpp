#include "modules/economy/fees/foxexp.h"
#include "core/base/clinicforms.h"
#include "core/base/convert.h"
#include "core/base/numbertext.h"

namespace {
// The arguments of a call. One that the call does not have is an error.
struct Call {
    const TExpression &expression;

    int Count() const { return expression.ArgumentCount(); }
    const QVariant &operator[](int index) const { return expression.Argument(index); }
    QString Text(int index) const { return VarToText((*this)[index]); }
    double Number(int index) const { return VarToDouble((*this)[index]); }
    int Whole(int index) const { return VarToInt((*this)[index]); }
    int WholeOr(int index, int usual) const { return index < Count() ? Whole(index) : usual; }
    QDate Date(int index) const { return VarToDateTime((*this)[index]).ToQDate(); }
    QString Fill() const { return Count() > 2 ? Text(2) : " "; }
};

[[noreturn]] void Fail(const char *why)
{
    throw ExpressionError(QCoreApplication::translate("FeeRule", why));
}

QString Repeated(const QString &text, qint64 times)
{
    if (times * std::max<qint64>(text.size(), 1) > 100000)
        Fail(QT_TRANSLATE_NOOP("FeeRule", "The text is too long"));
    return text.repeated(std::max<qint64>(times, 0));
}

std::partial_ordering Compare(const QVariant &one, const QVariant &other)
{
    if (one.typeId() == QMetaType::QString && other.typeId() == QMetaType::QString)
        return one.toString().compare(other.toString()) <=> 0;
    if (IsDateTime(one) || IsDateTime(other))
        return VarToDateTime(one) <=> VarToDateTime(other);
    return VarToDouble(one) <=> VarToDouble(other);
}

QVariant Extreme(const Call &a, std::partial_ordering wanted)
{
    QVariant best = a[0];
    for (int i = 1; i < a.Count(); ++i)
        if (Compare(a[i], best) == wanted)
            best = a[i];
    return best;
}

double Round(double value, int digits)
{
    if (std::abs(digits) > 20)
        Fail(QT_TRANSLATE_NOOP("FeeRule", "Invalid number of decimals"));
    const double scale = std::pow(10.0, std::abs(digits));
    // 2.675 is a little less than that in binary, and would never be seen as a half.
    return digits < 0 ? std::nearbyint(WithoutDust(value / scale, 0)) * scale : std::nearbyint(WithoutDust(value * scale, 0)) / scale;
}

// What one a period, for that many periods, is worth today.
double Annuity(double rate, double periods)
{
    return rate == 0 ? periods : (1 - std::pow(1 + rate, -periods)) / rate;
}

// Only A to Z.
QString InCase(QString text, bool upper)
{
    for (QChar &c : text)
        if (c.unicode() < 128)
            c = upper ? c.toUpper() : c.toLower();
    return text;
}

QString TrimLeft(const QString &text)
{
    return text.mid(std::ranges::find_if(text, [](QChar c) { return c > ' '; }) - text.begin());
}

QString TrimRight(QString text)
{
    while (!text.isEmpty() && text.back() <= ' ')
        text.chop(1);
    return text;
}

QString Proper(const QString &text)
{
    QStringList words = text.split(' ', Qt::SkipEmptyParts);
    for (QString &word : words)
        word = InCase(word.left(1), true) + InCase(word.mid(1), false);
    return words.join(' ');
}

enum class Side { Left, Right, Both };

QString Pad(const Call &a, Side side)
{
    const QString text = a.Text(0), fill = a.Fill();
    const qint64 length = std::max(a.Whole(1), 0), missing = length - text.size();
    if (missing <= 0)
        return text.left(length);
    if (side != Side::Both)
        return side == Side::Left ? Repeated(fill, missing) + text : text + Repeated(fill, missing);
    const qint64 times = fill.isEmpty() ? 0 : (missing + fill.size() - 1) / fill.size();
    return Repeated(fill, (times + 1) / 2) + text + Repeated(fill, times / 2);
}

// From 1; occurrences may overlap.
int Position(const QString &search, const QString &text, int occurrence)
{
    qsizetype at = -1;
    for (int i = 0; i < occurrence && !search.isEmpty(); ++i)
        if (at = text.indexOf(search, at + 1); at < 0)
            break;
    return int(at + 1);
}

int PositionFromRight(const Call &a)
{
    QString text = a.Text(1);
    std::ranges::reverse(text);
    const int at = Position(a.Text(0), text, a.WholeOr(2, 1));
    return at ? int(text.size()) - at : 0;
}

QString Translate(QString text, const QString &from, const QString &to)
{
    for (QChar &c : text)
        if (const qsizetype at = from.indexOf(c); at >= 0 && at < to.size())
            c = to[at];
    return text;
}

QString ReplaceSome(const Call &a)
{
    const QString search = a.Text(1), replacement = a.Text(2);
    if (search.isEmpty())
        return a.Text(0);
    const QStringList parts = a.Text(0).split(search);
    const qint64 first = a.WholeOr(3, 1), count = a.WholeOr(4, int(parts.size()));
    QString text = parts[0];
    for (int i = 1; i < parts.size(); ++i)
        text += (i >= first && i < first + count ? replacement : search) + parts[i];
    return Repeated(text, 1);
}

QString Soundex(const QString &name)
{
    const QString text = InCase(name, true);
    const auto digit = [](QChar c) { return c >= 'A' && c <= 'Z' ? "0123012-02245501262301-202"[c.unicode() - 'A'] : '0'; };     // H and W part nothing
    if (text.isEmpty())
        return {};
    QString code = text[0];
    char before = digit(text[0]);
    for (const QChar c : text.mid(1)) {
        const char now = digit(c);
        if (now == '-')
            continue;
        if (now != '0' && now != before)
            code += now;
        before = now;
    }
    return code.leftJustified(4, '0', true);
}

QString NumberField(const Call &a)
{
    const int decimals = std::clamp(a.WholeOr(2, 0), 0, 18);
    const QString text = PlainNumber(a.Number(0), decimals);
    return Repeated(" ", a.Whole(1) - text.size()) + text;
}

int WholeNumber(const QString &text)
{
    bool valid = false;
    const int number = text.toInt(&valid);
    if (!valid)
        throw ConvertError(QCoreApplication::translate("FeeRule", "'%1' is not a whole number").arg(text));
    return number;
}

QVariant ReadDate(const QString &text)
{
    DateTime date;
    if (!TryParseDate(text, date))
        throw ConvertError(QCoreApplication::translate("FeeRule", "'%1' is not a valid date").arg(text));
    return QVariant::fromValue(date);
}

bool BeginsInCase(const QString &text, bool upper)
{
    return !text.isEmpty() && text[0].isLetter() && InCase(text.left(1), upper) == text.left(1);
}

bool IsBlank(const Call &a)
{
    switch (a.expression.ArgumentKind(0)) {
    case TExpression::Character: return TrimLeft(a.Text(0)).isEmpty();
    case TExpression::Other: return false;
    default: return a.Number(0) == 0;
    }
}

QString KindOf(const Call &a)
{
    switch (a.expression.ArgumentKind(0)) {
    case TExpression::Integer: case TExpression::Float: return 'N' + QString::number(a.Whole(0));
    case TExpression::Character: return "C";
    case TExpression::Date: return "D";
    case TExpression::Logical: return "L";
    default: return "U";
    }
}

QString MonthName(QDate date)
{
    return FormsLocale().standaloneMonthName(date.month());
}

using A = const Call &;
using Function = std::function<QVariant(A)>;

Function OfNumber(double (*function)(double))
{
    return [function](A a) { return function(a.Number(0)); };
}

Function ToWhole(double (*function)(double))
{
    return [function](A a) { return VarToInt(function(a.Number(0))); };
}

const std::map<QString, Function> &Functions()
{
    using std::numbers::pi;
    static const std::map<QString, Function> functions{
        {"ABS", OfNumber(std::fabs)}, {"ACOS", OfNumber(std::acos)}, {"ASIN", OfNumber(std::asin)}, {"ATAN", OfNumber(std::atan)},
        {"COS", OfNumber(std::cos)}, {"SIN", OfNumber(std::sin)}, {"TAN", OfNumber(std::tan)}, {"EXP", OfNumber(std::exp)},
        {"LOG", OfNumber(std::log)}, {"LOG1", OfNumber(std::log10)}, {"SQRT", OfNumber(std::sqrt)},
        {"CEIL", ToWhole(std::ceil)}, {"FLOO", ToWhole(std::floor)}, {"INT", ToWhole(std::trunc)},
        {"ATN2", [](A a) { return std::atan2(a.Number(0), a.Number(1)); }},
        {"PI", [](A) { return pi; }},
        {"DTOR", [](A a) { return a.Number(0) * (pi / 180); }},
        {"RTOD", [](A a) { return a.Number(0) * (180 / pi); }},
        {"ROUN", [](A a) { return Round(a.Number(0), a.Whole(1)); }},
        {"MOD", [](A a) {
             if (a.Whole(1) == 0)
                 Fail(QT_TRANSLATE_NOOP("FeeRule", "Division by zero"));
             return int(qint64(a.Whole(0)) % a.Whole(1));
         }},
        {"SIGN", [](A a) { return (a.Number(0) > 0) - (a.Number(0) < 0); }},
        {"MAX", [](A a) { return Extreme(a, std::partial_ordering::greater); }},
        {"MIN", [](A a) { return Extreme(a, std::partial_ordering::less); }},
        {"BETW", [](A a) { return (Compare(a[0], a[2]) <= 0) && Compare(a[0], a[1]) >= 0; }},
        {"INLI", [](A a) {
             const QVariant &value = a[0];
             for (int i = 1; i < a.Count(); ++i)
                 if (Compare(value, a[i]) == 0)
                     return true;
             return false;
         }},
        {"IIF", [](A a) {
             const QVariant &otherwise = a[2];
             return VarToBool(a[0]) ? a[1] : otherwise;
         }},
        {"FV", [](A a) { return a.Number(0) * Annuity(a.Number(1), a.Number(2)) * std::pow(1 + a.Number(1), a.Number(2)); }},
        {"PV", [](A a) { return a.Number(0) * Annuity(a.Number(1), a.Number(2)); }},
        {"PAYM", [](A a) { return a.Number(0) / Annuity(a.Number(1), a.Number(2)); }},

        {"ALLT", [](A a) { return TrimLeft(TrimRight(a.Text(0))); }},
        {"LTRI", [](A a) { return TrimLeft(a.Text(0)); }},
        {"RTRI", [](A a) { return TrimRight(a.Text(0)); }},
        {"TRIM", [](A a) { return TrimRight(a.Text(0)); }},
        {"LOWE", [](A a) { return InCase(a.Text(0), false); }},
        {"UPPE", [](A a) { return InCase(a.Text(0), true); }},
        {"PROP", [](A a) { return Proper(a.Text(0)); }},
        {"LEN", [](A a) { return int(a.Text(0).size()); }},
        {"LEFT", [](A a) { return a.Text(0).left(std::max(a.Whole(1), 0)); }},
        {"RIGH", [](A a) { return a.Text(0).right(std::max(a.Whole(1), 0)); }},
        {"SUBS", [](A a) { return a.Text(0).mid(std::max(a.Whole(1), 1) - 1, a.Count() > 2 ? std::max(a.Whole(2), 0) : -1); }},
        {"STUF", [](A a) {
             const qsizetype start = std::max(a.Whole(1), 1) - 1;
             return QString(a.Text(0).left(start) + a.Text(3) + a.Text(0).mid(start + std::max(a.Whole(2), 0)));
         }},
        {"REPL", [](A a) { return Repeated(a.Text(0), a.Whole(1)); }},
        {"SPAC", [](A a) { return Repeated(" ", a.Whole(0)); }},
        {"PADL", [](A a) { return Pad(a, Side::Left); }},
        {"PADR", [](A a) { return Pad(a, Side::Right); }},
        {"PADC", [](A a) { return Pad(a, Side::Both); }},
        {"AT", [](A a) { return Position(a.Text(0), a.Text(1), a.WholeOr(2, 1)); }},
        {"ATC", [](A a) { return Position(InCase(a.Text(0), true), InCase(a.Text(1), true), a.WholeOr(2, 1)); }},
        {"RAT", PositionFromRight},
        {"OCCU", [](A a) {
             const QString text = a.Text(1);
             return a.Text(0).isEmpty() ? 0 : int(text.split(a.Text(0)).size()) - 1;
         }},
        {"CHRT", [](A a) { return Translate(a.Text(0), a.Text(1), a.Text(2)); }},
        {"STRT", ReplaceSome},
        {"ASC", [](A a) { return a.Text(0).isEmpty() ? 0 : int(a.Text(0).at(0).unicode()); }},
        {"CHR", [](A a) { return QString(QChar(char16_t(a.Whole(0)))); }},
        {"SOUN", [](A a) { return Soundex(a.Text(0)); }},
        {"STR", NumberField},
        {"VAL", [](A a) { return WholeNumber(a.Text(0)); }},
        {"ISAL", [](A a) { return !a.Text(0).isEmpty() && a.Text(0).at(0).isLetter(); }},
        {"ISDI", [](A a) { return !a.Text(0).isEmpty() && a.Text(0).at(0) >= '0' && a.Text(0).at(0) <= '9'; }},
        {"ISLO", [](A a) { return BeginsInCase(a.Text(0), false); }},
        {"ISUP", [](A a) { return BeginsInCase(a.Text(0), true); }},
        {"ISCO", [](A) { return true; }},

        {"DATE", [](A) { return QVariant::fromValue(Today()); }},
        {"CTOD", [](A a) { return ReadDate(a.Text(0)); }},
        {"DTOC", [](A a) { return DateToDisplayString(false, a.Date(0)); }},
        {"DTOS", [](A a) { return QString(DateToDisplayString(false, a.Date(0)).remove('-')); }},
        {"DAY", [](A a) { return a.Date(0).day(); }},
        {"MONT", [](A a) { return a.Date(0).month(); }},
        {"YEAR", [](A a) { return a.Date(0).year(); }},
        {"DOW", [](A a) { return a.Date(0).dayOfWeek() % 7 + 1; }},
        {"CDOW", [](A a) { return FormsLocale().standaloneDayName(a.Date(0).dayOfWeek()); }},
        {"CMON", [](A a) { return MonthName(a.Date(0)); }},
        {"DMY", [](A a) { return QString("%1 %2 %3").arg(a.Date(0).day()).arg(MonthName(a.Date(0))).arg(a.Date(0).year()); }},
        {"MDY", [](A a) { return QString("%1 %2, %3").arg(MonthName(a.Date(0))).arg(a.Date(0).day()).arg(a.Date(0).year()); }},
        {"GOMO", [](A a) { return QVariant::fromValue(VarToDateTime(a[0]).AddMonths(a.Whole(1))); }},
        {"SECO", [](A) { return Now().ToQTime().msecsSinceStartOfDay() / 1000; }},
        {"TIME", [](A a) {
             const QTime now = Now().ToQTime();
             return QString(FormsLocale().toString(now, RegionalFormats().longTime) + (a.Count() ? '.' + QString::number(now.msec()).left(2) : QString()));
         }},

        {"EMPT", IsBlank}, {"ISBL", IsBlank}, {"TYPE", KindOf}};
    return functions;
}

QString KeyOf(const QString &name, const QString &qualifier)
{
    return QString(qualifier.trimmed() + "->" + name.trimmed()).toUpper();
}
}

TFoxExp::TFoxExp()
{
    OnIdentifier = [this](const QString &name, const QString &qualifier) {
        const auto found = variables_.constFind(KeyOf(name, qualifier));
        return found == variables_.cend() ? std::nullopt : std::optional(*found);
    };
    OnFunction = [this](const QString &name) -> std::optional<QVariant> {
        const auto found = Functions().find(name.left(4).toUpper());
        if (found == Functions().end())
            return std::nullopt;
        const QVariant value = found->second({*this});
        if (value.typeId() == QMetaType::Double && !std::isfinite(value.toDouble()))
            throw ExpressionError(QCoreApplication::translate("FeeRule", "%1 has no value for these arguments").arg(name));
        return value;
    };
}

void TFoxExp::AddVariable(const QString &name, const QString &qualifier, const QVariant &value)
{
    variables_.insert(KeyOf(name, qualifier), value);
}
