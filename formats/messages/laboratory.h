#pragma once
#include "formats/messages/parties.h"

namespace ZRKMessage {

#define MESSAGE_LabCopyToType(M) \
    M(Text, Name)                \
    M(Text, Address1)            \
    M(Text, Address2)            \
    M(Text, Zipcode)             \
    M(Text, City)                \
    M(Text, Receiver)
XML_TYPE(TXMLLabCopyToType, TXMLNode, MESSAGE_LabCopyToType)

#define MESSAGE_AdditionalInfo(M) \
    M(Text, Name)                 \
    M(Text, Code)                 \
    M(Text, Value)
XML_TYPE(TXMLAdditionalInfo, TXMLNode, MESSAGE_AdditionalInfo)

#define MESSAGE_Analysis(M) \
    M(Text, Analysis)       \
    M(Text, AnalysisCode)   \
    M(Text, Specimen)       \
    M(Text, SpecimenCode)   \
    M(Text, Location)       \
    M(Text, LocationCode)
XML_TYPE(TXMLAnalysis, TXMLNode, MESSAGE_Analysis)

#define MESSAGE_ZRKLabOrder(M)                  \
    M(Text, Tag)                                \
    M(Text, Priority)                           \
    M(Text, Anamnesis)                          \
    M(List, Medication, TXMLLabMedicationType)  \
    M(List, CopyTo, TXMLLabCopyToType)          \
    M(Boolean, ContagiousBlood)                 \
    M(Boolean, Pregnant)                        \
    M(Text, ReferralComment)                    \
    M(Text, RequestedSampleTime)                \
    M(List, AdditionalInfo, TXMLAdditionalInfo) \
    M(List, Analysis, TXMLAnalysis)
XML_TYPE(TXMLZRKLabOrder, TXMLRefType, MESSAGE_ZRKLabOrder)

#define MESSAGE_Result(M)    \
    M(Text, Analysis)        \
    M(Text, Status)          \
    M(Text, Comment)         \
    M(Boolean, Pathological) \
    M(Text, AnalysisCode)    \
    M(Text, Value)           \
    M(Text, Unit)            \
    M(Text, Range)           \
    M(Text, Image)           \
    M(Text, Text)
XML_TYPE(TXMLResult, TXMLNode, MESSAGE_Result)

#define MESSAGE_Specimen(M) \
    M(Text, ReportedTime)   \
    M(Text, SampleTime)     \
    M(Text, Specimen)       \
    M(Text, Location)       \
    M(Text, Comment)        \
    M(List, Result, TXMLResult)
XML_TYPE(TXMLSpecimen, TXMLNode, MESSAGE_Specimen)

#define MESSAGE_ZRKLabResult(M)                \
    M(Text, Priority)                          \
    M(Text, Anamnesis)                         \
    M(List, Medication, TXMLLabMedicationType) \
    M(List, CopyTo, TXMLLabCopyToType)         \
    M(Text, Status)                            \
    M(Text, ObserversComment)                  \
    M(List, Specimen, TXMLSpecimen)
XML_TYPE(TXMLZRKLabResult, TXMLRefType, MESSAGE_ZRKLabResult)

}
