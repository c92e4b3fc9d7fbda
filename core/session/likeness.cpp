#include "core/session/likeness.h"
#include "core/base/dates.h"
#include "core/base/msgdialogs.h"
#include "core/base/text.h"
#include "core/facade/getpatient.h"
#include "core/session/ask.h"

namespace {
// "Kalniņa, Anna-Marija" and "ANNA MARIJA KALNINA" are one name.
QStringList WordsOf(const QString &name)
{
    static const QRegularExpression between("[^\\p{L}\\p{N}]+");
    QStringList words = WithoutAccents(name).toCaseFolded().split(between, Qt::SkipEmptyParts);
    words.sort();
    return words;
}

// Without a comma only the other name tells which word is the surname.
QStringList GivenNames(const QString &name, const QString &other)
{
    if (name.contains(','))
        return WordsOf(name.section(',', 1));
    QStringList words = WordsOf(name);
    for (const QString &surname : WordsOf(other.contains(',') ? other.section(',', 0, 0) : other.section(' ', -1)))
        words.removeOne(surname);
    return words;
}

// How many of the words are among the others, where an initial stands for a name.
int Shared(const QStringList &words, const QStringList &others)
{
    return int(std::ranges::count_if(words, [&](const QString &word) {
        return std::ranges::any_of(others, [&](const QString &other) {
            return word == other || (std::min(word.size(), other.size()) == 1 && word[0] == other[0]);
        });
    }));
}

bool ShareGivenName(const QString &one, const QString &other)
{
    return Shared(GivenNames(one, other), GivenNames(other, one));
}

struct Number {
    QString text, stored;
    bool isNational = false;            // it tells the birth date, and is kept for life. Reserve numbers are each clinic's own
    DateTime born;
    QString sex;
};

Number NumberOf(std::vector<CodeNumberRule> &rules, const QString &text)
{
    static const QRegularExpression passedOver(R"([\s-]+)"), digit("\\d");
    if (!text.contains(digit))          // the register has a row of "x" for who has none
        return {};
    Number number{.text = QString(text).remove(passedOver).toUpper()};
    for (CodeNumberRule &rule : rules)
        if (rule.Match(text.trimmed(), number.stored)) {
            number.isNational = rule.GetBirthDate(number.stored, number.born);
            rule.GetSex(number.stored, number.sex);
            break;
        }
    return number;
}

// Others may leave out the century.
bool IsShortFor(const Number &one, const Number &other)
{
    return other.isNational && other.text.size() == one.text.size() + 2 && other.text.endsWith(one.text);
}

bool IsSame(const Number &one, const Number &other)
{
    const bool isAsStored = !one.stored.isEmpty() && one.stored == other.stored;
    return !one.text.isEmpty() && (one.text == other.text || isAsStored || IsShortFor(one, other) || IsShortFor(other, one));
}

// One digit is wrong, or two have changed places.
bool IsMistyped(const Number &one, const Number &other)
{
    if (!one.isNational || !other.isNational || one.text.size() != other.text.size())
        return false;
    const int wrong = std::inner_product(one.text.begin(), one.text.end(), other.text.begin(), 0, std::plus(), std::not_equal_to());
    return wrong == 1 || (wrong == 2 && std::ranges::is_permutation(one.text, other.text));
}

QString SexOf(const TZVPerson &person)
{
    const QString sex = person.sex.trimmed();
    return sex == "M" || sex == "F" ? sex : QString();
}

bool Differ(const QString &one, const QString &other)
{
    return !one.isEmpty() && !other.isEmpty() && one != other;
}

std::vector<CodeNumberRule> &Rules()
{
    TCodeNumberHandler().SetCodeNumber("0");            // loads them
    return *FrameData()->codeNumberRules;
}
}

bool IsBlankName(const QString &name)
{
    return QString(name).remove(',').trimmed().isEmpty();
}

QString DescribePerson(const TZVPerson &person)
{
    TCodeNumberHandler number;
    if (person.codeNumberType != "B")
        number.SetCodeNumber(person.codeNumber.trimmed());
    const QString sex = SexOf(person);
    QStringList texts{(number.GetDisplayText() + ' ' + person.name).trimmed(), person.GetBirthDateText(),
                      sex == "M" ? QCoreApplication::translate("Person", "Male") : sex == "F" ? QCoreApplication::translate("Person", "Female") : QString()};
    texts.removeAll(QString());
    return texts.join(", ");
}

Likeness Compare(std::vector<CodeNumberRule> &rules, const TZVPerson &named, const TZVPerson &here, const QList<TZVPerson> &others)
{
    const Number said = NumberOf(rules, named.codeNumber), known = NumberOf(rules, here.codeNumber);
    const bool isChosen = named.patientID && named.patientID == here.patientID;
    const bool hasNumber = isChosen || IsSame(said, known), hasNational = hasNumber && (said.isNational || known.isNational);
    // A reserve number is given out again.
    const bool isHisAlone = IsSame(said, known) && (isChosen || hasNational);
    // The number of some has another day than that of their birth. One that both have tells nothing against them.
    const auto born = [&](const TZVPerson &person, const Number &number) {
        return (person.birthDate.IsEmpty() && !hasNumber ? number.born : person.birthDate).Day();
    };
    const auto sex = [&](const TZVPerson &person, const Number &number) { return SexOf(person).isEmpty() && !hasNumber ? number.sex : SexOf(person); };
    const DateTime bornSaid = born(named, said), bornHere = born(here, known);
    const bool knowsBoth = !bornSaid.IsEmpty() && !bornHere.IsEmpty(), isAnotherDay = knowsBoth && bornSaid != bornHere;
    if (isAnotherDay && !IsMistyped(said, known))
        return Likeness::Another;       // father and son share a name

    const bool sharesGivenName = ShareGivenName(named.name, here.name);
    const bool lacksGivenName = GivenNames(named.name, here.name).isEmpty() || GivenNames(here.name, named.name).isEmpty();
    const QStringList words = WordsOf(named.name), wordsHere = WordsOf(here.name);
    const int shared = Shared(words, wordsHere);
    const bool isWithin = shared == words.size() || shared == wordsHere.size();         // some leave out a given name, or write the surname last
    const bool isWhole = !words.isEmpty() && words == wordsHere && (sharesGivenName || lacksGivenName);     // not "Ali, Hassan" for "Hassan, Ali"
    const bool hasNumberAndName = (isChosen && words.isEmpty()) || (hasNational && (sharesGivenName || (lacksGivenName && isWithin)));
    if (!hasNumberAndName && !(shared && isWithin))
        return Likeness::Another;       // with the number of one twin and the name of the other it is the number that is wrong
    if ((said.isNational && known.isNational && !hasNumber) || isAnotherDay || Differ(sex(named, said), sex(here, known))
        || !(hasNumberAndName || (isWhole && (knowsBoth || hasNumber))))
        return Likeness::ToBeAsked;
    // Newborn twins have one name, and numbers that differ in a digit. Without a number nothing tells "Hassan, Ali" from "Ali, Hassan", since others swap
    // such names. And the number that was said can be that of another one who has married.
    return std::ranges::any_of(others, [&](const TZVPerson &other) {
        const int sharedThere = Shared(words, WordsOf(other.name));
        const bool isNamesake = !Differ(SexOf(named), SexOf(other)) && (!hasNumber || ShareGivenName(named.name, other.name))
                             && (sharedThere > shared || (!isChosen && !words.isEmpty() && sharedThere == words.size()));
        return isNamesake || (!isHisAlone && IsSame(said, NumberOf(rules, other.codeNumber)));
    }) ? Likeness::ToBeAsked : Likeness::Same;
}

bool IsTakenFor(const TZVPerson &named, PatientID patient, const QString &question)
{
    auto [isSure, others] = Ask(&IGetPatient::IsPatientNamed, named.name, named.codeNumber, named.birthDate, named.sex, named.patientID, patient);
    if (isSure)
        return true;
    QString text = question.arg(DescribePerson(named), DescribePerson(FrameData()->LoadPerson(patient)));
    QStringList texts;
    for (; !others.Eof(); others.Next())
        texts << DescribePerson(TZVPerson::FromRow(others));
    if (!texts.isEmpty())
        text += "\r\n\r\n" + QCoreApplication::translate("Person", "Another patient with the same date of birth, or who has had the first patient ID, may be meant, too:")
              + ' ' + texts.join("; ");
    return MessageDlgHelp(text, mtWarning, mbYes | mbNo, {}, mbNo) == mrYes;
}

bool MayRegister(const TZVPerson &person)
{
    QList<Recordset> found{Ask(&IGetPatient::FindPatientsByCodeNumberHistory, person.codeNumber),
                           MayBeMeant(person, Ask(&IGetPatient::FindPatientsByBirthDate, person.birthDate)), FindNamesakes(person)};
    QStringList candidates;
    for (Recordset &here : found)
        for (; !here.Eof(); here.Next())
            candidates << DescribePerson(TZVPerson::FromRow(here));
    candidates.removeDuplicates();
    const QString question = QCoreApplication::translate("Person", "The new patient is %1.\nThe patient here is %2.\n"
                                                                   "Do you want to register another person with this name or patient ID?");
    return candidates.isEmpty()
        || MessageDlgHelp(question.arg(DescribePerson(person), candidates.join("; ")), mtWarning, mbYes | mbNo, {}, mbNo) == mrYes;
}

Recordset MayBeMeant(const TZVPerson &named, Recordset found)
{
    found.SetOnFilterRecord([named](const Recordset &row) { return Compare(Rules(), named, TZVPerson::FromRow(row)) != Likeness::Another; });
    found.SetFiltered(true);
    return found;
}

Recordset FindNamesakes(const TZVPerson &named)
{
    static const QRegularExpression surname("^[^,]*,|^\\S+");
    return MayBeMeant(named, Ask(&IGetPatient::SearchPatients, surname.match(named.name.simplified()).captured(), EmptyDate, 0));
}

PatientID FindNamed(const TZVPerson &named, Recordset found, Recordset former)
{
    QMultiMap<PatientID, TZVPerson> fitting;            // under the main registration of each
    for (found = MayBeMeant(named, found); !found.Eof(); found.Next())
        fitting.insert(found.Get<PatientID>("MainPatientID"), TZVPerson::FromRow(found));
    QMultiMap candidates = fitting;
    for (former.First(); !former.Eof(); former.Next())
        candidates.insert(former.Get<PatientID>("MainPatientID"), {})->codeNumber = named.codeNumber;
    PatientID proposed;
    for (const auto &[main, here] : fitting.asKeyValueRange()) {
        QMultiMap others = candidates;
        others.remove(main);
        if ((others.isEmpty() || Compare(Rules(), named, here, others.values()) == Likeness::Same) && (!proposed || here.patientID == main))
            proposed = here.patientID;
    }
    return proposed;
}
