#include "shell/window/actions.h"
#include "controls/style.h"
#include "core/base/msgdialogs.h"
#include "core/facade/levels.h"
#include "core/session/newrecords.h"
#include "core/session/party.h"
#include "framework/container.h"
#include "framework/module.h"
#include "framework/smallforms.h"
#include "shell/window/caption.h"
#include "shell/window/containers.h"
#include "shell/window/editcommands.h"
#include "shell/window/framesetsettings.h"
#include "shell/window/fullscreen.h"
#include "shell/window/macros.h"
#include "shell/window/session.h"
#include "shell/window/startlist.h"
#include "shell/window/window.h"
#include "shell/window/workfor.h"

MainActions::MainActions(TfrmMain &main)
    : newMenu(new QMenu(tr("&New"), &main)), overviews(new QMenu(tr("&Overviews"), &main)), toolPanel(new QMenu(tr("&Toolpanel"), &main)),
      tools(new QMenu(tr("&Tools"), &main)), debug(new QMenu(tr("&Debug"), &main)), popupMenu(new QMenu(&main)), main_(main)
{
    MakeActions();
    MakeMenus();
}

QAction *MainActions::Get(const char *name) const
{
    return main_.findChild<QAction *>(name, Qt::FindDirectChildrenOnly);
}

QList<QAction *> MainActions::GetAll() const
{
    return main_.findChildren<QAction *>(QRegularExpression("^act[0-9]"), Qt::FindDirectChildrenOnly);
}

// Without a handler the command belongs to a part of the window that adds its own and then shows it.
QAction *MainActions::Add(const char *name, const char *category, const char *icon, const QString &caption, std::function<void()> execute)
{
    auto *const action = new QAction(icon ? Icon(icon) : QIcon(), caption, &main_);
    action->setObjectName(name);
    action->setProperty("category", category);
    action->setVisible(bool(execute));
    if (execute)
        on(action, &QAction::triggered, &main_, std::move(execute));
    main_.addAction(action);                // its shortcut works without a menu too
    return action;
}

QAction *MainActions::AddForContainer(const char *name, const char *category, const char *icon, const QString &caption,
                                      std::function<void(TZVFramesetContainer &)> execute)
{
    return Add(name, category, icon, caption, [this, execute = std::move(execute)] {
        if (TZVFramesetContainer *const active = main_.GetActiveContainer())
            execute(*active);
        UpdateActions();
    });
}

void MainActions::MakeActions()
{
    using Container = TZVFramesetContainer;
    AddForContainer("act03NoSplit", "catSplit", "nosplit", tr("&No split"), [](Container &c) { c.UnsplitActivePage(); });
    AddForContainer("act03SplitH", "catSplit", "splithorizontal", tr("&Split horizontally"), [](Container &c) { c.SplitActivePage(true); })->setCheckable(true);
    AddForContainer("act03SplitV", "catSplit", "splitvertical", tr("S&plit vertically"), [](Container &c) { c.SplitActivePage(false); })->setCheckable(true);
    AddForContainer("act03ToggleSplit", "catSplit", "swappanes", tr("To&ggle split contents"), [](Container &c) { c.ToggleSplitContents(); });
    AddForContainer("act01ToggleFocus", "catSplit", "togglefocus", tr("Toggle split focus"), [](Container &c) { c.ToggleSplitFocus(); });
    AddForContainer("act03SplitUp", "catSplit", "splitup", tr("Sp&lit up"), [](Container &c) { c.SplitUpActivePage(); });
    AddForContainer("act00CtrlPgUp", "catDiv", nullptr, "act00CtrlPgUp", [](Container &c) { c.ShowNextPage(-1); })->setShortcut(QKeySequence("Ctrl+PgUp"));
    AddForContainer("act00CtrlPgDn", "catDiv", nullptr, "act00CtrlPgDn", [](Container &c) { c.ShowNextPage(1); })->setShortcut(QKeySequence("Ctrl+PgDown"));
    AddForContainer("act02Print", "catFile", "print", tr("P&rint..."), [](Container &c) { c.PrintActive(); })->setShortcut(QKeySequence("Ctrl+P"));
    AddForContainer("act03Refresh", "catRunPat", "refresh", tr("R&efresh"), [this](Container &c) {
        main_.session->ShowPatientsAsStored();
        c.RefreshActive(false);
    })->setToolTip(tr("Refresh tab contents from database"));
    AddForContainer("act00Refresh", "catRunPat", "refresh", tr("&Refresh"), [this](Container &c) {
        main_.session->ShowPatientsAsStored();
        c.RefreshActive(true);
    });
    AddForContainer("act03NavigatorRefresh", "catRunPat", "refresh", tr("Re&fresh navigator"), [](Container &c) { c.RebuildNavigator(); });
    AddForContainer("act01PreView", "catDiv", "previewpanel", tr("Preview panel"),
                    [](Container &c) { c.TogglePreView(); })->setToolTip(tr("Preview panel on/off"));
    AddForContainer("act01Slide", "catDiv", "slidepanel", tr("Selections panel"),
                    [](Container &c) { c.ToggleSlidePanel(); })->setToolTip(tr("Selections panel on/off"));
    AddForContainer("act03SendCaseBook", "catPatient", "sendcasebook", tr("Se&nd / Print casebook..."),
                    [](Container &c) { sendCaseBook(c.GetParty()->GetPatient().patientID); });

    Add("act03GetPatient", "catPatient", "findpatient", tr("&Open casebook/Find patient..."), [this] { main_.ExecuteCommandText({}); });
    Add("act03PreviusPatient", "catPatient", "previous", tr("Previous casebook"), [this] { main_.containers->ShowPreviousCasebook(); });
    Add("act03ClosePatient", "catPatient", "closecasebook", tr("&Close casebook"), [this] { main_.containers->RequestClose(); });
    Add("act03ToggleStart_patient", "catRunPat", "switchwork", tr("T&oggle My work/Casebook"), [this] { main_.containers->ToggleMyWorkCasebook(); });
    Add("act01HideWorkSpace", "catRunPat", "hide", tr("&Hide/show workspace"), [this] { main_.containers->ToggleWorkspace(); });
    Add("act03TogleFullScreen", "catRunPat", "fullscreen", tr("Toggle f&ullscreen"),
        [this] { main_.fullScreen->Toggle(); })->setToolTip(tr("Fullscreen on/off"));
    Add("act03NavigatorOnOff", "catRunPat", "navigator", tr("H&ide/show navigator"), [this] {
        TZVSlidePanel &navigator = *main_.form.SlidNavigator;
        navigator.SetPanelState(navigator.GetPanelState() == spFixed ? spSlide : spFixed);
        main_.caption->LayoutPersonPanel();
        UpdateActions();
    })->setCheckable(true);

    Add("act00ProgramSettings", "catFile", nullptr, tr("Program settings..."));
    Add("act00ModulSettings", "catFile", "settings", tr("&Settings..."), [this] { main_.settings->ShowSettingsDialog(); });
    Add("act13SelectCareSupply", "catFile", "calendar", tr("Selec&t date/care provider..."), [this] {
        // A tool bar that is being built has its place for it in the tag.
        if (auto *const bar = qobject_cast<QToolBar *>(Get("act13SelectCareSupply")->property("tag").value<QObject *>()))
            main_.workFor->AddDropDown(bar);
        else
            main_.workFor->SelectDate();
    });
    Add("act01ChangeUser", "catFile", "logout", tr("&Log out/Change user..."), [this] { main_.session->ChangeUser(); });
    Add("act01SaveJob", "catEdit", "save", tr("Sa&ve work and exit"), [this] {
        main_.startList->SaveJob();
        main_.Exit();
        if (main_.isVisible())          // the user has chosen to stay, and will open other casebooks before the next exit
            main_.startList->ForgetJob();
    });
    Add("act00Close", "catFile", "absence", tr("E&xit"), [this] { main_.Exit(); });
    Add("act00Ide", "catFile", "idea", tr("Ideas and suggestions"));
    Add("act00AddTools", "Tools", "tools", tr("&Configure Tools..."));
    Add("act00Help", "catDiv", "help", tr("&Help"), [] { ShowHelpTopic({}); });
    Add("act00About", "catDiv", "info", tr("&About..."), [] { TAboutBox::ShowModal(); });

    Add("act01Macro", "catMacro", "macro", tr("&Macro..."), [this] { main_.macros->ChooseMacro(); });
    Add("act03MakeRunList", "catMacro", "macro", tr("&Create macro"), [this] { main_.macros->CreateMacro(false); })->setToolTip(tr("Create startlist"));
    Add("act03UseDefaultRunList", "catMacro", "macrodefault", tr("Cr&eate start macro"),
        [this] { main_.macros->CreateMacro(true); })->setToolTip(tr("Use common startlist"));
    QAction *const common = Add("act00MakeCommonRunList", "catMacro", "macrocommon", tr("Create common startlist"),
                                [this] { main_.macros->StoreCommonRunList(); });
    common->setToolTip(tr("Create common start macro"));
    common->setVisible(false);
    Add("act05UnitNotPrivate", "catPatient", "units", tr("Unit not private"), [this] { main_.form.NotPrivateUnitButton->DropDown(); });
    Add("act05UnitPrivate", "catPatient", "privateunit", tr("Unit Private"), [this] { main_.form.PrivateUnitButton->DropDown(); });

    const struct { const char *name, *icon; QString caption, hint; Qt::Key key; } edits[] = {
        {"act02EditCut", "cut", tr("&Cut"), tr("Cuts the selection and puts it on the Clipboard"), Qt::Key_X},
        {"act02EditCopy", "copy", tr("C&opy"), tr("Copies the selection and puts it on the Clipboard"), Qt::Key_C},
        {"act02EditPaste", "paste", tr("&Paste"), tr("Inserts Clipboard contents"), Qt::Key_V},
        {"act02EditSelectAll", "selectall", tr("&Select All"), tr("Selects the entire document"), Qt::Key_A}};
    for (const auto &edit : edits) {
        QAction *const action = Add(edit.name, "catEdit", edit.icon, edit.caption,
                                    [this, name = edit.name, key = edit.key] { main_.edit->Execute(*Get(name), key); });
        action->setStatusTip(edit.hint);
        action->setShortcut(Qt::CTRL | edit.key);
    }
    Add("act03CopyLink", "catEdit", "copylink", tr("Cop&y Link"), [this] { main_.edit->CopyLinks(); });
    AddForContainer("act03PasteLink", "catEdit", "pastelink", tr("P&aste Link"), [](Container &c) { c.PasteLinks(); });

    Add("actDebugSettings", "Debug", nullptr, tr("&Settings"));
    Add("actDebugContainer", "Debug", nullptr, tr("&Container"));
    Add("actDebugLincs", "Debug", nullptr, tr("&Links"));
    Add("Action4", "Debug", nullptr, tr("S&howContainerMenu"));
    Add("Action6", "Debug", nullptr, tr("Sho&wNavigator"));
    Add("actDebug640", "Debug", nullptr, tr("&640x480"));
    Add("actDebug1024", "Debug", nullptr, tr("&1024x768"));
    // Shows support that reports of errors arrive.
    Add("Terminate", "Debug", nullptr, tr("&Exeption"), [] { throw std::out_of_range("List index out of bounds (-1)"); });
}

QAction *MainActions::MakeEntry(const char *name, const QString &caption, QMenu *menu)
{
    QAction *const action = Get(name), *const entry = menu->addAction(action->icon(), caption);
    on(entry, &QAction::triggered, action, &QAction::trigger);
    const auto follow = [=] { entry->setEnabled(action->isEnabled()); };
    follow();
    on(action, &QAction::changed, entry, follow);
    return entry;
}

void MainActions::AddEntries(QMenu *menu, std::initializer_list<const char *> names)
{
    for (const char *const name : names)
        if (name)
            menu->addAction(Get(name));
        else
            menu->addSeparator();
}

void MainActions::MakeMenus()
{
    QMenuBar &bar = *main_.menuBar();
    AddEntries(bar.addMenu(tr("&File")), {"act03GetPatient", "act03ClosePatient", "act03Refresh", nullptr, "act00ModulSettings", "act01Macro", nullptr,
        "act13SelectCareSupply", "act01ChangeUser", nullptr, "act02Print", "act03SendCaseBook", nullptr, "act01SaveJob", "act00Close"});
    QMenu *const edit = bar.addMenu(tr("&Edit"));
    on(edit, &QMenu::aboutToShow, this, &MainActions::UpdateActions);       // lists do not tell when another row is chosen
    AddEntries(edit, {"act02EditCut", "act02EditCopy", "act02EditPaste", "act02EditSelectAll", nullptr, "act03CopyLink", "act03PasteLink"});
    bar.addMenu(newMenu);
    bar.addMenu(overviews);
    QMenu *const workspace = bar.addMenu(tr("&Workspace"));
    AddEntries(workspace, {"act03ToggleStart_patient", "act01HideWorkSpace", nullptr, "act03NoSplit", "act03SplitH", "act03SplitV",
                           "act03ToggleSplit", "act03SplitUp"});
    MakeEntry("act03Refresh", tr("&Refresh"), workspace);
    workspace->addSeparator();
    workspace->addMenu(toolPanel);
    AddEntries(workspace, {nullptr, "act03NavigatorOnOff", "act03NavigatorRefresh", "act03TogleFullScreen", nullptr, "act03MakeRunList",
                           "act03UseDefaultRunList",
        "act00MakeCommonRunList"});
    bar.addMenu(tools);
    AddEntries(tools, {"act00AddTools"});
    AddEntries(bar.addMenu(tr("&Help")), {"act00Help", "act00About"});
    bar.addMenu(debug);
    AddEntries(debug, {"actDebugSettings", "actDebugContainer", "actDebugLincs", "Action4", "Action6", "actDebug640", "Terminate", "actDebug1024"});
    // Qt would give the letter of a hidden menu the focus, and all that is typed behind it would be lost.
    for (QMenu *const menu : {tools, debug}) {
        QAction *const entry = menu->menuAction();
        on(entry, &QAction::visibleChanged, this,
           [=, caption = entry->text()] { entry->setText(entry->isVisible() ? caption : QString(caption).remove('&')); });
        entry->setVisible(false);
    }
}

// Nothing is remembered: each change of window, casebook or frame ends here.
void MainActions::UpdateActions()
{
    const MainContainers &containers = *main_.containers;
    const TZVFramesetContainer *const active = main_.GetActiveContainer();
    const bool shown = active && !containers.IsWorkspaceHidden() && IsUIEnabled();
    const bool casebook = shown && active->GetKind() != ckMyWork;
    const auto enable = [this](bool on, std::initializer_list<const char *> names) {
        for (const char *const name : names)
            Get(name)->setEnabled(on);
    };
    enable(active && IsUIEnabled(), {"act01HideWorkSpace"});
    enable(shown, {"act01Macro", "act03NavigatorOnOff", "act03NavigatorRefresh", "act03GetPatient", "act01SaveJob", "act01ChangeUser", "act00ModulSettings",
        "act00ProgramSettings", "act01PreView", "act01Slide", "act03TogleFullScreen", "act03MakeRunList", "act03UseDefaultRunList"});
    enable(casebook, {"act03ClosePatient", "act00MakeCommonRunList"});
    enable(casebook && sendCaseBook, {"act03SendCaseBook"});
    enable(casebook && active->HasUnitEntries(), {"act05UnitNotPrivate"});
    enable(casebook && active->HasPrivateUnitEntries(), {"act05UnitPrivate"});
    enable(casebook && containers.Count() > 2, {"act03PreviusPatient"});
    enable(shown && containers.Count() > 1, {"act03ToggleStart_patient"});
    enable(shown && (!casebook || active->GetParty()->accessLevel >= alChange), {"act13SelectCareSupply"});

    const TZVFrame *const frame = shown ? active->GetActiveFrame() : nullptr;
    enable(frame && frame->CanPrint(), {"act02Print"});
    enable(shown && active->CanRefreshPage(), {"act03Refresh"});
    enable(frame && frame->CanRefresh(), {"act00Refresh"});
    enable(frame && frame->CanCopyLink(), {"act03CopyLink"});
    enable(frame && frame->CanPasteLink() && !CopiedLinks().isEmpty(), {"act03PasteLink"});

    const bool pages = shown && active->PageCount(), split = pages && active->IsSplit(), two = split && active->HasTwoFrames();
    enable(pages, {"act03SplitH", "act03SplitV"});
    enable(split, {"act03ToggleSplit"});
    enable(split && !two, {"act03NoSplit"});
    enable(two, {"act01ToggleFocus"});
    enable(two && active->MaySplitUp(), {"act03SplitUp"});
    Get("act03SplitH")->setChecked(split && active->IsSplitHorizontal());
    Get("act03SplitV")->setChecked(split && !active->IsSplitHorizontal());
    Get("act03NavigatorOnOff")->setChecked(main_.form.SlidNavigator->GetPanelState() == spFixed);

    for (const QMenu *const menu : {newMenu, overviews})
        menu->menuAction()->setEnabled(shown);
    toolPanel->menuAction()->setVisible(!containers.IsWorkspaceHidden());
    main_.statusBar()->setEnabled(!containers.IsWorkspaceHidden());         // its menus name patients
    main_.form.ControlBar_Top->setVisible(!containers.IsWorkspaceHidden() && !main_.fullScreen->IsOn());
    UpdateNewMenu(newMenu, shown);
    main_.edit->UpdateEditActions();
}

void MainActions::UpdateNewMenu(QMenu *menu, bool shown)
{
    for (QAction *const entry : menu->actions())
        if (entry->menu())
            UpdateNewMenu(entry->menu(), shown);
        else if (const auto *const action = qobject_cast<const TZVAction *>(entry))
            entry->setEnabled(shown && MayCreate(*main_.GetActiveContainer()->GetParty(), action->GetModuleID()));
}

void MainActions::SetUIEnabled(bool on)
{
    disabled_ += on ? -1 : 1;
    main_.menuBar()->setEnabled(IsUIEnabled());
    main_.form.TabPanel->setEnabled(IsUIEnabled());
    UpdateActions();
    if (IsUIEnabled())
        emit Enabled();
}

#include "moc_actions.cpp"
