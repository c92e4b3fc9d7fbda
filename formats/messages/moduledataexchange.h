#pragma once
#include "formats/xml/xmltype.h"

// What one module hands to another: copied rows, a booking request, a saved appointment, and whose they are.
namespace ModuleDataExchange {

#define EXCHANGE_ZRKUserType(M) \
    M(Integer, ID)              \
    M(Text, Name)               \
    M(Text, Title)
XML_TYPE(TXMLZRKUserType, TXMLNode, EXCHANGE_ZRKUserType)

#define EXCHANGE_ZRKUnitType(M) \
    M(Integer, ID)              \
    M(Text, Name)
XML_TYPE(TXMLZRKUnitType, TXMLNode, EXCHANGE_ZRKUnitType)

#define EXCHANGE_ZRKPatientType(M) \
    M(Integer, ID)                 \
    M(Text, CodeNumber)            \
    M(Text, BirthDate)             \
    M(Text, Name)                  \
    M(Text, Title)
XML_TYPE(TXMLZRKPatientType, TXMLNode, EXCHANGE_ZRKPatientType)

#define EXCHANGE_ZRKPartyExchange(M)        \
    M(Element, CareLiable, TXMLZRKUserType) \
    M(Element, User, TXMLZRKUserType)       \
    M(Element, Unit, TXMLZRKUnitType)       \
    M(Element, Patient, TXMLZRKPatientType) \
    M(Text, DataDate)
XML_TYPE(TXMLZRKPartyExchange, TXMLNode, EXCHANGE_ZRKPartyExchange)

#define EXCHANGE_ZRKDataRowType(M) \
    M(Integer, RowID)              \
    M(Integer, Version)            \
    M(Integer, PatientID)          \
    M(Text, Caption)               \
    M(Boolean, Signed)             \
    M(Integer, JournalID)          \
    M(Integer, ModuleID)
XML_TYPE(TXMLZRKDataRowType, TXMLNode, EXCHANGE_ZRKDataRowType)

#define EXCHANGE_Patient(M)  \
    M(Integer, SMSDeltaDays) \
    M(Text, CellPhoneNUmber) \
    M(Boolean, UseSMSNotify) \
    M(Text, SMSUniqueID)
XML_TYPE(TXMLPatient, TXMLZRKPatientType, EXCHANGE_Patient)

#define EXCHANGE_ZRKSelectedResource(M) \
    M(Text, Type)                       \
    M(Integer, ID)
XML_TYPE(TXMLZRKSelectedResource, TXMLNode, EXCHANGE_ZRKSelectedResource)

#define EXCHANGE_ZRKAppointmentResourceType(M) \
    M(Integer, ID)                             \
    M(Text, Name)
XML_TYPE(TXMLZRKAppointmentResourceType, TXMLNode, EXCHANGE_ZRKAppointmentResourceType)

#define EXCHANGE_ZRKAppointmentDetailType(M)              \
    M(Element, SelectedResource, TXMLZRKSelectedResource) \
    M(List, User, TXMLZRKUserType)                        \
    M(List, Resource, TXMLZRKAppointmentResourceType)     \
    M(List, Patient, TXMLPatient)                         \
    M(Text, LinkID)                                       \
    M(Text, ID)                                           \
    M(Integer, TypeCode)                                  \
    M(Text, StartTime)                                    \
    M(Text, EndTime)                                      \
    M(Text, PreferredDuration)                            \
    M(Boolean, AllDayEvent)                               \
    M(Text, DueAfterTime)                                 \
    M(Text, DueBeforeTime)                                \
    M(Text, Cause)                                        \
    M(Text, PlannedProcedures)                            \
    M(Boolean, Arrived)                                   \
    M(Boolean, Notified)                                  \
    M(Boolean, Private)                                   \
    M(List, DataRow, TXMLZRKDataRowType)
XML_TYPE(TXMLZRKAppointmentDetailType, TXMLNode, EXCHANGE_ZRKAppointmentDetailType)

#define EXCHANGE_ZRKAppointmentType(M) \
    M(Element, Unit, TXMLZRKUnitType)  \
    M(Text, SequenceID)                \
    M(Text, PrimaryAppointmentID)      \
    M(List, AppointmentDetail, TXMLZRKAppointmentDetailType)
XML_TYPE(TXMLZRKAppointmentType, TXMLNode, EXCHANGE_ZRKAppointmentType)

#define EXCHANGE_ZRKMessageType(M) \
    M(Text, Subject)               \
    M(Text, Text)                  \
    M(List, Receivers, TXMLZRKUserType)
XML_TYPE(TXMLZRKMessageType, TXMLNode, EXCHANGE_ZRKMessageType)

#define EXCHANGE_ZRKModuleDataExchange(M)           \
    M(Text, RequestIdent)                           \
    M(Integer, RequestModuleID)                     \
    M(Integer, SourceModuleID)                      \
    M(Text, Type)                                   \
    M(Element, Party, TXMLZRKPartyExchange)         \
    M(List, Users, TXMLZRKUserType)                 \
    M(List, Datarow, TXMLZRKDataRowType)            \
    M(Element, Appointment, TXMLZRKAppointmentType) \
    M(Element, Message, TXMLZRKMessageType)
XML_TYPE(TXMLZRKModuleDataExchange, TXMLNode, EXCHANGE_ZRKModuleDataExchange)

}

inline ModuleDataExchange::TXMLZRKModuleDataExchange NewZRKModuleDataExchange()
{
    return NewXMLRoot<ModuleDataExchange::TXMLZRKModuleDataExchange>("ZRKModuleDataExchange");
}

inline ModuleDataExchange::TXMLZRKModuleDataExchange GetZRKModuleDataExchange(const TXMLDocument &document)
{
    return GetXMLRoot<ModuleDataExchange::TXMLZRKModuleDataExchange>(document, "ZRKModuleDataExchange");
}
