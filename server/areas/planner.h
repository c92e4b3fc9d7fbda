#pragma once
#include "server/call.h"

// What the appointment book shares with working times, waiting lists and group meetings.

bool HasBook(Call &call, UnitID unit);                  // the caller has a column in the book of that unit, and so may read it and book there
void NeedBook(Call &call, UnitID unit);                 // erNoAccessToPlanner
void NeedColumn(Store &store, UnitID unit, UserID user, int resource);      // user or room, which must belong to that unit

// The work of ITmClient::SaveItem, with rights and SMS reminders. Call it before anything else is written.
QString SaveAppointmentRows(Call &call, const Recordset &items, const Recordset &patients, const Recordset &links,
                            const QStringList &accepted);

Recordset FindOverlaps(Call &call, const Recordset &items, QStringList accepted);       // see ITmClient::GetOverlaps

// [period], [slots] of a user or a room
std::array<Recordset, 2> ReadTemplateCycles(Store &store, UnitID unit, UserID user, int resource);

// Keeps waiting lists in step with the appointment book: a patient who was booked from a list and loses that visit waits there again, and is
// booked again when the visit comes back. To be made before the appointments are written, so that it knows who was expected until then.
class PlaceChanges {
public:
    PlaceChanges(Call &call, const QStringList &items);
    void Follow(const QString &saved);

private:
    Recordset Places();                                 // on waiting lists, booked as one of visits_; with the number of living patients who are not expected

    Call &call_;
    QStringList visits_;                                // the changed appointments, those linked to them, and the coming ones of their series
    QHash<QString, int> before_;
};

// Messages to the service that sends SMS reminders. To be made before the appointments are written, so that it knows the former reminders.
class ReminderChanges {
public:
    ReminderChanges(Call &call, const QStringList &reminders);
    ReminderChanges(Call &call, PatientID patient);     // all coming reminders of the patient, for a patient who has died
    void Send();
    static AddressID Service(Store &store, UnitID sessionUnit, UnitID unit);    // none: no reminders can be sent

private:
    struct Reminder {
        QString phone;
        DateTime notify, start;
        bool isAllDay;
        UnitID unit;
        bool operator==(const Reminder &) const = default;
    };
    std::optional<Reminder> InForce(const QString &id);
    void Write(const QString &id, const QString &function, const Reminder &reminder, AddressID service);

    Call &call_;
    std::map<QString, std::optional<Reminder>> before_;
    QSet<QString> new_;
};
