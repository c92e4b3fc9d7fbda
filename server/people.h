#pragma once
#include "server/call.h"

// Field lists that several interfaces share, for the tables p (Patient), a (its address), d (UserData) and t (Term).
namespace fields {
inline constexpr char user[] = "d.UserDataID, d.UserID, d.Name, d.Initial, d.Title";
inline constexpr char person[] = "p.PatientID, p.Name, p.Title, p.Sex, p.CodeNumberType, p.CodeNumber, p.BirthDate, p.Deceased, p.DeceasedDate";
inline constexpr char doubleReg[] = "CASE WHEN p.MasterPatientID IS NULL THEN 0 ELSE 1 END AS DoubleReg:bool";
}

// SELECT [patient] with its address: the active one, or else the domicile. A condition on p follows.
QString SelectPatient();

// The newest data of a user: "SELECT ... FROM UserAccount u" + newestUserData
inline constexpr char newestUserData[] = " JOIN UserData d ON d.UserDataID = u.UserDataID ";

// A code number as it is compared: upper case without blanks and hyphens; null where there is none.
SqlValue CodeNumberKey(const QString &codeNumber);

// The same rows in another order, which the user reads as alphabetical: "Name" or "Name, City".
Recordset InOrder(Recordset rows, const QString &sort);
