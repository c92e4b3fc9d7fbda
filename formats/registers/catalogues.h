#pragma once
#include "formats/registers/terms.h"

// What is examined, measured and drawn.
namespace ZRKData {

#define DATA_Symbol(M) \
    M(Text, Name)      \
    M(Text, Image)     \
    M(Text, Description)
XML_TYPE(TXMLSymbol, TXMLNode, DATA_Symbol)

#define DATA_RegSymbol(M) M(Items, Symbol, TXMLSymbol)
XML_TYPE(TXMLRegSymbol, TXMLNode, DATA_RegSymbol)

#define DATA_MeasurementTemplateTerm(M) \
    M(Element, Keyword, TXMLKeyword)    \
    M(Integer, Sortorder)
XML_TYPE(TXMLMeasurementTemplateTerm, TXMLNode, DATA_MeasurementTemplateTerm)

#define DATA_RegMeasurementTemplate(M) \
    M(Text, TemplateName)              \
    M(Text, Description)               \
    M(List, MeasurementTemplateTerm, TXMLMeasurementTemplateTerm)
XML_TYPE(TXMLRegMeasurementTemplate, TXMLNode, DATA_RegMeasurementTemplate)

#define DATA_LabSpecimen(M) \
    M(Text, Name)           \
    M(Text, Code)
XML_TYPE(TXMLLabSpecimen, TXMLNode, DATA_LabSpecimen)

#define DATA_LabLocation(M) \
    M(Text, Name)           \
    M(Text, Code)
XML_TYPE(TXMLLabLocation, TXMLNode, DATA_LabLocation)

#define DATA_LabAddInfo(M) \
    M(Text, Name)          \
    M(Text, Code)          \
    M(Text, InfoType)      \
    M(Text, LimitLow)      \
    M(Text, LimitHigh)     \
    M(Text, LimitUnit)     \
    M(Text, Items)
XML_TYPE(TXMLLabAddInfo, TXMLNode, DATA_LabAddInfo)

#define DATA_Category(M) M(Items, Term, TXMLTerm)
XML_TYPE(TXMLCategory, TXMLNode, DATA_Category)

#define DATA_LabAnalysis(M)            \
    M(Text, Analysis)                  \
    M(Text, Description)               \
    M(Text, Unit)                      \
    M(Text, ExternalCode)              \
    M(Double, Cost)                    \
    M(Text, Specimen)                  \
    M(Boolean, ResultOnly)             \
    M(Text, InfoURL)                   \
    M(Element, Category, TXMLCategory) \
    M(TextList, Location)              \
    M(TextList, AddInfo)
XML_TYPE(TXMLLabAnalysis, TXMLNode, DATA_LabAnalysis)

#define DATA_LabGroup(M)   \
    M(Text, Name)          \
    M(Text, Description)   \
    M(TextList, Analysis)  \
    M(Boolean, OrderGroup) \
    M(Boolean, ResultGroup)
XML_TYPE(TXMLLabGroup, TXMLNode, DATA_LabGroup)

#define DATA_RegLabCatalog(M)             \
    M(Text, Name)                         \
    M(Text, Description)                  \
    M(List, LabSpecimen, TXMLLabSpecimen) \
    M(List, LabLocation, TXMLLabLocation) \
    M(List, LabAddInfo, TXMLLabAddInfo)   \
    M(List, LabAnalysis, TXMLLabAnalysis) \
    M(List, LabGroup, TXMLLabGroup)
XML_TYPE(TXMLRegLabCatalog, TXMLNode, DATA_RegLabCatalog)

#define DATA_MeasurementItem(M) M(Element, Keyword, TXMLKeyword)
XML_TYPE(TXMLMeasurementItem, TXMLNode, DATA_MeasurementItem)

#define DATA_TimeSerieRowItem(M)                     \
    M(Text, Analysis)                                \
    M(Element, MeasurementItem, TXMLMeasurementItem) \
    M(Text, Growth)                                  \
    M(Element, Keyword, TXMLKeyword)
XML_TYPE(TXMLTimeSerieRowItem, TXMLNode, DATA_TimeSerieRowItem)

#define DATA_TimeSerieRow(M) \
    M(Text, Name)            \
    M(Text, Description)     \
    M(List, TimeSerieRowItem, TXMLTimeSerieRowItem)
XML_TYPE(TXMLTimeSerieRow, TXMLNode, DATA_TimeSerieRow)

#define DATA_RegTimeSerie(M) \
    M(Text, Name)            \
    M(Text, Description)     \
    M(List, TimeSerieRow, TXMLTimeSerieRow)
XML_TYPE(TXMLRegTimeSerie, TXMLNode, DATA_RegTimeSerie)

#define DATA_DefaultValue(M) M(Element, Term, TXMLTerm)
XML_TYPE(TXMLDefaultValue, TXMLNode, DATA_DefaultValue)

#define DATA_RemarkValue(M) M(Element, Term, TXMLTerm)
XML_TYPE(TXMLRemarkValue, TXMLNode, DATA_RemarkValue)

#define DATA_StatusItem(M)                     \
    M(Element, Keyword, TXMLKeyword)           \
    M(Element, DefaultValue, TXMLDefaultValue) \
    M(Element, RemarkValue, TXMLRemarkValue)
XML_TYPE(TXMLStatusItem, TXMLNode, DATA_StatusItem)

#define DATA_StatusSection(M)  \
    M(Element, Term, TXMLTerm) \
    M(List, StatusItem, TXMLStatusItem)
XML_TYPE(TXMLStatusSection, TXMLNode, DATA_StatusSection)

#define DATA_RegStatusCheckTemplate(M) M(Element, StatusSection, TXMLStatusSection)
XML_TYPE(TXMLRegStatusCheckTemplate, TXMLNode, DATA_RegStatusCheckTemplate)

#define DATA_HealthIssuesRegItem(M) \
    M(Text, Name)                   \
    M(Text, Description)
XML_TYPE(TXMLHealthIssuesRegItem, TXMLNode, DATA_HealthIssuesRegItem)

#define DATA_RegHealthIssuesReg(M) \
    M(Text, Name)                  \
    M(List, HealthIssuesRegItem, TXMLHealthIssuesRegItem)
XML_TYPE(TXMLRegHealthIssuesReg, TXMLNode, DATA_RegHealthIssuesReg)

#define DATA_DrawSymbol(M) \
    M(Text, Name)          \
    M(Text, Symbol)        \
    M(Integer, SymbolType) \
    M(Text, Description)
XML_TYPE(TXMLDrawSymbol, TXMLNode, DATA_DrawSymbol)

#define DATA_RegDrawSymbol(M) M(Items, DrawSymbol, TXMLDrawSymbol)
XML_TYPE(TXMLRegDrawSymbol, TXMLNode, DATA_RegDrawSymbol)

#define DATA_DrawImage(M) \
    M(Text, Name)         \
    M(Text, Image)        \
    M(Integer, ImageType) \
    M(Text, ImageData)    \
    M(Text, Description)
XML_TYPE(TXMLDrawImage, TXMLNode, DATA_DrawImage)

#define DATA_RegDrawImage(M) M(Items, DrawImage, TXMLDrawImage)
XML_TYPE(TXMLRegDrawImage, TXMLNode, DATA_RegDrawImage)

#define DATA_RadiologyItem(M)        \
    M(Text, Name)                    \
    M(Text, Code)                    \
    M(Double, Price)                 \
    M(Text, Location)                \
    M(Text, Description)             \
    M(Text, InfoURL)                 \
    M(Boolean, RequiredLocation)     \
    M(Boolean, RequiredCreatinin)    \
    M(Boolean, Folder)               \
    M(Boolean, RequiredLengthWeight) \
    M(Integer, MaxCreatininAge)      \
    M(List, RadiologyItem, TXMLRadiologyItem)
XML_TYPE(TXMLRadiologyItem, TXMLNode, DATA_RadiologyItem)

#define DATA_RegRadiologyCatalog(M) \
    M(Text, Name)                   \
    M(Boolean, Active)              \
    M(Text, Description)            \
    M(Boolean, ReadOnlyItems)       \
    M(List, RadiologyItem, TXMLRadiologyItem)
XML_TYPE(TXMLRegRadiologyCatalog, TXMLNode, DATA_RegRadiologyCatalog)

}
