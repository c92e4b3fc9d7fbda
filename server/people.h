#pragma once
#include "server/call.h"

class CodeNumberRule;

// What the interfaces for users and patients share. The field lists are for the tables p (Patient), d (UserData).
namespace fields {
inline constexpr char user[] = "d.UserDataID, d.UserID, d.Name, d.Initial, d.Title";
inline constexpr char identity[] = "p.PatientID, p.Name, p.Title, p.Sex, p.CodeNumberType, p.CodeNumber, p.BirthDate";
// Of a patient who is registered twice: what one registration says about death and private notes holds for both.
inline const QString isSamePerson = "(d.PatientID IN (p.PatientID, p.MasterPatientID) OR d.MasterPatientID IN (p.PatientID, p.MasterPatientID))";
inline const QString hisRegistrations = "FROM Patient d WHERE " + isSamePerson;
// RegistrationsOf the patient "?" within a statement: a question less for each list of a casebook that opens.
inline const QString allRegistrations = "(SELECT d.PatientID FROM Patient p CROSS JOIN Patient d WHERE p.PatientID = ? AND " + isSamePerson + ')';
inline const QString registrations = "(SELECT SUM(d.PatientID) " + hisRegistrations + ") AS Registrations:int";
inline const QString isDead = "(SELECT MAX(d.Deceased) " + hisRegistrations + ')';
inline const QString deceased = isDead + " AS Deceased:bool";
// In lists from which people are called: nobody asks his parents why a dead child does not come.
inline const QString markedName = "p.Name || CASE WHEN " + isDead + " = 1 THEN ' [Deceased]' ELSE '' END AS ", nameInList = markedName + "Name:text265";
inline const QString patientInList = markedName + "PatientName:text265, p.CodeNumber, p.CodeNumberType, p.BirthDate";
inline const QString person = identity + (", " + deceased) + ", COALESCE(p.DeceasedDate, (SELECT MAX(d.DeceasedDate) " + hisRegistrations + ")) AS DeceasedDate:day";
// Of the address a. Whoever reads it may have to call one of two pharmacies that have this name.
inline const QString calledAddress = "a.Name || CASE WHEN EXISTS (SELECT 1 FROM Address o WHERE o.NameFold = a.NameFold AND o.AddressID <> a.AddressID) "
                                     "THEN COALESCE(', ' || a.Address1, '') || COALESCE(', ' || a.City, '') ELSE '' END";
// The person to whom a row with a PatientID belongs: the main registration, if there are several.
inline QString PersonOf(const char *row)
{
    return QString("(SELECT COALESCE(p.MasterPatientID, p.PatientID) FROM Patient p WHERE p.PatientID = %1.PatientID)").arg(row);
}
}

// The patient p whom a claim of a row names: as he is known now, whichever of his registrations the row has.
#define NAMED_BY(row) "JOIN Patient o ON o.PatientID = " row ".PatientID JOIN Patient p ON p.PatientID = COALESCE(o.MasterPatientID, o.PatientID) "

Recordset UnitsOfUser(Call &call);                                      // UnitID, Name
Recordset JournalTypesOfUnit(Store &store, UnitID unit);                // JournalTypeID, Name, AccessType
Recordset ReadableJournalTypes(Store &store, UnitID unit);              // those that the unit may read
Recordset UsersOfUnit(Store &store, UnitID unit);                       // [user]; active ones, newest data
Recordset FindUser(Store &store, AnyUserID user, const QString &fields);        // the newest data of a user, or one version of it
Recordset FindUnit(Store &store, UnitID unit);                          // its names, address and telephones

// PatientID, Name, Sex, CodeNumberType, CodeNumber, BirthDate, DoubleReg, MainPatientID, TotalNumberOfPatients; the first ones by name
Recordset FindPatients(Store &store, const QString &condition, const SqlValues &values, int limit = 0);
inline const QString everybody = QString("1 = 1") + Store::allRows;     // a condition for FindPatients
Recordset RecentPatients(Store &store, UnitID unit, int limit);         // the fields of FindPatients and Created, newest first
Recordset PatientSummary(Store &store, PatientID patient, const QString &fields = {}, const QString &joins = {});       // [patient] and more
Recordset PatientSummaries(Store &store, const QList<PatientID> &patients);      // [patient]; where a patient has two rows, the first one counts
QList<PatientID> RegistrationsOf(Store &store, PatientID patient);        // this one, and the others of a patient who is registered more than once
void NeedMaster(Store &store, PatientID patient, PatientID master);     // refuses a main registration that is a double itself, and a double that has doubles
Recordset RelativesOf(Store &store, PatientID patient);
Recordset EmployersOf(Store &store, PatientID patient);                 // with name and address of each
Recordset CodeNumberTypes(Store &store);                                // Name, SearchOnly, Definition
std::vector<CodeNumberRule> CodeNumberRules(Store &store);              // of the numbers that patients get

// The patient or address to which the changed rows of a recordset belong: one save concerns one patient, or one address. 0 when nothing was changed.
int OwnerOf(const Recordset &rows, const char *field, ErrorNumber missingError, ErrorNumber severalError);

// The form in which code numbers are compared: upper case without blanks and hyphens; null for patients without a number.
SqlValue CodeNumberKey(const QString &codeNumber);
