#include "server/likeness.h"

QList<TZVPerson> BornOnSameDay(Store &store, const TZVPerson &named, const TZVPerson &here)
{
    const DateTime born = here.birthDate.IsEmpty() ? named.birthDate : here.birthDate;
    QList<TZVPerson> others;
    for (Recordset row = FindPatients(store, "p.BirthDate = ? AND p.PatientID NOT IN ?",
                                      {born.Day(), SqlValue::List(RegistrationsOf(store, here.patientID) + RegistrationsOf(store, named.patientID))});
         !row.Eof(); row.Next())
        others << TZVPerson::FromRow(row);
    return others;
}

bool IsSurelySame(Store &store, const TZVPerson &named, PatientID patient)
{
    const TZVPerson here = TZVPerson::FromRow(PatientSummary(store, patient));
    std::vector<CodeNumberRule> rules = CodeNumberRules(store);
    return Compare(rules, named, here, BornOnSameDay(store, named, here)) == Likeness::Same;
}

QString NameAndNumbers(const TZVPerson &person)
{
    QStringList texts{person.name, CodeNumberKey(person.codeNumber).Value().toString(), person.birthDate.ToQDate().toString(Qt::ISODate), person.sex.trimmed()};
    texts.removeAll(QString());
    return texts.join(", ");
}
