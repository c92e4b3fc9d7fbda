#pragma once
#include "server/datarows.h"

// Value (as it was written), ItemDate: the patient's newest value of one of these analyses since 'from'; one row or none. Its moment is
// that of the sample, else that of the result.
Recordset NewestLabValue(Call &call, PatientID patient, CaseBookID caseBook, const QStringList &analyses, DateTime from);

// When the values of sample s, version v of a result, were reported. A day without a time, as typed by hand, is the moment when the result was
// first stored, or the end of an earlier day: a remark that is added to a value which was corrected since does not bring it back.
inline constexpr char labReported[] =
    "CASE WHEN SUBSTR(s.ReportedTime, 12, 5) <> '00:00' THEN s.ReportedTime WHEN SUBSTR(s.ReportedTime, 1, 10) < (SELECT SUBSTR(f.Created, 1, 10) "
    "FROM DataRowVersion f WHERE f.DataRowID = v.DataRowID AND f.Version = 1) THEN SUBSTR(s.ReportedTime, 1, 10) || 'T23:59:59.000' "
    "ELSE (SELECT f.Created FROM DataRowVersion f WHERE f.DataRowID = v.DataRowID AND f.Version = 1) END";
