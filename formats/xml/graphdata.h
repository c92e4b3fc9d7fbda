#pragma once
#include "formats/xml/xmltype.h"

// Points over time, on their way from the table of a time series to its graph.
namespace GraphData {

#define GRAPHDATA_GraphItem(M) \
    M(Text, ItemLabel)         \
    M(Double, XAxis)           \
    M(Double, YAxis)
XML_TYPE(TXMLGraphItem, TXMLNode, GRAPHDATA_GraphItem)

#define GRAPHDATA_Serie(M) \
    M(Text, Title)         \
    M(List, GraphItem, TXMLGraphItem)
XML_TYPE(TXMLSerie, TXMLNode, GRAPHDATA_Serie)

#define GRAPHDATA_GraphData(M) \
    M(Text, Title)             \
    M(Text, BottomAxisCaption) \
    M(Text, LeftAxisCaption)   \
    M(List, Serie, TXMLSerie)
XML_TYPE(TXMLGraphData, TXMLNode, GRAPHDATA_GraphData)

}

inline GraphData::TXMLGraphData NewGraphData()
{
    return NewXMLRoot<GraphData::TXMLGraphData>("GraphData");
}

inline GraphData::TXMLGraphData GetGraphData(const TXMLDocument &document)
{
    return GetXMLRoot<GraphData::TXMLGraphData>(document, "GraphData");
}

// The texts of a list of elements without a root, each once: "<a>B-Hb</a><a>P-Glucose</a>"
inline QStringList ListedItems(const QString &elements)
{
    QStringList texts;
    for (const TXMLNode item : LoadXMLText("<R>" + elements + "</R>").DocumentElement().ChildNodes())
        if (!item.NodeText().trimmed().isEmpty())
            texts << item.NodeText().trimmed();
    texts.removeDuplicates();
    return texts;
}
