#include "modules/journal/spelling.h"
#include "core/base/files.h"
#include <hunspell/hunspell.hxx>

namespace {
QString WordFile()
{
    return GetUserDataFolder() + "words.txt";
}

const QRegularExpression &Words()
{
    static const QRegularExpression words("\\p{L}[\\p{L}\\p{M}\\p{N}'’-]*");
    return words;
}

// Abbreviations, codes and signs such as EKG, B12 or the H of H2O are in no dictionary.
bool IsCode(const QString &word)
{
    return word.size() == 1 || word == word.toUpper() || std::ranges::any_of(word, [](QChar c) { return c.isDigit(); });
}
}

Spelling::Spelling(const QString &folder)
{
    QStringList names = QDir(folder).entryList({"*.dic"}, QDir::Files, QDir::Name);
    // Of two that know as much, such as those of Sweden and Finland, the user's own comes first.
    std::ranges::stable_partition(names, [](const QString &name) { return name.startsWith(QLocale().name()); });
    for (const QString &name : names) {
        const QByteArray base = QFile::encodeName(folder + QFileInfo(name).completeBaseName());
        if (!QFile::exists(QFile::decodeName(base + ".aff")))
            continue;
        auto words = std::make_unique<Hunspell>((base + ".aff").constData(), (base + ".dic").constData());
        QByteArray encoding(words->get_dict_encoding().c_str());
        if (encoding.startsWith("ISO8859"))
            encoding.insert(3, '-');
        auto dictionary = std::make_unique<Dictionary>(Dictionary{QFileInfo(name).completeBaseName(), std::move(words),
                                                                  QStringEncoder(encoding.constData()),
                                                                  QStringDecoder(encoding.constData())});
        if (dictionary->encode.isValid())
            dictionaries_.push_back(std::move(dictionary));
    }
    QFile added(WordFile());
    if (added.open(QIODevice::ReadOnly))
        for (const QString &word : QString::fromUtf8(added.readAll()).split('\n', Qt::SkipEmptyParts))
            Ignore(word.trimmed());
}

Spelling::~Spelling() = default;

bool Spelling::Knows(Dictionary &dictionary, const QString &word)
{
    const QByteArray bytes = dictionary.encode(word);
    return dictionary.words->spell(bytes.toStdString());
}

bool Spelling::DetectLanguage(const QString &text)
{
    int most = 0;
    current_ = nullptr;
    for (const auto &dictionary : dictionaries_) {
        int count = 0;
        for (auto i = Words().globalMatch(text); i.hasNext();)
            if (const QString word = i.next().captured(); !IsCode(word))
                count += Knows(*dictionary, word);
        if (count > most) {
            most = count;
            current_ = dictionary.get();
        }
    }
    return current_;
}

QString Spelling::Language() const
{
    return current_ ? QLocale::languageToString(QLocale(current_->name).language()) : QString();
}

std::optional<Spelling::Word> Spelling::FindMisspelt(const QString &text, int from) const
{
    for (auto i = Words().globalMatch(text); current_ && i.hasNext();) {
        const QRegularExpressionMatch match = i.next();
        const QString word = match.captured();
        if (match.capturedEnd() > from && !IsCode(word) && !known_.contains(word.toLower()) && !Knows(*current_, word))
            return Word{int(match.capturedStart()), int(match.capturedEnd()), word};
    }
    return {};
}

QStringList Spelling::Suggestions(const QString &word) const
{
    QStringList words;
    if (current_)
        for (const std::string &suggestion : current_->words->suggest(QByteArray(current_->encode(word)).toStdString()))
            words << current_->decode(QByteArrayView(suggestion));
    return words;
}

void Spelling::Add(const QString &word)
{
    Ignore(word);
    QDir().mkpath(GetUserDataFolder());
    QFile added(WordFile());
    if (!added.open(QIODevice::Append) || added.write(word.toUtf8() + '\n') < 0 || !added.flush())
        throw Error(added.fileName() + ": " + added.errorString());
}
