#include "modules/planner/editor/appointments.h"
#include "core/base/dates.h"
#include "core/base/msgdialogs.h"
#include "core/base/rowvalues.h"
#include "core/session/registrations.h"
#include "modules/planner/data/plannersettings.h"
#include "modules/planner/data/plannerutils.h"
#include "modules/planner/planner_data.h"

namespace {
constexpr int longestDescription = 250;

DateTime RoundDownToSlot(DateTime time)
{
    return SlotStartAt(time.Day(), MinutesOf(TZVplannerData::GetPlannerSettings().TimeScale()), time);
}

QString TitledName(const TZVPerson &person)
{
    return (person.title + ' ' + person.name).trimmed();
}

// False: it is too late for a reminder, and the user will not go on.
bool WritePatientRows(Recordset &rows, TzvAppointment &appointment, bool withReminders)
{
    DeleteAllRecords(rows);
    for (BookedPatient &patient : appointment.patients) {
        TzvAppointmentSMSReminder &reminder = patient.reminder;
        rows.Append();
        rows.Set("PatientID", patient.patientID);
        if (!patient.deceased) {
            const bool sends = reminder.enabled && !reminder.phoneNumber.isEmpty() && (withReminders || !reminder.storedTime.IsEmpty());
            QString warning;
            const DateTime time = appointment.NotifyTime(patient, warning);
            if (sends && !warning.isEmpty() && MessageDlgDefault(warning, mtWarning, mbOK | mbCancel) != mrOk)
                return false;
            // One that is wanted keeps its id without a time where it is too late for it, or no telephone is known: the visit may be moved.
            if (sends || (withReminders && !reminder.isUnwanted))
                rows.Set("SMSReminderID", reminder.reminderID);
            if (sends)
                rows.Set("SMSNotifyDate", time);
            rows.Set("SMSPhoneNumber", reminder.phoneNumber);
        }
        rows.Post();
    }
    return true;
}

void WriteItemRows(Recordset &rows, const TzvAppointment &appointment, const QString &serial)
{
    // Who stands at the desk has not arrived for another day. A stored appointment may have been marked by the reception meanwhile.
    const bool arrived = rows.IsEmpty() ? appointment.arrived && appointment.start.Day() == Today()
                                        : rows.Bool("Arrived") && appointment.start.Day() == rows.Date("AppStart").Day();
    const QList<int> keys = appointment.Keys();
    const QVariant cancelled = rows.IsEmpty() || IsBookedAnew(rows, keys, appointment.start) ? QVariant() : rows.Value("CancelType");
    for (const int row : ShareRows(rows, keys)) {
        rows.MoveTo(row);
        rows.Set("Deleted", true);
        rows.Post();
    }

    const TzvSlotCode *const code = TZVplannerData::GetSlotCode(appointment.codeID);
    const QString description = appointment.allDay ? appointment.eventText
        : (code ? code->name : TZVplannerData::tr("<No type>")) + ' ' + (appointment.patients.isEmpty() ? QString() : TitledName(appointment.patients.last()));
    for (rows.First(); !rows.Eof(); rows.Next()) {
        SetFieldAsString(rows, "TmItemLinkID", appointment.linkID, true);
        SetFieldAsString(rows, "TmItemSerialID", serial, true);
        SetFieldAsVariant(rows, "TmCodeID", appointment.codeID, appointment.codeID < 0);
        rows.Set("UnitID", appointment.resources.first()->unitID);
        rows.Set("AppStart", appointment.start);
        rows.Set("AppStop", appointment.end);
        rows.Set("Arrived", arrived);
        SetFieldAsVariant(rows, "CancelType", cancelled, !cancelled.isValid());
        rows.Set("Description", description.trimmed().left(longestDescription));
        rows.Set("Why", appointment.why.trimmed());
        rows.Set("Todo", appointment.todo.trimmed());
        rows.Set("Private", appointment.isPrivate);
        rows.Set("Notified", appointment.notified);
        rows.Post();
    }
}

void DeleteWith(Recordset &rows, const Recordset &others)
{
    for (int row = 0; row < others.RowCount(); ++row) {
        rows.AddRow(ValuesOfRow(others, row));
        rows.Last();
        rows.Set("Deleted", true);
        rows.Post();
    }
}

void WriteLinkRows(Recordset &rows, const TzvAppointment &appointment)
{
    DeleteAllRecords(rows);
    for (const TZVDataRowLink &link : appointment.links) {
        rows.Append();
        rows.Set("DataRowID", link.dataRowID);
        rows.Post();
    }
}

// The first id among the details; that of the primary appointment before the others.
QString FindID(const ModuleDataExchange::TXMLZRKAppointmentType &element, const char *name)
{
    QString found;
    for (const AppointmentDetail detail : element.AppointmentDetail())
        if (const QString id = ChildText(detail, name); IsPlannerID(id) && (found.isEmpty() || detail.ID() == element.PrimaryAppointmentID()))
            found = id;
    return found;
}
}

TZVPatient BookedPatient::Load(PatientID id)
{
    TZVPatient patient = FrameData()->LoadPatient(id);
    if (patient.doubleReg)
        if (const QString phone = FrameData()->LoadPatient(MainRegistration(id)).mobilePhone; !phone.isEmpty())
            patient.mobilePhone = phone;
    return patient;
}

bool BookedPatient::GetsReminder(DateTime start) const
{
    QString warning;
    CalcSMSNotifyTime(name, warning, reminder.daysBefore, start);
    return !reminder.isUnwanted && warning.isEmpty() && !reminder.phoneNumber.isEmpty() && !deceased;
}

QString TzvAppointment::NewItemID()
{
    return "New" + NewGuidText();
}

void TzvAppointment::MakeNew()
{
    itemID = NewItemID();
    linkID.clear();
    arrived = cancelled = false;
    for (BookedPatient &patient : patients) {
        patient.reminder.reminderID = NewGuidText();
        patient.reminder.storedTime = EmptyDate;
    }
}

QList<int> TzvAppointment::Keys() const
{
    QList<int> keys;
    for (const TzvPlannerResource *const resource : resources)
        keys << resource->id;
    return keys;
}

bool TzvAppointment::KeepsTime(int key) const
{
    Recordset row = stored.items;
    row.First();
    return IsStored() && !cancelled && !IsBookedAnew(row, {key}, start) && row.Date("AppStop") == end;
}

QStringList TzvAppointment::Content() const
{
    QStringList members;
    for (const TzvPlannerResource *const resource : resources)
        members << QString("with %1 %2").arg(resource->unitID.value).arg(resource->id);
    for (const BookedPatient &patient : patients)           // his own number follows him
        members << QString("patient %1 %2 %3 ").arg(patient.patientID.value).arg(patient.reminder.enabled).arg(patient.reminder.daysBefore)
                       + (patient.reminder.phoneNumber == patient.mobilePhone ? QString() : patient.reminder.phoneNumber);
    for (const TZVDataRowLink &link : links)
        members << QString("record %1").arg(link.dataRowID.value);
    members.sort();
    return QStringList{DateTimeToXML(start), DateTimeToXML(end), QString::number(codeID), QString::number(isPrivate), eventText, why, todo} + members;
}

int TzvAppointment::Minutes() const
{
    return DiffMinutes(end, start);
}

void TzvAppointment::SetTimes(DateTime from, int minutes)
{
    if (from != start)
        for (BookedPatient &patient : patients) {
            patient.reminder.storedTime = EmptyDate;
            patient.reminder.enabled = patient.GetsReminder(from);
        }
    // What the patient was told is no longer so.
    if (from != start && IsStored())
        notified = from == startAsRead && notifiedAsRead;
    start = from;
    end = allDay ? AllDayTimes(from).second : std::min(from.AddMinutes(std::min(minutes, 24 * 60)), from.Day().AddDays(1));
}

void TzvAppointment::MoveTo(QDate day)
{
    SetTimes(DateTime(day, start.ToQTime()), Minutes());
}

void TzvAppointment::SetAllDay(bool on)
{
    if (std::exchange(allDay, on) == on)
        return;
    if (on)
        timed = {start.ToQTime(), Minutes()};
    SetTimes(on ? AllDayTimes(start).first : DateTime(start.ToQDate(), timed.first), timed.second);
}

BookedPatient *TzvAppointment::FindPatient(PatientID patient)
{
    const auto found = std::ranges::find(patients, patient, &BookedPatient::patientID);
    return found == patients.end() ? nullptr : &*found;
}

void TzvAppointment::AddPatient(PatientID id)
{
    if (!id || FindPatient(id))
        return;
    if (const TZVPatient patient = BookedPatient::Load(id)) {
        patients.append({patient, {.reminderID = NewGuidText(), .phoneNumber = patient.mobilePhone}});
        patients.last().reminder.enabled = patients.last().GetsReminder(start);
    }
}

void TzvAppointment::AddResource(const TzvPlannerResource *resource)
{
    if (resource && !resources.contains(resource) && (resources.isEmpty() || resources.first()->unitID == resource->unitID))
        resources << resource;
}

void TzvAppointment::AddLinks(const TZVDataRowLinkList &added)
{
    if (patients.isEmpty())
        AddPatient(added.GetPatient());
    for (const TZVDataRowLink &link : added)
        if (patients.size() == 1 && patients.first().patientID == link.patientID && link.dataRowID
            && std::ranges::find(links, link.dataRowID, &TZVDataRowLink::dataRowID) == links.end())
            links << link;
}

DateTime TzvAppointment::NotifyTime(const BookedPatient &patient, QString &warning) const
{
    const TzvAppointmentSMSReminder &reminder = patient.reminder;
    return reminder.storedTime.IsEmpty() ? CalcSMSNotifyTime(TitledName(patient), warning, reminder.daysBefore, start) : reminder.storedTime;
}

QList<TzvAppointment *> TzvAppointments::Kept()
{
    QList<TzvAppointment *> kept;
    for (TzvAppointment &appointment : items)
        if (!appointment.removed)
            kept << &appointment;
    return kept;
}

QList<TzvAppointment *> TzvAppointments::Checked()
{
    QList<TzvAppointment *> checked = Kept();
    checked.removeIf([this](const TzvAppointment *appointment) { return !appointment->checked && appointment != current; });
    return checked;
}

TzvAppointment *TzvAppointments::FindByItemID(const QString &id)
{
    const auto found = std::ranges::find(items, id, &TzvAppointment::itemID);
    return found == items.end() || found->removed ? nullptr : &*found;
}

// Opening

void TzvAppointments::Open(const Exchange &document, bool asNew)
{
    const bool ofParty = !document.HasChild("Appointment");
    const auto element = document.Appointment();
    const QString primary = IsPlannerID(element.PrimaryAppointmentID()) ? element.PrimaryAppointmentID() : QString();
    const QString link = primary.isEmpty() ? QString() : FindID(element, "LinkID"), id = primary.isEmpty() ? FindID(element, "ID") : primary;
    sequenceID = element.SequenceID();
    if (!sequenceID.isEmpty()) {
        for (Recordset rows = GetSerialAppointments(sequenceID); rows.IsOpen() && !rows.Eof(); rows.Next())
            rows.IsNull("TmItemLinkID") ? LoadByItemID(rows.Text("TmItemID")) : LoadByLinkID(rows.Text("TmItemLinkID"), primary);
    } else if (!link.isEmpty()) {
        LoadByLinkID(link, primary);
    } else if (!id.isEmpty()) {
        LoadByItemID(id);
    } else {
        if (!element.AppointmentDetail().Count())
            element.AppointmentDetail().Add();
        // The records that are sent along say whose they are.
        if (const int patient = ChildNumber(document.Party().Patient(), "ID"); ofParty && !ReadLinks(document).GetPatient() && patient > 0)
            element.AppointmentDetail().Items(0).Patient().Add().SetID(patient);
        const int unit = ChildNumber(element.Unit(), "ID");
        for (const AppointmentDetail detail : element.AppointmentDetail())
            NewFromDetail(UnitID(unit > 0 ? unit : ChildNumber(document.Party().Unit(), "ID")), detail, document);
    }
    if (sequenceID.isEmpty() || asNew)
        sequenceID = NewGuidText();
    if (TzvAppointment *const asked = FindByItemID(primary))
        current = asked;
    if (current && current->IsStored()) {
        versionRow = GetAppointment(current->itemID).items;
        currentResource = current->resources.value(0);
    }
    for (TzvAppointment &appointment : items)
        if (asNew && appointment.IsStored()) {
            appointment.MakeNew();
            appointment.notified = TZVplannerData::GetPlannerSettings().patNotifyByDefault;
        }
}

void TzvAppointments::NewFromDetail(UnitID unit, const AppointmentDetail &detail, const Exchange &document)
{
    const TzvUnitsCache &units = *TZVplannerData::GetUnitsCache();
    TzvAppointment &made = Add({.itemID = TzvAppointment::NewItemID(), .allDay = ChildFlag(detail, "AllDayEvent"), .isPrivate = ChildFlag(detail, "Private"),
                                .notified = ChildFlag(detail, "Notified", TZVplannerData::GetPlannerSettings().patNotifyByDefault),
                                .arrived = ChildFlag(detail, "Arrived"), .codeID = std::max(ChildNumber(detail, "TypeCode"), noCode),
                                .why = ChildText(detail, "Cause"), .todo = ChildText(detail, "PlannedProcedures")});
    const DateTime asked = ChildTime(detail, "StartTime"), end = ChildTime(detail, "EndTime"), now = RoundDownToSlot(Now());
    // The plan of a case names the day only, and nobody is to come at midnight.
    const DateTime start = asked.IsEmpty() ? now : asked == asked.Day() && end.IsEmpty() ? DateTime(asked.ToQDate(), now.ToQTime()) : asked;
    const int preferred = ChildText(detail, "PreferredDuration").toInt();
    hasPreferredDuration |= preferred > 0;
    made.SetTimes(made.allDay ? AllDayTimes(start).first : start, preferred > 0 ? preferred : end > start ? DiffMinutes(end, start) : 60);

    const QList<int> keys = DetailResourceKeys(detail);
    for (const int key : keys)
        made.AddResource(units.FindResource(unit, key));
    if (keys.isEmpty()) {
        const int liable = ChildNumber(document.Party().CareLiable(), "ID");
        made.AddResource(units.FindResource(unit, IsRoomKey(liable) ? FrameData()->GetUser(UserDataID(liable)).userID.value : liable));
        if (made.resources.isEmpty())
            made.AddResource(units.FindResource(FrameData()->unitID, FrameData()->user.userID.value));
    }
    const int selected = ChildNumber(detail.SelectedResource(), "ID");
    currentResource = units.FindResource(unit, detail.SelectedResource().Type() == "Resource" ? KeyOfRoom(selected) : selected);
    if (!made.resources.contains(currentResource))
        currentResource = made.resources.value(0);

    for (const auto patient : detail.Patient())
        made.AddPatient(PatientID(patient.ID()));
    made.AddLinks(ReadLinks(document));
}

TzvAppointment TzvAppointment::Read(PlannerRows rows)
{
    auto &[item, patients, links] = rows;
    const bool allDay = IsAllDay(item.Date("AppStart"), item.Date("AppStop"));
    TzvAppointment read{.itemID = item.Text("TmItemID"), .linkID = item.Text("TmItemLinkID"), .start = item.Date("AppStart"), .end = item.Date("AppStop"),
                        .allDay = allDay, .isPrivate = item.Bool("Private"), .notified = item.Bool("Notified"), .arrived = item.Bool("Arrived"),
                        .cancelled = !item.IsNull("CancelType"), .codeID = item.IsNull("TmCodeID") ? noCode : item.Int("TmCodeID"),
                        .eventText = allDay ? item.Text("Description") : QString(),
                        .why = item.Text("Why"), .todo = item.Text("Todo"), .cancelReason = TermName(item, "CancelType")};
    const auto addResource = [&](const Recordset &row) {
        read.AddResource(TZVplannerData::GetUnitsCache()->FindBooked(row.Get<UnitID>("UnitID"), ResourceKeyOf(row)));
    };
    addResource(item);
    for (Recordset others = ParticipantRows(item); !others.Eof(); others.Next())
        addResource(others);
    for (; !patients.Eof(); patients.Next()) {
        BookedPatient patient{BookedPatient::Load(patients.Get<PatientID>("PatientID"))};
        patient.patientID = patients.Get<PatientID>("PatientID");       // who cannot be read stays booked
        TzvAppointmentSMSReminder &reminder = patient.reminder;
        const bool hasID = IsPlannerID(patients.Text("SMSReminderID"));
        reminder.reminderID = hasID ? patients.Text("SMSReminderID") : NewGuidText();
        reminder.phoneNumber = patients.Text("SMSPhoneNumber");
        reminder.isUnwanted = !hasID;
        reminder.enabled = hasID && !reminder.phoneNumber.isEmpty() && !patients.IsNull("SMSNotifyDate");
        if (reminder.phoneNumber.isEmpty())
            reminder.phoneNumber = patient.mobilePhone;         // he may have got one since
        if (reminder.enabled)
            reminder.storedTime = patients.Date("SMSNotifyDate");
        reminder.daysBefore = ReminderDays(patients, read.start);
        read.patients << patient;
    }
    for (; !read.patients.isEmpty() && !links.Eof(); links.Next())
        read.links.append({.caseBookID = links.Get<CaseBookID>("JournalTypeID"), .dataRowID = links.Get<DataRowID>("DataRowID"),
                           .patientID = read.patients.last().patientID, .moduleID = IntToModuleID(links.Int("ModuleID"))});
    read.asRead = read.Content();
    read.notifiedAsRead = read.notified;
    read.startAsRead = read.start;
    return read;
}

void TzvAppointments::LoadByItemID(const QString &id)
{
    if (const PlannerRows rows = GetAppointment(id))
        Add(TzvAppointment::Read(rows));
}

void TzvAppointments::LoadByLinkID(const QString &link, const QString &primary)
{
    Recordset rows = GetLinkedAppointments(link);
    if (rows.IsEmpty())
        return;
    if (primary.isEmpty() || !rows.Locate("TmItemID", primary))
        rows.First();
    LoadByItemID(rows.Text("TmItemID"));
}

// Saving

bool TzvAppointments::CatchUp()
{
    for (TzvAppointment &own : items) {
        if (!own.IsStored())
            continue;
        PlannerRows rows = GetAppointment(own.itemID);
        if (!rows)
            return false;
        const bool untouched = !own.removed && own.Content() == own.asRead && own.notified == own.notifiedAsRead;
        if (rows.items.Bool("Deleted")) {
            if (!own.removed && (!untouched || &own == current)) {
                current = &own;         // so that the user sees which one of a series it is
                throw Error(TZVplannerData::tr("Appointment is not avalible"));
            }
            own.removed = true;
            own.itemID = TzvAppointment::NewItemID();
            continue;
        }
        TzvAppointment theirs = TzvAppointment::Read(rows);
        rows.items = ParticipantRows(rows.items);
        if (untouched) {
            theirs.checked = own.checked;
            own = theirs;
            own.stored = rows;
            continue;
        }
        if (theirs.asRead != own.asRead
            && MessageDlgHelp(TZVplannerData::tr("The appointment of %1 has been changed by %2 since it was opened here. Saving undoes that change. Save anyway?")
                                  .arg(DateTimeToShortString(theirs.start), CreatorOf(rows.items).name), mtWarning, mbOK | mbCancel, {}, mbCancel) != mrOk)
            return false;
        if (own.notified == own.notifiedAsRead && theirs.asRead == own.asRead && own.start == theirs.start)      // its card may have been printed meanwhile
            own.notified = own.notifiedAsRead = theirs.notified;
        own.cancelled = theirs.cancelled;
        own.cancelReason = theirs.cancelReason;
        own.stored = rows;
    }
    return true;
}

bool TzvAppointments::ConfirmCancelled()
{
    for (TzvAppointment *const own : Kept()) {
        if (!own->IsStored() || ConfirmBookedAnew(own->stored.items, own->Keys(), own->start))
            continue;
        if (own == current)
            return false;
        // This date stays as it is stored, and the rest of the series is saved.
        TzvAppointment former = TzvAppointment::Read(GetAppointment(own->itemID));
        former.stored = own->stored;
        former.checked = false;
        *own = former;
    }
    return true;
}

bool TzvAppointments::ConfirmOverlaps(const QString &reservation)
{
    QStringList own{reservation};
    for (const TzvAppointment &appointment : items)
        for (int row = 0; row < appointment.stored.items.RowCount(); ++row)
            own << appointment.stored.items.ValueAt(row, appointment.stored.items.Field(u"TmItemID")).toString();
    Recordset planned = NewAppointment().items;
    QList<int> staying;
    for (const TzvAppointment *const appointment : Kept())
        for (const TzvPlannerResource *const resource : appointment->StaysCancelled() ? QList<const TzvPlannerResource *>() : appointment->resources) {
            planned.Append();
            planned.Set("UnitID", resource->unitID);
            SetRowResource(planned, resource->id);
            planned.Set("AppStart", appointment->start);
            planned.Set("AppStop", appointment->end);
            planned.Post();
            if (appointment->KeepsTime(resource->id))
                staying << planned.RecNo();
        }
    const std::optional<QStringList> accepted = ::ConfirmOverlaps(planned, own, staying);
    // The dates of a series are stored one after the other, and pass each other on the way.
    accepted_ = accepted.value_or(QStringList()) << sequenceID;
    return accepted.has_value();
}

bool TzvAppointments::StoreAppointment(TzvAppointment &appointment, bool withReminders)
{
    PlannerRows rows = appointment.IsStored() ? appointment.stored : NewAppointment();
    if (appointment.IsStored())
        appointment.linkID = rows.items.Text("TmItemLinkID");
    if (!WritePatientRows(rows.patients, appointment, withReminders))
        return false;
    if (appointment.resources.size() < 2)
        appointment.linkID.clear();
    else if (appointment.linkID.isEmpty())
        appointment.linkID = NewGuidText();
    const Recordset before = rows.items.Clone();
    WriteItemRows(rows.items, appointment, Kept().size() > 1 ? sequenceID : QString());
    WriteLinkRows(rows.links, appointment);
    // What was removed goes together with the first that is stored, or stays: whoever was booked for it from a waiting list has this one now.
    for (TzvAppointment &other : items)
        if (other.removed && other.IsStored())
            DeleteWith(rows.items, other.stored.items);
    QString id;
    // The last of a series keeps the place for as long as any of them is to come.
    if (place.IsEmpty() || (place.Bool("Booked") && &appointment != Kept().last())) {
        id = SaveAppointment(rows, accepted_);
    } else {
        id = BookWaitingItem(place, rows, accepted_);
        place = GetWaitingItem(place.Text("TmWItemID")).items;
    }
    if (id.isEmpty())
        return false;
    appointment.itemID = id;
    for (TzvAppointment &other : items)
        if (other.removed)
            other.itemID = TzvAppointment::NewItemID();
    appointment.notifiedAsRead = appointment.notified;
    appointment.startAsRead = appointment.start;
    if (const PlannerRows stored = GetAppointment(appointment.itemID)) {
        const TzvAppointment now = TzvAppointment::Read(stored);
        appointment.asRead = now.asRead;
        appointment.cancelled = now.cancelled;
    }
    TZVplannerData::ReloadRows(before);
    TZVplannerData::ReloadRows(rows.items);
    return true;
}

bool TzvAppointments::SaveAll(bool withReminders)
{
    const TSPCustomSource::Update update(TZVplannerData::GetPlannerSource());
    return std::ranges::all_of(Kept(), [&](TzvAppointment *appointment) { return StoreAppointment(*appointment, withReminders); });
}

void TzvAppointments::WriteAppointmentElement(const Exchange &document)
{
    const auto element = document.Appointment();
    element.Unit().SetID(current->resources.first()->unitID.value);
    element.Unit().SetName(current->resources.first()->unitName);
    element.SetSequenceID(Kept().size() > 1 ? sequenceID : QString());
    element.SetPrimaryAppointmentID(current->itemID);
    for (const TzvAppointment *const appointment : Kept()) {
        const AppointmentDetail detail = element.AppointmentDetail().Add();
        detail.SetLinkID(appointment->linkID);
        detail.SetID(appointment->itemID);
        detail.SetTypeCode(appointment->codeID);
        detail.SetStartTime(DateTimeToXML(appointment->start));
        detail.SetEndTime(DateTimeToXML(appointment->end));
        detail.SetAllDayEvent(appointment->allDay);
        detail.SetArrived(appointment->arrived);
        detail.SetNotified(appointment->notified);
        detail.SetPrivate(appointment->isPrivate);
        detail.SetPlannedProcedures(appointment->todo.trimmed());
        detail.SetCause(appointment->why.trimmed());
        detail.SelectedResource().SetID((appointment->resources.contains(currentResource) ? currentResource : appointment->resources.first())->id);
        for (const TzvPlannerResource *const resource : appointment->resources)
            AddDetailResource(detail, resource->id);
        for (const BookedPatient &booked : appointment->patients) {
            const auto patient = detail.Patient().Add();
            patient.SetID(booked.patientID.value);
            patient.SetSMSUniqueID(booked.reminder.reminderID);
            patient.SetSMSDeltaDays(booked.reminder.daysBefore);
            patient.SetCellPhoneNUmber(booked.reminder.phoneNumber);
            patient.SetUseSMSNotify(booked.reminder.enabled);
        }
        for (const TZVDataRowLink &link : appointment->links) {
            const auto row = detail.DataRow().Add();
            row.SetRowID(link.dataRowID.value);
            row.SetPatientID(link.patientID.value);
            row.SetJournalID(link.caseBookID.value);
            row.SetModuleID(link.moduleID);
        }
    }
}
