#pragma once
#include "formats/registers/terms.h"

// Printouts, forms and outside programs.
namespace ZRKData {

#define DATA_RegExternalPrintout(M) \
    M(Text, ExternalPrintoutID)     \
    M(Text, Name)                   \
    M(Text, Exe)                    \
    M(Text, Description)            \
    M(Text, TypeOfPrintout)         \
    M(Text, Ver)                    \
    M(Text, Guid)
XML_TYPE(TXMLRegExternalPrintout, TXMLNode, DATA_RegExternalPrintout)

#define DATA_RegExtModule(M) \
    M(Text, Name)            \
    M(Text, ClassID)         \
    M(Boolean, Casebook)     \
    M(Boolean, Mywork)       \
    M(Boolean, Minimodule)   \
    M(Text, Template)        \
    M(Boolean, SendTo)
XML_TYPE(TXMLRegExtModule, TXMLNode, DATA_RegExtModule)

#define DATA_PluginReportTemplate(M) \
    M(Text, TemplateName)            \
    M(Text, Template)
XML_TYPE(TXMLPluginReportTemplate, TXMLNode, DATA_PluginReportTemplate)

#define DATA_RegPluginReport(M)                             \
    M(Text, PluginReportID)                                 \
    M(Text, Name)                                           \
    M(Text, ExecSQL)                                        \
    M(Text, DLL)                                            \
    M(Integer, RunParam)                                    \
    M(Text, Description)                                    \
    M(Text, Settings)                                       \
    M(List, PluginReportTemplate, TXMLPluginReportTemplate) \
    M(Text, CustomSettings)
XML_TYPE(TXMLRegPluginReport, TXMLNode, DATA_RegPluginReport)

#define DATA_RegReportDef(M) \
    M(Text, ReportName)      \
    M(Text, Name)            \
    M(Text, Template)
XML_TYPE(TXMLRegReportDef, TXMLNode, DATA_RegReportDef)

#define DATA_RegDocForm(M) \
    M(Text, FormName)      \
    M(Text, Form)
XML_TYPE(TXMLRegDocForm, TXMLNode, DATA_RegDocForm)

#define DATA_Heading(M) M(Element, Term, TXMLTerm)
XML_TYPE(TXMLHeading, TXMLNode, DATA_Heading)

#define DATA_DocForm(M) M(Element, RegDocForm, TXMLRegDocForm)
XML_TYPE(TXMLDocForm, TXMLNode, DATA_DocForm)

#define DATA_RegDocType(M)           \
    M(Text, Name)                    \
    M(Text, Direction)               \
    M(Element, Heading, TXMLHeading) \
    M(Boolean, SignWanted)           \
    M(Element, DocForm, TXMLDocForm) \
    M(Text, Description)             \
    M(Boolean, DocWatch)             \
    M(Integer, DoneBefore)           \
    M(Small, InputType)              \
    M(Text, DocName)                 \
    M(Boolean, TBValidated)          \
    M(Boolean, TBConfirmed)          \
    M(Boolean, TBAnswered)           \
    M(Text, Type)                    \
    M(Boolean, TBAddressed)          \
    M(Boolean, ShowAddressDlg)
XML_TYPE(TXMLRegDocType, TXMLNode, DATA_RegDocType)

}
