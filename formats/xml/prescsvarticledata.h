#pragma once
#include "formats/xml/xmltype.h"

// The packages that were chosen for a Swedish drug template.
namespace PrescSvArticleDataXML {

#define PRESCSV_Article(M) \
    M(Text, NplPackID)     \
    M(Integer, Quantity)   \
    M(Text, Package)       \
    M(Text, ArticleNo)
XML_TYPE(TXMLArticle, TXMLNode, PRESCSV_Article)

#define PRESCSV_PrescSvArticleData(M) M(Items, Article, TXMLArticle)
XML_TYPE(TXMLPrescSvArticleData, TXMLNode, PRESCSV_PrescSvArticleData)

}

inline PrescSvArticleDataXML::TXMLPrescSvArticleData NewPrescSvArticleData()
{
    return NewXMLRoot<PrescSvArticleDataXML::TXMLPrescSvArticleData>("PrescSvArticleData");
}

inline PrescSvArticleDataXML::TXMLPrescSvArticleData GetPrescSvArticleData(const TXMLDocument &document)
{
    return GetXMLRoot<PrescSvArticleDataXML::TXMLPrescSvArticleData>(document, "PrescSvArticleData");
}
