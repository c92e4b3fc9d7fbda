#pragma once
#include "core/base/datetime.h"
#include "core/base/ids.h"

struct TzvEmptySlotItem {       // the free slots of one type
    int tmCodeID = -1;
    QString codeName;
    QColor color;
    QList<QTime> times;

    int Count() const { return int(times.size()); }
};

struct TzvEmptySlots {          // of one column and day
    QList<TzvEmptySlotItem> items;      // most slots first
    DateTime created;

    int MaxCount() const { return items.isEmpty() ? 0 : items.first().Count(); }
};

// Remembers the server's free slots for a while, so that turning the months does not ask again for days just seen.
class TzvEmptySlotsCache {
public:
    struct Slot {
        DateTime start;
        int code;
        QString name;
        QColor color;
    };
    using Fetch = std::function<QList<Slot>(UnitID unit, int key, DateTime from, DateTime to)>;
    static constexpr int lifeMinutes = 10;

    explicit TzvEmptySlotsCache(Fetch fetch) : fetch_(std::move(fetch)) {}

    bool IsCached(UnitID unit, int key, DateTime day) const { return GetDaySlots(unit, key, day); }
    const TzvEmptySlots *GetDaySlots(UnitID unit, int key, DateTime day) const;         // none: not fetched
    void FillPeriod(UnitID unit, int key, DateTime from, DateTime to);
    void Invalidate(int key, DateTime from, DateTime to);       // whole days, at every unit: a person is busy for all of them
    void Clear() { days_.clear(); }

private:
    Fetch fetch_;
    std::map<std::tuple<int, int, UnitID>, TzvEmptySlots> days_;        // by key, day and unit
};
