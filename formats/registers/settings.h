#pragma once
#include "formats/xml/xmltype.h"

// Planning, code numbers, connections to other systems and a user's own texts.
namespace ZRKData {

#define DATA_AutoCorrectionItem(M) \
    M(Text, KeySequence)           \
    M(Text, Substitute)
XML_TYPE(TXMLAutoCorrectionItem, TXMLNode, DATA_AutoCorrectionItem)

#define DATA_RegAutoCorrection(M) \
    M(Text, Name)                 \
    M(List, AutoCorrectionItem, TXMLAutoCorrectionItem)
XML_TYPE(TXMLRegAutoCorrection, TXMLNode, DATA_RegAutoCorrection)

#define DATA_RegCPSInfo(M) \
    M(Text, HCOID)         \
    M(Text, CPSTicket)     \
    M(Text, URL)           \
    M(Text, CPSID)         \
    M(Text, PatientAdmURL) \
    M(Text, HCOTicket)
XML_TYPE(TXMLRegCPSInfo, TXMLNode, DATA_RegCPSInfo)

#define DATA_RegZNXServer(M) \
    M(Text, EAN)             \
    M(Text, PubKey)          \
    M(TextList, RootServer)
XML_TYPE(TXMLRegZNXServer, TXMLNode, DATA_RegZNXServer)

#define DATA_RegZNXClient(M) \
    M(Text, EAN)             \
    M(Text, InstallKey)      \
    M(Text, PassPhrase)
XML_TYPE(TXMLRegZNXClient, TXMLNode, DATA_RegZNXClient)

#define DATA_RegPluginClassAdminImport(M) \
    M(Text, PluginClassAdminImportID)     \
    M(Text, Name)                         \
    M(Text, DLL)                          \
    M(Integer, RunParam)                  \
    M(Text, Description)                  \
    M(Text, Mapping)
XML_TYPE(TXMLRegPluginClassAdminImport, TXMLNode, DATA_RegPluginClassAdminImport)

#define DATA_TmCode(M)   \
    M(Text, Name)        \
    M(Integer, Color)    \
    M(Text, Description) \
    M(Integer, DefLength)
XML_TYPE(TXMLTmCode, TXMLNode, DATA_TmCode)

#define DATA_RegTmCode(M) M(Items, TmCode, TXMLTmCode)
XML_TYPE(TXMLRegTmCode, TXMLNode, DATA_RegTmCode)

#define DATA_CodeNumberCheck(M) \
    M(Text, Name)               \
    M(Text, RegCheck)           \
    M(Text, EvalCheck)
XML_TYPE(TXMLCodeNumberCheck, TXMLNode, DATA_CodeNumberCheck)

#define DATA_CodeNumber(M) \
    M(Text, Name)          \
    M(Text, RegCodeNumber) \
    M(Text, GetCodeNumber) \
    M(Text, RegDisplay)    \
    M(Text, GetDisplay)    \
    M(Text, RegSex)        \
    M(Text, GetSex)        \
    M(Text, RegBirthDate)  \
    M(Text, GetBirthDate)  \
    M(List, CodeNumberCheck, TXMLCodeNumberCheck)
XML_TYPE(TXMLCodeNumber, TXMLNode, DATA_CodeNumber)

#define DATA_RegCodeNumbertype(M) M(Element, CodeNumber, TXMLCodeNumber)
XML_TYPE(TXMLRegCodeNumbertype, TXMLNode, DATA_RegCodeNumbertype)

#define DATA_OccasionActivityType(M) \
    M(Text, Name)                    \
    M(Text, Module)                  \
    M(Text, Description)
XML_TYPE(TXMLOccasionActivityType, TXMLNode, DATA_OccasionActivityType)

#define DATA_OccasionType(M) \
    M(Text, Name)            \
    M(Text, Description)     \
    M(List, OccasionActivityType, TXMLOccasionActivityType)
XML_TYPE(TXMLOccasionType, TXMLNode, DATA_OccasionType)

#define DATA_OccasionTemplate(M) \
    M(Text, Name)                \
    M(Text, Description)         \
    M(List, OccasionType, TXMLOccasionType)
XML_TYPE(TXMLOccasionTemplate, TXMLNode, DATA_OccasionTemplate)

#define DATA_RegOccasionTemplate(M) M(Element, OccasionTemplate, TXMLOccasionTemplate)
XML_TYPE(TXMLRegOccasionTemplate, TXMLNode, DATA_RegOccasionTemplate)

}
