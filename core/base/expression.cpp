#include "core/base/expression.h"
#include "core/base/convert.h"
#include "core/base/text.h"

double WithoutDust(double value, double magnitude)
{
    magnitude = std::max(std::abs(magnitude), std::abs(value));
    if (magnitude < 1e-8 || magnitude >= 1e13)
        return value;
    const double scale = std::pow(10.0, 13 - std::floor(std::log10(magnitude))), clean = std::round(value * scale) / scale + 0.0;
    return std::abs(clean - value) <= magnitude * 1e-15 ? clean : value;
}

// Reads and computes in one go, the loosest operator first.
class ExpressionReader {
public:
    ExpressionReader(TExpression &owner, const QString &text) : owner_(owner), text_(text), rest_(QStringView(text_).trimmed()) {}

    QVariant Read()
    {
        const QVariant value = Or();
        if (!Rest().isEmpty())
            Fail();
        return value;
    }

private:
    [[noreturn]] void Fail() const { throw ExpressionError(QString("The expression '%1' cannot be read").arg(text_)); }

    QStringView Rest()
    {
        while (!rest_.isEmpty() && rest_[0].isSpace())
            rest_ = rest_.mid(1);
        return rest_;
    }

    bool Take(QStringView mark)
    {
        // Behind each value all operators are tried: mostly the first character, in whatever case, says no.
        if (Rest().isEmpty() || (rest_[0].unicode() ^ mark[0].unicode()) & ~0x20 || !rest_.startsWith(mark, Qt::CaseInsensitive))
            return false;
        rest_ = rest_.mid(mark.size());
        return true;
    }

    static bool IsName(QChar c) { return c.isLetterOrNumber() || c == '_'; }

    // ".AND." or "and", but not the beginning of "Andersson".
    bool TakeWord(QStringView dotted)
    {
        const QStringView word = dotted.mid(1, dotted.size() - 2);
        if (Take(dotted))
            return true;
        return (rest_.size() <= word.size() || !IsName(rest_[word.size()])) && Take(word);
    }

    QVariant Or()
    {
        QVariant value = Xor();
        while (TakeWord(u".OR.")) {
            const QVariant other = Xor();
            value = VarToBool(value) || VarToBool(other);
        }
        return value;
    }

    QVariant Xor()
    {
        QVariant value = And();
        while (TakeWord(u".XOR.")) {
            const QVariant other = And();
            value = VarToBool(value) != VarToBool(other);
        }
        return value;
    }

    QVariant And()
    {
        QVariant value = Comparison();
        while (TakeWord(u".AND.")) {
            const QVariant other = Comparison();
            value = VarToBool(value) && VarToBool(other);
        }
        return value;
    }

    // A missing value equals only another missing value, and is neither less nor greater than others.
    static std::partial_ordering Compare(const QVariant &one, const QVariant &other)
    {
        if (one.isNull() || other.isNull())
            return one.isNull() && other.isNull() ? std::partial_ordering::equivalent : std::partial_ordering::unordered;
        if (one.typeId() == QMetaType::QString && other.typeId() == QMetaType::QString)
            return one.toString().compare(other.toString()) <=> 0;
        if (IsDateTime(one) || IsDateTime(other))
            return VarToDateTime(one) <=> VarToDateTime(other);
        if (one.typeId() == QMetaType::Bool || other.typeId() == QMetaType::Bool)
            return int(VarToBool(one)) <=> int(VarToBool(other));
        return VarToDouble(one) <=> VarToDouble(other);
    }

    QVariant Comparison()
    {
        QVariant value = Sum();
        while (true) {
            if (Take(u"$"))
                value = VarToText(Sum()).contains(VarToText(value));
            else if (Take(u"==") || Take(u"="))
                value = Compare(value, Sum()) == 0;
            else if (Take(u"<>") || Take(u"!=") || Take(u"#"))
                value = Compare(value, Sum()) != 0;
            else if (Take(u"<="))
                value = Compare(value, Sum()) <= 0;
            else if (Take(u">="))
                value = Compare(value, Sum()) >= 0;
            else if (Take(u"<"))
                value = Compare(value, Sum()) < 0;
            else if (Take(u">"))
                value = Compare(value, Sum()) > 0;
            else
                return value;
        }
    }

    // The result is an integer when all operands are.
    QVariant Number(double value, const QVariant &one, const QVariant &other, double magnitude = 0) const
    {
        if (one.isNull() || other.isNull())
            return {};
        if (!std::isfinite(value))
            throw ExpressionError("The result is too large");
        const bool whole = one.typeId() == QMetaType::Int && other.typeId() == QMetaType::Int;
        return whole && std::abs(value) <= std::numeric_limits<int>::max() ? QVariant(int(value)) : QVariant(Clean(value, magnitude));
    }

    double Clean(double value, double magnitude = 0) const { return owner_.joinsTexts ? WithoutDust(value, magnitude) : value; }

    QVariant Add(const QVariant &one, const QVariant &other) const
    {
        const bool isText = one.typeId() == QMetaType::QString, isOtherText = other.typeId() == QMetaType::QString;
        if (owner_.joinsTexts ? isText || isOtherText : isText && isOtherText)
            return VarToText(one) + VarToText(other);
        const QVariant sum = Number(VarToDouble(one) + VarToDouble(other), one, other, VarToDouble(one));
        return !sum.isNull() && IsDateTime(one) != IsDateTime(other) ? QVariant::fromValue(DateTime(sum.toDouble())) : sum;
    }

    QVariant Subtract(const QVariant &one, const QVariant &other) const
    {
        const QVariant difference = Number(VarToDouble(one) - VarToDouble(other), one, other, VarToDouble(one));
        return !difference.isNull() && IsDateTime(one) && !IsDateTime(other) ? QVariant::fromValue(DateTime(difference.toDouble())) : difference;
    }

    QVariant Sum()
    {
        QVariant value = Product();
        while (true) {
            if (Take(u"+"))
                value = Add(value, Product());
            else if (Take(u"-"))
                value = Subtract(value, Product());
            else
                return value;
        }
    }

    static double Divisor(const QVariant &value)
    {
        const double number = VarToDouble(value);
        if (number == 0 && !value.isNull())
            throw ExpressionError("Division by zero");
        return number;
    }

    QVariant Product()
    {
        QVariant value = Sign();
        while (true) {
            if (Rest().startsWith(u"**"))
                Fail();
            if (Take(u"*")) {
                const QVariant other = Sign();
                value = Number(VarToDouble(value) * VarToDouble(other), value, other);
            } else if (Take(u"/")) {
                const QVariant other = Sign();
                value = value.isNull() || other.isNull() ? QVariant() : QVariant(Clean(VarToDouble(value) / Divisor(other)));
            } else if (Take(u"%")) {
                const QVariant other = Sign();
                value = Number(std::fmod(VarToDouble(value), Divisor(other)), value, other);
            } else {
                return value;
            }
        }
    }

    QVariant Sign()
    {
        bool negative = false;
        while (Rest().startsWith('-') || Rest().startsWith('+')) {
            negative ^= rest_[0] == '-';
            rest_ = rest_.mid(1);
        }
        return negative ? Subtract(0, Power()) : Power();
    }

    QVariant Power()
    {
        const QVariant value = Not();
        if (!Take(u"**") && !Take(u"^"))
            return value;
        const QVariant other = Deeper(&ExpressionReader::Sign);
        return Number(std::pow(VarToDouble(value), VarToDouble(other)), value, VarToDouble(other) < 0 ? QVariant(0.0) : other);
    }

    QVariant Not()
    {
        int count = 0;
        while (TakeWord(u".NOT.") || Take(u"!"))
            ++count;
        const QVariant value = Primary();
        return count == 0 ? value : QVariant(VarToBool(value) == (count % 2 == 0));
    }

    // A formula from outside must not be able to exhaust the stack.
    QVariant Deeper(QVariant (ExpressionReader::*read)())
    {
        if (++depth_ > 100)
            Fail();
        const QVariant value = (this->*read)();
        --depth_;
        return value;
    }

    QVariant Primary()
    {
        if (Take(u"(")) {
            const QVariant value = Deeper(&ExpressionReader::Or);
            if (!Take(u")"))
                Fail();
            return value;
        }
        if (Take(u".T."))
            return true;
        if (Take(u".F."))
            return false;
        if (Rest().isEmpty())
            Fail();
        if (rest_[0] == '\'' || rest_[0] == '"')
            return Text();
        return rest_[0].isDigit() || rest_[0] == '.' ? Digits() : Name();
    }

    QVariant Text()
    {
        const qsizetype end = rest_.indexOf(rest_[0], 1);
        if (end < 0)
            Fail();
        const QString text = rest_.mid(1, end - 1).toString();
        rest_ = rest_.mid(end + 1);
        return text;
    }

    QVariant Digits()
    {
        qsizetype size = 0;
        while (size < rest_.size() && rest_[size].isDigit())
            ++size;
        // In "1.AND.2" the point belongs to the operator.
        const bool decimal = size + 1 < rest_.size() && rest_[size] == '.' && rest_[size + 1].isDigit();
        if (decimal)
            for (++size; size < rest_.size() && rest_[size].isDigit();)
                ++size;
        bool valid = false;
        const double number = rest_.left(size).toDouble(&valid);
        if (!valid || (size < rest_.size() && IsName(rest_[size])))
            Fail();
        rest_ = rest_.mid(size);
        return decimal ? QVariant(number) : Number(number, 0, 0);
    }

    QString Word()
    {
        qsizetype size = 0;
        while (size < Rest().size() && IsName(rest_[size]))
            ++size;
        if (size == 0 || rest_[0].isDigit())
            Fail();
        const QString word = rest_.left(size).toString();
        rest_ = rest_.mid(size);
        return word;
    }

    bool AtDottedOperator()
    {
        return std::any_of(std::begin(dotted), std::end(dotted), [this](QStringView word) { return rest_.startsWith(word, Qt::CaseInsensitive); });
    }

    QVariant Name()
    {
        QString name = Word(), qualifier;
        if (Take(u"->") || (!AtDottedOperator() && Take(u"."))) {
            qualifier = name;
            name = Word();
        } else if (Take(u"(")) {
            return Call(name);
        }
        const std::optional<QVariant> value = owner_.OnIdentifier ? owner_.OnIdentifier(name, qualifier) : std::nullopt;
        if (!value)
            throw ExpressionError(QString("identificador no definido ('%1')").arg(name));
        return *value;
    }

    QVariant Call(const QString &name)
    {
        QVariantList arguments;
        if (!Take(u")")) {
            do
                arguments << Deeper(&ExpressionReader::Or);
            while (Take(u","));
            if (!Take(u")") || arguments.size() > TExpression::maxArguments)
                Fail();
        }
        owner_.arguments_.swap(arguments);
        const auto restore = qScopeGuard([&] { owner_.arguments_.swap(arguments); });
        const std::optional<QVariant> value = owner_.OnFunction ? owner_.OnFunction(name) : std::nullopt;
        if (!value)
            throw ExpressionError(QString("función no definida ( '%1')").arg(name));
        return *value;
    }

    static constexpr QStringView dotted[] = {u".AND.", u".OR.", u".XOR.", u".NOT."};

    TExpression &owner_;
    const QString text_;
    QStringView rest_;
    int depth_ = 0;
};

const QVariant &TExpression::Argument(int index) const
{
    if (index < 0 || index >= arguments_.size())
        throw ExpressionError(QString("The call has no argument %1").arg(index + 1));
    return arguments_[index];
}

TExpression::Kind TExpression::ArgumentKind(int index) const
{
    const QVariant &value = Argument(index);
    switch (value.typeId()) {
    case QMetaType::Int:
        return Integer;
    case QMetaType::Double:
        return Float;
    case QMetaType::QString:
        return Character;
    case QMetaType::Bool:
        return Logical;
    default:
        return IsDateTime(value) ? Date : Other;
    }
}

QVariant TExpression::Evaluate(const QString &text)
{
    return ExpressionReader(*this, text).Read();
}

bool TExpression::EvalBool(const QString &text)
{
    return VarToInt(Evaluate(text)) != 0;
}

QString TExpression::EvalString(const QString &text)
{
    return VarToText(Evaluate(text));
}

int TExpression::EvalInt(const QString &text)
{
    return VarToInt(Evaluate(text));
}

double TExpression::EvalFloat(const QString &text)
{
    return VarToDouble(Evaluate(text));
}

namespace {
struct RuleFunction {
    const char *name;
    QVariant (*call)(const TExpression &arguments);
};

// What the formulas of code-number rules may call, besides MATCH.
constexpr RuleFunction ruleFunctions[] = {
    {"IIF", [](const TExpression &e) { return VarToBool(e.Argument(0)) ? e.Argument(1) : e.Argument(2); }},
    {"VAL", [](const TExpression &e) {
         bool valid = false;
         const int number = VarToText(e.Argument(0)).trimmed().toInt(&valid);
         if (!valid)
             throw ConvertError(QString("'%1' is not a whole number").arg(VarToText(e.Argument(0))));
         return QVariant(number);
     }},
    {"DATE", [](const TExpression &e) {
         if (e.ArgumentCount() == 0)
             return QVariant::fromValue(Today());
         const QDate date(VarToInt(e.Argument(0)), VarToInt(e.Argument(1)), VarToInt(e.Argument(2)));
         if (!date.isValid())
             throw ConvertError("There is no such date");
         return QVariant::fromValue(DateTime(date));
     }},
    {"LEN", [](const TExpression &e) { return QVariant(int(VarToText(e.Argument(0)).size())); }},
    {"SUBSTR", [](const TExpression &e) {
         return QVariant(VarToText(e.Argument(0)).mid(VarToInt(e.Argument(1)) - 1, e.ArgumentCount() > 2 ? VarToInt(e.Argument(2)) : -1));
     }},
    {"CHECKDIGIT", [](const TExpression &e) { return QVariant(CheckDigitMod10(VarToText(e.Argument(0)))); }},
};
}

void TZVRegExpEval::SetRegExpr(const QString &pattern)
{
    // Rules come from outside: without a limit a careless pattern keeps the client busy for hours.
    pattern_.setPattern(pattern.isEmpty() ? QString() : "(*LIMIT_MATCH=1000000)" + pattern);
}

bool TZVRegExpEval::Matches() const
{
    return !pattern_.pattern().isEmpty() && pattern_.match(input_).hasMatch();
}

template<class T> bool TZVRegExpEval::Evaluate(T (TExpression::*form)(const QString &), T &result) const
{
    if (pattern_.pattern().isEmpty())
        return false;
    const QRegularExpressionMatch match = pattern_.match(input_);
    if (!match.hasMatch())
        return false;
    const auto group = [&](int number) {
        return number >= 0 && number <= pattern_.captureCount() ? std::optional<QVariant>(match.captured(number)) : std::nullopt;
    };
    TExpression expression;
    expression.OnIdentifier = [&](const QString &name, const QString &qualifier) -> std::optional<QVariant> {
        bool valid = false;
        const int number = name.mid(1).toInt(&valid);
        return valid && qualifier.isEmpty() && name.startsWith('M', Qt::CaseInsensitive) ? group(number) : std::nullopt;
    };
    expression.OnFunction = [&](const QString &name) -> std::optional<QVariant> {
        if (name.compare("MATCH", Qt::CaseInsensitive) == 0)
            return group(VarToInt(expression.Argument(0)));
        for (const RuleFunction &function : ruleFunctions)
            if (name.compare(QLatin1String(function.name), Qt::CaseInsensitive) == 0)
                return function.call(expression);
        return std::nullopt;
    };
    try {
        result = (expression.*form)(formula_);
        return true;
    } catch (const Error &) {
        return false;
    }
}

bool TZVRegExpEval::EvaluateString(QString &text) const
{
    return Evaluate(&TExpression::EvalString, text);
}

bool TZVRegExpEval::EvaluateFloat(double &number) const
{
    return Evaluate(&TExpression::EvalFloat, number);
}

bool TZVRegExpEval::EvaluateBoolean(bool &truth) const
{
    return Evaluate(&TExpression::EvalBool, truth);
}
