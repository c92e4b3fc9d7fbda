#pragma once
#include "formats/xml/xmltype.h"

// Named values that a document hands to its answer: OurRef, HeadId, Direction, YourRef, AddressID, PersonId, Validated, VPrio, VComm.
namespace DocumentData {

#define DOCUMENTDATA_Item(M) \
    M(Text, Name)            \
    M(Text, Value)           \
    M(Text, DataType)
XML_TYPE(TXMLItem, TXMLNode, DOCUMENTDATA_Item)

#define DOCUMENTDATA_DocumentData(M) \
    M(Items, Item, TXMLItem)
XML_TYPE(TXMLDocumentData, TXMLNode, DOCUMENTDATA_DocumentData)

}

inline DocumentData::TXMLDocumentData NewDocumentData()
{
    return NewXMLRoot<DocumentData::TXMLDocumentData>("DocumentData");
}

inline DocumentData::TXMLDocumentData GetDocumentData(const TXMLDocument &document)
{
    return GetXMLRoot<DocumentData::TXMLDocumentData>(document, "DocumentData");
}
