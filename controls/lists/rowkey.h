#pragma once
#include "core/base/ids.h"

// What tells one row from another: a number, or a GUID as the recordsets give it. In a list it can name the version that is shown: what somebody else
// has changed since is another one then, and no choice stands for what the user has not seen.
class RowKey {
public:
    RowKey() = default;
    RowKey(qint64 number) : text_(QString::number(number)) {}
    template<class Tag> RowKey(Id<Tag> id) : RowKey(id.value) {}
    RowKey(const QString &text) : text_(text.startsWith('{') ? text.toUpper() : text) {}       // commands bring GUIDs in either case

    RowKey At(int version) && { return version_ = version, std::move(*this); }

    const QString &Text() const { return text_; }
    int Number() const { return text_.toInt(); }            // 0 for a GUID
    bool IsEmpty() const { return text_.isEmpty(); }
    bool IsSameRow(const RowKey &other) const { return text_ == other.text_; }        // in whatever version
    bool operator==(const RowKey &) const = default;
    bool operator<(const RowKey &other) const { return std::tie(text_, version_) < std::tie(other.text_, other.version_); }

private:
    QString text_;
    int version_ = 0;
};
