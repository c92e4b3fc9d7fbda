#include "intsrv/functionpars.h"
#include "core/base/tags.h"
#include "core/base/text.h"

namespace {
// How many characters the first words take, with the blank after the last of them.
qsizetype WordEnd(const QString &text, int words)
{
    qsizetype at = 0;
    for (QChar before = text.isEmpty() ? QChar() : text[0]; words > 0 && at < text.size(); before = text[at++])
        if (text[at] == ' ' && before != ' ')
            --words;
    return at;
}
}

QString TFunctionPars::Parse(QString text)
{
    TZVStringPars tags;
    tags.StartMark = "<~FUNC";
    tags.Separator = '.';
    tags.DefaultValue = "NotHandled";
    tags.OnTag = [](const QString &name, const QString &argument, QString &value) {
        if (name == "NAME_MARK")
            value = GuardValue(NameMark(PlainValue(GetToken(argument, 1, '|')).trimmed(), PlainValue(GetToken(argument, 2, '|')).trimmed()));
        return true;
    };
    tags.Parse(text);
    return text;
}

// The first digit counts the names after the family name and its sign. The second has no effect but must be there.
QString TFunctionPars::NameMark(const QString &text, const QString &mark)
{
    const int first = mark.mid(0, 1).toInt(), count = mark.mid(1, 1).toInt();
    if (first <= 0 || count <= 0)
        return text;
    qsizetype family = -1;
    for (const char sign : {';', ':', ','})
        if (family < 0)
            family = text.indexOf(QLatin1Char(sign));
    return QString(text).insert(family + 1 + WordEnd(text.mid(family + 1), first - 1), '*');
}
