#include "core/base/tags.h"

bool TZVStringPars::Parse(QString &text) const
{
    QString result = text;
    QSet<QString> replaced;
    for (qsizetype at = result.indexOf(StartMark); at >= 0; at = result.indexOf(StartMark, at)) {
        const qsizetype begin = at + StartMark.size(), end = result.indexOf(EndMark, at);
        const QString tag = end > begin ? result.mid(begin, end - begin) : QString();
        QString name = tag, argument, value = DefaultValue;
        if (!Separator.isNull() && tag.contains(Separator)) {
            name = tag.section(Separator, 0, 0);
            argument = tag.section(Separator, 1, 1);
        }
        if (OnTag && !OnTag(name, argument, value))
            return false;
        const QString whole = StartMark + name + (argument.isEmpty() ? QString() : Separator + argument) + EndMark;
        const bool isThere = QStringView(result).mid(at).startsWith(whole);
        // A tag inside of its own value would be replaced without end.
        if (!OnTag || replaced.contains(whole))
            break;
        replaced << whole;
        result.replace(whole, value);
        if (!isThere || value.startsWith(StartMark))
            break;
    }
    text = result;
    return true;
}

// Moved to the end of the private characters, which no keyboard and no other program writes.
constexpr char32_t guardedSigns = 0x10FF00;

QString GuardValue(const QString &text)
{
    QString result;
    result.reserve(text.size() * 2);
    for (const QChar c : text)
        if (c.unicode() < 128 && !c.isLetterOrNumber())
            result += QChar::fromUcs4(guardedSigns + char32_t(c.unicode()));
        else
            result += c;
    return result;
}

QString PlainValue(const QString &text)
{
    return ReplaceGuarded(text, [](const QString &sign) { return sign; });
}

QString ReplaceGuarded(const QString &text, const std::function<QString(const QString &sign)> &by)
{
    constexpr QChar high(QChar::highSurrogate(guardedSigns));
    constexpr char16_t low = QChar::lowSurrogate(guardedSigns);
    if (!text.contains(high))
        return text;
    QString result;
    result.reserve(text.size());
    for (qsizetype i = 0; i < text.size(); ++i)
        if (text[i] == high && i + 1 < text.size() && text[i + 1].unicode() >= low && text[i + 1].unicode() < low + 128)
            result += by(QChar(text[++i].unicode() - low));
        else
            result += text[i];
    return result;
}
