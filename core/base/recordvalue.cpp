#include "core/base/recordvalue.h"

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
    const QString date = QLocale().toString(value.ToQDate(), QLocale::ShortFormat);
    return value == value.Day() ? date : date + ' ' + QLocale().toString(value.ToQTime(), QLocale::ShortFormat);
}

bool TryParseDateTime(const QString &text, DateTime &value)
{
    const QStringList parts = text.simplified().replace('T', ' ').split(' ');
    QDate date = QLocale().toDate(parts[0], QLocale::ShortFormat);
    if (!date.isValid())
        date = QDate::fromString(parts[0], Qt::ISODate);
    const QTime time = QTime::fromString(parts.value(1, "00:00"), Qt::ISODateWithMs);
    value = DateTime(date, time);
    return date.isValid() && time.isValid() && parts.size() <= 2;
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
        return TryParseDateTime(value.toString(), read) ? std::optional(read) : std::nullopt;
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

void WriteValue(QDataStream &out, FieldType type, const QVariant &value)
{
    out << value.isValid();
    if (!value.isValid())
        return;
    switch (type) {
    case FieldType::Integer:
    case FieldType::SmallInt:
        out << qint32(As<int>(value));
        break;
    case FieldType::Double:
    case FieldType::Currency:
        out << As<double>(value);
        break;
    case FieldType::Boolean:
        out << As<bool>(value);
        break;
    case FieldType::DateTime:
        out << As<DateTime>(value).Value();
        break;
    case FieldType::Blob:
        out << As<QByteArray>(value);
        break;
    default:
        out << As<QString>(value);
    }
}

QVariant ReadValue(QDataStream &in, FieldType type)
{
    const auto read = [&](auto value) {
        in >> value;
        return value;
    };
    if (!read(false))
        return {};
    switch (type) {
    case FieldType::Integer:
    case FieldType::SmallInt:
        return int(read(qint32()));
    case FieldType::Double:
    case FieldType::Currency:
        return read(0.0);
    case FieldType::Boolean:
        return read(false);
    case FieldType::DateTime:
        return QVariant::fromValue(DateTime(read(0.0)));
    case FieldType::Blob:
        return read(QByteArray());
    default:
        return read(QString());
    }
}
}
