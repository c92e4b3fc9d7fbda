#pragma once
#include "modules/planner/controls/baseplanner.h"

enum TSPDayViewMode { vmDays, vmOneDay, vmWorkWeek, vmLongWorkWeek, vmWeek };
// Appointments with the template's stripe; without it; the template's blocks on their days; the blocks of the cycles that are shown.
enum TZVDayShowMode { smNormal, smAppointment, smTemplate, smPeriod };

// A column for each day and resource, a row for each step of time.
class TSPDayPlanner : public TSPBasePlanner {
    Q_OBJECT

public:
    explicit TSPDayPlanner(QWidget *parent = nullptr);

    // Each setter requests what it needs.
    DateTime Date() const { return date_; }             // the first day
    void SetDate(DateTime date);
    int DayCount() const { return dayCount_; }
    void SetDayCount(int count);
    TSPDayViewMode ViewMode() const { return viewMode_; }
    void SetViewMode(TSPDayViewMode mode);
    TZVDayShowMode ShowMode() const { return showMode_; }
    void SetShowMode(TZVDayShowMode mode);
    TSPTimeScale TimeScale() const { return timeScale_; }
    void SetTimeScale(TSPTimeScale scale);

    QTime ActiveDayStart() const { return activeStart_; }
    QTime ActiveDayEnd() const { return activeEnd_; }
    void SetActiveDayStart(QTime time);
    void SetActiveDayEnd(QTime time);                   // throws for an end before the start
    void SetOtherImageID(int image) { otherIcons_ << image; }
    void ScrollToActiveStart() { SetTopRow(RowOf(activeStart_)); }
    int RowOf(QTime time) const { return time.msecsSinceStartOfDay() / 60000 / MinutesOf(timeScale_); }
    int ColumnOf(int day, int resource) const;          // both counted from 0

    TSPPlanItem *CellTemplate(int col, int row) const;
    TSPPlanItem *ItemAtCell(int row, int col) const;
    QList<TSPPlanItem *> VisibleItems() const;

    void RequestData() override;
    CellDates ShownDays() const override { return {date_, date_.AddDays(dayCount_ - 1)}; }
    CellDates GetCellDates(int col, int row) const override;
    const TSPPlannerResource *GetCellResource(int col, int row) const override;
    DateTime DateAtPos(QPoint at) const override;
    const TSPPlannerResource *ResourceAtPos(QPoint at) const override;
    TSPPlanItem *ItemAt(QPoint at) const override;
    const TSPDisplayItem *FindDisplayItem(const TSPPlanItem *item, int col, int row) const override;
    PlanItemPart HitPart(const TSPPlanItem *item, QPoint at) const override;

private:
    void LayoutChanged() override;
    void SourceChanged() override;
    void BuildItems() override;
    void BuildTemplateItems();
    void Place(QList<TSPDisplayItems> &lists, const Shown &shown, int group, bool otherUnit) const;
    ItemPlace GetDisplayItemRect(const TSPDisplayItem &shown, int col, int row) const override;
    QRect BodyOf(const TSPDisplayItem &shown, const ItemPlace &place) const;    // at its exact minutes
    bool HasLoaded(const TSPPlannerResource &resource, DateTime from, DateTime to) const override
    {
        return showMode_ > smAppointment || TSPBasePlanner::HasLoaded(resource, from, to);
    }
    bool IsInItemArea(QPoint at) const override { return at.x() >= grid_.left() && at.y() > header_.bottom(); }
    int Groups() const { return Grouped() ? int(resources_.size()) : 1; }
    int DayOf(int col) const { return GroupBy() == grDate ? col / Groups() : col % dayCount_; }
    int GroupOf(int col) const { return GroupBy() == grDate ? col % Groups() : col / dayCount_; }
    int ColumnAt(int x) const { return CellFromPoint({x, grid_.top()}).x(); }
    int StripeWidth() const;

    // dayplanner_paint.cpp
    void Paint(QPainter &painter) override;
    void PaintHeader(QPainter &painter) const;
    void PaintSubHeader(QPainter &painter) const;
    void PaintTimeBar(QPainter &painter) const;
    void PaintColumn(QPainter &painter, int col) const;
    void PaintItem(QPainter &painter, const TSPDisplayItem &shown, const QRect &body) const;
    void PaintTexts(QPainter &painter, const TSPDisplayItem &shown, const QRect &body) const;

    DateTime date_ = Today();
    int dayCount_ = 1;
    TSPDayViewMode viewMode_ = vmOneDay;
    TZVDayShowMode showMode_ = smNormal;
    TSPTimeScale timeScale_ = ts30Minutes;
    QTime activeStart_{8, 0}, activeEnd_{17, 0};
    QList<int> otherIcons_;
    QList<TSPDisplayItems> timed_, templates_;          // of each column
    QList<TSPDisplayItems> allDay_;                     // of each resource
};
