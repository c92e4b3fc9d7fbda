#include "server/areas/school/schools.h"
#include "core/base/moduleid.h"
#include "server/people.h"

namespace {
Recordset Attendances(Store &store, const QString &more, const QString &condition, const SqlValues &values)
{
    return store.Read("SELECT a.SAID, a.PatientID, p.Name AS PatientName, p.CodeNumber, p.CodeNumberType, p.Sex, p.BirthDate, a.ClassID, c.Name, c.AddressID, "
                      "s.Name AS AddressName, y.Name AS SchoolYearName, a.StartDate, a.EndDate, a.Grade" + more +
                      " FROM SchoolAttendance a JOIN Patient p ON p.PatientID = a.PatientID JOIN SchoolClass c ON c.ClassID = a.ClassID "
                      "JOIN Address s ON s.AddressID = c.AddressID JOIN SchoolYear y ON y.SchoolYearID = c.SchoolYearID "
                      "WHERE " + condition + " ORDER BY a.StartDate DESC, a.SAID DESC", values);
}

void CheckPeriods(Store &store, PatientID pupil)
{
    DateTime taken;             // the last day of the periods before
    for (Recordset period = store.Read("SELECT a.StartDate, a.EndDate, y.StartDate AS FirstDay FROM SchoolAttendance a "
                                       "JOIN SchoolClass c ON c.ClassID = a.ClassID JOIN SchoolYear y ON y.SchoolYearID = c.SchoolYearID "
                                       "WHERE a.PatientID = ? ORDER BY a.StartDate", {pupil});
         !period.Eof(); period.Next()) {
        const DateTime start = period.Date("StartDate"), end = period.Date("EndDate");
        if (start.IsEmpty() || end < start)
            throw ServerError(erNoRecordAffected, "a school attendance needs a start, and an end that is not before it");
        if (start == end && start == period.Date("FirstDay"))       // all that is left after a move on the second day
            continue;
        if (start <= taken)
            throw ServerError(erAttendancesOverlap);
        taken = end;
    }
}
}

QList<int> IdsOfRows(const Recordset &rows, const char *field, RowState state)
{
    QList<int> ids;
    for (int row = 0; row < rows.RowCount(); ++row)
        if (rows.State(row) == state)
            ids << rows.ValueAt(row, FieldKey(field).In(rows)).toInt();
    return ids;
}

Recordset ReadSchools(Store &store, const QString &condition, const SqlValues &values)
{
    return Alphabetical(store.Read("SELECT s.AddressID, s.Name, CASE WHEN u.AddressID IS NULL THEN 0 ELSE 1 END AS SchoolActive:bool, s.Address1, s.ZipCode, s.City "
                                   "FROM Address s LEFT JOIN AddressUsage u ON u.AddressID = s.AddressID AND u.AddressUsageID = ? WHERE " + condition,
                                   SqlValues{schoolAddressUsage} + values), "Name", {"Address1", "City"});
}

Recordset SchoolsOfUnit(Store &store, UnitID unit)
{
    return ReadSchools(store, "s.AddressID IN (SELECT w.AddressID FROM UnitSchool w WHERE w.UnitID = ?)", {unit});
}

void MarkAsSchool(Call &call, AddressID address, bool on)
{
    call.Alone(schoolRules);
    Store &store = call.store;
    if (on) {
        store.Run("INSERT INTO AddressUsage (AddressID, AddressUsageID) VALUES (?, ?) ON CONFLICT DO NOTHING", {address, schoolAddressUsage});
        if (!SchoolsOfUnit(store, call.unit).IsEmpty())
            store.Run("INSERT INTO UnitSchool (UnitID, AddressID) VALUES (?, ?) ON CONFLICT DO NOTHING", {call.unit, address});
    } else if (store.Value("SELECT 1 FROM SchoolClass WHERE AddressID = ?", {address}).isValid()) {
        throw ServerError(erSchoolInUse);
    } else {
        store.Run("DELETE FROM AddressUsage WHERE AddressID = ? AND AddressUsageID = ?", {address, schoolAddressUsage});
    }
}

Recordset SchoolYears(Store &store)
{
    return store.Read("SELECT y.* FROM SchoolYear y ORDER BY y.SchoolYearID");
}

Recordset SchoolClasses(Store &store, SchoolYearID year, AddressID school, bool changedOnly)
{
    return Alphabetical(store.Read(
        "SELECT c.ClassID, c.Name, c.Description, c.AddressID, c.SchoolYearID, s.Name AS SchoolName, y.Name AS SchoolYearName FROM SchoolClass c "
        "JOIN Address s ON s.AddressID = c.AddressID JOIN SchoolYear y ON y.SchoolYearID = c.SchoolYearID "
        "WHERE (? = 0 OR c.SchoolYearID = ?) AND (? = 0 OR c.AddressID = ?) "
        "AND (? = 0 OR c.Changed = 1 OR EXISTS (SELECT 1 FROM SchoolAttendance a WHERE a.ClassID = c.ClassID AND a.Changed = 1)) ORDER BY c.ClassID",
        {bool(year), year, bool(school), school, changedOnly}), "Name");
}

void NeedSchoolOrAbsence(Call &call)
{
    if (!call.MayUse(miClassAdmin) && !call.MayUse(miAbsence))
        throw ServerError(erInsufficientRights);
}

Recordset AttendancesOfPupil(Store &store, PatientID pupil, SchoolYearID year)
{
    return Attendances(store, {}, "a.PatientID = ? AND (? = 0 OR c.SchoolYearID = ?)", {pupil, bool(year), year});
}

Recordset PupilAttendance(Store &store, int attendance)
{
    return Attendances(store, ", c.Name AS ClassName, s.Name AS SchoolName, s.Address1, s.ZipCode, s.City", "a.SAID = ?", {attendance});
}

int SaveAttendances(Call &call, const Recordset &attendances)
{
    call.Alone(schoolRules);
    Store &store = call.store;
    const PatientID pupil(OwnerOf(attendances, "PatientID", erFieldMissing, erMultipleRecords));
    if (!pupil)
        return 0;
    const int id = store.Apply("SchoolAttendance", attendances, {{"PatientID", pupil}}, {{"Changed", true}}).id;
    store.Run("UPDATE SchoolAttendance SET Changed = 1 WHERE PatientID = ? AND SAID IN ?",
              {pupil, SqlValue::List(IdsOfRows(attendances, "SAID", RowState::Changed))});
    CheckPeriods(store, pupil);
    // What was reported for the days after a move is looked for in the new class.
    const QString period = "FROM SchoolAttendance a WHERE a.PatientID = SchoolAbsence.PatientID AND a.StartDate <= SchoolAbsence.StartDate "
                           "AND a.EndDate >= SchoolAbsence.StartDate";
    store.Run(QString("UPDATE SchoolAbsence SET SAID = (SELECT MAX(a.SAID) %1) WHERE PatientID = ? AND SAID IS NOT NULL AND EXISTS (SELECT 1 %1) "
                      "AND NOT EXISTS (SELECT 1 %1 AND a.SAID = SchoolAbsence.SAID)").arg(period), {pupil});
    if (store.Value("SELECT 1 FROM SchoolAbsence WHERE SAID IN ?", {SqlValue::List(IdsOfRows(attendances, "SAID", RowState::Deleted))}).isValid())
        throw ServerError(erNoRecordAffected, "the school attendance has absences");
    return id;
}

QString JoinSchoolClass(bool eachYear)
{
    // Attendances that have begun go before planned ones: until the move the pupil is in the old class.
    const QString rank = "(CASE WHEN %1.StartDate <= ? THEN 1 ELSE 0 END, %1.EndDate, %1.SAID)";
    return QString("LEFT JOIN SchoolAttendance sa ON sa.PatientID = r.PatientID AND NOT EXISTS (SELECT 1 FROM SchoolAttendance later "
                   "JOIN SchoolClass lc ON lc.ClassID = later.ClassID JOIN SchoolClass oc ON oc.ClassID = sa.ClassID WHERE later.PatientID = sa.PatientID %1"
                   "AND %2 > %3) LEFT JOIN SchoolClass sc ON sc.ClassID = sa.ClassID")
        .arg(eachYear ? "AND lc.SchoolYearID = oc.SchoolYearID " : "", rank.arg("later"), rank.arg("sa"));
}
