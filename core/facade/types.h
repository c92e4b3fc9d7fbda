#pragma once
#include "core/base/error.h"
#include "core/base/recordset.h"

// The plain types of the remote interfaces. An interface is an abstract class of operations, the session ticket first; several
// results are returned together in their order (std::array of recordsets, std::tuple when the kinds differ).

// The whole proof of identity: it converts to no text by itself, so it reaches no log and no message by accident.
class Ticket {
public:
    Ticket() = default;
    explicit Ticket(const QByteArray &secret) : secret_(secret) {}
    bool IsEmpty() const { return secret_.isEmpty(); }
    const QByteArray &Secret() const { return secret_; }
    bool operator==(const Ticket &) const = default;

private:
    QByteArray secret_;
};

// A refusal or failure of the server, with its error number.
class FacadeError : public Error {
public:
    FacadeError(int number, const QString &text) : Error(text), code_(0x80040200u + unsigned(number)) {}
    static FacadeError RowChanged(const QString &text) { return FacadeError(text, 0x80040E38u); }     // a colleague was faster

    int Number() const { return int(code_ & 0xFFFF) - 512; }
    unsigned Code() const { return code_; }
    bool IsRowChanged() const { return code_ == 0x80040E38u; }

private:
    FacadeError(const QString &text, unsigned code) : Error(text), code_(code) {}
    unsigned code_;
};
