#pragma once
#include "formats/xml/xmltype.h"

// A radiology result as it is kept in an attachment ("~R2"). The body of the message of the same name is another type.
namespace RadiologyResult {

#define RADIOLOGYRESULT_Findings(M) \
    M(Text, Name)                   \
    M(Text, Code)
XML_TYPE(TXMLFindings, TXMLNode, RADIOLOGYRESULT_Findings)

#define RADIOLOGYRESULT_Method(M)   \
    M(Text, Name)                   \
    M(Text, Code)                   \
    M(List, Findings, TXMLFindings)
XML_TYPE(TXMLMethod, TXMLNode, RADIOLOGYRESULT_Method)

#define RADIOLOGYRESULT_PerformedExamination(M) \
    M(Text, Name)                               \
    M(Text, Code)                               \
    M(Text, Location)                           \
    M(Text, Date)                               \
    M(Text, Comment)                            \
    M(Text, ExamninationReference)              \
    M(List, Method, TXMLMethod)
XML_TYPE(TXMLPerformedExamination, TXMLNode, RADIOLOGYRESULT_PerformedExamination)

#define RADIOLOGYRESULT_ZRKRadiologyResultType(M)           \
    M(Text, Status)                                         \
    M(List, PerformedExamination, TXMLPerformedExamination) \
    M(Text, MedicalOpinion)
XML_TYPE(TXMLZRKRadiologyResultType, TXMLNode, RADIOLOGYRESULT_ZRKRadiologyResultType)

}

inline RadiologyResult::TXMLZRKRadiologyResultType NewZRKRadiologyResult()
{
    return NewXMLRoot<RadiologyResult::TXMLZRKRadiologyResultType>("ZRKRadiologyResult");
}

inline RadiologyResult::TXMLZRKRadiologyResultType GetZRKRadiologyResult(const TXMLDocument &document)
{
    return GetXMLRoot<RadiologyResult::TXMLZRKRadiologyResultType>(document, "ZRKRadiologyResult");
}
