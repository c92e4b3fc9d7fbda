#pragma once
#include "core/facade/remote.h"

// Groups of patients who are treated together, their meetings, and what a meeting writes into the casebooks.
// GroupRows: GrGroupId, UnitId, Name, StartDate, EndDate, CategoryId, JournalTypeId, ContactTypeId, Comment, Deleted, RowVersion;
//     patients: GrGroupId, PatientId, Name, CodeNumber, CodeNumberType, BirthDate; users: GrGroupId, UserId, Name
// MeetingRows: groups: GrAppointmentId, GrGroupId, Name, CreatorGrGroupId; booked, a row of the appointment book for each user and room:
//     TmItemID, TmItemVersion, GrAppointmentId (0, -1... for several new meetings), UserId, TMResourceId, UnitId, AppStart, AppStop, Description,
//     Todo, Deleted;
//     participants: GrAppointmentId and the rest as for the patients of a group
// [entry] = PatientID, JournalTypeID, UnitID, DataDate, UseTime, OwnedBy, CreatedBy, SignedBy, Private, Name, Comment
using GroupRows = std::array<Recordset, 3>;
using MeetingRows = std::array<Recordset, 3>;

class IGroup {
public:
    static constexpr char remoteName[] = "IGroup";
    virtual ~IGroup() = default;

    virtual GroupRows NewGroup(const Ticket &ticket) = 0;                                           // no rows
    virtual GroupRows GetGroup(const Ticket &ticket, int group) = 0;
    virtual GroupRows GetGroups(const Ticket &ticket, UnitID unit, DateTime now) = 0;               // until their last day is over
    virtual GroupRows GetFinishedGroups(const Ticket &ticket, UnitID unit, DateTime now) = 0;
    virtual GroupRows GetPatientGroups(const Ticket &ticket, UnitID unit, PatientID patient) = 0;   // finished and deleted ones too
    virtual int SaveGroup(const Ticket &ticket, const GroupRows &group) = 0;                        // with all of its members
    virtual Recordset GetCategories(const Ticket &ticket) = 0;                                      // TermId, TermName
    virtual Recordset GetContactTypes(const Ticket &ticket, CaseBookID caseBook) = 0;               // as in contact.h
    virtual Recordset GetUnitCaseBookTypes(const Ticket &ticket, UnitID unit) = 0;                  // JournalTypeId, Name
    virtual Recordset GetResources(const Ticket &ticket, UnitID unit) = 0;                          // TMResourceId, Name, Active

    virtual MeetingRows NewGrAppointment(const Ticket &ticket) = 0;                                 // no rows
    virtual MeetingRows GetAppointment(const Ticket &ticket, int meeting) = 0;                      // no rows of a deleted one
    virtual int SaveGrAppointment(const Ticket &ticket, const MeetingRows &meeting, int creator, const QStringList &accepted) = 0;
    virtual Recordset GetOverlaps(const Ticket &ticket, const Recordset &booked, const QStringList &accepted) = 0;      // both as in ITmClient
    virtual void DeleteAppointment(const Ticket &ticket, int meeting) = 0;
    virtual Recordset GetGroupAppointments(const Ticket &ticket, int group) = 0;                    // GrAppointmentId, AppStart, AppStop, Description
    virtual Recordset GetPatientAppointments(const Ticket &ticket, PatientID patient, UnitID unit) = 0;     // AppStart, Name of the group; not ended
    virtual Recordset GetUserAppointments(const Ticket &ticket, AnyUserID user, UnitID unit) = 0;           // the same
    // What the books hold at the times of a "GrAppointments" document: GrAppointmentId, AppStart, AppStop, UserID, TMResourceID
    virtual Recordset GetBookedAppointments(const Ticket &ticket, const QString &question) = 0;

    virtual std::array<Recordset, 2> GetAttendance(const Ticket &ticket, int meeting) = 0;          // PatientId; UserId
    virtual void SaveAttendance(const Ticket &ticket, int meeting, const QList<PatientID> &patients, const QList<UserID> &users) = 0;
    // Where the caller may write records of his own: UseTime, JournalTypeId, Name
    virtual Recordset GetUserCaseBookTypes(const Ticket &ticket, AnyUserID workFor, AnyUserID user, UnitID unit) = 0;
    virtual Recordset GetAppointmentData(const Ticket &ticket, int meeting) = 0;                    // PatientId, ModuleId, DataRowId
    virtual Recordset NewContacts(const Ticket &ticket) = 0;                                        // [entry], TermID; no rows
    virtual Recordset NewMeasures(const Ticket &ticket) = 0;                                        // [entry], Code, MeasureListId; no rows
    // All or none; none either when these patients have got one that does not stand in "written", the appointment data that the user saw.
    virtual void SaveContacts(const Ticket &ticket, const Recordset &entries, int meeting, const Recordset &written) = 0;
    virtual void SaveMeasures(const Ticket &ticket, const Recordset &entries, int meeting, const Recordset &written) = 0;

    virtual Recordset GetMeasureLists(const Ticket &ticket, CaseBookID caseBook) = 0;               // MeasureListId, Name, Active
    // MeasureItemId, ParentMeasureItemId (-1 at the top), Name, Code, Description, Folder, MeasureListId
    virtual Recordset GetMeasureFolders(const Ticket &ticket, int list) = 0;
    // Name, Code, MeasureListId, MeasureItemId of what begins so; free text may stand anywhere in the name
    virtual Recordset SearchMeasures(const Ticket &ticket, int list, const QString &code, const QString &name, int freeText) = 0;
};

using CoGroup = Remote<IGroup>;

inline constexpr char measureClassID[] = "{6B0E4D52-93A7-4F1C-8C35-D27A19E4B870}";
