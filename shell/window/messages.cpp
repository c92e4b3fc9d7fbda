#include "shell/window/messages.h"
#include "controls/style.h"
#include "core/base/guarded.h"
#include "core/facade/frameset.h"
#include "core/facade/levels.h"
#include "core/facade/sessionfacade.h"
#include "core/session/colours.h"
#include "core/session/party.h"
#include "framework/macrocommand.h"
#include "framework/module.h"
#include "framework/smallforms.h"
#include "shell/link/integrationlink.h"
#include "shell/patients/getpatient.h"
#include "shell/window/actions.h"
#include "shell/window/caption.h"
#include "shell/window/commands.h"
#include "shell/window/containers.h"
#include "shell/window/session.h"
#include "shell/window/toolbars.h"
#include "shell/window/window.h"

namespace {
// A web address can hold the same words: they count only where a step begins.
QString StepBeginningWith(const QString &text, const QString &word)
{
    for (const QString &step : text.split('#'))
        if (step.startsWith(word))
            return step;
    return {};
}

// What is chosen in a menu, too, is meant for the casebook that was in front when it was opened.
bool IsUserChoosing()
{
    return QApplication::activeModalWidget() || QApplication::activePopupWidget();
}
}

MainMessages::MainMessages(TfrmMain &main) : main_(main)
{
    on(AppMessages::Instance(), &AppMessages::Received, this, &MainMessages::Receive);
    on(QGuiApplication::clipboard(), &QClipboard::dataChanged, this, [this] {
        emit EditStateChanged();
        PostAppMessage({.number = amLinksChanged});
    });
    on(qApp, &QApplication::focusChanged, this, [this](QWidget *, QWidget *now) {
        if (!now || now->window() != &main_)
            return;
        focused_ = now;
        emit EditStateChanged();
    });
    main.installEventFilter(this);
}

bool MainMessages::eventFilter(QObject *, QEvent *e)
{
    // A dialog dims the window that waits for it.
    if (e->type() == QEvent::WindowBlocked) {
        TDimmerForm::Instance()->ShowOverMainForm();
    } else if (e->type() == QEvent::WindowUnblocked) {
        TDimmerForm::Instance()->hide();
        if (main_.isVisible())
            main_.activateWindow();
    } else if (e->type() == QEvent::ThemeChange && main_.IsLoggedIn()) {
        guarded(this, [this] {
            QApplication::setPalette(QPalette());           // that of the desktop
            TZVFramesetColor::desktop = QApplication::palette();
            main_.frameData->Colors().SetColorSchema(main_.frameData->Colors().GetColorSchema());
            main_.caption->ApplyColours();
        });
    }
    return false;
}

void MainMessages::Receive(const AppMessage &message)
{
    const bool isShown = main_.GetPartyInFront();
    switch (message.number) {
    case amSessionEnded:
        return main_.session->OnSessionEnded();
    case amSessionSetUp:
    case amWorkForChanged:
    case amVisiblePartyChanged:
        if (isShown)
            NotifyParty(IntegrationLink::siIdle, IntegrationLink::siIdle);
        return;
    case amCaseBookOpened:
        if (isShown && main_.GetActiveIndex() > 0)
            NotifyParty(IntegrationLink::siIdle, IntegrationLink::siNew);
        return;
    case amDataRowUpdated:
    case amDataRowNew:
    case amDataRowDeleted:
        if (message.from != AppMessages::Instance())    // found on the server: outside programs hear of it where it is changed
            SendDataEvent(message, {});
        return;
    case amDataRowNewWithData: {
        QString text;
        MsgList().TakeString(message.value, text);
        return SendDataEvent(message, text);
    }
    case amText:
    case amObject:
        return MsgList().Release(message.value);
    case amPastePossible:
        focused_ = qobject_cast<QWidget *>(message.from);
        emit EditStateChanged();
        main_.actions->Get("act02EditPaste")->setEnabled(true);
        return;
    case ZV_BROADCAST_COLORCHANGE:
        if (main_.frameData && main_.frameData->Colors().GetColorSchema() == csCustom && main_.frameData->Colors().LoadColorFile())
            main_.caption->ApplyColours();
    }
}

// The hub

void MainMessages::SetIntegrationLink(std::unique_ptr<IntegrationLink> link)
{
    link_ = std::move(link);
    if (!link_)
        return;
    link_->OnExternalCommand = [this](const QString &text) { return HandleExternalCommand(text); };
    link_->OnTryJournal = [this](const QString &text) { return HandleTryJournal(text); };
    link_->OnBusyState = [this] { return GetBusyState(); };
    link_->OnFirstClient = [this] {
        if (main_.GetPartyInFront())
            NotifyParty(IntegrationLink::siIdle, IntegrationLink::siIdle);
    };
}

// A hub that fails is left alone until the next login: the modules still hear what has changed.
void MainMessages::WithLink(const std::function<void(IntegrationLink &link)> &work)
{
    if (!link_)
        return;
    try {
        work(*link_);
    } catch (const std::exception &) {
        link_->Disconnect();
    }
}

void MainMessages::NotifyParty(int clientState, int partyState)
{
    WithLink([=, this](IntegrationLink &link) {
        link.ClientState = clientState;
        link.PartyState = partyState;
        link.SetParty(main_.GetPartyInFront());
    });
}

void MainMessages::SendDataEvent(const AppMessage &message, const QString &text)
{
    if (!main_.IsLoggedIn())
        return;
    WithLink([&](IntegrationLink &link) {
        link.ClientState = link.PartyState = IntegrationLink::siIdle;
        link.SendDataEvent(message.number, message.sender, text, message.value);
    });
}

void MainMessages::Reconnect()
{
    WithLink([](IntegrationLink &link) {
        link.ClientState = link.PartyState = IntegrationLink::siIdle;
        link.Reconnect();
    });
}

int MainMessages::GetBusyState() const
{
    if (!main_.GetPartyInFront())
        return 2;
    if (!main_.GetActiveContainer()->GetMacroSteps().isEmpty())
        return 6;
    return IsUserChoosing() ? 2 : main_.commands->IsBusy() ? 6 : 0;
}

// Whom or what the user is to choose himself is there.
bool MainMessages::IsThere(const TZVOpenJournalCommand &casebook) const
{
    const CaseBookID type = casebook.GetJournalTypeID();
    const PatientID patient = casebook.GetPatientID();
    const bool isChosen = patient == PatientID(-1);
    if (type == myWork && (isChosen || !patient))
        return true;
    return (type == CaseBookID(-1) || !main_.frameData->GetCaseBookName(type).isEmpty()) && (isChosen || main_.frameData->LoadPatient(patient));
}

// All that the command names has to be there before anything moves on the screen.
int MainMessages::HandleExternalCommand(const QString &text)
{
    if (const int busy = GetBusyState())
        return busy;
    const TZVOpenJournalCommand casebook = TZVMacroCommand(text).journal;
    const auto isMissing = [](const QString &step) {
        return step.startsWith("mi") && !FrameData()->FindModule(TZVOpenModuleCommand(step).GetModuleID(), true);
    };
    if ((casebook.IsSet() && !IsThere(casebook)) || std::ranges::any_of(text.split('#'), isMissing))
        return -1;
    if (const QString unit = StepBeginningWith(text, "UnitID="); !unit.isEmpty())
        return ChangeUnit(unit.section(';', 0, 0).mid(7).toInt()) ? 0 : 5;
    if (const QString action = StepBeginningWith(text, "EXEC_ACTION"); !action.isEmpty())
        return ExecuteAction(action.section(';', 1)) ? 0 : -1;
    QString steps = text;
    // A health card belongs to "My work", whichever casebook is in front; and that one stays in front.
    if (const TZVOpenModuleCommand card(StepBeginningWith(text, ModuleIDToName(miCardReader) + ';')); card.GetFrameKind() == mcPatientCard) {
        FrameData()->FindModule(miCardReader, true)->CreateModuleFrame(nullptr, card);
        steps.remove(card.GetText() + '#').remove(card.GetText());
        if (steps.isEmpty())
            return 0;
    }
    // As for who looks for him: nobody reads the casebook of a registration that was given up.
    if (int open; casebook.GetPatientID().value > 0 && !main_.containers->FindContainer(casebook.GetPatientID(), casebook.GetJournalTypeID(), open)) {
        PatientID patient = casebook.GetPatientID();
        if (!ChooseRegistration(patient))
            return -1;
        TZVMacroCommand command(steps);
        command.journal.SetPatientID(patient);
        steps = command.GetText();
    }
    main_.ExecuteCommandText(casebook.IsSet() || steps.startsWith("[CLOSE_") ? steps : main_.commands->GetActiveJournalCommand() + steps);
    return 0;
}

// Asks first and closes then: a casebook that has to stay keeps all of them open.
bool MainMessages::ChangeUnit(int unit)
{
    TZVFrameData &session = *main_.frameData;
    const auto server = CoSessionFacade::CreateRemote(session.host);
    Recordset units = server->GetUnits(session.ticket);
    const auto &containers = main_.containers->GetContainers();
    if (!units.Locate("UnitID", unit)
        || std::ranges::any_of(containers, [](TZVFramesetContainer *one) { return one->HasUnsavedChanges() || !one->CanCloseContainer(); }))
        return false;
    if (main_.containers->IsWorkspaceHidden())
        main_.containers->ToggleWorkspace();
    while (main_.containers->Count() > 1)
        if (!main_.containers->CloseContainer(main_.containers->Count() - 1))
            return false;
    if (!main_.containers->SwitchToContainer(0) || !main_.GetMyWorkContainer()->CanCloseContainer())
        return false;
    main_.GetMyWorkContainer()->CloseAllPages();
    const auto [level, user] = server->SelectUnit(session.ticket, UnitID(unit));
    session.adminLevel = level;
    session.unitID = UnitID(unit);
    session.unitName = session.GetUnit(session.unitID).name;
    main_.session->ShowUnit();
    main_.GetMyWorkContainer()->RebuildNavigator();
    main_.UpdateCaption();
    main_.UpdateActions();
    NotifyParty(IntegrationLink::siIdle, IntegrationLink::siIdle);
    return true;
}

bool MainMessages::ExecuteAction(const QString &name)
{
    const auto actions = main_.toolBars->GetModuleActions();
    const auto module = std::ranges::find(actions, name, &QObject::objectName);
    QAction *const found = module == actions.end() ? main_.actions->Get(qPrintable(name)) : *module;
    if (!found || !found->isEnabled() || main_.actions->debug->actions().contains(found))
        return false;
    found->trigger();
    return true;
}

int MainMessages::HandleTryJournal(QString text)
{
    if (IsUserChoosing())
        return 2;
    TZVFramesetContainer *const active = main_.GetActiveContainer();
    if (!text.contains("TRY_Journal") || !active)
        return -1;
    const TZVMacroCommand command(text.remove("TRY_"));
    const CaseBookID caseBook = command.journal.GetJournalTypeID();
    const TZVPatient &shown = active->GetParty()->GetPatient();
    const QString codeNumber = command.journal.GetCodeNumber();
    // What stands for the number of those who have none names nobody.
    const bool isShown = codeNumber.isEmpty() ? command.journal.GetPatientID() == shown.patientID
        : codeNumber == shown.codeNumber && shown.codeNumberType == "C";
    if (caseBook == active->GetParty()->GetCaseBookID() && isShown)
        return 3;
    if (!active->CanChangeContainer())
        return 4;
    const TZVFrameData &session = *main_.frameData;
    return CoFrameSet::CreateRemote(session.host)->GetJournalTypeAccess(session.ticket, session.unitID, caseBook) >= alRead ? 0 : 5;
}

#include "moc_messages.cpp"
