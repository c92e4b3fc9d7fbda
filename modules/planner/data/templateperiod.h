#pragma once
#include "modules/planner/data/planitem.h"

class TZVPlannerSource;

// A template cycle: the working times of one column from a first to a last day, repeated every NumDays days. Its source owns it.
class TzvTemplatePeriod : public QObject {
    Q_OBJECT

public:
    ~TzvTemplatePeriod() override;

    UnitID unitID;
    int resourceID = 0;
    int tmPeriodID;             // below 0 until it is stored, and then also unlike that of any other cycle
    QString name;
    bool oneDayOverride = false;

    TZVPlannerSource *Source() const { return source_; }
    bool Is(UnitID unit, int key) const { return unitID == unit && resourceID == key; }
    DateTime FromDate() const { return from_; }
    DateTime ToDate() const { return to_; }
    int NumDays() const { return days_; }
    int SortOrder() const { return sortOrder_; }        // the lowest wins a day
    bool Shown() const { return shown_; }               // in planners with smPeriod
    bool Deleted() const { return deleted_; }           // goes with the next save

    void SetFromDate(DateTime date);                    // the items stay where they are
    void SetToDate(DateTime date);
    void SetNumDays(int days);
    void SetSortOrder(int order);
    void SetShown(bool shown);
    void Activate();
    void Assign(const TzvTemplatePeriod &other);        // the copies of its items are of this cycle's column

    const QList<TSPPlanItem *> &Items() const { return items_; }        // the blocks of the first round, dated from FromDate
    TSPPlanItem *AddItem();
    TSPPlanItem *AddItem(int code, DateTime start, int slotLength, int slotCount);      // with name, colour and kind of the type
    void RemoveItem(TSPPlanItem *item);
    void SortItems();

signals:
    void OnChange();
    void OnSortOrderChange();

private:
    explicit TzvTemplatePeriod(TZVPlannerSource *source);

    TZVPlannerSource *const source_;
    DateTime from_, to_;
    int days_ = 7, sortOrder_ = 0;
    bool shown_ = false, deleted_ = false;
    QList<TSPPlanItem *> items_;
    friend class TZVPlannerSource;
};
