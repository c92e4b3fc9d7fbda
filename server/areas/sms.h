#pragma once
#include "server/store.h"

inline constexpr char smsMessage[] = "ZRKSMS";

// To be called when a message was canceled, restored or refused: an SMS counts as sent as long as its message leaves. False: it is no SMS, or one that
// was written anew since.
bool FollowSMS(Store &store, int message);

// What waits to be sent to the patient himself. The former phones have neither blanks nor dashes.
void MoveUnsentSMS(Store &store, PatientID patient, const QStringList &from, const QString &to);
