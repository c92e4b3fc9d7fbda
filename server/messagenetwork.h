#pragma once
#include "server/call.h"

struct MedicationList;

// The server's end of the message network: for each unit the folders <Eid>/out and <Eid>/in below "MessageFolder" of the setting
// "Server", which the network's own program empties and fills.

// What waits leaves, what is canceled is called back, and what has come for the unit is read, all by the thread of folderthread.h. These wait for it as
// long as the folder answers, two seconds at most; what fails now is done the next time.
void ExchangeMessages(Store &store, UnitID unit);
void SendMessages(Store &store);                        // store.AfterCommit(SendMessages)
DateTime FolderSilentSince(Store &store, UnitID unit);  // empty while the folder answers

// Notes that the message is not to leave. Whether it has left already is known when its file has been called back.
void Withdraw(Call &call, int message);
// Of a prescription: the others that wait with its drugs alone, in whatever dosage and for whichever pharmacy. The patient could fetch both.
void WithdrawReplaced(Call &call, int message, const MedicationList &drugs);
void ReleaseMessage(Call &call, int message);           // to be called first in a Call

void AddInLog(Store &store, int message, UserDataID by, const QString &code, const QString &comment = {});
void AddOutLog(Call &call, int message, const QString &code, const QString &comment = {});
