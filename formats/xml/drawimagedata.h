#pragma once
#include "formats/xml/xmltype.h"

// The acupuncture points of a background image, in its pixels.
namespace DrawImageDataXML {

#define IMAGEDATA_Needle(M) \
    M(Integer, X)           \
    M(Integer, Y)           \
    M(Text, Meridian)       \
    M(Integer, Point)       \
    M(Text, Description)
XML_TYPE(TXMLNeedle, TXMLNode, IMAGEDATA_Needle)

#define IMAGEDATA_Acupuncture(M) M(Items, Needle, TXMLNeedle)
XML_TYPE(TXMLAcupuncture, TXMLNode, IMAGEDATA_Acupuncture)

#define IMAGEDATA_ImageData(M) M(Element, Acupuncture, TXMLAcupuncture)
XML_TYPE(TXMLImageData, TXMLNode, IMAGEDATA_ImageData)

}

inline DrawImageDataXML::TXMLImageData ImageDataFromText(const QString &text)
{
    return GetXMLRoot<DrawImageDataXML::TXMLImageData>(LoadXMLText(text), "ImageData");
}
