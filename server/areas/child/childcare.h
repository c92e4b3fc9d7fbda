#pragma once
#include "server/call.h"

// Registrations and admissions that end when a copy of the casebook is sent. The callers check the right to the module; the fields are those of
// core/facade/childcare.h.
Recordset ReadCentreRegistration(Call &call, const QString &id);
QString WriteCentreRegistration(Call &call, const Recordset &rows);
Recordset AdmissionOfPatient(Call &call, PatientID patient);            // the open one, else the newest
QString WriteAdmission(Call &call, const Recordset &rows);
