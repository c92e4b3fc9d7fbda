#pragma once
#include "formats/registers/terms.h"

// Drugs, vaccines and aids, with the templates to prescribe them.
namespace ZRKData {

#define DATA_PrSvArticle(M) \
    M(Text, NplPackID)      \
    M(Integer, Quantity)    \
    M(Text, Package)        \
    M(Text, ArticleNo)
XML_TYPE(TXMLPrSvArticle, TXMLNode, DATA_PrSvArticle)

#define DATA_PrSvArticleData(M) M(Items, PrSvArticle, TXMLPrSvArticle)
XML_TYPE(TXMLPrSvArticleData, TXMLNode, DATA_PrSvArticleData)

#define DATA_PrSvTemplateItem(M)                     \
    M(Text, Name)                                    \
    M(Boolean, Folder)                               \
    M(Text, NplID)                                   \
    M(Text, DrugID)                                  \
    M(Text, DrugName)                                \
    M(Text, Strength)                                \
    M(Text, Form)                                    \
    M(Text, Dosage)                                  \
    M(Text, ShortDosage)                             \
    M(Boolean, WhenNecessary)                        \
    M(Text, AtcCode)                                 \
    M(Boolean, StartPackage)                         \
    M(Boolean, Substitute)                           \
    M(Integer, Iteration)                            \
    M(Integer, IterationInterval)                    \
    M(Text, IterationIntervalPeriod)                 \
    M(Text, StrengthText)                            \
    M(Text, QuantityText)                            \
    M(Element, PrSvArticleData, TXMLPrSvArticleData) \
    M(Text, Description)                             \
    M(List, PrSvTemplateItem, TXMLPrSvTemplateItem)
XML_TYPE(TXMLPrSvTemplateItem, TXMLNode, DATA_PrSvTemplateItem)

#define DATA_RegPrSvTemplate(M) \
    M(Text, Name)               \
    M(Text, Description)        \
    M(List, PrSvTemplateItem, TXMLPrSvTemplateItem)
XML_TYPE(TXMLRegPrSvTemplate, TXMLNode, DATA_RegPrSvTemplate)

#define DATA_AidProvItem(M) \
    M(Text, Name)           \
    M(Text, ArticleNo)      \
    M(Text, Size)           \
    M(Text, GroupCode)      \
    M(Text, Description)    \
    M(Double, Price)        \
    M(Text, Manufacturer)   \
    M(Text, Characteristic)
XML_TYPE(TXMLAidProvItem, TXMLNode, DATA_AidProvItem)

#define DATA_RegAidProv(M) \
    M(Text, Name)          \
    M(Text, RegType)       \
    M(Boolean, Active)     \
    M(Text, Description)   \
    M(List, AidProvItem, TXMLAidProvItem)
XML_TYPE(TXMLRegAidProv, TXMLNode, DATA_RegAidProv)

#define DATA_PrIntTemplateItem(M) \
    M(Text, Name)                 \
    M(Boolean, Folder)            \
    M(Text, DrugID)               \
    M(Text, DrugName)             \
    M(Text, Strength)             \
    M(Text, Form)                 \
    M(Text, ShortForm)            \
    M(Text, AtcCode)              \
    M(Text, Dosage)               \
    M(Text, ShortDosage)          \
    M(Boolean, WhenNecessary)     \
    M(Boolean, Substitute)        \
    M(Text, Package)              \
    M(Integer, PackageNum)        \
    M(Integer, Iteration)         \
    M(Integer, TreamentPeriod)    \
    M(Integer, Reimbursment)      \
    M(Text, Description)          \
    M(Integer, PrescRegID)        \
    M(List, PrIntTemplateItem, TXMLPrIntTemplateItem)
XML_TYPE(TXMLPrIntTemplateItem, TXMLNode, DATA_PrIntTemplateItem)

#define DATA_RegPrIntTemplate(M) \
    M(Text, Name)                \
    M(Text, Description)         \
    M(List, PrIntTemplateItem, TXMLPrIntTemplateItem)
XML_TYPE(TXMLRegPrIntTemplate, TXMLNode, DATA_RegPrIntTemplate)

#define DATA_Administration(M) M(Element, Term, TXMLTerm)
XML_TYPE(TXMLAdministration, TXMLNode, DATA_Administration)

#define DATA_Location(M) M(Element, Term, TXMLTerm)
XML_TYPE(TXMLLocation, TXMLNode, DATA_Location)

#define DATA_Vaccine(M)                            \
    M(Text, Name)                                  \
    M(Text, Manufacturer)                          \
    M(Element, Administration, TXMLAdministration) \
    M(Element, Location, TXMLLocation)             \
    M(Text, Quantity)                              \
    M(Text, Disease)                               \
    M(Text, ATC)                                   \
    M(Text, InfoURL)                               \
    M(Text, Description)
XML_TYPE(TXMLVaccine, TXMLNode, DATA_Vaccine)

#define DATA_RegVaccine(M) M(Items, Vaccine, TXMLVaccine)
XML_TYPE(TXMLRegVaccine, TXMLNode, DATA_RegVaccine)

#define DATA_PrescRegForm(M) \
    M(Text, Form)            \
    M(Text, FormSingular)    \
    M(Text, FormPlural)
XML_TYPE(TXMLPrescRegForm, TXMLNode, DATA_PrescRegForm)

#define DATA_PrescRegItem(M)                   \
    M(Text, Name)                              \
    M(Text, Strength)                          \
    M(Element, PrescRegForm, TXMLPrescRegForm) \
    M(Text, ATC)                               \
    M(Double, DDD)                             \
    M(Text, Manufacturer)                      \
    M(Double, Cost)                            \
    M(Text, Package)                           \
    M(Text, PackageID)                         \
    M(Text, DrugID)                            \
    M(Text, Description)                       \
    M(Text, InfoURL)
XML_TYPE(TXMLPrescRegItem, TXMLNode, DATA_PrescRegItem)

#define DATA_RegPrescReg(M) \
    M(Text, Name)           \
    M(Text, Description)    \
    M(List, PrescRegItem, TXMLPrescRegItem)
XML_TYPE(TXMLRegPrescReg, TXMLNode, DATA_RegPrescReg)

#define DATA_DrugDosage(M) \
    M(Text, ShortDosage)   \
    M(Text, MaskText)
XML_TYPE(TXMLDrugDosage, TXMLNode, DATA_DrugDosage)

#define DATA_RegDrugDosage(M) M(Items, DrugDosage, TXMLDrugDosage)
XML_TYPE(TXMLRegDrugDosage, TXMLNode, DATA_RegDrugDosage)

}
