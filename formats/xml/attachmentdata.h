#pragma once
#include "formats/xml/xmltype.h"

// What the user typed into a form: a page for the report and for each of its subreports, an entry for each field.
namespace AttachmentData {

#define ATTACHMENTDATA_DataType(M) \
    M(Text, Name)                  \
    M(Text, Value)
XML_TYPE(TXMLDataType, TXMLNode, ATTACHMENTDATA_DataType)

#define ATTACHMENTDATA_ReportPageType(M) \
    M(Items, Data, TXMLDataType)
XML_TYPE(TXMLReportPageType, TXMLNode, ATTACHMENTDATA_ReportPageType)

#define ATTACHMENTDATA_AttachmentDataType(M) \
    M(Items, ReportPage, TXMLReportPageType)
XML_TYPE(TXMLAttachmentDataType, TXMLNode, ATTACHMENTDATA_AttachmentDataType)

}

inline AttachmentData::TXMLAttachmentDataType NewAttachmentData()
{
    return NewXMLRoot<AttachmentData::TXMLAttachmentDataType>("AttachmentData");
}

inline AttachmentData::TXMLAttachmentDataType GetAttachmentData(const TXMLDocument &document)
{
    return GetXMLRoot<AttachmentData::TXMLAttachmentDataType>(document, "AttachmentData");
}
