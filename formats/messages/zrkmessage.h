#pragma once
#include "formats/messages/danishbills.h"
#include "formats/messages/laboratory.h"
#include "formats/messages/prescriptions.h"
#include "formats/messages/services.h"
#include "formats/messages/sickleave.h"
#include "formats/messages/webplanner.h"

// One electronic message: who sends it to whom, about which patient, and the body of its type.
namespace ZRKMessage {

#define MESSAGE_Message(M)        \
    M(TextAttribute, ID)          \
    M(TextAttribute, Type)        \
    M(TextAttribute, TypeVersion) \
    M(BooleanAttribute, Aperak)   \
    M(TextAttribute, Created)
XML_TYPE(TXMLMessage, TXMLNode, MESSAGE_Message)

#define MESSAGE_FromSystem(M) M(Element, Software, TXMLSoftware)
XML_TYPE(TXMLFromSystem, TXMLSystemType, MESSAGE_FromSystem)

#define MESSAGE_Envelope(M)                \
    M(Element, Message, TXMLMessage)       \
    M(Element, FromSystem, TXMLFromSystem) \
    M(Element, ToSystem, TXMLSystemType)
XML_TYPE(TXMLEnvelope, TXMLNode, MESSAGE_Envelope)

#define MESSAGE_Header(M)                         \
    M(Element, Patient, TXMLPatient)              \
    M(Element, Sender, TXMLCommunicationPartType) \
    M(Element, Receiver, TXMLCommunicationPartType)
XML_TYPE(TXMLHeader, TXMLNode, MESSAGE_Header)

#define MESSAGE_Body(M)                                                    \
    M(Element, ZRKReceipt, TXMLZRKReceipt)                                 \
    M(Element, ZRKDocument, TXMLZRKDocumentType)                           \
    M(Element, ZRKLabOrder, TXMLZRKLabOrder)                               \
    M(Element, ZRKLabResult, TXMLZRKLabResult)                             \
    M(Element, CPSAddPatient, TXMLCPSAddPatient)                           \
    M(Element, ZRKAppointmentReminder, TXMLZRKAppointmentReminder)         \
    M(Element, ZRKPrescriptionSv, TXMLZRKPrescriptionSv)                   \
    M(Element, ZRKSickLeaveSv, TXMLZRKSickLeaveSv)                         \
    M(Element, ZRKPrescriptionDk, TXMLZRKPrescriptionDk)                   \
    M(Element, ZRKAddress, TXMLZRKAddress)                                 \
    M(Element, ZRKEconomyDkCollectiveBill, TXMLZRKEconomyDkCollectiveBill) \
    M(Element, ZRKEconomyDkInvoice, TXMLZRKEconomyDkInvoice)               \
    M(Element, ZRKRadiologyOrder, TXMLZRKRadiologyOrder)                   \
    M(Element, ZRKRadiologyResult, TXMLZRKRadiologyResult)                 \
    M(Element, ZRKAuthentTicket, TXMLZRKAuthentTicket)                     \
    M(Element, ZRKCasebook, TXMLZRKCasebook)                               \
    M(Element, ZRKGeneralReferral, TXMLZRKGeneralReferral)                 \
    M(Element, ZRKGeneralReferralAnswer, TXMLZRKGeneralReferralAnswer)     \
    M(Element, ZRKTalonLvReport, TXMLZRKTalonLvReport)                     \
    M(Element, ZRKPrescriptionInt, TXMLZRKPrescriptionInt)                 \
    M(Element, ZRKWebPlanner, TXMLZRKWebPlanner)                           \
    M(Element, ZRKSMS, TXMLZRKSMS)                                         \
    M(Element, ZRKReport, TXMLZRKReport)                                   \
    M(Element, ZRKPatientOverview, TXMLZRKPatientOverview)
XML_TYPE(TXMLBody, TXMLNode, MESSAGE_Body)

#define MESSAGE_ZRKMessage(M)          \
    M(Element, Envelope, TXMLEnvelope) \
    M(Element, Header, TXMLHeader)     \
    M(Element, Body, TXMLBody)
XML_TYPE(TXMLZRKMessage, TXMLNode, MESSAGE_ZRKMessage)

}

inline ZRKMessage::TXMLZRKMessage NewZRKMessage()
{
    return NewXMLRoot<ZRKMessage::TXMLZRKMessage>("ZRKMessage");
}

inline ZRKMessage::TXMLZRKMessage GetZRKMessage(const TXMLDocument &document)
{
    return GetXMLRoot<ZRKMessage::TXMLZRKMessage>(document, "ZRKMessage");
}
