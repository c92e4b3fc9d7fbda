#pragma once
#include "server/datarows.h"

// Value (as it was written), ItemDate: the patient's newest value of one of these analyses since 'from', but none of urine, which many
// laboratories name alike; one row or none. Its moment is that of the sample, else that of the result. A row without a value: which one holds
// is in doubt.
Recordset NewestLabValue(Call &call, PatientID patient, CaseBookID caseBook, const QStringList &analyses, DateTime from);

// What RankAnswers() has to know of analysis t, its sample s, result c and version v; besides, DataRowID and ItemDate.
QString LabObservation();

// A field of analysis t; null when the laboratory has withdrawn result c, which repeats the value.
inline QString Valid(const QString &field) { return "CASE WHEN TRIM(c.Status) = 'D' THEN NULL ELSE " + field + " END"; }

// Which of a day's values is the newest, for all who ask: the one with the latest "Moment", and of several the one with the highest "Place".
// The moment is the sample time where all values of the day have one that are shown as one, which is what 'of' tells: "Item", "RowID", or
// nothing when all are. Else the last report counts, so they share a moment, that of the last sample of the day.
//
// A place below 0 has what no longer holds of a sample under one number:
// - What a withdrawal takes back: the answers that it repeats, or all until then if it repeats none. What was reported together with it
//   stands in their place, unless nothing before it can be meant; a correction that is not repeated always does.
// - What the laboratory has said anew. Only an addition replaces nothing, and a preliminary answer only other preliminary ones.
// Of the rest a final answer goes before a preliminary one, a corrected or pathological one before the others, and then the one that was
// reported last. Without a time, when there can have been several samples, all hold, and the last report goes first; but a preliminary answer
// stays behind the final ones to a sample with the same number, whenever it came.
void RankAnswers(Recordset &answers, const char *of);
