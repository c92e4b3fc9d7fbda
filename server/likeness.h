#pragma once
#include "core/session/likeness.h"
#include "server/people.h"

// Who was born on the day of one of them, and who has, or has had, the number that was said; but none of the two. "named" has a PatientID when he is registered himself.
QList<TZVPerson> OtherCandidates(Store &store, const TZVPerson &named, const TZVPerson &here);
bool IsSurelySame(Store &store, const TZVPerson &named, PatientID patient);
Recordset OthersWhoMayBeMeant(Store &store, const TZVPerson &named, PatientID patient);         // as FindPatients; when it is not surely the patient

// For a refusal: "Alm, Rut, 20000101T088, 2000-01-01, F"
QString NameAndNumbers(const TZVPerson &person);
