#include "core/facade/prescriptions/dose.h"

namespace {
QString Need() { return QCoreApplication::translate("Prescriptions", "when necessary"); }

QString AddNeed(const QString &words) { return (words.trimmed() + ' ' + Need()).trimmed(); }
}

QString WithoutNeed(QString words)
{
    return words.remove(Need(), Qt::CaseInsensitive).simplified();
}

QString TellWhenNecessary(const QString &words, bool isWhenNecessary)
{
    return !isWhenNecessary || words.trimmed().isEmpty() || MentionsNeed(words) ? words : AddNeed(words);
}

bool SaysWhenNecessary(const QString &words)
{
    return words.contains(Need(), Qt::CaseInsensitive);
}

bool MentionsNeed(const QString &words)
{
    // Not "vid ökat behov 2": that says nothing of the first.
    static const QRegularExpression ownWords("\\b(vid|ved|efter)\\s+behov\\b", QRegularExpression::CaseInsensitiveOption);
    return SaysWhenNecessary(words) || words.contains(ownWords);
}

// Of one dose alone. Where more is said, nobody can tell of what: "1 om dagen 1 till vid behov" is taken every day.
bool IsOnlyWhenNeeded(const QString &words)
{
    static const QRegularExpression singleDose("^\\s*[\\d½]+([.,/–-][\\d½]+)*(\\s+\\p{L}+)?\\s+((vid|ved|efter)\\s+behov|" + Need() + ")\\W*$",
                                               QRegularExpression::CaseInsensitiveOption);
    return words.contains(singleDose);
}

bool IsSameDose(const Dose &a, const Dose &b)
{
    const auto told = [](const Dose &dose) { return TellWhenNecessary((dose.words.trimmed().isEmpty() ? dose.code : dose.words).simplified(), dose.asNeeded); };
    return a.asNeeded == b.asNeeded && told(a) == told(b);
}

bool DoseInWork::HasOwnWords() const
{
    const QString dosage = WithoutNeed(words);
    return !dosage.isEmpty() && dosage != WithoutNeed(given.words);
}

bool DoseInWork::IsCodeOpen() const
{
    return !code.trimmed().isEmpty() && (HasOwnWords() || WithoutNeed(words).isEmpty() || code.trimmed() != given.code);
}

// Whether "20 droppar" still stands there as "20 tabletter". A user who adds to the dosage or changes other words has not said that it is right.
bool DoseInWork::IsAdaptedUnseen() const
{
    const QStringList now = WithoutNeed(adapted).split(' ', Qt::SkipEmptyParts), before = WithoutNeed(notAdapted).split(' ');
    for (qsizetype i = 0; i < now.size(); ++i)
        if (now[i] != before.value(i) && WithoutNeed(words).contains(i ? now[i - 1] + ' ' + now[i] : now[i]))
            return true;
    return false;
}

DoseInWork OpenDose(const Dose &stored)
{
    Dose dose{stored.words.trimmed(), stored.code.trimmed(), stored.asNeeded};
    // Older records of drugs without words for their form have the code alone, which the label would not tell.
    dose.words = TellWhenNecessary(dose.words.isEmpty() ? dose.code : dose.words, dose.asNeeded);
    return {dose, dose};
}

DoseInWork WithCode(DoseInWork dose, const QString &code, const WordsOfCode &wordsOf)
{
    dose.code = code;
    const QString words = wordsOf(code.trimmed());
    if (words.isEmpty() || dose.HasOwnWords())
        return dose;
    dose.words = TellWhenNecessary(words, dose.asNeeded);
    dose.given = {dose.words, code.trimmed(), dose.asNeeded};
    dose.adapted.clear();
    return dose;
}

// Lists show the short dosage alone: beside other words, be it only "on Wednesdays", it would pass for the dose. One that has no words stays
// until the prescriber removes it: he may have added a remark only, and the former dose still stands in front.
DoseInWork WithWords(DoseInWork dose, const QString &typed, const WordsOfCode &wordsOf)
{
    const QString code = dose.code.trimmed();
    const bool wasOpen = dose.IsCodeOpen();
    dose.words = typed;
    const bool isEmpty = WithoutNeed(typed).isEmpty();
    if (!isEmpty && !dose.HasOwnWords() && (!wasOpen || code == dose.given.code))
        dose.code = dose.given.code;
    else if (const QString itsWords = wordsOf(code); !wasOpen || (!isEmpty && !itsWords.isEmpty() && itsWords != code))
        dose.code.clear();
    return dose;
}

DoseInWork WithNeed(DoseInWork dose, bool isNeeded, bool repeatsIt, bool removesEvery)
{
    dose.asNeeded = isNeeded;
    if (isNeeded)
        dose.words = repeatsIt ? AddNeed(dose.words) : TellWhenNecessary(dose.words, true);
    else if (removesEvery)
        dose.words.remove(Need(), Qt::CaseInsensitive);
    else if (const qsizetype place = dose.words.indexOf(Need(), 0, Qt::CaseInsensitive); place >= 0)
        dose.words.remove(place, Need().size());
    dose.words = dose.words.trimmed();
    return dose;
}

DoseInWork Adapted(DoseInWork dose, const QString &words)
{
    if (!dose.IsAdaptedUnseen())
        dose.notAdapted = dose.words;
    if (!dose.HasOwnWords())
        dose.given.words = words;
    dose.adapted = dose.words = words;
    return dose;
}
