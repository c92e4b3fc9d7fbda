#include "formats/xml/xmlschema.h"
#include "core/base/error.h"
#include <libxml/parserInternals.h>
#include <libxml/xmlschemas.h>

namespace {
void KeepFirst(void *first, xmlErrorPtr error)
{
    QString &text = *static_cast<QString *>(first);
    if (text.isEmpty())
        text = QString::fromUtf8(error->message).trimmed();
}

template<class T, void (*Free)(T *)> struct Freed {
    void operator()(T *item) const { Free(item); }
};
template<class T, void (*Free)(T *)> using Owned = std::unique_ptr<T, Freed<T, Free>>;
}

QString ValidateXML(const QByteArray &document, const QByteArray &schemaText)
{
    QString reason;
    const Owned<xmlSchemaParserCtxt, xmlSchemaFreeParserCtxt> schemaParser(xmlSchemaNewMemParserCtxt(schemaText.constData(), int(schemaText.size())));
    xmlSchemaSetParserStructuredErrors(schemaParser.get(), KeepFirst, &reason);
    const Owned<xmlSchema, xmlSchemaFree> schema(xmlSchemaParse(schemaParser.get()));
    const Owned<xmlSchemaValidCtxt, xmlSchemaFreeValidCtxt> validator(schema ? xmlSchemaNewValidCtxt(schema.get()) : nullptr);
    if (!validator)
        throw Error(reason);
    xmlSchemaSetValidStructuredErrors(validator.get(), KeepFirst, &reason);

    // Checked while it is read, without a second tree. Long texts and deep trees need the parser's limits off; that is safe
    // because a document of ours brings no entities.
    const Owned<xmlParserCtxt, xmlFreeParserCtxt> parser(xmlCreateMemoryParserCtxt(document.constData(), int(document.size())));
    if (!parser)
        throw Error(QCoreApplication::translate("XML", "Premature end of document."));
    xmlCtxtUseOptions(parser.get(), XML_PARSE_NONET | XML_PARSE_HUGE | XML_PARSE_NOERROR | XML_PARSE_NOWARNING);
    xmlSAXHandler *const own = std::exchange(parser->sax, nullptr);
    xmlSchemaSAXPlugStruct *const plug = xmlSchemaSAXPlug(validator.get(), &parser->sax, &parser->userData);
    xmlParseDocument(parser.get());
    xmlSchemaSAXUnplug(plug);
    parser->sax = own;
    if (!parser->wellFormed && reason.isEmpty())
        reason = QString::fromUtf8(parser->lastError.message).trimmed();
    return reason;
}
