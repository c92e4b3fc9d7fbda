#pragma once

class Hunspell;

// Finds misspelt words with the dictionaries that are installed, in the language that fits the text. Words that the user has added
// are known from then on, in all languages.
class Spelling {
public:
    struct Word {
        int start = 0, end = 0;
        QString text;
    };

    explicit Spelling(const QString &folder = "/usr/share/hunspell/");
    ~Spelling();

    bool IsReady() const { return !dictionaries_.empty(); }         // false: no dictionary is installed
    bool DetectLanguage(const QString &text);           // the one that knows most of the words; false: none knows any
    QString Language() const;                           // its name
    std::optional<Word> FindMisspelt(const QString &text, int from) const;      // the first that ends behind this place
    QStringList Suggestions(const QString &word) const;
    void Ignore(const QString &word) { known_.insert(word.toLower()); }         // as long as this object lives
    void Add(const QString &word);

private:
    struct Dictionary {
        QString name;                                   // "sv_SE"
        std::unique_ptr<Hunspell> words;
        QStringEncoder encode;
        QStringDecoder decode;
    };
    static bool Knows(Dictionary &dictionary, const QString &word);
    std::vector<std::unique_ptr<Dictionary>> dictionaries_;
    Dictionary *current_ = nullptr;
    QSet<QString> known_;
};
