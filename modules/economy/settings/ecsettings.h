#pragma once
#include "formats/xml/ecmodulesettings.h"
#include "framework/customsettings.h"

// A handle: its copies are one document. One that was not loaded is none and tests false.
using IXMLEcModuleCommonSettings = EcModuleSettingsXML::TXMLEcModuleCommonSettings;

IXMLEcModuleCommonSettings LoadEcModuleCommonSettings(int ecModuleID);      // with every element present
void SetEcModuleCommonSettingsDefaults(const IXMLEcModuleCommonSettings &settings);
// The module works with agreements and claims, and not with company invoices.
inline bool IsSwePrivate(const IXMLEcModuleCommonSettings &settings) { return settings.ApplicationType() == "SWEPRIVATE"; }

// What a user has chosen for himself in one economy module.
struct TZVEconomySettings {
    enum PatientDialogue { AsModule, Open, DoNotOpen };

    bool enableIncSearch = false, filterlistOnTheRight = false;
    int articleListHeight = -1, itemListHeight = -1, leftPanelWidth = -1, middlePanelWidth = -1;     // -1: as designed
    bool noPrintOutAsDefault = false;
    int openPatientDialogueOnReset = AsModule;
    bool paymentSummaryOnLowerRight = false, preliminaryClaimAsDefault = false, configureMode = false;
    bool saveArtWithOutQ = false, addingArtDuringRegistration = false;      // the register follows those of the module

    static constexpr auto Fields()
    {
        using S = TZVEconomySettings;
        return std::tuple{
            Field{"EnableIncSearch", &S::enableIncSearch}, Field{"FilterlistOnTheRight", &S::filterlistOnTheRight},
            Field{"ArticleListHeight", &S::articleListHeight}, Field{"ItemListHeight", &S::itemListHeight},
            Field{"LeftPanelWidth", &S::leftPanelWidth}, Field{"MiddlePanelWidth", &S::middlePanelWidth},
            Field{"NoPrintOutAsDefault", &S::noPrintOutAsDefault}, Field{"OpenPatientDialogueOnReset", &S::openPatientDialogueOnReset},
            Field{"PaymentSummaryOnLowerRight", &S::paymentSummaryOnLowerRight},
            Field{"PreliminaryClaimAsDefault", &S::preliminaryClaimAsDefault}, Field{"ConfigureMode", &S::configureMode},
            Field{"SaveArtWithOutQ", &S::saveArtWithOutQ}, Field{"AddingArtDuringRegistration", &S::addingArtDuringRegistration}};
    }

    static TZVEconomySettings Load(int ecModuleID) { return Node(ecModuleID).Read<TZVEconomySettings>(); }
    void Save(int ecModuleID) const { Node(ecModuleID).Write(*this); }

    // For the values that frames keep beside these: column widths, favourites, the short list of diagnoses.
    static TZVCustomSettings Node(int ecModuleID);
    static TZVCustomSettings LocalNode();               // on this computer, for all economy modules: printers, list columns
};
