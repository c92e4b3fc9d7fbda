#pragma once
#include "core/facade/planner/tmclient.h"
#include "core/facade/planner/tmtemplateadmin.h"
#include "core/facade/planner/tmwaitlist.h"
#include "core/session/ask.h"

// The calls of the book that take more than one operation of the server, or a column's key. For the others: Ask(&ITmClient::GetCodes).

inline bool IsPlannerID(const QString &id) { return id.size() > 20; }
int ResourceKeyOf(const Recordset &item);               // of a row with UserID and TmResourceID

struct PlannerRows {            // of an appointment or of a waiting place
    Recordset items, patients, links;
    explicit operator bool() const { return !items.IsEmpty(); }
};

// What is gone or may not be read: "Appointment is not avalible", and closed recordsets.
PlannerRows GetAppointment(const QString &id, int version = -1);
Recordset GetLinkedAppointments(const QString &link);
Recordset GetSerialAppointments(const QString &serial);
PatientID GetAppointmentPatientID(const QString &id, int version = -1);       // -1 without one, and of several: the first of twins would pass for the other

PlannerRows NewAppointment();

std::optional<QStringList> ConfirmOverlaps(const Recordset &items, const QStringList &accepted, const QList<int> &staying);     // see OverlapQuestion
QString SaveAppointment(const PlannerRows &rows, const QStringList &accepted = {});     // empty: the same
Recordset GetAppointments(int key, DateTime from, DateTime to);
Recordset GetPrintAppointments(int key, DateTime day);
QString ReserveTime(UnitID unit, int key, DateTime start, DateTime stop);
void ReleaseReservation(const QString &id);
bool IsSMSReminderAvailable(UnitID unit);

// Each reads, changes and stores. The reason -1 takes a cancellation back.
void DeleteAppointment(const QString &id);
void CancelAppointment(const QString &id, int reason);
void SetAppointmentArrived(const QString &id, bool arrived);
void DeleteLinkedAppointments(const QString &link);
void CancelLinkedAppointments(const QString &link, int reason);
void SetLinkedAppointmentsArrived(const QString &link, bool arrived);

PlannerRows NewWaitingItem();
PlannerRows GetWaitingItem(const QString &id, int version = -1);
QString SaveWaitingItem(const PlannerRows &rows);
void DeleteWaitingItem(const QString &id, int version);         // the one that was shown, unless somebody has changed it
// Both or neither; refused when the place has been changed.
QString BookWaitingItem(const Recordset &place, const PlannerRows &appointment, const QStringList &accepted);
