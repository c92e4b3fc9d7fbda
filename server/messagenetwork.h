#pragma once
#include "server/call.h"

// The server's end of the message network: for each unit the folders <Eid>/out and <Eid>/in below "MessageFolder" of the setting
// "Server", which the network's own program empties and fills.

// What waits leaves, what is canceled is called back, and what has come for the unit is read, all by the thread of folderthread.h. These wait for it as
// long as the folder answers, two seconds at most; what fails now is done the next time.
void ExchangeMessages(Store &store, UnitID unit);
void SendMessages(Store &store);                        // store.AfterCommit(SendMessages)
DateTime FolderSilentSince(Store &store, UnitID unit);  // empty while the folder answers

// Notes that the message is not to leave. Whether it has left already is known when its file has been called back.
void Withdraw(Call &call, int message);
// What still waits with these records, as themselves or as drugs of a form, does not leave. What is still to be told then stands on "To send": a
// corrected record, or a form with other drugs.
enum class Told {
    GivenUp,                                            // the record itself, by who wants it to be sent no more
    Corrected,                                          // the record itself
    Otherwise                                           // also as a drug of forms: it was changed, stopped, deleted or is sent anew
};
void CallBack(Call &call, const QList<int> &records, Told told);
// In SQL: this receiver has the record, by a message up to that one, or by any. A later one corrects it there, and takes the place of no other record.
QString IsThere(const QString &record, const QString &address, const QString &until = "f.MsgOutID");
// In SQL: the message "m" with this record does not leave unasked when the former message "c" could not be called back. That one has the record, too, or a drug
// of it; what corrects a record that the receiver had before goes on.
QString TakesPlace(const QString &record);
// In SQL: a message after this one tells the record or drug in place of "record", and was neither called back nor refused.
QString IsTold(const QString &it, const QString &after, const QString &record);
// Of a row "t" of ToSend: the record stands on the list, as long as no later message tells all that it has to tell.
QString IsToSend();
// For the "To send" list: that the receiver has refused this message, or which version of the record he has. It is the last one that has reached him.
QString WhatHasCome(Store &store, int message);
// To be called first in a Call. A prescription goes on the "To send" list of the user who is answered, since the medication list may have changed.
UserDataID ReleaseMessage(Call &call, int message);

void AddInLog(Store &store, int message, UserDataID by, const QString &code, const QString &comment = {});
void AddOutLog(Call &call, int message, const QString &code, const QString &comment = {});
