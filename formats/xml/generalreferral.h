#pragma once
#include "formats/xml/xmltype.h"

// A referral ("~G1") and its answer ("~G2") as they are kept in attachments. The bodies of the messages of the same names are other types.
namespace GeneralReferral {

#define GENERALREFERRAL_Diagnosis(M) \
    M(Text, Code)                    \
    M(Text, Name)
XML_TYPE(TXMLDiagnosis, TXMLNode, GENERALREFERRAL_Diagnosis)

#define GENERALREFERRAL_ZRKGeneralReferral(M) \
    M(Text, Anamnesis)                        \
    M(Text, PreviousExamination)              \
    M(Text, QuestionAtIssue)                  \
    M(Text, ReferralComment)                  \
    M(List, Diagnosis, TXMLDiagnosis)         \
    M(Boolean, Urgent)
XML_TYPE(TXMLZRKGeneralReferral, TXMLNode, GENERALREFERRAL_ZRKGeneralReferral)

#define GENERALREFERRAL_ZRKGeneralReferralAnswer(M) \
    M(Text, QuestionAtIssue)                        \
    M(Text, Status)                                 \
    M(Text, Answer)
XML_TYPE(TXMLZRKGeneralReferralAnswer, TXMLNode, GENERALREFERRAL_ZRKGeneralReferralAnswer)

}

inline GeneralReferral::TXMLZRKGeneralReferral NewZRKGeneralReferral()
{
    return NewXMLRoot<GeneralReferral::TXMLZRKGeneralReferral>("ZRKGeneralReferral");
}

inline GeneralReferral::TXMLZRKGeneralReferral GetZRKGeneralReferral(const TXMLDocument &document)
{
    return GetXMLRoot<GeneralReferral::TXMLZRKGeneralReferral>(document, "ZRKGeneralReferral");
}

inline GeneralReferral::TXMLZRKGeneralReferralAnswer NewZRKGeneralReferralAnswer()
{
    return NewXMLRoot<GeneralReferral::TXMLZRKGeneralReferralAnswer>("ZRKGeneralReferralAnswer");
}

inline GeneralReferral::TXMLZRKGeneralReferralAnswer GetZRKGeneralReferralAnswer(const TXMLDocument &document)
{
    return GetXMLRoot<GeneralReferral::TXMLZRKGeneralReferralAnswer>(document, "ZRKGeneralReferralAnswer");
}
