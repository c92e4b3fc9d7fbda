#pragma once
#include "core/session/codenumber.h"

// Whether a patient here is surely whom a message, a copy of a casebook, a card or a list names. Else the user is asked, and where nobody can be
// asked it is refused. The names of a person change and numbers are mistyped, so neither is enough. "others" were born on the same day: where one
// of them fits as well, only the user can know, unless "named" has the PatientID.
bool IsSurelySame(std::vector<CodeNumberRule> &rules, const TZVPerson &named, const TZVPerson &here, const QList<TZVPerson> &others);

// The same, where the user can be asked. "question" shows whoever is named as %1 and the patient as %2.
bool IsTakenFor(const TZVPerson &named, PatientID patient, const QString &question);
// Before somebody is registered: false when he has name and birth date of a patient here and the user does not want to register him all the same.
bool MayRegister(const TZVPerson &person);
QString DescribePerson(const TZVPerson &person);        // as much as tells two people apart

// Who is meant among patients that were found for him: the main registration of a single person, or nobody.
PatientID FindNamed(const TZVPerson &named, Recordset found);
