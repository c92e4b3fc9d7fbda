#pragma once

// How a drug is taken. What the prescriber sees is what is stored, printed and sent.
struct Dose {
    QString words, code;                // the short dosage; none where the words are the prescriber's own
    bool asNeeded = false;              // "When necessary" is ticked
};
bool IsSameDose(const Dose &a, const Dose &b);          // whichever of them writes the words out

// Pharmacy, label and copies know the dosage by its words alone.
QString TellWhenNecessary(const QString &words, bool isWhenNecessary);
bool SaysWhenNecessary(const QString &words);           // as the box writes it
// Many write it themselves, "vid behov", "efter behov". No sign of the box: "1 om dagen, vid behov ytterligare 1" is taken every day.
bool MentionsNeed(const QString &words);
bool IsOnlyWhenNeeded(const QString &words);            // in whatever words
QString WithoutNeed(QString words);                     // the dosage itself

using WordsOfCode = std::function<QString(const QString &code)>;       // of one drug; empty: the short dosage has none

// A dose in the fields of a form. Whatever is done there, one of these functions says what stands there next.
struct DoseInWork : Dose {
    Dose given;                         // as it was opened, or by the last short dosage. Another one may take its place unasked

    QString adapted, notAdapted;        // the words for another form of the drug, and those before. He has not said yet that they are right

    bool HasOwnWords() const;           // typed here: nothing replaces them before the prescriber has said so
    bool IsCodeOpen() const;            // whether the short dosage or the words are the dose, he has still to say
    bool IsAdaptedUnseen() const;
};
DoseInWork OpenDose(const Dose &stored);
DoseInWork WithCode(DoseInWork dose, const QString &code, const WordsOfCode &wordsOf);
DoseInWork WithWords(DoseInWork dose, const QString &words, const WordsOfCode &wordsOf);
DoseInWork WithNeed(DoseInWork dose, bool isNeeded, bool repeatsIt, bool removesEvery);        // "when necessary" in the words
DoseInWork Adapted(DoseInWork dose, const QString &words);             // to another form: the short dosage goes on standing for it
