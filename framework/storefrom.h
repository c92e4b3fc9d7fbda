#pragma once
#include "core/base/guarded.h"
#include "framework/storedposform.h"

// For a dialog whose answer is stored when it has closed: when that fails the user is told, and it comes back with all that he typed.
// False when he gives up. "store" does no more than store, for it may be called again.
inline bool StoreFrom(TZVStoredPosForm &dialog, const std::function<void()> &store)
{
    bool isStored = false;
    while (!isStored && dialog.ShowModal() == mrOk)
        guarded(&dialog, [&] {
            store();
            isStored = true;
        });
    return isStored;
}
