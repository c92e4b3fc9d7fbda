#include "shell/window/session.h"
#include "controls/secondclick.h"
#include "core/base/guarded.h"
#include "core/base/msgdialogs.h"
#include "core/facade/errors.h"
#include "core/facade/journal.h"
#include "core/facade/sessionfacade.h"
#include "core/session/ask.h"
#include "core/session/colours.h"
#include "core/session/party.h"
#include "framework/container.h"
#include "framework/customsettings.h"
#include "framework/errors.h"
#include "framework/login.h"
#include "framework/module.h"
#include "framework/storedposform.h"
#include "shell/link/integrationlink.h"
#include "shell/patients/openpatients.h"
#include "shell/window/actions.h"
#include "shell/window/commands.h"
#include "shell/window/containers.h"
#include "shell/window/framesetsettings.h"
#include "shell/window/fullscreen.h"
#include "shell/window/login.h"
#include "shell/window/messages.h"
#include "shell/window/notification.h"
#include "shell/window/startlist.h"
#include "shell/window/statusbar.h"
#include "shell/window/toolbars.h"
#include "shell/window/tools.h"
#include "shell/window/unitviews.h"
#include "shell/window/window.h"
#include "shell/window/workfor.h"

namespace {
// A dialog cannot be hidden without ending it, and with it what was typed there. So it shows nothing for as long as this lives.
class CoveredDialogs {
public:
    CoveredDialogs()
    {
        for (QWidget *const dialog : QApplication::topLevelWidgets())
            if (dialog->isVisible()) {
                titles_ << std::pair(dialog, dialog->windowTitle());
                dialog->setWindowTitle(QString());
                auto *const cover = new QWidget(dialog);
                cover->setAutoFillBackground(true);
                cover->setGeometry(dialog->rect());
                cover->show();
                covers_ << cover;
            }
    }
    ~CoveredDialogs()
    {
        for (const auto &[dialog, title] : titles_)
            if (dialog)
                dialog->setWindowTitle(title);
        for (const QPointer<QWidget> &cover : covers_)
            delete cover;
    }
    Q_DISABLE_COPY_MOVE(CoveredDialogs)

private:
    QList<std::pair<QPointer<QWidget>, QString>> titles_;
    QList<QPointer<QWidget>> covers_;
};

using Copied = std::map<QClipboard::Mode, std::unique_ptr<QMimeData>>;

bool IsOwn(QClipboard::Mode mode)
{
    const QClipboard &clipboard = *QGuiApplication::clipboard();
    return mode == QClipboard::Clipboard ? clipboard.ownsClipboard() : clipboard.ownsSelection();
}

// Whoever comes next to this desk must not paste what was copied or marked here. What another program holds is not ours to take.
Copied TakeCopied()
{
    Copied taken;
    QClipboard &clipboard = *QGuiApplication::clipboard();
    for (const auto mode : {QClipboard::Clipboard, QClipboard::Selection})
        if (const QMimeData *const data = IsOwn(mode) ? clipboard.mimeData(mode) : nullptr) {
            auto &copy = taken[mode] = std::make_unique<QMimeData>();
            for (const QString &format : data->formats())
                copy->setData(format, data->data(format));
            if (data->hasImage())
                copy->setImageData(data->imageData());
            clipboard.clear(mode);
        }
    return taken;
}

// What the user has copied elsewhere meanwhile is what he wants to paste.
void GiveBack(Copied copied)
{
    QClipboard &clipboard = *QGuiApplication::clipboard();
    for (auto &[mode, data] : copied)
        if (const QMimeData *const present = clipboard.mimeData(mode); !present || present->formats().isEmpty() || IsOwn(mode))
            clipboard.setMimeData(data.release(), mode);
}
}

MainSession::MainSession(TfrmMain &main) : main_(main), user_([this] { Try([this] { Watch(); }); })
{
    tmrNotify.setInterval(60000);
    on(&tmrNotify, &QTimer::timeout, this, &MainSession::GiveModulesTheirTurn);
    // Nobody reads what a locked screen shows.
    auto *const desktop = new TSessionEvent(this);
    on(desktop, &TSessionEvent::OnSessionLock, this, [this] {
        tmrNotify.stop();
        NoteOpenCasebooks();
    });
    on(desktop, &TSessionEvent::OnSessionUnLock, this, [this] {
        GiveModulesTheirTurn();         // the session may have ended meanwhile: before he writes on
    });
    // As long as the server is silent, no list asks it. Who looks whether something was saved does not wait for the next minute.
    SetOnAnswerLost([self = QPointer(this)](bool mayBeSaved) {
        if (!self)
            return;
        self->day_ = {};
        if (mayBeSaved)
            QMetaObject::invokeMethod(self, &MainSession::GiveModulesTheirTurn, Qt::QueuedConnection);
    });
}

void MainSession::ReloadLists()
{
    day_ = Today();
    PostAppMessage({.number = amDataRowsChanged, .sender = miAll});
}

// From when on their changes count. A casebook may be opened just before the screen is locked or the server falls silent.
void MainSession::NoteOpenCasebooks()
{
    const auto &open = main_.containers->GetContainers();
    std::erase_if(heard_, [&](const auto &casebook) {
        return std::ranges::none_of(open, [&](const auto *container) { return container->GetParty()->Key() == casebook.first; });
    });
    for (const TZVFramesetContainer *const container : open)
        heard_.try_emplace(container->GetParty()->Key(), Now());
}

// What is changed here the modules hear at once. A warning that a nurse writes at her desk must not be missing, nor a stopped drug stand
// there, in a casebook that the doctor has had open since. Nothing moves behind a question that is waiting for its answer.
void MainSession::PassOnChangesOfOthers(const TZVFramesetContainer &container)
{
    constexpr int clocksDiffer = 10;                    // in minutes, between two workstations
    const TZVParty &party = *container.GetParty();
    Heard &heard = heard_.at(party.Key());
    if (!MayReadAgain() || !main_.actions->IsUIEnabled())
        return;
    const DateTime now = Now(), since = heard.asked.AddMinutes(-clocksDiffer);
    for (Recordset changes = AskOfPatient(party, &IJournal::GetChangesOfOthers, since); !changes.Eof(); changes.Next())
        if (const int state = changes.Int("State"); std::exchange(heard.states[changes.Get<DataRowID>("DataRowID")], state) != state) {
            for (const char *const row : {"DataRowID", "CancelsDataRowID"})
                if (!changes.IsNull(row))
                    PostAppMessage({.number = amDataRowUpdated, .sender = changes.Int("ModuleID"), .value = changes.Int(row), .party = party.Key(),
                                    .patient = party.GetPatient().patientID, .from = AppMessages::Instance()});
        }
    heard.asked = now;
}

// The name above a casebook must not be another than that on its pages, nor a death be missing there that the reception has entered.
void MainSession::ShowPatientsAsStored()
{
    ReadOpenPatients(true);
    main_.UpdateCaption();
}

void MainSession::Watch()
{
    if (main_.IsLoggedIn())
        CoSessionFacade::CreateRemote(main_.frameData->host)->Watch(main_.frameData->ticket);
}

// What fails is tried again in a minute: a message would come back as often. Only the end of the session concerns the user. False: so would all that follows.
bool MainSession::Try(const std::function<void()> &turn)
{
    const SecondClickGuard::Unasked unasked;
    try {
        turn();
    } catch (const FacadeError &e) {
        if (e.Number() == erSessionEnded)
            TZVError::HandleServerError(e);
        return e.Number() != erSessionEnded && e.Number() != erNotConnected;        // each open casebook would wait for the silent server anew
    } catch (const std::exception &) {
    }
    return true;
}

void MainSession::GiveModulesTheirTurn()
{
    if (!main_.IsLoggedIn())
        return;
    tmrNotify.stop();                   // a module may ask something
    NoteOpenCasebooks();
    QList<std::function<void()>> turns{[this] {
        Watch();
        main_.workFor->FollowToday();
        // Who comes in the morning to a client that was left open must not take yesterday's patients for those of "Todays appointments".
        if (day_ != Today())
            ReloadLists();
    }, [this] {
        if (MayReadAgain() && main_.actions->IsUIEnabled())
            ShowPatientsAsStored();
    }};
    for (const QPointer<TZVFramesetContainer> container : main_.containers->GetContainers())
        turns << [container] {
            if (container)
                container->TimerTick();
        } << [this, container] {
            if (container && container->GetKind() != ckMyWork && container->IsActivated())
                PassOnChangesOfOthers(*container);
        };
    for (const auto &turn : turns)
        if (!Try(turn))
            break;
    main_.notification->CountDown();
    main_.UpdateCaption();              // after midnight a casebook has another date than today's, and the patient may be a year older
    tmrNotify.start();
}

void MainSession::Start()
{
    if (!Login({}, false, false))
        return QCoreApplication::quit();
    RestoreFormPosition(&main_, false);
    ShowMain();
}

void MainSession::ShowMain()
{
    main_.show();
    FreeSplashScreen();
}

bool MainSession::Login(const QString &message, bool reLogin, bool forceDialog)
{
    TUserRec user;
    if (reLogin)
        user.loginName = main_.loginName;
    int adminLevel = 0;
    for (;;) {
        try {
            if (!DoLogin(message, reLogin, forceDialog, user, adminLevel))
                return false;
            StartSession(user, adminLevel);
            return true;
        } catch (...) {
            HandleError(&main_, std::current_exception());
        }
        if (!user.ticket.IsEmpty())
            LogoutSession(user.host, user.ticket);
        forceDialog = true;
        if (reLogin) {
            main_.frameData->ticket = {};       // open casebooks stay, and with them what was typed
            continue;
        }
        main_.containers->Terminate();          // the next one may be somebody else
        main_.frameData.reset();
    }
}

void MainSession::StartSession(const TUserRec &user, int adminLevel)
{
    const bool debug = main_.startList->Load();
    if (!main_.frameData)
        main_.frameData = std::make_unique<TZVFrameData>();
    TZVFrameData &session = *main_.frameData;
    session.ticket = user.ticket;
    session.host = user.host;
    session.sessionText = user.sessionText;
    main_.loginName = user.loginName;
    session.unitID = user.unitID;
    session.unitName = session.GetUnit(session.unitID).name;
    session.user = session.GetUser(UserDataID(user.userID.value));
    session.debug = debug;
    session.adminLevel = adminLevel;
    session.popupMenu = main_.actions->popupMenu;
    session.onNotification = [this](const QString &text, const QString &command) { main_.notification->Show(text, command); };
    session.SetOnGetContainers([this] {
        const auto &containers = main_.containers->GetContainers();
        return QList<IFramesetContainer *>(containers.begin(), containers.end());
    });
    session.SetOnGetActiveContainer([this] { return main_.GetActiveIndex(); });
    session.SetOnGetDefaultContainer([this] { return main_.containers->CurrentCasebookIndex(); });
    main_.userRights.Load(session.host, session.ticket, session.sessionText);
    main_.actions->debug->menuAction()->setVisible(main_.startList->ApplyDebugSwitches());

    SetupSession();
    int index = main_.containers->CurrentCasebookIndex();
    if (!main_.containers->Count()) {
        TZVFramesetContainer *const myWork = main_.containers->CreateContainer(nullptr, index);
        if (!myWork)
            throw Error(tr("\"My work\" cannot be opened."));
        myWork->GetParty()->workFor = session.user;
        main_.workFor->ForgetDefault();
    }
    main_.toolBars->LoadToolbars();
    {
        const UIDisabled disabled(*main_.actions);
        main_.containers->ActivateContainer(main_.GetActiveContainer() ? main_.GetActiveIndex() : index);
    }
    main_.startList->Begin();
}

void MainSession::SetupSession()
{
    SendStoredErrorReports();
    LoadSettings();
    ShowUnit();
    main_.settings->LoadFramesetSettings();
    main_.tools->Rebuild();
    PostAppMessage({.number = amSessionSetUp, .sender = miAll});
    tmrNotify.start();
}

void MainSession::ShowUnit()
{
    main_.statusPanels->SetText(TZVStatusBarPlugin::Unit, main_.frameData->unitName);
    main_.statusPanels->SetText(TZVStatusBarPlugin::Host, main_.frameData->host);
    main_.statusPanels->ClearCaseBookMenu();
}

// After a new login the tree stays: frames that are open hold nodes of it, and it has changes that the old session could not store.
void MainSession::LoadSettings()
{
    const WaitCursor wait;
    TZVSettings store;
    TUserRec user;
    main_.frameData->FillUserRec(user);
    store.SetUserRec(user);
    std::unique_ptr<TRegItem> &settings = main_.frameData->settings;
    if (settings)
        guarded(&main_, [&] { store.SaveAll(*settings); });
    const TRegItem *const stored = store.LoadAll();
    if (settings)
        settings->TakeValues(*stored);
    else
        settings = stored->CloneItem();
}

void MainSession::SaveUserSettings()
{
    SaveFormPosition(&main_);
    TRegItem &root = *main_.frameData->settings;
    if (TZVCustomSettings(&root, TZVFramesetSettings::path).Read<TZVFramesetSettings>().saveOnExit) {
        main_.settings->StoreNavigator();
        main_.toolBars->SaveToolbars();
    } else if (TRegItem *const user = root.FindItem("User")) {
        user->SetModified(false);
    }
    StoreSettings();
}

void MainSession::StoreSettings()
{
    const WaitCursor wait;
    TZVSettings store;
    TUserRec user;
    main_.frameData->FillUserRec(user);
    store.SetUserRec(user);
    store.SaveAll(*main_.frameData->settings);
}

void MainSession::Logout()
{
    tmrNotify.stop();
    if (!main_.IsLoggedIn())
        return;
    main_.fullScreen->Leave();
    main_.notification->Hide();
    TakeCopied();
    const WaitCursor wait;
    try {
        SaveUserSettings();
    } catch (const std::exception &e) {
        // No message: the user is leaving, and the session has to end in any case.
        QString report;
        TZVError::GetErrorInfoText(report);
        const auto *const refusal = dynamic_cast<const FacadeError *>(&e);
        TZVError::WriteLog("Error=the settings are not stored at logout"
                           + (refusal ? " ErrCode=" + QString::number(refusal->Number()) : QString()) + '\n' + report);
    }
    LogoutSession(main_.frameData->host, main_.frameData->ticket);
    main_.userRights.Clear();
    MsgList().Clear();
}

void MainSession::ChangeUser()
{
    main_.startList->Stop();
    if (!main_.containers->CloseAllContainers())
        return;
    main_.hide();
    main_.messages->NotifyParty(IntegrationLink::siClose, IntegrationLink::siClose);
    Logout();
    main_.frameData.reset();
    if (!Login({}, false, true))
        return QCoreApplication::quit();
    ShowMain();
    main_.messages->Reconnect();
}

void MainSession::OnSessionEnded()
{
    if (!main_.frameData || std::exchange(loggingInAgain_, true))
        return;
    const auto done = qScopeGuard([this] { loggingInAgain_ = false; });
    tmrNotify.stop();
    main_.hide();
    main_.messages->NotifyParty(IntegrationLink::siClose, IntegrationLink::siClose);
    const CoveredDialogs nobodyReads;
    const SecondClickGuard::Unasked unasked;        // what he goes on writing is no password
    Copied copied = TakeCopied();       // a paragraph that was cut may stand nowhere else
    while (!Login(tr("Ticket has expired. Try logging in again."), true, true))
        if (!main_.containers->HasUnsavedChanges()
            || MessageDlgHelp(tr("ZRK is editing! If you close, data will be lost!\r\nDo you want to close?"), mtInformation, mbOK | mbNo,
                              HelpContext(), mbNo) == mrOk)
            return TerminateSession();
    for (TZVFramesetContainer *const container : main_.containers->GetContainers())
        guarded(container, [&] { main_.unitViews->Restore(*container); });
    main_.workFor->FollowToday(true);
    main_.UpdateCaption();
    ReloadLists();                      // it may have been a night, and none of them could read meanwhile
    GiveBack(std::move(copied));
    ShowMain();
    main_.messages->Reconnect();
}

DesktopEnd::Answer MainSession::EndWithDesktop()
{
    using enum DesktopEnd::Answer;
    const auto hasEnded = [this] { return !main_.IsLoggedIn() && !main_.containers->HasUnsavedChanges(); };
    if (!hasEnded()) {
        if (!main_.containers->CanCloseNow())
            return Later;
        main_.startList->Stop();            // or its first step would be all that the request ends
        main_.Exit();
    }
    if (!hasEnded())
        return Stays;
    QCoreApplication::exit();               // also from the login
    return Closed;
}

// The containers go with the window: a dialog that one of their frames has opened may still wait for an answer.
void MainSession::TerminateSession()
{
    tmrNotify.stop();
    main_.frameData->ticket = {};
    FreeSplashScreen();
    QCoreApplication::exit();
}

#include "moc_session.cpp"
