#include "formats/messages/messagetext.h"

namespace {
const QString credential = "AuthentTicket";
}

QString StripElementContent(const QString &text, const QString &element)
{
    if (!text.contains(element))
        return text;
    const QString name = "(?:[\\w.-]++:)?" + QRegularExpression::escape(element);
    const QRegularExpression opening("<" + name + "(?:\\s[^<>]*+)?(?<!/)>"), closing("</" + name + "\\s*>");
    QString shown;
    qsizetype done = 0;
    for (QRegularExpressionMatch tag; done < text.size() && (tag = opening.match(text, done)).hasMatch();) {
        shown += QStringView(text).mid(done, tag.capturedEnd() - done);
        const QRegularExpressionMatch end = closing.match(text, tag.capturedEnd());
        done = end.hasMatch() ? end.capturedStart() : text.size();
    }
    return shown.append(QStringView(text).mid(done));
}

QString WithoutCredentials(const QString &text)
{
    return StripElementContent(text, credential);
}

QString ParserReason(const QString &reason, const QString &text)
{
    return text.contains(credential) ? reason.section("\r\n", 0, 1) : reason;
}
