#pragma once
#include "modules/planner/controls/baseplanner.h"

// One day of the first resource as a strip: time runs from left to right, a column for each step, in one row. Nothing is moved here.
class TZVOneVerticalDayPlanner : public TSPBasePlanner {
    Q_OBJECT

public:
    explicit TZVOneVerticalDayPlanner(QWidget *parent = nullptr);

    DateTime Date() const { return date_; }
    void SetDate(DateTime date);
    TSPTimeScale TimeScale() const { return timeScale_; }
    void SetTimeScale(TSPTimeScale scale);              // holds only while the day is not fitted
    void SetFitRows(bool fit);                          // the whole day, in the finest scale that has room

    void RequestData() override;
    void FocusFirstCell() override;                     // where the working day begins: "New" books what has the focus
    CellDates ShownDays() const override { return {date_, date_}; }
    CellDates GetCellDates(int col, int row) const override;
    const TSPPlannerResource *GetCellResource(int col, int row) const override;
    TSPPlanItem *ItemAt(QPoint at) const override;
    const TSPDisplayItem *FindDisplayItem(const TSPPlanItem *item, int, int) const override { return items_.Find(item); }

private:
    void LayoutChanged() override { CalcLayout(); }
    void BuildItems() override;
    void CalcLayout() override;
    ItemPlace GetDisplayItemRect(const TSPDisplayItem &shown, int col, int row) const override;
    bool IsInItemArea(QPoint at) const override { return grid_.contains(at); }
    void Paint(QPainter &painter) override;
    void PaintTimeBar(QPainter &painter) const;
    void scrollContentsBy(int, int) override { CalcLayout(); }
    void wheelEvent(QWheelEvent *event) override { event->ignore(); }
    int StripeHeight() const { return grid_.height() > 46 ? 8 : 0; }
    int XOf(DateTime time) const;

    DateTime date_ = Today();
    TSPTimeScale timeScale_ = ts15Minutes;
    bool fit_ = true;
    TSPDisplayItems items_, stripe_;
};
