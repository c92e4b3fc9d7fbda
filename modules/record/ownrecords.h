#pragma once
#include "modules/record/recordmodule.h"

// For the RecordModuleInfo of a module whose records have an interface of their own:
//     .records = RecordsOf(&IDiagnose::NewDiagnosis, &IDiagnose::GetDiagnoses, &IDiagnose::GetDiagnosisVersion, &IDiagnose::SignDiagnosis,
//                          &IDiagnose::SaveDiagnosis)
// Behind the records can stand the rows below them: they are the children of RecordRows, when they are read and when they are saved.

inline RecordRows JoinRows(const Recordset &rows) { return rows; }
template<size_t N> RecordRows JoinRows(const std::array<Recordset, N> &sets) { return {sets[0], {sets.begin() + 1, sets.end()}}; }

// A module that saves in a way of its own overrides SaveRows.
template<class I, class One, class All>
OwnRecords RecordsOf(One (I::*none)(const Ticket &), All (I::*all)(const Ticket &, PatientID, CaseBookID),
                     One (I::*one)(const Ticket &, DataRowID, int version), void (I::*sign)(const Ticket &, DataRowID, int version))
{
    return {.none = [=] { return JoinRows(Ask(none)); },
            .all = [=](const TZVParty &party) { return JoinRows(AskOfPatient(party, all)); },
            .one = [=](DataRowID id, int version) { return JoinRows(Ask(one, id, version)); },
            .sign = [=](DataRowID id, int version) { Ask(sign, id, version); }};
}

template<class I, class One, class All, class... Below>
OwnRecords RecordsOf(One (I::*none)(const Ticket &), All (I::*all)(const Ticket &, PatientID, CaseBookID),
                     One (I::*one)(const Ticket &, DataRowID, int version), void (I::*sign)(const Ticket &, DataRowID, int version),
                     DataRowID (I::*save)(const Ticket &, const Recordset &, Below...))
{
    OwnRecords own = RecordsOf(none, all, one, sign);
    own.save = [=](const RecordRows &rows) {
        return [&]<size_t... child>(std::index_sequence<child...>) { return Ask(save, rows, rows.children.value(child)...); }(std::index_sequence_for<Below...>());
    };
    return own;
}
