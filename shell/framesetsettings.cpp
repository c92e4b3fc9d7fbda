#include "shell/framesetsettings.h"
#include "controls/style.h"
#include "core/session/colours.h"
#include "framework/container.h"
#include "framework/customsettings.h"
#include "framework/settingsdialog.h"
#include "framework/smallforms.h"
#include "shell/caption.h"
#include "shell/containers.h"
#include "shell/window.h"

void FramesetSettings::LoadFramesetSettings()
{
    const auto chosen = TZVCustomSettings(main_.frameData->settings.get(), TZVFramesetSettings::path).Read<TZVFramesetSettings>();
    main_.form.SlidNavigator->SetPanelState(chosen.slideState == "spSlide" ? spSlide : spFixed);
    if (chosen.slideWidth > 40)
        main_.form.SlidNavigator->SetOpenWidth(chosen.slideWidth);
    main_.frameData->Colors().SetColorSchema(chosen.colorSchema);
    main_.frameData->Colors().Div().SetUseTabulatorColor(chosen.stripes);
    TDimmerForm::Instance()->SetAlphaBlendValue(chosen.dimmer);
    for (TZVFramesetContainer *const container : main_.containers->GetContainers())
        container->SetNavigatorFontSize(chosen.navigatorFontSize);
    main_.caption->ApplyColours();
}

void FramesetSettings::RefreshActionState(bool) {}

void FramesetSettings::ShowSettingsDialog(TModuleID module, const QString &parameters)
{
    TfrmSettings dialog(&main_);
    dialog.AddModulePages(main_.GetMyWorkContainer()->GetDataModules(), parameters);
    dialog.SetStartModule(module);
    dialog.ShowModal();
}

#include "moc_framesetsettings.cpp"
