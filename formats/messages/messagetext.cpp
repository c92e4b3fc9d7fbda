#include "formats/messages/messagetext.h"

namespace {
const QString credential = "AuthentTicket";
}

QString StripElementContent(const QString &text, const QString &element)
{
    if (!text.contains(element))
        return text;
    const QString name = "(?:[\\w.-]++:)?" + QRegularExpression::escape(element);
    // In one go: each search of its own would first look whether the whole text is sound.
    const QRegularExpression content("(<" + name + "(?:\\s[^<>]*+)?(?<!/)>)(?:[^<]++|<(?!/" + name + "\\s*>))*+");
    return QString(text).replace(content, "\\1");
}

QString WithoutCredentials(const QString &text)
{
    return StripElementContent(text, credential);
}

QString ParserReason(const QString &reason, const QString &text)
{
    return text.contains(credential) ? reason.section("\r\n", 0, 1) : reason;
}
