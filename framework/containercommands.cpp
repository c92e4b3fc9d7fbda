#include "core/base/guarded.h"
#include "core/base/msgdialogs.h"
#include "core/session/newrecords.h"
#include "core/session/party.h"
#include "framework/container.h"
#include "framework/errors.h"
#include "framework/macrocommand.h"
#include "framework/module.h"

namespace {
// mcNew and mcEdit open the same editor.
TModuleClass SameKind(TModuleClass kind)
{
    return kind == mcNew ? mcEdit : kind;
}
}

// The frame from which a command comes, be it a button, a mini frame or a dialog of the frame.
TZVFrame *TZVFramesetContainer::FrameOf(QObject *sender) const
{
    for (; sender; sender = sender->parent())
        if (auto *const frame = qobject_cast<TZVFrame *>(sender); frame && PageOf(frame))
            return frame;
    return nullptr;
}

bool TZVFramesetContainer::CloseSender(QObject *sender)
{
    const QPointer<TZVFrame> frame = FrameOf(sender);
    if (frame)
        frame->CloseFrame();
    return !frame || !PageOf(frame);
}

void TZVFramesetContainer::Execute(QObject *sender, const QString &text)
{
    if (text.isEmpty())
        return;
    WriteDebugLog("ZRKForms.txt", text, true);
    QString rest = text;
    if (rest.startsWith("Close#")) {
        rest.remove(0, 6);
        if (!CloseSender(sender))
            return;             // the user has cancelled, to go on with unsaved changes
    }
    if (rest == "[CLOSE_JOURNAL]" || rest.startsWith("Journal:")) {
        // Executed later: the command may close this casebook, and with it the button that is still being pressed.
        if (events.command)
            QMetaObject::invokeMethod(qApp, [command = events.command, rest] { guarded(qApp, [&] { command(rest); }); }, Qt::QueuedConnection);
    } else if (rest.contains('#')) {
        StartMacroSteps(rest.split('#', Qt::SkipEmptyParts));
    } else {
        OpenModule(rest);
    }
}

TZVFrame *TZVFramesetContainer::FindOpenFrame(const TZVOpenModuleCommand &command) const
{
    for (TZVFrame *const frame : GetFrames())
        if (frame->GetModuleID() == command.GetModuleID() && SameKind(frame->frameKind) == SameKind(command.GetFrameKind())
            && !frame->IsOvertaken() && frame->MatchesCommand(command.param))
            return frame;
    return nullptr;
}

void TZVFramesetContainer::OpenModule(const QString &text)
{
    lastOpened_ = nullptr;
    const TZVOpenModuleCommand command(text);
    TZVdaModule *const module = FindModule(command.GetModuleID());
    if (!module || (kind_ == ckMyWork && !(module->GetModuleFlags() & mfMyWork)))
        return;
    if (TZVFrame *const open = FindOpenFrame(command)) {
        lastOpened_ = open;
        ShowFrame(open);
        if (command.GetFrameKind() == mcView)
            open->Refresh();    // of a change at another desk no message tells
        else
            open->wasOpen = true;
        return;
    }
    if ((command.GetFrameKind() == mcNew || command.param.GetViewState() == vsNew) && !MayCreate(*party_, command.GetModuleID())) {
        if (macroName_.isEmpty())       // a macro goes on with what can be opened
            MessageDlgDefault(tr("You cannot write new records of the kind \"%1\" in this casebook.").arg(module->GetCaption()), mtInformation, mbOK);
        return;
    }
    if (command.param.GetViewState() == vsEdit && IsCaseBookModule(command.GetModuleID()) && !party_->GetCanEdit())         // his text could never be saved
        return OpenModule(OpenFrameText(command.GetModuleID(), mcView, vsView, command.param.GetDataRowID(), command.param.GetParamText()));

    std::optional<WaitCursor> wait;
    if (command.GetFrameKind() != mcPopUp)
        wait.emplace();
    const QPointer<QWidget> widget = module->CreateModuleFrame(this, command);
    const QPointer<TZVFrame> frame = qobject_cast<TZVFrame *>(widget);
    if (!frame) {
        delete widget;          // a frame that cannot stand on a page
        return;
    }
    ConnectFrame(frame);
    PlaceFrame(frame);
    try {
        frame->InitFrame();
    } catch (...) {
        if (frame)
            RemoveFrame(frame);
        throw;
    }
    if (!frame || !PageOf(frame))
        return;                 // the frame found nothing to show, and has closed
    lastOpened_ = frame;
    ShowFrame(frame);
    frame->BeginSettings();
    if (auto *const first = qobject_cast<QLineEdit *>(frame->focusWidget()))
        first->selectAll();     // as after Tab
}

void TZVFramesetContainer::ConnectFrame(TZVFrame *frame)
{
    frame->owner = {
        .executeCommand = [this](QObject *sender, const QString &text) { Execute(sender, text); },
        .close = [this, frame] { RemoveFrame(frame); },
        .notify = [this, frame](int flags, NotifyKind kind) { OnNotify(flags, kind, frame); },
        .showSettings = [this, frame](const QString &parameters) {
            if (events.showSettings)
                events.showSettings(frame->GetModuleID(), parameters);
        },
        .isActive = [this] { return IsShown(); },
    };
    on(frame, &QWidget::windowTitleChanged, this, [this, frame] {
        if (FramesetPage *const page = PageOf(frame))
            UpdateTab(page);
    });
}

// Macros

void TZVFramesetContainer::StartMacroSteps(const QStringList &lines)
{
    TZVMacroHeader header;
    QStringList steps;
    for (const QString &line : lines)
        if (line != "MkMacro" && !header.Take(line))
            steps << line;
    steps = steps.mid(header.startIndex);
    if (header.startIndex && steps.value(0) == "Halt")          // the macro had halted at this step, and the user continues it
        steps.removeFirst();
    if (steps.isEmpty() && steps_.isEmpty())
        return;
    if (!header.name.isEmpty() || steps_.isEmpty()) {
        macroName_ = header.name;
        macroID_ = header.id;
    }
    // Lines of a start list run one after the other. A command that the user gives while a macro halts runs before the rest of the macro.
    if (halted_)
        for (int i = 0; i < steps.size(); ++i)
            steps_.insert(nextStep_ + i, steps[i]);
    else
        steps_ << steps;
    if (events.macroChanged)
        events.macroChanged();
    ScheduleStep();
}

void TZVFramesetContainer::ScheduleStep()
{
    if (steps_.isEmpty() || std::exchange(stepIsDue_, true))
        return;
    QTimer *const turn = new QTimer(this);
    turn->setSingleShot(true);
    on(turn, &QTimer::timeout, this, [this, turn] {
        turn->deleteLater();
        stepIsDue_ = false;
        RunNextStep();
    });
    turn->start(0);
}

void TZVFramesetContainer::RunNextStep()
{
    if (nextStep_ >= steps_.size())
        return EndMacro();
    const QString step = steps_[nextStep_];
    if (step == "Halt") {
        if (!halted_)
            halted_ = lastOpened_;
        if (*halted_)
            return;             // closing that frame goes on
        halted_.reset();
        ++nextStep_;
        return ScheduleStep();
    }
    ++nextStep_;
    try {
        RunStep(step);
    } catch (...) {
        EndMacro();
        throw;
    }
    ScheduleStep();
}

void TZVFramesetContainer::RunStep(const QString &step)
{
    if (step == "SplitH" || step == "SplitV")
        return SplitActivePage(step == "SplitH");
    if (step.startsWith("Journal:")) {
        const TZVOpenJournalCommand named = TZVMacroCommand(step + '#').journal;
        const bool namesPatient = named.GetPatientID().value > 0 || !named.GetCodeNumber().isEmpty();
        if (namesPatient && (named.GetPatientID() != GetParty()->GetPatient().patientID || named.GetJournalTypeID() != GetParty()->GetCaseBookID()))
            throw Error(tr("The command was stopped: its further steps are meant for another casebook."));
    }
    if (!step.startsWith("Tab;"))
        return OpenModule(step);
    FramesetPage *const page = tabs_->Page(step.mid(4).chopped(1).toInt());
    if (!page)
        return;
    tabs_->setCurrentWidget(page);
    page->focused = page->IsSplit() && step.endsWith('b');
    if (TZVFrame *const frame = page->FocusedFrame())
        ShowFrame(frame);
}

void TZVFramesetContainer::EndMacro()
{
    steps_.clear();
    nextStep_ = 0;
    halted_.reset();
    macroName_.clear();
    macroID_.clear();
    if (events.macroChanged)
        events.macroChanged();
}

int TZVFramesetContainer::AbortMacro()
{
    if (steps_.isEmpty())
        return -1;
    const int dropped = int(steps_.size()) - nextStep_;
    EndMacro();
    return dropped;
}

QString TZVFramesetContainer::GetLayoutCommand(bool startList, bool all) const
{
    const auto counts = [&](const TZVFrame *frame) {
        const TZVModuleParamCommand param = TZVOpenModuleCommand(frame->commandText).param;
        const TViewState state = param.GetViewState();
        return !frame->commandText.isEmpty() && (all || (startList ? state != vsNew : state != vsView && state != vsEdit && !param.GetDataRowID()));
    };
    QStringList pages;
    int active = 0;
    bool second = false;
    for (int i = 0; i < tabs_->count(); ++i) {
        const FramesetPage *const page = tabs_->Page(i);
        QStringList texts;
        bool secondHasFocus = false;
        for (const TZVFrame *const frame : page->Frames())
            if (counts(frame)) {
                secondHasFocus = !texts.isEmpty() && frame == page->FocusedFrame();
                texts << frame->commandText;
            }
        if (texts.isEmpty())
            continue;
        if (i <= tabs_->currentIndex()) {
            active = int(pages.size());
            second = secondHasFocus && i == tabs_->currentIndex();
        }
        pages << texts.join(page->panes->orientation() == Qt::Vertical ? "#SplitH#" : "#SplitV#");
    }
    if (pages.size() > 1)
        pages << QString("Tab;%1%2").arg(active).arg(second ? 'b' : 'a');
    return pages.join('#');
}
