#pragma once
#include "formats/xml/xmlnode.h"

// The document as a style sheet (XSLT 1.0) renders it. What the style sheet includes is an entry of the resource library; it reaches
// no file and no network. Throws ConvertError when the style sheet does not work.
QString TransformXML(const TXMLDocument &document, const QByteArray &styleSheet);
