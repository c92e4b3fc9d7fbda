#pragma once
#include "formats/xml/xmltype.h"

namespace ZRKData {

#define DATA_EDkArticle(M)       \
    M(Integer, ArticleNr)        \
    M(Text, InconvenienceCode)   \
    M(Text, SpecialityType)      \
    M(Text, SpecialityNr)        \
    M(Text, MainArticle)         \
    M(Text, ArticleGroup)        \
    M(Text, PatientFee)          \
    M(Text, ReimbursementBase)   \
    M(Integer, TaxPercentage)    \
    M(Text, ReimbursementFactor) \
    M(Text, Local)               \
    M(Text, ArticleCategory)     \
    M(Text, PatientCardCategory)
XML_TYPE(TXMLEDkArticle, TXMLNode, DATA_EDkArticle)

#define DATA_RegEDkArticles(M) M(Items, EDkArticle, TXMLEDkArticle)
XML_TYPE(TXMLRegEDkArticles, TXMLNode, DATA_RegEDkArticles)

#define DATA_EDkArticleCodeItem(M) \
    M(Text, ArticleCode)           \
    M(Text, InconvenienceCode)     \
    M(Text, SpecialityType)        \
    M(Text, SpecialityNr)          \
    M(Text, ArticleText)           \
    M(Integer, ArticleNr)
XML_TYPE(TXMLEDkArticleCodeItem, TXMLNode, DATA_EDkArticleCodeItem)

#define DATA_RegEDkArticleCodes(M) M(Items, EDkArticleCodeItem, TXMLEDkArticleCodeItem)
XML_TYPE(TXMLRegEDkArticleCodes, TXMLNode, DATA_RegEDkArticleCodes)

#define DATA_EDkArticleGroupItem(M) \
    M(Text, ArticleGroup)           \
    M(Text, Description)
XML_TYPE(TXMLEDkArticleGroupItem, TXMLNode, DATA_EDkArticleGroupItem)

#define DATA_RegEDkArticleGroup(M) M(Items, EDkArticleGroupItem, TXMLEDkArticleGroupItem)
XML_TYPE(TXMLRegEDkArticleGroup, TXMLNode, DATA_RegEDkArticleGroup)

#define DATA_EDkPatientGroupItem(M) \
    M(Text, PatientGroup)           \
    M(Text, Description)            \
    M(Text, SortOrder)
XML_TYPE(TXMLEDkPatientGroupItem, TXMLNode, DATA_EDkPatientGroupItem)

#define DATA_RegEDkPatientGroup(M) M(Items, EDkPatientGroupItem, TXMLEDkPatientGroupItem)
XML_TYPE(TXMLRegEDkPatientGroup, TXMLNode, DATA_RegEDkPatientGroup)

#define DATA_EDkHealthInsuranceGroupItem(M) \
    M(Text, HealthInsuranceGroup)           \
    M(Text, Description)
XML_TYPE(TXMLEDkHealthInsuranceGroupItem, TXMLNode, DATA_EDkHealthInsuranceGroupItem)

#define DATA_RegEDkHealthInsuranceGroup(M) M(Items, EDkHealthInsuranceGroupItem, TXMLEDkHealthInsuranceGroupItem)
XML_TYPE(TXMLRegEDkHealthInsuranceGroup, TXMLNode, DATA_RegEDkHealthInsuranceGroup)

#define DATA_EDkInvoiceTypeItem(M) \
    M(Text, InvoiceType)           \
    M(Text, Description)
XML_TYPE(TXMLEDkInvoiceTypeItem, TXMLNode, DATA_EDkInvoiceTypeItem)

#define DATA_RegEDkInvoiceType(M) M(Items, EDkInvoiceTypeItem, TXMLEDkInvoiceTypeItem)
XML_TYPE(TXMLRegEDkInvoiceType, TXMLNode, DATA_RegEDkInvoiceType)

#define DATA_EDkOrganizationTypeItem(M) \
    M(Text, OrganizationType)           \
    M(Text, Description)
XML_TYPE(TXMLEDkOrganizationTypeItem, TXMLNode, DATA_EDkOrganizationTypeItem)

#define DATA_RegEDkOrganizationType(M) M(Items, EDkOrganizationTypeItem, TXMLEDkOrganizationTypeItem)
XML_TYPE(TXMLRegEDkOrganizationType, TXMLNode, DATA_RegEDkOrganizationType)

#define DATA_EDkReferralTypeItem(M) \
    M(Integer, ReferralType)        \
    M(Text, Description)
XML_TYPE(TXMLEDkReferralTypeItem, TXMLNode, DATA_EDkReferralTypeItem)

#define DATA_RegEDkReferralType(M) M(Items, EDkReferralTypeItem, TXMLEDkReferralTypeItem)
XML_TYPE(TXMLRegEDkReferralType, TXMLNode, DATA_RegEDkReferralType)

#define DATA_EDkListReferralTypeItem(M) \
    M(Integer, ReferralType)            \
    M(Text, Description)
XML_TYPE(TXMLEDkListReferralTypeItem, TXMLNode, DATA_EDkListReferralTypeItem)

#define DATA_EDkSpecialityItem(M) \
    M(Text, SpecialityNr)         \
    M(Text, SpecialityType)
XML_TYPE(TXMLEDkSpecialityItem, TXMLNode, DATA_EDkSpecialityItem)

#define DATA_EDkListReferralType(M)                               \
    M(List, EDkListReferralTypeItem, TXMLEDkListReferralTypeItem) \
    M(List, EDkSpecialityItem, TXMLEDkSpecialityItem)             \
    M(Text, ListName)
XML_TYPE(TXMLEDkListReferralType, TXMLNode, DATA_EDkListReferralType)

#define DATA_RegEDkListReferralType(M) M(Items, EDkListReferralType, TXMLEDkListReferralType)
XML_TYPE(TXMLRegEDkListReferralType, TXMLNode, DATA_RegEDkListReferralType)

}
