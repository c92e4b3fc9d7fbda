#include "core/base/convert.h"
#include "core/base/amount.h"
#include "core/base/dates.h"
#include "core/base/error.h"
#include "core/base/numbertext.h"

namespace {
[[noreturn]] void Refuse(const QVariant &value)
{
    throw ConvertError(QCoreApplication::translate("Convert", "'%1' is not a valid value").arg(VarToText(value).left(40)));
}

bool IsText(const QVariant &value)
{
    return value.typeId() == QMetaType::QString;
}
}

bool IsDateTime(const QVariant &value)
{
    return value.metaType() == QMetaType::fromType<DateTime>();
}

int VarToInt(const QVariant &value)
{
    const double number = std::nearbyint(VarToDouble(value));
    if (number < std::numeric_limits<int>::min() || number > std::numeric_limits<int>::max())
        Refuse(value);
    return int(number);
}

double VarToDouble(const QVariant &value)
{
    if (value.isNull())
        return 0;
    if (IsDateTime(value))
        return value.value<DateTime>().Value();
    if (value.metaType() == QMetaType::fromType<Amount>())
        return value.value<Amount>().ToDouble();
    bool valid = false;
    const double number = IsText(value) ? value.toString().trimmed().replace(',', '.').toDouble(&valid) : value.toDouble(&valid);
    if (!valid || !std::isfinite(number))
        Refuse(value);
    return number;
}

bool VarToBool(const QVariant &value)
{
    if (IsText(value)) {
        const QString text = value.toString().trimmed();
        if (text.compare("True", Qt::CaseInsensitive) == 0)
            return true;
        if (text.compare("False", Qt::CaseInsensitive) == 0)
            return false;
    }
    return VarToDouble(value) != 0;
}

DateTime VarToDateTime(const QVariant &value)
{
    if (value.isNull())
        return EmptyDate;
    if (value.typeId() == QMetaType::QDate)
        return DateTime(value.toDate());
    if (value.typeId() == QMetaType::QDateTime)
        return DateTime(value.toDateTime());
    if (!IsText(value))
        return DateTime(VarToDouble(value));
    DateTime read;
    return TryParseDateTime(value.toString(), read) ? read : XMLToDateTime(value.toString());
}

QString VarToText(const QVariant &value)
{
    switch (value.typeId()) {
    case QMetaType::Bool:
        return value.toBool() ? "True" : "False";
    case QMetaType::Double:
    case QMetaType::Float:
        return PlainNumber(value.toDouble());
    case QMetaType::QUuid:
        return value.toUuid().toString().toUpper();
    case QMetaType::QDate:
    case QMetaType::QDateTime:
        return VarToText(QVariant::fromValue(VarToDateTime(value)));
    default:
        if (value.metaType() == QMetaType::fromType<Amount>())
            return VarToText(VarToDouble(value));
        if (!IsDateTime(value))
            return value.toString();
        const DateTime date = value.value<DateTime>();
        return DateToDisplayString(date != date.Day(), date);
    }
}
