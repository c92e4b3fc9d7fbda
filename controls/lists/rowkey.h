#pragma once
#include "core/base/ids.h"

// What tells one row from another: a number, or a GUID as the recordsets give it.
class RowKey {
public:
    RowKey() = default;
    RowKey(qint64 number) : text_(QString::number(number)) {}
    template<class Tag> RowKey(Id<Tag> id) : RowKey(id.value) {}
    RowKey(const QString &text) : text_(text.startsWith('{') ? text.toUpper() : text) {}       // commands bring GUIDs in either case

    const QString &Text() const { return text_; }
    int Number() const { return text_.toInt(); }            // 0 for a GUID
    bool IsEmpty() const { return text_.isEmpty(); }
    bool operator==(const RowKey &) const = default;
    bool operator<(const RowKey &other) const { return text_ < other.text_; }

private:
    QString text_;
};
