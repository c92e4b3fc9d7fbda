#include "core/base/moduleid.h"
#include "server/areas/school/schools.h"
#include "server/people.h"
#include "server/server.h"
#include "server/terms.h"
#include "server/versionedrows.h"

namespace {
enum { tuActivityTypes = 230 };

constexpr TableColumn patientID = Ref(Int("PatientID"), "Patient"), classID = Ref(Int("ClassID"), "SchoolClass"),
                      personID = Ref(Int("PersonID"), "AddressPerson"), yearID = Ref(Int("SchoolYearID"), "SchoolYear"),
                      addressID = Ref(Int("AddressID"), "Address");
constexpr Table tables[] = {
    {"UnitSchool", {Key(Ref(Int("UnitID"), "Unit")), Key(addressID)}},
    {"SchoolYear", {Key(Int("SchoolYearID")), Text("Name", 50), Day("StartDate"), Day("EndDate")}},
    {"SchoolClass", {Key(Int("ClassID")), Text("Name", 50), Memo("Description"), addressID, yearID, Bool("Changed"), Int("RowVersion")},
     {"SchoolYearID, AddressID"}},
    {"SchoolAttendance", {Key(Int("SAID")), patientID, classID, Day("StartDate"), Day("EndDate"), Text("Grade", 3), Bool("Changed")}, {"PatientID", "ClassID"}},
    {"ImportedAttendance",
     {Key(Int("ImportedAttendanceID")), patientID, Day("StartDate"), Day("EndDate"), Text("Class", 50), Text("School", 50),
      Text("District", 50), Text("Grade", 3)},
     {"PatientID"}},
    {"ClassContact", {Key(classID), Key(personID), Text("Description", 50), Memo("Comment")}},
    {"PupilMentor", {Key(Int("SchoolPupilMentorID")), patientID, personID, Day("StartDate"), Day("EndDate"), Memo("Comment")},
     {"unique PatientID, PersonID, StartDate", "PersonID"}},
    {"SchoolNoteHeading",
     {Key(Int("SchoolNoteHeadingID")), Ref(Int("SchoolID"), "Address"), yearID, Text("Heading", 50), Ref(OrNull(Int("HeadingType")), "Term"), Day("Finished")},
     {"SchoolYearID, SchoolID"}},
    {"SchoolNote",
     {Key(Int("SchoolNoteID")), Ref(Int("SchoolNoteHeadingID"), "SchoolNoteHeading"), Memo("Note"), Time("CreatedDate"), Int("Hours"),
      Int("Minutes"), Int("CreatedBy"),
      Int("RowVersion")},
     {"SchoolNoteHeadingID"}},
    {"SchoolImportPlugin", {Key(Int("SchoolImportPluginID")), Text("Description", 100), Blob("EXE")}},
};

constexpr TableColumn noteColumns[] = {classID, Text("Title", 50), Memo("Note")};
constexpr VersionedTable classNote{.name = "ClassNote", .key = "NoteID", .columns = noteColumns, .indexes = {"ClassID"}};

constexpr char classes[] = "SELECT c.ClassID, c.Name, c.Description, c.AddressID, c.SchoolYearID, c.RowVersion, s.Name AS SchoolName, y.Name AS SchoolYearName "
                           "FROM SchoolClass c JOIN Address s ON s.AddressID = c.AddressID JOIN SchoolYear y ON y.SchoolYearID = c.SchoolYearID ";
constexpr char contacts[] =
    "SELECT k.ClassID, k.PersonID, n.Name, n.Title, k.Description, k.Comment FROM ClassContact k "
    "JOIN AddressPerson n ON n.PersonID = k.PersonID ";
constexpr char mentors[] = "SELECT m.SchoolPupilMentorID, m.PatientID, m.PersonID, n.Name, m.StartDate, m.EndDate, m.Comment "
                           "FROM PupilMentor m JOIN AddressPerson n ON n.PersonID = m.PersonID ";
constexpr char periods[] = "a.StartDate, a.EndDate, c.Name AS Class, s.Name AS School, s.District, a.Grade FROM SchoolAttendance a "
                           "JOIN SchoolClass c ON c.ClassID = a.ClassID JOIN Address s ON s.AddressID = c.AddressID ";
// On a given day. Of a year that is still to come all who will attend, of one that is over those who stayed to its end.
constexpr char pupils[] = "FROM SchoolAttendance a JOIN SchoolClass l ON l.ClassID = a.ClassID JOIN SchoolYear y ON y.SchoolYearID = l.SchoolYearID "
                          "JOIN Patient p ON p.PatientID = a.PatientID WHERE (a.StartDate <= ? OR y.StartDate > ?) "
                          "AND (a.EndDate >= ? OR a.EndDate >= y.EndDate) AND (? = 0 OR a.Changed = 1) AND a.";
constexpr char chosenClasses[] = "ClassID IN (SELECT c.ClassID FROM SchoolClass c WHERE c.SchoolYearID = ? AND c.AddressID = ? AND (? = 0 OR c.ClassID = ?))";

void RefuseWhileUsed(Store &store, const char *table, const QString &condition, const QList<int> &ids, const char *why)
{
    if (store.Value(QString("SELECT 1 FROM %1 WHERE %2 IN ?").arg(table, condition), {SqlValue::List(ids)}).isValid())
        throw ServerError(erNoRecordAffected, why);
}

class ClassAdminServer : public ReadingServer<miClassAdmin, IClassAdmin, IAdminSchoolImportPlugin> {
public:
    using ReadingServer::ReadingServer;

    Recordset GetSchools(const Ticket &ticket) override { return AlsoForAbsence(ticket, [&] { return ReadSchools(store, "u.AddressID IS NOT NULL"); }); }
    Recordset GetUnitSchools(const Ticket &ticket, UnitID unit) override
    {
        Call call(store, ticket, 0);
        NeedSchoolOrAbsence(call);
        return SchoolsOfUnit(store, unit ? unit : call.unit);
    }
    Recordset GetSchool(const Ticket &ticket, AddressID school) override
    {
        Call call(store, ticket, miClassAdmin);
        return ReadSchools(store, "s.AddressID = ?", {school});
    }
    void SetSchoolActive(const Ticket &ticket, AddressID school, bool active) override
    {
        Call call(store, ticket, miClassAdmin, Call::Write);
        call.NeedAdminLevel(adLocal);
        MarkAsSchool(call, school, active);
        call.Commit();
    }
    Recordset GetSchoolPersons(const Ticket &ticket, AddressID school) override
    {
        return Alphabetical(Rows(ticket, "SELECT PersonID, Name FROM AddressPerson WHERE AddressID = ? AND Active = 1", {school}), "Name");
    }

    Recordset GetSchoolYears(const Ticket &ticket) override { return AlsoForAbsence(ticket, [&] { return SchoolYears(store); }); }
    Recordset GetSchoolYear(const Ticket &ticket, SchoolYearID year) override { return Rows(ticket, "SELECT y.* FROM SchoolYear y "
                                                                                                    "WHERE y.SchoolYearID = ?", {year}); }
    Recordset NewSchoolYear(const Ticket &ticket) override { return GetSchoolYear(ticket, {}); }
    bool SaveSchoolYear(const Ticket &ticket, const Recordset &year) override
    {
        Write(ticket, year, [&](Call &call) {
            const QList<int> deleted = IdsOfRows(year, "SchoolYearID", RowState::Deleted);
            RefuseWhileUsed(store, "SchoolClass", "SchoolYearID", deleted, "the school year has classes");
            RefuseWhileUsed(store, "SchoolNoteHeading", "SchoolYearID", deleted, "the school year has activities");
            call.Apply("SchoolYear", year);
            if (store.Value("SELECT 1 FROM SchoolYear WHERE StartDate IS NULL OR EndDate IS NULL OR EndDate < StartDate").isValid())
                throw ServerError(erNoRecordAffected, "a school year needs a start, and an end that is not before it");
            const QString twoYears = "SELECT 1 FROM SchoolYear a JOIN SchoolYear b ON b.SchoolYearID > a.SchoolYearID WHERE ";
            if (store.Value(twoYears + "a.Name = b.Name").isValid())
                throw ServerError(erSchoolYearExists);
            if (store.Value(twoYears + "a.StartDate <= b.EndDate AND b.StartDate <= a.EndDate").isValid())
                throw ServerError(erSchoolYearsOverlap);
            return 0;
        });
        return true;
    }
    void DeleteSchoolYear(const Ticket &ticket, const Recordset &year) override { SaveSchoolYear(ticket, year); }
    void CopyClassStructure(const Ticket &ticket, SchoolYearID from, SchoolYearID to, int) override
    {
        Call call(store, ticket, miClassAdmin, Call::Write);
        call.Alone(schoolRules);
        for (Recordset one = store.Read("SELECT c.Name, c.Description, c.AddressID FROM SchoolClass c WHERE c.SchoolYearID = ? AND NOT EXISTS "
                                        "(SELECT 1 FROM SchoolClass o WHERE o.SchoolYearID = ? AND o.AddressID = c.AddressID AND o.Name = c.Name) "
                                        "ORDER BY c.ClassID", {from, to});
             !one.Eof(); one.Next())
            store.Insert("SchoolClass", {{"ClassID", store.NextID("ClassID")}, {"Name", one.Text("Name")}, {"Description", one.Text("Description")},
                                         {"AddressID", one.Int("AddressID")}, {"SchoolYearID", to}, {"Changed", true}});
        call.Commit();
    }

    Recordset GetSchoolClasses(const Ticket &ticket, SchoolYearID year, AddressID school, bool changedOnly) override
    {
        return AlsoForAbsence(ticket, [&] { return SchoolClasses(store, year, school, changedOnly); });
    }
    Recordset GetClass(const Ticket &ticket, SchoolClassID schoolClass) override { return Rows(ticket, classes + QString("WHERE c.ClassID = ?"), {schoolClass}); }
    Recordset NewClass(const Ticket &ticket) override { return GetClass(ticket, {}); }
    SchoolClassID SaveClass(const Ticket &ticket, const Recordset &schoolClass) override
    {
        return SchoolClassID(Write(ticket, schoolClass, [&](Call &call) {
            const QList<int> deleted = IdsOfRows(schoolClass, "ClassID", RowState::Deleted);
            RefuseWhileUsed(store, "SchoolAttendance", "ClassID", deleted, "the class has pupils");
            RefuseWhileUsed(store, "ClassContact", "ClassID", deleted, "the class has contact persons");
            RefuseWhileUsed(store, "ClassNote", "Deleted = 0 AND ClassID", deleted, "the class has notes");
            for (Recordset note = store.Read("SELECT NoteID FROM ClassNote WHERE ClassID IN ?", {SqlValue::List(deleted)}); !note.Eof(); note.Next())
                VersionedRows(call, classNote).Erase(note.Text("NoteID"));

            const int id = call.Apply("SchoolClass", schoolClass).id;
            store.Run("UPDATE SchoolClass SET Changed = 1 WHERE ClassID = ?", {id});
            if (store.Value("SELECT 1 FROM SchoolClass c JOIN SchoolClass o ON o.SchoolYearID = c.SchoolYearID AND o.AddressID = c.AddressID "
                            "WHERE c.ClassID = ? AND o.ClassID <> c.ClassID AND TRIM(o.Name) = TRIM(c.Name)", {id}).isValid())
                throw ServerError(erClassExists);
            if (id && !store.Value("SELECT 1 FROM SchoolClass c JOIN AddressUsage u ON u.AddressID = c.AddressID WHERE c.ClassID = ? AND u.AddressUsageID = ?",
                                   {id, schoolAddressUsage}).isValid())
                throw ServerError(erNoRecordAffected, "the address is no school");
            return id;
        }));
    }
    void DeleteClass(const Ticket &ticket, const Recordset &schoolClass) override { SaveClass(ticket, schoolClass); }
    Recordset GetClassPupils(const Ticket &ticket, SchoolClassID schoolClass, DateTime date, bool changedOnly) override
    {
        const DateTime day = date.Day();
        return Alphabetical(Rows(ticket, "SELECT a.PatientID, a.SAID, " + fields::nameInList + ", p.CodeNumber, p.CodeNumberType, p.BirthDate, p.Sex, a.Grade, "
                                             "a.StartDate, a.EndDate " + pupils + "ClassID = ? ORDER BY a.SAID",
                                 {day, day, day, changedOnly, schoolClass}), "Name");
    }
    Recordset GetNumberOfPupils(const Ticket &ticket, SchoolClassID schoolClass, AddressID school, SchoolYearID year, DateTime date, bool changedOnly) override
    {
        const DateTime day = date.Day();
        return Rows(ticket, QString("SELECT COUNT(DISTINCT a.PatientID) AS NumberOfPupils:int ") + pupils + chosenClasses,
                    {day, day, day, changedOnly, year, school, bool(schoolClass), schoolClass});
    }
    void ResetImportChanges(const Ticket &ticket, SchoolClassID schoolClass, AddressID school, SchoolYearID year) override
    {
        Call call(store, ticket, miClassAdmin, Call::Write);
        call.Alone(schoolRules);
        for (const char *const table : {"SchoolAttendance", "SchoolClass"})
            store.Run(QString("UPDATE %1 SET Changed = 0 WHERE %2").arg(table, chosenClasses), {year, school, bool(schoolClass), schoolClass});
        call.Commit();
    }

    Recordset GetAttendancesOfPupil(const Ticket &ticket, PatientID pupil, SchoolYearID year) override
    {
        return AlsoForAbsence(ticket, [&] { return AttendancesOfPupil(store, pupil, year); });
    }
    Recordset GetPupilAttendance(const Ticket &ticket, int attendance) override { return AlsoForAbsence(ticket, [&] { return PupilAttendance(store, attendance); }); }
    Recordset GetSchoolAttendanceSummary(const Ticket &ticket, int attendance) override { return Rows(ticket, QString("SELECT %1 WHERE a.SAID = ?").arg(periods), {attendance}); }
    Recordset GetPupilSchoolHistory(const Ticket &ticket, PatientID pupil) override
    {
        Call call(store, ticket, miClassAdmin);
        Recordset history = store.Read(QString("SELECT a.SAID, %1 WHERE a.PatientID = ? ORDER BY a.SAID").arg(periods), {pupil});
        for (Recordset one = store.Read("SELECT i.* FROM ImportedAttendance i WHERE i.PatientID = ? ORDER BY i.ImportedAttendanceID",
                                        {pupil}); !one.Eof(); one.Next())
            history.AddRow({0, one.Value("StartDate"), one.Value("EndDate"), one.Value("Class"), one.Value("School"), one.Value("District"),
                            one.Value("Grade")});
        history.First();
        return history;
    }
    Recordset NewSchoolAttendance(const Ticket &ticket) override
    {
        Call call(store, ticket, miClassAdmin);
        return AttendancesOfPupil(store, {});
    }
    int SaveSchoolTransfer(const Ticket &ticket, const Recordset &attendances) override
    {
        Call call(store, ticket, miClassAdmin, Call::Write);
        const int id = SaveAttendances(call, attendances);
        call.Commit();
        return id;
    }
    void DeleteSchoolAttendance(const Ticket &ticket, const Recordset &attendance) override { SaveSchoolTransfer(ticket, attendance); }
    Recordset GetPupilPatientData(const Ticket &ticket, PatientID pupil) override
    {
        Call call(store, ticket, miClassAdmin);
        return PatientSummary(store, pupil);
    }

    // Needs no right to the module, since any printout may name the teachers of a pupil.
    Recordset GetClassMembers(const Ticket &ticket, SchoolClassID schoolClass) override
    {
        Call call(store, ticket, 0);
        return Alphabetical(store.Read(contacts + QString("WHERE k.ClassID = ? ORDER BY k.PersonID"), {schoolClass}), "Name");
    }
    Recordset GetClasses(const Ticket &ticket) override { return GetClassMembers(ticket, {}); }
    Recordset GetContactPerson(const Ticket &ticket, SchoolClassID schoolClass, int person) override
    {
        return Rows(ticket, contacts + QString("WHERE k.ClassID = ? AND k.PersonID = ?"), {schoolClass, person});
    }
    int SaveContactPerson(const Ticket &ticket, const Recordset &contact) override
    {
        return Write(ticket, contact, [&](Call &call) {
            call.Apply("ClassContact", contact);
            return contact.Int("PersonID");
        });
    }
    void DeleteContactPerson(const Ticket &ticket, const Recordset &contact) override { SaveContactPerson(ticket, contact); }
    Recordset GetContactPersonPupils(const Ticket &ticket, int person, SchoolClassID schoolClass) override
    {
        return Rows(ticket, "SELECT a.PatientID FROM SchoolAttendance a JOIN SchoolClass c ON c.ClassID = a.ClassID JOIN SchoolYear y ON y.SchoolYearID = c.SchoolYearID "
                            "WHERE a.ClassID = ? AND EXISTS (SELECT 1 FROM PupilMentor m WHERE m.PatientID = a.PatientID AND m.PersonID = ? "
                            "AND m.StartDate <= y.EndDate AND m.EndDate >= y.StartDate) GROUP BY a.PatientID ORDER BY a.PatientID", {schoolClass, person});
    }

    Recordset GetPupilMentors(const Ticket &ticket, PatientID pupil) override
    {
        return Rows(ticket, mentors + QString("WHERE m.PatientID = ? ORDER BY m.StartDate, m.SchoolPupilMentorID"), {pupil});
    }
    Recordset GetPupilMentor(const Ticket &ticket, PatientID pupil, int person, DateTime start) override
    {
        return Rows(ticket, mentors + QString("WHERE m.PatientID = ? AND m.PersonID = ? AND m.StartDate = ?"), {pupil, person, start.Day()});
    }
    Recordset NewPupilMentor(const Ticket &ticket) override { return GetPupilMentors(ticket, {}); }
    bool SavePupilMentor(const Ticket &ticket, const Recordset &mentor) override
    {
        Write(ticket, mentor, [&](Call &call) {
            return call.Apply("PupilMentor", mentor, {{"PatientID", OwnerOf(mentor, "PatientID", erFieldMissing, erMultipleRecords)}}).id;
        });
        return true;
    }
    void DeletePupilMentor(const Ticket &ticket, const Recordset &mentor) override { SavePupilMentor(ticket, mentor); }

    Recordset GetClassNotes(const Ticket &ticket, SchoolClassID schoolClass) override
    {
        return Rows(ticket, "SELECT n.NoteID, n.Version, n.Created, d.Initial, n.Title FROM ClassNote n LEFT JOIN UserData d ON d.UserDataID = n.CreatedBy "
                            "WHERE n.ClassID = ? AND n.Deleted = 0 ORDER BY n.Created DESC, n.NoteID", {schoolClass});
    }
    Recordset GetClassNote(const Ticket &ticket, const QString &note, int version) override
    {
        Call call(store, ticket, miClassAdmin);
        return VersionedRows(call, classNote).Get(note, version);
    }
    Recordset GetClassNoteVersions(const Ticket &ticket, const QString &note) override
    {
        Call call(store, ticket, miClassAdmin);
        return VersionedRows(call, classNote).Versions(note);
    }
    Recordset NewClassNote(const Ticket &ticket) override { return GetClassNote(ticket, {}, 0); }
    bool SaveClassNote(const Ticket &ticket, const Recordset &note) override
    {
        Write(ticket, note, [&](Call &call) { return VersionedRows(call, classNote).Save(note), 0; });
        return true;
    }
    void DeleteClassNote(const Ticket &ticket, const QString &note, int version) override
    {
        Call call(store, ticket, miClassAdmin, Call::Write);
        VersionedRows(call, classNote).Delete(note, version);
        call.Commit();
    }

    Recordset GetSchoolNoteHeadings(const Ticket &ticket, AddressID school, SchoolYearID year) override
    {
        return Rows(ticket, "SELECT h.* FROM SchoolNoteHeading h WHERE h.SchoolYearID = ? AND h.SchoolID = ? ORDER BY h.SchoolNoteHeadingID", {year, school});
    }
    Recordset GetSchoolNoteHeading(const Ticket &ticket, int activity) override
    {
        return Rows(ticket, "SELECT h.* FROM SchoolNoteHeading h WHERE h.SchoolNoteHeadingID = ?", {activity});
    }
    Recordset NewSchoolNoteHeading(const Ticket &ticket) override { return GetSchoolNoteHeading(ticket, 0); }
    int SaveSchoolNoteHeading(const Ticket &ticket, const Recordset &activity) override
    {
        return Write(ticket, activity, [&](Call &call) {
            store.Run("DELETE FROM SchoolNote WHERE SchoolNoteHeadingID IN ?", {SqlValue::List(IdsOfRows(activity, "SchoolNoteHeadingID", RowState::Deleted))});
            return call.Apply("SchoolNoteHeading", activity).id;
        });
    }
    Recordset GetSchoolNoteHeadingTypes(const Ticket &ticket) override
    {
        Call call(store, ticket, miClassAdmin);
        return OfferedTerms(store, tuActivityTypes);
    }
    Recordset GetSchoolNotes(const Ticket &ticket, int activity) override
    {
        return Rows(ticket,
                    "SELECT n.* FROM SchoolNote n WHERE n.SchoolNoteHeadingID = ? "
                    "ORDER BY n.CreatedDate DESC NULLS LAST, n.SchoolNoteID DESC", {activity});
    }
    Recordset GetSchoolNote(const Ticket &ticket, int note) override { return Rows(ticket, "SELECT n.* FROM SchoolNote n WHERE n.SchoolNoteID = ?", {note}); }
    Recordset NewSchoolNote(const Ticket &ticket) override { return GetSchoolNote(ticket, 0); }
    int SaveSchoolNote(const Ticket &ticket, const Recordset &note) override
    {
        return Write(ticket, note, [&](Call &call) { return call.Apply("SchoolNote", note).id; });
    }
    Recordset GetSchoolNoteStatistics(const Ticket &ticket, UnitID unit) override
    {
        Call call(store, ticket, miClassAdmin);
        call.NeedUnit(unit);
        const QString all = "COALESCE(SUM(n.Hours * 60 + n.Minutes), 0)",
            own = "COALESCE(SUM(CASE WHEN d.UserID IS NULL THEN 0 ELSE n.Hours * 60 + n.Minutes END), 0)";
        return Alphabetical(store.Read(
            QString("SELECT s.Name AS School, h.Heading, COUNT(n.SchoolNoteID) AS NrOfNotes:int, %1 / 60 AS NrOfHours:int, %1 % 60 AS NrOfMinutes:int, "
                    "COUNT(d.UserID) AS Red:int, %2 / 60 AS NrOfHoursByMe:int, %2 % 60 AS NrOfMinutesByMe:int "
                    "FROM SchoolNoteHeading h JOIN Address s ON s.AddressID = h.SchoolID JOIN SchoolYear y ON y.SchoolYearID = h.SchoolYearID "
                    "LEFT JOIN SchoolNote n ON n.SchoolNoteHeadingID = h.SchoolNoteHeadingID LEFT JOIN UserData d ON d.UserDataID = n.CreatedBy AND d.UserID = ? "
                    "WHERE y.StartDate <= ? AND y.EndDate >= ? AND (h.SchoolID IN (SELECT w.AddressID FROM UnitSchool w WHERE w.UnitID = ?) "
                    "OR NOT EXISTS (SELECT 1 FROM UnitSchool w WHERE w.UnitID = ?)) "
                    "GROUP BY h.SchoolNoteHeadingID, s.Name, h.Heading ORDER BY h.SchoolNoteHeadingID").arg(all, own),
            {call.user, call.now.Day(), call.now.Day(), unit, unit}), "School");
    }

    Recordset GetImportPlugins(const Ticket &ticket) override { return Rows(ticket, "SELECT Description, EXE FROM SchoolImportPlugin "
                                                                                    "ORDER BY SchoolImportPluginID", {}); }

private:
    Recordset AlsoForAbsence(const Ticket &ticket, const std::function<Recordset()> &read)
    {
        Call call(store, ticket, 0);
        NeedSchoolOrAbsence(call);
        return read();
    }
    // Saves one row at a time, so that the rules need not look at others, and lets one caller write at a time, so that they still hold afterwards.
    int Write(const Ticket &ticket, const Recordset &row, const std::function<int(Call &)> &write)
    {
        Call call(store, ticket, miClassAdmin, Call::Write);
        call.Alone(schoolRules);
        if (!row.HasChanges())
            return 0;
        DataRows::RefuseMultiple(row, erMultipleRecords);
        const int id = write(call);
        call.Commit();
        return id;
    }
};
}

void AddClassAdmin(Server &server)
{
    server.Add(tables).Add(classNote);
    server.Provide<CoClassAdmin, IClassAdmin, ClassAdminServer>().Provide<CoAdminSchoolImportPlugin, IAdminSchoolImportPlugin, ClassAdminServer>();
}
