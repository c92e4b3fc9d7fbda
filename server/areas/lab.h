#pragma once
#include "server/datarows.h"

// Value (as it was written), ItemDate: the patient's newest value of one of these analyses since 'from'; one row or none. Its moment is
// that of the sample, else that of the result.
Recordset NewestLabValue(Call &call, PatientID patient, CaseBookID caseBook, const QStringList &analyses, DateTime from);

// What MarkReplaced() has to know of analysis t, its sample s, result c and version v; besides, DataRowID and ItemDate.
QString LabObservation();

// A field of analysis t; null when the laboratory has withdrawn result c, which repeats the value.
inline QString Valid(const QString &field) { return "CASE WHEN TRIM(c.Status) = 'D' THEN NULL ELSE " + field + " END"; }

// Sets "Replaced" where the laboratory has answered again since, under the same number. Two swabs can be taken at the same minute
// and be called the same: only the laboratory's number tells them apart, and in doubt both stay.
void MarkReplaced(Recordset &values);
