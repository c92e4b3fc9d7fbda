#include "formats/xml/xmltree.h"
#include "core/base/codepage.h"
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

// Blanks between elements are layout, not content; an element that holds blanks alone keeps them, and so does a text in sections.
void DropBlankBefore(XMLItem *parent)
{
    const XMLItem *const last = parent->last;
    if (last && last->kind == XMLItem::Text && IsBlank(last->value) && !(last->previous && last->previous->kind == XMLItem::CData))
        parent->Remove(parent->last);
}

// Attached files, taken out before the reader goes through the text character by character, and put back where it finds the marks.
class Attachments {
public:
    QString text;

    explicit Attachments(const QString &whole) : text(whole)
    {
        if (whole.size() < 2 * longText || whole.contains(mark))
            return;
        text.clear();
        qsizetype done = 0;
        for (qsizetype from = 0, to; (from = whole.indexOf('>', from) + 1) > 0 && (to = whole.indexOf('<', from)) >= 0; from = to) {
            const QStringView part = QStringView(whole).sliced(from, to - from);
            if (part.size() < longText || !std::all_of(part.begin(), part.end(), IsBase64))
                continue;
            text += QStringView(whole).sliced(done, from - done);
            text += mark + QString::number(parts_.size()) + mark;
            parts_ << part.toString().replace("\r\n", "\n").replace('\r', '\n');     // as the reader does
            done = to;
        }
        text += QStringView(whole).sliced(done);
        // The reader makes a mark of a reference too, and nothing tells it from ours.
        static const QRegularExpression reference("&#(x0*FDD0|0*64976);", QRegularExpression::CaseInsensitiveOption);
        if (text.contains(reference))
            parts_.clear();
    }
    bool IsEmpty() const { return parts_.isEmpty(); }

    QString Restored(QStringView read) const
    {
        if (parts_.isEmpty() || !read.contains(mark))
            return read.toString();
        const QStringList pieces = read.toString().split(mark);         // text, number, text, number, text
        QString result = pieces.first();
        for (qsizetype i = 1; i + 1 < pieces.size(); i += 2) {
            const QString &part = parts_[pieces[i].toInt()];
            result = result.isEmpty() ? part : result + part;
            if (!pieces[i + 1].isEmpty())
                result += pieces[i + 1];
        }
        return result;
    }

private:
    static constexpr qsizetype longText = 100000;
    static constexpr QChar mark{0xFDD0};                                // stands for no character
    static bool IsBase64(QChar c)
    {
        return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || (c >= '/' && c <= '9') || c == '+' || c == '=' || c == '\r' || c == '\n';
    }
    QStringList parts_;
};

// The reader passes over an entity that an outside document type may declare; a letter would vanish from a name.
struct UnknownEntities : QXmlStreamEntityResolver {
    QString first;
    QString resolveUndeclaredEntity(const QString &name) override
    {
        if (first.isEmpty())
            first = name;
        return {};
    }
};

// Each takes thirty times the room that it has in the text, and anybody can send a message. The copy of a large casebook has a million.
constexpr size_t mostItems = 10'000'000;

// Document types are not kept, and what they refer to outside of the text is never loaded.
TXMLDocument Read(QXmlStreamReader &reader, const std::function<QString()> &source, const Attachments &attachments = Attachments(""))
{
    reader.setNamespaceProcessing(false);
    reader.setEntityExpansionLimit(0);      // the document type itself can use them, before it is seen and refused
    UnknownEntities unknown;
    reader.setEntityResolver(&unknown);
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
        case QXmlStreamReader::DTD:
            // Each element would get all attributes that are declared here.
            if (reader.text().contains(u"<!ENTITY") || reader.text().contains(u"<!ATTLIST"))
                reader.raiseError(QCoreApplication::translate("XML", "A document that declares entities or attributes is not read."));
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
                add(XMLItem::CData, attachments.Restored(reader.text()));
            else if (at->last && at->last->kind == XMLItem::Text)
                at->last->value += attachments.Restored(reader.text());
            else
                add(XMLItem::Text, attachments.Restored(reader.text()));
            break;
        case QXmlStreamReader::Comment:
            DropBlankBefore(at);
            add(XMLItem::Comment, attachments.Restored(reader.text()));
            break;
        case QXmlStreamReader::ProcessingInstruction:
            DropBlankBefore(at);
            add(XMLItem::Instruction, reader.processingInstructionTarget().toString() + ' ' + reader.processingInstructionData().toString());
            break;
        default:
            break;
        }
        if (tree->items.size() > mostItems)
            reader.raiseError(QCoreApplication::translate("XML", "The document is too large."));
        if (!unknown.first.isEmpty())
            reader.raiseError(QCoreApplication::translate("XML", "The entity '%1' is not known.").arg(unknown.first.left(40)));
    }
    if (reader.hasError())
        Refuse(reader.errorString(), reader.lineNumber(), Line(source(), int(reader.lineNumber())));
    return TXMLDocument(tree);
}
}

// No "<" stands in a tag, not even between quotes, and no "!" outside of them.
bool HasEndlessTag(QStringView text)
{
    constexpr int mostAttributes = 1000;
    for (qsizetype tag = -1; (tag = text.indexOf('<', tag + 1)) >= 0;) {
        QChar quote;
        int attributes = 0;
        for (const QChar c : text.sliced(tag + 1))
            if (c == '<' || (quote.isNull() && (c == '>' || c == '!')))
                break;
            else if (!quote.isNull())
                quote = c == quote ? QChar() : quote;
            else if (c == '"' || c == '\'')
                quote = c;
            else if (c == '=' && ++attributes > mostAttributes)
                return true;
    }
    return false;
}

TXMLDocument LoadXMLText(const QString &text)
{
    if (HasEndlessTag(text))
        Refuse(QCoreApplication::translate("XML", "The document is too large."), 0, {});
    if (const Attachments attachments(text); !attachments.IsEmpty()) {
        try {
            QXmlStreamReader reader(attachments.text);
            return Read(reader, [] { return QString(); }, attachments);
        } catch (const Error &) {
            // read whole, so that the message names the right line
        }
    }
    QXmlStreamReader reader(text);
    return Read(reader, [&] { return text; });
}

TXMLDocument LoadXMLBytes(const QByteArray &bytes)
{
    static const QRegularExpression declaration(R"(^<\?xml[^>]*\sencoding\s*=\s*["']([^"']*))"), parts("[-_]");
    const QString named = declaration.match(QString::fromLatin1(bytes.left(200))).captured(1), encoding = named.toLower().remove(parts);
    // Programs on Windows give the letters there this name, too. Only those have the dash of "5–10 mg".
    if (encoding == "iso88591" || encoding == "latin1")
        return LoadXMLText(FromAnsi(bytes, "WINDOWS-1252"));
    const auto marked = QStringConverter::encodingForData(bytes, u'<');
    QStringDecoder decode = marked ? QStringDecoder(*marked) : QStringDecoder(named.isEmpty() ? "UTF-8" : named.toLatin1().constData());
    if (!decode.isValid())
        Refuse(QCoreApplication::translate("XML", "The encoding %1 is not known.").arg(named), 1, QString::fromLatin1(bytes.left(40)));
    const QString text = decode(bytes);
    if (decode.hasError()) {
        const int line = int(text.left(text.indexOf(QChar::ReplacementCharacter)).count('\n')) + 1;
        Refuse(QCoreApplication::translate("XML", "The text is not written in the encoding that it names."), line, Line(text, line));
    }
    return LoadXMLText(text);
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
