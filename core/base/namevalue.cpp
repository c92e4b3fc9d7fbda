#include "core/base/namevalue.h"

namespace {
QString LineOf(const TNameValue::Entry &entry)
{
    return entry.first + '=' + entry.second;
}

template<class F> QStringList Texts(const QList<TNameValue::Entry> &entries, F text)
{
    QStringList texts;
    std::ranges::transform(entries, std::back_inserter(texts), text);
    return texts;
}
}

TNameValue::TNameValue(std::initializer_list<Entry> entries)
{
    for (const auto &[name, value] : entries)
        SetValue(name, value);
}

qsizetype TNameValue::IndexOf(const QString &name) const
{
    const auto found = std::ranges::find_if(entries_, [&](const Entry &entry) { return entry.first.compare(name, Qt::CaseInsensitive) == 0; });
    return found == entries_.end() ? -1 : found - entries_.begin();
}

void TNameValue::SetValue(const QString &name, const QString &value)
{
    const qsizetype index = IndexOf(name);
    if (index >= 0 && value.isEmpty())
        entries_.removeAt(index);
    else if (index >= 0)
        entries_[index].second = value;
    else if (!value.isEmpty())
        entries_.append({name, value});
}

QString TNameValue::GetValue(const QString &name) const
{
    return entries_.value(IndexOf(name)).second;
}

QString TNameValue::GetNameOfValue(const QString &value) const
{
    const auto found = std::ranges::find(entries_, value, &Entry::second);
    return found == entries_.end() ? QString() : found->first;
}

QStringList TNameValue::GetNames() const
{
    return Texts(entries_, &Entry::first);
}

QStringList TNameValue::GetValues() const
{
    return Texts(entries_, &Entry::second);
}

QStringList TNameValue::GetLines() const
{
    return Texts(entries_, LineOf);
}

void TNameValue::Assign(const QStringList &lines)
{
    entries_.clear();
    for (const QString &line : lines)
        entries_.append({line.section('=', 0, 0), line.section('=', 1)});
}

void TNameValue::Sort()
{
    std::ranges::stable_sort(entries_, [collator = QCollator()](const Entry &one, const Entry &other) {
        return collator.compare(LineOf(one).toCaseFolded(), LineOf(other).toCaseFolded()) < 0;
    });
}
