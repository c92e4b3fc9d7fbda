#include "core/session/terms.h"
#include "core/base/storedtext.h"

const QList<TermValue> &TzvTerm::GetValues() const
{
    if (!values_)
        values_ = loadValues ? loadValues() : QList<TermValue>();
    return *values_;
}

QStringList TzvTerm::GetValueStrings() const
{
    QStringList names;
    for (const TermValue &value : GetValues())
        names << value.termName;
    return names;
}

const TermValue *TzvTerm::Find(const QString &name) const
{
    for (const Qt::CaseSensitivity sensitivity : {Qt::CaseSensitive, Qt::CaseInsensitive})         // "Anti-c" is no "Anti-C"
        for (const TermValue &value : GetValues())
            if (value.termName.compare(name, sensitivity) == 0)
                return &value;
    return nullptr;
}

bool TzvTerm::HasValue(const QString &text) const
{
    return Find(text) != nullptr;
}

QList<TermValue> TzvTerm::SplitValues(const QString &text, QChar delimiter) const
{
    QList<TermValue> named;
    for (const QString &part : text.split(delimiter, Qt::SkipEmptyParts))
        if (const TermValue *value = Find(part.trimmed()))
            named << *value;
    return named;
}

QStringList TzvTerm::GetUnknownValues(const QString &text, QChar delimiter) const
{
    QStringList unknown;
    for (const QString &part : text.split(delimiter, Qt::SkipEmptyParts))
        if (!part.trimmed().isEmpty() && !HasValue(part.trimmed()))
            unknown << part.trimmed();
    return unknown;
}

QString TzvTerm::StoredValue(const QString &typed) const
{
    return inputType == TermInput::Date ? StoredDate(typed) : inputType == TermInput::Number ? StoredNumber(typed) : typed;
}

QString TzvTerm::ShownValue(const QString &stored) const
{
    return inputType == TermInput::Date ? ShownDate(stored) : inputType == TermInput::Number ? ShownNumber(stored) : stored;
}
