#pragma once
#include "formats/xml/xmltype.h"

// The Swedish sick-leave certificate as it is stored. Dates are texts in the short form of the workstation that wrote them.
namespace SickList2007 {

#define SICKLIST_Diagnos(M) \
    M(TextAttribute, nr)    \
    M(Text, text)
XML_TYPE(TXMLDiagnos, TXMLNode, SICKLIST_Diagnos)

#define SICKLIST_Uppgifterbaseras(M) \
    M(Text, personligkontakt)        \
    M(Text, telefonkontakt)          \
    M(Text, journaluppgifter)        \
    M(Text, annat)
XML_TYPE(TXMLUppgifterbaseras, TXMLNode, SICKLIST_Uppgifterbaseras)

#define SICKLIST_Status(M) \
    M(Text, text)          \
    M(Element, uppgifterbaseras, TXMLUppgifterbaseras)
XML_TYPE(TXMLStatus, TXMLNode, SICKLIST_Status)

#define SICKLIST_Atgard(M)    \
    M(ByteAttribute, checked) \
    M(Text, text)
XML_TYPE(TXMLAtgard, TXMLNode, SICKLIST_Atgard)

#define SICKLIST_Foreskrift(M)                 \
    M(Element, foljaordination, TXMLAtgard)    \
    M(Element, polikliniskkontakt, TXMLAtgard) \
    M(Element, undvikabelastning, TXMLAtgard)  \
    M(Element, besokaarbetsplats, TXMLAtgard)  \
    M(Element, atgardsjukvard, TXMLAtgard)     \
    M(Element, atgardannan, TXMLAtgard)        \
    M(Element, ovrigt, TXMLAtgard)
XML_TYPE(TXMLForeskrift, TXMLNode, SICKLIST_Foreskrift)

#define SICKLIST_Nedsatt(M)    \
    M(TextAttribute, datefrom) \
    M(TextAttribute, datetom)
XML_TYPE(TXMLNedsatt, TXMLNode, SICKLIST_Nedsatt)

#define SICKLIST_Formaga(M)            \
    M(Element, nedsatt25, TXMLNedsatt) \
    M(Element, nedsatt50, TXMLNedsatt) \
    M(Element, nedsatt75, TXMLNedsatt) \
    M(Element, nedsatt100, TXMLNedsatt)
XML_TYPE(TXMLFormaga, TXMLNode, SICKLIST_Formaga)

#define SICKLIST_Medbed(M) \
    M(Byte, arbetsstatus)  \
    M(Text, text)          \
    M(Element, formaga, TXMLFormaga)
XML_TYPE(TXMLMedbed, TXMLNode, SICKLIST_Medbed)

#define SICKLIST_Sicklist_2007(M)          \
    M(Byte, sml)                           \
    M(Element, diagnos, TXMLDiagnos)       \
    M(Text, anamnes)                       \
    M(Element, status, TXMLStatus)         \
    M(Text, begransning)                   \
    M(Element, foreskrift, TXMLForeskrift) \
    M(Byte, rehab)                         \
    M(Element, medbed, TXMLMedbed)         \
    M(Text, workcapacity)                  \
    M(Byte, prognos)                       \
    M(Byte, resor)                         \
    M(Byte, kontakt)                       \
    M(Text, ovrigt)                        \
    M(Byte, companyhealthcare)             \
    M(Text, xslversion)
XML_TYPE(TXMLSicklist_2007, TXMLNode, SICKLIST_Sicklist_2007)

inline TXMLSicklist_2007 NewSicklist_2007() { return NewXMLRoot<TXMLSicklist_2007>("sicklist_2007"); }
inline TXMLSicklist_2007 GetSicklist_2007(const TXMLDocument &document) { return GetXMLRoot<TXMLSicklist_2007>(document, "sicklist_2007"); }
}

// The form before 2007 is only read. It has the same items but "workcapacity", and some that nobody interprets.
namespace SickListOlder {

using SickList2007::TXMLSicklist_2007;

#define SICKLIST_Sicklist(M) M(Byte, avstamning)
XML_TYPE(TXMLSicklist, TXMLSicklist_2007, SICKLIST_Sicklist)

inline TXMLSicklist GetSicklist(const TXMLDocument &document) { return GetXMLRoot<TXMLSicklist>(document, "sicklist"); }
}
