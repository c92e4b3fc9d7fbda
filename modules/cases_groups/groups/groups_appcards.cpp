#include "modules/cases_groups/groups/groups_appcards.h"
#include "core/session/registrations.h"
#include "modules/cases_groups/formparts.h"
#include "shell/printing/reportmanager.h"

using namespace ui;

TZVAppCards::TZVAppCards(QWidget *owner, TZVParty *party)
    : TZVStoredPosForm(owner, "ZVAppCards"), party_(party), lblGroup(MakeField<QLabel>("lblGroup")), lblAppo(MakeField<QLabel>("lblAppo")),
      cxMembers(MakePlainList("cxMembers"))
{
    setWindowTitle(tr("Appointment cards"));
    helpContext = HelpContext(133007);
    btnMarkAll = MakeButton("btnMarkAll", tr("Mark all"), this, [this] { Mark(true); });
    btnUnMarkAll = MakeButton("btnUnMarkAll", tr("Unmark all"), this, [this] { Mark(false); });
    auto *const memComm = MakeField<QPlainTextEdit>("memComm");
    LimitToLines(memComm, 4);
    QVBoxLayout *const all = column(lblGroup, lblAppo, WithButtons(cxMembers, {btnMarkAll, btnUnMarkAll}), above(tr("Comment:"), memComm),
                                    ButtonRow({.onOK = [this, memComm] { return PrintCards(FieldText(memComm)), true; }}));
    all->setStretch(2, 1);
    setLayout(all);
    if (!PositionRestored())
        resize(480, 420);
}

bool TZVAppCards::Prepare(int id)
{
    meeting_ = GroupMeeting::Read(id);
    const PatientID only = party_->GetPatient().patientID;
    const GroupMembers patients = PatientMembers(meeting_->rows[2]);
    // Who is registered twice has the meeting in both his casebooks, and gets one card also when he takes part under both.
    const bool isOwn = std::ranges::any_of(patients, [only](const GroupMember &patient) { return patient.id == only.value; });
    for (const GroupMember &patient : patients)
        if (!only || patient.id == only.value || (!isOwn && IsSamePerson(PatientID(patient.id), only)))
            cxMembers->AddRow(0, false, patient.name)->SetData(patient.id);
    if (!meeting_->id)
        return MessageDlgDefault(tr("The appointment has been deleted."), mtInformation, mbOK), false;
    if (only && !cxMembers->GetRowCount())
        return MessageDlgDefault(tr("Patient is not a participant of this appointment"), mtInformation, mbOK), false;
    cxMembers->SetOptions(only ? 0 : tgoChecked);
    btnMarkAll->setVisible(!only);
    btnUnMarkAll->setVisible(!only);
    Mark(bool(only));
    group_ = FromRow<TreatmentGroup>(Ask(&IGroup::GetGroup, meeting_->creator)[0]);
    lblGroup->setText(group_.Title());
    lblAppo->setText(TZVGroupsData::AppointmentLabel(*meeting_));
    return true;
}

void TZVAppCards::Mark(bool on)
{
    for (TZVTreeListRow *row = cxMembers->GetRow(0); row; row = row->GetNext())
        row->SetChecked(on);
}

void TZVAppCards::PrintCards(const QString &cardComment)
{
    const auto date = [](DateTime value) { return value.IsEmpty() ? QVariant() : QVariant::fromValue(value); };
    Recordset group({{"Name", FieldType::String, 100}, {"StartDate", FieldType::DateTime}, {"EndDate", FieldType::DateTime},
                     {"Category", FieldType::String, 100}});
    group.AddRow({group_.name, date(group_.startDate), date(group_.endDate), group_.CategoryText()});
    group.First();
    Recordset appointment({{"Date", FieldType::DateTime}, {"StartTime", FieldType::DateTime}, {"Duration", FieldType::Integer},
                           {"Description", FieldType::String, 300}, {"Comment", FieldType::Memo}, {"CardComment", FieldType::Memo}});
    const DateTime day = meeting_->start.Day();
    appointment.AddRow({date(day), date(DateTime(meeting_->start - day)), meeting_->minutes, meeting_->description, meeting_->comment, cardComment});
    appointment.First();

    TZVReportManager manager(party_, "GroupApp_Card1");
    manager.unitID = meeting_->rows[1].Get<UnitID>("UnitID");       // where the patient is to come
    manager.AddMainDataSet("Appointment", appointment);
    manager.AddXDataset("GroupInfo", group);
    manager.SetKeepLastReport(true);
    for (const TZVTreeListRow *const row : cxMembers->GetCheckedRows()) {
        const PatientID patient = MainRegistration(PatientID(row->GetData()));
        if (const TZVPerson person = FrameData()->LoadPerson(patient); person.deceased) {
            MessageDlgDefault(tr("You can't send an appointment card to %1. The patient is registered as deceased.").arg(person.name), mtInformation, mbOK);
            continue;
        }
        manager.SetPatientID(patient);
        if (!manager.Execute())
            return;
        manager.SetDirectPrint(true);
    }
}

#include "moc_groups_appcards.cpp"
