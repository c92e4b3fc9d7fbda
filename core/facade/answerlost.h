#pragma once
#include "core/facade/types.h"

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
