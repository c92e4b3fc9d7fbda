#pragma once
#include "modules/planner/data/planitem.h"

// Where a plan item stands in a list of rows: of times in a day's column, of days in a week.
struct TSPDisplayItem {
    QPointer<TSPPlanItem> item;
    double timeOffset = 0;      // while it is being dragged
    bool otherUnit = false;
    DateTime start, end;        // as shown
    int firstRow = 0, lastRow = 0;
    double startFraction = 0, endFraction = 1;      // within these rows
    int lane = 0, laneEnd = 0;
    int laneCount = 0;          // 0: it overlaps nothing
};

class TSPDisplayItems {
public:
    DateTime origin{0.0};       // of row 0
    int stepMinutes = 24 * 60;
    QList<TSPDisplayItem> items;

    void Add(TSPPlanItem *item, double timeOffset = 0, bool otherUnit = false);
    void Arrange();             // once, after all have been added
    const TSPDisplayItem *Find(const TSPPlanItem *item) const;
};
