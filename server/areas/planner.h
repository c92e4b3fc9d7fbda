#pragma once
#include "server/call.h"

// What the appointment book shares with working times, waiting lists and group meetings.

bool HasBook(Call &call, UnitID unit);                  // the caller has a column there: he reads that unit's book and books in it
void NeedBook(Call &call, UnitID unit);                 // erNoAccessToPlanner
void NeedColumn(Store &store, UnitID unit, UserID user, int resource);      // one of the two, and of that unit

// The work of ITmClient::SaveItem, with rights and SMS reminders. Call it before anything else is written.
QString SaveAppointmentRows(Call &call, const Recordset &items, const Recordset &patients, const Recordset &links);

// [period], [slots] of a user or a room
std::array<Recordset, 2> ReadTemplateCycles(Store &store, UnitID unit, UserID user, int resource);

// A patient who was booked from a waiting list and loses that visit waits there again; when it comes back, he is booked again. Made before the
// appointments are written, it knows who was expected until then.
class PlaceChanges {
public:
    PlaceChanges(Call &call, const QStringList &items);
    void Follow(const QString &saved);

private:
    Recordset Places();                                 // that were booked as one of the visits, with the number of living patients whom none expects

    Call &call_;
    QStringList visits_;                                // with the others of their links, and what is still to come of their series
    QHash<QString, int> before_;
};

// Messages to the service that sends SMS reminders. Made before the appointments are written, it knows what was promised until then.
class ReminderChanges {
public:
    ReminderChanges(Call &call, const QStringList &reminders);
    ReminderChanges(Call &call, PatientID patient);     // all reminders that the patient still gets: nobody writes to the telephone of the dead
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
