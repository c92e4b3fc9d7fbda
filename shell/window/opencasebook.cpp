#include "shell/window/opencasebook.h"
#include "core/base/msgdialogs.h"
#include "core/facade/frameset.h"
#include "core/facade/levels.h"
#include "framework/customsettings.h"
#include "framework/macrocommand.h"
#include "shell/patients/getpatient.h"
#include "shell/window/actions.h"
#include "shell/window/containers.h"
#include "shell/window/window.h"
#include "shell/window/workfor.h"

bool CasebookOpener::OpenCasebook(TZVMacroCommand &command, QString &macro)
{
    const UIDisabled disabled(*main_.actions);
    MainContainers &containers = *main_.containers;
    if (containers.Count() >= MainContainers::most) {
        MessageDlgDefault(tr("You can only have %s open casebooks. Please close at least one before open a new.").replace("%s", QString::number(containers.Count() - 1)),
                          mtInformation, mbOK);
        return false;
    }
    TZVFramesetContainer *const before = containers.GetActiveContainer();
    if (before && !before->CanChangeContainer())
        return false;
    try {
        return ChooseAndOpen(command, macro);
    } catch (...) {
        // Behind the message must stand no other patient: whoever has closed it unread would take him for the one who was to be opened.
        if (containers.GetActiveContainer() == before)
            containers.ActivateContainer(0);
        throw;
    }
}

bool CasebookOpener::ChooseAndOpen(TZVMacroCommand &command, QString &macro)
{
    TZVOpenJournalCommand &journal = command.journal;
    CaseBookID caseBook = journal.GetJournalTypeID();
    PatientID patient = journal.GetPatientID();
    if (caseBook != CaseBookID(-1) && patient != PatientID(-1)) {
        if (!OpenPartyContainer(command, caseBook, patient))
            return false;
        if (journal.GetRunMacro())
            macro = GetStartMacro(caseBook);
        return true;
    }

    TGetPatientInterfaceImplementor choice;
    if (QAction *const preview = main_.actions->Get("act01PreView"))
        choice.PreviewShortCut = preview->shortcut();
    choice.SetSelectCaseBook(true);
    choice.SetFindPatient(patient == PatientID(-1));
    if (patient != PatientID(-1))
        choice.SetPatientID(patient);
    if (caseBook != CaseBookID(-1))
        choice.SetCaseBookID(caseBook);
    choice.UseDefaultCaseBook = caseBook == CaseBookID(-1);
    choice.SetSearchText(journal.GetCodeNumber());
    if (!choice.Execute() || choice.GetPatientIDs().isEmpty())
        return false;
    patient = choice.GetPatientIDs().first();
    // Whoever asked for the patient's administration gets it, whatever stands in the dialog.
    if (caseBook != patientAdministration)
        caseBook = choice.GetCaseBookID();
    if (caseBook == choice.GetCaseBookID())         // a macro belongs to its kind of casebook
        macro = choice.GetMacro();
    MainContainers &containers = *main_.containers;
    int index = -1;
    return containers.FindContainer(patient, caseBook, index) ? containers.SwitchToContainer(index, &command) : OpenPartyContainer(command, caseBook, patient);
}

bool CasebookOpener::OpenPartyContainer(TZVMacroCommand &command, CaseBookID caseBook, PatientID patient)
{
    TZVFrameData &session = *main_.frameData;
    MainContainers &containers = *main_.containers;
    command.journal.SetJournalTypeID(caseBook);         // the questions name what was chosen
    command.journal.SetPatientID(patient);
    TZVWorkForCommand &workFor = command.journal.workFor;
    const bool hasWorkFor = workFor.IsSet();
    const TZVParty &myWork = *main_.GetMyWorkContainer()->GetParty();
    if (hasWorkFor && !workFor.GetShow() && !main_.workFor->ConfirmWorkForChange(myWork, command, false))
        return false;

    auto party = std::make_unique<TZVParty>();
    party->SetFrameData(&session);
    party->SetCaseBookID(caseBook);
    const TZVPatient person = session.LoadPatient(patient);
    party->SetPatient(person);
    const QString step = command.GetModuleText().section('#', 0, 0);
    party->isPrivate = step.startsWith(privateStep) ? step.endsWith('1') : person.isPrivate;
    party->SetUseTime(session.GetCaseBookUseTime(caseBook));
    if (main_.workFor->IsDefault())
        party->SetDate(myWork.GetChosenDate());
    if (hasWorkFor) {
        party->workFor = myWork.workFor;
        main_.workFor->NoteFormer(*party);
        WorkForChoice::Complete(workFor, myWork);
        party->SetDate(workFor.GetDate());
        party->workFor = session.GetUser(workFor.GetUserID());
    }
    TZVFramesetContainer *container = nullptr;
    int index = 0;
    if (person && SelectCasebook(*party, command))
        container = containers.CreateContainer(std::move(party), index);
    if (container)
        container->SetPopUpsOff(!command.journal.GetShowPopUps());
    try {
        containers.ActivateContainer(index);
    } catch (...) {
        // The server does not let the user read this casebook after all.
        if (container) {
            containers.RemoveContainer(index);
            containers.ActivateContainer(0);
        }
        throw;
    }
    return container;
}

int CasebookOpener::GetAccessLevel(CaseBookID caseBook)
{
    if (caseBook == patientAdministration)
        return alAll;
    int level = alNone;
    {
        const WaitCursor wait;
        const TZVFrameData &session = *main_.frameData;
        level = CoFrameSet::CreateRemote(session.host)->GetJournalTypeAccess(session.ticket, session.unitID, caseBook);
    }
    if (level == alNone)
        MessageDlgDefault(tr("You don´t have read access to this type of casebook!"), mtInformation, mbOK);
    return level;
}

bool CasebookOpener::SelectCasebook(TZVParty &party, const TZVMacroCommand &command)
{
    const TZVFrameData &session = *main_.frameData;
    const TZVWorkForCommand &workFor = command.journal.workFor;
    const TZVPerson &usual = main_.GetMyWorkContainer()->GetParty()->workFor;
    const CaseBookID caseBook = party.GetCaseBookID();
    party.accessLevel = GetAccessLevel(caseBook);
    if (!workFor.GetUserID() || caseBook == patientAdministration)
        party.workFor = party.accessLevel < alChange ? session.user : usual;
    party.SetCanEdit(party.accessLevel >= alChange);
    party.canNew = party.accessLevel >= alChange;
    if (party.accessLevel < alChange || caseBook == patientAdministration)
        return party.accessLevel >= alRead;

    const TRegItem *const always = session.settings->FindItem("dbUser\\Module\\frmWorkFor");
    const bool ask = workFor.IsSet() ? workFor.GetShow() : always && always->GetValueAsString() == "1";
    const bool mayDocument = party.accessLevel == alAll || CanDocumentFor(party.workFor.userDataID, caseBook);
    if ((ask || !mayDocument) && !main_.workFor->ChooseForNew(party, command))
        return false;
    party.canNew = party.accessLevel == alAll || CanDocumentFor(party.workFor.userDataID, caseBook);
    return true;
}

bool CasebookOpener::CanDocumentFor(AnyUserID user, CaseBookID caseBook)
{
    const WaitCursor wait;
    TZVFrameData &session = *main_.frameData;
    // A colleague with a new name or title has another UserDataID, and is the same person.
    const UserID wanted = user.IsUserData() ? session.GetUser(UserDataID(user.value)).userID : UserID(user.value);
    return wanted && CoFrameSet::CreateRemote(session.host)->GetWorkForUsersInUnit(session.ticket, session.unitID, caseBook).Locate("UserID", wanted.value);
}
