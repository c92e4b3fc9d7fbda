#include "server/areas/planner.h"
#include "core/base/clinicclock.h"
#include "core/base/dates.h"
#include "core/base/moduleid.h"
#include "core/base/templateslots.h"
#include "core/facade/planner/tmclient.h"
#include "server/links.h"
#include "server/people.h"
#include "server/session.h"
#include "server/terms.h"
#include "server/versionedrows.h"

namespace {
enum { tuCancelReasons = 130 };

constexpr TableColumn unitID = Ref(Int("UnitID"), "Unit"), userID = Ref(OrNull(Int("UserID")), "UserAccount"),
                      resourceID = Ref(OrNull(Int("TmResourceID")), "TmResource");
constexpr Table tables[] = {
    {"TmUnitUser", {Key(unitID), Key(Ref(Int("UserID"), "UserAccount"))}},
    {"TmResource", {Key(Int("TmResourceID")), unitID, Text("Name", 100), Text("Description", 250), Bool("Active")}},
    {"TmCode", {Key(Int("TmCodeID")), Text("Name", 50), Int("Color"), Text("Description", 250), Bool("Active"), Int("DefLength")}},
    {"TmReservation", {Key(Guid("ReservationID")), Int("SessionID"), unitID, userID, resourceID, Time("AppStart"), Time("AppStop")}},
};

// The appointment t may be read by the user me. ("+ 0" makes the store look by the link, not through all appointments that the user ever had.)
constexpr char readable[] =
    "(EXISTS (SELECT 1 FROM TmUnitUser b WHERE b.UnitID = t.UnitID AND b.UserID = me.UserID) AND (t.Private = 0 OR COALESCE(t.UserID, 0) = me.UserID "
    "OR EXISTS (SELECT 1 FROM TmItem o WHERE o.TmItemLinkID = t.TmItemLinkID AND o.UserID + 0 = me.UserID AND o.Deleted <= t.Deleted) "
    "OR EXISTS (SELECT 1 FROM UserData d WHERE d.UserDataID = t.CreatedBy AND d.UserID = me.UserID) "
    "OR EXISTS (SELECT 1 FROM TmItemHistory h JOIN UserData d ON d.UserDataID = h.CreatedBy WHERE h.TmItemID = t.TmItemID AND d.UserID = me.UserID)))";
constexpr char asMe[] = " JOIN UserAccount me ON me.UserID = ? ";

bool MayRead(Call &call, const QString &key, int version)
{
    const auto in = [&](const char *table) {
        return call.store.Value(QString("SELECT 1 FROM %1 t%2WHERE t.TmItemID = ? AND t.TmItemVersion = ? AND %3").arg(table, asMe, readable),
                                {call.user, key, version}).isValid();
    };
    return in("TmItem") || in("TmItemHistory");
}

bool MayRead(Call &call, const Recordset &row)
{
    return MayRead(call, row.Text("TmItemID"), row.Int("TmItemVersion"));
}

void NeedRead(Call &call, const Recordset &row)
{
    if (!MayRead(call, row))
        throw ServerError(erMayNotReadAppointment);
}

void NeedTimes(DateTime start, DateTime stop)
{
    if (start.IsEmpty() || stop.IsEmpty() || stop < start)
        throw ServerError(erInvalidDate, DateTimeToShortString(stop));
}

// Refuses inactive users and rooms: they still have a column in saved views, where all their time looks free.
void NeedActive(Store &store, UserID user, int resource)
{
    const Recordset column =
        user ? store.Read("SELECT u.Active, d.Name FROM UserAccount u JOIN UserData d ON d.UserDataID = u.UserDataID WHERE u.UserID = ?",
                          {user})
                                  : store.Read("SELECT r.Active, r.Name FROM TmResource r WHERE r.TmResourceID = ?", {resource});
    if (!column.Bool("Active"))
        throw FacadeError(user ? erUserNotOnUnit : erResourceNotFound,
                          QCoreApplication::translate("PlannerServer", "%1 is no longer active and cannot be booked.").arg(column.Text("Name")));
}

// Checks the new version only. The right to change the former one is checked before writing: whoever has saved a version may read the
// appointment.
void CheckItem(Call &call, const Recordset &before, const Recordset &now)
{
    NeedBook(call, now.Get<UnitID>("UnitID"));
    if (now.Bool("Deleted"))
        return;
    NeedTimes(now.Date("AppStart"), now.Date("AppStop"));
    // Appointments of users who have left can still be cancelled or get another text, but not be moved.
    const auto user = now.Get<UserID>("UserID");
    const int resource = now.Int("TmResourceID");
    const bool otherColumn = std::ranges::any_of(std::array{"UnitID", "UserID", "TmResourceID"},
                                                 [&](const char *field) { return before.Int(field) != now.Int(field); });
    if (otherColumn)
        NeedColumn(call.store, now.Get<UnitID>("UnitID"), user, resource);
    // Times are compared by the minute, since the rows of a group's meeting begin some milliseconds apart.
    if (otherColumn || DiffMinutes(now.Date("AppStart"), before.Date("AppStart")))
        NeedActive(call.store, user, resource);
}

constexpr TableColumn itemColumns[] = {
    Guid("TmItemLinkID"), Guid("TmItemSerialID"), unitID, userID, resourceID, Ref(OrNull(Int("TmCodeID")), "TmCode"), Time("AppStart"),
    Time("AppStop"), Text("Description", 250), Memo("Why"), Memo("Todo"), Bool("Private"), Bool("Arrived"), Bool("Notified"),
    FromZero(Int("CancelType")), OrNull(Int("GrAppointmentID"))};
constexpr Table itemPatients[] = {
    {"TmItemPatient", {Key(Ref(Int("PatientID"), "Patient")), Guid("SMSReminderID"), Text("SMSPhoneNumber", 50), Time("SMSNotifyDate")},
     {"PatientID", "SMSReminderID"}}};
// The indexes hold the end: few appointments end after a given day, but all of the past have begun before it.
constexpr VersionedTable itemTable{
    .name = "TmItem", .key = "TmItemID", .version = "TmItemVersion", .columns = itemColumns,
    .indexes = {"UserID, AppStop", "TmResourceID, AppStop", "UnitID, AppStop", "TmItemLinkID", "TmItemSerialID", "GrAppointmentID"},
    .children = itemPatients, .links = lkAppointment, .mayRead = NeedRead, .maySave = CheckItem};

struct Condition {
    QString text;
    SqlValues values;

    Condition &And(const Condition &other)
    {
        text += " AND " + other.text;
        values += other.values;
        return *this;
    }
};

// An end at midnight belongs to the day before.
Condition Touching(DateTime from, DateTime to)
{
    return {"t.AppStop >= ? AND (t.AppStop > ? OR t.AppStart >= ?) AND t.AppStart < ?", {from.Day(), from.Day(), from.Day(), to.Day().AddDays(1)}};
}

Condition InColumn(UserID user, int resource)
{
    return user ? Condition{"t.UserID = ?", {user}} : Condition{"t.TmResourceID = ?", {resource}};
}

Recordset Reservations(Call &call, const Condition &where)
{
    // Reservations of sessions that are out of use are ignored: a workstation that has crashed never releases them.
    return call.store.Read("SELECT t.* FROM TmReservation t WHERE EXISTS (SELECT 1 FROM Session s WHERE s.SessionID = t.SessionID AND s.LastUse >= ?) AND "
                               + where.text, SqlValues{UtcNow().AddMinutes(-SessionMinutes(call.store))} + where.values);
}

struct TakenTime {
    QString id, series;             // of the appointment or reservation
    DateTime start, stop;

    bool Meets(DateTime from, DateTime to) const
    {
        constexpr double second = 0.999 / 86400;
        return to - start >= second && stop - from >= second;
    }
};

bool IsNoteOfDay(DateTime start, DateTime stop)
{
    return QTime(0, 0).secsTo(start.ToQTime()) <= 6 && QTime(0, 0).secsTo(stop.ToQTime()) <= 16;
}

// At any unit. A note for the whole day takes no time.
QList<TakenTime> Taken(Call &call, const Condition &where)
{
    QList<TakenTime> taken;
    for (Recordset row : {call.store.Read("SELECT t.TmItemID, t.TmItemSerialID, t.AppStart, t.AppStop FROM TmItem t WHERE t.Deleted = 0 "
                                          "AND t.CancelType IS NULL AND " + where.text, where.values),
                          Reservations(call, where)})
        for (; !row.Eof(); row.Next())
            if (const DateTime start = row.Date("AppStart"), stop = row.Date("AppStop"); !IsNoteOfDay(start, stop))
                taken.append({row.Text(0), row.HasField(u"TmItemSerialID") ? row.Text("TmItemSerialID") : QString(), start, stop});
    return taken;
}

// A time that was given twice with the user's consent stays so, whatever else of the appointment changes.
bool KeepsTime(Store &store, const Recordset &item)
{
    const Recordset before = store.Read("SELECT t.* FROM TmItem t WHERE t.TmItemID = ? AND t.Deleted = 0 AND t.CancelType IS NULL AND COALESCE(t.UserID, 0) = ? "
                                        "AND COALESCE(t.TmResourceID, 0) = ?",
                                        {VersionedRows::KeyOf(item.Text("TmItemID")), item.Int("UserID"), item.Int("TmResourceID")});
    return !before.IsEmpty() && !DiffMinutes(before.Date("AppStart"), item.Date("AppStart")) && !DiffMinutes(before.Date("AppStop"), item.Date("AppStop"));
}

bool TakesTimeTwice(Call &call, Recordset items, const QStringList &stored, const QStringList &accepted)
{
    for (Recordset overlap = FindOverlaps(call, items, accepted); !overlap.Eof(); overlap.Next()) {
        items.MoveTo(overlap.Int("Row"));
        if (overlap.Text("TmItemID").isEmpty() && accepted.contains(QString()))
            continue;
        if (!stored.contains(VersionedRows::KeyOf(items.Text("TmItemID"))) || !KeepsTime(call.store, items))
            return true;
    }
    return false;
}

// [listed]
Recordset Listed(Call &call, const Condition &where, const Recordset &reservations = {}, const QString &order = "t.AppStart", int limit = 0)
{
    static const QString patients = "FROM TmItemPatient x WHERE x.TmItemID = t.TmItemID AND x.TmItemVersion = t.TmItemVersion";
    static const QString select =
        QString("SELECT t.*, 0 AS Pending:bool, 0 AS RepetitionLink:bool, (SELECT COUNT(*) %1) AS PatientCount:int, %2 AS DataRowCount:int, "
                "(SELECT COALESCE(MAX((SELECT q.InterpreterNeeded FROM Patient q WHERE q.PatientID = x.PatientID)), 0) %1) AS InterpreterNeeded:bool, "
                "p.Name AS PatientName, p.NMark, p.CodeNumber, p.CodeNumberType, p.BirthDate, p.MobilePhone, %5, "
                "CASE WHEN %3 THEN 1 ELSE 0 END AS Readable:bool FROM TmItem t%4"
                "LEFT JOIN Patient p ON p.PatientID = (SELECT MIN(x.PatientID) %1 HAVING COUNT(*) = 1) WHERE ")
            .arg(patients, LinkCount(lkAppointment, "t.TmItemID", "t.TmItemVersion"), readable, asMe, fields::deceased);
    const Recordset found = call.store.Read(select + where.text + " ORDER BY " + order + ", t.TmItemLinkID, COALESCE(t.TmResourceID, 0), t.TmItemID LIMIT ?",
                                            SqlValues{call.user} + where.values + SqlValues{limit > 0 ? limit : std::numeric_limits<int>::max()});

    const int count = found.FieldCount() - 1, description = found.Field(u"Description"), cancelled = found.Field(u"CancelType"),
        start = found.Field(u"AppStart");
    Recordset listed(found.Fields().first(count));
    const auto blank = [&](const Recordset &source, int row) {      // that the time is taken, and no more
        QVariantList values(count);
        for (const char16_t *name : {u"TmItemID", u"UnitID", u"UserID", u"TmResourceID", u"AppStart", u"AppStop", u"Private"})
            if (const int field = source.FindField(name); field >= 0)
                values[listed.Field(name)] = source.ValueAt(row, field);
        values[listed.Field(u"PatientCount")] = values[listed.Field(u"DataRowCount")] = 0;
        return values;
    };
    QList<QVariantList> rows;
    for (int row = 0; row < found.RowCount(); ++row) {
        QVariantList values;
        values.reserve(count);
        if (found.ValueAt(row, count).toBool()) {
            for (int field = 0; field < count; ++field)
                values << found.ValueAt(row, field);
            if (!values[description].isValid())
                values[description] = QString("");
        } else {
            values = blank(found, row);
            if (found.ValueAt(row, cancelled).isValid())
                values[cancelled] = 0;
        }
        rows << values;
    }
    for (int row = 0; row < reservations.RowCount(); ++row) {
        QVariantList values = blank(reservations, row);
        values[listed.Field(u"TmItemID")] = reservations.ValueAt(row, reservations.Field(u"ReservationID"));
        values[listed.Field(u"Pending")] = true;
        if (HasBook(call, UnitID(values[listed.Field(u"UnitID")].toInt())))
            values[description] = QCoreApplication::translate("PlannerServer", "Tentative");
        const auto startOf = [&](const QVariantList &one) { return one[start].value<DateTime>(); };
        rows.insert(std::ranges::upper_bound(std::as_const(rows), startOf(values), {}, startOf), values);
    }
    for (QVariantList &values : rows)
        listed.AddRow(std::move(values));
    listed.First();
    return listed;
}

Recordset ColumnItems(Call &call, UserID user, int resource, DateTime from, DateTime to)
{
    Condition where = InColumn(user, resource).And(Touching(from, to));
    const Recordset reservations = Reservations(call, where);
    return Listed(call, where.And({"t.Deleted = 0", {}}), reservations);
}

// The appointments with the same link, series or meeting, as "field" says, by their start.
Recordset Members(Store &store, const char *field, const QString &id)
{
    return store.Read(QString("SELECT t.* FROM TmItem t WHERE t.%1 = ? AND t.Deleted = 0 "
                              "ORDER BY t.AppStart, COALESCE(t.TmResourceID, 0), t.TmItemID").arg(field),
                      {VersionedRows::KeyOf(id).isEmpty() ? SqlValue(nullptr) : SqlValue(VersionedRows::KeyOf(id))});
}

QString NewKey()
{
    return QUuid::createUuid().toString().toUpper();
}

// The rows in the form in which they are stored: ids in upper case or null, a description, and the same link for all that are booked together,
// in a group for one of its meetings.
Recordset Completed(const Recordset &sent)
{
    Recordset rows = sent.Clone();
    rows.SetFiltered(false);
    QHash<int, std::pair<QString, int>> meetings;       // link, and how many stand
    for (rows.First(); !rows.Eof(); rows.Next()) {
        for (const char *field : {"TmItemLinkID", "TmItemSerialID"})
            if (const QString key = VersionedRows::KeyOf(rows.Text(field)); !rows.IsNull(field) && (key.isEmpty() || key != rows.Text(field)))
                SetFieldAsString(rows, field, key, true);
        if (rows.IsNull("Description"))
            rows.Set("Description", "");
        if (!rows.Bool("Deleted")) {
            auto &[link, standing] = meetings[rows.Int("GrAppointmentID")];
            ++standing;
            link = link.isEmpty() ? rows.Text("TmItemLinkID") : link;
        }
    }
    for (rows.First(); !rows.Eof(); rows.Next())
        if (auto &[link, standing] = meetings[rows.Int("GrAppointmentID")]; standing > 1 && rows.IsNull("TmItemLinkID") && !rows.Bool("Deleted"))
            rows.Set("TmItemLinkID", link = link.isEmpty() ? NewKey() : link);
    return rows;
}

class PlannerServer : public ServerOf<ITmClient> {
public:
    using ServerOf::ServerOf;

    std::array<Recordset, 3> GetItem(const Ticket &ticket, const QString &item) override { return GetItemVersion(ticket, item, -1); }
    std::array<Recordset, 3> BlankItem(const Ticket &ticket) override { return GetItem(ticket, {}); }
    std::array<Recordset, 3> GetItemVersion(const Ticket &ticket, const QString &item, int version) override
    {
        Call call(store, ticket, miPlanner);
        const Recordset row = VersionedRows(call, itemTable).Get(item, version);
        const QString key = row.Text("TmItemID");
        const int number = row.Int("TmItemVersion");
        return {row,
                store.Read("SELECT x.PatientID, x.SMSReminderID, x.SMSPhoneNumber, x.SMSNotifyDate, x.SMSReminderID AS MsgID FROM TmItemPatient x "
                           "JOIN Patient p ON p.PatientID = x.PatientID WHERE x.TmItemID = ? AND x.TmItemVersion = ? ORDER BY p.NameFold, x.PatientID", {key, number}),
                ReadLinks(store, {lkAppointment, key, number})};
    }

    QString SaveItem(const Ticket &ticket, const Recordset &item, const Recordset &patients, const Recordset &links,
                     const QStringList &accepted) override
    {
        Call call(store, ticket, miPlanner, Call::Write);
        const QString key = SaveAppointmentRows(call, item, patients, links, accepted);
        call.Commit();
        return key;
    }

    Recordset GetOverlaps(const Ticket &ticket, const Recordset &items, const QStringList &accepted) override
    {
        Call call(store, ticket, miPlanner);
        return FindOverlaps(call, items, accepted);
    }

    Recordset GetLinkedItems(const Ticket &ticket, const QString &link) override
    {
        Call call(store, ticket, miPlanner);
        const Recordset members = Members(store, "TmItemLinkID", link);
        for (Recordset member = members; !member.Eof(); member.Next())
            NeedRead(call, member);
        return members;
    }

    Recordset GetSerialItems(const Ticket &ticket, const QString &serial) override
    {
        Call call(store, ticket, miPlanner);
        Recordset series = store.Empty("SELECT TmItemID, TmItemLinkID FROM TmItem"), member = Members(store, "TmItemSerialID", serial);
        QSet<QString> links;
        for (; !member.Eof(); member.Next()) {
            const QString link = member.Text("TmItemLinkID");
            if (links.contains(link) || !MayRead(call, member))
                continue;
            series.AddRow({link.isEmpty() ? member.Value("TmItemID") : QVariant(), member.Value("TmItemLinkID")});
            if (!link.isEmpty())
                links << link;
        }
        if (series.IsEmpty() && !member.IsEmpty())
            throw ServerError(erMayNotReadAppointment);
        series.First();
        return series;
    }

    Recordset GetAppointmentVersions(const Ticket &ticket, const QString &item) override
    {
        Call call(store, ticket, miPlanner);
        return VersionedRows(call, itemTable).Versions(item);
    }

    Recordset GetUserItems(const Ticket &ticket, UserID user, DateTime from, DateTime to) override
    {
        Call call(store, ticket, miPlanner);
        return ColumnItems(call, user, 0, from, to);
    }
    Recordset GetResourceItems(const Ticket &ticket, int resource, DateTime from, DateTime to) override
    {
        Call call(store, ticket, miPlanner);
        return ColumnItems(call, {}, resource, from, to);
    }

    Recordset GetReceptionItems(const Ticket &ticket, DateTime day, const QList<UnitID> &units, const QList<UserID> &users, const QList<int> &resources,
                                const QList<int> &codes) override
    {
        Call call(store, ticket, miPlanner);
        Condition where = units.isEmpty() ? Condition{"t.UnitID IN (SELECT UnitID FROM Unit)", {}} : Condition{"t.UnitID IN ?", {SqlValue::List(units)}};
        where.And(Touching(day, day)).And({"t.Deleted = 0", {}});
        if (!users.isEmpty() || !resources.isEmpty())
            where.And({"(t.UserID IN ? OR t.TmResourceID IN ?)", {SqlValue::List(users), SqlValue::List(resources)}});
        if (!codes.isEmpty())       // the filter must not tell the type of what is hidden
            where.And({QString("t.TmCodeID IN ? AND ") + readable, {SqlValue::List(codes)}});
        Recordset listed = Listed(call, where);
        // The reception also lists the patients of group meetings.
        for (; !listed.Eof(); listed.Next()) {
            if (listed.IsNull("GrAppointmentID"))
                continue;
            const Recordset patients =
                store.Read("SELECT p.Name AS PatientName, p.NMark, p.CodeNumber, p.CodeNumberType, p.BirthDate, p.MobilePhone, "
                           + fields::deceased +
                                                  " FROM GrAppointmentPatient x JOIN Patient p ON p.PatientID = x.PatientId WHERE x.GrAppointmentId = ?",
                                                  {listed.Int("GrAppointmentID")});
            listed.Set("PatientCount", patients.RecordCount());
            if (patients.RecordCount() == 1)
                CopyFieldValues(listed, patients, {"PatientName", "NMark", "CodeNumber", "CodeNumberType", "BirthDate", "MobilePhone", "Deceased"});
        }
        listed.AcceptChanges();
        listed.First();
        return listed;
    }

    Recordset GetPrintItems(const Ticket &ticket, DateTime day, UserID user, int resource) override
    {
        Call call(store, ticket, miPlanner);
        return Listed(call, InColumn(user, resource).And(Touching(day, day)).And({"t.Deleted = 0 AND t.CancelType IS NULL", {}}));
    }

    Recordset GetPatientAppointments(const Ticket &ticket, PatientID patient, bool previous, int limit, bool deleted) override
    {
        Call call(store, ticket, miPlanner);
        const SqlValue his = SqlValue::List(RegistrationsOf(store, patient));      // the patient comes once, whichever registration was booked
        // Meetings of the patient's groups are included; their patients stand in tables of their own. A meeting has an appointment for each leader and
        // room, of which one is listed: rather one that was not taken off, and of a unit whose planner the caller may read.
        Condition where{"t.TmItemID IN (SELECT y.TmItemID FROM TmItemPatient y WHERE y.PatientID IN ? UNION SELECT (SELECT m.TmItemID FROM TmItem m "
                        "WHERE m.GrAppointmentID = x.GrAppointmentId ORDER BY m.Deleted, "
                        "CASE WHEN EXISTS (SELECT 1 FROM TmUnitUser b WHERE b.UnitID = m.UnitID AND b.UserID = ?) THEN 0 ELSE 1 END, "
                        "m.UserID NULLS LAST, m.TmItemID LIMIT 1) "
                        "FROM GrAppointmentPatient x WHERE x.PatientId IN ?) AND (t.GrAppointmentID IS NOT NULL OR EXISTS "
                        "(SELECT 1 FROM TmItemPatient y WHERE y.TmItemID = t.TmItemID AND y.TmItemVersion = t.TmItemVersion AND y.PatientID IN ?)) "
                        "AND t.Deleted = ?", {his, call.user, his, his, deleted}};
        where.And({readable, {}}).And({QString(previous ? "NOT " : "") + "(t.AppStop > ? OR t.AppStart >= ?)", {call.now.Day(), call.now.Day()}});
        Recordset listed = Listed(call, where, {}, previous ? "t.AppStart DESC" : "t.AppStart", limit);
        for (; !listed.Eof(); listed.Next())
            if (!listed.IsNull("GrAppointmentID"))
                listed.Clear("Todo");       // it may be about any of the group, and this list is about one patient
        listed.AcceptChanges();
        listed.First();
        return listed;
    }

    bool HasOtherAppointments(const Ticket &ticket, PatientID patient) override
    {
        Call call(store, ticket, miPlanner);
        return store.Value("SELECT 1 FROM TmItemPatient y JOIN TmItem t ON t.TmItemID = y.TmItemID AND t.TmItemVersion = y.TmItemVersion "
                           "WHERE y.PatientID IN " + fields::allRegistrations + " AND t.AppStart >= ? AND t.Deleted = 0 AND t.CancelType IS NULL AND t.Private = 0 "
                           "AND NOT EXISTS (SELECT 1 FROM TmUnitUser b WHERE b.UnitID = t.UnitID AND b.UserID = ?) "
                           "UNION ALL SELECT 1 FROM TmWItemPatient y JOIN TmWItem w ON w.TmWItemID = y.TmWItemID "
                           "AND w.TmWItemVersion = y.TmWItemVersion JOIN TmWaitList l ON l.TmWaitListID = w.TmWaitListID WHERE y.PatientID IN "
                               + fields::allRegistrations + " AND l.UnitID <> ? AND w.Deleted = 0 AND w.Booked = 0 LIMIT 1",
                           {patient, call.now.Day(), call.user, patient, call.unit}).isValid();
    }

    QString GetBookingState(const Ticket &ticket, PatientID patient, UserID user) override
    {
        Call call(store, ticket, miPlanner);
        const DateTime today = call.now.Day();
        Condition where = InColumn(user, 0).And(Touching(today, today));
        if (patient) {
            const SqlValue his = SqlValue::List(RegistrationsOf(store, patient));
            where = {"t.TmItemID IN (SELECT y.TmItemID FROM TmItemPatient y WHERE y.PatientID IN ?) AND t.AppStop >= ? UNION ALL SELECT w.TmWItemID, w.TmWItemVersion "
                     "FROM TmWItemPatient y JOIN TmWItem w ON w.TmWItemID = y.TmWItemID AND w.TmWItemVersion = y.TmWItemVersion WHERE y.PatientID IN ?", {his, today, his}};
        }
        QString state;
        for (Recordset items = store.Read("SELECT t.TmItemID, t.TmItemVersion FROM TmItem t WHERE " + where.text + " ORDER BY 1", where.values);
             !items.Eof(); items.Next())
            state += items.Text(0) + items.Text(1);
        return state;
    }

    Recordset GetFreeSlots(const Ticket &ticket, UnitID unit, int resource, UserID user, DateTime from, DateTime to) override
    {
        Call call(store, ticket, miPlanner);
        NeedBook(call, unit);
        const QList<TemplateCycle> cycles = Cycles(unit, user, resource);
        const QList<TakenTime> taken = Taken(call, InColumn(user, resource).And(Touching(from, to.AddDays(1))));
        QList<std::pair<DateTime, int>> open;
        for (const PlacedBlock &placed : PlaceTemplateBlocks(cycles, from, to)) {
            const TemplateBlock &block = cycles[placed.cycle].blocks[placed.block];
            for (int i = 0; i < block.count; ++i) {
                const DateTime start = placed.start.AddMinutes(i * block.length), stop = start.AddMinutes(block.length);
                if (std::ranges::none_of(taken, [&](const TakenTime &time) { return time.Meets(start, stop); }))
                    open.emplace_back(start, block.code);
            }
        }
        std::ranges::sort(open);
        Recordset result({{"TmCodeID", FieldType::Integer}, {"Start", FieldType::DateTime}});
        for (const auto &[start, code] : open)
            result.AddRow({code, QVariant::fromValue(start)});
        result.First();
        return result;
    }

    QString ReserveTime(const Ticket &ticket, UnitID unit, UserID user, int resource, DateTime start, DateTime stop) override
    {
        Call call(store, ticket, miPlanner, Call::Write);
        NeedBook(call, unit);
        NeedColumn(store, unit, user, resource);
        NeedTimes(start, stop);
        const QString key = NewKey();
        store.Insert("TmReservation", {{"ReservationID", key}, {"SessionID", call.sessionID}, {"UnitID", unit}, {"UserID", user},
                                       {"TmResourceID", resource}, {"AppStart", start}, {"AppStop", stop}});
        call.Commit();
        return key;
    }

    // The caller may release reservations of colleagues as well, who may have left an editor open.
    void ReleaseReservation(const Ticket &ticket, const QString &reservation) override
    {
        Call call(store, ticket, miPlanner, Call::Write);
        const QString key = VersionedRows::KeyOf(reservation);
        if (const UnitID unit(store.Value("SELECT UnitID FROM TmReservation WHERE ReservationID = ?", {key}).toInt()); unit)
            NeedBook(call, unit);
        store.Run("DELETE FROM TmReservation WHERE ReservationID = ?", {key});
        call.Commit();
    }

    Recordset GetCodes(const Ticket &ticket) override
    {
        Call call(store, ticket, miPlanner);
        return Alphabetical(store.Read("SELECT c.* FROM TmCode c ORDER BY c.TmCodeID"), "Name");
    }
    Recordset GetUnits(const Ticket &ticket) override
    {
        Call call(store, ticket, miPlanner);
        return Alphabetical(store.Read("SELECT n.UnitID, n.Name, n.Address1, n.City FROM TmUnitUser b JOIN Unit n ON n.UnitID = b.UnitID WHERE b.UserID = ? AND n.Active = 1",
                                       {call.user}), "Name", {"Address1", "City"});
    }
    Recordset GetUserInfo(const Ticket &ticket, AnyUserID user) override
    {
        Call call(store, ticket, miPlanner);
        return FindUser(store, user, "d.Name, d.Title, d.Initial, d.PhoneNumber, d.MobilePhone, d.Email, d.Pager");
    }
    bool GetSMSEnabled(const Ticket &ticket, UnitID sessionUnit, UnitID unit) override
    {
        Call call(store, ticket, miPlanner);
        return bool(ReminderChanges::Service(store, sessionUnit, unit));
    }
    Recordset GetCancelReasons(const Ticket &ticket) override
    {
        Call call(store, ticket, miPlanner);
        return OfferedTerms(store, tuCancelReasons);
    }

private:
    QList<TemplateCycle> Cycles(UnitID unit, UserID user, int resource)
    {
        auto [period, block] = ReadTemplateCycles(store, unit, user, resource);
        QHash<int, QList<TemplateBlock>> blocks;
        for (; !block.Eof(); block.Next())
            blocks[block.Int("TmPeriodID")] << TemplateBlock{block.Int("TmCodeID"), block.Int("DayOfPeriod"), block.Int("StartTime"), block.Int("Length"),
                                                             block.Int("NumSlots")};
        QList<TemplateCycle> cycles;
        for (; !period.Eof(); period.Next())
            cycles << TemplateCycle{period.Date("FromDate"), period.Date("ToDate"), period.Int("NumDays"), period.Int("SortOrder"),
                                    blocks.value(period.Int("TmPeriodID"))};
        return cycles;
    }
};
}

bool HasBook(Call &call, UnitID unit)
{
    return call.store.Value("SELECT 1 FROM TmUnitUser WHERE UnitID = ? AND UserID = ?", {unit, call.user}).isValid();
}

void NeedBook(Call &call, UnitID unit)
{
    if (!HasBook(call, unit))
        throw ServerError(erNoAccessToPlanner);
}

void NeedColumn(Store &store, UnitID unit, UserID user, int resource)
{
    if (bool(user) == (resource > 0))
        throw ServerError(erWrongUser);
    if (user && !store.Value("SELECT 1 FROM TmUnitUser WHERE UnitID = ? AND UserID = ?", {unit, user}).isValid())
        throw ServerError(erUserNotOnUnit);
    if (!user && !store.Value("SELECT 1 FROM TmResource WHERE UnitID = ? AND TmResourceID = ?", {unit, resource}).isValid())
        throw ServerError(erResourceNotFound);
}

Recordset FindOverlaps(Call &call, const Recordset &items, QStringList accepted)
{
    for (int row = 0; row < items.RowCount(); ++row)
        if (items.State(row) != RowState::New)          // a copy has the key of its original
            accepted << VersionedRows::KeyOf(items.ValueAt(row, items.Field(u"TmItemID")).toString());
    const auto isKnown = [&](const QString &id) { return !id.isEmpty() && accepted.contains(id); };
    Recordset found({{"Row", FieldType::Integer}, {"TmItemID", FieldType::String, 38}}), rows = items;
    std::map<std::pair<int, int>, QList<TakenTime>> earlier;
    for (rows.First(); !rows.Eof(); rows.Next()) {
        const DateTime start = rows.Date("AppStart"), stop = rows.Date("AppStop");
        if (rows.Bool("Deleted") || (rows.HasField(u"CancelType") && !rows.IsNull("CancelType")) || IsNoteOfDay(start, stop))
            continue;
        const auto user = rows.Get<UserID>("UserID");
        const int room = rows.Int("TmResourceID");
        QList<TakenTime> &column = earlier[{user.value, room}];
        for (const TakenTime &other : Taken(call, InColumn(user, room).And(Touching(start, stop))) + column)
            if (other.Meets(start, stop) && !isKnown(other.id) && !isKnown(other.series))
                found.AddRow({rows.RecNo(), other.id});
        column.append({{}, {}, start, stop});
    }
    found.First();
    return found;
}

QString SaveAppointmentRows(Call &call, const Recordset &items, const Recordset &patients, const Recordset &links,
                            const QStringList &accepted)
{
    if (!items.RowCount())
        throw ServerError(erAppointmentRequired);
    call.Alone("Planner");      // the reminders and the waiting lists are compared before and after
    Store &store = call.store;
    const Recordset rows = Completed(items);
    QStringList keys, linkIDs, reminders;
    for (int row = 0; row < rows.RowCount(); ++row) {
        const auto value = [&](QStringView field) { return rows.ValueAt(row, rows.Field(field)); };
        if (rows.State(row) != RowState::New)
            keys << VersionedRows::KeyOf(value(u"TmItemID").toString());
        else
            NeedBook(call, UnitID(value(u"UnitID").toInt()));
        if (value(u"TmItemLinkID").isValid())
            linkIDs << value(u"TmItemLinkID").toString();
    }
    // The caller must be able to read all appointments that this save changes or links to: no booking opens a colleague's private appointment.
    for (const auto &[field, ids] : {std::pair{"t.Deleted = 0 AND t.TmItemLinkID", linkIDs}, {"t.TmItemID", keys}})
        for (Recordset stored = store.Read(QString("SELECT t.TmItemID, t.TmItemVersion FROM TmItem t WHERE %1 IN ?").arg(field), {SqlValue::List(ids)});
             !stored.Eof(); stored.Next())
            if (!MayRead(call, stored))
                throw ServerError(erMayNotSaveAppointment);
    const bool takesTwice = TakesTimeTwice(call, rows, keys, accepted);

    for (Recordset stored = store.Read("SELECT x.SMSReminderID FROM TmItem t JOIN TmItemPatient x ON x.TmItemID = t.TmItemID "
                                       "AND x.TmItemVersion = t.TmItemVersion WHERE t.TmItemID IN ?", {SqlValue::List(keys)}); !stored.Eof(); stored.Next())
        reminders << stored.Text(0);
    Recordset booked = patients.IsOpen() ? patients.Clone() : Recordset();
    if (booked.IsOpen() && booked.HasField(u"SMSReminderID"))
        for (booked.First(); !booked.Eof(); booked.Next()) {
            QString id = VersionedRows::KeyOf(booked.Text("SMSReminderID"));
            const bool isSent = !id.isEmpty() && !booked.IsNull("SMSNotifyDate");       // and not only wanted
            // A copied appointment gets a reminder of its own: cancelling the copy must not cancel the reminder of the original.
            if (isSent && !reminders.contains(id)
                && store.Value("SELECT 1 FROM TmItemPatient x JOIN TmItem t ON t.TmItemID = x.TmItemID AND t.TmItemVersion = x.TmItemVersion "
                               "WHERE x.SMSReminderID = ? AND COALESCE(t.TmItemLinkID, '') NOT IN ?", {id, SqlValue::List(linkIDs)}).isValid())
                id = NewKey();
            SetFieldAsString(booked, "SMSReminderID", id, true);
            if (isSent)
                reminders << id;
        }

    ReminderChanges changes(call, reminders);
    PlaceChanges places(call, keys);
    const QString key = VersionedRows(call, itemTable).Save(rows, {booked, links});
    if (takesTwice)         // not before: nobody is asked about what is refused anyway
        throw FacadeError::RowChanged(QCoreApplication::translate("PlannerServer", "This time is taken by another appointment. Nothing was saved."));
    places.Follow(key);
    changes.Send();
    return key;
}

void AddPlanner(Server &server)
{
    server.Add(tables).Add(itemTable).Provide<CoTmClient, ITmClient, PlannerServer>();
}
