#pragma once
#include "core/facade/types.h"

// Number erNotConnected, when the server may have stored what it was sent, or an earlier part of it. The lists are then read again.
class AnswerLost : public FacadeError {
public:
    using FacadeError::FacadeError;
};

// The line broke so early that nothing of this call was stored.
class CallLost : public AnswerLost {
public:
    using AnswerLost::AnswerLost;
};
