#include "shell/definedmacros.h"
#include "core/session/framedata.h"
#include "core/session/party.h"

namespace {
// The one that was shown last goes before the others of the patient that are open.
TZVOpenJournalCommand CaseBookOf(PatientID patient)
{
    QList<IFramesetContainer *> containers = FrameData()->GetContainers();
    if (const int shown = FrameData()->GetDefaultContainerIndex(); shown > 0 && shown < containers.size())
        containers.move(shown, 0);
    const auto found = std::ranges::find_if(containers, [=](const IFramesetContainer *container) {
        return container->GetParty()->GetPatient().patientID == patient;
    });
    const CaseBookID caseBook = found == containers.end() ? CaseBookID(-1) : (*found)->GetParty()->GetCaseBookID();
    TZVOpenJournalCommand command;
    command.SetPatientID(patient);
    command.SetJournalTypeID(caseBook == CaseBookID(-1) ? patientAdministration : caseBook);
    return command;
}
}

QString TZVURLMacroCommand::GetCommandText()
{
    step_.module = TZVOpenModuleCommand(miWebBrowser, mcOverView);
    TZVParamList &params = step_.module.param.params;
    if (HideURLPath || Silent)
        params.SetValue("pa", QString(HideURLPath ? "-k" : "") + (Silent ? "-s" : ""));
    if (!Caption.isEmpty())
        params.SetValue("ca", Caption);
    params.SetValue("url", URL);
    return TZVCustomDefinedMacroCommand::GetCommandText();
}

QString TZVViewPatientInfoMacroCommand::GetCommandText()
{
    if (patientID.value < 1)
        return {};
    step_.journal = CaseBookOf(patientID);
    step_.module = TZVOpenModuleCommand(miPatAttribContainer, mcOverView);
    return TZVCustomDefinedMacroCommand::GetCommandText();
}

TZVEditPatientInfoMacroCommand::TZVEditPatientInfoMacroCommand()
{
    step_.module.SetModuleID(miPatAttribContainer);
    step_.module.SetFrameKind(mcEdit);
    step_.module.param.SetViewState(vsEdit);
}

QString TZVEditPatientInfoMacroCommand::GetCommandText()
{
    if (patientID.value > 0)
        step_.journal = CaseBookOf(patientID);
    return TZVCustomDefinedMacroCommand::GetCommandText();
}

QString TZVRunReportMacroCommand::GetCommandText()
{
    step_.module = TZVOpenModuleCommand(miReport, mcEdit);
    step_.module.param.SetViewState(vsEdit);
    TZVParamList &params = step_.module.param.params;
    params.SetValue("DllID", dllID_.toString().toUpper());
    if (runParam_ != -1)
        params.SetValue("RunParam", QString::number(runParam_));
    if (!buttonState_.isEmpty())
        params.SetValue("BtnState", buttonState_);
    return TZVCustomDefinedMacroCommand::GetCommandText();
}
