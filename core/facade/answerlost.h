#pragma once
#include "core/facade/types.h"

// Number erNotConnected, when the server may have stored what it was sent: only its answer is lost.
class AnswerLost : public FacadeError {
public:
    using FacadeError::FacadeError;
};
