#pragma once
#include "formats/xml/xmltype.h"

// One reading of a Danish health insurance card, as the reader's program tells it.
#define CARDREADER_CardReaderDk(M) \
    M(Text, CodeNumber)            \
    M(Text, Name)                  \
    M(Text, LastName)              \
    M(Text, Address)               \
    M(Integer, CityCodePatient)    \
    M(Text, ZipCode)               \
    M(Integer, StateCode)          \
    M(Text, CardType)              \
    M(Text, CountryCode)           \
    M(Text, Usage)                 \
    M(Text, Issuer)                \
    M(Text, InsuranceID)           \
    M(Text, AgreementNr)           \
    M(Integer, CityCode)           \
    M(Text, ValidFrom)             \
    M(Text, CardRegistered)
XML_TYPE(TXMLCardReaderDk, TXMLNode, CARDREADER_CardReaderDk)

inline TXMLCardReaderDk GetCardReaderDk(const QString &text)
{
    return GetXMLRoot<TXMLCardReaderDk>(LoadXMLText(text), "CardReaderDk");
}

// The external command that hands a card to the client. That language counts brackets and ends a document at a word in braces, so
// these travel as character references; the card is written anew, because a reference means nothing in a CDATA section.
inline QString CardReaderCommand(const TXMLCardReaderDk &card)
{
    const auto plain = NewXMLRoot<TXMLCardReaderDk>("CardReaderDk");
    for (const TXMLNode node : card.ChildNodes())
        if (node.IsElement())
            plain.Child(node.NodeName()).SetNodeText(node.NodeText());
    return "[CARDREADER;{BDATA}" + plain.XML().replace('[', "&#91;").replace(']', "&#93;").replace('{', "&#123;") + "{EDATA}]";
}
