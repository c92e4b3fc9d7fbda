#pragma once
#include "formats/registers/reports.h"

namespace ZRKData {

#define DATA_EcItemTypeCodeSys(M) \
    M(Boolean, Mandatory)         \
    M(Element, Term, TXMLTerm)
XML_TYPE(TXMLEcItemTypeCodeSys, TXMLNode, DATA_EcItemTypeCodeSys)

#define DATA_EcItemType(M)   \
    M(Text, Tag)             \
    M(Integer, EcItemTypeID) \
    M(Text, Name)            \
    M(Integer, Type)         \
    M(Boolean, Active)       \
    M(List, EcItemTypeCodeSys, TXMLEcItemTypeCodeSys)
XML_TYPE(TXMLEcItemType, TXMLNode, DATA_EcItemType)

#define DATA_EcItemExtend(M) \
    M(Integer, CompLevel)    \
    M(Boolean, Ackumulate)   \
    M(Text, ExternalCode)    \
    M(Text, DefaultAccount)  \
    M(Text, ExtFilterValue)
XML_TYPE(TXMLEcItemExtend, TXMLNode, DATA_EcItemExtend)

#define DATA_EcItemCode(M) \
    M(Text, CodeValue)     \
    M(Element, Term, TXMLTerm)
XML_TYPE(TXMLEcItemCode, TXMLNode, DATA_EcItemCode)

#define DATA_EcItem(M)                         \
    M(Text, Tag)                               \
    M(Integer, EcItemID)                       \
    M(Text, Name)                              \
    M(Double, Fee)                             \
    M(Boolean, ReplaceFee)                     \
    M(Double, Compensation)                    \
    M(Double, TaxPercentage)                   \
    M(Integer, EcItemTypeID)                   \
    M(Integer, PrimaryFunction)                \
    M(Text, PrimFuncPara)                      \
    M(Integer, SecondaryFunction)              \
    M(Text, SecFuncPara)                       \
    M(Integer, SubEcItemTypeID)                \
    M(Boolean, Active)                         \
    M(Small, Units)                            \
    M(Element, EcItemExtend, TXMLEcItemExtend) \
    M(List, EcItemCode, TXMLEcItemCode)
XML_TYPE(TXMLEcItem, TXMLNode, DATA_EcItem)

#define DATA_EcArticleCode(M) \
    M(Text, CodeValue)        \
    M(Element, Term, TXMLTerm)
XML_TYPE(TXMLEcArticleCode, TXMLNode, DATA_EcArticleCode)

#define DATA_EcArticle(M)                     \
    M(Text, Tag)                              \
    M(Integer, EcArticleID)                   \
    M(Text, Name)                             \
    M(Text, Account)                          \
    M(Double, TaxPercentage)                  \
    M(Boolean, Active)                        \
    M(Text, ShortName)                        \
    M(Integer, PayingPart)                    \
    M(Text, EcArtCode)                        \
    M(List, EcArticleCode, TXMLEcArticleCode) \
    M(IntegerList, EcItemID)
XML_TYPE(TXMLEcArticle, TXMLNode, DATA_EcArticle)

#define DATA_EcStructArtDef(M) \
    M(Integer, PayingPart)     \
    M(Integer, EcArticleID)
XML_TYPE(TXMLEcStructArtDef, TXMLNode, DATA_EcStructArtDef)

#define DATA_EcStructureArticle(M)   \
    M(Text, Tag)                     \
    M(Integer, EcStructureArticleID) \
    M(Text, Name)                    \
    M(List, EcStructArtDef, TXMLEcStructArtDef)
XML_TYPE(TXMLEcStructureArticle, TXMLNode, DATA_EcStructureArticle)

#define DATA_EcCategory(M)      \
    M(Text, Tag)                \
    M(Integer, EcCategoryID)    \
    M(Text, Name)               \
    M(IntegerList, EcArticleID) \
    M(IntegerList, EcStructureArticleID)
XML_TYPE(TXMLEcCategory, TXMLNode, DATA_EcCategory)

#define DATA_EcModuleCodeSys(M) \
    M(Element, Term, TXMLTerm)  \
    M(Text, EcUnitCode)         \
    M(Text, EcOwnerCode)        \
    M(Text, EcCashRegCode)      \
    M(Text, EcItemCode)         \
    M(Text, EcPaymentTypeCode)  \
    M(Text, EcZRKUnitCode)      \
    M(Text, EcArticleCode)
XML_TYPE(TXMLEcModuleCodeSys, TXMLNode, DATA_EcModuleCodeSys)

#define DATA_EcPaymentTypeCode(M) \
    M(Text, CodeValue)            \
    M(Element, Term, TXMLTerm)
XML_TYPE(TXMLEcPaymentTypeCode, TXMLNode, DATA_EcPaymentTypeCode)

#define DATA_EcPaymentType(M)                  \
    M(Text, Tag)                               \
    M(Text, Name)                              \
    M(Integer, Type)                           \
    M(Element, RegReportDef, TXMLRegReportDef) \
    M(List, EcPaymentTypeCode, TXMLEcPaymentTypeCode)
XML_TYPE(TXMLEcPaymentType, TXMLNode, DATA_EcPaymentType)

#define DATA_EcReport(M) \
    M(Text, Tag)         \
    M(Text, Name)        \
    M(Integer, Type)     \
    M(Text, ReportDef)   \
    M(Element, RegReportDef, TXMLRegReportDef)
XML_TYPE(TXMLEcReport, TXMLNode, DATA_EcReport)

#define DATA_EcFileExport(M)                         \
    M(Element, RegPluginReport, TXMLRegPluginReport) \
    M(Text, Description)                             \
    M(Text, Settings)
XML_TYPE(TXMLEcFileExport, TXMLNode, DATA_EcFileExport)

#define DATA_EcContract(M)          \
    M(Integer, EcContractID)        \
    M(Text, Name)                   \
    M(Integer, AgreementID)         \
    M(Text, AgreementCode)          \
    M(Double, AckReimbursement)     \
    M(Double, ReimbursementLimit1)  \
    M(Double, ReimbursementLimit2)  \
    M(Integer, CurrentReimbLevel)   \
    M(Text, Settings)               \
    M(Small, StartMonth)            \
    M(Double, InitialReimbursement) \
    M(Boolean, ManualLevelShift)    \
    M(Small, ResetYear)
XML_TYPE(TXMLEcContract, TXMLNode, DATA_EcContract)

#define DATA_EcUnitCode(M) \
    M(Text, CodeValue)     \
    M(Element, Term, TXMLTerm)
XML_TYPE(TXMLEcUnitCode, TXMLNode, DATA_EcUnitCode)

#define DATA_EcUnit(M)                  \
    M(Integer, EcUnitID)                \
    M(Text, Name)                       \
    M(Integer, EcContractID)            \
    M(Integer, EcCategoryID)            \
    M(Text, ExtFilterValue)             \
    M(List, EcUnitCode, TXMLEcUnitCode) \
    M(Integer, EcPriceLevelID)
XML_TYPE(TXMLEcUnit, TXMLNode, DATA_EcUnit)

#define DATA_EcFeeCalculate(M)   \
    M(Text, Tag)                 \
    M(Integer, EcFeeCalculateID) \
    M(Text, Name)                \
    M(Text, Expr)                \
    M(Text, ExprVar)             \
    M(Double, VAT)               \
    M(Boolean, FeeIncludesVat)   \
    M(Integer, Indicator)        \
    M(Boolean, Active)           \
    M(Integer, SortOrder)
XML_TYPE(TXMLEcFeeCalculate, TXMLNode, DATA_EcFeeCalculate)

#define DATA_EcPriceLevel(M)   \
    M(Text, Tag)               \
    M(Integer, EcPriceLevelID) \
    M(Text, Name)              \
    M(Double, CompUnitPrice)   \
    M(Boolean, Active)
XML_TYPE(TXMLEcPriceLevel, TXMLNode, DATA_EcPriceLevel)

#define DATA_EcSummationType(M)   \
    M(Text, Tag)                  \
    M(Integer, EcSummationTypeID) \
    M(Text, Name)                 \
    M(Text, Description)          \
    M(Boolean, Active)            \
    M(Integer, Mode)
XML_TYPE(TXMLEcSummationType, TXMLNode, DATA_EcSummationType)

#define DATA_RegEcModule(M)                             \
    M(Text, Tag)                                        \
    M(Text, Name)                                       \
    M(Text, Settings)                                   \
    M(List, EcItemType, TXMLEcItemType)                 \
    M(Integer, EcItemTypeID)                            \
    M(Integer, StatusEcItemTypeID)                      \
    M(List, EcItem, TXMLEcItem)                         \
    M(List, EcArticle, TXMLEcArticle)                   \
    M(List, EcStructureArticle, TXMLEcStructureArticle) \
    M(List, EcCategory, TXMLEcCategory)                 \
    M(List, EcModuleCodeSys, TXMLEcModuleCodeSys)       \
    M(List, EcPaymentType, TXMLEcPaymentType)           \
    M(List, EcReport, TXMLEcReport)                     \
    M(List, EcFileExport, TXMLEcFileExport)             \
    M(List, EcContract, TXMLEcContract)                 \
    M(List, EcUnit, TXMLEcUnit)                         \
    M(List, EcFeeCalculate, TXMLEcFeeCalculate)         \
    M(List, EcPriceLevel, TXMLEcPriceLevel)             \
    M(List, EcSummationType, TXMLEcSummationType)
XML_TYPE(TXMLRegEcModule, TXMLNode, DATA_RegEcModule)

}
