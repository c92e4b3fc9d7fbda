#pragma once
#include "formats/xml/xmltype.h"

// Announces records that a module has just saved as new, with their content. Its dates follow the regional settings.
namespace ModuleMessage {

#define MODULEMESSAGE_CreatedBy(M) \
    M(Integer, ID)                 \
    M(Text, Name)                  \
    M(Text, Title)
XML_TYPE(TXMLCreatedBy, TXMLNode, MODULEMESSAGE_CreatedBy)

#define MODULEMESSAGE_OwnedBy(M) \
    M(Integer, ID)               \
    M(Text, Name)                \
    M(Text, Title)
XML_TYPE(TXMLOwnedBy, TXMLNode, MODULEMESSAGE_OwnedBy)

#define MODULEMESSAGE_PatientType(M) \
    M(Integer, ID)                   \
    M(Text, CodeNumber)              \
    M(Text, BirthDate)               \
    M(Text, Name)                    \
    M(Text, Title)
XML_TYPE(TXMLPatientType, TXMLNode, MODULEMESSAGE_PatientType)

#define MODULEMESSAGE_JournalType(M) \
    M(Integer, ID)                   \
    M(Text, Name)
XML_TYPE(TXMLJournalType, TXMLNode, MODULEMESSAGE_JournalType)

#define MODULEMESSAGE_UnitType(M) \
    M(Integer, ID)                \
    M(Text, Name)
XML_TYPE(TXMLUnitType, TXMLNode, MODULEMESSAGE_UnitType)

#define MODULEMESSAGE_Header(M)              \
    M(Text, Created)                         \
    M(Text, DataDate)                        \
    M(Element, CreatedBy, TXMLCreatedBy)     \
    M(Element, OwnedBy, TXMLOwnedBy)         \
    M(Element, Patient, TXMLPatientType)     \
    M(Element, JournalType, TXMLJournalType) \
    M(Element, Unit, TXMLUnitType)           \
    M(Boolean, Signed)
XML_TYPE(TXMLHeader, TXMLNode, MODULEMESSAGE_Header)

#define MODULEMESSAGE_Diagnose(M) \
    M(Text, Name)                 \
    M(Text, Code)                 \
    M(Boolean, ChronicDiagnose)   \
    M(Text, ChronicYear)          \
    M(Text, DiagnoseType)         \
    M(Boolean, ContactDiagnose)   \
    M(Text, Comment)
XML_TYPE(TXMLDiagnose, TXMLNode, MODULEMESSAGE_Diagnose)

#define MODULEMESSAGE_Prescription(M) \
    M(Text, Name)                     \
    M(Text, Strength)                 \
    M(Text, Form)                     \
    M(Text, AtcCode)                  \
    M(Text, Dosage)                   \
    M(Text, StartDate)                \
    M(Text, EndDate)                  \
    M(Integer, Quantity)              \
    M(Text, Package)                  \
    M(Text, Comment)                  \
    M(Text, DiagnoseCode)             \
    M(Text, DrugID)                   \
    M(Text, PackageID)                \
    M(Boolean, External)
XML_TYPE(TXMLPrescription, TXMLNode, MODULEMESSAGE_Prescription)

#define MODULEMESSAGE_DataRow(M) \
    M(Integer, ID)               \
    M(Integer, Version)
XML_TYPE(TXMLDataRow, TXMLNode, MODULEMESSAGE_DataRow)

#define MODULEMESSAGE_Participant(M) M(Integer, ID)
XML_TYPE(TXMLParticipant, TXMLNode, MODULEMESSAGE_Participant)

#define MODULEMESSAGE_Resource(M) M(Integer, ID)
XML_TYPE(TXMLResource, TXMLNode, MODULEMESSAGE_Resource)

#define MODULEMESSAGE_Planner(M)          \
    M(List, Patient, TXMLPatientType)     \
    M(List, DataRow, TXMLDataRow)         \
    M(List, Participant, TXMLParticipant) \
    M(List, Resource, TXMLResource)       \
    M(Text, OriginID)                     \
    M(Text, StartDateTime)                \
    M(Text, EndDateTime)                  \
    M(Element, Unit, TXMLUnitType)
XML_TYPE(TXMLPlanner, TXMLNode, MODULEMESSAGE_Planner)

#define MODULEMESSAGE_Contact(M) \
    M(Text, Name)                \
    M(Text, Comment)
XML_TYPE(TXMLContact, TXMLNode, MODULEMESSAGE_Contact)

#define MODULEMESSAGE_Module(M)             \
    M(List, Diagnose, TXMLDiagnose)         \
    M(List, Prescription, TXMLPrescription) \
    M(Element, Planner, TXMLPlanner)        \
    M(List, Contact, TXMLContact)
XML_TYPE(TXMLModule, TXMLNode, MODULEMESSAGE_Module)

#define MODULEMESSAGE_ZRKModuleMessage(M) \
    M(Element, Header, TXMLHeader)        \
    M(Element, Module, TXMLModule)
XML_TYPE(TXMLZRKModuleMessage, TXMLNode, MODULEMESSAGE_ZRKModuleMessage)

}

inline ModuleMessage::TXMLZRKModuleMessage NewZRKModuleMessage()
{
    return NewXMLRoot<ModuleMessage::TXMLZRKModuleMessage>("ZRKModuleMessage");
}

inline ModuleMessage::TXMLZRKModuleMessage GetZRKModuleMessage(const TXMLDocument &document)
{
    return GetXMLRoot<ModuleMessage::TXMLZRKModuleMessage>(document, "ZRKModuleMessage");
}
