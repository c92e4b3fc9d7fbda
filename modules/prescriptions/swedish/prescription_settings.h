#pragma once
#include "modules/prescriptions/settings.h"

enum PaymentAccountType { atNoAccount = 0, atBankGiro, atPlusGiro };

// The user's choices in the Swedish prescriptions; the aids are sent with them too.
struct TZVPrescriptionSettings : StoredSettings<TZVPrescriptionSettings, miPrescription, FormSettings> {
    int accountType = atNoAccount;
    bool calculateDDD = false, checkCurrentPrescriptions = false;
    PatientID lastPrescriptionPatID{-1};
    AddressID msgReceiver{-1};
    int prescriberFee = 0, regionID = -1;
    bool selectedSearchTab = false;     // the search begins with the drug templates
    int selectedTemplateList = -1;
    bool showTemplateGroups = true;

    static auto Fields()
    {
        using S = TZVPrescriptionSettings;
        return std::tuple_cat(FormSettings::Fields(), std::tuple{
            Field{"AccountType", &S::accountType}, Field{"CalculateDDD", &S::calculateDDD},
            Field{"CheckCurrentPrescriptions", &S::checkCurrentPrescriptions}, Field{"LastPrescriptionPatID", &S::lastPrescriptionPatID},
            Field{"MsgReceiver", &S::msgReceiver}, Field{"PrescriberFee", &S::prescriberFee}, Field{"RegionID", &S::regionID},
            Field{"SelectedSearchTab", &S::selectedSearchTab}, Field{"SelectedTemplateList", &S::selectedTemplateList},
            Field{"ShowTemplateGroups", &S::showTemplateGroups}});
    }
};

inline int GetRegionID() { return TZVPrescriptionSettings::Load().regionID; }
