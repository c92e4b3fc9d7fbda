#pragma once
#include "formats/xml/xmltype.h"

// What a module of another maker does: which file it writes, what it starts, what its mini view shows. INITIALIZE and FINALIZE stand
// beside these elements, SC_CODE in a FUNCTION; whether they are there makes a difference.
namespace ZRKInsCom {

#define INSCOM_EXECUTE(M)   \
    M(Text, EXECUTENAME)    \
    M(Text, PARAMETERS)     \
    M(Integer, SHOWCMD)
XML_TYPE(TXMLEXECUTEType, TXMLNode, INSCOM_EXECUTE)

#define INSCOM_CREATE(M) \
    M(Text, FILENAME)    \
    M(Text, DATA)
XML_TYPE(TXMLCREATEType, TXMLNode, INSCOM_CREATE)

#define INSCOM_INPUT(M) M(Text, FILENAME)
XML_TYPE(TXMLINPUTType, TXMLNode, INSCOM_INPUT)

#define INSCOM_ARGUMENT(M)     \
    M(TextAttribute, Name)     \
    M(TextAttribute, Datatype)
XML_TYPE(TXMLARGUMENTType, TXMLNode, INSCOM_ARGUMENT)

#define INSCOM_ARGUMENTS(M) M(Items, ARGUMENT, TXMLARGUMENTType)
XML_TYPE(TXMLARGUMENTSType, TXMLNode, INSCOM_ARGUMENTS)

#define INSCOM_FUNCTION(M)                     \
    M(Text, NAME)                              \
    M(Text, EXPRESSION)                        \
    M(Text, REGULAREXPRESSION)                 \
    M(Element, ARGUMENTS, TXMLARGUMENTSType)
XML_TYPE(TXMLFUNCTIONType, TXMLNode, INSCOM_FUNCTION)

#define INSCOM_FUNCTIONS(M) M(Items, FUNCTION, TXMLFUNCTIONType)
XML_TYPE(TXMLFUNCTIONSType, TXMLNode, INSCOM_FUNCTIONS)

#define INSCOM_ZRKINSCOMDOC(M)                 \
    M(Text, MINI)                              \
    M(Element, EXECUTE, TXMLEXECUTEType)       \
    M(Element, CREATE, TXMLCREATEType)         \
    M(Element, INPUT, TXMLINPUTType)           \
    M(Element, FUNCTIONS, TXMLFUNCTIONSType)
XML_TYPE(TXMLZRKINSCOMDOCType, TXMLNode, INSCOM_ZRKINSCOMDOC)

}

inline ZRKInsCom::TXMLZRKINSCOMDOCType GetZRKINSCOMDOCType(const TXMLDocument &document)
{
    return GetXMLRoot<ZRKInsCom::TXMLZRKINSCOMDOCType>(document, "ZRKINSCOMDOC");
}
