#pragma once
#include "framework/actions.h"

// What the name of an action says of where it belongs.
inline bool BelongsTo(const QString &actionName, ActionElement element)
{
    return ActionMatchesScope(actionName, PartyKindToActionFlag(element));
}
