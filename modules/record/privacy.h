#pragma once
#include "core/facade/errors.h"
#include "framework/frame.h"
#include "framework/module.h"

// To be called where a new record begins with what a stored one says. When that one is private to the patient, the copy would tell other
// units of it: the user is asked whether the casebook is to go on privately.
void OfferPrivate(TZVdaModule &module, bool isSourcePrivate);

// For a view whose record has changed at another desk. When another unit has made it private, nothing of it stays here.
template <class Read>
void ReadAgain(TZVFrame &view, Read read)
{
    try {
        read();
    } catch (const FacadeError &error) {
        if (error.Number() != erNoReadAccess)
            throw;
        view.CloseFrame();
    }
}
