#pragma once
#include "core/session/person.h"
#include "modules/planner/data/planitem.h"

// A user or a room that has a column in a unit's book.
class TzvPlannerResource {
public:
    int id = -1;                // the key
    QString name;
    QString description;        // of a room
    TZVPerson person;           // of a user: user id, name, title, initials
    bool active = true;
    UnitID unitID{-1};
    QString unitName;
    bool booked = false;        // has appointments from today on

    bool IsRoom() const { return IsRoomKey(id); }
    int ResourceType() const { return IsRoom(); }
    int ServerID() const { return IsRoom() ? RoomOfKey(id) : id; }
};

class TzvUnitCache {
public:
    UnitID unitID;
    QString name;

    const QList<TzvPlannerResource> &Resources() const;         // all users, then the rooms that are active or booked
    const TzvPlannerResource *FindResource(int key) const;
    bool IsPlannerUnit() const { return true; }                 // the cache holds no others

private:
    mutable std::optional<QList<TzvPlannerResource>> resources_;
};

// The units in whose books the user may read and book. Read once; what it answers stays in its place for as long as it lives.
class TzvUnitsCache {
public:
    const QList<TzvUnitCache> &Units() const;
    const TzvUnitCache *FindUnit(UnitID unit) const;
    const TzvPlannerResource *FindResource(UnitID unit, int key) const;
    // Also finds users who have left the book or came to it after the cache was filled, and rooms that are no longer offered: they can be booked.
    const TzvPlannerResource *FindBooked(UnitID unit, int key) const;

private:
    mutable std::optional<QList<TzvUnitCache>> units_;
    mutable std::list<TzvPlannerResource> others_;
};
