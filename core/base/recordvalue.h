#pragma once
#include "core/base/recordset.h"

// What a recordset does with its values. A null is an invalid QVariant; every other value has the one type of its field:
// QString (String, Memo, Guid), int (Integer, SmallInt), double (Double, Currency), bool, DateTime or QByteArray.
namespace recordset {
template<class T> const T &As(const QVariant &value) { return *static_cast<const T *>(value.constData()); }

bool Holds(FieldType type, const QVariant &value);                          // needs no conversion
QVariant Converted(const FieldDef &field, const QVariant &value);           // throws RecordsetError when the field cannot hold it
QString ToText(FieldType type, const QVariant &value);
bool IsSame(FieldType type, const QVariant &one, const QVariant &other, bool ignoreCase);

// The stored form: numbers in the order of bytes that PCs have, texts in UTF-8 behind their size.
class Writer {
public:
    template<class T> requires std::is_arithmetic_v<T> void Put(T value)
    {
        value = qToLittleEndian(value);
        data_.append(reinterpret_cast<const char *>(&value), sizeof value);
    }
    void Put(const QByteArray &bytes)
    {
        Put(qint32(bytes.size()));
        data_ += bytes;
    }
    void Put(FieldType type, const QVariant &value);
    QByteArray Data() const { return data_; }

private:
    QByteArray data_;
};

// Throws RecordsetError where the data end too early.
class Reader {
public:
    explicit Reader(QByteArrayView data) : rest_(data) {}
    template<class T> T Get()
    {
        T value;
        std::memcpy(&value, Take(sizeof value).data(), sizeof value);
        return qFromLittleEndian(value);
    }
    bool GetBool() { return Get<quint8>() != 0; }       // a damaged one is neither true nor false
    QByteArrayView GetBytes() { return Take(Get<qint32>()); }
    QVariant GetValue(FieldType type);
    bool AtEnd() const { return rest_.isEmpty(); }

private:
    QByteArrayView Take(qsizetype size);
    QByteArrayView rest_;
};

// A value read as another type than that of its field.
template<class T> T To(FieldType wanted, const FieldDef &field, const QVariant &value)
{
    if (value.metaType() == QMetaType::fromType<T>())
        return As<T>(value);
    const QVariant converted = Converted({field.name, wanted}, value);
    return converted.isValid() ? As<T>(converted) : T();
}

using Test = std::function<bool(const QVariantList &row)>;
Test ReadFilter(const QString &text, const Recordset &fields);              // none for an empty text

struct SortKey {
    int field = 0;
    bool descending = false;
};
std::vector<SortKey> ReadSort(const QString &text, const Recordset &fields);
std::vector<int> Sorted(const std::vector<SortKey> &keys, const QList<FieldDef> &fields, const std::vector<const QVariantList *> &rows);
}
