#pragma once
#include "server/call.h"

// The server's end of the message network: for each unit the folders <Eid>/out and <Eid>/in below "MessageFolder" of the setting
// "Server", which the network's own program empties and fills.

// Hands over what is not sent, notes what has been fetched and takes in what has come. Only between two calls, for it makes
// transactions of its own. It never throws: what cannot be done now waits for the next time.
void ExchangeMessages(Store &store, UnitID unit) noexcept;

// A message whose file the network has taken is noted as fetched and not canceled.
void WithdrawMessage(Call &call, int message);
void ReleaseMessage(Call &call, int message);           // first in its call

void AddInLog(Store &store, int message, UserDataID by, const QString &code, const QString &comment = {});
void AddOutLog(Call &call, int message, const QString &code, const QString &comment = {});
