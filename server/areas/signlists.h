#pragma once
#include "server/call.h"

// What the lists of "My work" share. Their tables are r (DataRow), v (its newest version), p (Patient) and jt (JournalType).
struct WorkCondition {
    QString text;
    SqlValues values;
};

enum class Signing { Own, Countersign, ForOthers };
WorkCondition WaitingForSignature(Call &call, Signing kind);

// The common fields of the records, who the patient is, and more; only records that the caller sees.
struct WorkSelect {
    QString fields = {}, joins = {}, tail = {};
    SqlValues tailValues = {};
};
Recordset ReadWorkList(Call &call, const WorkCondition &which, const WorkSelect &more = {});
