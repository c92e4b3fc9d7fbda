#pragma once

// A code list in its order: the name is what the user reads, the value what is stored.
//
//     const TNameValue priorities{{tr("Routine"), "R"}, {tr("Urgent"), "U"}};
//     cmbPriority->addItems(priorities.GetNames());
class TNameValue {
public:
    using Entry = std::pair<QString, QString>;
    TNameValue() = default;
    TNameValue(std::initializer_list<Entry> entries);           // each by SetValue

    // Names are found without regard to case. A new one comes last; an empty value removes it.
    void SetValue(const QString &name, const QString &value);
    void Add(const QString &name, const QString &value) { entries_.append({name, value}); }      // also a name that is there already
    QString GetValue(const QString &name) const;                // empty when there is none
    QString GetNameOfValue(const QString &value) const;         // of the first that has exactly this value
    QStringList GetNames() const;
    QStringList GetValues() const;
    QStringList GetLines() const;                               // "name=value"
    void Assign(const QStringList &lines);
    void Sort();                                                // by the lines, as the user's language sorts them

private:
    qsizetype IndexOf(const QString &name) const;
    QList<Entry> entries_;                                      // not lines: a name may hold "="
};

using INameValue = TNameValue;
inline INameValue NewNameValue() { return {}; }
