#include "core/base/moduleid.h"
#include "core/facade/planner/tmwaitlist.h"
#include "server/areas/planner.h"
#include "server/links.h"
#include "server/people.h"
#include "server/server.h"
#include "server/versionedrows.h"

namespace {
constexpr TableColumn listID = Ref(Int("TmWaitListID"), "TmWaitList");
constexpr Table tables[] = {
    {"TmWaitList", {Key(Int("TmWaitListID")), Ref(Int("UnitID"), "Unit"), Text("Name", 50)}},
    {"TmWaitListCategory", {Key(listID), Key(Ref(Int("TermID"), "Term"))}},
};

void NeedList(Call &call, int list, ErrorNumber refusal = erMayNotReadWaitingItem)
{
    if (!HasBook(call, UnitID(call.store.Value("SELECT UnitID FROM TmWaitList WHERE TmWaitListID = ?", {list}).toInt())))
        throw ServerError(refusal);
}

void NeedRead(Call &call, const Recordset &row)
{
    NeedList(call, row.Int("TmWaitListID"));
}

void CheckPlace(Call &call, const Recordset &before, const Recordset &now)
{
    for (const Recordset &row : {before, now})
        if (!row.IsEmpty())
            NeedList(call, row.Int("TmWaitListID"), erMayNotSaveWaitingItem);
}

constexpr TableColumn placeColumns[] = {
    listID, Text("Priority", 1), Ref(OrNull(Int("CategoryID")), "Term"), Time("WaitedSince"), Time("BookFrom"), Time("BookBefore"), Time("Called"),
    Bool("Booked"), Guid("TmItemID"), Guid("TmItemLinkID"), OrNull(Int("Duration")), Memo("Why"), Memo("Todo"), Text("Description", 250)};
constexpr Table placePatients[] = {{"TmWItemPatient", {Key(Ref(Int("PatientID"), "Patient"))}, {"PatientID"}}};
constexpr VersionedTable placeTable{.name = "TmWItem", .key = "TmWItemID", .version = "TmWItemVersion", .columns = placeColumns,
                                    .indexes = {"TmWaitListID, Booked, Deleted", "TmItemID"}, .children = placePatients, .links = lkWaitingPlace,
                                    .mayRead = NeedRead, .maySave = CheckPlace};

// The table without checks of rights: a user who cancels a visit changes the waiting list from which it was booked, also without the right to
// write there.
constexpr VersionedTable ofAnybody = [] {
    VersionedTable table = placeTable;
    table.maySave = nullptr;
    return table;
}();

constexpr char waiting[] = "t.Booked = 0 AND t.Deleted = 0", ofPlace[] = "x.TmWItemID = t.TmWItemID AND x.TmWItemVersion = t.TmWItemVersion",
               byUrgency[] = "t.BookBefore, t.Description, t.TmWItemID";

QString Counts()
{
    return QString("(SELECT COUNT(*) FROM TmWItemPatient x WHERE %1) AS PatientCount:int, %2 AS DataRowCount:int")
        .arg(ofPlace, LinkCount(lkWaitingPlace, "t.TmWItemID", "t.TmWItemVersion"));
}

class WaitListServer : public ServerOf<ITmWaitList> {
public:
    using ServerOf::ServerOf;

    std::array<Recordset, 3> GetWaitingItem(const Ticket &ticket, const QString &place) override { return GetWaitingItemVersion(ticket, place, -1); }
    std::array<Recordset, 3> NewWaitingItem(const Ticket &ticket) override { return GetWaitingItem(ticket, {}); }
    std::array<Recordset, 3> GetWaitingItemVersion(const Ticket &ticket, const QString &place, int version) override
    {
        Call call(store, ticket, miPlanner);
        VersionedRows places(call, placeTable);
        const Recordset row = places.Get(place, version);
        const QList<Recordset> below = places.Below(row);
        return {row, below[0], below[1]};
    }

    QString SaveWaitingItem(const Ticket &ticket, const Recordset &place, const Recordset &patients, const Recordset &links) override
    {
        Call call(store, ticket, miPlanner, Call::Write);
        call.Alone("Planner");          // or a visit that is being cancelled takes back what is booked here
        if (place.RowCount() > 1)
            throw ServerError(erMultipleWaitingItems);
        if (!place.RowCount())
            throw ServerError(erAppointmentRequired);
        NeedList(call, place.ValueAt(0, place.Field(u"TmWaitListID")).toInt(), erMayNotSaveWaitingItem);
        const QString key = VersionedRows(call, placeTable).Save(place, {patients, links});
        call.Commit();
        return key;
    }

    QString BookWaitingItem(const Ticket &ticket, const QString &place, int version, const Recordset &item, const Recordset &patients,
                            const Recordset &links, const QStringList &accepted) override
    {
        Call call(store, ticket, miPlanner, Call::Write);
        call.Alone("Planner");          // of two desks that work through the same list
        VersionedRows places(call, placeTable);
        const Recordset listed = places.Get(place);
        if (listed.Int("TmWItemVersion") != version)
            throw FacadeError::RowChanged(QCoreApplication::translate("PlannerServer", "Somebody else has booked or changed this place on the waiting list meanwhile. "
                                                                                       "Nothing was saved."));
        const QString key = SaveAppointmentRows(call, item, patients, links, accepted), id = listed.Text("TmWItemID");
        const QVariant link = store.Value("SELECT TmItemLinkID FROM TmItem WHERE TmItemID = ?", {key});
        const bool leavesOut = store.Value("SELECT 1 FROM TmWItemPatient p WHERE p.TmWItemID = ? AND p.TmWItemVersion = ? AND p.PatientID NOT IN "
                                           "(SELECT x.PatientID FROM TmItem t JOIN TmItemPatient x ON x.TmItemID = t.TmItemID "
                                           "AND x.TmItemVersion = t.TmItemVersion WHERE t.TmItemID = ?)", {id, version, key}).isValid();
        if (!leavesOut && !listed.Bool("Deleted"))
            places.Change(id, {{"Booked", true}, {"TmItemID", key}, {"TmItemLinkID", SqlValue::Of(Guid("TmItemLinkID"), link)}});
        call.Commit();
        return key;
    }

    Recordset GetWaitingItemVersions(const Ticket &ticket, const QString &place) override
    {
        Call call(store, ticket, miPlanner);
        return VersionedRows(call, placeTable).Versions(place);
    }

    Recordset GetWaitingList(const Ticket &ticket, int list) override
    {
        Call call(store, ticket, miPlanner);
        NeedList(call, list);
        return store.Read(QString("SELECT t.TmWItemID, t.TmWItemVersion, t.Description, t.Priority, t.CategoryID, t.WaitedSince, t.BookFrom, t.BookBefore, "
                                  "t.Called, p.Name AS PatientName, p.CodeNumber, p.CodeNumberType, p.BirthDate, %5, %1 FROM TmWItem t LEFT JOIN Patient p ON p.PatientID = "
                                  "(SELECT MIN(x.PatientID) FROM TmWItemPatient x WHERE %2 HAVING COUNT(*) = 1) WHERE t.TmWaitListID = ? AND %3 ORDER BY %4")
                              .arg(Counts(), ofPlace, waiting, byUrgency, fields::deceased), {list});
    }

    Recordset GetWaitingListPrint(const Ticket &ticket, int list) override
    {
        Call call(store, ticket, miPlanner);
        NeedList(call, list);
        const Recordset places = store.Read(QString("SELECT t.*, x.PatientID FROM TmWItem t LEFT JOIN TmWItemPatient x ON %1 WHERE t.TmWaitListID = ? AND %2 "
                                                    "ORDER BY %3, x.PatientID").arg(ofPlace, waiting, byUrgency), {list});
        const auto patient = [&](PatientID id) {
            return PatientSummary(store, id, "l.TermName AS Language, n.TermName AS Nationality",
                                  "LEFT JOIN Term l ON l.TermID = p.LanguageID LEFT JOIN Term n ON n.TermID = p.NationalityID");
        };
        const int own = places.FieldCount() - 1;
        Recordset rows(places.Fields().first(own) + patient({}).Fields());
        for (int row = 0; row < places.RowCount(); ++row)
            rows.AddRow(ValuesOfRow(places, row).first(own) + ValuesOfRow(patient(PatientID(places.ValueAt(row, own).toInt()))));
        rows.First();
        return rows;
    }

    Recordset GetPatientWaitings(const Ticket &ticket, PatientID patient, UnitID unit, bool previous, bool deleted) override
    {
        Call call(store, ticket, miPlanner);
        return store.Read(QString("SELECT t.*, l.Name AS TmWaitListName, %1 FROM TmWItem t JOIN TmWaitList l ON l.TmWaitListID = t.TmWaitListID "
                                  "WHERE (t.TmWItemID, t.TmWItemVersion) IN (SELECT y.TmWItemID, y.TmWItemVersion FROM TmWItemPatient y WHERE y.PatientID IN ?) "
                                  "AND l.UnitID = ? AND ? = 1 AND t.Deleted = ? "
                                  "AND t.Booked = ? ORDER BY %2").arg(Counts(), byUrgency),
                          {SqlValue::List(RegistrationsOf(store, patient)), unit, HasBook(call, unit), deleted, previous});
    }

    Recordset GetWaitLists(const Ticket &ticket, UnitID unit) override
    {
        Call call(store, ticket, miPlanner);
        return Alphabetical(store.Read("SELECT TmWaitListID, Name FROM TmWaitList WHERE UnitID = ? AND ? = 1 ORDER BY TmWaitListID",
                                       {unit, HasBook(call, unit)}), "Name");
    }

    Recordset GetCategories(const Ticket &ticket, int list) override
    {
        Call call(store, ticket, miPlanner);
        NeedList(call, list);
        return Alphabetical(store.Read("SELECT t.TermID, t.TermName FROM TmWaitListCategory c JOIN Term t ON t.TermID = c.TermID WHERE c.TmWaitListID = ?", {list}),
                            "TermName");
    }

    Recordset GetWaitListSummary(const Ticket &ticket) override
    {
        Call call(store, ticket, miPlanner);
        const QString due =
            QString("SELECT COUNT(*) FROM TmWItem t WHERE t.TmWaitListID = l.TmWaitListID AND %1 AND (t.BookFrom IS NULL "
                    "OR t.BookFrom <= ?)").arg(waiting);
        return Alphabetical(store.Read(QString("SELECT l.Name, (%1) AS ItemCount:int, (%1 AND t.BookBefore < ?) AS ItemPassed:int FROM TmWaitList l "
                                               "WHERE l.UnitID = ? AND ? = 1").arg(due), {call.now, call.now, call.now.Day(), call.unit,
                                                                                          HasBook(call, call.unit)}), "Name");
    }
};
}

PlaceChanges::PlaceChanges(Call &call, const QStringList &items) : call_(call), visits_(items)
{
    for (Recordset other = call.store.Read("SELECT o.TmItemID FROM TmItem t JOIN TmItem o ON o.TmItemLinkID = t.TmItemLinkID WHERE t.TmItemID IN ? "
                                           "UNION SELECT o.TmItemID FROM TmItem t JOIN TmItem o ON o.TmItemSerialID = t.TmItemSerialID "
                                           "WHERE t.TmItemID IN ? AND o.AppStop >= ?", {SqlValue::List(items), SqlValue::List(items), call.now.Day()});
         !other.Eof(); other.Next())
        visits_ << other.Text(0);
    for (Recordset place = Places(); !place.Eof(); place.Next())
        before_[place.Text("TmWItemID")] = place.Int("Missing");
}

Recordset PlaceChanges::Places()
{
    return call_.store.Read("SELECT w.TmWItemID, w.TmItemID, w.Booked, (SELECT COUNT(*) FROM TmWItemPatient y WHERE y.TmWItemID = w.TmWItemID "
                            "AND y.TmWItemVersion = w.TmWItemVersion AND NOT EXISTS (SELECT 1 FROM TmItem t JOIN TmItemPatient x ON x.TmItemID = t.TmItemID "
                            "AND x.TmItemVersion = t.TmItemVersion WHERE t.TmItemID IN ? AND t.Deleted = 0 AND t.CancelType IS NULL "
                            "AND x.PatientID = y.PatientID) AND (SELECT " + fields::isDead + " FROM Patient p WHERE p.PatientID = y.PatientID) = 0) "
                            "AS Missing:int FROM TmWItem w WHERE w.TmItemID IN ? AND w.Deleted = 0",
                            {SqlValue::List(visits_), SqlValue::List(visits_)});
}

void PlaceChanges::Follow(const QString &saved)
{
    if (before_.isEmpty())
        return;
    visits_ << saved;
    const Recordset standing =
        call_.store.Read("SELECT t.TmItemID, t.TmItemLinkID FROM TmItem t WHERE t.TmItemID IN ? AND t.Deleted = 0 AND t.CancelType IS NULL "
                                                "ORDER BY t.AppStart DESC, t.TmItemID", {SqlValue::List(visits_)});
    VersionedRows places(call_, ofAnybody);
    for (Recordset place = Places(); !place.Eof(); place.Next()) {
        const QString key = place.Text("TmWItemID");
        const int missing = place.Int("Missing"), before = before_.value(key);
        const bool isBooked = place.Bool("Booked"), stands = standing.Clone().Locate("TmItemID", place.Text("TmItemID"));
        if (missing > before && isBooked)
            places.Change(key, {{"Booked", false}, {"Called", nullptr}});       // patients who were called are hidden in the list
        else if (!missing && !standing.IsEmpty() && (before || (isBooked && !stands)))
            places.Change(key, {{"Booked", true}, {"TmItemID", standing.Text("TmItemID")},
                                {"TmItemLinkID", SqlValue::Of(Guid("TmItemLinkID"), standing.Value("TmItemLinkID"))}});
    }
}

void AddWaitingLists(Server &server)
{
    server.Add(tables).Add(placeTable).Provide<CoTmWaitList, ITmWaitList, WaitListServer>();
}
