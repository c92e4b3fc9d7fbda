#include "core/base/recordvalue.h"
#include "core/base/dates.h"

namespace recordset {
namespace {
QMetaType MetaType(FieldType type)
{
    switch (type) {
    case FieldType::Integer:
    case FieldType::SmallInt:
        return QMetaType::fromType<int>();
    case FieldType::Double:
    case FieldType::Currency:
        return QMetaType::fromType<double>();
    case FieldType::Boolean:
        return QMetaType::fromType<bool>();
    case FieldType::DateTime:
        return QMetaType::fromType<DateTime>();
    case FieldType::Blob:
        return QMetaType::fromType<QByteArray>();
    default:
        return QMetaType::fromType<QString>();
    }
}

QString ShortText(DateTime value)
{
    return DateToDisplayString(value != value.Day(), value);
}

std::optional<double> ToNumber(const QVariant &value)
{
    if (value.metaType() == QMetaType::fromType<DateTime>())
        return As<DateTime>(value).Value();
    bool valid = false;
    const double number = value.typeId() == QMetaType::QString ? value.toString().trimmed().replace(',', '.').toDouble(&valid) : value.toDouble(&valid);
    return valid && std::isfinite(number) ? std::optional(number) : std::nullopt;
}

std::optional<bool> ToBool(const QVariant &value)
{
    const QString text = value.typeId() == QMetaType::QString ? value.toString().trimmed() : QString();
    if (text.compare("True", Qt::CaseInsensitive) == 0)
        return true;
    if (text.compare("False", Qt::CaseInsensitive) == 0)
        return false;
    const std::optional<double> number = ToNumber(value);
    return number ? std::optional(*number != 0) : std::nullopt;
}

std::optional<DateTime> ToDateTime(const QVariant &value)
{
    DateTime read;
    switch (value.typeId()) {
    case QMetaType::QDate:
        return DateTime(value.toDate());
    case QMetaType::QDateTime:
        return DateTime(value.toDateTime());
    case QMetaType::QString:
        if (TryParseDateTime(value.toString(), read))
            return read;
        try {
            return XMLToDateTime(value.toString());
        } catch (const ConvertError &) {
            return std::nullopt;
        }
    default:
        const std::optional<double> number = ToNumber(value);
        return number ? std::optional(DateTime(*number)) : std::nullopt;
    }
}

QString AnyText(const QVariant &value)
{
    switch (value.typeId()) {
    case QMetaType::QString:
        return value.toString();
    case QMetaType::Bool:
        return value.toBool() ? "True" : "False";
    case QMetaType::Double:
    case QMetaType::Float: {
        QLocale locale;
        locale.setNumberOptions(QLocale::OmitGroupSeparator);
        return locale.toString(value.toDouble(), 'f', QLocale::FloatingPointShortest);
    }
    case QMetaType::QUuid:
        return value.toUuid().toString().toUpper();
    case QMetaType::QDate:
    case QMetaType::QDateTime:
        return ShortText(*ToDateTime(value));
    default:
        return value.metaType() == QMetaType::fromType<DateTime>() ? ShortText(As<DateTime>(value)) : value.toString();
    }
}
}

bool Holds(FieldType type, const QVariant &value)
{
    return !value.isValid() || (value.metaType() == MetaType(type) && !value.isNull());
}

QVariant Converted(const FieldDef &field, const QVariant &value)
{
    const auto refuse = [&]() -> QVariant {
        throw RecordsetError(QString("'%1' is not a valid value for field '%2'").arg(AnyText(value).left(40), field.name));
    };
    if (value.isNull())
        return {};
    const bool isText = field.type == FieldType::String || field.type == FieldType::Memo;
    if (isText)
        return AnyText(value);
    if (value.typeId() == QMetaType::QString && value.toString().trimmed().isEmpty())
        return {};      // only texts can be empty, everything else has no value then
    switch (field.type) {
    case FieldType::Integer:
    case FieldType::SmallInt: {
        const double number = std::nearbyint(ToNumber(value).value_or(NAN));
        const double limit = field.type == FieldType::SmallInt ? 32768 : 2147483648.0;
        return number >= -limit && number < limit ? QVariant(int(number)) : refuse();
    }
    case FieldType::Double:
    case FieldType::Currency: {
        const std::optional<double> number = ToNumber(value);
        if (!number)
            return refuse();
        return field.type == FieldType::Double ? *number : std::round(*number * 10000) / 10000;
    }
    case FieldType::Boolean: {
        const std::optional<bool> truth = ToBool(value);
        return truth ? QVariant(*truth) : refuse();
    }
    case FieldType::DateTime: {
        const std::optional<DateTime> date = ToDateTime(value);
        if (!date)
            return refuse();
        return date->IsEmpty() ? QVariant() : QVariant::fromValue(*date);
    }
    case FieldType::Guid: {
        const QUuid guid = value.toUuid();
        return guid.isNull() && AnyText(value) != QUuid().toString() ? refuse() : QVariant(guid.toString().toUpper());
    }
    default:
        return value.typeId() == QMetaType::QByteArray ? value : QVariant(AnyText(value).toUtf8());
    }
}

QString ToText(FieldType type, const QVariant &value)
{
    return type == FieldType::String || type == FieldType::Memo ? As<QString>(value) : AnyText(value);
}

bool IsSame(FieldType type, const QVariant &one, const QVariant &other, bool ignoreCase)
{
    if (!one.isValid() || !other.isValid())
        return one.isValid() == other.isValid();
    switch (type) {
    case FieldType::Integer:
    case FieldType::SmallInt:
        return As<int>(one) == As<int>(other);
    case FieldType::Double:
    case FieldType::Currency:
        return As<double>(one) == As<double>(other);
    case FieldType::Boolean:
        return As<bool>(one) == As<bool>(other);
    case FieldType::DateTime:
        return As<DateTime>(one) == As<DateTime>(other);
    case FieldType::Blob:
        return As<QByteArray>(one) == As<QByteArray>(other);
    default:
        return As<QString>(one).compare(As<QString>(other), ignoreCase ? Qt::CaseInsensitive : Qt::CaseSensitive) == 0;
    }
}

void Writer::Put(FieldType type, const QVariant &value)
{
    Put(value.isValid());
    if (!value.isValid())
        return;
    switch (type) {
    case FieldType::Integer:
    case FieldType::SmallInt:
        return Put(As<int>(value));
    case FieldType::Double:
    case FieldType::Currency:
        return Put(As<double>(value));
    case FieldType::Boolean:
        return Put(As<bool>(value));
    case FieldType::DateTime:
        return Put(As<DateTime>(value).Value());
    case FieldType::Blob:
        return Put(As<QByteArray>(value));
    default:
        return Put(As<QString>(value).toUtf8());
    }
}

QVariant Reader::GetValue(FieldType type)
{
    if (!Get<bool>())
        return {};
    switch (type) {
    case FieldType::Integer:
    case FieldType::SmallInt:
        return Get<int>();
    case FieldType::Double:
    case FieldType::Currency:
        return Get<double>();
    case FieldType::Boolean:
        return Get<bool>();
    case FieldType::DateTime:
        return QVariant::fromValue(DateTime(Get<double>()));
    case FieldType::Blob:
        return GetBytes().toByteArray();
    default:
        return QString::fromUtf8(GetBytes());
    }
}

QByteArrayView Reader::Take(qsizetype size)
{
    if (size < 0 || size > rest_.size())
        throw RecordsetError("The stored recordset is damaged");
    const QByteArrayView taken = rest_.first(size);
    rest_ = rest_.sliced(size);
    return taken;
}
}
