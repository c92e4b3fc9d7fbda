#include "modules/planner/data/plannercalls.h"
#include "core/base/msgdialogs.h"
#include "frames/overlapquestion.h"
#include "modules/planner/data/plannersource.h"
#include "modules/planner/data/unitscache.h"
#include "modules/planner/planner_data.h"

namespace {
PlannerRows Rows(const std::array<Recordset, 3> &three) { return {three[0], three[1], three[2]}; }

void TellUnavailable() { MessageDlgDefault(QCoreApplication::translate("Planner", "Appointment is not avalible"), mtError, mbOK); }

// False when the user was told that it is not there for him.
bool TryRead(const std::function<void()> &read)
{
    try {
        read();
        return true;
    } catch (const FacadeError &error) {
        const int number = error.Number();
        // The server has three numbers for the refusal to read.
        if ((number < erMayNotReadAppointment || number > erMayNotReadAppointment + 2) && number != erMayNotSaveAppointment)
            throw;
    }
    TellUnavailable();
    return false;
}

const OverlapQuestion overlaps{
    [](const Recordset &items, const QStringList &accepted) { return Ask(&ITmClient::GetOverlaps, items, accepted); },
    [](const Recordset &item) {
        TZVplannerData::GetPlannerSource()->RefreshResource(ResourceKeyOf(item), item.Date("AppStart"), item.Date("AppStop"));
        // By the unit of this appointment: the other one may be at a unit whose book the user does not have.
        const TzvPlannerResource *const resource = TZVplannerData::GetUnitsCache()->FindBooked(item.Get<UnitID>("UnitID"), ResourceKeyOf(item));
        return resource ? resource->name : QString();
    }};

using Change = std::function<void(Recordset &row)>;

void ChangeAll(Recordset rows, const Change &change)
{
    for (rows.First(); !rows.Eof(); rows.Next()) {
        rows.Edit();
        change(rows);
        rows.Post();
    }
}

void ChangeAppointment(const QString &id, const Change &change)
{
    if (const PlannerRows rows = Rows(Ask(&ITmClient::GetItem, id))) {
        ChangeAll(rows.items, change);
        SaveAppointment(rows);
    }
}

// In one call: either all participants have the change, or none.
void ChangeLinked(const QString &link, const Change &change)
{
    const Recordset linked = Ask(&ITmClient::GetLinkedItems, link);
    if (linked.IsEmpty())
        return;
    const PlannerRows first = Rows(Ask(&ITmClient::GetItem, linked.Text("TmItemID")));
    ChangeAll(linked, change);
    SaveAppointment({linked, first.patients, first.links});
}

void Deleting(Recordset &row) { row.Set("Deleted", true); }
Change Cancelling(int reason) { return [reason](Recordset &row) { SetFieldAsVariant(row, "CancelType", reason, reason == -1); }; }
Change Arriving(bool arrived) { return [arrived](Recordset &row) { row.Set("Arrived", arrived); }; }
}

int ResourceKeyOf(const Recordset &item) { return item.IsNull("TmResourceID") ? item.Int("UserID") : firstRoomKey + item.Int("TmResourceID"); }

PlannerRows GetAppointment(const QString &id, int version)
{
    PlannerRows rows;
    if (TryRead([&] { rows = Rows(version < 0 ? Ask(&ITmClient::GetItem, id) : Ask(&ITmClient::GetItemVersion, id, version)); }) && !rows) {
        TellUnavailable();
        return {};
    }
    return rows;
}

Recordset GetLinkedAppointments(const QString &link)
{
    Recordset rows;
    TryRead([&] { rows = Ask(&ITmClient::GetLinkedItems, link); });
    return rows;
}

Recordset GetSerialAppointments(const QString &serial)
{
    Recordset rows;
    TryRead([&] { rows = Ask(&ITmClient::GetSerialItems, serial); });
    return rows;
}

PatientID GetAppointmentPatientID(const QString &id, int version)
{
    const Recordset patients = GetAppointment(id, version).patients;
    return patients.RecordCount() == 1 ? patients.Get<PatientID>("PatientID") : PatientID(-1);
}

PlannerRows NewAppointment() { return Rows(Ask(&ITmClient::BlankItem)); }

std::optional<QStringList> ConfirmOverlaps(const Recordset &items, const QStringList &accepted, const QList<int> &staying)
{
    return overlaps.Confirm(items, accepted, staying);
}

QString SaveAppointment(const PlannerRows &rows, const QStringList &accepted)
{
    return overlaps.Save(rows.items, accepted, [&](const QStringList &all) { return Ask(&ITmClient::SaveItem, rows.items, rows.patients, rows.links, all); })
        .value_or(QString());
}

Recordset GetAppointments(int key, DateTime from, DateTime to)
{
    return IsRoomKey(key) ? Ask(&ITmClient::GetResourceItems, RoomOfKey(key), from, to) : Ask(&ITmClient::GetUserItems, UserOfKey(key), from, to);
}

Recordset GetPrintAppointments(int key, DateTime day) { return Ask(&ITmClient::GetPrintItems, day, UserOfKey(key), RoomOfKey(key)); }

QString ReserveTime(UnitID unit, int key, DateTime start, DateTime stop)
{
    return Ask(&ITmClient::ReserveTime, unit, UserOfKey(key), RoomOfKey(key), start, stop);
}

void ReleaseReservation(const QString &id) { Ask(&ITmClient::ReleaseReservation, id); }
bool IsSMSReminderAvailable(UnitID unit) { return Ask(&ITmClient::GetSMSEnabled, FrameData()->unitID, unit); }

void DeleteAppointment(const QString &id) { ChangeAppointment(id, Deleting); }
void CancelAppointment(const QString &id, int reason) { ChangeAppointment(id, Cancelling(reason)); }
void SetAppointmentArrived(const QString &id, bool arrived) { ChangeAppointment(id, Arriving(arrived)); }
void DeleteLinkedAppointments(const QString &link) { ChangeLinked(link, Deleting); }
void CancelLinkedAppointments(const QString &link, int reason) { ChangeLinked(link, Cancelling(reason)); }
void SetLinkedAppointmentsArrived(const QString &link, bool arrived) { ChangeLinked(link, Arriving(arrived)); }

PlannerRows NewWaitingItem() { return Rows(Ask(&ITmWaitList::NewWaitingItem)); }
QString SaveWaitingItem(const PlannerRows &rows) { return Ask(&ITmWaitList::SaveWaitingItem, rows.items, rows.patients, rows.links); }

void DeleteWaitingItem(const QString &id, int version)
{
    if (const PlannerRows rows = GetWaitingItem(id, version)) {
        ChangeAll(rows.items, Deleting);
        SaveWaitingItem(rows);
    }
}

PlannerRows GetWaitingItem(const QString &id, int version)
{
    return Rows(version < 0 ? Ask(&ITmWaitList::GetWaitingItem, id) : Ask(&ITmWaitList::GetWaitingItemVersion, id, version));
}

QString BookWaitingItem(const Recordset &place, const PlannerRows &appointment, const QStringList &accepted)
{
    return overlaps.Save(appointment.items, accepted, [&](const QStringList &all) {
        return Ask(&ITmWaitList::BookWaitingItem, place.Text("TmWItemID"), place.Int("TmWItemVersion"), appointment.items, appointment.patients,
                   appointment.links, all);
    }).value_or(QString());
}
