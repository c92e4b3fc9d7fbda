#include "formats/registers/zrkdata.h"

ZRKData::TXMLZRKData NewZRKData()
{
    return NewXMLRoot<ZRKData::TXMLZRKData>("ZRKData");
}

ZRKData::TXMLZRKData LoadZRKData(const QString &fileName)
{
    return GetXMLRoot<ZRKData::TXMLZRKData>(LoadXMLFile(fileName), "ZRKData");
}
