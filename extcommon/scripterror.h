#pragma once
#include "core/base/error.h"

// Why a script failed. The text can hold a patient's values; the log gets the line, the number and the name only.
class ScriptError : public Error {
public:
    // The numbers that scripts know and can catch; and the host's own reasons, after which none goes on.
    enum Number : int { InvalidCall = 5, Overflow = 6, OutOfRange = 9, DivisionByZero = 11, TypeMismatch = 13, TextTooLong = 14, OutOfStack = 28,
                  UseOfNull = 94, ObjectRequired = 424, WrongArguments = 450, NoCollection = 451, Undefined = 500, NoCurrentRow = 3021,
                  NoSuchField = 3265, Closed = 3704, Failed = -2147467259 };
    enum Stop { Unknown, Unreadable, TimeIsUp };

    explicit ScriptError(Number number, const QString &name = {});
    explicit ScriptError(Stop stop, const QString &name = {}, int line = 0);
    ScriptError(int number, const QString &text, const QString &name) : Error(text), number(number), name(name) {}

    int number = 0, line = 0;
    QString name;
    bool isFinal = false;               // "On Error Resume Next" does not hold for it
    QString ForLog() const;
};

// The time that a script has left. It stands still while the script waits for the user or the hub.
class ScriptClock {
public:
    static inline int limit = 10000;    // milliseconds

    bool IsUp() const { return Steady() > end_; }       // from any thread
    [[nodiscard]] auto Wait()
    {
        return qScopeGuard([this, left = end_.exchange(std::numeric_limits<qint64>::max()) - Steady()] { end_ = Steady() + left; });
    }

private:
    static qint64 Steady() { return QDeadlineTimer::current().deadline(); }
    std::atomic<qint64> end_ = Steady() + limit;
};
