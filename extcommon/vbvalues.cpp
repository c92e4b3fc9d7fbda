#include "extcommon/vbvalues.h"
#include "core/base/convert.h"

namespace {
[[noreturn]] void Fail(const char *text) { throw Error(QString::fromLatin1(text)); }

void Check(const QVariant &value)
{
    if (VBIsNull(value))
        Fail("Invalid use of Null");
    if (VBIs<VBArray>(value) || VBIs<VBObjectPtr>(value))
        Fail("Type mismatch");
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
        size *= bound + 1;
    if (size < 0 || size > 10'000'000)
        Fail("Subscript out of range");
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
        Fail("Subscript out of range");
    int place = 0, step = 1;
    for (qsizetype i = 0; i < bounds.size(); ++i) {
        const int index = VBInteger(indexes[i]);
        if (index < 0 || index > bounds[i])
            Fail("Subscript out of range");
        place += index * step;
        step *= bounds[i] + 1;
    }
    return place;
}

double VBNumber(const QVariant &value)
{
    Check(value);
    return value.typeId() == QMetaType::Bool ? -int(value.toBool()) : VarToDouble(value);
}

int VBInteger(const QVariant &value)
{
    return VarToInt(VBNumber(value));
}

QString VBText(const QVariant &value)
{
    Check(value);
    return value.typeId() == QMetaType::Double ? VarToText(value).replace(QChar(0x2212), '-') : VarToText(value);      // a minus that programs can read
}

bool VBTruth(const QVariant &value)
{
    return !VBIsNull(value) && (IsText(value) ? VarToBool(value) : VBNumber(value) != 0);
}

QVariant VBCompute(const QString &sign, const QVariant &left, const QVariant &right)
{
    if (sign == "&")
        return (VBIsNull(left) ? QString() : VBText(left)) + (VBIsNull(right) ? QString() : VBText(right));
    if (sign == "is")
        return left.value<VBObjectPtr>() == right.value<VBObjectPtr>();
    if (VBIsNull(left) || VBIsNull(right))
        return vbNull;
    if (sign == "=" || sign == "<>" || sign == "<" || sign == ">" || sign == "<=" || sign == ">=") {
        const int order = Compare(left, right);
        return sign == "=" ? order == 0 : sign == "<>" ? order != 0 : sign == "<" ? order < 0 : sign == ">" ? order > 0 : sign == "<=" ? order <= 0 : order >= 0;
    }
    if (sign == "+" && IsText(left) && IsText(right))
        return left.toString() + right.toString();
    const double a = VBNumber(left), b = VBNumber(right);
    const bool isWhole = IsWhole(left) && IsWhole(right);
    if ((sign == "+" || sign == "-") && VBIs<DateTime>(left) != VBIs<DateTime>(right))
        return QVariant::fromValue(DateTime(sign == "+" ? a + b : a - b));
    if (sign == "+")
        return FromNumber(a + b, isWhole);
    if (sign == "-")
        return FromNumber(a - b, isWhole);
    if (sign == "*")
        return FromNumber(a * b, isWhole);
    if (sign == "^")
        return std::pow(a, b);
    if (sign == "/")
        return b == 0 ? (Fail("Division by zero"), 0) : a / b;
    const bool isTruth = left.typeId() == QMetaType::Bool && right.typeId() == QMetaType::Bool;
    const int m = VarToInt(a), n = VarToInt(b);
    if (sign == "\\" || sign == "mod") {
        if (n == 0)
            Fail("Division by zero");
        return n == -1 ? QVariant(sign == "mod" ? 0.0 : -double(m)) : QVariant(sign == "mod" ? m % n : m / n);
    }
    const int bits = sign == "and" ? m & n : sign == "or" ? m | n : sign == "xor" ? m ^ n : sign == "eqv" ? ~(m ^ n) : ~m | n;
    return isTruth ? QVariant(bits != 0) : QVariant(bits);
}
