#pragma once
#include "formats/messages/parties.h"

// Receipts, reminders and what clinics tell each other about themselves and their patients.
namespace ZRKMessage {

#define MESSAGE_ZRKReceipt(M) \
    M(Boolean, Error)         \
    M(Text, OrgMessageID)     \
    M(Text, Comment)
XML_TYPE(TXMLZRKReceipt, TXMLRefType, MESSAGE_ZRKReceipt)

#define MESSAGE_AddPatient(M) \
    M(Text, PatientID)        \
    M(Text, UnitID)
XML_TYPE(TXMLAddPatient, TXMLNode, MESSAGE_AddPatient)

#define MESSAGE_ZRKAppointmentReminder(M) \
    M(Text, ID)                           \
    M(Text, Function)                     \
    M(Text, PhoneNumber)                  \
    M(Text, NotificationDate)             \
    M(Text, AppointmentDate)              \
    M(Text, SMS)
XML_TYPE(TXMLZRKAppointmentReminder, TXMLNode, MESSAGE_ZRKAppointmentReminder)

#define MESSAGE_Service(M) \
    M(Text, Action)        \
    M(Text, ZRKMessageType)
XML_TYPE(TXMLService, TXMLNode, MESSAGE_Service)

#define MESSAGE_ServiceAddress(M)       \
    M(Element, Address, TXMLSystemType) \
    M(List, Service, TXMLService)
XML_TYPE(TXMLServiceAddress, TXMLNode, MESSAGE_ServiceAddress)

#define MESSAGE_ZRKAddress(M) M(Items, ServiceAddress, TXMLServiceAddress)
XML_TYPE(TXMLZRKAddress, TXMLNode, MESSAGE_ZRKAddress)

#define MESSAGE_ZRKAuthentTicket(M) M(Text, AuthentTicket)
XML_TYPE(TXMLZRKAuthentTicket, TXMLNode, MESSAGE_ZRKAuthentTicket)

#define MESSAGE_ZRKCasebook(M) M(Text, Data)
XML_TYPE(TXMLZRKCasebook, TXMLNode, MESSAGE_ZRKCasebook)

#define MESSAGE_ZRKTalonLvReport(M) M(Text, Data)
XML_TYPE(TXMLZRKTalonLvReport, TXMLNode, MESSAGE_ZRKTalonLvReport)

#define MESSAGE_ZRKSMS(M) \
    M(Text, ID)           \
    M(Text, SMS)          \
    M(Text, PhoneNumber)
XML_TYPE(TXMLZRKSMS, TXMLNode, MESSAGE_ZRKSMS)

#define MESSAGE_ZRKReport(M) \
    M(Text, ReportName)      \
    M(Text, ReportType)      \
    M(Text, ReportData)
XML_TYPE(TXMLZRKReport, TXMLNode, MESSAGE_ZRKReport)

#define MESSAGE_CPSPatient(M) M(TextItems, PatientID)
XML_TYPE(TXMLCPSPatient, TXMLNode, MESSAGE_CPSPatient)

#define MESSAGE_PatientIndex(M) \
    M(Text, FromDate)           \
    M(Text, ToDate)             \
    M(Element, CPSPatient, TXMLCPSPatient)
XML_TYPE(TXMLPatientIndex, TXMLNode, MESSAGE_PatientIndex)

#define MESSAGE_ZRKPatientOverview(M) M(Element, PatientIndex, TXMLPatientIndex)
XML_TYPE(TXMLZRKPatientOverview, TXMLNode, MESSAGE_ZRKPatientOverview)

#define MESSAGE_CPSAddPatient(M) M(Items, AddPatient, TXMLAddPatient)
XML_TYPE(TXMLCPSAddPatient, TXMLNode, MESSAGE_CPSAddPatient)

}
