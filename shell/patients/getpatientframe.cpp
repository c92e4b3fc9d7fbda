#include "shell/patients/getpatientframe.h"
#include "core/base/msgdialogs.h"

void TZVGetPatientFrame::ShowHelp()
{
    ShowHelpTopic(HelpContext(helpContext));
}

void TZVGetPatientFrame::Changed()
{
    emit OnChange();
    proposed_ = false;
}

void TZVGetPatientFrame::SetPatientIDs(const QList<PatientID> &ids)
{
    patientIDs_ = ids;
    confirmed_ = false;             // that was for somebody else
    Changed();
}

void TZVGetPatientFrame::SetConfirmed(bool on)
{
    confirmed_ = on;
    Changed();
}

void TZVGetPatientFrame::ProposeCaseBook(CaseBookID id)
{
    proposed_ = true;
    SetCaseBookID(id);
}

#include "moc_getpatientframe.cpp"
