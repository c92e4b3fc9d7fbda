#pragma once
#include "server/datarows.h"

// Value (as it was written), ItemDate: the patient's newest value of one of these analyses since 'from'; one row or none. Its moment is
// that of the sample, else that of the result. A row without a value: which one holds is in doubt.
Recordset NewestLabValue(Call &call, PatientID patient, CaseBookID caseBook, const QStringList &analyses, DateTime from);

// What RankAnswers() has to know of analysis t, its sample s, result c and version v; besides, DataRowID and ItemDate.
QString LabObservation();

// A field of analysis t; null when the laboratory has withdrawn result c, which repeats the value.
inline QString Valid(const QString &field) { return "CASE WHEN TRIM(c.Status) = 'D' THEN NULL ELSE " + field + " END"; }

// Which of several answers of the laboratory counts: the one with the highest "Place" among those for one moment.
// What the laboratory says later of a sample under the same number replaces (place 0) what it said before; only an addition replaces nothing,
// and a preliminary answer neither a final one nor an addition. Of the others a final one goes before a preliminary one, a corrected or
// pathological one before the rest, and then the one that was reported last. On a day without a time, which can have had several samples,
// nothing is replaced, and of the final ones the last report goes first.
void RankAnswers(Recordset &answers);

// Ranked answers as the client gets them.
Recordset WithoutRanking(const Recordset &answers);
