#pragma once
#include "formats/xml/xmltype.h"

namespace ZRKMessage {

#define MESSAGE_DkArticle(M)   \
    M(Text, ArticleGroup)      \
    M(Text, ArticleNo)         \
    M(Text, InconvenienceCode) \
    M(Boolean, MainArticle)    \
    M(Text, Text)              \
    M(Text, DateTime)          \
    M(Single, Quantity)        \
    M(Text, Reimbursement)     \
    M(Text, Fee)               \
    M(Text, TaxPercentage)     \
    M(Text, FeeIncludingTax)   \
    M(Text, SpecialityType)    \
    M(Text, SpecialityNo)
XML_TYPE(TXMLDkArticle, TXMLNode, MESSAGE_DkArticle)

#define MESSAGE_ArticleCategory(M) \
    M(Text, Category)              \
    M(Integer, Count)
XML_TYPE(TXMLArticleCategory, TXMLNode, MESSAGE_ArticleCategory)

#define MESSAGE_Referral(M) \
    M(Text, Date)           \
    M(Text, Type)           \
    M(Text, AgreementNo)
XML_TYPE(TXMLReferral, TXMLNode, MESSAGE_Referral)

#define MESSAGE_BillPatient(M) \
    M(Text, CodeNumber)        \
    M(Text, Sex)               \
    M(Text, BirthDate)         \
    M(Text, FirstName)         \
    M(Text, SurName)           \
    M(Text, PatientGroup)      \
    M(Text, HealthInsuranceGroup)
XML_TYPE(TXMLBillPatient, TXMLNode, MESSAGE_BillPatient)

#define MESSAGE_DkBillType(M)                     \
    M(List, DkArticle, TXMLDkArticle)             \
    M(List, ArticleCategory, TXMLArticleCategory) \
    M(Text, BillNo)                               \
    M(Text, BillDate)                             \
    M(Text, InconvenienceCode)                    \
    M(Text, SpecialityType)                       \
    M(Text, SpecialityNo)                         \
    M(Text, StatisticValue)                       \
    M(Element, Referral, TXMLReferral)            \
    M(Element, BillPatient, TXMLBillPatient)
XML_TYPE(TXMLDkBillType, TXMLNode, MESSAGE_DkBillType)

#define MESSAGE_CollectiveBill(M) M(Text, CollectiveBillID)
XML_TYPE(TXMLCollectiveBill, TXMLNode, MESSAGE_CollectiveBill)

#define MESSAGE_DkAgreementType(M) \
    M(Text, AgreementName)         \
    M(Text, AgreementShortName)    \
    M(Text, AgreementNo)           \
    M(Text, PaymentNo)             \
    M(Text, AccountNo)             \
    M(Text, OrganizationType)      \
    M(Text, OrganizationNo)
XML_TYPE(TXMLDkAgreementType, TXMLNode, MESSAGE_DkAgreementType)

#define MESSAGE_ZRKEconomyDkCollectiveBill(M)      \
    M(List, Bill, TXMLDkBillType)                  \
    M(Element, CollectiveBill, TXMLCollectiveBill) \
    M(Element, Agreement, TXMLDkAgreementType)
XML_TYPE(TXMLZRKEconomyDkCollectiveBill, TXMLNode, MESSAGE_ZRKEconomyDkCollectiveBill)

#define MESSAGE_Invoice(M) \
    M(Text, InvoiceNo)     \
    M(Text, Created)       \
    M(Text, Date)          \
    M(Integer, Respite)
XML_TYPE(TXMLInvoice, TXMLNode, MESSAGE_Invoice)

#define MESSAGE_Organization_Reciever(M) \
    M(Text, OrgType)                     \
    M(Text, OrgNo)
XML_TYPE(TXMLOrganization_Reciever, TXMLNode, MESSAGE_Organization_Reciever)

#define MESSAGE_ZRKEconomyDkInvoice(M)         \
    M(Element, Bill, TXMLDkBillType)           \
    M(Element, Invoice, TXMLInvoice)           \
    M(Element, Agreement, TXMLDkAgreementType) \
    M(Text, RequisitionDate)                   \
    M(Text, RequisitionNumber)                 \
    M(Element, Organization_Reciever, TXMLOrganization_Reciever)
XML_TYPE(TXMLZRKEconomyDkInvoice, TXMLNode, MESSAGE_ZRKEconomyDkInvoice)

}
