#pragma once
#include "formats/registers/catalogues.h"
#include "formats/registers/danishbilling.h"
#include "formats/registers/economy.h"
#include "formats/registers/prescriptions.h"
#include "formats/registers/settings.h"

// The document that carries registers from one installation or user to another.
namespace ZRKData {

#define DATA_Data(M)                                                    \
    M(List, RegMeasure, TXMLRegMeasure)                                 \
    M(List, RegDiagnose, TXMLRegDiagnose)                               \
    M(List, RegTerm, TXMLRegTerm)                                       \
    M(List, RegZipCode, TXMLRegZipCode)                                 \
    M(List, RegAtcCode, TXMLRegAtcCode)                                 \
    M(List, RegKeyword, TXMLRegKeywordType)                             \
    M(List, RegNoteTemplate, TXMLRegNoteTemplate)                       \
    M(List, RegExtModule, TXMLRegExtModule)                             \
    M(List, RegPluginReport, TXMLRegPluginReport)                       \
    M(List, RegMeasurement, TXMLRegKeywordType)                         \
    M(List, RegSymbol, TXMLRegSymbol)                                   \
    M(List, RegMeasurementTemplate, TXMLRegMeasurementTemplate)         \
    M(List, RegReportDef, TXMLRegReportDef)                             \
    M(List, RegDocForm, TXMLRegDocForm)                                 \
    M(List, RegVaccine, TXMLRegVaccine)                                 \
    M(List, RegPrescReg, TXMLRegPrescReg)                               \
    M(List, RegCPSInfo, TXMLRegCPSInfo)                                 \
    M(List, RegZNXServer, TXMLRegZNXServer)                             \
    M(List, RegZNXClient, TXMLRegZNXClient)                             \
    M(List, RegLabCatalog, TXMLRegLabCatalog)                           \
    M(List, RegTimeSerie, TXMLRegTimeSerie)                             \
    M(List, RegStatusCheckTemplate, TXMLRegStatusCheckTemplate)         \
    M(List, RegDrugDosage, TXMLRegDrugDosage)                           \
    M(List, RegPluginClassAdminImport, TXMLRegPluginClassAdminImport)   \
    M(List, RegHealthIssuesReg, TXMLRegHealthIssuesReg)                 \
    M(List, RegDrawSymbol, TXMLRegDrawSymbol)                           \
    M(List, RegDrawImage, TXMLRegDrawImage)                             \
    M(List, RegEcModule, TXMLRegEcModule)                               \
    M(List, RegTmCode, TXMLRegTmCode)                                   \
    M(List, RegCodeNumbertype, TXMLRegCodeNumbertype)                   \
    M(List, RegOccasionTemplate, TXMLRegOccasionTemplate)               \
    M(List, RegEDkArticles, TXMLRegEDkArticles)                         \
    M(List, RegEDkArticleCodes, TXMLRegEDkArticleCodes)                 \
    M(List, RegEDkArticleGroup, TXMLRegEDkArticleGroup)                 \
    M(List, RegEDkPatientGroup, TXMLRegEDkPatientGroup)                 \
    M(List, RegEDkHealthInsuranceGroup, TXMLRegEDkHealthInsuranceGroup) \
    M(List, RegRadiologyCatalog, TXMLRegRadiologyCatalog)               \
    M(List, RegEDkInvoiceType, TXMLRegEDkInvoiceType)                   \
    M(List, RegEDkOrganizationType, TXMLRegEDkOrganizationType)         \
    M(List, RegEDkReferralType, TXMLRegEDkReferralType)                 \
    M(List, RegEDkListReferralType, TXMLRegEDkListReferralType)         \
    M(List, RegDocType, TXMLRegDocType)                                 \
    M(List, RegUserCodeSys, TXMLRegKeywordType)                         \
    M(List, RegUnitCodeSys, TXMLRegKeywordType)                         \
    M(List, RegAddressCodeSys, TXMLRegKeywordType)                      \
    M(List, RegPatientCodeSys, TXMLRegKeywordType)                      \
    M(List, RegPrSvTemplate, TXMLRegPrSvTemplate)                       \
    M(List, RegAidProv, TXMLRegAidProv)                                 \
    M(List, RegPrIntTemplate, TXMLRegPrIntTemplate)                     \
    M(List, RegExternalPrintout, TXMLRegExternalPrintout)               \
    M(List, RegAutoCorrection, TXMLRegAutoCorrection)
XML_TYPE(TXMLData, TXMLNode, DATA_Data)

#define DATA_ZRKData(M) M(Element, Data, TXMLData)
XML_TYPE(TXMLZRKData, TXMLNode, DATA_ZRKData)

}

ZRKData::TXMLZRKData NewZRKData();
ZRKData::TXMLZRKData LoadZRKData(const QString &fileName);
