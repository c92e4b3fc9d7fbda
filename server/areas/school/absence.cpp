#include "core/facade/absence.h"
#include "core/base/moduleid.h"
#include "server/areas/school/schools.h"
#include "server/server.h"
#include "server/terms.h"

namespace {
enum { tuAbsenceCauses = 231, tuAbsenceReporters };

// School year, class and school are only stored for imported absences, which have no attendance.
constexpr Table tables[] = {
    {"SchoolAbsence",
     {Key(Int("SchoolAbsenceID")), Ref(OrNull(Int("SAID")), "SchoolAttendance"), Ref(Int("PatientID"), "Patient"), Day("StartDate"), Day("EndDate"),
      OrNull(Int("Hours")), Ref(OrNull(Int("Cause")), "Term"), Ref(OrNull(Int("ReportedBy")), "Term"), Memo("Comment"),
      Text("SchoolYear", 50), Text("Class", 50), Text("School", 50), Int("RowVersion")},
     {"PatientID", "SAID, EndDate, StartDate"}},
};

// A pupil who changes class during an absence is absent in the new class, too. n is the attendance on a given day, x all attendances of the pupil
// in that school year.
const QString ofClassmates = "SchoolAttendance n JOIN SchoolClass nc ON nc.ClassID = n.ClassID JOIN SchoolAttendance x ON x.PatientID = n.PatientID "
                             "JOIN SchoolClass xc ON xc.ClassID = x.ClassID AND xc.SchoolYearID = nc.SchoolYearID ";

// Empty while the pupil is still away. Hours that nobody has ended are of one day.
const QString lastDay = "COALESCE(b.EndDate, CASE WHEN b.Hours > 0 THEN b.StartDate END)";
const QString isAway = "b.StartDate <= ? AND (" + lastDay + " IS NULL OR " + lastDay + " >= ?)";

class AbsenceServer : public ServerOf<IAbsence> {
public:
    using ServerOf::ServerOf;

    Recordset GetAbsence(const Ticket &ticket, int absence) override { return Absences(ticket, "b.SchoolAbsenceID = ?", {absence}); }
    Recordset NewAbsence(const Ticket &ticket) override { return GetAbsence(ticket, 0); }
    Recordset GetAbsencesByStartDate(const Ticket &ticket, int attendance, DateTime start) override
    {
        return Absences(ticket, "b.SAID = ? AND b.StartDate = ?", {attendance, start.Day()});
    }
    int SaveAbsence(const Ticket &ticket, const Recordset &absence) override
    {
        Call call(store, ticket, miAbsence, Call::Write);
        call.Alone(schoolRules);
        if (!absence.HasChanges())
            return 0;
        if (absence.RowCount() > 1)
            throw ServerError(erMultipleRecords);
        const auto number = [&](QStringView field) { return absence.ValueAt(0, absence.Field(field)).toInt(); };
        if (store.Value("SELECT 1 FROM SchoolAbsence WHERE SchoolAbsenceID = ? AND SAID IS NULL", {number(u"SchoolAbsenceID")}).isValid())
            throw ServerError(erNoRecordAffected, "the absence is imported");
        const int pupil = store.Value("SELECT PatientID FROM SchoolAttendance WHERE SAID = ?", {number(u"SAID")}).toInt();
        if (!pupil)
            throw ServerError(erNoRecordAffected, "there is no such school attendance");

        const int id = store.Apply("SchoolAbsence", absence, {{"PatientID", pupil}}, {{"SchoolYear", nullptr}, {"Class", nullptr}, {"School", nullptr}}).id;
        if (store.Value("SELECT 1 FROM SchoolAbsence WHERE SchoolAbsenceID = ? AND (StartDate IS NULL OR EndDate < StartDate)", {id}).isValid())
            throw ServerError(erNoRecordAffected, "an absence needs a start, and does not end before it");
        if (store.Value("SELECT 1 FROM SchoolAbsence b JOIN SchoolAbsence o ON o.SAID = b.SAID AND o.StartDate = b.StartDate "
                        "WHERE b.SchoolAbsenceID = ? AND o.SchoolAbsenceID <> b.SchoolAbsenceID", {id}).isValid())
            throw ServerError(erNoRecordAffected, "an absence with this start date is entered already");
        call.Commit();
        return id;
    }
    void DeleteAbsence(const Ticket &ticket, const Recordset &absence) override { SaveAbsence(ticket, absence); }
    Recordset GetCauses(const Ticket &ticket) override { return Terms(ticket, tuAbsenceCauses); }
    Recordset GetReporters(const Ticket &ticket) override { return Terms(ticket, tuAbsenceReporters); }

    Recordset GetSchoolAbsenceClasses(const Ticket &ticket, AddressID school, DateTime date) override
    {
        Call call(store, ticket, miAbsence);
        const DateTime day = date.Day();
        // Two conditions, for absences with and without an end, so that the index skips those that ended before.
        const QString any = "EXISTS (SELECT 1 FROM " + ofClassmates
            + "JOIN SchoolAbsence b ON b.SAID = x.SAID WHERE n.ClassID = c.ClassID AND n.StartDate <= ? AND n.EndDate >= ? AND " + isAway;
        return Alphabetical(store.Read(
            QString("SELECT c.ClassID, c.Name AS ClassName FROM SchoolClass c JOIN SchoolYear y ON y.SchoolYearID = c.SchoolYearID "
                    "WHERE c.AddressID = ? AND y.StartDate <= ? AND y.EndDate >= ? AND (%1 AND b.EndDate IS NULL) OR %1 AND b.EndDate >= ?))").arg(any),
            {school, day, day, day, day, day, day, day, day, day, day, day}), "ClassName");
    }
    Recordset GetClassAbsences(const Ticket &ticket, SchoolClassID schoolClass, DateTime date) override
    {
        const DateTime day = date.Day();
        return Alphabetical(Absences(ticket, "b.SAID IN (SELECT x.SAID FROM " + ofClassmates + "WHERE n.ClassID = ? AND n.StartDate <= ? AND n.EndDate >= ?) "
                                             "AND " + isAway,
                                     {schoolClass, schoolClass, day, day, day, day},
                                     ", y.Name AS SchoolYearName, c.Name AS ClassName, s.Name AS SchoolName", "?"), "Name");
    }

    Recordset GetPatientAbsences(const Ticket &ticket, PatientID pupil) override { return Absences(ticket, "b.PatientID = ?", {pupil}); }
    Recordset GetPatientAbsenceDates(const Ticket &ticket, PatientID pupil) override
    {
        Call call(store, ticket, miAbsence);
        return store.Read("SELECT b.StartDate, " + lastDay + " AS EndDate:day, t.TermName AS CauseText FROM SchoolAbsence b LEFT JOIN Term t ON t.TermID = b.Cause "
                          "WHERE b.PatientID = ? ORDER BY b.StartDate DESC, b.SchoolAbsenceID DESC", {pupil});
    }
    Recordset GetAbsenceBySchoolYear(const Ticket &ticket, PatientID pupil) override
    {
        Recordset years(QList<FieldDef>{{"Name", FieldType::String, 50}, {"Count", FieldType::Integer}, {"Hours", FieldType::Integer}});
        Recordset one = Absences(ticket, "b.PatientID = ?", {pupil},
                                 ", (SELECT MAX(CASE WHEN x.EndDate < y.EndDate THEN x.EndDate ELSE y.EndDate END) FROM SchoolAttendance x "
                                 "JOIN SchoolClass xc ON xc.ClassID = x.ClassID WHERE x.PatientID = b.PatientID AND xc.SchoolYearID = y.SchoolYearID) AS LastDay:day");
        for (; !one.Eof(); one.Next())
            if (!years.Locate("Name", one.Text("SchoolYear")))
                years.AddRow({one.Text("SchoolYear"), 0});
        QHash<QString, DateTime> countedTo;         // absences may overlap
        one.SetSort("StartDate");
        for (one.First(); !one.Eof(); one.Next()) {
            years.Locate("Name", one.Text("SchoolYear"));
            DateTime &counted = countedTo[one.Text("SchoolYear")];
            // An absence that nobody has ended does not go on after the school year, nor when the pupil has left.
            const DateTime soFar = one.IsNull("LastDay") ? Today() : std::min(Today(), one.Date("LastDay"));
            const DateTime last = one.IsNull("EndDate") ? soFar : one.Date("EndDate"), first = std::max(one.Date("StartDate"), counted.AddDays(1));
            if (first <= last && one.Int("Hours")) {
                years.Set("Hours", years.Int("Hours") + one.Int("Hours"));
            } else if (first <= last) {
                int days = 0;           // of school
                for (DateTime day = first; day <= last; day = day.AddDays(1))
                    days += day.ToQDate().dayOfWeek() <= Qt::Friday;
                years.Set("Count", years.Int("Count") + days);
                counted = last;
            }
            years.Post();
        }
        years.AcceptChanges();
        years.First();
        return years;
    }

private:
    Recordset Absences(const Ticket &ticket, const QString &condition, const SqlValues &values, const QString &more = {},
                       const QString &shownClass = "a.ClassID")
    {
        Call call(store, ticket, miAbsence);
        return store.Read(
            "SELECT b.SchoolAbsenceID, b.SAID, b.PatientID, b.StartDate, " + lastDay + " AS EndDate:day, b.Hours, b.Cause, t.TermName AS CauseText, b.ReportedBy, "
            "w.TermName AS ReportedByText, b.Comment, p.Name, p.CodeNumber, p.CodeNumberType, p.BirthDate, COALESCE(y.Name, b.SchoolYear) AS SchoolYear:text50, "
            "COALESCE(c.Name, b.Class) AS Class:text50, COALESCE(s.Name, b.School) AS School:text100, b.RowVersion" + more +
            " FROM SchoolAbsence b JOIN Patient p ON p.PatientID = b.PatientID LEFT JOIN Term t ON t.TermID = b.Cause LEFT JOIN Term w ON w.TermID = b.ReportedBy "
            "LEFT JOIN SchoolAttendance a ON a.SAID = b.SAID LEFT JOIN SchoolClass c ON c.ClassID = " + shownClass + " "
            "LEFT JOIN Address s ON s.AddressID = c.AddressID LEFT JOIN SchoolYear y ON y.SchoolYearID = c.SchoolYearID "
            "WHERE " + condition + " ORDER BY b.StartDate DESC, b.SchoolAbsenceID DESC", values);
    }
    Recordset Terms(const Ticket &ticket, int usage)
    {
        Call call(store, ticket, miAbsence);
        return OfferedTerms(store, usage);
    }
};
}

void AddAbsence(Server &server)
{
    server.Add(tables).Provide<CoAbsence, IAbsence, AbsenceServer>();
}
