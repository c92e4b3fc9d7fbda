#pragma once
#include "core/base/ids.h"

// What a laboratory has sent about another patient must reach that patient; the second copy of a result must not come back. So whoever deletes
// what came by message is asked whether it stood at the wrong patient. Nothing: he has thought better of it.
std::optional<bool> AskWhetherItIsAnothers(DataRowID row, const QString &caption);

// With "Yes" its message waits in the inbox again.
void DeleteOf(DataRowID row, bool isAnothers, const std::function<void()> &deletes);
