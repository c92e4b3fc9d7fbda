#pragma once
#include "formats/xml/xmltype.h"

// What the library with the Danish billing rules is told about a bill, and what it answers.
namespace DkValidation {

#define DKVAL_Article(M)       \
    M(Text, ArticleGroup)      \
    M(Text, ArticleNr)         \
    M(Text, InconvenienceCode) \
    M(Boolean, MainArticle)    \
    M(Text, DateTime)          \
    M(Text, Text)              \
    M(Single, Quantity)        \
    M(Boolean, Discount)
XML_TYPE(TXMLDkVal_Article, TXMLNode, DKVAL_Article)

#define DKVAL_ArticleCategory(M) \
    M(Text, Category)            \
    M(Integer, Count)
XML_TYPE(TXMLDkVal_ArticleCategory, TXMLNode, DKVAL_ArticleCategory)

#define DKVAL_BillPatient(M) \
    M(Text, CodeNumber)      \
    M(Text, Sex)             \
    M(Text, BirthDate)       \
    M(Text, PatientGroup)    \
    M(Text, HealthInsuranceGroup)
XML_TYPE(TXMLDkVal_BillPatient, TXMLNode, DKVAL_BillPatient)

#define DKVAL_Bill(M)                                         \
    M(Text, InconvenienceCode)                                \
    M(Text, SpecialityType)                                   \
    M(Text, SpecialityNr)                                     \
    M(List, DkVal_Article, TXMLDkVal_Article)                 \
    M(List, DkVal_ArticleCategory, TXMLDkVal_ArticleCategory) \
    M(Element, DkVal_BillPatient, TXMLDkVal_BillPatient)
XML_TYPE(TXMLDkVal_Bill, TXMLNode, DKVAL_Bill)

#define DKVAL_Result(M)  \
    M(Text, Information) \
    M(Text, Severity)
XML_TYPE(TXMLResult, TXMLNode, DKVAL_Result)

inline TXMLDkVal_Bill NewDkVal_Bill()
{
    return NewXMLRoot<TXMLDkVal_Bill>("DkVal_Bill");
}

inline TXMLResult GetResult(const TXMLDocument &document)
{
    return GetXMLRoot<TXMLResult>(document, "Result");
}

}
