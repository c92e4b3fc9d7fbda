#pragma once
#include "core/facade/types.h"

// The texts of the server's error numbers; null where a number has none.
extern const std::array<const char *, 210> ServerErrorTexts;
QString ServerErrorText(int number);                                    // "Error undefined" for a number without a text

// throw ServerError(15);    The detail takes the place of "%s".
FacadeError ServerError(int number, const QString &detail = {});
