#include "shell/patients/getpatient.h"
#include "controls/secondclick.h"
#include "core/facade/editpatient.h"
#include "core/facade/getpatient.h"
#include "core/session/framedata.h"
#include "framework/customsettings.h"
#include "framework/usersettings.h"

namespace {
constexpr int doubleRegistered = 3, unknown = 7;       // unknown: the patient was not searched for, as when a casebook is opened from a list

bool IsChoice(CaseBookID id)
{
    return id.value >= 0 || id == patientAdministration;
}
}

bool ChooseRegistration(PatientID &patient, const QString &shownAs)
{
    const TZVFrameData &session = *FrameData();
    const Recordset partner = CoEditPatient::CreateRemote(session.host)->GetDoubleRegistration(session.ticket, patient);
    if (shownAs.isEmpty() && partner.IsEmpty())
        return true;
    QString name;
    if (!partner.IsEmpty()) {
        const bool bornOnly = partner.Text("CodeNumberType") == "B";
        name = partner.Text("Name") + ' ' + (bornOnly ? TZVPerson::FromRow(partner).GetBirthDateText() : partner.Text("CodeNumber").trimmed());
    }
    TFormDoubbleRegDia question(shownAs.isEmpty() ? session.LoadPerson(patient).name : shownAs, name);
    const SecondClickGuard::Unasked unasked;
    if (question.ShowModal() != mrOk)
        return false;
    if (question.IsPartnerChosen())
        patient = partner.Get<PatientID>("PatientID");
    return true;
}

void TGetPatientInterfaceImplementor::SetPatientData(const PatientAttributes::TXMLPatientAttributes &data)
{
    start_.patientData = data;
    start_.searchText = data.Patient().CodeNumber();
}

bool TGetPatientInterfaceImplementor::Execute()
{
    if (!start_.findPatient && !start_.selectCaseBook)
        return false;
    const TZVFrameData &session = *FrameData();
    const CaseBookID standard = UseDefaultCaseBook ? TUserModFramesetSettings::GetDefaultCaseBookID(session.settings.get(), session.unitID) : CaseBookID(-1);
    if (!IsChoice(start_.caseBookID))
        start_.caseBookID = IsChoice(standard) ? standard : CaseBookID(0);
    start_.previewShortCut = PreviewShortCut;
    TfrmSelectPatient dialog(start_);
    if (dialog.ShowModal() != mrOk)
        return false;
    caseBook_ = dialog.GetCaseBookID();
    macro_ = dialog.GetMacro();
    for (PatientID patient : dialog.GetPatientIDs()) {
        if (!patient)
            continue;
        const int status = dialog.GetPatientStatus(patient);
        if ((status == doubleRegistered || status == unknown) && !ChooseRegistration(patient, status == unknown ? QString() : dialog.GetPatientText(patient)))
            return false;
        CoGetPatient::CreateRemote(session.host)->AddRecentPatient(session.ticket, patient, session.unitID);
        patients_ << patient;
    }
    if (UseDefaultCaseBook && standard == CaseBookID(-1) && !patients_.isEmpty())
        NoteUserSettings([&](TRegItem &root) {
            if (TUserModFramesetSettings::GetDefaultCaseBookID(&root, session.unitID) == CaseBookID(-1))        // else chosen at another desk
                TUserModFramesetSettings::SetDefaultCaseBookID(&root, session.unitID, caseBook_);
        });
    return !patients_.isEmpty();
}
