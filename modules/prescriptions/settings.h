#pragma once
#include "framework/modulesettings.h"
#include "modules/prescriptions/medication.h"

// How the medication graph looks; it stands among the settings of each prescription module.
struct GraphSettings {
    // Continuous, when necessary, temporary: of current prescriptions, then of expired ones
    QColor color1{0, 0, 255}, color2{255, 255, 0}, color3{0, 255, 0}, color4{0, 0, 128}, color5{128, 128, 0}, color6{0, 128, 0};
    int zoom = 0;                       // 0: "x 1"

    static constexpr auto Colors()
    {
        using S = GraphSettings;
        return std::array{&S::color1, &S::color2, &S::color3, &S::color4, &S::color5, &S::color6};
    }
    static auto Fields()
    {
        using S = GraphSettings;
        return std::tuple{Field{"GrafBarColor1", &S::color1}, Field{"GrafBarColor2", &S::color2}, Field{"GrafBarColor3", &S::color3},
                          Field{"GrafBarColor4", &S::color4}, Field{"GrafBarColor5", &S::color5}, Field{"GrafBarColor6", &S::color6},
                          Field{"GrafZoom", &S::zoom}};
    }
};

// What the prescribers of the national forms choose alike.
struct FormSettings : GraphSettings {
    int interactionSort = 0;            // 0 by drug name, 1 by classification
    bool msgReminder = false;
    int outputType = 1;                 // its place in the list of outputs
    QString prescriberType;
    bool showABInteraction = false, showArticles = false, showPrinterSettings = false;

    static auto Fields()
    {
        using S = FormSettings;
        return std::tuple_cat(GraphSettings::Fields(), std::tuple{
            Field{"InteractionSort", &S::interactionSort}, Field{"MsgReminder", &S::msgReminder}, Field{"OutputType", &S::outputType},
            Field{"PrescriberType", &S::prescriberType}, Field{"ShowABInteraction", &S::showABInteraction},
            Field{"ShowArticles", &S::showArticles}, Field{"ShowPrinterSettings", &S::showPrinterSettings}});
    }
};

// S is the struct that derives from it, with the user's choices in this module.
template<class S, TModuleID module, class Alike> struct StoredSettings : Alike {
    static S Load() { return ModuleSettings(module).template Read<S>(); }
    static S Of(UserDataID prescriber, UnitID unit)     // who need not be the one who is logged in
    {
        return TZVCustomSettings(GetPrescriberSettingsNode(prescriber, unit, module).get()).template Read<S>();
    }
    void Save() const { ModuleSettings(module).Write(static_cast<const S &>(*this)); }      // of what was loaded just before: other frames write here too
};
