#pragma once
#include "core/session/links.h"
#include "modules/planner/data/plannercalls.h"
#include "modules/planner/data/plannersource.h"
#include "modules/planner/data/unitscache.h"
#include "modules/planner/planner_exchange.h"

struct TzvAppointmentSMSReminder {
    QString reminderID, phoneNumber;
    int daysBefore = 1;
    bool enabled = false;
    bool isUnwanted = false;        // by the user; else it is on at every time for which it can still be sent
    DateTime storedTime;            // holds as long as nothing of it changes: another time would be another message
};

struct BookedPatient : TZVPatient {
    // With the present telephone number of the patient, also when a former registration is booked.
    static TZVPatient Load(PatientID id);

    TzvAppointmentSMSReminder reminder;
    bool GetsReminder(DateTime start) const;        // unless the user wants another thing for this time
};

// One appointment as it is edited, with all its participants.
struct TzvAppointment {
    QString itemID, linkID;         // "New" and a GUID until it is stored
    DateTime start, end;
    bool allDay = false, isPrivate = false, notified = false, arrived = false, cancelled = false;
    int codeID = noCode;
    QString eventText, why, todo, cancelReason;
    QList<const TzvPlannerResource *> resources;        // of one unit
    QList<BookedPatient> patients;
    QList<TZVDataRowLink> links;
    bool checked = true;            // changes of patients, participants and texts reach it
    bool removed = false;           // from the series; deleted at saving
    std::pair<QTime, int> timed{QTime(12, 0), 60};      // start and minutes, for when it is no longer an event of the whole day
    QStringList asRead;             // its Content on the server when it was last read
    bool notifiedAsRead = false;
    DateTime startAsRead;
    PlannerRows stored;             // as CatchUp found it: what a colleague changes behind a question is refused, not written over

    static QString NewItemID();
    static TzvAppointment Read(PlannerRows rows);
    void MakeNew();                 // a copy, which shares no id with its original
    QStringList Content() const;    // what saving writes over, but for the marks of the reception
    bool IsStored() const { return !itemID.startsWith("New"); }
    QList<int> Keys() const;                            // of the participants' columns
    bool StaysCancelled() const { return cancelled && IsStored() && !IsBookedAnew(stored.items, Keys(), start); }
    bool KeepsTime(int key) const;                      // of this participant
    int Minutes() const;
    void SetTimes(DateTime from, int minutes);          // no further than midnight
    void MoveTo(QDate day);
    void SetAllDay(bool on);
    BookedPatient *FindPatient(PatientID patient);
    void AddPatient(PatientID patient);                 // once
    void AddResource(const TzvPlannerResource *resource);
    void AddLinks(const TZVDataRowLinkList &added);     // of the appointment's only patient; where there is none they add theirs
    DateTime NotifyTime(const BookedPatient &patient, QString &warning) const;
};

// What the editor works on: one appointment, or a series.
class TzvAppointments {
public:
    using Exchange = ModuleDataExchange::TXMLZRKModuleDataExchange;

    std::deque<TzvAppointment> items;       // they keep their places
    TzvAppointment *current = nullptr;
    const TzvPlannerResource *currentResource = nullptr;
    QString sequenceID;
    Recordset versionRow;                   // of the stored appointment that was asked for
    bool hasPreferredDuration = false;
    Recordset place;                        // on a waiting list, as it was when the user was asked whether to book from it

    QList<TzvAppointment *> Kept();
    QList<TzvAppointment *> Checked();
    TzvAppointment *FindByItemID(const QString &id);
    TzvAppointment &Add(const TzvAppointment &appointment) { return *(current = &items.emplace_back(appointment)); }

    // Reads those that it names, or makes those that it asks for. As new ones, the stored ones that it names are only the pattern.
    void Open(const Exchange &document, bool asNew);
    // Takes over what others have changed in those that are untouched here, and asks where both have changed one. False: their change shall stand.
    bool CatchUp();
    bool ConfirmCancelled();                // asks before a canceled one takes place after all
    // Asks where the time of a participant would be given twice. False: it shall not be.
    bool ConfirmOverlaps(const QString &reservation);
    // False: the user gave up at a warning. What is stored by then has its id, so that the next try goes on from there.
    bool SaveAll(bool withReminders);
    void WriteAppointmentElement(const Exchange &document);

private:
    void NewFromDetail(UnitID unit, const AppointmentDetail &detail, const Exchange &document);
    void LoadByItemID(const QString &id);
    void LoadByLinkID(const QString &link, const QString &primary);
    bool StoreAppointment(TzvAppointment &appointment, bool withReminders);

    QStringList accepted_;                  // what the user knows to stand at the times that he saves, his own among it
};
