#pragma once
#include "formats/xml/xmltype.h"

// Systems, people and references, as several messages name them.
namespace ZRKMessage {

#define MESSAGE_SystemType(M) \
    M(TextAttribute, ID)      \
    M(Text, Name)             \
    M(Text, Address1)         \
    M(Text, Address2)         \
    M(Text, ZipCode)          \
    M(Text, City)             \
    M(Text, Country)          \
    M(Text, State)            \
    M(Text, PhoneNumber)      \
    M(Text, FaxNumber)        \
    M(Text, Email)            \
    M(Text, Homepage)
XML_TYPE(TXMLSystemType, TXMLNode, MESSAGE_SystemType)

#define MESSAGE_Software(M) \
    M(Text, ProductName)    \
    M(Text, ProductVersion) \
    M(Text, Company)
XML_TYPE(TXMLSoftware, TXMLNode, MESSAGE_Software)

#define MESSAGE_PersonType(M) \
    M(Text, Name)             \
    M(Text, CareOf)           \
    M(Text, Address1)         \
    M(Text, Address2)         \
    M(Text, ZipCode)          \
    M(Text, City)             \
    M(Text, CityCode)         \
    M(Text, Country)          \
    M(Text, State)            \
    M(Text, StateCode)        \
    M(Text, District)         \
    M(Text, DistrictCode)     \
    M(Text, PhoneNumber)      \
    M(Text, MobilePhone)      \
    M(Text, Email)            \
    M(Text, WorkPhone)        \
    M(Text, BirthDate)        \
    M(Text, CodeNumber)
XML_TYPE(TXMLPersonType, TXMLNode, MESSAGE_PersonType)

#define MESSAGE_Patient(M) \
    M(Text, Sex)           \
    M(Text, NMark)         \
    M(Integer, InternalID) \
    M(Element, ContactPerson, TXMLPersonType)
XML_TYPE(TXMLPatient, TXMLPersonType, MESSAGE_Patient)

#define MESSAGE_CommunicationPartType(M) \
    M(Text, ID)                          \
    M(Text, Name)                        \
    M(Text, Title)                       \
    M(Text, PhoneNumber)                 \
    M(Text, MobilePhone)                 \
    M(Text, Email)                       \
    M(Text, Pager)
XML_TYPE(TXMLCommunicationPartType, TXMLNode, MESSAGE_CommunicationPartType)

#define MESSAGE_RefType(M) \
    M(Text, YourRef)       \
    M(Text, YourRefVer)    \
    M(Text, OurRef)        \
    M(Text, OurRefVer)
XML_TYPE(TXMLRefType, TXMLNode, MESSAGE_RefType)

#define MESSAGE_Attachment(M) \
    M(Text, AttachmentName)   \
    M(Text, AttachmentType)   \
    M(Text, Attachment)       \
    M(Text, Extension)        \
    M(Text, AttachmentData)
XML_TYPE(TXMLAttachment, TXMLNode, MESSAGE_Attachment)

#define MESSAGE_LabMedicationType(M) \
    M(Text, Medication)              \
    M(Text, Dosage)                  \
    M(Text, StartDate)               \
    M(Text, EndDate)
XML_TYPE(TXMLLabMedicationType, TXMLNode, MESSAGE_LabMedicationType)

}
