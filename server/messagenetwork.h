#pragma once
#include "server/call.h"

struct MedicationList;

// The server's end of the message network: for each unit the folders <Eid>/out and <Eid>/in below "MessageFolder" of the setting
// "Server", which the network's own program empties and fills.

// Writes the files of messages that wait, notes which files the network has fetched, and reads those that have come. To be called between
// two calls, since it makes transactions of its own. It never throws: what fails now is tried again the next time.
void ExchangeMessages(Store &store, UnitID unit) noexcept;

// A message whose file the network has taken is noted as fetched and not canceled. Several are withdrawn in the order of their units (Call::Alone).
bool Withdraw(Call &call, int message);                 // false: its file is out of reach, and the message leaves
void WithdrawMessage(Call &call, int message);          // throws then
// Of a prescription: the others that wait with its drugs alone, in whatever dosage and for whichever pharmacy. The patient could fetch both.
void WithdrawReplaced(Call &call, int message, const MedicationList &drugs);
void ReleaseMessage(Call &call, int message);           // to be called first in a Call

void AddInLog(Store &store, int message, UserDataID by, const QString &code, const QString &comment = {});
void AddOutLog(Call &call, int message, const QString &code, const QString &comment = {});
