#include "modules/economy/settings/ecsettings.h"
#include "core/facade/economy/ecclient.h"
#include "core/session/ask.h"

namespace {
struct MissingElements {
    const IXMLEcModuleCommonSettings &settings;

    template<class T> void Value(const char *name, T (IXMLEcModuleCommonSettings::*)() const, void (IXMLEcModuleCommonSettings::*set)(const T &) const) const
    {
        if (settings.HasChild(name))
            return;
        const QMap<QString, QVariant> defaults{
            {"ApplicationType", "STANDARD"}, {"ShowSearcCodeInArticleList", true}, {"AppSubSystem", "NoSubSystem"}, {"ShowFeeInArticleList", true},
            {"ExtFilterCaption", QCoreApplication::translate("EconomySettings", "Filter code")},
            {"EcUnitCaption", QCoreApplication::translate("EconomySettings", "Cash register unit")}};
        (settings.*set)(defaults.value(name).template value<T>());
    }
};
}

IXMLEcModuleCommonSettings LoadEcModuleCommonSettings(int ecModuleID)
{
    const QString stored = Ask(&IEcClient::GetEcModule, ecModuleID).Text("Settings");
    const IXMLEcModuleCommonSettings settings = stored.isEmpty() ? NewEcModuleCommonSettings() : GetEcModuleCommonSettings(LoadXMLText(stored));
    if (stored.isEmpty())
        settings.OwnerDocument().SetEncoding("UTF-8");
    SetEcModuleCommonSettingsDefaults(settings);
    return settings;
}

void SetEcModuleCommonSettingsDefaults(const IXMLEcModuleCommonSettings &settings)
{
    const MissingElements missing{settings};
    IXMLEcModuleCommonSettings::Members(missing);
    // What the cashier is not offered cannot be demanded of him.
    if (!settings.ShowLiable())
        settings.SetCareLiableIsMandatory(false);
    if (!settings.ShowZRKUnit()) {
        settings.SetZRKUnitIsMandatory(false);
        settings.SetResetAndPopZRKUnit(false);
    }
    if (settings.AddDiagnosisToArticle() == 0)
        settings.SetDiagnosisRequiredLevel(0);
}

TZVCustomSettings TZVEconomySettings::Node(int ecModuleID)
{
    return {FrameData()->settings.get(), ModuleSettingsPath(miEconomy) + QString("\\EcModuleID[%1]").arg(ecModuleID)};
}

TZVCustomSettings TZVEconomySettings::LocalNode()
{
    return {FrameData()->settings.get(), LocalSettingsPath(miEconomy)};
}
