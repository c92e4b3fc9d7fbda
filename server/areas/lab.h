#pragma once
#include "server/datarows.h"

// Value (as it was written), ItemDate: the patient's newest value of one of these analyses since 'from'; one row or none. Its moment is
// that of the sample, else that of the result.
Recordset NewestLabValue(Call &call, PatientID patient, CaseBookID caseBook, const QStringList &analyses, DateTime from);
