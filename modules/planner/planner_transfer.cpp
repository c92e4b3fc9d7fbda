#include "modules/planner/planner_data.h"
#include "core/base/dates.h"
#include "core/base/msgdialogs.h"
#include "core/session/party.h"
#include "modules/planner/data/plannercalls.h"
#include "modules/planner/data/plannersource.h"
#include "modules/planner/data/plannerutils.h"
#include "modules/planner/controls/dayplanner.h"
#include "modules/planner/controls/monthplanner.h"
#include "modules/planner/planner_exchange.h"

QString ChildText(const TXMLNode &node, const char *name)
{
    return node.HasChild(name) ? node.Child(name).NodeText() : QString();
}

bool ChildFlag(const TXMLNode &node, const char *name, bool standard)
{
    return ChildText(node, name).isEmpty() ? standard : XMLValue<bool>(ChildText(node, name));
}

int ChildNumber(const TXMLNode &node, const char *name)
{
    return ChildText(node, name).isEmpty() ? -1 : XMLValue<int>(ChildText(node, name));
}

DateTime ChildTime(const TXMLNode &node, const char *name)
{
    return ChildText(node, name).isEmpty() ? EmptyDate : XMLToDateTime(ChildText(node, name));
}

int KeyOfRoom(int number)
{
    return number < firstRoomKey ? number + firstRoomKey : number;
}

QList<int> DetailResourceKeys(const AppointmentDetail &detail)
{
    QList<int> keys;
    for (const auto user : detail.User())
        keys << user.ID();
    for (const auto room : detail.Resource())
        keys << KeyOfRoom(room.ID());
    return keys;
}

void AddDetailResource(const AppointmentDetail &detail, int key)
{
    IsRoomKey(key) ? detail.Resource().Add().SetID(key - firstRoomKey) : detail.User().Add().SetID(key);
}

AppointmentDetail FillDetailFromAppointment(const AppointmentDetail &detail, const Recordset &item)
{
    const bool allDay = IsAllDay(item.Date("AppStart"), item.Date("AppStop"));
    detail.SetID(item.Text("TmItemID"));
    detail.SetTypeCode(item.IsNull("TmCodeID") ? -1 : item.Int("TmCodeID"));
    detail.SetStartTime(DateTimeToXML(item.Date("AppStart")));
    detail.SetEndTime(DateTimeToXML(item.Date("AppStop")));
    detail.SetAllDayEvent(allDay);
    detail.SetCause(item.Text(allDay ? "Description" : "Why"));
    detail.SetPlannedProcedures(item.Text("Todo"));
    detail.SetArrived(item.Bool("Arrived"));
    detail.SetNotified(item.Bool("Notified"));
    detail.SetPrivate(item.Bool("Private"));
    return detail;
}

void SetRowResource(Recordset &item, int key)
{
    const bool isRoom = IsRoomKey(key);
    item.Clear(isRoom ? "UserID" : "TmResourceID");
    item.Set(isRoom ? "TmResourceID" : "UserID", isRoom ? key - firstRoomKey : key);
}

QList<int> ShareRows(Recordset &items, QList<int> keys)
{
    QList<int> spare;
    for (items.First(); !items.Eof(); items.Next())
        if (!keys.removeOne(ResourceKeyOf(items)))
            spare << items.RecNo();
    for (const int key : std::as_const(keys)) {
        spare.isEmpty() ? items.Append() : items.MoveTo(spare.takeFirst());
        SetRowResource(items, key);
        items.Post();
    }
    return spare;
}

bool IsBookedAnew(const Recordset &items, QList<int> keys, DateTime start)
{
    Recordset former = items;
    former.First();
    const bool isMoved = former.Date("AppStart") != start;
    for (; !former.Eof(); former.Next())
        keys.removeAll(ResourceKeyOf(former));
    return isMoved || !keys.isEmpty();
}

QString BookAgainQuestion(DateTime start)
{
    return TZVplannerData::tr("The appointment of %1 is canceled. Do you want to book it again?").arg(DateTimeToShortString(start));
}

bool ConfirmBookedAnew(Recordset items, const QList<int> &keys, DateTime start)
{
    items.First();
    return items.IsNull("CancelType") || !IsBookedAnew(items, keys, start)
        || MessageDlgHelp(BookAgainQuestion(items.Date("AppStart")), mtConfirmation, mbYes | mbNo, {}, mbNo) == mrYes;
}

Recordset ParticipantRows(const Recordset &item)
{
    const Recordset linked = IsPlannerID(item.Text("TmItemLinkID")) ? GetLinkedAppointments(item.Text("TmItemLinkID")) : Recordset();
    return linked.IsEmpty() ? item : linked;        // a link has no deleted members
}

const TZVPerson &CreatorOf(const Recordset &item)
{
    const int id = item.Int("CreatedBy");
    return AnyUserID(UserID(id)).IsUserData() ? FrameData()->GetUser(UserDataID(id)) : FrameData()->GetUserByUserID(UserID(id));
}

QString TermName(const Recordset &row, const char *field)
{
    return row.IsNull(field) ? QString() : FrameData()->GetTerm(row.Get<TermID>(field)).termName;
}

DateTime SlotStartAt(DateTime first, int minutes, DateTime time)
{
    return minutes < 1 ? time : first.AddMinutes(DiffMinutes(time, first) / minutes * minutes);
}

int DaysBetween(DateTime earlier, DateTime later)
{
    return int(earlier.ToQDate().daysTo(later.ToQDate()));
}

int ReminderDays(const Recordset &patient, DateTime start)
{
    return patient.IsNull("SMSNotifyDate") ? 1 : std::max(1, DaysBetween(patient.Date("SMSNotifyDate"), start));
}

namespace {
using Exchange = TZVplannerData::Exchange;

void AddPatients(const AppointmentDetail &detail, Recordset patients, DateTime start)
{
    for (patients.First(); !patients.Eof(); patients.Next()) {
        const auto patient = detail.Patient().Add();
        patient.SetID(patients.Int("PatientID"));
        const bool reminded = IsPlannerID(patients.Text("SMSReminderID"));
        patient.SetUseSMSNotify(reminded);
        if (!reminded)
            continue;
        patient.SetCellPhoneNUmber(patients.Text("SMSPhoneNumber"));
        patient.SetSMSUniqueID(patients.Text("SMSReminderID"));
        patient.SetSMSDeltaDays(ReminderDays(patients, start));
    }
}

// Whose a linked record is can be told only where there is one patient.
void AddDatarows(const Exchange &document, const Recordset &patients, Recordset links)
{
    if (patients.RecordCount() != 1)
        return;
    for (links.First(); !links.Eof(); links.Next()) {
        const auto row = document.Datarow().Add();
        row.SetPatientID(patients.Int("PatientID"));
        row.SetRowID(links.Int("DataRowID"));
        row.SetModuleID(links.Int("ModuleID"));
        row.SetJournalID(links.Int("JournalTypeID"));
    }
}

AppointmentDetail BeginRequest(const Exchange &document, TModuleID module, const QString &id)
{
    document.SetRequestModuleID(module);
    document.SetRequestIdent(id);
    document.Appointment().Unit().SetID(FrameData()->unitID.value);
    return document.Appointment().AppointmentDetail().Add();
}

void WriteItemRows(Recordset &items, const AppointmentDetail &detail, UnitID unit)
{
    const bool isBookedAnew = IsBookedAnew(items, DetailResourceKeys(detail), ChildTime(detail, "StartTime"));
    ShareRows(items, DetailResourceKeys(detail));
    const int code = ChildNumber(detail, "TypeCode");
    const TzvSlotCode *const type = TZVplannerData::GetSlotCode(code);
    for (items.First(); !items.Eof(); items.Next()) {
        items.Set("UnitID", unit);
        if (isBookedAnew)
            items.Clear("CancelType");
        items.Set("AppStart", ChildTime(detail, "StartTime"));
        items.Set("AppStop", ChildTime(detail, "EndTime"));
        SetFieldAsString(items, "TmItemLinkID", detail.LinkID(), true);
        SetFieldAsVariant(items, "TmCodeID", code, code < 0);
        if (ChildFlag(detail, "AllDayEvent")) {
            items.Set("Description", detail.Cause());
        } else {
            items.Set("Why", detail.Cause());
            items.Set("Description", type ? type->description : TZVplannerData::tr("<No type>"));
        }
        items.Set("Todo", detail.PlannedProcedures());
        for (const char *const flag : {"Arrived", "Notified", "Private"})
            items.Set(flag, ChildFlag(detail, flag));
        items.Post();
    }
}

void WritePatientRows(Recordset &patients, const AppointmentDetail &detail, bool isNew, bool isMoved)
{
    Recordset former = patients.Clone();
    DeleteAllRecords(patients);
    const DateTime start = ChildTime(detail, "StartTime");
    for (const auto patient : detail.Patient()) {
        patients.Append();
        patients.Set("PatientID", patient.ID());
        if (ChildFlag(patient, "UseSMSNotify")) {
            const bool stays = !isMoved && former.Locate("PatientID", patient.ID());
            patients.Set("SMSPhoneNumber", patient.CellPhoneNUmber());
            patients.Set("SMSReminderID", isNew || !IsPlannerID(patient.SMSUniqueID()) ? NewGuidText() : patient.SMSUniqueID());
            patients.Set("SMSNotifyDate", stays ? former.Date("SMSNotifyDate") : MovedNotifyTime(patient.SMSDeltaDays(), start));
        }
        patients.Post();
    }
}
}

Exchange TZVplannerData::FillAppointmentRequest(const TSPPlanItem *item, const QString &type) const
{
    const auto [items, patients, links] = item && IsPlannerID(item->id) ? GetAppointment(QString(item->id)) : PlannerRows();
    if (items.IsEmpty())
        return {};
    const QString id = items.Text("TmItemID"), link = items.Text("TmItemLinkID");
    const Exchange document = GetParty()->WriteExchangeParty();
    document.SetSourceModuleID(miPlanner);
    document.SetType(type.isEmpty() ? "Request" : type);
    if (document.Type() == "Request") {
        document.SetRequestModuleID(miPlanner);
        document.SetRequestIdent(id);
    } else {
        AddDatarows(document, patients, links);         // pasting stores the links that the document names, and no others
    }
    const auto appointment = document.Appointment();
    appointment.Unit().SetID(items.Int("UnitID"));
    appointment.SetSequenceID(items.Text("TmItemSerialID"));
    appointment.SetPrimaryAppointmentID(id);
    const AppointmentDetail detail = FillDetailFromAppointment(appointment.AppointmentDetail().Add(), items);
    detail.SetLinkID(link);
    AddDetailResource(detail, ResourceKeyOf(items));
    AddPatients(detail, patients, items.Date("AppStart"));
    if (IsPlannerID(link))
        for (Recordset others = GetLinkedAppointments(link); !others.Eof(); others.Next())
            if (others.Text("TmItemID") != id)
                AddDetailResource(detail, ResourceKeyOf(others));
    return document;
}

bool TZVplannerData::FillAppointmentTransfer(const QString &id, const Exchange &document)
{
    const auto [items, patients, links] = GetAppointment(id);
    if (items.IsEmpty())
        return false;
    AddPatients(FillDetailFromAppointment(BeginRequest(document, miPlanner, id), items), patients, items.Date("AppStart"));
    AddDatarows(document, patients, links);
    return true;
}

bool TZVplannerData::FillWaitingTransfer(const QString &id, const Exchange &document)
{
    auto [place, patients, links] = GetWaitingItem(id);
    if (place.IsEmpty())
        return false;
    const AppointmentDetail detail = BeginRequest(document, miWaitingList, id);
    if (!place.IsNull("BookFrom"))
        detail.SetDueAfterTime(DateTimeToXML(place.Date("BookFrom")));
    if (!place.IsNull("BookBefore"))
        detail.SetDueBeforeTime(DateTimeToXML(place.Date("BookBefore")));
    if (!place.IsNull("Duration"))
        detail.SetPreferredDuration(QString::number(place.Int("Duration")));
    detail.SetCause(place.Text("Why"));
    detail.SetPlannedProcedures(place.Text("Todo"));
    AddDatarows(document, patients, links);
    for (; !patients.Eof(); patients.Next())
        detail.Patient().Add().SetID(patients.Int("PatientID"));
    return true;
}

void TZVplannerData::FillNewAppointmentDetail(TSPBasePlanner *planner, int column, int row, const Exchange &document)
{
    const auto details = document.Appointment().AppointmentDetail();
    const AppointmentDetail detail = details.Count() ? details.Items(0) : details.Add();
    const TSPPlannerResource *const resource = planner->GetCellResource(column, row);
    const int key = resource ? resource->resourceID : -1;
    auto [start, end] = planner->GetCellDates(column, std::max(row, 0));
    if (row < 0) {
        detail.SetAllDayEvent(true);
        std::tie(start, end) = AllDayTimes(start);
    } else if (qobject_cast<TSPMonthPlanner *>(planner)) {
        // A day of the month has no hours, and nobody is to come at midnight. The editor knows how long a visit is.
        start = DateTime(start.ToQDate(), GetPlannerSettings().WorkDayStart());
        end = EmptyDate;
    } else if (key >= 0 && qobject_cast<TSPDayPlanner *>(planner)) {
        if (const TSPPlanItem *const slot = planner->Source()->FindTemplateItemAt(*resource, start)) {
            detail.SetTypeCode(slot->codeID);
            start = SlotStartAt(slot->StartTime(), slot->SlotLength(), start);
            end = start.AddMinutes(slot->SlotLength());
        }
    }
    detail.SetStartTime(DateTimeToXML(start));
    detail.SetEndTime(DateTimeToXML(end));
    if (key < 0)
        return;
    document.Appointment().Unit().SetID(resource->unitID.value);
    const auto name = [&](const auto &participant) {
        participant.SetID(key);
        participant.SetName(resource->name);
    };
    IsRoomKey(key) ? name(detail.Resource().Add()) : name(detail.User().Add());
    detail.SelectedResource().SetType(IsRoomKey(key) ? "Resource" : "User");
    detail.SelectedResource().SetID(key);
}

void TZVplannerData::GetAppointmentLinks(const QString &id, TZVDataRowLinkList &list, bool isWaitingItem)
{
    auto [items, patients, links] = isWaitingItem ? GetWaitingItem(id) : GetAppointment(id);
    if (items.IsEmpty())
        return;
    for (; patients.RecordCount() == 1 && !links.Eof(); links.Next())
        *list.AddLink() = {.caseBookID = links.Get<CaseBookID>("JournalTypeID"), .dataRowID = links.Get<DataRowID>("DataRowID"),
                           .patientID = patients.Get<PatientID>("PatientID"), .moduleID = IntToModuleID(links.Int("ModuleID")),
                           .moduleCaption = FrameData()->GetModuleCaption(links.Int("ModuleID"))};
    for (; !patients.Eof(); patients.Next())
        *list.AddLink() = {.caseBookID = myWork, .patientID = patients.Get<PatientID>("PatientID")};
}

bool TZVplannerData::SaveTransferAppointments(const Exchange &document)
{
    if (!document.HasChild("Appointment"))
        return true;
    for (const AppointmentDetail detail : document.Appointment().AppointmentDetail()) {
        const bool isNew = !IsPlannerID(detail.ID());
        auto [items, patients, links] = isNew ? ::NewAppointment() : GetAppointment(detail.ID());
        if (!items.IsOpen())
            continue;
        if (!isNew && (items.IsEmpty() || items.Bool("Deleted")))
            throw Error(tr("Appointment is not avalible"));
        if (DetailResourceKeys(detail).size() < 2)
            detail.SetLinkID({});
        else if (!IsPlannerID(detail.LinkID()))
            detail.SetLinkID(NewGuidText());
        else if (!isNew)
            items = GetLinkedAppointments(detail.LinkID());
        if (!isNew && !ConfirmBookedAnew(items, DetailResourceKeys(detail), ChildTime(detail, "StartTime")))
            return false;
        const Recordset before = items.Clone();
        const bool isMoved = isNew || items.Date("AppStart") != ChildTime(detail, "StartTime");
        WriteItemRows(items, detail, UnitID(document.Appointment().Unit().ID()));
        WritePatientRows(patients, detail, isNew, isMoved);
        DeleteAllRecords(links);
        for (const auto row : document.Datarow())
            if (DataRowID(row.RowID()) && !links.Locate("DataRowID", row.RowID())) {
                links.Append();
                links.Set("DataRowID", row.RowID());
                links.Post();
            }
        const QString id = SaveAppointment({items, patients, links});
        if (id.isEmpty())
            return false;
        detail.SetID(id);
        ReloadRows(before);
    }
    return true;
}

void TZVplannerData::NewWithDataReceived(TModuleID sender, const QString &text)
{
    if (sender != miPlanner)
        return;
    Exchange document;
    try {
        document = GetZRKModuleDataExchange(LoadXMLText(text));
    } catch (const std::exception &) {
        return QApplication::beep();
    }
    const bool isOwn = ChildNumber(document, "SourceModuleID") == miPlanner;
    const auto details = document.Appointment().AppointmentDetail();
    if (!details.Count() || (document.Type() != "Response" && !isOwn))
        return;
    const AppointmentDetail last = details.Items(details.Count() - 1);
    // The source is shared.
    if (IsMyWork()) {
        TZVPlannerSource *const source = GetPlannerSource();
        for (const AppointmentDetail detail : details) {
            if (const TSPPlanItem *const cut = document.Type() == "ClipBoardCut" ? source->FindItemByID(detail.ID()) : nullptr)
                source->RefreshResource(cut->ResourceID(), cut->StartTime(), cut->EndTime());
            for (const int key : DetailResourceKeys(detail))
                source->RefreshResource(key, ChildTime(detail, "StartTime"), ChildTime(detail, "EndTime"));
        }
    }
    PostDataRowUpdated(DataRowID(int(ChildTime(last, "StartTime").Day().Value())));
}

void TZVplannerData::StringReceived(TModuleID, const QString &text)
{
    const TZVParamList params(text);
    bool isNumber = false;
    params.GetValue("WAITING_LIST_ID").toInt(&isNumber);
    if (IsMyWork() && isNumber && params.GetValue("MODULE_ID") == ModuleIDToName(miPlanner))
        QApplication::beep();
}
