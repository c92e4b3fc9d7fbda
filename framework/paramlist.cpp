#include "framework/paramlist.h"

namespace {
constexpr QChar mark(0xA4);

// The codes of the first two signs are decimal, the others hexadecimal, since stored commands have them so. The mark "¤" has a code as well: the
// text "¤20" in a value must not become a blank.
constexpr std::pair<char16_t, const char *> escapes[] = {
    {u'\n', "10"}, {u'\r', "13"}, {u' ', "20"}, {u'#', "23"}, {u';', "3B"}, {u':', "3A"}, {u'|', "7C"}, {u'¤', "A4"},
};
}

QString EncodeCommandText(const QString &text)
{
    QString result;
    result.reserve(text.size());
    for (const QChar c : text) {
        const auto *escape = std::ranges::find(escapes, c.unicode(), [](const auto &e) { return e.first; });
        if (escape == std::end(escapes))
            result += c;
        else
            result += mark + QLatin1String(escape->second);
    }
    return result;
}

QString DecodeCommandText(const QString &text)
{
    QString result;
    result.reserve(text.size());
    for (qsizetype i = 0; i < text.size(); ++i) {
        const auto *escape = std::end(escapes);
        if (text[i] == mark)
            escape = std::ranges::find_if(escapes, [&](const auto &e) { return QStringView(text).mid(i + 1, 2) == QLatin1String(e.second); });
        if (escape == std::end(escapes)) {
            result += text[i];
        } else {
            result += QChar(escape->first);
            i += 2;
        }
    }
    return result;
}

int TZVParamList::Find(const QString &name) const
{
    for (int i = 0; i < Count(); ++i)
        if (items_[i].contains('|') && GetItemName(i).compare(name, Qt::CaseInsensitive) == 0)
            return i;
    return -1;
}

void TZVParamList::Add(const QString &name, const QString &value)
{
    if (!Has(name))
        items_ << EncodeCommandText(name) + '|' + EncodeCommandText(value);
}

void TZVParamList::SetValue(const QString &name, const QString &value)
{
    if (const int index = Find(name); index >= 0)
        items_[index] = items_[index].section('|', 0, 0) + '|' + EncodeCommandText(value);
    else
        Add(name, value);
}

void TZVParamList::AddRaw(const QString &text)
{
    items_ << EncodeCommandText(text);
}

void TZVParamList::Remove(const QString &name)
{
    if (const int index = Find(name); index >= 0)
        items_.removeAt(index);
}

QString TZVParamList::GetValue(const QString &name) const
{
    return GetItemValuePart(Find(name));
}

QString TZVParamList::GetItemValue(int index) const
{
    return DecodeCommandText(items_.value(index));
}

QString TZVParamList::GetItemName(int index) const
{
    return DecodeCommandText(items_.value(index).section('|', 0, 0));
}

QString TZVParamList::GetItemValuePart(int index) const
{
    return DecodeCommandText(items_.value(index).section('|', 1));
}

void TZVParamList::SetText(const QString &text)
{
    items_ = text.isEmpty() ? QStringList() : text.split(':');
}
