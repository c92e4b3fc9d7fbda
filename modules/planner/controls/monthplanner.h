#pragma once
#include "modules/planner/controls/baseplanner.h"

enum MonthDisplayMode { dmTemplates, dmAppointments, dmFreeSlots };

// Six weeks for each resource.
class TSPMonthPlanner : public TSPBasePlanner {
    Q_OBJECT

public:
    explicit TSPMonthPlanner(QWidget *parent = nullptr);

    void SetDate(DateTime date);                        // shows its month
    int Month() const { return first_.month(); }
    int Year() const { return first_.year(); }
    MonthDisplayMode DisplayMode() const { return mode_; }
    void SetDisplayMode(MonthDisplayMode mode) { mode_ = mode; }        // RequestData shows it
    void SetWeekNumberWidth(int pixels);
    void SetWeekLabel(const QString &text) { weekLabel_ = text; }

    void RequestData() override;
    CellDates ShownDays() const override { return {FirstDisplayed(), FirstDisplayed().AddDays(6 * 7 - 1)}; }
    CellDates GetCellDates(int col, int row) const override;
    const TSPPlannerResource *GetCellResource(int col, int row) const override;
    TSPPlanItem *ItemAt(QPoint at) const override;
    const TSPDisplayItem *FindDisplayItem(const TSPPlanItem *item, int col, int row) const override;
    PlanItemPart HitPart(const TSPPlanItem *item, QPoint at) const override;
    QString HintAt(QPoint at) const override;

private:
    void LayoutChanged() override;
    void SourceChanged() override { RequestData(); }            // what was dropped meanwhile comes again
    void BuildItems() override;
    void CalcLayout() override;
    void ShowColumn(int col) override;
    void scrollContentsBy(int dx, int dy) override;
    bool HasRoomForTime(const QRect &item) const { return item.width() > fontMetrics().horizontalAdvance("00:00 Andersson…"); }
    ItemPlace GetDisplayItemRect(const TSPDisplayItem &shown, int col, int row) const override;
    DateTime FirstDisplayed() const { return WeekStartOf(first_); }
    int BlockOf(int col, int row) const { return col / 7 + row / 6; }
    const TSPDisplayItems &WeekOf(int col, int row) const { return weeks_[BlockOf(col, row) * 6 + row % 6]; }

    bool HasLoaded(const TSPPlannerResource &resource, DateTime from, DateTime to) const override;
    void Paint(QPainter &painter) override;
    void PaintHeader(QPainter &painter) const;
    void PaintSide(QPainter &painter) const;
    void PaintDay(QPainter &painter, int col, int row) const;
    void PaintFreeSlots(QPainter &painter, int col, int row) const;
    void PaintItems(QPainter &painter, int col, int row) const;

    QDate first_;
    MonthDisplayMode mode_ = dmAppointments;
    int weekNumberWidth_ = 0;
    QString weekLabel_;
    QList<TSPDisplayItems> weeks_;
};
