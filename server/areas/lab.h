#pragma once
#include "server/datarows.h"

// Value (as it was written), ItemDate: the patient's newest value of one of these analyses since 'from'; one row or none. Its moment is
// that of the sample, else that of the result.
Recordset NewestLabValue(Call &call, PatientID patient, CaseBookID caseBook, const QStringList &analyses, DateTime from);

// When the values of sample s, version v of a result, were reported. A day without a time, as typed by hand, is the moment of writing, or the
// end of an earlier day.
inline constexpr char labReported[] = "CASE WHEN SUBSTR(s.ReportedTime, 12, 5) <> '00:00' THEN s.ReportedTime WHEN SUBSTR(s.ReportedTime, 1, 10) < "
                                      "SUBSTR(v.Created, 1, 10) THEN SUBSTR(s.ReportedTime, 1, 10) || 'T23:59:59.000' ELSE v.Created END";
