#include "formats/xml/xmltree.h"
#include "core/base/error.h"

namespace {
[[noreturn]] void Refuse(const QString &reason, qint64 line, const QString &source)
{
    throw Error(reason + "\r\n" + QCoreApplication::translate("XML", "Line: ") + QString::number(line) + "\r\n" + source.left(40));
}

QString Line(const QString &text, int number)
{
    return text.section('\n', number - 1, number - 1).remove('\r');
}

bool IsBlank(QStringView text)
{
    return std::all_of(text.begin(), text.end(), [](QChar c) { return c == ' ' || c == '\n' || c == '\t' || c == '\r'; });
}

// Blanks between elements are layout, not content; an element that holds blanks alone keeps them.
void DropBlankBefore(XMLItem *parent)
{
    if (parent->last && parent->last->kind == XMLItem::Text && IsBlank(parent->last->value))
        parent->Remove(parent->last);
}

// Document types are not kept, and what they refer to outside of the text is never loaded.
TXMLDocument Read(QXmlStreamReader &reader, const std::function<QString()> &source)
{
    reader.setNamespaceProcessing(false);
    auto tree = std::make_shared<XMLTree>();
    QHash<QStringView, QString> names;
    const auto shared = [&names](QStringView name) {
        const auto known = names.constFind(name);
        if (known != names.constEnd())
            return *known;
        const QString text = name.toString();
        names.insert(text, text);
        return text;
    };
    XMLItem *at = &tree->top;
    const auto add = [&](XMLItem::Kind kind, const QString &value) {
        XMLItem *item = tree->New(kind, value);
        at->Insert(item, nullptr);
        return item;
    };
    while (!reader.atEnd()) {
        switch (reader.readNext()) {
        case QXmlStreamReader::StartDocument:
            tree->version = reader.documentVersion().toString();
            tree->encoding = reader.documentEncoding().toString();
            tree->standalone = reader.isStandaloneDocument() ? "yes" : "";
            break;
        case QXmlStreamReader::StartElement: {
            DropBlankBefore(at);
            at = add(XMLItem::Element, shared(reader.qualifiedName()));
            const QXmlStreamAttributes attributes = reader.attributes();
            if (attributes.isEmpty())
                break;
            at->attributes = std::make_unique<QList<std::pair<QString, QString>>>();
            for (const QXmlStreamAttribute &attribute : attributes)
                at->attributes->append({shared(attribute.qualifiedName()), attribute.value().toString()});
            break;
        }
        case QXmlStreamReader::EndElement:
            if (at->first != at->last)
                DropBlankBefore(at);
            at = at->parent;
            break;
        case QXmlStreamReader::Characters:
            if (at == &tree->top)
                break;
            if (reader.isCDATA())
                add(XMLItem::CData, reader.text().toString());
            else if (at->last && at->last->kind == XMLItem::Text)
                at->last->value += reader.text();
            else
                add(XMLItem::Text, reader.text().toString());
            break;
        case QXmlStreamReader::Comment:
            DropBlankBefore(at);
            add(XMLItem::Comment, reader.text().toString());
            break;
        case QXmlStreamReader::ProcessingInstruction:
            DropBlankBefore(at);
            add(XMLItem::Instruction, reader.processingInstructionTarget().toString() + ' ' + reader.processingInstructionData().toString());
            break;
        default:
            break;
        }
    }
    if (reader.hasError())
        Refuse(reader.errorString(), reader.lineNumber(), Line(source(), int(reader.lineNumber())));
    return TXMLDocument(tree);
}
}

TXMLDocument LoadXMLText(const QString &text)
{
    QXmlStreamReader reader(text);
    return Read(reader, [&] { return text; });
}

TXMLDocument LoadXMLBytes(const QByteArray &bytes)
{
    QXmlStreamReader reader(bytes);
    return Read(reader, [&]() -> QString {
        QStringDecoder decode(reader.documentEncoding().isEmpty() ? "UTF-8" : reader.documentEncoding().toLatin1().constData());
        return decode.isValid() ? decode(bytes) : QString::fromLatin1(bytes);
    });
}

TXMLDocument LoadXMLFile(const QString &fileName)
{
    QFile file(fileName);
    if (!file.open(QIODevice::ReadOnly))
        Refuse(file.errorString(), 0, "");
    const QByteArray bytes = file.readAll();
    if (file.error() != QFile::NoError)
        Refuse(file.errorString(), 0, "");
    return LoadXMLBytes(bytes);
}
