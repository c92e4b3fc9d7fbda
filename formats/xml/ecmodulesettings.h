#pragma once
#include "formats/xml/xmltype.h"

// What an economy module switches on and off for all its users. The client only reads it; what it changes stays in memory.
namespace EcModuleSettingsXML {

#define ECMODULESETTINGS_Common(M)                \
    M(Boolean, FilterItemList)                    \
    M(Boolean, SaveArtWithOutQ)                   \
    M(Boolean, AddingArtDuringRegistration)       \
    M(Boolean, ShowLiable)                        \
    M(Boolean, ShowZRKUnit)                       \
    M(Boolean, ShowItemList)                      \
    M(Boolean, CheckForPendingArticle)            \
    M(Boolean, OpenEcUnitCombo)                   \
    M(Text, ApplicationType)                      \
    M(Boolean, PrintSaveOnlyArticle)              \
    M(Integer, ChildStatusUnderAge)               \
    M(Integer, ElderlyStatusOverAge)              \
    M(Text, ChildStatusFilterString)              \
    M(Text, ElderlyStatusFilterString)            \
    M(Boolean, FilterOnAgeStatus)                 \
    M(Integer, AdminLevelForConfigureMode)        \
    M(Boolean, SetUserAsLiableIfInList)           \
    M(Boolean, CareLiableIsMandatory)             \
    M(Boolean, ZRKUnitIsMandatory)                \
    M(Boolean, ResetAndPopZRKUnit)                \
    M(Boolean, AllowCancelationInClosedSession)   \
    M(Boolean, AutoSaveOthersPartOfStrArticle)    \
    M(Boolean, OpenPatientDialogueOnReset)        \
    M(Boolean, OpenWhoAndWhereDialogueOnReset)    \
    M(Boolean, ShowSearcCodeInArticleList)        \
    M(Boolean, ShowArticleCodeInArticleList)      \
    M(Boolean, ClosePatientAfterPayment)          \
    M(Integer, AddDiagnosisToArticle)             \
    M(Integer, DiagnosisRequiredLevel)            \
    M(Text, AppSubSystem)                         \
    M(Boolean, EcContractLiableIsMandatory)       \
    M(Integer, EcFeeCalculate)                    \
    M(Text, ExtFilterCaption)                     \
    M(Text, EcUnitCaption)                        \
    M(Boolean, GroupClaimBasisPrintOutByEcUnitID) \
    M(Boolean, ExportEcClaimBasisToDefaultXML)    \
    M(Text, EcClaimBasisDefaultXMLPath)           \
    M(Boolean, SelectMultipleArticlesDefault)     \
    M(Boolean, DisableSaveOnlyArticle)            \
    M(Integer, PatientCodesRequired)              \
    M(Boolean, ShowFeeInArticleList)              \
    M(Boolean, EnableEditableFee)                 \
    M(Boolean, EnableCompanyInvoiceFromCashreg)   \
    M(Boolean, NetCompensationAsDefault)          \
    M(Integer, SetEcContractByAddressID)          \
    M(Boolean, AgeLimitByYearOfBirth)
XML_TYPE(TXMLEcModuleCommonSettings, TXMLNode, ECMODULESETTINGS_Common)

}

inline EcModuleSettingsXML::TXMLEcModuleCommonSettings NewEcModuleCommonSettings()
{
    return NewXMLRoot<EcModuleSettingsXML::TXMLEcModuleCommonSettings>("EcModuleCommonSettings");
}

inline EcModuleSettingsXML::TXMLEcModuleCommonSettings GetEcModuleCommonSettings(const TXMLDocument &document)
{
    return GetXMLRoot<EcModuleSettingsXML::TXMLEcModuleCommonSettings>(document, "EcModuleCommonSettings");
}
