#include "server/likeness.h"

QList<TZVPerson> OtherCandidates(Store &store, const TZVPerson &named, const TZVPerson &here)
{
    const DateTime born = here.birthDate.IsEmpty() ? named.birthDate : here.birthDate;
    const SqlValue both = SqlValue::List(RegistrationsOf(store, here.patientID) + RegistrationsOf(store, named.patientID)), key = CodeNumberKey(named.codeNumber);
    QList<TZVPerson> others;
    for (Recordset row = FindPatients(store, "p.BirthDate = ? AND p.PatientID NOT IN ?", {born.Day(), both}); !row.Eof(); row.Next())
        others << TZVPerson::FromRow(row);
    // Who was identified since has another name and birth date than when the number was his. So only the number speaks for him.
    if (store.Value("SELECT 1 FROM (SELECT PatientID FROM Patient WHERE CodeNumberKey = ? UNION ALL SELECT PatientID FROM CodeNumberHistory WHERE CodeNumberKey = ?) n "
                    "WHERE n.PatientID NOT IN ?", {key, key, both}).isValid())
        others.emplace_back().codeNumber = named.codeNumber;
    return others;
}

bool IsSurelySame(Store &store, const TZVPerson &named, PatientID patient)
{
    const TZVPerson here = TZVPerson::FromRow(PatientSummary(store, patient));
    std::vector<CodeNumberRule> rules = CodeNumberRules(store);
    return Compare(rules, named, here, OtherCandidates(store, named, here)) == Likeness::Same;
}

QString NameAndNumbers(const TZVPerson &person)
{
    QStringList texts{person.name, CodeNumberKey(person.codeNumber).Value().toString(), person.birthDate.ToQDate().toString(Qt::ISODate), person.sex.trimmed()};
    texts.removeAll(QString());
    return texts.join(", ");
}
