#include "formats/xml/xmltree.h"
#include "core/base/error.h"
#include "core/base/savefile.h"

namespace {
class Writer {
public:
    // What the document's encoding lacks is written as a reference; without a test it has everything.
    explicit Writer(std::function<bool(char32_t)> has = {}) : has_(std::move(has)) {}
    QString text;

    void Write(const XMLItem *from)
    {
        for (const XMLItem *at = from;;) {          // no recursion: outside texts can be nested as deep as they are long
            Open(at);
            if (at->first) {
                at = at->first;
                continue;
            }
            for (;; at = at->parent) {
                if (at->kind == XMLItem::Element)
                    text += "</" + at->value + '>';
                if (at == from)
                    return;
                if (at->next) {
                    at = at->next;
                    break;
                }
            }
        }
    }

private:
    enum Place { Content, Attribute, Section };

    void Open(const XMLItem *item)
    {
        switch (item->kind) {
        case XMLItem::Element:
            text += '<' + item->value;
            if (item->attributes) {
                for (const auto &[name, value] : *item->attributes) {
                    text += ' ' + name + "=\"";
                    Put(value, Attribute);
                    text += '"';
                }
            }
            text += '>';
            break;
        case XMLItem::Text:
            Put(item->value, Content);
            break;
        case XMLItem::CData:
            if (has_ || item->value.contains('\r'))     // a reference means nothing inside a section
                return Put(item->value, Content);
            text += "<![CDATA[";
            Put(QString(item->value).replace("]]>", "]]]]><![CDATA[>"), Section);
            text += "]]>";
            break;
        case XMLItem::Comment:
            text += "<!--" + item->value + "-->";
            break;
        case XMLItem::Instruction:
            text += "<?" + item->value + "?>";
            break;
        case XMLItem::Document:
            break;
        }
    }

    void Put(QStringView part, Place place)
    {
        qsizetype done = 0;
        for (qsizetype i = 0; i < part.size(); ++i) {
            const char16_t c = part[i].unicode();
            if (c > '>' && c < 0x80)
                continue;
            char32_t code = c;
            QLatin1String name;
            if (c < 0x20) {
                if (c != '\n' && c != '\r' && c != '\t')
                    code = 0;
                else if (place == Section || (place == Content && c != '\r'))       // else a reader makes blanks or line feeds of them
                    continue;
            } else if (c < 0x80) {
                name = place == Section ? QLatin1String() : c == '&' ? QLatin1String("&amp;") : c == '<' ? QLatin1String("&lt;")
                    : c == '>' ? QLatin1String("&gt;") : c == '"' && place == Attribute ? QLatin1String("&quot;") : QLatin1String();
                if (name.isEmpty())
                    continue;
            } else {
                const bool pair = QChar::isHighSurrogate(c) && i + 1 < part.size() && part[i + 1].isLowSurrogate();
                if (pair)
                    code = QChar::surrogateToUcs4(c, part[i + 1].unicode());
                if ((!pair && QChar::isSurrogate(c)) || c >= 0xFFFE)
                    code = 0;
                else if (!has_ || has_(code)) {
                    i += pair;
                    continue;
                }
            }
            text += part.sliced(done, i - done);
            if (!name.isEmpty())
                text += name;
            else if (code)                          // characters that the format forbids go, or the text would never load again
                text += "&#" + QString::number(code) + ';';
            i += code > 0xFFFF;
            done = i + 1;
        }
        text += part.sliced(done);
    }

    std::function<bool(char32_t)> has_;
};

QString Declaration(const XMLTree &tree)
{
    if (tree.version.isEmpty())
        return "";
    QString text = "<?xml version=\"" + tree.version + '"';
    if (!tree.encoding.isEmpty())
        text += " encoding=\"" + tree.encoding + '"';
    if (!tree.standalone.isEmpty())
        text += " standalone=\"" + tree.standalone + '"';
    return text + "?>";
}
}

QString WriteXML(const XMLItem *item)
{
    Writer writer;
    writer.Write(item);
    return writer.text;
}

QString TXMLDocument::XML() const
{
    Writer writer;
    writer.text = Declaration(*tree_);
    writer.Write(&tree_->top);
    return writer.text;
}

QByteArray TXMLDocument::Bytes() const
{
    const QByteArray name = tree_->encoding.toLatin1();
    if (name.isEmpty() || name.compare("UTF-8", Qt::CaseInsensitive) == 0)
        return XML().toUtf8();
    const bool unicode = name.startsWith("UTF-") || name.startsWith("utf-");
    QStringEncoder encoder(name.constData(), unicode ? QStringConverter::Flag::WriteBom : QStringConverter::Flag::Default);
    if (!encoder.isValid())
        throw Error(QCoreApplication::translate("XML", "Encoding %1 is unsupported").arg(tree_->encoding));
    if (unicode)
        return encoder(XML());
    Writer writer([test = std::make_shared<QStringEncoder>(name.constData())](char32_t code) {
        test->resetState();
        const QByteArray written = (*test)(QString::fromUcs4(&code, 1));
        return !written.isEmpty() && !test->hasError();
    });
    writer.text = Declaration(*tree_);
    writer.Write(&tree_->top);
    return encoder(writer.text);
}

void TXMLDocument::SaveToFile(const QString &fileName) const
{
    SaveFile(fileName, Bytes());
}
