#pragma once
#include "server/call.h"

// What the lists of "My work" share. Their tables are r (DataRow), v (its newest version), p (Patient) and jt (JournalType).
struct WorkCondition {
    QString text;
    SqlValues values;
};

enum class Signing { Own, Countersign, ForOthers };
WorkCondition WaitingForSignature(Call &call, Signing kind);

// More than the common fields of record and patient. ReadWorkList has only records that the caller may see.
struct WorkSelect {
    QString fields = {}, joins = {}, tail = {};
    SqlValues tailValues = {};
};
Recordset ReadWorkList(Call &call, const WorkCondition &which, const WorkSelect &more = {});

// Only in the casebook types in which the caller's unit may write, be it for others: he signs and sends there. Also in those that are no longer used.
WorkCondition WhereUnitWrites(const Call &call, WorkCondition which);
