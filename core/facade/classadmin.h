#pragma once
#include "core/facade/remote.h"

// Schools, years and classes are named side by side, and not always in the same order.
using SchoolYearID = Id<struct SchoolYearTag>;
using SchoolClassID = Id<struct SchoolClassTag>;

// Schools, their classes and pupils. "New..." gives no rows; a "Delete..." that takes a recordset gets it with the row deleted.
// [school] = AddressID, Name, SchoolActive, Address1, ZipCode, City
// [year] = SchoolYearID, Name, StartDate, EndDate
// [class] = ClassID, Name, Description, AddressID, SchoolYearID, SchoolName, SchoolYearName; of one class also RowVersion
// [attendance] = SAID, PatientID, PatientName, CodeNumber, CodeNumberType, Sex, BirthDate, ClassID, Name (of the class), AddressID, AddressName (the school),
//     SchoolYearName, StartDate, EndDate, Grade
// [contact] = ClassID, PersonID, Name, Title, Description, Comment
// [mentor] = SchoolPupilMentorID, PatientID, PersonID, Name, StartDate, EndDate, Comment
// [note] = NoteID, Version, ClassID, Title, Note, Deleted, CreatedBy, Created
// [activity] = SchoolNoteHeadingID, SchoolID, SchoolYearID, Heading, HeadingType, Finished
// [activityNote] = SchoolNoteID, SchoolNoteHeadingID, Note, CreatedDate, Hours, Minutes, CreatedBy
class IClassAdmin {
public:
    static constexpr char remoteName[] = "IClassAdmin";
    virtual ~IClassAdmin() = default;

    virtual Recordset GetSchools(const Ticket &ticket) = 0;                                                 // [school]
    virtual Recordset GetUnitSchools(const Ticket &ticket, UnitID unit) = 0;    // without one the session's. No rows: it uses all
    virtual Recordset GetSchool(const Ticket &ticket, AddressID school) = 0;
    virtual void SetSchoolActive(const Ticket &ticket, AddressID school, bool active) = 0;                  // for administrators; erSchoolInUse
    virtual Recordset GetSchoolPersons(const Ticket &ticket, AddressID school) = 0;                         // PersonID, Name

    virtual Recordset GetSchoolYears(const Ticket &ticket) = 0;                                             // [year], the newest last
    virtual Recordset GetSchoolYear(const Ticket &ticket, SchoolYearID year) = 0;
    virtual Recordset NewSchoolYear(const Ticket &ticket) = 0;
    virtual bool SaveSchoolYear(const Ticket &ticket, const Recordset &year) = 0;                           // erSchoolYearExists, erSchoolYearsOverlap
    virtual void DeleteSchoolYear(const Ticket &ticket, const Recordset &year) = 0;
    virtual void CopyClassStructure(const Ticket &ticket, SchoolYearID from, SchoolYearID to, int reserved) = 0;    // no pupils, no persons

    // Without a year or a school those of all. What was stored since ResetImportChanges counts as changed.
    virtual Recordset GetSchoolClasses(const Ticket &ticket, SchoolYearID year, AddressID school, bool changedOnly) = 0;    // [class]
    virtual Recordset GetClass(const Ticket &ticket, SchoolClassID schoolClass) = 0;
    virtual Recordset NewClass(const Ticket &ticket) = 0;
    virtual SchoolClassID SaveClass(const Ticket &ticket, const Recordset &schoolClass) = 0;                // erClassExists
    virtual void DeleteClass(const Ticket &ticket, const Recordset &schoolClass) = 0;
    // PatientID, SAID, Name, CodeNumber, CodeNumberType, BirthDate, Sex, Grade, StartDate, EndDate; on a date outside of the class's year those of its
    // first or last days
    virtual Recordset GetClassPupils(const Ticket &ticket, SchoolClassID schoolClass, DateTime date, bool changedOnly) = 0;
    // NumberOfPupils. Without a class these two are about all classes of the school and year.
    virtual Recordset GetNumberOfPupils(const Ticket &ticket, SchoolClassID schoolClass, AddressID school, SchoolYearID year, DateTime date, bool changedOnly) = 0;
    virtual void ResetImportChanges(const Ticket &ticket, SchoolClassID schoolClass, AddressID school, SchoolYearID year) = 0;

    virtual Recordset GetAttendancesOfPupil(const Ticket &ticket, PatientID pupil, SchoolYearID year) = 0;  // [attendance]; without a year all
    virtual Recordset GetPupilAttendance(const Ticket &ticket, int attendance) = 0;         // also ClassName, SchoolName, Address1, ZipCode, City
    virtual Recordset GetSchoolAttendanceSummary(const Ticket &ticket, int attendance) = 0; // StartDate, EndDate, Class, School, District
    virtual Recordset GetPupilSchoolHistory(const Ticket &ticket, PatientID pupil) = 0;     // the same, SAID (0: imported) and Grade
    virtual Recordset NewSchoolAttendance(const Ticket &ticket) = 0;
    virtual int SaveSchoolTransfer(const Ticket &ticket, const Recordset &attendances) = 0; // of one pupil; erAttendancesOverlap
    virtual void DeleteSchoolAttendance(const Ticket &ticket, const Recordset &attendance) = 0;
    virtual Recordset GetPupilPatientData(const Ticket &ticket, PatientID pupil) = 0;       // [patient] as in frameset.h

    virtual Recordset GetClassMembers(const Ticket &ticket, SchoolClassID schoolClass) = 0;                 // [contact]
    virtual Recordset GetContactPerson(const Ticket &ticket, SchoolClassID schoolClass, int person) = 0;
    virtual Recordset GetClasses(const Ticket &ticket) = 0;                                                 // despite its name [contact], no rows
    virtual int SaveContactPerson(const Ticket &ticket, const Recordset &contact) = 0;                      // PersonID
    virtual void DeleteContactPerson(const Ticket &ticket, const Recordset &contact) = 0;
    virtual Recordset GetContactPersonPupils(const Ticket &ticket, int person, SchoolClassID schoolClass) = 0;      // PatientID; the person is their mentor

    virtual Recordset GetPupilMentors(const Ticket &ticket, PatientID pupil) = 0;                           // [mentor]
    virtual Recordset GetPupilMentor(const Ticket &ticket, PatientID pupil, int person, DateTime start) = 0;
    virtual Recordset NewPupilMentor(const Ticket &ticket) = 0;
    virtual bool SavePupilMentor(const Ticket &ticket, const Recordset &mentor) = 0;
    virtual void DeletePupilMentor(const Ticket &ticket, const Recordset &mentor) = 0;

    virtual Recordset GetClassNotes(const Ticket &ticket, SchoolClassID schoolClass) = 0;                   // NoteID, Version, Created, Initial, Title
    virtual Recordset GetClassNote(const Ticket &ticket, const QString &note, int version) = 0;             // [note]; 0: the newest
    virtual Recordset GetClassNoteVersions(const Ticket &ticket, const QString &note) = 0;                  // Version, CreatedBy, Created
    virtual Recordset NewClassNote(const Ticket &ticket) = 0;
    virtual bool SaveClassNote(const Ticket &ticket, const Recordset &note) = 0;
    virtual void DeleteClassNote(const Ticket &ticket, const QString &note, int version) = 0;

    virtual Recordset GetSchoolNoteHeadings(const Ticket &ticket, AddressID school, SchoolYearID year) = 0; // [activity]
    virtual Recordset GetSchoolNoteHeading(const Ticket &ticket, int activity) = 0;
    virtual Recordset NewSchoolNoteHeading(const Ticket &ticket) = 0;
    virtual int SaveSchoolNoteHeading(const Ticket &ticket, const Recordset &activity) = 0;                 // a deleted one takes its notes along
    virtual Recordset GetSchoolNoteHeadingTypes(const Ticket &ticket) = 0;                                  // TermID, TermName
    virtual Recordset GetSchoolNotes(const Ticket &ticket, int activity) = 0;                               // [activityNote], newest first
    virtual Recordset GetSchoolNote(const Ticket &ticket, int note) = 0;
    virtual Recordset NewSchoolNote(const Ticket &ticket) = 0;
    virtual int SaveSchoolNote(const Ticket &ticket, const Recordset &note) = 0;
    // School, Heading, NrOfNotes, NrOfHours, NrOfMinutes, Red (how many are the caller's), NrOfHoursByMe, NrOfMinutesByMe; of today's year
    virtual Recordset GetSchoolNoteStatistics(const Ticket &ticket, UnitID unit) = 0;
};

// The programs that bring pupils from other systems.
class IAdminSchoolImportPlugin {
public:
    static constexpr char remoteName[] = "IAdminSchoolImportPlugin";
    virtual ~IAdminSchoolImportPlugin() = default;

    virtual Recordset GetImportPlugins(const Ticket &ticket) = 0;                                           // Description, EXE
};

using CoClassAdmin = Remote<IClassAdmin>;
using CoAdminSchoolImportPlugin = Remote<IAdminSchoolImportPlugin>;
