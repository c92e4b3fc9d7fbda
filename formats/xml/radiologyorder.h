#pragma once
#include "formats/xml/xmltype.h"

// A radiology order as it is kept in an attachment ("~R1"). The body of the message of the same name is another type.
// Dates of medication, menstruation and creatinine are yyyy-mm-dd.
namespace RadiologyOrder {

#define RADIOLOGYORDER_Diagnosis(M) \
    M(Text, Code)                   \
    M(Text, Name)
XML_TYPE(TXMLDiagnosis, TXMLNode, RADIOLOGYORDER_Diagnosis)

#define RADIOLOGYORDER_Medication(M) \
    M(Text, Medication)              \
    M(Text, Doasage)                 \
    M(Text, StartDate)               \
    M(Text, EndDate)
XML_TYPE(TXMLMedication, TXMLNode, RADIOLOGYORDER_Medication)

#define RADIOLOGYORDER_Creatinin(M) \
    M(Text, Value)                  \
    M(Text, Unit)                   \
    M(Text, Date)
XML_TYPE(TXMLCreatinin, TXMLNode, RADIOLOGYORDER_Creatinin)

#define RADIOLOGYORDER_PatientInfo(M)    \
    M(Single, Length)                    \
    M(Single, Weight)                    \
    M(Boolean, Pregnant)                 \
    M(Text, LastMenstruation)            \
    M(Element, Creatinin, TXMLCreatinin)
XML_TYPE(TXMLPatientInfo, TXMLNode, RADIOLOGYORDER_PatientInfo)

#define RADIOLOGYORDER_RequestedExamination(M) \
    M(Text, Name)                              \
    M(Text, Code)                              \
    M(Text, Location)                          \
    M(Boolean, RequestedLocation)              \
    M(Boolean, RequestedCreatinin)             \
    M(Boolean, RequestedMeasure)               \
    M(Integer, MaxCreatininAge)
XML_TYPE(TXMLRequestedExamination, TXMLNode, RADIOLOGYORDER_RequestedExamination)

#define RADIOLOGYORDER_RadiologyOrder(M)                    \
    M(Integer, CatID)                                       \
    M(Text, Anamnesis)                                      \
    M(Text, PreviousExamination)                            \
    M(Text, QuestionAtIssue)                                \
    M(Text, ReferralComment)                                \
    M(List, Diagnosis, TXMLDiagnosis)                       \
    M(List, Medication, TXMLMedication)                     \
    M(Boolean, Urgent)                                      \
    M(Boolean, Images)                                      \
    M(Boolean, PreliminaryAnswer)                           \
    M(Element, PatientInfo, TXMLPatientInfo)                \
    M(Text, RequestedExaminationDate)                       \
    M(List, RequestedExamination, TXMLRequestedExamination)
XML_TYPE(TXMLRadiologyOrder, TXMLNode, RADIOLOGYORDER_RadiologyOrder)

}

inline RadiologyOrder::TXMLRadiologyOrder NewZRKRadiologyOrder()
{
    return NewXMLRoot<RadiologyOrder::TXMLRadiologyOrder>("ZRKRadiologyOrder");
}

inline RadiologyOrder::TXMLRadiologyOrder GetZRKRadiologyOrder(const TXMLDocument &document)
{
    return GetXMLRoot<RadiologyOrder::TXMLRadiologyOrder>(document, "ZRKRadiologyOrder");
}
