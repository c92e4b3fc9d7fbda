#pragma once
#include "core/facade/classadmin.h"
#include "server/call.h"

// What printouts, health issues, the address book and copies of casebooks need of schools. The callers check the rights; the
// field lists are those of core/facade/classadmin.h.
constexpr int schoolAddressUsage = 2;
inline constexpr char schoolRules[] = "School";         // for Call::Alone

Recordset ReadSchools(Store &store, const QString &condition, const SqlValues &values = {});       // on the address s
Recordset SchoolsOfUnit(Store &store, UnitID unit);                     // its own
void MarkAsSchool(Call &call, AddressID address, bool on);              // erSchoolInUse
Recordset SchoolYears(Store &store);
Recordset SchoolClasses(Store &store, SchoolYearID year, AddressID school, bool changedOnly = false);

void NeedSchoolOrAbsence(Call &call);                                   // one of the two modules
Recordset AttendancesOfPupil(Store &store, PatientID pupil, SchoolYearID year = {});
Recordset PupilAttendance(Store &store, int attendance);
int SaveAttendances(Call &call, const Recordset &attendances);

// Joins the class sc of the patient r.PatientID: the last one that has begun, or is to come, in each school year or of all. Needs today twice.
QString JoinSchoolClass(bool eachYear);

QList<int> IdsOfRows(const Recordset &rows, const char *field, RowState state);
