#pragma once
#include "core/facade/remote.h"

// The appointment book. Ids of appointments, links, series and reservations are GUIDs as texts; a room's number is its plain one.
// [item]     = TmItemID, TmItemVersion, TmItemLinkID, TmItemSerialID, UnitID, UserID, TmResourceID, TmCodeID, AppStart, AppStop,
//              Description, Why, Todo, Private, Arrived, Notified, CancelType, GrAppointmentID, Deleted, CreatedBy, Created
// [listed]   = [item], Pending, RepetitionLink, PatientCount, DataRowCount, InterpreterNeeded, and of a single patient PatientName, NMark,
//              CodeNumber, CodeNumberType, BirthDate, MobilePhone, Deceased. What the caller may not read has a null Description and no patient.
// [patients] = PatientID, SMSReminderID, SMSPhoneNumber, SMSNotifyDate, MsgID
// [links]    = DataRowID, ModuleID, JournalTypeID
class ITmClient {
public:
    static constexpr char remoteName[] = "ITmClient";
    virtual ~ITmClient() = default;

    // [item], [patients], [links]; no rows for an unknown id
    virtual std::array<Recordset, 3> GetItem(const Ticket &ticket, const QString &item) = 0;
    virtual std::array<Recordset, 3> GetItemVersion(const Ticket &ticket, const QString &item, int version) = 0;
    virtual std::array<Recordset, 3> BlankItem(const Ticket &ticket) = 0;
    // Patients and links are complete and hold for every row; closed ones stay as they were. Answers the first row that is not deleted.
    // Refused as changed (IsRowChanged) where it takes a time at which GetOverlaps finds another appointment.
    virtual QString SaveItem(const Ticket &ticket, const Recordset &item, const Recordset &patients, const Recordset &links, const QStringList &accepted) = 0;
    // What else would be booked at the same time, by user and room: Row (of these, from 1), TmItemID (empty: another of these). "accepted" names those
    // that the user knows of: appointments, series, reservations. Cancelled ones and notes for the whole day take no time.
    virtual Recordset GetOverlaps(const Ticket &ticket, const Recordset &items, const QStringList &accepted) = 0;
    virtual Recordset GetLinkedItems(const Ticket &ticket, const QString &link) = 0;                    // [item]
    virtual Recordset GetSerialItems(const Ticket &ticket, const QString &serial) = 0;                  // TmItemID (null: linked), TmItemLinkID
    virtual Recordset GetAppointmentVersions(const Ticket &ticket, const QString &item) = 0;            // TmItemVersion, CreatedBy, Created

    // [listed]; the last day counts whole, and an empty list of ids does not narrow.
    virtual Recordset GetUserItems(const Ticket &ticket, UserID user, DateTime from, DateTime to) = 0;
    virtual Recordset GetResourceItems(const Ticket &ticket, int resource, DateTime from, DateTime to) = 0;
    virtual Recordset GetReceptionItems(const Ticket &ticket, DateTime day, const QList<UnitID> &units, const QList<UserID> &users, const QList<int> &resources, const QList<int> &codes) = 0;
    virtual Recordset GetPrintItems(const Ticket &ticket, DateTime day, UserID user, int resource) = 0;
    virtual Recordset GetPatientAppointments(const Ticket &ticket, PatientID patient, bool previous, int limit, bool deleted) = 0;      // limit 0: all
    virtual bool HasOtherAppointments(const Ticket &ticket, PatientID patient) = 0;     // in books that the caller may not read: coming ones that are not private, and waiting places
    // Differs after every change of the patient's coming appointments and waiting places or, without a patient, of the user's day.
    // It keeps no deserted session open.
    virtual QString GetBookingState(const Ticket &ticket, PatientID patient, UserID user) = 0;

    virtual Recordset GetFreeSlots(const Ticket &ticket, UnitID unit, int resource, UserID user, DateTime from, DateTime to) = 0;       // TmCodeID, Start
    virtual QString ReserveTime(const Ticket &ticket, UnitID unit, UserID user, int resource, DateTime start, DateTime stop) = 0;
    virtual void ReleaseReservation(const Ticket &ticket, const QString &reservation) = 0;

    virtual Recordset GetCodes(const Ticket &ticket) = 0;                       // TmCodeID, Name, Color, Description, Active, DefLength
    virtual Recordset GetUnits(const Ticket &ticket) = 0;                       // UnitID, Name; where the user has a book
    virtual Recordset GetUserInfo(const Ticket &ticket, AnyUserID user) = 0;    // Name, Title, Initial, PhoneNumber, MobilePhone, Email, Pager
    virtual bool GetSMSEnabled(const Ticket &ticket, UnitID sessionUnit, UnitID unit) = 0;
    virtual Recordset GetCancelReasons(const Ticket &ticket) = 0;               // TermID, TermName
};

using CoTmClient = Remote<ITmClient>;
