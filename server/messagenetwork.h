#pragma once
#include "server/ledger.h"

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
enum class Because {
    GivenUp,                                            // the record itself, by who wants it to be sent no more
    Corrected,                                          // the record itself
    Changed                                             // also as a drug of forms; or it was stopped or deleted
};
void CallBack(Call &call, DataRowID record, Because why);
void SendLater(Call &call, int message);                // it waits on "To send", not in the outbox
// For the "To send" list: that the receiver has refused this message, or which version of the record he has. It is the last one that has reached him.
QString WhatHasCome(const Ledger &ledger, const Ledger::Message &message);
// To be called first in a Call. A prescription goes on the "To send" list of the user who is answered, since the medication list may have changed.
UserDataID ReleaseMessage(Call &call, int message);

void AddInLog(Store &store, int message, UserDataID by, const QString &code, const QString &comment = {});
void AddOutLog(Call &call, int message, const QString &code, const QString &comment = {});
