#include "core/base/recordvalue.h"
#include "core/base/amount.h"
#include "core/base/convert.h"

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
}

bool Holds(FieldType type, const QVariant &value)
{
    return !value.isValid() || (value.metaType() == MetaType(type) && !value.isNull());
}

QVariant Converted(const FieldDef &field, const QVariant &value)
{
    if (value.isNull())
        return {};
    if (field.type == FieldType::String || field.type == FieldType::Memo)
        return VarToText(value);
    if (value.typeId() == QMetaType::QString && value.toString().trimmed().isEmpty())
        return {};      // an empty text is only a value for texts
    try {
        switch (field.type) {
        case FieldType::SmallInt:
            if (VarToInt(value) != short(VarToInt(value)))
                throw ConvertError(QString("%1 is too large").arg(VarToInt(value)));
            [[fallthrough]];
        case FieldType::Integer:
            return VarToInt(value);
        case FieldType::Double:
            return VarToDouble(value);
        case FieldType::Currency:
            return Amount(VarToDouble(value)).ToDouble();
        case FieldType::Boolean:
            return VarToBool(value);
        case FieldType::DateTime: {
            const DateTime date = VarToDateTime(value);
            return date.IsEmpty() ? QVariant() : QVariant::fromValue(date);
        }
        case FieldType::Guid:
            if (const QUuid guid = value.toUuid(); !guid.isNull() || VarToText(value) == QUuid().toString())
                return guid.toString().toUpper();
            throw ConvertError(QString("'%1' is not a GUID").arg(VarToText(value)));
        default:
            return value.typeId() == QMetaType::QByteArray ? value : QVariant(VarToText(value).toUtf8());
        }
    } catch (const ConvertError &error) {
        throw RecordsetError(QString("%1 (field '%2')").arg(error.Text(), field.name));
    }
}

QString ToText(FieldType type, const QVariant &value)
{
    return type == FieldType::String || type == FieldType::Memo ? As<QString>(value) : VarToText(value);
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
    if (!GetBool())
        return {};
    switch (type) {
    case FieldType::Integer:
    case FieldType::SmallInt:
        return Get<int>();
    case FieldType::Double:
    case FieldType::Currency:
        return Get<double>();
    case FieldType::Boolean:
        return GetBool();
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
