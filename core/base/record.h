#pragma once
#include "core/base/recordset.h"

// A record is a struct; the names of its fields in the recordset stand in one place:
//     static constexpr auto Fields() { return std::tuple{Field{"ID", &Diagnosis::id}, Field{"CODE", &Diagnosis::code}}; }
// What all records share stands in their common base as CommonFields(): it is read with them where the recordset has it, and never
// written back.
template<class R, class T> struct Field {
    const char *name;
    T R::*member;
};

namespace detail {
template<class T> struct Optional : std::false_type {};
template<class T> struct Optional<std::optional<T>> : std::true_type {};
}

template<class T> T ReadField(const Recordset &rows, int field)
{
    if constexpr (detail::Optional<T>::value)       // for numbers whose absence says something: no result is not 0
        return rows.IsNull(field) ? T() : T(ReadField<typename T::value_type>(rows, field));
    else if constexpr (std::is_same_v<T, QString>)
        return rows.Text(field);
    else if constexpr (std::is_same_v<T, bool>)
        return rows.Bool(field);
    else if constexpr (std::is_floating_point_v<T>)
        return T(rows.Double(field));
    else if constexpr (std::is_same_v<T, DateTime>)
        return rows.Date(field);
    else if constexpr (std::is_same_v<T, QDate>)
        return rows.Date(field).ToQDate();
    else if constexpr (std::is_same_v<T, QByteArray>)
        return rows.Bytes(field);
    else
        return T(rows.Int(field));                  // numbers, enums and ids
}

template<class T> void WriteField(Recordset &rows, int field, const T &value)
{
    if constexpr (detail::Optional<T>::value)
        value ? WriteField(rows, field, *value) : rows.Clear(field);
    else if constexpr (std::is_same_v<T, QDate>)
        rows.Set(field, DateTime(value));
    else if constexpr (std::is_enum_v<T>)
        rows.Set(field, QVariant(int(value)));
    else if constexpr (std::is_same_v<T, DateTime> || requires { value.value; })
        rows.Set(field, value);
    else
        rows.Set(field, QVariant::fromValue(value));
}

// All rows of the view as records. Field names are looked up once.
template<class R> std::vector<R> FromRows(const Recordset &rows, bool currentOnly = false)
{
    std::vector<R> records;
    auto number = [&]<class Owner, class T>(const Field<Owner, T> &field) {
        const QString name = QString::fromLatin1(field.name);
        return std::is_same_v<Owner, R> ? rows.Field(name) : rows.FindField(name);
    };
    auto read = [&](const auto &...fields) {
        const std::array numbers{number(fields)...};
        auto add = [&](const Recordset &row) {
            R &record = records.emplace_back();
            int i = 0;
            auto value = [&](auto &member) {
                if (const int field = numbers[i++]; field >= 0)
                    member = ReadField<std::remove_reference_t<decltype(member)>>(row, field);
            };
            (value(record.*fields.member), ...);
        };
        if (currentOnly)
            return add(rows);
        records.reserve(rows.RecordCount());
        Recordset walk = rows;      // the caller's current row stays
        for (walk.First(); !walk.Eof(); walk.Next())
            add(walk);
    };
    if constexpr (requires { R::CommonFields(); })
        std::apply(read, std::tuple_cat(R::CommonFields(), R::Fields()));
    else
        std::apply(read, R::Fields());
    return records;
}

template<class R> R FromRow(const Recordset &rows)
{
    return FromRows<R>(rows, true).front();
}

// Writes only what differs: a written field counts as the user's decision, and a written "SignedBy" signs.
template<class R> void ToRow(const R &record, Recordset &rows)
{
    auto write = [&](const auto &field) {
        using T = std::remove_cvref_t<decltype(record.*field.member)>;
        const int number = rows.Field(QString::fromLatin1(field.name));
        if (ReadField<T>(rows, number) != record.*field.member)
            WriteField<T>(rows, number, record.*field.member);
    };
    std::apply([&](const auto &...fields) { (write(fields), ...); }, R::Fields());
}
