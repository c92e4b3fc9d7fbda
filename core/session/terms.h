#pragma once
#include "core/base/ids.h"

enum class TermInput { None, Text, Mask, MultipleValues, SingleValue, Number, Date };

struct TermValue {
    TermID termID;
    QString termName;
};

// A word of the clinic's vocabulary: a reason, a status, a keyword with the values it may take.
class TzvTerm {
public:
    TermID termID;
    QString termName, description;                      // the description may have several lines
    QString regExp;                                     // the mask
    QString unit, dataType;
    TermInput inputType = TermInput::None;
    std::function<QList<TermValue>()> loadValues;       // called once, when the values are first needed

    explicit operator bool() const { return bool(termID); }
    const QList<TermValue> &GetValues() const;
    QStringList GetValueStrings() const;                // their names
    bool HasValue(const QString &text) const;
    QList<TermValue> SplitValues(const QString &text, QChar delimiter) const;           // the values that the text names
    QStringList GetUnknownValues(const QString &text, QChar delimiter) const;           // the parts of the text that are no values of the term
    QString StoredValue(const QString &typed) const;    // a date or number in the form of every desk, anything else as it stands
    QString ShownValue(const QString &stored) const;

private:
    const TermValue *Find(const QString &name) const;
    mutable std::optional<QList<TermValue>> values_;
};
