#pragma once
#include "formats/xml/xmltype.h"

// One object of a drawing. Of the kinds below Graphic a document has the one that belongs to its ItemType.
namespace DrawItemXML {

#define DRAWITEM_Text(M)            \
    M(TextAttribute, FontName)      \
    M(IntegerAttribute, FontSize)   \
    M(IntegerAttribute, FontStyle)  \
    M(BooleanAttribute, FontShadow) \
    M(TextAttribute, Text)
XML_TYPE(TXMLTextType, TXMLNode, DRAWITEM_Text)

#define DRAWITEM_Pen(M)           \
    M(IntegerAttribute, DrawType) \
    M(IntegerAttribute, Width)    \
    M(IntegerAttribute, Style)
XML_TYPE(TXMLPenType, TXMLNode, DRAWITEM_Pen)

#define DRAWITEM_Area(M)          \
    M(IntegerAttribute, DrawType) \
    M(IntegerAttribute, Pattern)  \
    M(IntegerAttribute, PainMax)  \
    M(IntegerAttribute, PainMin)  \
    M(IntegerAttribute, PainKind)
XML_TYPE(TXMLAreaType, TXMLNode, DRAWITEM_Area)

#define DRAWITEM_Symbol(M)           \
    M(BooleanAttribute, Transparent) \
    M(IntegerAttribute, Rotate)      \
    M(TextAttribute, Value)          \
    M(BooleanAttribute, BW)
XML_TYPE(TXMLSymbolType, TXMLNode, DRAWITEM_Symbol)

// X2, Y2, StartPoint2, Cun and Rotation are fractions: written with XMLText, read with Fraction.
#define DRAWITEM_Tens(M)           \
    M(TextAttribute, Y2)           \
    M(TextAttribute, X2)           \
    M(IntegerAttribute, Minutes)   \
    M(TextAttribute, StartPoint2)  \
    M(IntegerAttribute, Frequency) \
    M(IntegerAttribute, Pulse)     \
    M(IntegerAttribute, Intensity) \
    M(IntegerAttribute, Mode)
XML_TYPE(TXMLTensType, TXMLNode, DRAWITEM_Tens)

#define DRAWITEM_Ultra(M)       \
    M(ByteAttribute, Frequency) \
    M(ByteAttribute, Pulse)     \
    M(ByteAttribute, Minutes)
XML_TYPE(TXMLUltraType, TXMLNode, DRAWITEM_Ultra)

#define DRAWITEM_Needle(M)            \
    M(TextAttribute, Meridian)        \
    M(IntegerAttribute, Point)        \
    M(TextAttribute, Cun)             \
    M(IntegerAttribute, Placement)    \
    M(IntegerAttribute, Stimuli)      \
    M(IntegerAttribute, Minutes)      \
    M(IntegerAttribute, ManualCount)  \
    M(IntegerAttribute, HertzLow)     \
    M(IntegerAttribute, HertzHigh)    \
    M(BooleanAttribute, CombineHertz) \
    M(IntegerAttribute, MilliAmpere)  \
    M(IntegerAttribute, ArrowDirection)
XML_TYPE(TXMLNeedleType, TXMLNode, DRAWITEM_Needle)

#define DRAWITEM_GraphicType(M) \
    M(TextAttribute, Color)     \
    M(TextAttribute, Points)    \
    M(TextAttribute, PointsB64) \
    M(TextAttribute, Rotation)
XML_TYPE(TXMLGraphicType, TXMLNode, DRAWITEM_GraphicType)

#define DRAWITEM_Graphic(M)            \
    M(Element, Text, TXMLTextType)     \
    M(Element, Pen, TXMLPenType)       \
    M(Element, Area, TXMLAreaType)     \
    M(Element, Symbol, TXMLSymbolType) \
    M(Element, Tens, TXMLTensType)     \
    M(Element, Ultra, TXMLUltraType)   \
    M(Element, Needle, TXMLNeedleType)
XML_TYPE(TXMLGraphic, TXMLGraphicType, DRAWITEM_Graphic)

#define DRAWITEM_DrawItem(M)         \
    M(IntegerAttribute, DrawVersion) \
    M(IntegerAttribute, ItemType)    \
    M(TextAttribute, Comment)        \
    M(Element, Graphic, TXMLGraphic)
XML_TYPE(TXMLDrawItem, TXMLNode, DRAWITEM_DrawItem)

}

inline DrawItemXML::TXMLDrawItem NewDrawItem()
{
    return NewXMLRoot<DrawItemXML::TXMLDrawItem>("DrawItem");
}

inline DrawItemXML::TXMLDrawItem DrawItemFromText(const QString &text)
{
    return GetXMLRoot<DrawItemXML::TXMLDrawItem>(LoadXMLText(text), "DrawItem");
}
