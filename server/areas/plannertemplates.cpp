#include "core/base/dates.h"
#include "core/base/moduleid.h"
#include "core/facade/planner/tmtemplateadmin.h"
#include "server/areas/planner.h"
#include "server/server.h"

namespace {
constexpr Table tables[] = {
    {"TmPeriod",
     {Key(Int("TmPeriodID")), Ref(Int("UnitID"), "Unit"), Ref(OrNull(Int("UserID")), "UserAccount"), Ref(OrNull(Int("TmResourceID")), "TmResource"),
      Text("Name", 100), Day("FromDate"), Day("ToDate"), Int("NumDays"), Int("SortOrder"), Bool("OneDayOverride")},
     {"UserID", "TmResourceID"}},
    {"TmPeriodItem",
     {Key(Ref(Int("TmPeriodID"), "TmPeriod")), Key(Int("SlotNo")), Ref(OrNull(Int("TmCodeID")), "TmCode"), Int("DayOfPeriod"), Int("StartTime"),
      Int("Length"), Int("NumSlots")}},
};

std::array<Recordset, 2> Read(Store &store, const QString &where, const SqlValues &values)
{
    return {store.Read("SELECT p.TmPeriodID, p.Name, p.FromDate, p.ToDate, p.NumDays, p.SortOrder, p.OneDayOverride FROM TmPeriod p WHERE " + where
                           + " ORDER BY p.SortOrder, p.TmPeriodID", values),
            store.Read("SELECT i.TmPeriodID, i.TmCodeID, i.DayOfPeriod, i.StartTime, i.Length, i.NumSlots FROM TmPeriod p "
                       "JOIN TmPeriodItem i ON i.TmPeriodID = p.TmPeriodID WHERE " + where + " ORDER BY i.TmPeriodID, i.SlotNo", values)};
}

QString IsBooked(const char *column)
{
    return QString("CASE WHEN EXISTS (SELECT 1 FROM TmItem t WHERE %1 AND t.AppStop >= ? AND t.Deleted = 0 AND t.CancelType IS NULL) "
                   "THEN 1 ELSE 0 END AS Booked:bool ").arg(column);
}

class TemplateServer : public ServerOf<ITmTemplateAdmin> {
public:
    using ServerOf::ServerOf;

    Recordset GetUnitUsers(const Ticket &ticket, UnitID unit) override
    {
        Call call(store, ticket, miPlanner);
        return Alphabetical(store.Read("SELECT b.UserID, d.Name, d.Title, d.Initial, u.Active, " + IsBooked("t.UserID = b.UserID AND t.UnitID = b.UnitID")
                                           + "FROM TmUnitUser b JOIN UserAccount u ON u.UserID = b.UserID JOIN UserData d ON d.UserDataID = u.UserDataID "
                                             "WHERE b.UnitID = ? AND ? = 1", {call.now.Day(), unit, HasBook(call, unit)}), "Name", {"Initial"});
    }
    Recordset GetUnitResources(const Ticket &ticket, UnitID unit) override
    {
        Call call(store, ticket, miPlanner);
        return Alphabetical(store.Read("SELECT r.TmResourceID, r.Name, r.Description, r.Active, " + IsBooked("t.TmResourceID = r.TmResourceID")
                                           + "FROM TmResource r WHERE r.UnitID = ? AND ? = 1", {call.now.Day(), unit, HasBook(call, unit)}), "Name");
    }

    std::array<Recordset, 2> GetUserPeriods(const Ticket &ticket, UnitID unit, UserID user) override { return Periods(ticket, unit, user, 0); }
    std::array<Recordset, 2> GetResourcePeriods(const Ticket &ticket, UnitID unit, int resource) override { return Periods(ticket, unit, {}, resource); }
    std::array<Recordset, 2> NewPeriod(const Ticket &ticket) override { return GetPeriod(ticket, 0); }
    std::array<Recordset, 2> GetPeriod(const Ticket &ticket, int period) override
    {
        Call call(store, ticket, miPlanner);
        if (const UnitID unit(store.Value("SELECT UnitID FROM TmPeriod WHERE TmPeriodID = ?", {period}).toInt()); unit)
            NeedBook(call, unit);
        return Read(store, "p.TmPeriodID = ?", {period});
    }

    int SaveUserPeriod(const Ticket &ticket, UnitID unit, UserID user, const Recordset &period, const Recordset &slotRows) override
    {
        return Save(ticket, unit, user, 0, period, slotRows);
    }
    int SaveResourcePeriod(const Ticket &ticket, UnitID unit, int resource, const Recordset &period, const Recordset &slotRows) override
    {
        return Save(ticket, unit, {}, resource, period, slotRows);
    }

private:
    std::array<Recordset, 2> Periods(const Ticket &ticket, UnitID unit, UserID user, int resource)
    {
        Call call(store, ticket, miPlanner);
        NeedBook(call, unit);
        return ReadTemplateCycles(store, unit, user, resource);
    }

    int Save(const Ticket &ticket, UnitID unit, UserID user, int resource, const Recordset &period, const Recordset &slotRows)
    {
        Call call(store, ticket, miPlanner, Call::Write);
        call.Alone("Planner");
        NeedBook(call, unit);
        NeedColumn(store, unit, user, resource);
        if (period.RowCount() > 1)
            throw ServerError(erMultipleTmPeriods);
        if (!period.RowCount())
            return 0;
        const auto sent = [&](QStringView field) { return period.ValueAt(0, period.Field(field)); };
        const bool isNew = period.State(0) == RowState::New;
        const int id = isNew ? store.NextID("TmPeriodID") : sent(u"TmPeriodID").toInt();
        if (!isNew && !store.Value("SELECT 1 FROM TmPeriod WHERE TmPeriodID = ? AND UnitID = ? AND COALESCE(UserID, 0) = ? AND COALESCE(TmResourceID, 0) = ?",
                                   {id, unit, user, resource}).isValid())
            throw ServerError(erNoRecordAffected, "TmPeriod");
        store.Run("DELETE FROM TmPeriodItem WHERE TmPeriodID = ?", {id});
        if (period.State(0) == RowState::Deleted) {
            store.Run("DELETE FROM TmPeriod WHERE TmPeriodID = ?", {id});
        } else {
            const DateTime from = sent(u"FromDate").value<DateTime>().Day(), to = sent(u"ToDate").value<DateTime>().Day();
            if (from.IsEmpty() || to < from)
                throw ServerError(erInvalidDate, DateToDisplayString(false, to));
            store.Put("TmPeriod", {{"TmPeriodID", id}, {"UnitID", unit}, {"UserID", user}, {"TmResourceID", resource}, {"Name", sent(u"Name").toString()},
                                   {"FromDate", from}, {"ToDate", to}, {"NumDays", std::max(sent(u"NumDays").toInt(), 1)},
                                   {"SortOrder", sent(u"SortOrder").toInt()}, {"OneDayOverride", sent(u"OneDayOverride").toBool()}});
            WriteSlots(id, slotRows);
        }
        call.Commit();
        return id;
    }

    void WriteSlots(int period, const Recordset &rows)
    {
        for (int row = 0, number = 0; row < rows.RowCount(); ++row) {
            if (rows.State(row) == RowState::Deleted)
                continue;
            SqlColumns columns{{"TmPeriodID", period}, {"SlotNo", ++number}};
            for (const char *name : {"TmCodeID", "DayOfPeriod", "StartTime", "Length", "NumSlots"})
                columns.emplace_back(name, rows.ValueAt(row, rows.Field(QString(name))).toInt());
            store.Insert("TmPeriodItem", columns);
        }
    }
};
}

std::array<Recordset, 2> ReadTemplateCycles(Store &store, UnitID unit, UserID user, int resource)
{
    return Read(store, user ? "p.UnitID = ? AND p.UserID = ?" : "p.UnitID = ? AND p.TmResourceID = ?", {unit, user ? user.value : resource});
}

void AddPlannerTemplates(Server &server)
{
    server.Add(tables).Provide<CoTmTemplateAdmin, ITmTemplateAdmin, TemplateServer>();
}
