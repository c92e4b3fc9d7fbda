#pragma once
#include "core/facade/classadmin.h"
#include "server/call.h"

// Schools, for printouts, health issues, the address book and copies of casebooks. The callers check the rights; the field lists are those of
// core/facade/classadmin.h.
constexpr int schoolAddressUsage = 2;
inline constexpr char schoolRules[] = "School";         // for Call::Alone

Recordset ReadSchools(Store &store, const QString &condition, const SqlValues &values = {});       // on the address s
Recordset SchoolsOfUnit(Store &store, UnitID unit);                     // the schools that belong to the unit
void MarkAsSchool(Call &call, AddressID address, bool on);              // erSchoolInUse
Recordset SchoolYears(Store &store);
Recordset SchoolClasses(Store &store, SchoolYearID year, AddressID school, bool changedOnly = false);

void NeedSchoolOrAbsence(Call &call);                                   // one of the two modules
Recordset AttendancesOfPupil(Store &store, PatientID pupil, SchoolYearID year = {});
Recordset PupilAttendance(Store &store, int attendance);
int SaveAttendances(Call &call, const Recordset &attendances);

// Joins the class sc of the patient r.PatientID: the last one that has begun, or else the last to come; one for each school year, or one of all.
// Today has to be bound twice.
QString JoinSchoolClass(bool eachYear);

QList<int> IdsOfRows(const Recordset &rows, const char *field, RowState state);
