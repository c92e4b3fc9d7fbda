#pragma once
#include "formats/xml/xmltype.h"

// The ink over an image and how the image was last viewed. A DrawReg is one layer: who drew which strokes, where and when.
namespace DrawDoc {

#define DRAWDOC_DrawReg(M)  \
    M(Text, Date)           \
    M(Text, Unit)           \
    M(Text, User)           \
    M(Integer, InkType)     \
    M(Integer, MaxStrokeID) \
    M(Integer, MinStrokeID) \
    M(Text, StrokeIDs)
XML_TYPE(TXMLDrawReg, TXMLNode, DRAWDOC_DrawReg)

#define DRAWDOC_DrawDoc(M)        \
    M(Single, Scale)              \
    M(Integer, Rotate)            \
    M(Boolean, Mirror)            \
    M(Boolean, Flip)              \
    M(Integer, ScrollX)           \
    M(Integer, ScrollY)           \
    M(Text, Ink)                  \
    M(List, DrawReg, TXMLDrawReg)
XML_TYPE(TXMLDrawDoc, TXMLNode, DRAWDOC_DrawDoc)

}

inline DrawDoc::TXMLDrawDoc NewDrawDoc()
{
    return NewXMLRoot<DrawDoc::TXMLDrawDoc>("DrawDoc");
}

inline DrawDoc::TXMLDrawDoc GetDrawDoc(const TXMLDocument &document)
{
    return GetXMLRoot<DrawDoc::TXMLDrawDoc>(document, "DrawDoc");
}
