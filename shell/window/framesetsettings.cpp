#include "shell/window/framesetsettings.h"
#include "controls/style.h"
#include "core/base/text.h"
#include "core/session/colours.h"
#include "framework/container.h"
#include "framework/customsettings.h"
#include "framework/module.h"
#include "framework/settingsdialog.h"
#include "framework/smallforms.h"
#include "shell/settings/shellsettings.h"
#include "shell/window/actions.h"
#include "shell/window/caption.h"
#include "shell/window/containers.h"
#include "shell/window/session.h"
#include "shell/window/toolbars.h"
#include "shell/window/window.h"

FramesetSettings::FramesetSettings(TfrmMain &main) : main_(main)
{
    qApp->installEventFilter(this);
}

bool FramesetSettings::eventFilter(QObject *object, QEvent *e)
{
    if (e->type() == QEvent::ToolTip && object->isWidgetType())
        static_cast<QWidget *>(object)->setToolTipDuration(hintHidePause_);
    return false;
}

void FramesetSettings::LoadFramesetSettings(bool navigatorToo)
{
    const auto chosen = TZVCustomSettings(main_.frameData->settings.get(), TZVFramesetSettings::path).Read<TZVFramesetSettings>();
    if (navigatorToo)
        main_.form.SlidNavigator->SetPanelState(chosen.slideState == "spSlide" ? spSlide : spFixed);
    if (navigatorToo && chosen.slideWidth > 40)
        main_.form.SlidNavigator->SetOpenWidth(chosen.slideWidth);
    if (navigatorToo)
        navigator_.Begin(TZVFramesetSettings::path, [this](TRegItem *node) { WriteNavigator(node); });
    main_.frameData->Colors().SetColorSchema(chosen.colorSchema);
    main_.frameData->Colors().Div().SetUseTabulatorColor(chosen.stripes);
    main_.actions->tools->menuAction()->setVisible(chosen.toolsMenu);
    hintHidePause_ = chosen.hintHidePause;
    TDimmerForm::Instance()->SetAlphaBlendValue(chosen.dimmer);
    for (TZVFramesetContainer *const container : main_.containers->GetContainers()) {
        container->SetNavigatorFontSize(chosen.navigatorFontSize);
        container->SetTabsAtBottom(chosen.tabPos == "Down");
        container->SetDropTabSplit(chosen.dropTabSplit);
    }
    main_.caption->ApplyColours();
}

void FramesetSettings::StoreNavigator()
{
    navigator_.Store([this](TRegItem *node) { WriteNavigator(node); });
}

void FramesetSettings::WriteNavigator(TRegItem *node) const
{
    auto chosen = TZVCustomSettings(node).Read<TZVFramesetSettings>();
    chosen.slideState = main_.form.SlidNavigator->GetPanelState() == spSlide ? "spSlide" : "spFixed";
    if (main_.form.SlidNavigator->GetPanelState() == spFixed)
        chosen.slideWidth = main_.form.SlidNavigator->sizeHint().width();
    TZVCustomSettings(node).Write(chosen);
}

void FramesetSettings::LoadDesktopMenu()
{
    TfrmSettingsPanel panel;
    TRegItem copy("Panel");
    panel.LoadDesktops(main_.frameData->settings.get());
    panel.CopySettings(copy);
    QMenu &menu = *main_.actions->toolPanel;
    menu.clear();
    const TRegItem *const desktops = copy.FindItem("Settings");
    for (int i = 0; desktops && i < desktops->Count(); ++i) {
        const TRegItem *const name = desktops->GetChild(i)->FindItem("name");
        if (!name)
            continue;
        const QString caption = name->GetValueAsString();
        QAction *const entry = menu.addAction(QString(caption).replace('&', "&&"));
        const bool current = caption.contains('[');
        entry->setObjectName("meTool" + QString::number(GetIndexFromItemName(desktops->GetChild(i)->Name())));
        entry->setCheckable(true);
        entry->setChecked(current);
        // Queued: it builds this menu anew.
        on(entry, &QAction::triggered, this, [=, this] { current ? LoadDesktopMenu() : main_.toolBars->ReloadToolbars(caption); }, Qt::QueuedConnection);
    }
}

void FramesetSettings::RefreshActionState(bool firstActivation)
{
    main_.toolBars->UpdateToolbarVisibility();
    main_.toolBars->BindModuleButtons(firstActivation);
    main_.toolBars->AssignShortCuts();
    main_.UpdateActions();
}

void FramesetSettings::ShowSettingsDialog(TModuleID module, const QString &parameters)
{
    guarded(&main_, [] { RefreshUserSettings(); });
    TRegItem *const settings = main_.frameData->settings.get();
    const auto navigator = [=] { return TZVCustomSettings(settings, TZVFramesetSettings::path).Read<TZVFramesetSettings>().slideState; };
    const auto hidden = [=] { return TZVCustomSettings(settings, TUserModFramesetSettings::path).Read<TUserModFramesetSettings>().hidedModules; };
    const QString navigatorBefore = navigator();
    const QList<int> hiddenBefore = hidden();
    TfrmSettings dialog(&main_);
    auto *const workspace = new TfrmFrameSet_Settings(&dialog);
    main_.toolBars->SaveToolbars();
    main_.toolBars->PreparePanel(workspace->ToolBars());
    dialog.AddModulePages(main_.GetMyWorkContainer()->GetDataModules(), parameters);
    dialog.SetStartModule(module);
    if (dialog.ShowModal() != mrOk)
        return;
    if (workspace->WorkspaceChanged()) {
        LoadFramesetSettings(navigator() != navigatorBefore);           // else it stays as the user has it now
        main_.toolBars->LoadToolbars();
        RefreshActionState(false);
    }
    if (hidden() != hiddenBefore)
        for (TZVFramesetContainer *const container : main_.containers->GetContainers()) {
            container->RebuildNavigator();
            for (TZVdaModule *const any : container->GetDataModules().mid(0, 1))
                any->NotifyContainer(nfContainer, nkMenus);
        }
    main_.session->StoreSettings();
}

#include "moc_framesetsettings.cpp"
