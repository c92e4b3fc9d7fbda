#pragma once
#include "core/facade/errors.h"

// erNotConnected for a call that the server may have stored, whole or in part, before the connection broke. Lists are then read again.
class AnswerLost : public FacadeError {
public:
    using FacadeError::FacadeError;
};

// The line broke so early that nothing of this call was stored.
class CallLost : public AnswerLost {
public:
    using AnswerLost::AnswerLost;
};

// Or the session has ended: the next call would fail, too.
inline bool IsConnectionLost(const Error &error)
{
    const auto *const refusal = dynamic_cast<const FacadeError *>(&error);
    return refusal && (refusal->Number() == erNotConnected || refusal->Number() == erInvalidTicket || refusal->Number() == erSessionEnded);
}
