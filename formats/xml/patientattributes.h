#pragma once
#include "formats/xml/xmltype.h"

// One patient on his way between the patient search, the population register and the pages on which he is registered and edited.
// Reading a child creates it, so whoever must tell an absent element from an empty one asks HasChild first.
namespace PatientAttributes {

#define PATIENT_AddressType(M) \
    M(Text, CareOf)            \
    M(Text, Address1)          \
    M(Text, Address2)          \
    M(Text, ZipCode)           \
    M(Text, City)              \
    M(Text, Country)           \
    M(Text, State)             \
    M(Text, CityCode)          \
    M(Text, DistrictCode)      \
    M(Text, StateCode)         \
    M(Text, District)
XML_TYPE(TXMLAddressType, TXMLNode, PATIENT_AddressType)

#define PATIENT_Relative(M)              \
    M(Text, Name)                        \
    M(Text, BirthDate)                   \
    M(Text, CodeNumber)                  \
    M(Text, Profession)                  \
    M(Text, RelativeType)                \
    M(Element, Address, TXMLAddressType) \
    M(Text, PhoneNumber)                 \
    M(Text, MobilePhone)                 \
    M(Text, Email)                       \
    M(Text, WorkPhone)                   \
    M(Text, Language)                    \
    M(Text, DeceasedDate)                \
    M(Boolean, Deceased)                 \
    M(Text, BirthPlace)
XML_TYPE(TXMLRelative, TXMLNode, PATIENT_Relative)

#define PATIENT_Code(M) \
    M(Text, Name)       \
    M(Text, Value)
XML_TYPE(TXMLCode, TXMLNode, PATIENT_Code)

#define PATIENT_Patient(M)               \
    M(Text, Name)                        \
    M(Text, Title)                       \
    M(Text, CodeNumber)                  \
    M(Text, BirthDate)                   \
    M(Text, NameMark)                    \
    M(Text, Sex)                         \
    M(Text, PhoneNumber)                 \
    M(Text, MobilePhone)                 \
    M(Text, Email)                       \
    M(Text, WorkPhone)                   \
    M(Element, Address, TXMLAddressType) \
    M(Text, Nationality)                 \
    M(Text, Language)                    \
    M(Text, FamilyDoctorCodeSystem)      \
    M(Text, FamilyDoctorCode)            \
    M(Text, FamilyDoctorUnitCodeSystem)  \
    M(Text, FamilyDoctorUnitCode)        \
    M(Text, FamilyDoctorChanged)         \
    M(Text, FamilyDoctorStatus)          \
    M(Text, MartialStatus)               \
    M(Boolean, InterpreterNeeded)        \
    M(Text, Comment)                     \
    M(Text, DeceasedDate)                \
    M(Boolean, Deceased)                 \
    M(Text, Photo)                       \
    M(Text, BirthPlace)                  \
    M(List, Relative, TXMLRelative)      \
    M(List, Code, TXMLCode)
XML_TYPE(TXMLPatient, TXMLNode, PATIENT_Patient)

#define PATIENT_PatientAttributes(M) M(Element, Patient, TXMLPatient)
XML_TYPE(TXMLPatientAttributes, TXMLNode, PATIENT_PatientAttributes)

}

inline PatientAttributes::TXMLPatientAttributes NewPatientAttributes()
{
    return NewXMLRoot<PatientAttributes::TXMLPatientAttributes>("PatientAttributes");
}

inline PatientAttributes::TXMLPatientAttributes GetPatientAttributes(const TXMLDocument &document)
{
    return GetXMLRoot<PatientAttributes::TXMLPatientAttributes>(document, "PatientAttributes");
}
