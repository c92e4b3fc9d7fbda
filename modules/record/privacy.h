#pragma once
#include "core/facade/errors.h"
#include "framework/toolframe.h"

class Recordset;

// A copy of what is private to the patient would tell other units of it. The user is asked whether it is to be private as well.
bool IsToBePrivate(const QString &question);

// The same in the editor of a new record that begins with what a stored one says. After Yes its tool bar shows a padlock, and what it
// saves as new is private; other records of the casebook are not.
void OfferPrivate(TZVToolFrame &editor, bool isSourcePrivate);
void WritePrivate(const TZVToolFrame &editor, Recordset &row);       // after WriteHead
void EndPrivate(const TZVToolFrame &editor);                         // the editor goes on with another record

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
