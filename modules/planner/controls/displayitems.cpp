#include "modules/planner/controls/displayitems.h"

namespace {
void ShareLanes(std::span<TSPDisplayItem> cluster, bool ofDay)
{
    // The time of a cancelled one is free again: beside it the first lane is left to whoever is booked there instead.
    const auto isFree = [ofDay](const TSPDisplayItem &shown) { return ofDay && shown.item->Cancelled(); };
    if (cluster.size() < 2 && !isFree(cluster.front()))
        return;
    QList<QList<const TSPDisplayItem *>> lanes(1);      // each in the order of its rows
    for (TSPDisplayItem &shown : cluster) {
        const auto free = std::find_if(lanes.begin() + isFree(shown), lanes.end(),
                                       [&](const auto &lane) { return lane.isEmpty() || lane.last()->lastRow < shown.firstRow; });
        shown.lane = int(free - lanes.begin());
        if (shown.lane == lanes.size())
            lanes.emplace_back();
        lanes[shown.lane] << &shown;
    }
    for (TSPDisplayItem &shown : cluster) {
        shown.laneCount = int(lanes.size());
        const auto isTaken = [&shown](const QList<const TSPDisplayItem *> &lane) {
            const auto next = std::ranges::lower_bound(lane, shown.firstRow, {}, &TSPDisplayItem::lastRow);
            return next != lane.end() && (*next)->firstRow <= shown.lastRow;
        };
        for (shown.laneEnd = shown.lane + 1; shown.laneEnd < shown.laneCount && !isTaken(lanes[shown.laneEnd]);)
            ++shown.laneEnd;
    }
}
}

void TSPDisplayItems::Add(TSPPlanItem *item, double timeOffset, bool otherUnit)
{
    items << TSPDisplayItem{item, timeOffset, otherUnit, DateTime(item->StartTime().Value() + timeOffset),
                            DateTime(item->EndTime().Value() + timeOffset)};
}

void TSPDisplayItems::Arrange()
{
    const auto rowsFromOrigin = [this](DateTime time) { return double(std::llround((time - origin) * 86400000)) / (stepMinutes * 60000.0); };
    for (TSPDisplayItem &shown : items) {
        const double start = rowsFromOrigin(shown.start), end = rowsFromOrigin(shown.end);
        shown.firstRow = int(std::floor(start));
        shown.lastRow = std::max(shown.firstRow, int(std::ceil(end)) - 1);
        shown.startFraction = start - shown.firstRow;
        shown.endFraction = end - shown.lastRow;
        shown.lane = shown.laneEnd = shown.laneCount = 0;
    }
    // By row first, or an all-day item of Friday would take Monday's appointments into its cluster.
    std::ranges::stable_sort(items, [](const TSPDisplayItem &a, const TSPDisplayItem &b) {
        const auto order = std::tuple(a.firstRow, !a.item->AllDay(), a.start, a.end) <=> std::tuple(b.firstRow, !b.item->AllDay(), b.start, b.end);
        return order != 0 ? order < 0 : a.item->Text() > b.item->Text();
    });
    for (qsizetype first = 0, next = 0; first < items.size(); first = next) {
        for (int last = items[first].lastRow; next < items.size() && items[next].firstRow <= last; ++next)
            last = std::max(last, items[next].lastRow);
        ShareLanes({items.data() + first, size_t(next - first)}, stepMinutes < 24 * 60);
    }
}

const TSPDisplayItem *TSPDisplayItems::Find(const TSPPlanItem *item) const
{
    const auto found = std::ranges::find_if(items, [item](const TSPDisplayItem &shown) { return shown.item == item; });
    return item && found != items.end() ? &*found : nullptr;
}
