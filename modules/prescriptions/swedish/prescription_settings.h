#pragma once
#include "modules/prescriptions/graphsettings.h"

enum PaymentAccountType { atNoAccount = 0, atBankGiro, atPlusGiro };

// The user's choices in the Swedish prescriptions; the aids are sent with them too.
struct TZVPrescriptionSettings : GraphSettings {
    int accountType = atNoAccount;
    bool calculateDDD = false, checkCurrentPrescriptions = false;
    int interactionSort = 0;            // 0 by drug name, 1 by classification
    PatientID lastPrescriptionPatID{-1};
    AddressID msgReceiver{-1};
    bool msgReminder = false;
    int outputType = 1, prescriberFee = 0;
    QString prescriberType;
    int regionID = -1;
    int selectedSearchTab = 0;          // 1: the drug templates
    int selectedTemplateList = -1;
    bool showABInteraction = false, showArticles = false, showPrinterSettings = false, showTemplateGroups = true;

    static auto Fields()
    {
        using S = TZVPrescriptionSettings;
        return std::tuple_cat(GraphSettings::Fields(), std::tuple{
            Field{"AccountType", &S::accountType}, Field{"CalculateDDD", &S::calculateDDD},
            Field{"CheckCurrentPrescriptions", &S::checkCurrentPrescriptions}, Field{"InteractionSort", &S::interactionSort},
            Field{"LastPrescriptionPatID", &S::lastPrescriptionPatID}, Field{"MsgReceiver", &S::msgReceiver},
            Field{"MsgReminder", &S::msgReminder}, Field{"OutputType", &S::outputType}, Field{"PrescriberFee", &S::prescriberFee},
            Field{"PrescriberType", &S::prescriberType}, Field{"RegionID", &S::regionID}, Field{"SelectedSearchTab", &S::selectedSearchTab},
            Field{"SelectedTemplateList", &S::selectedTemplateList}, Field{"ShowABInteraction", &S::showABInteraction},
            Field{"ShowArticles", &S::showArticles}, Field{"ShowPrinterSettings", &S::showPrinterSettings},
            Field{"ShowTemplateGroups", &S::showTemplateGroups}});
    }

    static TZVPrescriptionSettings Load();
    static TZVPrescriptionSettings Of(UserDataID prescriber, UnitID unit);      // who need not be the one who is logged in
    void Save() const;                  // of what was loaded just before: other frames write here too
};

inline int GetRegionID() { return TZVPrescriptionSettings::Load().regionID; }
