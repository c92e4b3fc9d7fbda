#include "core/base/allday.h"
#include "core/base/clinicforms.h"
#include "core/base/dates.h"
#include "formats/messages/zrkmessage.h"
#include "server/areas/planner.h"
#include "server/msgout.h"
#include "server/people.h"

namespace {
constexpr char reminderType[] = "ZRKAppointmentReminder";

QStringList ComingReminders(Call &call, PatientID patient)
{
    QStringList reminders;
    for (Recordset row = call.store.Read("SELECT x.SMSReminderID FROM TmItemPatient x JOIN TmItem t ON t.TmItemID = x.TmItemID "
                                         "AND t.TmItemVersion = x.TmItemVersion WHERE x.PatientID IN ? AND x.SMSNotifyDate > ?",
                                           {SqlValue::List(RegistrationsOf(call.store, patient)), call.now});
         !row.Eof(); row.Next())
        reminders << row.Text(0);
    return reminders;
}
}

ReminderChanges::ReminderChanges(Call &call, const QStringList &reminders) : call_(call)
{
    for (const QString &id : reminders)
        if (!id.isEmpty() && !before_.contains(id)) {
            before_[id] = InForce(id);
            if (!call.store.Value("SELECT 1 FROM TmItemPatient WHERE SMSReminderID = ?", {id}).isValid())
                new_ << id;
        }
}

ReminderChanges::ReminderChanges(Call &call, PatientID patient) : ReminderChanges(call, ComingReminders(call, patient)) {}

AddressID ReminderChanges::Service(Store &store, UnitID sessionUnit, UnitID unit)
{
    for (const UnitID one : {sessionUnit, unit})
        if (store.Value("SELECT Eid FROM Unit WHERE UnitID = ?", {one}).toString().isEmpty())
            return {};
    if (!store.Value("SELECT Active FROM MessageType WHERE MsgType = ?", {reminderType}).toBool())
        return {};
    return AddressesTaking(store, reminderType).Get<AddressID>("AddressID");
}

// Linked appointments share the reminder of the patient, which holds as long as the patient is booked in one of them.
std::optional<ReminderChanges::Reminder> ReminderChanges::InForce(const QString &id)
{
    const Recordset row = call_.store.Read(
        "SELECT x.SMSPhoneNumber, x.SMSNotifyDate, t.AppStart, t.AppStop, t.UnitID FROM TmItemPatient x "
        "JOIN TmItem t ON t.TmItemID = x.TmItemID AND t.TmItemVersion = x.TmItemVersion WHERE x.SMSReminderID = ? AND x.SMSPhoneNumber <> '' "
        "AND x.SMSNotifyDate < t.AppStart AND t.Deleted = 0 AND t.CancelType IS NULL "
        "AND (SELECT " + fields::isDead + " FROM Patient p WHERE p.PatientID = x.PatientID) = 0 ORDER BY t.AppStart, t.TmItemID LIMIT 1", {id});
    if (row.IsEmpty())
        return std::nullopt;
    const DateTime start = row.Date("AppStart");
    return Reminder{row.Text("SMSPhoneNumber"), row.Date("SMSNotifyDate"), start, IsAllDay(start, row.Date("AppStop")), row.Get<UnitID>("UnitID")};
}

void ReminderChanges::Send()
{
    for (const auto &[id, before] : before_) {
        const std::optional<Reminder> now = InForce(id);
        if (now == before)
            continue;
        const AddressID service = Service(call_.store, call_.unit, (now ? now : before)->unit);
        if (!service && new_.contains(id))
            throw ServerError(erNoAddressForReminder);
        if (!service)       // that the service has gone must not keep anybody from moving or cancelling, nor from coming after all
            continue;
        if (before)
            Write(id, "Del", *before, service);
        if (now)
            Write(id, "Add", *now, service);
    }
}

// The text says nothing about the patient: others may read the phone, and the service that sends it is not part of the clinic.
// "With" the unit, not "at" it: some are telephoned, or seen at home.
void ReminderChanges::Write(const QString &id, const QString &function, const Reminder &reminder, AddressID service)
{
    const auto message = NewZRKMessage();
    const auto body = message.Body().ZRKAppointmentReminder();
    body.SetID(id);
    body.SetFunction(function);
    body.SetPhoneNumber(reminder.phone);
    body.SetNotificationDate(DateTimeToXML(reminder.notify));
    body.SetAppointmentDate(DateTimeToXML(reminder.start));
    const QString unit = call_.store.Value("SELECT Name FROM Unit WHERE UnitID = ?", {reminder.unit}).toString();
    // Date and time have the form of the clinic's country, whatever the desktop at the reception uses.
    const ClinicForms forms;
    const QString day = DateToDisplayString(false, reminder.start);
    body.SetSMS(reminder.isAllDay ? QCoreApplication::translate("ReminderChanges", "Reminder: you have an appointment with %1 on %2.").arg(unit, day)
                                  : QCoreApplication::translate("ReminderChanges", "Reminder: you have an appointment with %1 on %2 at %3.")
                                        .arg(unit, day, TimeToShortString(reminder.start)));
    WriteMessage(call_, {body, call_.unit, service, call_.user});
}
