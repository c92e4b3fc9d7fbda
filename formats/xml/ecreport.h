#pragma once
#include "formats/xml/xmltype.h"

// The definition of an economy report: conditions for its rows and columns, and which figure stands where they meet.
namespace EconomyReportXML {

#define ECREPORT_ReportCond(M)      \
    M(TextList, IncludeState)       \
    M(TextList, ExcludeState)
XML_TYPE(TXMLReportCond, TXMLNode, ECREPORT_ReportCond)

#define ECREPORT_IDItemType(M)      \
    M(Boolean, NotOption)           \
    M(IntegerList, IdList)
XML_TYPE(TXMLIDItemType, TXMLNode, ECREPORT_IDItemType)

#define ECREPORT_EcItemCond3(M)     \
    M(Text, Operand)
XML_TYPE(TXMLEcItemCond3, TXMLIDItemType, ECREPORT_EcItemCond3)

#define ECREPORT_RefundCancelFilter(M)  \
    M(Boolean, AllNoRefundCancel)       \
    M(Boolean, Refunded)                \
    M(Boolean, Refunds)                 \
    M(Boolean, Canceled)                \
    M(Boolean, Cancellations)
XML_TYPE(TXMLRefundCancelFilter, TXMLNode, ECREPORT_RefundCancelFilter)

#define ECREPORT_ConditionType(M)                           \
    M(Text, Name)                                           \
    M(IntegerList, EcArticleID)                             \
    M(Element, EcItemCond1, TXMLIDItemType)                 \
    M(Element, EcItemCond2, TXMLIDItemType)                 \
    M(Element, EcItemCond3, TXMLEcItemCond3)                \
    M(IntegerList, EcPaymentType)                           \
    M(Element, RefundCancelFilter, TXMLRefundCancelFilter)  \
    M(Integer, ID)                                          \
    M(Integer, SortOrder)
XML_TYPE(TXMLConditionType, TXMLNode, ECREPORT_ConditionType)

#define ECREPORT_OutputCell(M)      \
    M(Integer, Row)                 \
    M(Integer, Col)                 \
    M(Integer, OutputType)          \
    M(IntegerList, ItemID)
XML_TYPE(TXMLOutputCell, TXMLNode, ECREPORT_OutputCell)

#define ECREPORT_Root(M)                    \
    M(Element, ReportCond, TXMLReportCond)  \
    M(List, ColCond, TXMLConditionType)     \
    M(List, RowCond, TXMLConditionType)     \
    M(List, OutputCell, TXMLOutputCell)
XML_TYPE(TXMLEcReport, TXMLNode, ECREPORT_Root)

inline TXMLEcReport NewEcReport()
{
    return NewXMLRoot<TXMLEcReport>("EcReport");
}

inline TXMLEcReport GetEcReport(const TXMLDocument &document)
{
    return GetXMLRoot<TXMLEcReport>(document, "EcReport");
}

}
