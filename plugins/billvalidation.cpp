#include <QtCore>

// The billing rules of the sample clinic. A real one gets its library from the payer.

namespace {
struct Verdict {
    QString severity = "sevNone", information;
};

Verdict Judge(const QString &document)
{
    QXmlStreamReader xml(document);
    bool hasMain = false;
    QSet<QString> seen;
    QStringList twice;
    xml.readNextStartElement();
    while (xml.readNextStartElement()) {
        if (xml.name() != u"DkVal_Article") {
            xml.skipCurrentElement();
            continue;
        }
        QHash<QString, QString> article;
        while (xml.readNextStartElement()) {
            const QString name = xml.name().toString();
            article[name] = xml.readElementText();
        }
        hasMain |= article["MainArticle"] == "true";
        const QString number = article["ArticleNr"], onDay = number + ' ' + article["DateTime"].section('T', 0, 0);
        if (seen.contains(onDay) && !twice.contains(number))
            twice << number;
        seen << onDay;
    }
    if (xml.hasError())
        return {"sevError", xml.errorString()};
    if (!hasMain)
        return {"sevError", "No main article"};
    if (!twice.isEmpty())
        return {"sevWarning", "More than once on one day: " + twice.join(", ")};
    return {};
}
}

// Both texts end in 0. The caller frees the result.
extern "C" Q_DECL_EXPORT void Validate(char16_t **result, const char16_t *document)
{
    const Verdict verdict = Judge(QString::fromUtf16(document));
    const QString answer = "<Result><Information>" + verdict.information.toHtmlEscaped() + "</Information><Severity>" + verdict.severity
        + "</Severity></Result>";
    const size_t size = size_t(answer.size() + 1) * sizeof(char16_t);
    if ((*result = static_cast<char16_t *>(std::malloc(size))))
        std::memcpy(*result, answer.utf16(), size);
}
