#pragma once
#include "core/facade/classadmin.h"

// The absence of pupils. One belongs to each of its days, one without an end or hours to all that follow. Those without a school attendance
// (SAID) come from another system and can only be read.
// [absence] = SchoolAbsenceID, SAID, PatientID, StartDate, EndDate, Hours, Cause, CauseText, ReportedBy, ReportedByText, Comment,
//     Name (of the pupil), CodeNumber, CodeNumberType, BirthDate, SchoolYear, Class, School
class IAbsence {
public:
    static constexpr char remoteName[] = "IAbsence";
    virtual ~IAbsence() = default;

    virtual Recordset GetAbsence(const Ticket &ticket, int absence) = 0;                                // [absence]
    virtual Recordset NewAbsence(const Ticket &ticket) = 0;                                             // no rows
    virtual int SaveAbsence(const Ticket &ticket, const Recordset &absence) = 0;                        // the pupil is that of the attendance
    virtual void DeleteAbsence(const Ticket &ticket, const Recordset &absence) = 0;                     // with the row deleted
    virtual Recordset GetAbsencesByStartDate(const Ticket &ticket, int attendance, DateTime start) = 0;
    virtual Recordset GetCauses(const Ticket &ticket) = 0;                                              // TermID, TermName
    virtual Recordset GetReporters(const Ticket &ticket) = 0;

    virtual Recordset GetSchoolAbsenceClasses(const Ticket &ticket, AddressID school, DateTime date) = 0;       // ClassID, ClassName; of that day's year
    virtual Recordset GetClassAbsences(const Ticket &ticket, SchoolClassID schoolClass, DateTime date) = 0;     // also SchoolYearName, ClassName, SchoolName

    // Newest first
    virtual Recordset GetPatientAbsences(const Ticket &ticket, PatientID pupil) = 0;
    virtual Recordset GetPatientAbsenceDates(const Ticket &ticket, PatientID pupil) = 0;                // StartDate, EndDate, CauseText
    virtual Recordset GetAbsenceBySchoolYear(const Ticket &ticket, PatientID pupil) = 0;                // Name, Count (calendar days without hours), Hours
};

using CoAbsence = Remote<IAbsence>;
