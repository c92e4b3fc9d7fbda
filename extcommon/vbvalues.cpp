#include "extcommon/vbvalues.h"
#include "core/base/convert.h"
#include "core/base/dates.h"

namespace {
using enum ScriptError::Number;
[[noreturn]] void Fail(ScriptError::Number number) { throw ScriptError(number); }

QVariant Checked(const QVariant &given)
{
    const QVariant value = VBPlain(given);
    if (VBIsNull(value))
        Fail(UseOfNull);
    if (VBIs<VBArray>(value) || VBIs<VBObjectPtr>(value))
        Fail(TypeMismatch);
    return value;
}

QString Joined(const QString &left, const QString &right)
{
    if (left.size() + right.size() > 100'000'000)
        Fail(TextTooLong);
    return left + right;
}

bool IsText(const QVariant &value) { return value.typeId() == QMetaType::QString; }

// Whole numbers stay so as long as they fit.
QVariant FromNumber(double number, bool isWhole)
{
    return isWhole && std::abs(number) <= std::numeric_limits<int>::max() ? QVariant(int(number)) : QVariant(number);
}

bool IsWhole(const QVariant &value) { return !value.isValid() || value.typeId() == QMetaType::Int || value.typeId() == QMetaType::Bool; }

// A text that is a number is compared as one with a number, any other comes after all numbers.
int Compare(const QVariant &left, const QVariant &right)
{
    const auto sign = [](auto a, auto b) { return a < b ? -1 : b < a ? 1 : 0; };
    if (IsText(left) && IsText(right))
        return sign(left.toString(), right.toString());
    if (IsText(left) != IsText(right)) {
        const QVariant &text = IsText(left) ? left : right, &other = IsText(left) ? right : left;
        if (!other.isValid())
            return text.toString().isEmpty() ? 0 : IsText(left) ? 1 : -1;
        try {
            VBNumber(text);
        } catch (const Error &) {
            return IsText(left) ? 1 : -1;
        }
    }
    return sign(VBNumber(left), VBNumber(right));
}
}

void VBArray::Resize(const QList<int> &newBounds, bool preserve)
{
    qsizetype size = 1;
    for (const int bound : newBounds)
        if (size *= bound + qsizetype(1); bound < -1 || size > 10'000'000)
            Fail(OutOfRange);
    if (preserve && !bounds.isEmpty() && bounds.first(bounds.size() - 1) != newBounds.first(newBounds.size() - 1))
        Fail(OutOfRange);
    // What is kept lies in the last dimension, the only one that may change.
    const QVariantList old = preserve ? items : QVariantList();
    items = old.mid(0, size);
    items.resize(size);
    bounds = newBounds;
}

// The last dimension varies slowest, so that an array can grow in it.
int VBArray::Place(const QVariantList &indexes) const
{
    if (indexes.size() != bounds.size())
        Fail(OutOfRange);
    int place = 0, step = 1;
    for (qsizetype i = 0; i < bounds.size(); ++i) {
        const int index = VBInteger(indexes[i]);
        if (index < 0 || index > bounds[i])
            Fail(OutOfRange);
        place += index * step;
        step *= bounds[i] + 1;
    }
    return place;
}

QVariant VBPlain(const QVariant &value)
{
    const VBObjectPtr object = VBIs<VBObjectPtr>(value) ? value.value<VBObjectPtr>() : nullptr;
    return object ? object->Value().value_or(value) : value;
}

double VBNumber(const QVariant &given)
{
    const QVariant value = Checked(given);
    return value.typeId() == QMetaType::Bool ? -int(value.toBool()) : VarToDouble(value);
}

int VBInteger(const QVariant &value)
{
    const double number = VBNumber(value);
    if (std::abs(number) > std::numeric_limits<int>::max())
        Fail(Overflow);
    return VarToInt(number);
}

QString VBText(const QVariant &given)
{
    const QVariant value = Checked(given);
    if (VBIs<DateTime>(value) && value.value<DateTime>().Day().Value() == 0)        // a time of no day
        return QLocale().toString(value.value<DateTime>().ToQTime(), RegionalFormats().longTime);
    return VarToText(value);
}

bool VBTruth(const QVariant &given)
{
    const QVariant value = VBPlain(given);
    return !VBIsNull(value) && (IsText(value) ? VarToBool(value) : VBNumber(value) != 0);
}

QVariant VBCompute(const QString &sign, const QVariant &first, const QVariant &second)
{
    if (sign == "is")
        return VBIs<VBObjectPtr>(first) && VBIs<VBObjectPtr>(second) ? first.value<VBObjectPtr>() == second.value<VBObjectPtr>()
            : (Fail(ObjectRequired), false);
    const QVariant left = VBPlain(first), right = VBPlain(second);
    if (sign == "&")
        return Joined(VBIsNull(left) ? QString() : VBText(left), VBIsNull(right) ? QString() : VBText(right));
    if (VBIsNull(left) || VBIsNull(right)) {
        // The other one can decide alone: "IsNull(x) Or x = 0".
        const QVariant &other = VBIsNull(left) ? right : left;
        return !VBIsNull(other) && (sign == "or" || sign == "and") && VBTruth(other) == (sign == "or") ? other : vbNull;
    }
    if (sign == "=" || sign == "<>" || sign == "<" || sign == ">" || sign == "<=" || sign == ">=") {
        const int order = Compare(left, right);
        return sign == "=" ? order == 0 : sign == "<>" ? order != 0 : sign == "<" ? order < 0 : sign == ">" ? order > 0 : sign == "<=" ? order <= 0 : order >= 0;
    }
    if (sign == "+" && (IsText(left) ? IsText(right) || !right.isValid() : IsText(right) && !left.isValid()))
        return Joined(left.toString(), right.toString());
    const double a = VBNumber(left), b = VBNumber(right);
    const bool isWhole = IsWhole(left) && IsWhole(right);
    if (sign == "+" ? VBIs<DateTime>(left) || VBIs<DateTime>(right) : sign == "-" && VBIs<DateTime>(left) != VBIs<DateTime>(right))
        return QVariant::fromValue(DateTime(sign == "+" ? a + b : a - b));
    if (sign == "+")
        return FromNumber(a + b, isWhole);
    if (sign == "-")
        return FromNumber(a - b, isWhole);
    if (sign == "*")
        return FromNumber(a * b, isWhole);
    if (sign == "^")
        return std::isfinite(std::pow(a, b)) ? std::pow(a, b) : (Fail(InvalidCall), 0);
    if (sign == "/")
        return b == 0 ? (Fail(DivisionByZero), 0) : a / b;
    const bool isTruth = left.typeId() == QMetaType::Bool && right.typeId() == QMetaType::Bool;
    const int m = VBInteger(a), n = VBInteger(b);
    if (sign == "\\" || sign == "mod") {
        if (n == 0)
            Fail(DivisionByZero);
        return n == -1 ? QVariant(sign == "mod" ? 0.0 : -double(m)) : QVariant(sign == "mod" ? m % n : m / n);
    }
    const int bits = sign == "and" ? m & n : sign == "or" ? m | n : sign == "xor" ? m ^ n : sign == "eqv" ? ~(m ^ n) : ~m | n;
    return isTruth ? QVariant(bits != 0) : QVariant(bits);
}
