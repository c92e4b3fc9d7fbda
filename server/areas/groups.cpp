#include "core/base/dates.h"
#include "core/base/moduleid.h"
#include "core/facade/group.h"
#include "formats/xml/grappointmentdata.h"
#include "server/areas/contacts.h"
#include "server/areas/planner.h"
#include "server/people.h"
#include "server/server.h"
#include "server/terms.h"

namespace {
enum { tuGroupCategories = 191 };

constexpr TableColumn groupID = Key(Ref(Int("GrGroupId"), "GrGroup")), meetingID = Key(Ref(Int("GrAppointmentId"), "GrAppointment")),
                      patientID = Key(Ref(Int("PatientId"), "Patient")), userID = Key(Ref(Int("UserId"), "UserAccount")),
                      listID = Ref(Int("MeasureListId"), "MeasureList");
constexpr Table tables[] = {
    {"GrGroup",
     {Key(Int("GrGroupId")), Ref(Int("UnitId"), "Unit"), Text("Name", 100), Day("StartDate"), Day("EndDate"), Ref(OrNull(Int("CategoryId")), "Term"),
      Ref(OrNull(Int("JournalTypeId")), "JournalType"), Ref(OrNull(Int("ContactTypeId")), "Term"), Memo("Comment"), Bool("Deleted"), Int("RowVersion")},
     {"UnitId"}},
    {"GrGroupPatient", {groupID, patientID}, {"PatientId"}},
    {"GrGroupUser", {groupID, userID}},
    {.name = "GrAppointment", .columns = {Key(Int("GrAppointmentId")), Ref(Int("CreatorGrGroupId"), "GrGroup"), Bool("Deleted")}, .grows = true},
    {"GrAppointmentGroup", {meetingID, groupID}, {"GrGroupId"}},
    {"GrAppointmentPatient", {meetingID, patientID}, {"PatientId"}},
    {"GrAttendancePatient", {meetingID, patientID}},
    {"GrAttendanceUser", {meetingID, userID}},
    {"GrAppointmentEntry", {Key(Ref(Int("DataRowID"), "DataRow"), 0), Ref(Int("GrAppointmentId"), "GrAppointment")}, {"GrAppointmentId"}},

    {"MeasureList", {Key(Int("MeasureListId")), Text("Name", 100), Bool("Active")}},
    {"JournalTypeMeasureList", {Key(Ref(Int("JournalTypeID"), "JournalType")), Key(listID), Int("SortOrder")}},
    {"MeasureItem",
     {Key(Int("MeasureItemId")), listID, Ref(OrNull(Int("ParentMeasureItemId")), "MeasureItem"), Text("Code", 10), Text("CodeFold", 10), Text("Name", 500),
      Text("NameFold", 500), Memo("Description"), Bool("Folder")},
     {"MeasureListId, CodeFold", "MeasureListId, NameFold"}},
};
// MeasureListId is no reference: a procedure keeps its code and name when the register is deleted.
constexpr TableColumn measureColumns[] = {Text("Code", 10), Text("Name", 500), Memo("Comment"), OrNull(Int("MeasureListId"))};
constexpr RecordClass measure{.number = rcMeasure, .table = "Measure", .classID = measureClassID, .columns = measureColumns};

const QString patientFields = "x.PatientId, " + fields::nameInList + ", p.CodeNumber, p.CodeNumberType, p.BirthDate";

// The different numbers in a field of the rows. Deleted rows do not count.
QList<int> Numbers(Recordset rows, const char *field)
{
    QList<int> numbers;
    for (rows.First(); !rows.Eof(); rows.Next())
        if (!numbers.contains(rows.Int(field)))
            numbers << rows.Int(field);
    return numbers;
}

class GroupServer : public ServerOf<IGroup> {
public:
    using ServerOf::ServerOf;

    GroupRows NewGroup(const Ticket &ticket) override { return GetGroup(ticket, 0); }
    GroupRows GetGroup(const Ticket &ticket, int group) override
    {
        Call call(store, ticket, miGroups);
        FindGroup(call, group);
        return Groups("g.GrGroupId = ?", {group});
    }
    GroupRows GetGroups(const Ticket &ticket, UnitID unit, DateTime now) override
    {
        return GroupsOfUnit(ticket, unit, "g.Deleted = 0 AND (g.EndDate IS NULL OR g.EndDate >= ?)", now.Day());
    }
    GroupRows GetFinishedGroups(const Ticket &ticket, UnitID unit, DateTime now) override
    {
        return GroupsOfUnit(ticket, unit, "g.Deleted = 0 AND g.EndDate < ?", now.Day());
    }
    GroupRows GetPatientGroups(const Ticket &ticket, UnitID unit, PatientID patient) override
    {
        Call call(store, ticket, miGroups);
        call.NeedUnit(unit);
        return Groups("g.UnitId = ? AND g.GrGroupId IN (SELECT m.GrGroupId FROM GrGroupPatient m WHERE m.PatientId IN ?)",
                      {unit, SqlValue::List(RegistrationsOf(store, patient))});
    }

    int SaveGroup(const Ticket &ticket, const GroupRows &sent) override
    {
        Call call(store, ticket, miGroups, Call::Write);
        call.Alone("Planner");          // so that no colleague books a meeting for the group meanwhile
        if (sent[0].RowCount() > 1)
            throw ServerError(erMultipleGroups);
        if (sent[0].IsEmpty())
            throw ServerError(erGroupRequired);
        Recordset group = sent[0].Clone();
        group.First();
        const int stored = group.State() == RowState::New ? 0 : group.Int("GrGroupId");
        if (FindGroup(call, stored).Bool("Deleted"))
            throw ServerError(erDataRowDeleted);
        call.NeedUnit(group.Get<UnitID>("UnitId"));
        if (group.Bool("Deleted") && !GroupMeetings(stored).IsEmpty())
            throw ServerError(erNoRecordAffected, "GrGroup");
        group.Set("Name", group.Text("Name"));      // other members are a change of the group too, which a colleague must not undo unseen
        group.Post();
        const int id = store.Apply("GrGroup", group, {{"UnitId", group.Int("UnitId")}}).id;
        Replace("GrGroupPatient", "GrGroupId", id, "PatientId", Numbers(sent[1], "PatientId"));
        Replace("GrGroupUser", "GrGroupId", id, "UserId", Numbers(sent[2], "UserId"));
        call.Commit();
        return id;
    }

    Recordset GetCategories(const Ticket &ticket) override
    {
        Call call(store, ticket, miGroups);
        return OfferedTerms(store, tuGroupCategories);
    }
    Recordset GetContactTypes(const Ticket &ticket, CaseBookID caseBook) override
    {
        Call call(store, ticket, miGroups);
        return ContactTypes(store, caseBook);
    }
    Recordset GetUnitCaseBookTypes(const Ticket &ticket, UnitID unit) override
    {
        Call call(store, ticket, miGroups);
        call.NeedUnit(unit);
        return ReadableJournalTypes(store, unit);
    }
    Recordset GetResources(const Ticket &ticket, UnitID unit) override
    {
        Call call(store, ticket, miGroups);
        call.NeedUnit(unit);
        return Alphabetical(store.Read("SELECT TmResourceID, Name, Active FROM TmResource WHERE UnitID = ? ORDER BY TmResourceID", {unit}), "Name");
    }

    // Meetings

    MeetingRows NewGrAppointment(const Ticket &ticket) override { return GetAppointment(ticket, 0); }
    MeetingRows GetAppointment(const Ticket &ticket, int meeting) override
    {
        Call call(store, ticket, miGroups);
        const int id = FindMeeting(call, meeting).Bool("Deleted") ? 0 : meeting;
        return {store.Read("SELECT x.GrAppointmentId, x.GrGroupId, g.Name, a.CreatorGrGroupId FROM GrAppointmentGroup x JOIN GrGroup g ON g.GrGroupId = x.GrGroupId "
                           "JOIN GrAppointment a ON a.GrAppointmentId = x.GrAppointmentId WHERE x.GrAppointmentId = ? ORDER BY x.GrGroupId", {id}),
                Booked(id,
                       "t.TmItemID, t.TmItemVersion, t.GrAppointmentID, t.UserID, t.TmResourceID, t.UnitID, t.AppStart, t.AppStop, "
                       "t.Description, t.Todo, t.Deleted"),
                Alphabetical(store.Read(QString("SELECT x.GrAppointmentId, %1 FROM GrAppointmentPatient x JOIN Patient p ON p.PatientID = x.PatientId "
                                                "WHERE x.GrAppointmentId = ? ORDER BY x.PatientId").arg(patientFields), {id}), "Name")};
    }

    int SaveGrAppointment(const Ticket &ticket, const MeetingRows &sent, int creator, const QStringList &accepted) override
    {
        Call call(store, ticket, miGroups, Call::Write);
        call.Alone("Planner");
        const Recordset &booked = sent[1];
        const auto value = [&](int row, QStringView field) { return booked.ValueAt(row, booked.Field(field)); };
        const auto goes = [&](int row) { return booked.State(row) == RowState::Deleted || value(row, u"Deleted").toBool(); };
        QMap<int, int> ids;             // of each meeting that stands; a new one has a number below 1 until then
        for (int row = 0; row < booked.RowCount(); ++row)
            if (const int number = value(row, u"GrAppointmentId").toInt(); !goes(row))
                ids[number] = std::max(number, 0);
        if (ids.isEmpty())
            throw ServerError(erAppointmentRequired);
        const int stored = ids.last();
        const QList<int> groups = Numbers(sent[0], "GrGroupId");
        if (groups.isEmpty())
            throw ServerError(erGroupRequired);
        if (!groups.contains(creator)
            || std::ranges::any_of(ids, [&](int id) { return id && creator != NeedMeeting(call, id).Int("CreatorGrGroupId"); }))
            throw ServerError(erCreatorGroupMissing);
        for (const int one : groups)
            if (const Recordset group = FindGroup(call, one); group.IsEmpty() || group.Bool("Deleted"))
                throw ServerError(erDataRowDeleted);
        for (int &id : ids)
            if (!id) {
                id = store.NextID("GrAppointmentId");
                store.Insert("GrAppointment", {{"GrAppointmentId", id}, {"CreatorGrGroupId", creator}});
            }

        // Only appointments of this meeting are changed, and only fields that belong to meetings.
        Recordset items = Booked(stored, "t.*");
        for (int row = 0; row < booked.RowCount(); ++row) {
            const bool isNew = booked.State(row) == RowState::New;
            if (isNew && goes(row))
                continue;
            if (isNew)
                items.Append();
            else if (!items.Locate("TmItemID;TmItemVersion", QVariantList{value(row, u"TmItemID"), value(row, u"TmItemVersion")}))
                throw ServerError(erModifyNotLastVersion);
            for (const QString field : {"UserId", "TMResourceId", "UnitId", "AppStart", "AppStop", "Description", "Todo"})
                SetFieldAsVariant(items, field, value(row, field), !value(row, field).isValid());
            items.Set("GrAppointmentID", ids.value(value(row, u"GrAppointmentId").toInt()));
            items.Set("Deleted", goes(row));
            items.Post();
        }
        SaveAppointmentRows(call, items, {}, {}, accepted);
        for (const int id : std::as_const(ids)) {
            Replace("GrAppointmentGroup", "GrAppointmentId", id, "GrGroupId", groups);
            Replace("GrAppointmentPatient", "GrAppointmentId", id, "PatientId", Numbers(sent[2], "PatientId"));
        }
        call.Commit();
        return ids.first();
    }

    Recordset GetOverlaps(const Ticket &ticket, const Recordset &booked, const QStringList &accepted) override
    {
        Call call(store, ticket, miGroups);
        return FindOverlaps(call, booked, accepted);
    }

    void DeleteAppointment(const Ticket &ticket, int meeting) override
    {
        Call call(store, ticket, miGroups, Call::Write);
        call.Alone("Planner");
        if (FindMeeting(call, meeting).IsEmpty())
            throw ServerError(erNoRecordAffected, "GrAppointment");
        if (Recordset items = Booked(meeting, "t.*"); !items.IsEmpty()) {
            for (; !items.Eof(); items.Next())
                items.Set("Deleted", true);
            SaveAppointmentRows(call, items, {}, {}, {});
        }
        store.Run("UPDATE GrAppointment SET Deleted = 1 WHERE GrAppointmentId = ?", {meeting});
        call.Commit();
    }

    Recordset GetGroupAppointments(const Ticket &ticket, int group) override
    {
        Call call(store, ticket, miGroups);
        FindGroup(call, group);
        return GroupMeetings(group);
    }
    Recordset GetPatientAppointments(const Ticket &ticket, PatientID patient, UnitID unit) override
    {
        Call call(store, ticket, miGroups);
        return Coming(call, unit, "t.GrAppointmentID IN (SELECT x.GrAppointmentId FROM GrAppointmentPatient x WHERE x.PatientId IN ?)",
                      SqlValue::List(RegistrationsOf(store, patient)));
    }
    Recordset GetUserAppointments(const Ticket &ticket, AnyUserID user, UnitID unit) override
    {
        Call call(store, ticket, miGroups);
        return Coming(call, unit, "t.UserID = ?", call.User(user));
    }

    Recordset GetBookedAppointments(const Ticket &ticket, const QString &text) override
    {
        Call call(store, ticket, miGroups);
        std::map<std::pair<bool, int>, QList<std::pair<DateTime, DateTime>>> asked;     // by (is a user, id): the times in question
        try {
            const auto question = GetXMLRoot<GrAppointmentData::TXMLGrAppointments>(LoadXMLText(text), "GrAppointments");
            for (const TXMLNode node : question.ChildNodes())
                if (const auto one = node.As<GrAppointmentData::TXMLOccationType>(); node.IsElement()) {
                    const DateTime start = XMLToDateTime(one.Occasion().AppStart());
                    asked[{node.NodeName() == "User", one.ID()}].emplace_back(start, start.AddMinutes(one.Occasion().Duration()));
                }
        } catch (const Error &) {
            throw ServerError(erNotEnoughParameters);
        }
        const QString select = "SELECT t.GrAppointmentID, t.AppStart, t.AppStop, t.UserID, t.TmResourceID FROM TmItem t";
        Recordset taken = store.Empty(select);
        for (const auto &[column, times] : asked) {
            const DateTime from = std::ranges::min(times).first, to = std::ranges::max(times, {}, &std::pair<DateTime, DateTime>::second).second;
            Recordset item = store.Read(select + QString(" WHERE t.%1 = ? AND t.AppStop >= ? AND t.AppStart < ? AND t.Deleted = 0 AND t.CancelType IS NULL "
                                                         "ORDER BY t.AppStart").arg(column.first ? "UserID" : "TmResourceID"),
                                                         {column.second, from, to.AddMinutes(1)});
            for (; !item.Eof(); item.Next()) {
                const DateTime start = item.Date(1), stop = item.Date(2);
                // By the minute: the users of a meeting begin a millisecond late.
                if (std::ranges::any_of(times, [&](const auto &time) { return stop >= time.first && DiffMinutes(start, time.second) <= 0; }))
                    taken.AddRow({item.Value(0), item.Value(1), item.Value(2), item.Value(3), item.Value(4)});
            }
        }
        taken.First();
        return taken;
    }

    // Attendance, and what is written into the casebooks

    std::array<Recordset, 2> GetAttendance(const Ticket &ticket, int meeting) override
    {
        Call call(store, ticket, miGroups);
        FindMeeting(call, meeting);
        // Without patients who were taken off the meeting: nobody could unmark them in the list.
        return {store.Read("SELECT a.PatientId FROM GrAttendancePatient a JOIN GrAppointmentPatient x ON x.GrAppointmentId = a.GrAppointmentId "
                           "AND x.PatientId = a.PatientId WHERE a.GrAppointmentId = ? ORDER BY a.PatientId", {meeting}),
                store.Read("SELECT a.UserId FROM GrAttendanceUser a WHERE a.GrAppointmentId = ? AND EXISTS (SELECT 1 FROM TmItem t "
                           "WHERE t.GrAppointmentID = a.GrAppointmentId AND t.UserID = a.UserId AND t.Deleted = 0) ORDER BY a.UserId", {meeting})};
    }
    void SaveAttendance(const Ticket &ticket, int meeting, const QList<PatientID> &patients, const QList<UserID> &users) override
    {
        Call call(store, ticket, miGroups, Call::Write);
        call.Alone("Planner");
        NeedMeeting(call, meeting);
        Replace("GrAttendancePatient", "GrAppointmentId", meeting, "PatientId", patients);
        Replace("GrAttendanceUser", "GrAppointmentId", meeting, "UserId", users);
        call.Commit();
    }

    Recordset GetUserCaseBookTypes(const Ticket &ticket, AnyUserID workFor, AnyUserID, UnitID unit) override
    {
        Call call(store, ticket, miGroups);
        call.NeedUnit(unit);
        const UserID owner = call.User(workFor);
        QList<CaseBookID> own;
        for (Recordset type = ReadableJournalTypes(store, unit); !type.Eof(); type.Next())
            if (const auto id = type.Get<CaseBookID>("JournalTypeID"); call.WorksFor(unit, id).contains(owner))
                own << id;
        return Alphabetical(store.Read("SELECT UseTime, JournalTypeID, Name FROM JournalType WHERE JournalTypeID IN ?", {SqlValue::List(own)}), "Name");
    }
    Recordset GetAppointmentData(const Ticket &ticket, int meeting) override
    {
        Call call(store, ticket, miGroups);
        FindMeeting(call, meeting);
        return Written(call, meeting);
    }
    Recordset NewContacts(const Ticket &ticket) override { return NewEntries(ticket, ContactClass(), "c.TermID"); }
    Recordset NewMeasures(const Ticket &ticket) override { return NewEntries(ticket, measure, "c.Code, c.MeasureListId"); }
    void SaveContacts(const Ticket &ticket, const Recordset &entries, int meeting, const Recordset &written) override
    {
        SaveEntries(ticket, ContactClass(), entries, meeting, written);
    }
    void SaveMeasures(const Ticket &ticket, const Recordset &entries, int meeting, const Recordset &written) override
    {
        SaveEntries(ticket, measure, entries, meeting, written);
    }

    // The registers of procedures

    Recordset GetMeasureLists(const Ticket &ticket, CaseBookID caseBook) override
    {
        Call call(store, ticket, miGroups);
        return store.Read("SELECT l.MeasureListId, l.Name, l.Active FROM JournalTypeMeasureList j JOIN MeasureList l ON l.MeasureListId = j.MeasureListId "
                          "WHERE j.JournalTypeID = ? ORDER BY j.SortOrder, l.MeasureListId", {caseBook});
    }
    Recordset GetMeasureFolders(const Ticket &ticket, int list) override
    {
        Call call(store, ticket, miGroups);
        return Alphabetical(store.Read("SELECT MeasureItemId, COALESCE(ParentMeasureItemId, -1) AS ParentMeasureItemId:int, Name, Code, Description, Folder, "
                                       "MeasureListId FROM MeasureItem WHERE MeasureListId = ? ORDER BY MeasureItemId", {list}), "Name");
    }
    Recordset SearchMeasures(const Ticket &ticket, int list, const QString &code, const QString &name, int freeText) override
    {
        Call call(store, ticket, miGroups);
        SqlValues values{list};
        QString where;
        if (!code.trimmed().isEmpty())
            where += " AND " + Store::Begins("Code", code, values);
        if (!name.trimmed().isEmpty())
            where += " AND " + (freeText ? Store::Contains("Name", name, values) : Store::Begins("Name", name, values));
        return Alphabetical(store.Read("SELECT Name, Code, MeasureListId, MeasureItemId FROM MeasureItem WHERE MeasureListId = ? AND Folder = 0"
                                       + (where.isEmpty() ? " AND 0 = 1" : where) + " ORDER BY MeasureItemId", values), "Name");
    }

private:
    // No row for an unknown group; throws for a group of a unit where the caller does not work.
    Recordset FindGroup(Call &call, int group) { return Own(call, store.Read("SELECT UnitId, Deleted FROM GrGroup WHERE GrGroupId = ?", {group})); }
    Recordset FindMeeting(Call &call, int meeting)
    {
        return Own(call, store.Read("SELECT g.UnitId, a.Deleted, a.CreatorGrGroupId FROM GrAppointment a JOIN GrGroup g ON g.GrGroupId = a.CreatorGrGroupId "
                                    "WHERE a.GrAppointmentId = ?", {meeting}));
    }
    static Recordset Own(Call &call, const Recordset &row)
    {
        if (!row.IsEmpty())
            call.NeedUnit(row.Get<UnitID>("UnitId"));
        return row;
    }
    Recordset NeedMeeting(Call &call, int meeting)
    {
        const Recordset row = FindMeeting(call, meeting);
        if (row.IsEmpty() || row.Bool("Deleted"))
            throw ServerError(erDataRowDeleted);
        return row;
    }

    GroupRows GroupsOfUnit(const Ticket &ticket, UnitID unit, const QString &where, const SqlValue &value)
    {
        Call call(store, ticket, miGroups);
        call.NeedUnit(unit);
        return Groups("g.UnitId = ? AND " + where, {unit, value});
    }
    GroupRows Groups(const QString &where, const SqlValues &values)
    {
        const QString these = " WHERE x.GrGroupId IN (SELECT g.GrGroupId FROM GrGroup g WHERE " + where + ")";
        return {Alphabetical(store.Read("SELECT g.* FROM GrGroup g WHERE " + where + " ORDER BY g.GrGroupId", values), "Name"),
                Alphabetical(store.Read(QString("SELECT x.GrGroupId, %1 FROM GrGroupPatient x "
                                                "JOIN Patient p ON p.PatientID = x.PatientId").arg(patientFields) + these
                                        + " ORDER BY x.PatientId", values), "Name"),
                store.Read("SELECT x.GrGroupId, x.UserId, d.Name FROM GrGroupUser x JOIN UserAccount u ON u.UserID = x.UserId "
                           "JOIN UserData d ON d.UserDataID = u.UserDataID" + these + " ORDER BY d.Name, x.UserId", values)};
    }
    template<class T> void Replace(const char *table, const char *owner, int id, const char *member, const QList<T> &members)
    {
        store.Run(QString("DELETE FROM %1 WHERE %2 = ?").arg(table, owner), {id});
        for (const T one : members)
            store.Put(table, {{owner, id}, {member, one}});
    }

    // The appointments of a meeting: those of its users stand before those of its rooms.
    Recordset Booked(int meeting, const char *fields)
    {
        return store.Read(QString("SELECT %1 FROM TmItem t WHERE t.GrAppointmentID = ? AND t.Deleted = 0 "
                                  "ORDER BY COALESCE(t.TmResourceID, 0), t.UserID").arg(fields),
                          {meeting});
    }
    Recordset GroupMeetings(int group)
    {
        return store.Read("SELECT x.GrAppointmentId, MIN(t.AppStart) AS AppStart:time, MIN(t.AppStop) AS AppStop:time, MIN(t.Description) AS Description:text250 "
                          "FROM GrAppointmentGroup x JOIN TmItem t ON t.GrAppointmentID = x.GrAppointmentId WHERE x.GrGroupId = ? AND t.Deleted = 0 "
                          "GROUP BY x.GrAppointmentId ORDER BY MIN(t.AppStart), x.GrAppointmentId", {group});
    }
    Recordset Coming(Call &call, UnitID unit, const QString &whose, const SqlValue &who)
    {
        call.NeedUnit(unit);
        return store.Read("SELECT MIN(t.AppStart) AS AppStart:time, g.Name FROM TmItem t JOIN GrAppointment a ON a.GrAppointmentId = t.GrAppointmentID "
                          "JOIN GrGroup g ON g.GrGroupId = a.CreatorGrGroupId WHERE " + whose + " AND t.AppStop > ? AND t.Deleted = 0 AND g.UnitId = ? "
                          "GROUP BY a.GrAppointmentId, g.Name ORDER BY MIN(t.AppStart), a.GrAppointmentId", {who, call.now, unit});
    }

    // The entries that were written for this meeting, as far as the caller may read them
    Recordset Written(Call &call, int meeting)
    {
        SqlValues values{meeting};
        const QString visible = DataRows(call).Visible({}, values);
        return store.Read("SELECT r.PatientID, r.ModuleID, r.DataRowID FROM GrAppointmentEntry e CROSS JOIN DataRow r "
                          "WHERE e.GrAppointmentId = ? AND r.DataRowID = e.DataRowID AND r.Deleted = 0 AND " + visible + " ORDER BY r.DataRowID", values);
    }

    Recordset NewEntries(const Ticket &ticket, const RecordClass &type, const char *own)
    {
        Call call(store, ticket, miGroups);
        return store.Empty(QString("SELECT r.PatientID, r.JournalTypeID, r.UnitID, v.DataDate, v.UseTime, v.OwnedBy, v.CreatedBy, v.SignedBy, r.Private, "
                                   "c.Name, c.Comment, %1 FROM DataRow r JOIN DataRowVersion v ON 1 = 1 JOIN %2 c ON 1 = 1").arg(own, type.table));
    }
    void SaveEntries(const Ticket &ticket, const RecordClass &type, Recordset entries, int meeting, Recordset written)
    {
        Call call(store, ticket, miGroups, Call::Write);
        call.Alone("Planner");
        NeedMeeting(call, meeting);
        if (!call.MayUse(type.Module()))
            throw ServerError(erInsufficientRights);
        for (Recordset now = Written(call, meeting); !now.Eof(); now.Next())
            if (now.Int("ModuleId") == type.Module() && entries.Locate("PatientID", now.Int("PatientId")) && !written.Locate("DataRowId", now.Int("DataRowId")))
                throw FacadeError::RowChanged(QCoreApplication::translate("GroupServer", "Somebody else has written the same from this appointment meanwhile, "
                                                                                         "so yours was not. Save again to see for whom."));
        for (entries.First(); !entries.Eof(); entries.Next()) {
            DataRows rows(call);        // a DataRows saves records of one patient only
            Recordset record = rows.New(type, entries.Get<PatientID>("PatientID"), entries.Get<CaseBookID>("JournalTypeID"), entries.Get<UnitID>("UnitID"));
            for (const FieldDef &field : entries.Fields())
                if (!entries.IsNull(field.name) && record.HasField(field.name))
                    record.Set(field.name, entries.Value(field.name));
            record.Post();
            store.Insert("GrAppointmentEntry", {{"DataRowID", rows.Save(type, record)}, {"GrAppointmentId", meeting}});
        }
        call.Commit();
    }
};
}

void AddGroups(Server &server)
{
    server.Add(tables).Add(measure).Provide<CoGroup, IGroup, GroupServer>();
}
