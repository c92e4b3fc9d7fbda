#include "modules/planner/data/freeslots.h"

namespace {
int Number(DateTime day) { return int(day.Day().Value()); }
}

const TzvEmptySlots *TzvEmptySlotsCache::GetDaySlots(UnitID unit, int key, DateTime day) const
{
    const auto found = days_.find({key, Number(day), unit});
    return found == days_.end() ? nullptr : &found->second;
}

void TzvEmptySlotsCache::FillPeriod(UnitID unit, int key, DateTime from, DateTime to)
{
    const auto isFresh = [&](DateTime day) {
        const TzvEmptySlots *known = GetDaySlots(unit, key, day);
        return known && Now() <= known->created.AddMinutes(lifeMinutes);
    };
    for (DateTime first = from.Day(); first <= to; first = first.AddDays(1)) {
        if (isFresh(first))
            continue;
        DateTime last = first;
        while (last.AddDays(1) <= to && !isFresh(last.AddDays(1)))
            last = last.AddDays(1);
        const QList<Slot> fetched = fetch_(unit, key, first, last);

        std::map<int, QList<TzvEmptySlotItem>> kinds;
        for (const Slot &slot : fetched) {
            QList<TzvEmptySlotItem> &items = kinds[Number(slot.start)];
            auto item = std::ranges::find(items, slot.code, &TzvEmptySlotItem::tmCodeID);
            if (item == items.end())
                item = items.insert(items.end(), {slot.code, slot.name, slot.color});
            item->times << slot.start.ToQTime();
        }
        for (int day = Number(first); day <= Number(last); ++day) {
            std::ranges::stable_sort(kinds[day], std::greater(), &TzvEmptySlotItem::Count);
            days_[{key, day, unit}] = {kinds[day], Now()};
        }
        first = last;
    }
}

void TzvEmptySlotsCache::Invalidate(int key, DateTime from, DateTime to)
{
    std::erase_if(days_, [&](const auto &entry) {
        const auto &[owner, day, unit] = entry.first;
        return owner == key && day >= Number(from) && day <= Number(to);
    });
}
