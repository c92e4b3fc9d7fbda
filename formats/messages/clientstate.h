#pragma once
#include "formats/xml/xmltype.h"

// What the client is doing, for the integration server. It holds the session ticket, so its text must reach no log and no window.
namespace ZRKDeInsXML {

#define STATE_USER(M)   \
    M(Text, NAME)       \
    M(Text, CODENUMBER) \
    M(Integer, ID)      \
    M(Text, ADMINLEVEL) \
    M(Text, LOGINNAME)
XML_TYPE(TXMLUSER, TXMLNode, STATE_USER)

#define STATE_MESSAGE(M) \
    M(Text, DATE)        \
    M(Text, TIME)
XML_TYPE(TXMLMESSAGE, TXMLNode, STATE_MESSAGE)

#define STATE_SOFTWARE(M) \
    M(Text, VERSION)      \
    M(Text, NAME)         \
    M(Text, EXENAME)
XML_TYPE(TXMLSOFTWARE, TXMLNode, STATE_SOFTWARE)

#define STATE_UNIT_(M) M(Integer, ID)
XML_TYPE(TXMLUNIT_, TXMLNode, STATE_UNIT_)

#define STATE_CUSTOMER(M) \
    M(Text, NAME)         \
    M(Text, ID)
XML_TYPE(TXMLCUSTOMER, TXMLNode, STATE_CUSTOMER)

#define STATE_HEAD(M)                  \
    M(Text, ZRKSTATUS)                 \
    M(Text, TICKET)                    \
    M(Text, FACADE)                    \
    M(Element, USER, TXMLUSER)         \
    M(Element, MESSAGE, TXMLMESSAGE)   \
    M(Element, SOFTWARE, TXMLSOFTWARE) \
    M(Element, UNIT, TXMLUNIT_)        \
    M(Element, CUSTOMER, TXMLCUSTOMER)
XML_TYPE(TXMLHEAD, TXMLNode, STATE_HEAD)

#define STATE_JOURNAL(M) \
    M(Integer, ID)       \
    M(Text, NAME)        \
    M(Text, STATUS)      \
    M(Boolean, ALLOWNEW) \
    M(Boolean, ALLOWEDIT)
XML_TYPE(TXMLJOURNAL, TXMLNode, STATE_JOURNAL)

#define STATE_CARELIABLE(M) \
    M(Text, NAME)           \
    M(Text, CODENUMBER)     \
    M(Integer, ID)
XML_TYPE(TXMLCARELIABLE, TXMLNode, STATE_CARELIABLE)

#define STATE_CODENUMBER(M) \
    M(Text, TYPE)           \
    M(Text, VALUE)
XML_TYPE(TXMLCODENUMBER, TXMLNode, STATE_CODENUMBER)

#define STATE_PATIENT(M)                   \
    M(Text, NAME)                          \
    M(Element, CODENUMBER, TXMLCODENUMBER) \
    M(Text, BIRTHDATE)                     \
    M(Integer, ID)                         \
    M(Text, SEX)
XML_TYPE(TXMLPATIENT, TXMLNode, STATE_PATIENT)

#define STATE_PARTY(M)                     \
    M(TextAttribute, type)                 \
    M(Element, JOURNAL, TXMLJOURNAL)       \
    M(Element, CARELIABLE, TXMLCARELIABLE) \
    M(Element, PATIENT, TXMLPATIENT)
XML_TYPE(TXMLPARTY, TXMLNode, STATE_PARTY)

#define STATE_ZRKINSCOMDOC(M)  \
    M(Text, DOCVER)            \
    M(Element, HEAD, TXMLHEAD) \
    M(Element, PARTY, TXMLPARTY)
XML_TYPE(TXMLZRKINSCOMDOC, TXMLNode, STATE_ZRKINSCOMDOC)

}

inline ZRKDeInsXML::TXMLZRKINSCOMDOC NewZRKINSCOMDOC()
{
    return NewXMLRoot<ZRKDeInsXML::TXMLZRKINSCOMDOC>("ZRKINSCOMDOC");
}

inline ZRKDeInsXML::TXMLZRKINSCOMDOC GetZRKINSCOMDOC(const TXMLDocument &document)
{
    return GetXMLRoot<ZRKDeInsXML::TXMLZRKINSCOMDOC>(document, "ZRKINSCOMDOC");
}
