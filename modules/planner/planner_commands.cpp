#include "modules/planner/planner_data.h"
#include "controls/dragobject.h"
#include "core/base/dates.h"
#include "core/base/msgdialogs.h"
#include "core/session/party.h"
#include "core/session/userrights.h"
#include "frames/casebookcommands.h"
#include "framework/container.h"
#include "framework/macrocommand.h"
#include "modules/planner/data/plannercalls.h"
#include "modules/planner/data/plannersettings.h"
#include "modules/planner/data/plannersource.h"
#include "modules/planner/data/unitscache.h"
#include "modules/planner/data/plannerutils.h"
#include "modules/planner/overview/smalldialogs.h"
#include "modules/planner/patient/bookingrows.h"
#include "modules/planner/planner_exchange.h"
#include "modules/planner/controls/dayplanner.h"

namespace {
TSPPlanItem *FirstSelected(TSPBasePlanner *planner)
{
    return planner ? planner->SelectedItem() : nullptr;
}

int ResolutionOf(TSPBasePlanner *planner)
{
    const auto *const days = qobject_cast<TSPDayPlanner *>(planner);
    return days ? days->TimeScale() : ts15Minutes;
}

TZVParamList WithResolution(int resolution)
{
    TZVParamList params;
    params.Add("PlannerRes", QString::number(resolution));
    return params;
}

// Appointments and places are written in "My work", also when a casebook asks for it.
QString InMyWork(const TZVdaModule &from, const TZVOpenModuleCommand &command, bool closeFirst = false)
{
    TZVMacroCommand macro({}, command);
    macro.SetCloseFirst(closeFirst);
    if (from.GetParty()->GetContainerKind() != ckMyWork)
        macro.journal = {myWork, PatientID(0)};
    return macro.GetText();
}

QString HandOverText(const QList<std::pair<QString, QString>> &parameters)
{
    TZVOpenModuleCommand command(IntToModuleID(TZVplannerData::GetPlannerSettings().macroModuleID), mcOverView);
    for (const auto &[name, value] : parameters)
        command.param.params.Add(name, value);
    return command.GetText();
}

// And whether they come, and have arrived.
std::tuple<QSet<int>, bool, bool> PatientsOf(PlannerRows appointment)
{
    QSet<int> patients;
    for (Recordset &one = appointment.patients; !one.Eof(); one.Next())
        patients << one.Int("PatientID");
    return {patients, appointment.items.IsNull("CancelType"), appointment.items.Bool("Arrived")};
}
}

void TZVplannerData::OpenEditor(QObject *sender, TModuleClass kind, const Exchange &document, const TZVParamList &more, bool closeFirst)
{
    TZVModuleParamCmdExchange param;
    param.SetViewState(kind == mcNew ? vsNew : vsEdit);
    param.params = more;
    param.params.Add("EditType", "ePlannerItem");
    param.SetExchangeXML(document);
    ExecuteCommand(sender, InMyWork(*this, TZVOpenModuleCommand(miPlanner, kind, param), closeFirst));
}

// They can be about others than the patient of the casebook in front, as what an outside program sends.
void TZVplannerData::OpenInMyWork(const TZVOpenModuleCommand &command)
{
    TZVModuleParamCmdExchange param(command.param.GetText());
    if (param.params.GetValue("EditType") == "ePlannerItem" && !param.GetExchangeDocument())
        param.SetExchangeXML(GetParty()->WriteExchangeParty());
    ExecuteCommand(InMyWork(*this, TZVOpenModuleCommand(miPlanner, command.GetFrameKind(), param)));
}

void TZVplannerData::NewAppointment(TSPBasePlanner *planner)
{
    if (!HasUsableUnit()) {
        MessageDlgDefault(tr("You don't have access to any planner, and hence you can't schedule an appointment. Please contact your administrator."),
                          mtWarning, mbOK);
        return;
    }
    const Exchange document = GetParty()->WriteExchangeParty();
    document.SetSourceModuleID(miPlanner);
    OpenEditor(this, mcNew, document, qobject_cast<TSPDayPlanner *>(planner) ? WithResolution(ResolutionOf(planner)) : TZVParamList());
}

void TZVplannerData::SendToPlanner()
{
    const Exchange document = GetParty()->WriteExchangeParty();
    const TZVFramesetContainer &container = ContainerOf(*GetParty());
    if (TZVFrame *const frame = container.GetActiveFrame())
        frame->FillTransferData(document);
    WriteLinks(document, container.GetDataRowLinks());
    OpenEditor(this, mcNew, document, TZVParamList("PasteLink"));
}

void TZVplannerData::NewAppointmentAt(QObject *frame, TSPBasePlanner *planner, const TzvDragObject *dropped, QPoint at)
{
    if (planner && dropped) {
        const std::optional<Exchange> document = dropped->GetExchange();
        const QPoint cell = planner->CellFromPoint(at);
        if (!document || cell.x() < 0 || cell.y() == TSPBasePlanner::noRow)
            return;
        FillNewAppointmentDetail(planner, cell.x(), cell.y(), *document);
        OpenEditor(frame, mcNew, *document, {});
    } else if (planner && planner->HasCellSelection()) {
        const Exchange document = GetParty()->WriteExchangeParty();
        FillNewAppointmentDetail(planner, planner->SelStart().x(), planner->SelStart().y(), document);
        OpenEditor(frame, mcNew, document, WithResolution(ResolutionOf(planner)));
    } else if (act0FNewAppointment->isEnabled()) {
        NewAppointment(planner);
    }
}

void TZVplannerData::EditAppointment(QObject *frame, const QString &id)
{
    if (!GetPlannerSource()->FindItemByID(id))
        ReloadRows(GetAppointment(id).items);
    if (const TSPPlanItem *const item = GetPlannerSource()->FindItemByID(id))
        EditPlanItem(frame, item, GetPlannerSettings().overviewResolution);
    else
        QApplication::beep();
}

void TZVplannerData::EditSelectedAppointment(QObject *frame, TSPBasePlanner *planner)
{
    EditPlanItem(frame, FirstSelected(planner), ResolutionOf(planner));
}

void TZVplannerData::EditPlanItem(QObject *frame, const TSPPlanItem *item, int resolution)
{
    const bool closeFirst = frame && frame->inherits("TfrmPlannerAppointmentView");
    if (item && item->Kind() == pkGroupMeeting) {       // saved as an ordinary appointment it would lose its text
        if (!MayUseGroups())
            return;
        const QString meeting = OpenFrameText(miGroups, mcEdit, vsEdit, DataRowID(item->groupID), "Appoints|True");
        return ExecuteCommand(frame, InMyWork(*this, TZVOpenModuleCommand(meeting), closeFirst));
    }
    const Exchange document = FillAppointmentRequest(item);
    if (!document)
        return;
    // By these an editor that is open on it already knows the command.
    TZVParamList params = WithResolution(resolution);
    params.Add("TmAppointmentID", document.Appointment().PrimaryAppointmentID());
    params.Add("TmAppointmentLinkID", document.Appointment().AppointmentDetail().Items(0).LinkID());
    OpenEditor(frame, mcEdit, document, params, closeFirst);
}

bool TZVplannerData::MayUseGroups()
{
    const bool may = TZVUserRights::Instance()->IsModuleAllowed(miGroups);
    if (!may)
        MessageDlgDefault(tr("This is the meeting of a group, and you have no access to the groups."), mtInformation, mbOK);
    return may;
}

void TZVplannerData::ShowAppointment(QObject *frame, const QString &id)
{
    if (IsPlannerID(id))
        ExecuteCommand(frame, AppointmentViewText(id));
}

QString TZVplannerData::AppointmentViewText(const QString &id)
{
    TZVParamList params("ViewType|vPlannerItem");
    params.Add("TmAppointmentID", id);
    return OpenFrameText(miPlanner, mcView, vsView, DataRowID(-1), params.GetText());
}

void TZVplannerData::ViewPlanItem(QObject *frame, const TSPPlanItem *item)
{
    if (item)
        ShowAppointment(frame, item->id);
}

void TZVplannerData::ReloadRows(const Recordset &items)
{
    Recordset rows = items;
    for (int row = 1; row <= rows.RecordCount(); ++row) {
        rows.MoveTo(row);
        GetPlannerSource()->RefreshResource(ResourceKeyOf(rows), rows.Date("AppStart"), rows.Date("AppStop"));
    }
}

// The book is read once. What the user does to an appointment at nine must not hit the one that a colleague has made of it: next week, or
// for another patient to whom he has given the time, or cancelled; nor is who has arrived to be cancelled as if he had not.
Recordset TZVplannerData::GetAsShown(const QString &id, int version, int key, DateTime start, bool marksArrival)
{
    const PlannerRows now = GetAppointment(id);
    const Recordset &items = now.items;
    const auto isSame = [&] {
        auto shown = PatientsOf(GetAppointment(id, version));
        if (marksArrival)
            std::get<2>(shown) = items.Bool("Arrived");
        return shown == PatientsOf(now);
    };
    if (!items.IsEmpty() && !items.Bool("Deleted") && ResourceKeyOf(items) == key && items.Date("AppStart") == start
        && (items.Int("TmItemVersion") == version || isSame()))
        return items;
    TellChanged(items, key, start);
    return {};
}

void TZVplannerData::TellChanged(const Recordset &items, int key, DateTime start)
{
    GetPlannerSource()->RefreshResource(key, start, start);
    if (items.IsEmpty())
        return;
    ReloadRows(items);
    MessageDlgDefault(tr("The appointment of %1 has been changed by %2 meanwhile.").arg(DateTimeToShortString(start), CreatorOf(items).name), mtWarning, mbOK);
}

void TZVplannerData::DeleteAppointment(const QString &id)
{
    const Recordset items = GetAppointment(id).items;
    if (items.IsEmpty())
        return;
    const Recordset all = ParticipantRows(items);
    if (IsPlannerID(items.Text("TmItemLinkID")))
        DeleteLinkedAppointments(items.Text("TmItemLinkID"));
    else
        ::DeleteAppointment(id);
    ReloadRows(all);
}

// In a month with many columns there is no room for a name.
QString TZVplannerData::WhenAndWhom(const TSPPlanItem *item)
{
    const QString patients = item->Kind() == pkAppointment ? PatientsTogether(item->id) : QString();        // the title only counts several
    return ((item->AllDay() ? DateToDisplayString(false, item->StartTime()) + "  " + item->Text() : DateTimeToShortString(item->StartTime()))
            + "  " + (patients.contains('\n') ? patients : item->title)).trimmed();
}

void TZVplannerData::ToggleCancelAppointment(QWidget *frame, TSPBasePlanner *planner)
{
    const TSPPlanItem *const item = FirstSelected(planner);
    if (!item)
        return;
    // A reload during the questions frees the item.
    const QString id = item->id, link = item->linkID;
    const int version = item->version, key = item->ResourceID();
    const DateTime start = item->StartTime();
    const bool uncancel = item->Cancelled();
    const QString whom = WhenAndWhom(item);
    if (IsPlannerID(link)) {
        if (MessageDlgDefault(uncancel ? tr("This appointment is linked. This will uncancel the appointment in multiple planners") + "\n\n" + whom
                                       : tr("This appointment is linked. Cancelation will cancel the appointment in multiple planners"),
                              mtInformation, mbOK | mbAbort) != mrOk)
            return;
    } else if (uncancel) {
        const TzvPlannerResource *const resource = GetUnitsCache()->FindBooked(item->GetUnitID(), item->ResourceID());
        if (MessageDlgDefault(tr("Do you want to uncancel this appointment for %1?").arg(resource ? resource->name : QString()) + "\n\n" + whom,
                              mtConfirmation, mbYes | mbNo) != mrYes)
            return;
    }
    int reason = -1;
    if (!uncancel) {
        TfrmCancelList dialog(frame, whom);
        if (dialog.ShowModal() != mrOk)
            return;
        reason = dialog.GetReasonID();
    }
    const Recordset items = GetAsShown(id, version, key, start);
    if (items.IsEmpty())
        return;
    const QString linkNow = items.Text("TmItemLinkID");     // somebody may have been added since the book was read
    IsPlannerID(linkNow) ? CancelLinkedAppointments(linkNow, reason) : CancelAppointment(id, reason);
    ReloadRows(ParticipantRows(items));
}

void TZVplannerData::ToggleArrived(TSPBasePlanner *planner)
{
    if (const TSPPlanItem *const item = FirstSelected(planner)) {
        const QString id = item->id, link = item->linkID;
        const bool arrived = !item->Arrived();
        if (!GetAsShown(id, item->version, item->ResourceID(), item->StartTime(), true).IsEmpty())
            IsPlannerID(link) ? SetLinkedItemsArrived(link, arrived) : SetItemArrived(id, arrived);
    }
}

void TZVplannerData::SetItemArrived(const QString &id, bool arrived)
{
    SetAppointmentArrived(id, arrived);
    if (const TSPPlanItem *const item = GetPlannerSource()->FindItemByID(id))
        GetPlannerSource()->RefreshResource(item->ResourceID(), item->StartTime(), item->EndTime());
}

void TZVplannerData::SetLinkedItemsArrived(const QString &link, bool arrived)
{
    const Recordset rows = GetLinkedAppointments(link);
    SetLinkedAppointmentsArrived(link, arrived);
    ReloadRows(rows);
}

void TZVplannerData::NewWaitingItem(const QString &extra)
{
    TZVOpenModuleCommand command(miPlanner, mcNew);
    command.param.SetViewState(vsNew);
    TZVParamList &params = command.param.params;
    params.Add("EditType", "eWaitingItem");
    if (!IsMyWork())
        params.Add("PatID", QString::number(GetParty()->GetPatient().patientID.value));
    params.Add("LiableID", QString::number(GetParty()->workFor.userDataID.value));
    if (!extra.isEmpty())
        params.SetText(params.GetText() + ':' + extra);
    ExecuteCommand(InMyWork(*this, command));
}

void TZVplannerData::OpenPatientJournal(const QString &id, int version)
{
    const PatientID patient = GetAppointmentPatientID(id, version);
    ExecuteCommand(patient ? OpenCaseBookCommand(patient) : AppointmentViewText(id));           // which opens each of several
}

void TZVplannerData::RunAppointmentMacro(const QString &id, int version)
{
    const auto [item, patients, links] = GetAppointment(id, version);
    if (item.IsEmpty())
        return;
    if (patients.RecordCount() > 1)
        return ExecuteCommand(AppointmentViewText(id));         // the other module would take the first of twins
    QList<std::pair<QString, QString>> parameters{
        {"ModuleOrigin", QString::number(miPlanner)}, {"PatientID", QString::number(patients.Int("PatientID"))},
            {"UserID", QString::number(item.Int("UserID"))},
        {"AppStart", QString::number(item.Date("AppStart").Value(), 'g', 15)}, {"CodeID", QString::number(item.Int("TmCodeID"))}};
    if (const TzvSlotCode *const code = GetSlotCode(item.Int("TmCodeID")))
        parameters.append({"CodeName", code->name});
    ExecuteCommand(HandOverText(parameters));
}

void TZVplannerData::RunWaitingItemMacro(const QString &id, int version)
{
    const auto [place, patients, links] = GetWaitingItem(id, version);
    if (!place.IsEmpty())
        ExecuteCommand(HandOverText({{"ModuleOrigin", QString::number(miWaitingList)}, {"PatientID", QString::number(patients.Int("PatientID"))},
                                     {"UserID", QString::number(place.Int("CreatedBy"))}, {"Todo", place.Text("Todo")}, {"Why", place.Text("Why")}}));
}
