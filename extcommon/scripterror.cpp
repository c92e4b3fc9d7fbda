#include "extcommon/scripterror.h"

namespace {
QString TextOf(ScriptError::Number number)
{
    switch (number) {
    case ScriptError::InvalidCall: return "Invalid procedure call";
    case ScriptError::Overflow: return "Overflow";
    case ScriptError::OutOfRange: return "Subscript out of range";
    case ScriptError::DivisionByZero: return "Division by zero";
    case ScriptError::TypeMismatch: return "Type mismatch";
    case ScriptError::TextTooLong: return "Out of string space";
    case ScriptError::OutOfStack: return "Out of stack space";
    case ScriptError::UseOfNull: return "Invalid use of Null";
    case ScriptError::ObjectRequired: return "Object required";
    case ScriptError::WrongArguments: return "Wrong number of arguments";
    case ScriptError::NoCollection: return "Not a collection";
    case ScriptError::Undefined: return "Variable is undefined";
    case ScriptError::NoCurrentRow: return "No current row";
    case ScriptError::NoSuchField: return "No such field";
    case ScriptError::Closed: return "The rows are closed";
    case ScriptError::Failed: break;
    }
    return "Error";
}

QString WithName(const QString &text, const QString &name)
{
    return name.isEmpty() ? text : text + ": '" + name + "'";
}
}

ScriptError::ScriptError(Number number, const QString &name) : ScriptError(int(number), WithName(TextOf(number), name), name) {}

ScriptError::ScriptError(Stop stop, const QString &name, int line)
    : Error(WithName(stop == Unknown ? "Unknown name" : stop == Unreadable ? "Cannot read" : "Time is up", name)), line(line), name(name), isFinal(true)
{
}

QString ScriptError::ForLog() const
{
    return QString("Line=%1\nReason=%2\n").arg(line).arg(isFinal ? Text() : WithName(TextOf(Number(number)) + ' ' + QString::number(number), name));
}
