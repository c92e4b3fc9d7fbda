#pragma once
#include "core/session/codenumber.h"

// Whether a patient here is whom a message, a copy, a card or a list names. Names change and numbers are mistyped, so neither is enough. Who is to be
// asked about may be meant; where nobody can be asked, he is refused. "others" were born on the same day, or have or had the number that was said:
// where one of them fits as well, only the user can know, unless "named" has the PatientID.
enum class Likeness { Same, ToBeAsked, Another };
Likeness Compare(std::vector<CodeNumberRule> &rules, const TZVPerson &named, const TZVPerson &here, const QList<TZVPerson> &others = {});

bool IsBlankName(const QString &name);                  // also ", ", which is joined from an empty surname and empty given names

// Asks the user unless it is the same. "question" shows whoever is named as %1 and the patient as %2.
bool IsTakenFor(const TZVPerson &named, PatientID patient, const QString &question);
// Before somebody is registered: false when he may be a patient here and the user does not want to register him all the same.
bool MayRegister(const TZVPerson &person);
QString DescribePerson(const TZVPerson &person);        // as much as tells two people apart

Recordset MayBeMeant(const TZVPerson &named, Recordset found);          // those of them who are not surely others
Recordset FindNamesakes(const TZVPerson &named);        // those who may be meant, also with more given names or fewer
// Who is meant among patients that were found for him: the main registration of a single person, or nobody. "former" had the number that was said.
PatientID FindNamed(const TZVPerson &named, Recordset found, Recordset former = {});
