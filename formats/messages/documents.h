#pragma once
#include "formats/messages/parties.h"

// Documents, radiology and referrals.
namespace ZRKMessage {

#define MESSAGE_ZRKDocumentType(M) \
    M(Text, DocName)               \
    M(Text, AnswerBefore)          \
    M(Text, Comment)               \
    M(Text, Type)                  \
    M(Boolean, TBConfirmed)        \
    M(Boolean, TBAnswered)         \
    M(List, Attachment, TXMLAttachment)
XML_TYPE(TXMLZRKDocumentType, TXMLRefType, MESSAGE_ZRKDocumentType)

#define MESSAGE_DiagnosisType(M) \
    M(Text, Code)                \
    M(Text, Name)
XML_TYPE(TXMLDiagnosisType, TXMLNode, MESSAGE_DiagnosisType)

#define MESSAGE_Creatinin(M) \
    M(Text, Value)           \
    M(Text, Unit)            \
    M(Text, Date)
XML_TYPE(TXMLCreatinin, TXMLNode, MESSAGE_Creatinin)

#define MESSAGE_PatientInfo(M) \
    M(Single, Length)          \
    M(Single, Weight)          \
    M(Boolean, Pregnant)       \
    M(Text, LastMenstruation)  \
    M(Element, Creatinin, TXMLCreatinin)
XML_TYPE(TXMLPatientInfo, TXMLNode, MESSAGE_PatientInfo)

#define MESSAGE_RequestedExamination(M) \
    M(Text, Name)                       \
    M(Text, Code)                       \
    M(Text, Location)
XML_TYPE(TXMLRequestedExamination, TXMLNode, MESSAGE_RequestedExamination)

#define MESSAGE_ZRKRadiologyOrder(M)           \
    M(Text, Anamnesis)                         \
    M(Text, PreviousExamination)               \
    M(Text, QuestionAtIssue)                   \
    M(Text, ReferralComment)                   \
    M(List, Diagnosis, TXMLDiagnosisType)      \
    M(List, Medication, TXMLLabMedicationType) \
    M(Boolean, Urgent)                         \
    M(Boolean, Images)                         \
    M(Boolean, PreliminaryAnswer)              \
    M(Element, PatientInfo, TXMLPatientInfo)   \
    M(Text, RequestedExaminationDate)          \
    M(List, RequestedExamination, TXMLRequestedExamination)
XML_TYPE(TXMLZRKRadiologyOrder, TXMLZRKDocumentType, MESSAGE_ZRKRadiologyOrder)

#define MESSAGE_Findings(M) \
    M(Text, Name)           \
    M(Text, Code)
XML_TYPE(TXMLFindings, TXMLNode, MESSAGE_Findings)

#define MESSAGE_Method(M) \
    M(Text, Name)         \
    M(Text, Code)         \
    M(List, Findings, TXMLFindings)
XML_TYPE(TXMLMethod, TXMLNode, MESSAGE_Method)

#define MESSAGE_PerformedExamination(M) \
    M(Text, Name)                       \
    M(Text, Code)                       \
    M(Text, Location)                   \
    M(Text, Date)                       \
    M(Text, Comment)                    \
    M(Text, ExamninationReference)      \
    M(List, Method, TXMLMethod)
XML_TYPE(TXMLPerformedExamination, TXMLNode, MESSAGE_PerformedExamination)

#define MESSAGE_ZRKRadiologyResult(M)                       \
    M(Text, Status)                                         \
    M(List, PerformedExamination, TXMLPerformedExamination) \
    M(Text, MedicalOpinion)
XML_TYPE(TXMLZRKRadiologyResult, TXMLZRKDocumentType, MESSAGE_ZRKRadiologyResult)

#define MESSAGE_ZRKGeneralReferral(M)     \
    M(Text, Anamnesis)                    \
    M(Text, PreviousExamination)          \
    M(Text, QuestionAtIssue)              \
    M(Text, ReferralComment)              \
    M(List, Diagnosis, TXMLDiagnosisType) \
    M(Boolean, Urgent)
XML_TYPE(TXMLZRKGeneralReferral, TXMLZRKDocumentType, MESSAGE_ZRKGeneralReferral)

#define MESSAGE_ZRKGeneralReferralAnswer(M) \
    M(Text, QuestionAtIssue)                \
    M(Text, Status)                         \
    M(Text, Answer)
XML_TYPE(TXMLZRKGeneralReferralAnswer, TXMLZRKDocumentType, MESSAGE_ZRKGeneralReferralAnswer)

}
