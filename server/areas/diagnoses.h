#pragma once
#include "server/datarows.h"

// The patient's current contact or chronic diagnoses, newest first, and their complements.
std::array<Recordset, 2> PatientDiagnoses(Call &call, PatientID patient, CaseBookID caseBook, int limit, bool chronic);
