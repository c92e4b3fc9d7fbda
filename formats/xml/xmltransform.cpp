#include "formats/xml/xmltransform.h"
#include "core/base/error.h"
#include "core/base/library.h"
#include <libxslt/documents.h>
#include <libxslt/security.h>
#include <libxslt/transform.h>
#include <libxslt/xsltutils.h>

namespace {
xmlDocPtr Parse(const QByteArray &bytes)
{
    return xmlReadMemory(bytes.constData(), int(bytes.size()), nullptr, nullptr, XML_PARSE_NONET | XML_PARSE_NOERROR | XML_PARSE_NOWARNING);
}

xmlDocPtr LoadFromLibrary(const xmlChar *name, xmlDictPtr, int, void *, xsltLoadType)
{
    QByteArray bytes;
    return ReadLibraryEntry({}, reinterpret_cast<const char *>(name), bytes) == LibraryRead ? Parse(bytes) : nullptr;
}

template<class T> std::unique_ptr<T, void (*)(T *)> Owned(T *object, void (*release)(T *))
{
    if (!object)
        throw ConvertError(QCoreApplication::translate("XML", "The document could not be shown with its style sheet."));
    return {object, release};
}
}

QString TransformXML(const TXMLDocument &document, const QByteArray &styleSheet)
{
    xsltSetLoaderFunc(LoadFromLibrary);
    auto text = Owned(Parse(styleSheet), xmlFreeDoc);
    const auto sheet = Owned(xsltParseStylesheetDoc(text.get()), xsltFreeStylesheet);
    (void)text.release();           // the style sheet has it now
    const auto source = Owned(Parse(document.Bytes()), xmlFreeDoc);
    const auto security = Owned(xsltNewSecurityPrefs(), xsltFreeSecurityPrefs);
    for (const auto access : {XSLT_SECPREF_READ_FILE, XSLT_SECPREF_WRITE_FILE, XSLT_SECPREF_CREATE_DIRECTORY, XSLT_SECPREF_READ_NETWORK,
                              XSLT_SECPREF_WRITE_NETWORK})
        xsltSetSecurityPrefs(security.get(), access, xsltSecurityForbid);
    const auto context = Owned(xsltNewTransformContext(sheet.get(), source.get()), xsltFreeTransformContext);
    xsltSetCtxtSecurityPrefs(security.get(), context.get());
    const auto result = Owned(xsltApplyStylesheetUser(sheet.get(), source.get(), nullptr, nullptr, nullptr, context.get()), xmlFreeDoc);
    xmlChar *bytes = nullptr;
    int size = 0;
    xsltSaveResultToString(&bytes, &size, result.get(), sheet.get());
    const auto release = qScopeGuard([&] { xmlFree(bytes); });
    return QString::fromUtf8(reinterpret_cast<const char *>(bytes), size);
}
