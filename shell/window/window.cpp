#include "shell/window/window.h"
#include "core/base/guarded.h"
#include "framework/container.h"
#include "framework/smallforms.h"
#include "shell/link/integrationlink.h"
#include "shell/window/actions.h"
#include "shell/window/caption.h"
#include "shell/window/commands.h"
#include "shell/window/containers.h"
#include "shell/window/debugviews.h"
#include "shell/window/editcommands.h"
#include "shell/window/framesetsettings.h"
#include "shell/window/fullscreen.h"
#include "shell/window/help.h"
#include "shell/window/macros.h"
#include "shell/window/messages.h"
#include "shell/window/notification.h"
#include "shell/window/opencasebook.h"
#include "shell/window/session.h"
#include "shell/window/startlist.h"
#include "shell/window/statusbar.h"
#include "shell/window/toolbars.h"
#include "shell/window/tools.h"
#include "shell/window/unitviews.h"
#include "shell/window/workfor.h"

TfrmMain::TfrmMain()
    : form(this), statusPanels(std::make_unique<TZVStatusBarPlugin>(*this)), actions(std::make_unique<MainActions>(*this)),
      caption(std::make_unique<MainCaption>(*this)), settings(std::make_unique<FramesetSettings>(*this)), workFor(std::make_unique<WorkForChoice>(*this)),
      unitViews(std::make_unique<UnitViews>(*this)), containers(std::make_unique<MainContainers>(*this)), casebooks(std::make_unique<CasebookOpener>(*this)),
      commands(std::make_unique<MainCommands>(*this)), startList(std::make_unique<StartList>(*this)), session(std::make_unique<MainSession>(*this)),
      messages(std::make_unique<MainMessages>(*this)), toolBars(std::make_unique<MainToolBars>(*this)), edit(std::make_unique<EditCommands>(*this)),
      macros(std::make_unique<MacroActions>(*this)), fullScreen(std::make_unique<FullScreen>(*this)), notification(std::make_unique<Notification>(*this)),
      tools(std::make_unique<ToolsMenu>(*this)), help(std::make_unique<Help>(*this)), debugViews(std::make_unique<DebugViews>(*this))
{
    setObjectName("frmMain");
    setWindowTitle(tr("ZRK"));
    new TDimmerForm(this);
    tmrRemoveDblClik_.setSingleShot(true);
    on(&tmrRemoveDblClik_, &QTimer::timeout, this, [this] { closeInProgress_ = false; });
    resize(1280, 800);
}

TfrmMain::~TfrmMain()
{
    containers->Terminate();            // while all that they speak to is there
}

bool TfrmMain::IsLoggedIn() const { return frameData && !frameData->ticket.IsEmpty(); }
int TfrmMain::GetActiveIndex() const { return containers->ActiveIndex(); }
TZVFramesetContainer *TfrmMain::GetContainer(int index) const { return containers->GetContainer(index); }
TZVFramesetContainer *TfrmMain::GetActiveContainer() const { return containers->GetActiveContainer(); }
TZVFramesetContainer *TfrmMain::GetMyWorkContainer() const { return containers->GetContainer(0); }
TZVParty *TfrmMain::GetPartyInFront() const { return IsLoggedIn() && GetActiveContainer() ? GetActiveContainer()->GetParty() : nullptr; }
bool TfrmMain::SwitchToContainer(int index) { return containers->SwitchToContainer(index); }
void TfrmMain::ExecuteCommandText(const QString &text) { commands->ExecuteCommandText(text); }
void TfrmMain::UpdateCaption() { caption->UpdateCaption(); }
void TfrmMain::UpdateActions() { actions->UpdateActions(); }

void TfrmMain::showEvent(QShowEvent *e)
{
    QMainWindow::showEvent(e);
    if (!e->spontaneous())
        guarded(this, [this] { containers->FocusActiveContainer(); });
}

// An event that is refused first keeps the window open whatever fails on the way.
void TfrmMain::closeEvent(QCloseEvent *e)
{
    e->ignore();
    guarded(this, [&] {
        if (!MayClose())
            return;
        messages->NotifyParty(IntegrationLink::siClose, IntegrationLink::siClose);
        session->Logout();
        e->accept();
        QCoreApplication::quit();
    });
}

// Who clicks twice, or while casebooks open by themselves, does not lose them by the second click.
bool TfrmMain::MayClose()
{
    tmrRemoveDblClik_.stop();
    if (QApplication::activePopupWidget())
        return false;
    if (std::exchange(closeInProgress_, true)) {
        tmrRemoveDblClik_.start(1000);
        return false;
    }
    if (IsLoggedIn() && !startList->Stop())
        return false;
    const auto done = qScopeGuard([this] { closeInProgress_ = false; });
    // Without a session the casebooks wait for the new login.
    return IsLoggedIn() ? containers->CloseAllContainers() : !containers->HasUnsavedChanges();
}

void TfrmMain::Exit()
{
    closeInProgress_ = false;
    close();
}

#include "moc_window.cpp"
