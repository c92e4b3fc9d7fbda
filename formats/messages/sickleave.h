#pragma once
#include "formats/messages/parties.h"

namespace ZRKMessage {

#define MESSAGE_DoctorCertificate(M) M(Boolean, SuspendedBySml)
XML_TYPE(TXMLDoctorCertificate, TXMLNode, MESSAGE_DoctorCertificate)

#define MESSAGE_DiagnosisOrSymptom(M) \
    M(Text, Description)              \
    M(Text, DiagnoseCode)
XML_TYPE(TXMLDiagnosisOrSymptom, TXMLNode, MESSAGE_DiagnosisOrSymptom)

#define MESSAGE_InformationBasedOn(M) \
    M(Text, PersonalContact)          \
    M(Text, PhoneContact)             \
    M(Text, JournalInformation)       \
    M(Text, Other)
XML_TYPE(TXMLInformationBasedOn, TXMLNode, MESSAGE_InformationBasedOn)

#define MESSAGE_Status(M)                 \
    M(Text, ObjectiveExaminationFindings) \
    M(Element, InformationBasedOn, TXMLInformationBasedOn)
XML_TYPE(TXMLStatus, TXMLNode, MESSAGE_Status)

#define MESSAGE_Measure(M) \
    M(Boolean, Checked)         \
    M(Text, Description)
XML_TYPE(TXMLPrescription, TXMLNode, MESSAGE_Measure)
XML_TYPE(TXMLAvoidWeight, TXMLNode, MESSAGE_Measure)
XML_TYPE(TXMLMeasureHealthCare, TXMLNode, MESSAGE_Measure)
XML_TYPE(TXMLMeasureOther, TXMLNode, MESSAGE_Measure)
XML_TYPE(TXMLOther, TXMLNode, MESSAGE_Measure)

#define MESSAGE_PlainMeasure(M) M(Boolean, Checked)
XML_TYPE(TXMLPolyclinicContact, TXMLNode, MESSAGE_PlainMeasure)
XML_TYPE(TXMLVisitWorkplace, TXMLNode, MESSAGE_PlainMeasure)

#define MESSAGE_Regulation(M)                            \
    M(Element, Prescription, TXMLPrescription)           \
    M(Element, PolyclinicContact, TXMLPolyclinicContact) \
    M(Element, AvoidWeight, TXMLAvoidWeight)             \
    M(Element, VisitWorkplace, TXMLVisitWorkplace)       \
    M(Element, MeasureHealthCare, TXMLMeasureHealthCare) \
    M(Element, MeasureOther, TXMLMeasureOther)           \
    M(Element, Other, TXMLOther)
XML_TYPE(TXMLRegulation, TXMLNode, MESSAGE_Regulation)

#define MESSAGE_Period(M) \
    M(Text, DateFrom)        \
    M(Text, DateTo)
XML_TYPE(TXMLPercent25, TXMLNode, MESSAGE_Period)
XML_TYPE(TXMLPercent50, TXMLNode, MESSAGE_Period)
XML_TYPE(TXMLPercent75, TXMLNode, MESSAGE_Period)
XML_TYPE(TXMLPercent100, TXMLNode, MESSAGE_Period)

#define MESSAGE_WorkCapacity(M)          \
    M(Element, Percent25, TXMLPercent25) \
    M(Element, Percent50, TXMLPercent50) \
    M(Element, Percent75, TXMLPercent75) \
    M(Element, Percent100, TXMLPercent100)
XML_TYPE(TXMLWorkCapacity, TXMLNode, MESSAGE_WorkCapacity)

#define MESSAGE_UsualWork(M) \
    M(Boolean, Checked)      \
    M(Text, TypeOfWork)
XML_TYPE(TXMLUsualWork, TXMLNode, MESSAGE_UsualWork)

#define MESSAGE_EstimatedWorkReduction(M)      \
    M(Element, WorkCapacity, TXMLWorkCapacity) \
    M(Element, UsualWork, TXMLUsualWork)       \
    M(Boolean, Unemployed)                     \
    M(Boolean, HomeWithChildren)
XML_TYPE(TXMLEstimatedWorkReduction, TXMLNode, MESSAGE_EstimatedWorkReduction)

#define MESSAGE_MedicalEstimation(M)                               \
    M(Element, DiagnosisOrSymptom, TXMLDiagnosisOrSymptom)         \
    M(Text, Anamnesis)                                             \
    M(Element, Status, TXMLStatus)                                 \
    M(Text, LimitationOfCapacity)                                  \
    M(Element, Regulation, TXMLRegulation)                         \
    M(Text, Rehabilitation)                                        \
    M(Element, EstimatedWorkReduction, TXMLEstimatedWorkReduction) \
    M(Text, WorkReductionExtend)                                   \
    M(Text, Prognosis)                                             \
    M(Text, OtherTransportMode)                                    \
    M(Text, WishContactWithFK)                                     \
    M(Text, WishContactWithOHC)                                    \
    M(Text, OtherInformation)
XML_TYPE(TXMLMedicalEstimation, TXMLNode, MESSAGE_MedicalEstimation)

#define MESSAGE_Date(M) M(TextAttribute, format)
XML_TYPE(TXMLDate, TXMLNode, MESSAGE_Date)

#define MESSAGE_Signature(M)   \
    M(Element, Date, TXMLDate) \
    M(Text, Signature)         \
    M(Text, UnitNameAddressPhone)
XML_TYPE(TXMLSignature, TXMLNode, MESSAGE_Signature)

#define MESSAGE_ZRKSickLeaveSv(M)                        \
    M(Element, DoctorCertificate, TXMLDoctorCertificate) \
    M(Element, MedicalEstimation, TXMLMedicalEstimation) \
    M(Element, Signature, TXMLSignature)
XML_TYPE(TXMLZRKSickLeaveSv, TXMLRefType, MESSAGE_ZRKSickLeaveSv)

}
