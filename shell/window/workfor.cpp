#include "shell/window/workfor.h"
#include "controls/fields/getdate.h"
#include "controls/popup.h"
#include "controls/uihelpers.h"
#include "core/base/dates.h"
#include "core/facade/levels.h"
#include "framework/container.h"
#include "framework/macrocommand.h"
#include "framework/module.h"
#include "framework/smallforms.h"
#include "shell/window/containers.h"
#include "shell/window/opencasebook.h"
#include "shell/window/window.h"

namespace {
// A name may hold "%s" too.
QString Filled(const QString &text, QStringList values)
{
    QStringList parts = text.split("%s");
    for (int i = 0; i + 1 < parts.size(); ++i)
        parts[i] += values.value(i);
    return parts.join(QString());
}

void Tell(int number, const TZVParty &party)
{
    PostAppMessage({.number = number, .sender = miAll, .party = party.Key(), .patient = party.GetPatient().patientID});
}
}

bool WorkForChoice::IsOfFormerDay() const
{
    const TZVParty &myWork = *main_.GetMyWorkContainer()->GetParty();
    const QDate day = myWork.GetDate().ToQDate();
    return day != Today().ToQDate() && day == myWork.dated;
}

void WorkForChoice::FollowToday(bool isNewSession)
{
    const TZVFramesetContainer &myWork = *main_.GetMyWorkContainer();
    TZVParty &party = *myWork.GetParty();
    if ((isNewSession ? party.GetDate().Day() != Today() : IsOfFormerDay()) && !myWork.HasUnsavedChanges())       // what is being written there keeps its day
        SetContainerDate(party, party.GetUseTime(), Today());
    for (const TZVFramesetContainer *const container : main_.containers->GetContainers())
        if (TZVParty &own = *container->GetParty(); own.GetUseTime() && !own.IsTimeSet() && own.dated != Today().ToQDate()) {
            own.SetDate(Today());
            Tell(amDateChanged, own);
        }
}

void WorkForChoice::SelectDate(bool cancelAllowed)
{
    if (!main_.GetActiveContainer())
        return;
    TZVParty &party = *main_.GetActiveContainer()->GetParty();
    Choose(party, nullptr, true, cancelAllowed, [&](const TfrmGetDate_WokFor &frame) { TakeChoice(party, frame); });
    party.SetDateChosen(true);
    main_.UpdateCaption();
}

void WorkForChoice::AddDropDown(QToolBar *bar)
{
    delete dropDown_;
    dropDown_ = new TZVEditDropDown;
    dropDown_->setObjectName("edtWorkFor");
    dropDown_->setFocusPolicy(Qt::TabFocus);            // after a click the next words are meant for what was being written
    dropDown_->setToolTip(tr("Select date/care provider"));
    bar->addWidget(dropDown_);
    on(dropDown_.get(), &TZVEditDropDown::PopUp, this, [this](TZVfrmPopUp *form) {
        auto *const frame = new TfrmGetDate_WokFor;
        form->SetContents(frame);
        Fill(*frame, *main_.GetActiveContainer()->GetParty(), nullptr);
        frame->Init();
    });
    on(dropDown_.get(), &TZVEditDropDown::CloseUp, this, [this](TZVfrmPopUp *form) {
        TZVParty &party = *main_.GetActiveContainer()->GetParty();
        party.SetDateChosen(true);
        if (form->GetResult() == mrOk)
            TakeChoice(party, *static_cast<TfrmGetDate_WokFor *>(form->GetContents()));
        main_.UpdateCaption();
    });
    UpdateDropDown();
}

void WorkForChoice::UpdateDropDown()
{
    if (!dropDown_ || !main_.GetActiveContainer())
        return;
    const TZVParty &party = *main_.GetActiveContainer()->GetParty();
    const bool withTime = party.IsTimeSet();
    const bool usual = party.GetDate().Day() == Today() && party.workFor.userID == main_.frameData->user.userID && !withTime;
    dropDown_->setText(usual ? QString() : DateToDisplayString(withTime, party.GetDate()) + "  " + party.workFor.name);
    dropDown_->update();
}

bool WorkForChoice::ChooseForNew(TZVParty &party, const TZVMacroCommand &command)
{
    return Choose(party, &command, false, true, [&](const TfrmGetDate_WokFor &frame) {
        party.SetUseTime(frame.GetUseTime());
        party.SetDate(frame.GetChosen());
        party.SetDateChosen(true);
        party.isPrivate = frame.GetPatientPrivate();
        party.workFor = main_.frameData->GetUser(frame.GetWorkForUser());
        if (frame.GetDefaultInNew()) {
            TZVParty &myWork = *main_.GetMyWorkContainer()->GetParty();
            isDefault_ = true;
            SetContainerWorkFor(myWork, frame.GetWorkForUser());
            SetContainerDate(myWork, frame.GetUseTime(), frame.GetChosen());
        }
    });
}

bool WorkForChoice::Choose(TZVParty &party, const TZVMacroCommand *command, bool isOpen, bool cancelAllowed,
                           std::function<void(const TfrmGetDate_WokFor &)> take)
{
    const TZVWorkForCommand *const workFor = command && command->journal.workFor.IsSet() ? &command->journal.workFor : nullptr;
    TfrmFrameInterface dialog(&main_, "frmGetDate_WokFor", tr("Select date/care provider"));
    auto *const frame = new TfrmGetDate_WokFor;
    Fill(*frame, party, workFor);
    frame->SetOKOnly(cancelAllowed);
    if (workFor)
        frame->SetMessage(Question(*command, isOpen));
    frame->Init();
    dialog.SetFrame(frame);
    if (dialog.ShowModal() != mrOk)
        return false;
    take(*frame);
    return true;
}

void WorkForChoice::Fill(TfrmGetDate_WokFor &frame, const TZVParty &party, const TZVWorkForCommand *workFor)
{
    const bool isMyWork = party.GetCaseBookID() == myWork;
    frame.SetFrameData(main_.frameData.get());
    frame.SetCaseBookID(party.GetCaseBookID());
    frame.SetPatientID(party.GetPatient().patientID);
    frame.SetPrivateOption(isMyWork ? ckMyWork : party.GetCaseBookID() == patientAdministration ? ckPatAdmin : ckCaseBook);
    frame.SetPatientPrivate(party.isPrivate);
    frame.SetUseTime(party.GetUseTime());
    const DateTime date = workFor ? workFor->GetDate() : party.GetChosenDate();
    frame.SetDateTime(date == Today() ? Now() : date);
    frame.SetWorkForUser(workFor ? workFor->GetUserID() : party.workFor.userDataID);
    frame.SetMode(workFor ? 3 : isMyWork ? 1 : 2);
}

void WorkForChoice::TakeChoice(TZVParty &party, const TfrmGetDate_WokFor &frame, DateTime confirmed)
{
    const DateTime date = frame.GetChosen();
    isDefault_ = frame.GetDefaultInNew();
    party.isPrivate = frame.GetPatientPrivate();
    SetContainerWorkFor(party, frame.GetWorkForUser());
    const bool dateToo = date.Day() == party.GetDate().Day() || (!date.IsEmpty() && date.Day() == confirmed.Day())
                         || ConfirmDocumentationDate(true, frame.GetUseTime(), date);
    if (dateToo)
        SetContainerDate(party, frame.GetUseTime(), date);
    if (!isDefault_ || party.GetContainerKind() != ckCaseBook)
        return;
    TZVParty &myWork = *main_.GetMyWorkContainer()->GetParty();
    SetContainerWorkFor(myWork, party.workFor.userDataID);
    if (dateToo)
        SetContainerDate(myWork, frame.GetUseTime(), date);
}

void WorkForChoice::SetContainerDate(TZVParty &party, bool useTime, DateTime date)
{
    const DateTime before = party.GetDate();
    party.SetUseTime(useTime);
    party.SetDate(date);
    if (const DateTime now = party.GetDate(); useTime ? now != before : now.Day() != before.Day())
        Tell(amDateChanged, party);
}

void WorkForChoice::SetContainerWorkFor(TZVParty &party, UserDataID user)
{
    const TZVPerson person = main_.frameData->GetUser(user);
    if (!person || person.userID == party.workFor.userID)
        return;
    party.workFor = person;
    if (party.GetContainerKind() == ckCaseBook && party.accessLevel >= alChange)
        party.canNew = main_.casebooks->CanDocumentFor(person.userDataID, party.GetCaseBookID());
    Tell(amWorkForChanged, party);
    main_.UpdateActions();
}

// Commands

QString WorkForChoice::Question(const TZVMacroCommand &command, bool isOpen) const
{
    TZVFrameData &session = *main_.frameData;
    const TZVOpenJournalCommand &journal = command.journal;
    const TZVPerson patient = session.LoadPerson(journal.GetPatientID());
    return Filled(isOpen
                  ? tr("This Casebook is already open!\r\n\r\nDo you want to switch to Casebook type %s for patient %s %s and "
                       "set working date to %s and document for to %s?")
                         : tr("Open case book %s for patient %s %s with working date %s and document for %s? "),
                  {session.GetCaseBookName(journal.GetJournalTypeID()), patient.GetCodeNumberText(), patient.name,
                   DateToDisplayString(false, journal.workFor.GetDate()), session.GetUser(journal.workFor.GetUserID()).name});
}

bool WorkForChoice::IsSame(const TZVParty &party, const TZVWorkForCommand &workFor) const
{
    const DateTime date = party.GetUseTime() ? workFor.GetDate() : workFor.GetDate().Day();
    return date == party.GetChosenDate() && main_.frameData->GetUser(workFor.GetUserID()).userID == party.workFor.userID;
}

void WorkForChoice::Complete(TZVWorkForCommand &workFor, const TZVParty &usual)
{
    if (workFor.GetDate().IsEmpty())
        workFor.SetDate(usual.GetChosenDate());
    if (!workFor.GetUserID())
        workFor.SetUserID(usual.workFor.userDataID);
}

void WorkForChoice::NoteFormer(TZVParty &party)
{
    if (!party.endTranscription)
        party.endTranscription = [this, &party, useTime = party.GetUseTime(), date = party.GetChosenDate(), isChosen = party.GetDateChosen(),
                                 user = party.workFor.userDataID] {
            SetContainerDate(party, useTime, date);
            party.SetDateChosen(isChosen);
            if (main_.casebooks->CanDocumentFor(user, party.GetCaseBookID()))           // some write only for colleagues
                SetContainerWorkFor(party, user);
            main_.UpdateCaption();
        };
}

bool WorkForChoice::ConfirmWorkForChange(const TZVParty &usual, TZVMacroCommand &command, bool isOpen)
{
    Complete(command.journal.workFor, usual);
    return main_.casebooks->CanDocumentFor(command.journal.workFor.GetUserID(), command.journal.GetJournalTypeID())
        && TZVMsgBox{Question(command, isOpen)}.ShowModal() == mrOk;
}

bool WorkForChoice::ApplyWorkFor(int index, TZVMacroCommand &command)
{
    TZVWorkForCommand &workFor = command.journal.workFor;
    if (!workFor.IsSet())
        return true;
    TZVFramesetContainer &container = *main_.GetContainer(index);
    TZVParty &party = *container.GetParty();
    Complete(workFor, party);
    if (IsSame(party, workFor))
        return true;
    // What is being written there was begun for another person or day, and would go along to the new one. So it has to be saved first.
    if (index > 0 && container.HasUnsavedChanges()
        && (!main_.SwitchToContainer(index) || container.AskSaveEditingFrames() || container.HasUnsavedChanges()))
        return false;
    if (workFor.GetShow()) {
        const QScopedValueRollback asBefore(isDefault_);            // this dialog does not ask for it
        return Choose(party, &command, index == main_.GetActiveIndex(), true, [&](const TfrmGetDate_WokFor &frame) {
            NoteFormer(party);
            TakeChoice(party, frame, workFor.GetDate());
        });
    }
    if (index > 0 && (!ConfirmWorkForChange(party, command, true) || !main_.casebooks->GetAccessLevel(party.GetCaseBookID())))
        return false;
    SetContainerDate(party, party.GetUseTime(), workFor.GetDate());
    SetContainerWorkFor(party, workFor.GetUserID());
    return true;
}

#include "moc_workfor.cpp"
