#pragma once
#include "formats/xml/xmltype.h"

// Terms, keywords and what is coded with them.
namespace ZRKData {

#define DATA_MeasureItem(M) \
    M(Text, Name)           \
    M(Text, Code)           \
    M(Text, Description)    \
    M(Boolean, Folder)      \
    M(List, MeasureItem, TXMLMeasureItem)
XML_TYPE(TXMLMeasureItem, TXMLNode, DATA_MeasureItem)

#define DATA_RegMeasure(M) \
    M(Text, Name)          \
    M(Boolean, Active)     \
    M(List, MeasureItem, TXMLMeasureItem)
XML_TYPE(TXMLRegMeasure, TXMLNode, DATA_RegMeasure)

#define DATA_DiaItem(M)  \
    M(Text, Code)        \
    M(Text, Name)        \
    M(Text, Sex)         \
    M(Text, Description) \
    M(Text, ForceLink)
XML_TYPE(TXMLDiaItem, TXMLNode, DATA_DiaItem)

#define DATA_DiaFolder(M)             \
    M(Text, Code)                     \
    M(Text, Name)                     \
    M(Text, Description)              \
    M(List, DiaFolder, TXMLDiaFolder) \
    M(List, DiaItem, TXMLDiaItem)
XML_TYPE(TXMLDiaFolder, TXMLNode, DATA_DiaFolder)

#define DATA_DiaFolderLink(M) \
    M(Text, DiaFolderName)    \
    M(Text, DiaFolderCode)    \
    M(Text, DiaItemName)      \
    M(Text, DiaItemCode)
XML_TYPE(TXMLDiaFolderLink, TXMLNode, DATA_DiaFolderLink)

#define DATA_DiaLink(M)      \
    M(Text, DiaItemName)     \
    M(Text, DiaItemCode)     \
    M(Text, LinkDiaItemName) \
    M(Text, LinkDiaItemCode) \
    M(Text, Name)
XML_TYPE(TXMLDiaLink, TXMLNode, DATA_DiaLink)

#define DATA_DiaRules(M)                      \
    M(List, DiaFolderLink, TXMLDiaFolderLink) \
    M(List, DiaLink, TXMLDiaLink)
XML_TYPE(TXMLDiaRules, TXMLNode, DATA_DiaRules)

#define DATA_RegDiagnose(M)           \
    M(Text, Name)                     \
    M(Boolean, Active)                \
    M(List, DiaFolder, TXMLDiaFolder) \
    M(Element, DiaRules, TXMLDiaRules)
XML_TYPE(TXMLRegDiagnose, TXMLNode, DATA_RegDiagnose)

#define DATA_TermUsage(M) \
    M(Integer, Id)        \
    M(Text, Name)
XML_TYPE(TXMLTermUsage, TXMLNode, DATA_TermUsage)

#define DATA_Term(M)     \
    M(Text, TermName)    \
    M(Text, Description) \
    M(Integer, TermType)
XML_TYPE(TXMLTerm, TXMLNode, DATA_Term)

#define DATA_RegTerm(M)                  \
    M(Element, TermUsage, TXMLTermUsage) \
    M(List, Term, TXMLTerm)
XML_TYPE(TXMLRegTerm, TXMLNode, DATA_RegTerm)

#define DATA_ZipCodeItem(M) \
    M(Text, ZipCode)        \
    M(Text, City)           \
    M(Text, District)       \
    M(Text, State)          \
    M(Text, CityCode)       \
    M(Text, DistrictCode)   \
    M(Text, StateCode)
XML_TYPE(TXMLZipCodeItem, TXMLNode, DATA_ZipCodeItem)

#define DATA_RegZipCode(M) M(Items, ZipCodeItem, TXMLZipCodeItem)
XML_TYPE(TXMLRegZipCode, TXMLNode, DATA_RegZipCode)

#define DATA_AtcCodeItem(M) \
    M(Text, ATCCode)        \
    M(Text, Description)
XML_TYPE(TXMLAtcCodeItem, TXMLNode, DATA_AtcCodeItem)

#define DATA_RegAtcCode(M) M(Items, AtcCodeItem, TXMLAtcCodeItem)
XML_TYPE(TXMLRegAtcCode, TXMLNode, DATA_RegAtcCode)

#define DATA_KeywordValue(M) M(Items, Term, TXMLTerm)
XML_TYPE(TXMLKeywordValue, TXMLNode, DATA_KeywordValue)

#define DATA_Keyword(M)        \
    M(Element, Term, TXMLTerm) \
    M(Text, InputType)         \
    M(Text, RegExp)            \
    M(Text, Unit)              \
    M(Element, KeywordValue, TXMLKeywordValue)
XML_TYPE(TXMLKeyword, TXMLNode, DATA_Keyword)

#define DATA_RegKeywordType(M) M(Items, Keyword, TXMLKeyword)
XML_TYPE(TXMLRegKeywordType, TXMLNode, DATA_RegKeywordType)

#define DATA_TemplateTerm(M)         \
    M(Element, Keyword, TXMLKeyword) \
    M(Text, Text)                    \
    M(Text, TermValue)               \
    M(Integer, TTermID)              \
    M(Integer, ParentTTermID)        \
    M(Integer, Sortorder)
XML_TYPE(TXMLTemplateTerm, TXMLNode, DATA_TemplateTerm)

#define DATA_RegNoteTemplate(M) \
    M(Text, TemplateName)       \
    M(List, TemplateTerm, TXMLTemplateTerm)
XML_TYPE(TXMLRegNoteTemplate, TXMLNode, DATA_RegNoteTemplate)

}
