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
    Otherwise                                           // also as a drug of forms: it was changed, stopped or deleted
};
void CallBack(Call &call, DataRowID record, Told told);
// The same with what still waits and is replaced by this new message.
void CallBackFormer(Call &call, int message, DataRowID record);
// In SQL: the message "m" with this record replaces "c", so one of them leaves. "c" has the record, too, or a drug of it. What corrects a record that the receiver
// had before replaces that one only, and nothing else replaces it.
QString TakesPlace(const QString &record);
// In SQL: a message after this one tells the record or drug in place of "record", and was neither called back nor refused. Where "onlyByItself" holds it is one
// of the record.
QString IsTold(const QString &it, const QString &after, const QString &record, const QString &onlyByItself = "0 = 1");
// Of a row "t" of ToSend: the record stands on the list, as long as no later message tells all that it has to tell. What a receiver has only the record corrects,
// unless another one tells a newer dosage: then this one has nothing to say of the drug any more.
QString IsToSend();
// For the "To send" list: that the receiver has refused this message, or which version of the record he has. It is the last one that has reached him.
QString WhatHasCome(Store &store, int message);
// To be called first in a Call. A prescription goes on the "To send" list of the user who is answered, since the medication list may have changed.
UserDataID ReleaseMessage(Call &call, int message);

void AddInLog(Store &store, int message, UserDataID by, const QString &code, const QString &comment = {});
void AddOutLog(Call &call, int message, const QString &code, const QString &comment = {});
