#include "server/likeness.h"

QList<TZVPerson> OtherCandidates(Store &store, const TZVPerson &named, const TZVPerson &here)
{
    const SqlValue both = SqlValue::List(RegistrationsOf(store, here.patientID) + RegistrationsOf(store, named.patientID)), key = CodeNumberKey(named.codeNumber);
    QList<TZVPerson> others;
    for (Recordset row = FindPatients(store, "p.BirthDate IN (?, ?) AND p.PatientID NOT IN ?", {here.birthDate.Day(), named.birthDate.Day(), both}); !row.Eof(); row.Next())
        others << TZVPerson::FromRow(row);
    // Who was identified since has another name and birth date than when the number was his. So only the number speaks for him.
    for (Recordset row = store.Read("SELECT PatientID FROM Patient WHERE PatientID IN (SELECT PatientID FROM Patient WHERE CodeNumberKey = ? UNION ALL "
                                    "SELECT PatientID FROM CodeNumberHistory WHERE CodeNumberKey = ?) AND PatientID NOT IN ?", {key, key, both}); !row.Eof(); row.Next())
        others << TZVPerson{.patientID = row.Get<PatientID>("PatientID"), .codeNumber = named.codeNumber};
    return others;
}

bool IsSurelySame(Store &store, const TZVPerson &named, PatientID patient)
{
    const TZVPerson here = TZVPerson::FromRow(PatientSummary(store, patient));
    std::vector<CodeNumberRule> rules = CodeNumberRules(store);
    return Compare(rules, named, here, OtherCandidates(store, named, here)) == Likeness::Same;
}

Recordset OthersWhoMayBeMeant(Store &store, const TZVPerson &named, PatientID patient)
{
    const TZVPerson here = TZVPerson::FromRow(PatientSummary(store, patient));
    std::vector<CodeNumberRule> rules = CodeNumberRules(store);
    // When nothing else speaks against the patient, they are those who raise the doubt. Otherwise those who are like the named one, or had the number.
    const bool isLike = Compare(rules, named, here) == Likeness::Same;
    QList<PatientID> meant;
    for (const TZVPerson &other : OtherCandidates(store, named, here))
        if (isLike ? Compare(rules, named, here, {other}) != Likeness::Same : other.name.isEmpty() || Compare(rules, named, other) != Likeness::Another)
            meant << other.patientID;
    return FindPatients(store, "p.PatientID IN (SELECT COALESCE(d.MasterPatientID, d.PatientID) FROM Patient d WHERE d.PatientID IN ?)", {SqlValue::List(meant)});
}

QString NameAndNumbers(const TZVPerson &person)
{
    QStringList texts{person.name, CodeNumberKey(person.codeNumber).Value().toString(), person.birthDate.ToQDate().toString(Qt::ISODate), person.sex.trimmed()};
    texts.removeAll(QString());
    return texts.join(", ");
}
