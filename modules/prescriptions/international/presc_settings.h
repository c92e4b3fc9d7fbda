#pragma once
#include "modules/prescriptions/settingspages.h"

// The user's choices in the international prescriptions.
struct TZVPrescSettings : StoredSettings<TZVPrescSettings, miPresc, GraphSettings> {
    bool amountShow = false, reimbursmentShow = false;
    int defaultIterations = 1, maxIterations = 6;
    AddressID lastAddressID;
    bool rememberPrinter = true, savePrint = true, saveSend = false;
    int lastRegisterID = 0, preferedRegisterID = 0;
    bool rememberRegister = true, useSearchFrame = true;
    bool remindNoDiagnosis = true, selTodayDiagnose = true;
    int selectedTemplateList = -1;
    bool showTemplateGroups = true, startWithTemplate = false;

    static auto Fields()
    {
        using S = TZVPrescSettings;
        return std::tuple_cat(GraphSettings::Fields(), std::tuple{
            Field{"AmountShow", &S::amountShow}, Field{"ReimbursmentShow", &S::reimbursmentShow},
            Field{"DefaultIterations", &S::defaultIterations}, Field{"MaxIterations", &S::maxIterations},
            Field{"LastAddressID", &S::lastAddressID}, Field{"RememberPrinter", &S::rememberPrinter},
            Field{"SavePrint", &S::savePrint}, Field{"SaveSend", &S::saveSend}, Field{"LastRegisterID", &S::lastRegisterID},
            Field{"PreferedRegisterID", &S::preferedRegisterID}, Field{"RememberRegister", &S::rememberRegister},
            Field{"UseSearchFrame", &S::useSearchFrame}, Field{"RemindNoDiagnosis", &S::remindNoDiagnosis},
            Field{"SelTodayDiagnose", &S::selTodayDiagnose}, Field{"SelectedTemplateList", &S::selectedTemplateList},
            Field{"ShowTemplateGroups", &S::showTemplateGroups}, Field{"StartWithTemplate", &S::startWithTemplate}});
    }
};

class TZVPrescSettingsFrame : public PrescriptionSettings<TZVPrescSettings> {
    Q_OBJECT

public:
    explicit TZVPrescSettingsFrame(QWidget *parent);
    void LoadSettings() override;

private:
    QComboBox *const cbPreselectedRegister;
};
