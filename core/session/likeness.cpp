#include "core/session/likeness.h"
#include "core/base/dates.h"
#include "core/base/msgdialogs.h"
#include "core/facade/getpatient.h"
#include "core/session/ask.h"

namespace {
// "Kalniņa, Anna-Marija" and "ANNA MARIJA KALNINA" are one name.
QStringList WordsOf(const QString &name)
{
    static const QRegularExpression accents("\\p{M}"), between("[^\\p{L}\\p{N}]+");
    QStringList words = name.normalized(QString::NormalizationForm_KD).remove(accents).toCaseFolded().split(between, Qt::SkipEmptyParts);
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

QString HasNamesake()
{
    return QCoreApplication::translate("Person", "Another patient who was born on that day has the same names.");
}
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

bool IsSurelySame(std::vector<CodeNumberRule> &rules, const TZVPerson &named, const TZVPerson &here, const QList<TZVPerson> &others)
{
    const Number said = NumberOf(rules, named.codeNumber), known = NumberOf(rules, here.codeNumber);
    const bool isChosen = named.patientID && named.patientID == here.patientID;
    const bool hasNumber = isChosen || IsSame(said, known), hasNational = hasNumber && (said.isNational || known.isNational);
    // The number of some has another day than that of their birth. One that both have tells nothing against them.
    const auto born = [&](const TZVPerson &person, const Number &number) {
        return (person.birthDate.IsEmpty() && !hasNumber ? number.born : person.birthDate).Day();
    };
    const auto sex = [&](const TZVPerson &person, const Number &number) { return SexOf(person).isEmpty() && !hasNumber ? number.sex : SexOf(person); };
    const DateTime bornSaid = born(named, said), bornHere = born(here, known);
    const bool knowsBoth = !bornSaid.IsEmpty() && !bornHere.IsEmpty();
    if ((said.isNational && known.isNational && !hasNumber) || (knowsBoth && bornSaid != bornHere) || Differ(sex(named, said), sex(here, known)))
        return false;                   // father and son share a name

    const bool sharesGivenName = ShareGivenName(named.name, here.name);
    const bool lacksGivenName = GivenNames(named.name, here.name).isEmpty() || GivenNames(here.name, named.name).isEmpty();
    const QStringList words = WordsOf(named.name), wordsHere = WordsOf(here.name);
    const int shared = Shared(words, wordsHere);
    const bool isWhole = !words.isEmpty() && words == wordsHere && (sharesGivenName || lacksGivenName);     // not "Ali, Hassan" for "Hassan, Ali"
    const bool mayBeCalledSo = sharesGivenName || (lacksGivenName && (shared == words.size() || shared == wordsHere.size()));
    if (!(isWhole && (knowsBoth || hasNumber)) && !(mayBeCalledSo && hasNational))
        return false;
    // With the number of one twin and the name of the other it is the number that is wrong. Newborn ones have one name, and numbers that differ in a digit.
    // Without a number nothing tells "Hassan, Ali" from "Ali, Hassan", since others swap such names.
    return std::ranges::none_of(others, [&](const TZVPerson &other) {
        const int sharedThere = Shared(words, WordsOf(other.name));
        return !Differ(SexOf(named), SexOf(other)) && (!hasNumber || ShareGivenName(named.name, other.name))
            && (sharedThere > shared || (!isChosen && !words.isEmpty() && sharedThere == words.size()));
    });
}

bool IsTakenFor(const TZVPerson &named, PatientID patient, const QString &question)
{
    if (Ask(&IGetPatient::IsPatientNamed, named.name, named.codeNumber, named.birthDate, named.sex, named.patientID, patient))
        return true;
    const TZVPerson here = FrameData()->LoadPerson(patient);
    QString text = question.arg(DescribePerson(named), DescribePerson(here));
    if (IsSurelySame(Rules(), named, here, {}))                             // else the user would see one person twice, and wonder
        text += "\r\n\r\n" + HasNamesake();
    return MessageDlgHelp(text, mtWarning, mbYes | mbNo, {}, mbNo) == mrYes;
}

bool MayRegister(const TZVPerson &person)
{
    const QStringList words = WordsOf(person.name);
    QStringList namesakes;
    Recordset born = person.birthDate.IsEmpty() ? Recordset() : Ask(&IGetPatient::FindPatientsByBirthDate, person.birthDate);
    for (born.First(); !born.Eof(); born.Next()) {
        const TZVPerson here = TZVPerson::FromRow(born);
        const QStringList wordsHere = WordsOf(here.name);
        TZVPerson namesake = person;
        namesake.codeNumber.clear();                    // nobody has it yet, so it tells nothing, nor does the sex that it gives
        namesake.sex = here.sex;
        if (const int shared = Shared(words, wordsHere); shared == words.size() || shared == wordsHere.size())
            namesake.name = here.name;                  // some leave out a given name, or write the surname last
        if (IsSurelySame(Rules(), namesake, here, {}))
            namesakes << DescribePerson(here);
    }
    if (namesakes.isEmpty())
        return true;
    const QString question = QCoreApplication::translate("Person", "The new patient is %1.\nThe patient here is %2.\n"
                                                                   "Do you want to register another person with this name?");
    return MessageDlgHelp(HasNamesake() + "\r\n\r\n" + question.arg(DescribePerson(person), namesakes.join("; ")), mtWarning, mbYes | mbNo, {}, mbNo) == mrYes;
}

PatientID FindNamed(const TZVPerson &named, Recordset found)
{
    const DateTime born = named.birthDate.IsEmpty() ? NumberOf(Rules(), named.codeNumber).born : named.birthDate;
    PatientID proposed, person;
    for (found.First(); !found.Eof(); found.Next()) {
        const TZVPerson here = TZVPerson::FromRow(found);
        TZVPerson namesake = named;                     // the number may be mistyped, and the names swapped
        namesake.codeNumber.clear();
        if (WordsOf(named.name) == WordsOf(here.name))
            namesake.name = here.name;
        namesake.birthDate = born.IsEmpty() ? here.birthDate : born;
        if (std::ranges::none_of(QList{named, namesake}, [&](const TZVPerson &each) { return IsSurelySame(Rules(), each, here, {}); }))
            continue;
        const auto main = found.Get<PatientID>("MainPatientID");
        if (person && person != main)
            return {};
        person = main;
        if (!proposed || here.patientID == main)
            proposed = here.patientID;
    }
    return proposed;
}
