#include "shell/window/toolbars.h"
#include "core/base/guarded.h"
#include "core/session/party.h"
#include "framework/actionscope.h"
#include "framework/container.h"
#include "framework/customsettings.h"
#include "framework/module.h"
#include "framework/settingspanel.h"
#include "shell/window/actions.h"
#include "shell/window/containers.h"
#include "shell/window/framesetsettings.h"
#include "shell/window/window.h"

namespace {
TZVShortCutList ListOf(const QList<QAction *> &actions)
{
    TZVShortCutList list;
    for (const QAction *const action : actions)
        list.Add(*action);
    return list;
}

// Whether a module's action is meant for containers of the kind. One that is meant for all of them counts as the main window's.
bool Fits(const QString &action, int containerKind)
{
    return BelongsTo(action, containerKind == ckMyWork ? acUser : acPatient);
}
}

MainToolBars::MainToolBars(TfrmMain &main) : main_(main), standard_(ListOf(main.actions->GetAll()))
{
    main.form.ControlBar_Top->setContextMenuPolicy(Qt::PreventContextMenu);         // Qt's hides tool bars
    main.form.ControlBar_Top->setAnimated(false);
}

QList<QToolBar *> MainToolBars::GetToolBars() const
{
    return main_.form.ControlBar_Top->findChildren<QToolBar *>(Qt::FindDirectChildrenOnly);
}

QList<QAction *> MainToolBars::GetModuleActions() const
{
    QList<QAction *> actions;
    TZVFramesetContainer *const active = main_.GetActiveContainer();
    for (TZVdaModule *const module : active ? active->GetDataModules() : QList<TZVdaModule *>())
        if (module->TakesPart())
            for (QAction *const action : module->GetPermittedActionManager(active->GetKind()))
                if (action->objectName().startsWith("act"))
                    actions << action;
    return actions;
}

// What the user has chosen

void MainToolBars::PreparePanel(TfrmSettingsPanel &panel)
{
    const auto chosen = TZVCustomSettings(main_.frameData->settings.get(), TZVFramesetSettings::path).Read<TZVFramesetSettings>();
    panel.LoadDesktops(main_.frameData->settings.get());
    panel.SetShortCutLists(&ModuleShortCuts_, &MainShortCuts_);
    panel.SetTargetControl(main_.form.ControlBar_Top);
    panel.largeToolButtons = chosen.largeToolButtons;
}

void MainToolBars::LoadToolbars()
{
    MainShortCuts_ = standard_;
    FillModuleShortCuts();
    TfrmSettingsPanel panel;
    PreparePanel(panel);
    panel.FillShortCutTrees();
    panel.BuildToolBars();
    for (const auto &entry : MainShortCuts_.Entries())
        main_.actions->Get(qPrintable(entry.name))->setShortcut(entry.shortCut);
    main_.settings->LoadDesktopMenu();
}

// "My work" has every module that the user may use, those of casebooks too.
void MainToolBars::FillModuleShortCuts()
{
    ModuleShortCuts_.Clear();
    for (const auto &[kind, flag] : {std::pair(ckMyWork, mfMyWork), std::pair(ckCaseBook, mfCaseBook)})
        for (TZVdaModule *const module : main_.GetMyWorkContainer()->GetDataModules())
            if (module->GetModuleFlags() & flag)
                for (const QAction *const action : module->GetPermittedActionManager(kind))
                    if (Fits(action->objectName(), kind))
                        ModuleShortCuts_.Add(*action);
}

void MainToolBars::SaveToolbars()
{
    TfrmSettingsPanel panel;
    PreparePanel(panel);
    panel.StoreToolBarPlaces();
}

void MainToolBars::ReloadToolbars(const QString &desktop)
{
    SaveToolbars();
    TfrmSettingsPanel panel;
    PreparePanel(panel);
    panel.SwitchDesktop(desktop);
    main_.settings->LoadDesktopMenu();
    main_.settings->RefreshActionState(false);
}

// A tool bar that is being moved finds a new row only where there is room for one: before it leaves its place.
bool MainToolBars::eventFilter(QObject *object, QEvent *e)
{
    QMainWindow *const host = main_.form.ControlBar_Top;
    const auto *const bar = static_cast<QToolBar *>(object);
    if (e->type() == QEvent::MouseButtonPress) {
        QStyleOptionToolBar option;
        option.initFrom(bar);
        option.state |= QStyle::State_Horizontal;
        option.features = QStyleOptionToolBar::Movable;
        if (bar->style()->subElementRect(QStyle::SE_ToolBarHandle, &option, bar).contains(static_cast<QMouseEvent *>(e)->position().toPoint())) {
            host->setMinimumHeight(host->height() + 2 * bar->height());         // the lower half counts as the lower edge
            host->parentWidget()->layout()->activate();
        }
    } else if (e->type() == QEvent::MouseButtonRelease && host->minimumHeight())
        QMetaObject::invokeMethod(this, [=, this] {
            host->setMinimumHeight(0);
            host->parentWidget()->layout()->activate();
            guarded(this, [this] { SaveToolbars(); });
        }, Qt::QueuedConnection);
    return false;
}

// What the shown container makes of it

void MainToolBars::UpdateToolbarVisibility()
{
    const int shown = main_.containers->IsWorkspaceHidden() || !main_.GetActiveContainer() ? -1 : main_.GetActiveIndex() > 0;
    for (QToolBar *const bar : GetToolBars()) {
        bar->installEventFilter(this);
        bar->setVisible(bar->property("tag").toInt() == 2 || bar->property("tag").toInt() == shown);
    }
}

// Each container has modules of its own: a button that stayed with another one would write in another patient's casebook.
void MainToolBars::BindModuleButtons(bool createToolBars)
{
    QHash<QString, QWidget *> places;
    for (const QToolBar *const bar : GetToolBars())
        for (QWidget *const control : bar->findChildren<QWidget *>(Qt::FindDirectChildrenOnly)) {
            const QString name = control->objectName();
            const QString action = name.startsWith("btn") ? name.mid(3) : name.startsWith("comp_") ? name.mid(5) : QString();
            if (!BelongsTo(action, acPatient) && !BelongsTo(action, acUser))
                continue;
            places[action] = control;
            ShowToolControl(control, false);
            if (auto *const button = qobject_cast<QToolButton *>(control); button && button->defaultAction()) {
                button->removeAction(button->defaultAction());
                button->setDefaultAction(nullptr);
            }
        }
    const TZVFramesetContainer *const active = main_.GetActiveContainer();
    for (QAction *const action : GetModuleActions()) {
        if (!Fits(action->objectName(), active->GetKind()))
            continue;
        if (createToolBars && BelongsTo(action->objectName(), acPnlBotom))
            CreateModuleToolbar(action);
        QWidget *const place = places.value(action->objectName());
        if (!place)
            continue;
        ShowToolControl(place, true);
        if (auto *const button = qobject_cast<QToolButton *>(place)) {
            button->setDefaultAction(action);
            continue;
        }
        // A component is made once for each container and goes with its module.
        const auto parts = place->findChildren<QWidget *>(Qt::FindDirectChildrenOnly);
        QWidget *own = nullptr;
        for (QWidget *const part : parts) {
            const bool isOwn = part->property("action").value<QObject *>() == action;
            part->setVisible(isOwn);
            own = isOwn ? part : own;
        }
        if (own)
            continue;
        ExecuteIn(*action, place);
        for (QWidget *const part : place->findChildren<QWidget *>(Qt::FindDirectChildrenOnly))
            if (!parts.contains(part)) {
                part->setProperty("action", QVariant::fromValue<QObject *>(action));
                QObject::connect(action, &QObject::destroyed, part, &QObject::deleteLater);
            }
    }
}

void MainToolBars::CreateModuleToolbar(QAction *action)
{
    QWidget *const host = main_.GetActiveContainer()->GetToolBarHost();
    auto *const bar = new QToolBar(host);
    host->layout()->addWidget(bar);
    ExecuteIn(*action, bar);
    if (bar->actions().isEmpty())
        delete bar;
}

void MainToolBars::AssignShortCuts()
{
    TZVFramesetContainer *const active = main_.GetActiveContainer();
    QHash<QString, QKeySequence> chosen;
    for (const auto &entry : ModuleShortCuts_.Entries())
        chosen[entry.name] = entry.shortCut;
    for (QAction *const action : GetModuleActions())
        if (Fits(action->objectName(), active->GetKind())) {
            if (chosen.contains(action->objectName()))
                action->setShortcut(chosen[action->objectName()]);
            active->addAction(action);          // Qt hears the keys of a widget's actions only while it is shown
        }
}

#include "moc_toolbars.cpp"
