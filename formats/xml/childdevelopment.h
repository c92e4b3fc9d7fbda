#pragma once
#include "formats/xml/xmltype.h"

// The items of one examination of a child's development. Items of different kinds stand in the order in which they were added.
namespace ChildDevelopmentXML {

#define CHILDDEVELOPMENT_Item(M) \
    M(Text, Name)                \
    M(Text, Value)               \
    M(Text, Comment)             \
    M(Boolean, Remark)
XML_TYPE(TXMLDevelopmentItem, TXMLNode, CHILDDEVELOPMENT_Item)

#define CHILDDEVELOPMENT_Root(M)                        \
    M(List, ThickMovement, TXMLDevelopmentItem)         \
    M(List, FineMovement, TXMLDevelopmentItem)          \
    M(List, CommunicationAndPlay, TXMLDevelopmentItem)  \
    M(List, SenceDevelopment, TXMLDevelopmentItem)      \
    M(List, Language, TXMLDevelopmentItem)              \
    M(List, Audio, TXMLDevelopmentItem)                 \
    M(List, Vision, TXMLDevelopmentItem)                \
    M(List, RU, TXMLDevelopmentItem)
XML_TYPE(TXMLChildDevelopmentXSD, TXMLNode, CHILDDEVELOPMENT_Root)

}
using ChildDevelopmentXML::TXMLChildDevelopmentXSD;

inline TXMLChildDevelopmentXSD NewChildDevelopmentXSD()
{
    return NewXMLRoot<TXMLChildDevelopmentXSD>("ChildDevelopmentXSD");
}

inline TXMLChildDevelopmentXSD LoadChildDevelopmentXSD(const QByteArray &stored)
{
    return stored.isEmpty() ? NewChildDevelopmentXSD() : GetXMLRoot<TXMLChildDevelopmentXSD>(LoadXMLBytes(stored), "ChildDevelopmentXSD");
}
