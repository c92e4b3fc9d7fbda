#pragma once
#include "core/facade/errors.h"
#include "framework/toolframe.h"

class Recordset;

// Asks whether the copy of a private record is to be private as well: other units would otherwise read it.
bool IsToBePrivate(const QString &question);

// The same in the editor of a new record that begins with what a stored one says. After Yes its tool bar shows a padlock, and what it
// saves as new is private; other records of the casebook are not.
void OfferPrivate(TZVToolFrame &editor, bool isSourcePrivate);
void WritePrivate(const TZVToolFrame &editor, Recordset &row);       // after WriteHead
void EndPrivate(const TZVToolFrame &editor);                         // the editor goes on with another record

// For a view whose record was changed at another desk. When another unit has made the record private, the view closes.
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
