#include "shell/window/commands.h"
#include "controls/addresscards.h"
#include "core/base/guarded.h"
#include "core/session/party.h"
#include "frames/patientcards.h"
#include "framework/container.h"
#include "framework/macrocommand.h"
#include "framework/macrodialogs.h"
#include "shell/definedmacros.h"
#include "shell/patients/getpatient.h"
#include "shell/window/actions.h"
#include "shell/window/containers.h"
#include "shell/window/opencasebook.h"
#include "shell/window/window.h"

namespace {
const QString closeJournal = "[CLOSE_JOURNAL]";
}

MainCommands::MainCommands(TfrmMain &main) : main_(main)
{
    on(main.actions.get(), &MainActions::Enabled, this, &MainCommands::RunWaiting);
    for (QLabel *const label : {main.form.lblContainerName, main.form.lblContainerText})
        label->installEventFilter(this);
    SetShowPatientInformation([self = QPointer(this)](PatientID patient) {
        if (self)
            self->ShowPatientInformation(patient);
    });
    SetChoosePatients([] {
        TGetPatientInterfaceImplementor choice;
        choice.SetFindPatient(true);
        return choice.Execute() ? choice.GetPatientIDs() : QList<PatientID>();
    });
}

void MainCommands::ShowPatientInformation(PatientID patient)
{
    TZVViewPatientInfoMacroCommand info;
    info.patientID = patient;
    ExecuteCommandText(info.GetCommandText());
}

// A click on the patient's name tells more of him.
bool MainCommands::eventFilter(QObject *, QEvent *e)
{
    if (e->type() != QEvent::MouseButtonRelease || main_.GetActiveIndex() < 1)
        return false;
    guarded(this, [this] { ShowPatientInformation(main_.GetActiveContainer()->GetParty()->GetPatient().patientID); });
    return false;
}

// A command that comes while a casebook is being opened (one of its pop-ups has a link) would show another one halfway.
void MainCommands::ExecuteCommandText(const QString &text)
{
    if (!main_.GetMyWorkContainer())
        return;                         // nobody is logged in
    if (MustWait()) {
        waiting_ << text;
        return;
    }
    running_ = true;
    const auto done = qScopeGuard([this] {
        running_ = false;
        RunWaiting();
    });
    Run(text);
}

bool MainCommands::MustWait() const
{
    return running_ || !main_.actions->IsUIEnabled() || main_.containers->IsCloseRequested();
}

// At once where that is possible: the next command of an outside program means the casebook that is in front afterwards.
void MainCommands::CloseCasebook()
{
    if (!main_.containers->CanCloseNow())
        return main_.containers->RequestClose();
    AbortMacro();
    main_.containers->CloseActiveCasebook();
}

void MainCommands::RunWaiting()
{
    if (waiting_.isEmpty() || MustWait())
        return;
    QMetaObject::invokeMethod(this, [this] {
        if (!waiting_.isEmpty() && !MustWait())
            guarded(this, [this] { ExecuteCommandText(waiting_.takeFirst()); });
    }, Qt::QueuedConnection);
}

void MainCommands::Run(const QString &text)
{
    if (text == closeJournal)
        return CloseCasebook();
    TZVMacroCommand command(text);
    QStringList steps = command.GetModuleText().split('#');
    steps = steps.mid(0, steps.indexOf(QString()));         // an empty step ends the text
    if (steps.value(0).startsWith(CasebookOpener::privateStep))
        steps.removeFirst();

    QString macro;
    int index = -1;
    // Refused: what was to be opened there must not open in the casebook that is still shown.
    if (main_.containers->FindContainer(command.journal.GetPatientID(), command.journal.GetJournalTypeID(), index)
            ? !main_.containers->SwitchToContainer(index, &command)
            : !main_.casebooks->OpenCasebook(command, macro))
        return;
    TZVFramesetContainer *const container = main_.GetActiveContainer();
    if (!container)
        return;
    if (steps.isEmpty() && !container->GetParty()->GetPatient().deceased)
        steps = macro.split('#', Qt::SkipEmptyParts);
    if (!steps.isEmpty())
        container->StartMacroSteps(steps);
}

QString MainCommands::GetActiveJournalCommand() const
{
    const TZVFramesetContainer *const container = main_.GetActiveContainer();
    return container ? TZVOpenJournalCommand(container->GetParty()->GetCaseBookID(), container->GetParty()->GetPatient().patientID).GetText() : QString();
}

void MainCommands::HandleMacroRunView(TfrmMacroRunView &view) const
{
    const TZVFramesetContainer *const container = main_.GetActiveContainer();
    if (container && !container->GetMacroSteps().isEmpty())
        view.SetMacro(container->GetMacroName(), container->GetMacroID(), container->GetMacroSteps(), container->GetMacroIndex());
    else
        view.Clear();
}

void MainCommands::ContinueMacro(const TfrmMacroRunView &view)
{
    TZVFramesetContainer *const container = main_.GetActiveContainer();
    if (!container)
        return;
    container->AbortMacro();
    ExecuteCommandText(GetActiveJournalCommand() + view.GetMacroCaption());
}

void MainCommands::AbortMacro()
{
    if (TZVFramesetContainer *const container = main_.GetActiveContainer())
        container->AbortMacro();
}

#include "moc_commands.cpp"
