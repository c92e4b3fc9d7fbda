#pragma once
#include "formats/xml/xmltype.h"

// A claim basis as the funder gets it. It is written and never read.
namespace EcClaimBasisXML {

#define ECCLAIMBASIS_Claims(M)              \
    M(Integer, ClaimID)                     \
    M(Text, CareProvider)                   \
    M(Text, Specialty)                      \
    M(Text, ArticleCode)                    \
    M(Text, ArticleName)                    \
    M(Integer, Version)                     \
    M(Integer, ReimbursementLevel)          \
    M(Double, ReimbursementAckumulated)     \
    M(Double, ReimbursementNotAckumulated)  \
    M(Double, Fee)                          \
    M(Double, Claim)                        \
    M(Double, Units)                        \
    M(Text, PaymentDate)                    \
    M(Integer, PaymentNumber)               \
    M(Text, PatientName)                    \
    M(Text, PatientCodeNumber)              \
    M(Text, CreatedDate)                    \
    M(Text, DiagnosisCode)
XML_TYPE(TXMLClaims, TXMLNode, ECCLAIMBASIS_Claims)

#define ECCLAIMBASIS_Root(M)        \
    M(Integer, EcClaimBasisID)      \
    M(Text, CreatedDate)            \
    M(Text, AgreementName)          \
    M(Integer, AgreementID)         \
    M(Text, AgreementCode)          \
    M(Text, ResponsibleForFunding)  \
    M(List, Claims, TXMLClaims)
XML_TYPE(TXMLECCLAIM_BASIS, TXMLNode, ECCLAIMBASIS_Root)

}

inline EcClaimBasisXML::TXMLECCLAIM_BASIS NewECCLAIM_BASIS()
{
    return NewXMLRoot<EcClaimBasisXML::TXMLECCLAIM_BASIS>("ECCLAIM_BASIS");
}
