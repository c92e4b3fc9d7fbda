#include "shell/actions.h"
#include "controls/style.h"
#include "core/session/party.h"
#include "framework/container.h"
#include "framework/module.h"
#include "framework/smallforms.h"
#include "shell/containers.h"
#include "shell/framesetsettings.h"
#include "shell/session.h"
#include "shell/startlist.h"
#include "shell/window.h"
#include "shell/workfor.h"

MainActions::MainActions(TfrmMain &main)
    : newMenu(new QMenu(tr("&New"), &main)), overviews(new QMenu(tr("&Overviews"), &main)), popupMenu(new QMenu(&main)), main_(main)
{
    MakeMenus();
}

QAction *MainActions::Get(const char *name) const
{
    return main_.findChild<QAction *>(name, Qt::FindDirectChildrenOnly);
}

QAction *MainActions::Add(const char *name, const QString &caption, const char *icon, const QString &category, std::function<void()> execute)
{
    auto *const action = new QAction(icon ? Icon(icon) : QIcon(), caption, &main_);
    action->setObjectName(name);
    action->setProperty("category", category);
    on(action, &QAction::triggered, &main_, std::move(execute));
    return action;
}

void MainActions::MakeMenus()
{
    QMenu *const file = main_.menuBar()->addMenu(tr("&File"));
    file->addAction(Add("act03GetPatient", tr("&Open casebook/Find patient..."), "findpatient", "catPatient", [this] { main_.ExecuteCommandText({}); }));
    file->addAction(Add("act03ClosePatient", tr("&Close casebook"), "closecasebook", "catPatient", [this] { main_.containers->RequestClose(); }));
    file->addSeparator();
    file->addAction(Add("act00ModulSettings", tr("&Settings..."), "settings", "catFile", [this] { main_.settings->ShowSettingsDialog(); }));
    file->addAction(Add("act13SelectCareSupply", tr("Selec&t date/care provider..."), "calendar", "catFile", [this] { main_.workFor->SelectDate(); }));
    file->addAction(Add("act01ChangeUser", tr("&Log out/Change user..."), "people", "catFile", [this] { main_.session->ChangeUser(); }));
    file->addSeparator();
    file->addAction(Add("act01SaveJob", tr("Sa&ve work and exit"), "save", "catEdit", [this] {
        main_.startList->SaveJob();
        main_.close();
    }));
    file->addAction(Add("act00Close", tr("E&xit"), nullptr, "catFile", [this] { main_.close(); }));
    main_.menuBar()->addMenu(newMenu);
    main_.menuBar()->addMenu(overviews);
    QMenu *const workspace = main_.menuBar()->addMenu(tr("&Workspace"));
    workspace->addAction(Add("act03ToggleStart_patient", tr("T&oggle My work/Casebook"), "casebook", "catRunPat", [this] { main_.containers->ToggleMyWorkCasebook(); }));
    workspace->addAction(Add("act03PreviusPatient", tr("&Previous casebook"), "previous", "catPatient", [this] { main_.containers->ShowPreviousCasebook(); }));
    workspace->addAction(Add("act01HideWorkSpace", tr("&Hide/show workspace"), "lock", "catRunPat", [this] { main_.containers->ToggleWorkspace(); }));
    QMenu *const help = main_.menuBar()->addMenu(tr("&Help"));
    help->addAction(Add("act00About", tr("&About..."), "info", "catDiv", [] { TAboutBox::ShowModal(); }));
}

void MainActions::UpdateActions()
{
    const MainContainers &containers = *main_.containers;
    const TZVFramesetContainer *const active = main_.GetActiveContainer();
    const bool shown = active && !containers.IsWorkspaceHidden() && IsUIEnabled();
    const bool casebook = shown && active->GetKind() != ckMyWork;
    for (const char *const name : {"act03GetPatient", "act00ModulSettings", "act01ChangeUser", "act01SaveJob"})
        Get(name)->setEnabled(shown);
    Get("act03ClosePatient")->setEnabled(casebook);
    Get("act03PreviusPatient")->setEnabled(casebook && containers.Count() > 2);
    Get("act03ToggleStart_patient")->setEnabled(shown && containers.Count() > 1);
    Get("act13SelectCareSupply")->setEnabled(shown && (!casebook || active->GetParty()->accessLevel > 1));
    Get("act01HideWorkSpace")->setEnabled(active && IsUIEnabled());
    UpdateNewMenu(newMenu);
}

// New records of a casebook only where the user may write them.
void MainActions::UpdateNewMenu(QMenu *menu)
{
    const TZVFramesetContainer *const active = main_.GetActiveContainer();
    for (QAction *const entry : menu->actions())
        if (entry->menu())
            UpdateNewMenu(entry->menu());
        else if (const auto *const action = qobject_cast<const TZVAction *>(entry))
            entry->setEnabled(active && !main_.containers->IsWorkspaceHidden() && (active->GetParty()->canNew || !IsCaseBookModule(action->GetModuleID())));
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
