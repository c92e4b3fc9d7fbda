#include "modules/planner/data/unitscache.h"
#include "modules/planner/data/plannercalls.h"

const QList<TzvPlannerResource> &TzvUnitCache::Resources() const
{
    if (resources_)
        return *resources_;
    QList<TzvPlannerResource> read;
    for (Recordset users = Ask(&ITmTemplateAdmin::GetUnitUsers, unitID); !users.Eof(); users.Next()) {
        const TZVPerson person{.userID = users.Get<UserID>("UserID"), .name = users.Text("Name").trimmed(), .initial = users.Text("Initial"),
                               .title = users.Text("Title").trimmed()};
        read << TzvPlannerResource{person.userID.value, person.name, {}, person, users.Bool("Active"), unitID, name, users.Bool("Booked")};
    }
    for (Recordset rooms = Ask(&ITmTemplateAdmin::GetUnitResources, unitID); !rooms.Eof(); rooms.Next())
        if (rooms.Bool("Active") || rooms.Bool("Booked"))
            read << TzvPlannerResource{firstRoomKey + rooms.Int("TmResourceID"), rooms.Text("Name"), rooms.Text("Description"), {}, rooms.Bool("Active"),
                                       unitID, name, rooms.Bool("Booked")};
    return resources_.emplace(std::move(read));
}

const TzvPlannerResource *TzvUnitCache::FindResource(int key) const
{
    const auto found = std::ranges::find(Resources(), key, &TzvPlannerResource::id);
    return found == Resources().end() ? nullptr : &*found;
}

const QList<TzvUnitCache> &TzvUnitsCache::Units() const
{
    if (units_)
        return *units_;
    QList<TzvUnitCache> read;
    for (Recordset rows = Ask(&ITmClient::GetUnits); !rows.Eof(); rows.Next()) {
        TzvUnitCache &unit = read.emplace_back();
        unit.unitID = rows.Get<UnitID>("UnitID");
        unit.name = rows.Text("Name");
    }
    return units_.emplace(std::move(read));
}

const TzvUnitCache *TzvUnitsCache::FindUnit(UnitID unit) const
{
    const auto found = std::ranges::find(Units(), unit, &TzvUnitCache::unitID);
    return found == Units().end() ? nullptr : &*found;
}

const TzvPlannerResource *TzvUnitsCache::FindResource(UnitID unit, int key) const
{
    const TzvUnitCache *found = FindUnit(unit);
    return found ? found->FindResource(key) : nullptr;
}

const TzvPlannerResource *TzvUnitsCache::FindBooked(UnitID unit, int key) const
{
    const TzvUnitCache *const found = FindUnit(unit);
    if (const TzvPlannerResource *const resource = found ? found->FindResource(key) : nullptr; resource || !found)
        return resource;
    for (const TzvPlannerResource &other : others_)
        if (other.unitID == unit && other.id == key)
            return &other;
    TzvPlannerResource other{.id = key, .active = false, .unitID = unit, .unitName = found->name};
    if (!other.IsRoom()) {
        other.person = FrameData()->GetUserByUserID(UserOfKey(key));
        other.name = other.person.name;
    } else if (Recordset rooms = Ask(&ITmTemplateAdmin::GetUnitResources, unit); rooms.Locate("TmResourceID", RoomOfKey(key))) {
        other.name = rooms.Text("Name");
    }
    return &others_.emplace_back(std::move(other));
}
