#pragma once
#include "formats/xml/xmltype.h"

// The Talons that the Latvian health agency gets. Its names are the agency's, also "insurerer_code".
namespace TalonXML {

#define TALON_Provider_data(M)                  \
    M(Text, provider_doctor_person_code)        \
    M(Text, provider_doctor_speciality_code)    \
    M(Text, provider_institution_code)          \
    M(Text, provider_structural_unit_type)
XML_TYPE(TXMLProvider_data, TXMLNode, TALON_Provider_data)

#define TALON_Patient_groups(M) M(TextItems, patient_group_code)
XML_TYPE(TXMLPatient_groups, TXMLNode, TALON_Patient_groups)

#define TALON_Patient_data(M)                       \
    M(Text, patient_name)                           \
    M(Text, patient_surname)                        \
    M(Text, patient_person_code)                    \
    M(Text, patient_sex_code)                       \
    M(Text, patient_country_code)                   \
    M(Text, patient_address)                        \
    M(Element, patient_groups, TXMLPatient_groups)  \
    M(Text, patient_atvk_code)                      \
    M(Text, patient_id_number)
XML_TYPE(TXMLPatient_data, TXMLNode, TALON_Patient_data)

#define TALON_Diagnosis_code(M) \
    M(TextAttribute, type)      \
    M(BooleanAttribute, complication)
XML_TYPE(TXMLDiagnosis_code, TXMLNode, TALON_Diagnosis_code)

#define TALON_Diagnosis(M) M(Items, diagnosis_code, TXMLDiagnosis_code)
XML_TYPE(TXMLDiagnosis, TXMLNode, TALON_Diagnosis)

#define TALON_Sender_data(M)                \
    M(Text, sender_doctor_person_code)      \
    M(Text, sender_doctor_speciality_code)  \
    M(Text, sender_institution_code)        \
    M(Text, sent_date)
XML_TYPE(TXMLSender_data, TXMLNode, TALON_Sender_data)

#define TALON_Visits(M)                     \
    M(Integer, institution_all)             \
    M(Integer, institution_primary)         \
    M(Integer, home_by_patient_all)         \
    M(Integer, home_by_patient_primary)     \
    M(Integer, home_by_doctor_all)          \
    M(Integer, home_by_doctor_primary)
XML_TYPE(TXMLVisits, TXMLNode, TALON_Visits)

#define TALON_Manipulation_code(M) M(IntegerAttribute, count)
XML_TYPE(TXMLManipulation_code, TXMLNode, TALON_Manipulation_code)

#define TALON_Manipulations_list(M) M(Items, manipulation_code, TXMLManipulation_code)
XML_TYPE(TXMLManipulations_list, TXMLNode, TALON_Manipulations_list)

#define TALON_Accounting_document(M)                        \
    M(Text, talon_series)                                   \
    M(Text, talon_number)                                   \
    M(Text, start_date)                                     \
    M(Text, end_date)                                       \
    M(Text, payer_code)                                     \
    M(Text, insurerer_code)                                 \
    M(Element, provider_data, TXMLProvider_data)            \
    M(Element, patient_data, TXMLPatient_data)              \
    M(Element, diagnosis, TXMLDiagnosis)                    \
    M(Element, sender_data, TXMLSender_data)                \
    M(Text, episode_type)                                   \
    M(Text, assistance_type)                                \
    M(Element, visits, TXMLVisits)                          \
    M(Text, forward_type)                                   \
    M(Element, manipulations_list, TXMLManipulations_list)  \
    M(Text, substitute_person_code)
XML_TYPE(TXMLAccounting_document, TXMLNode, TALON_Accounting_document)

#define TALON_Accounting_documents_list(M) M(Items, accounting_document, TXMLAccounting_document)
XML_TYPE(TXMLAccounting_documents_list, TXMLNode, TALON_Accounting_documents_list)

}

inline TalonXML::TXMLAccounting_documents_list NewAccountingDocumentsList(const QString &agencyHost)
{
    const auto list = NewXMLRoot<TalonXML::TXMLAccounting_documents_list>("accounting_documents_list");
    const QString agency = "http://" + agencyHost + "/apans_import";
    list.OwnerDocument().SetEncoding("UTF-8");
    list.SetAttribute("xmlns", agency);
    list.SetAttribute("xmlns:xsi", "http://www.w3.org/2001/XMLSchema-instance");
    list.SetAttribute("xsi:schemaLocation", agency + "/apans_import.xsd");
    return list;
}
