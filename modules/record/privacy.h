#pragma once
#include "core/facade/errors.h"
#include "framework/toolframe.h"

class Recordset;
class TfrmNotatInfo;

// Asks whether the copy of a private record is to be private as well: other units would otherwise read it.
bool IsToBePrivate(const QString &question);

// The same in the editor of a new record that begins with what a stored one says. After Yes its tool bar shows a padlock, and what it
// saves as new is private; other records of the casebook are not.
void OfferPrivate(TZVToolFrame &editor, bool isSourcePrivate);
void EndPrivate(const TZVToolFrame &editor);                         // the editor goes on with another record

// Into a row that an editor saves: whose record it is, of which day and unit, and the signature. Of a stored one only what the user has changed
// in its header; not signed, it is left alone, so that a row in which nothing else was written gets no new version.
void WriteHead(const TZVToolFrame &editor, const TfrmNotatInfo &header, bool isSigning, Recordset &row);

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
