#include "modules/planner/controls/dayplanner.h"

TSPDayPlanner::TSPDayPlanner(QWidget *parent) : TSPBasePlanner(parent)
{
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn);
    LayoutChanged();
    ScrollToActiveStart();
}

void TSPDayPlanner::SetDate(DateTime date)
{
    if (!date.IsEmpty() && std::exchange(date_, date.Day()) != date.Day())
        RequestData();
}

void TSPDayPlanner::SetDayCount(int count)
{
    if (count < 1 || std::exchange(dayCount_, count) == count)
        return;
    viewMode_ = vmDays;
    RequestData();
}

void TSPDayPlanner::SetViewMode(TSPDayViewMode mode)
{
    if (std::exchange(viewMode_, mode) != mode)
        RequestData();
}

void TSPDayPlanner::SetShowMode(TZVDayShowMode mode)
{
    if (std::exchange(showMode_, mode) != mode)
        RequestData();
}

void TSPDayPlanner::SetTimeScale(TSPTimeScale scale)
{
    if (std::exchange(timeScale_, scale) == scale)
        return;
    ClearCellSelection();
    RequestData();
    ScrollToActiveStart();
}

void TSPDayPlanner::SetActiveDayStart(QTime time)
{
    if (std::exchange(activeStart_, time) == time)
        return;
    activeEnd_ = std::max(activeEnd_, time);
    ScrollToActiveStart();
}

void TSPDayPlanner::SetActiveDayEnd(QTime time)
{
    if (time < activeStart_)
        throw Error(tr("ActiveDayEnd cannot be smaller than ActiveDayStart"));
    activeEnd_ = time;
    InvalidateItems();
}

void TSPDayPlanner::RequestData()
{
    if (viewMode_ == vmOneDay) {
        dayCount_ = 1;
    } else if (viewMode_ != vmDays) {
        dayCount_ = 5 + viewMode_ - vmWorkWeek;
        // On a Sunday it is the coming week that matters.
        date_ = WeekStartOf(date_.ToQDate().addDays(date_.ToQDate().dayOfWeek() == Qt::Sunday));
    }
    const auto [first, last] = ShownDays();
    RequestAndShow([&](const TSPPlannerResource &resource) {
        if (showMode_ <= smAppointment)
            source_->RequestResourceRange(resource, first, last);
        if (showMode_ != smAppointment)
            source_->RequestTemplates(resource, false, first, last);
    });
}

int TSPDayPlanner::ColumnOf(int day, int resource) const
{
    return !Grouped() ? day : GroupBy() == grDate ? day * Groups() + resource : resource * dayCount_ + day;
}

void TSPDayPlanner::LayoutChanged()
{
    const int count = dayCount_ * Groups();
    rowCount_ = 24 * 60 / MinutesOf(timeScale_);
    headerRows_ = Grouped() ? 2 : 1;
    timeBarChars_ = timeScale_ == ts1Hour ? 8 : 10;
    columns_.resize(count);
    timed_.clear();
    for (int col = 0; col < count; ++col) {
        const DateTime day = date_.AddDays(DayOf(col));
        timed_ << TSPDisplayItems{day, MinutesOf(timeScale_)};
        columns_[col].backColor = day.ToQDate().dayOfWeek() > Qt::Friday ? QColor(Qt::red) : Grouped() ? resources_[GroupOf(col)].color : QColor();
    }
    templates_ = timed_;
    allDay_ = QList<TSPDisplayItems>(Groups(), TSPDisplayItems{date_});
    SourceChanged();
}

void TSPDayPlanner::SourceChanged()
{
    BuildTemplateItems();
    BuildItems();
}

void TSPDayPlanner::Place(QList<TSPDisplayItems> &lists, const Shown &shown, int group, bool otherUnit) const
{
    const DateTime start(shown.item->StartTime().Value() + shown.offset), end(shown.item->EndTime().Value() + shown.offset);
    const int first = qRound(start.Day() - date_);
    for (int day = std::max(first, 0); day < dayCount_ && (day == first || date_.AddDays(day) < end); ++day)
        lists[ColumnOf(day, group)].Add(shown.item, shown.offset, otherUnit);
}

void TSPDayPlanner::BuildItems()
{
    for (QList<TSPDisplayItems> *lists : {&timed_, &allDay_})
        for (TSPDisplayItems &list : *lists)
            list.items.clear();
    const QList<TSPPlanItem *> items = !source_ ? QList<TSPPlanItem *>() : showMode_ == smPeriod ? source_->ShownTemplateItems()
        : showMode_ == smTemplate ? source_->TemplateItems() : source_->Items();
    for (const Shown &shown : WithDragged(items, date_, date_.AddDays(dayCount_))) {
        if (showMode_ > smAppointment) {
            if (const int group = Grouped() ? IndexOfResource(shown.unit, shown.key) : 0; group >= 0)
                Place(timed_, shown, group, false);
            continue;
        }
        // A person's appointments at other units take his time here too.
        for (int group = 0; group < resources_.size(); ++group) {
            const TSPPlannerResource &resource = resources_.at(group);
            if (resource.resourceID == shown.key && shown.item->AllDay())
                allDay_[Grouped() ? group : 0].Add(shown.item, shown.offset, resource.unitID != shown.unit);
            else if (resource.resourceID == shown.key)
                Place(timed_, shown, group, resource.unitID != shown.unit);
        }
    }
    for (TSPDisplayItems &list : timed_)
        list.Arrange();
    subHeaderRows_ = showMode_ == smPeriod ? 0 : 1;
    for (TSPDisplayItems &list : allDay_) {
        list.Arrange();
        for (const TSPDisplayItem &shown : std::as_const(list.items))
            subHeaderRows_ = std::max(subHeaderRows_, shown.laneCount);
    }
    CalcLayout();
}

void TSPDayPlanner::BuildTemplateItems()
{
    for (TSPDisplayItems &list : templates_)
        list.items.clear();
    if (!source_ || (showMode_ != smNormal && showMode_ != smTemplate))
        return;
    for (TSPPlanItem *item : source_->TemplateItems())
        if (const int group = IndexOfResource(item->GetUnitID(), item->ResourceID()); group >= 0)
            Place(templates_, {item, item->GetUnitID(), item->ResourceID(), 0}, group, false);
    for (TSPDisplayItems &list : templates_)
        list.Arrange();
}

TSPBasePlanner::CellDates TSPDayPlanner::GetCellDates(int col, int row) const
{
    if (!IsValidCell(col, row))
        return {};
    const DateTime day = timed_[col].origin;
    const int step = timed_[col].stepMinutes;
    return row == allDayRow ? CellDates{day, day.AddDays(1)} : CellDates{day.AddMinutes(row * step), day.AddMinutes((row + 1) * step)};
}

const TSPPlannerResource *TSPDayPlanner::GetCellResource(int col, int row) const
{
    return Grouped() && col >= 0 && col < ColumnCount() && row >= allDayRow ? &resources_[GroupOf(col)] : nullptr;
}

DateTime TSPDayPlanner::DateAtPos(QPoint at) const { return GetCellDates(ColumnAt(at.x()), 0).start; }
const TSPPlannerResource *TSPDayPlanner::ResourceAtPos(QPoint at) const { return GetCellResource(ColumnAt(at.x()), 0); }

namespace {
TSPPlanItem *FirstInRow(const QList<TSPDisplayItems> &lists, int col, int row)
{
    if (col >= 0 && col < lists.size() && row >= 0)
        for (const TSPDisplayItem &shown : lists[col].items)
            if (shown.firstRow <= row && row <= shown.lastRow)
                return shown.item;
    return nullptr;
}
}

TSPPlanItem *TSPDayPlanner::CellTemplate(int col, int row) const { return FirstInRow(templates_, col, row); }
TSPPlanItem *TSPDayPlanner::ItemAtCell(int row, int col) const { return FirstInRow(timed_, col, row); }

QList<TSPPlanItem *> TSPDayPlanner::VisibleItems() const
{
    TSPDisplayItems visible;
    for (const TSPDisplayItems &list : timed_)
        for (const TSPDisplayItem &shown : list.items)
            if (shown.item && shown.lastRow >= TopRow() - 1 && shown.firstRow <= TopRow() + VisibleRows() && !visible.Find(shown.item))
                visible.Add(shown.item);
    visible.Arrange();
    QList<TSPPlanItem *> items;
    for (const TSPDisplayItem &shown : std::as_const(visible.items))
        items << shown.item;
    return items;
}

int TSPDayPlanner::StripeWidth() const { return columns_.first().right - columns_.first().left > 35 ? 8 : 0; }

TSPBasePlanner::ItemPlace TSPDayPlanner::GetDisplayItemRect(const TSPDisplayItem &shown, int col, int row) const
{
    if (row != allDayRow) {
        const TSPPlannerColumn &column = columns_[col];
        const int stripe = StripeWidth(), room = column.right - column.left - stripe - 1, lanes = std::max(1, shown.laneCount);
        const int left = column.left + room * shown.lane / lanes;
        const int right = column.left + stripe + room * std::max(shown.laneEnd, shown.lane + 1) / lanes - 3;
        return {QRect(QPoint(left, RowTop(std::max(shown.firstRow, 0))), QPoint(right, RowTop(std::min(shown.lastRow + 1, rowCount_)) - 1)),
                shown.firstRow < 0, shown.lastRow >= rowCount_};
    }
    // Grouped by date the days of one resource do not stand side by side: each has a piece of its own.
    const bool pieces = GroupBy() == grDate && Groups() > 1;
    const int first = pieces ? DayOf(col) : 0, last = pieces ? first : dayCount_ - 1;
    if (shown.lastRow < first || shown.firstRow > last)
        return {};
    const bool before = shown.firstRow < first, after = shown.lastRow > last;
    const int left = columns_[ColumnOf(std::max(first, shown.firstRow), GroupOf(col))].left + !before;
    const int right = columns_[ColumnOf(std::min(last, shown.lastRow), GroupOf(col))].right - (after ? 0 : 3);
    return {QRect(left, subHeader_.top() + (LineHeight() + 6) * shown.lane + 2, right - left, LineHeight() + 4), before, after};
}

QRect TSPDayPlanner::BodyOf(const TSPDisplayItem &shown, const ItemPlace &place) const
{
    const int height = LineHeight() + 6;
    QRect body = place.rect.adjusted(StripeWidth() + 1, place.extendsBefore ? 0 : int(height * shown.startFraction), 0,
                                     place.extendsAfter ? 0 : -int(height * (1 - shown.endFraction)));
    body.setHeight(std::max(body.height(), 3));
    return body;
}

TSPPlanItem *TSPDayPlanner::ItemAt(QPoint at) const
{
    const QPoint cell = CellFromPoint(at);
    const int col = cell.x(), row = cell.y();
    if (!IsValidCell(col, row))
        return nullptr;
    for (const TSPDisplayItem &shown : (row == allDayRow ? allDay_[GroupOf(col)] : timed_[col]).items) {
        const QRect rect = GetDisplayItemRect(shown, col, row).rect;
        if (shown.item && (row == allDayRow ? rect : rect.adjusted(StripeWidth(), 0, 0, 0)).contains(at))
            return shown.item;
    }
    return showMode_ == smNormal && at.x() <= columns_[col].left + StripeWidth() ? CellTemplate(col, row) : nullptr;
}

const TSPDisplayItem *TSPDayPlanner::FindDisplayItem(const TSPPlanItem *item, int col, int row) const
{
    if (col >= 0)
        return IsValidCell(col, row) ? (row == allDayRow ? allDay_[GroupOf(col)] : timed_[col]).Find(item) : nullptr;
    for (const QList<TSPDisplayItems> *lists : {&timed_, &allDay_})
        for (const TSPDisplayItems &list : *lists)
            if (const TSPDisplayItem *shown = list.Find(item))
                return shown;
    return nullptr;
}

PlanItemPart TSPDayPlanner::HitPart(const TSPPlanItem *item, QPoint at) const
{
    const QPoint cell = CellFromPoint(at);
    const ItemPlace place = GetItemRect(item, cell.x(), cell.y());
    const QRect &rect = place.rect;
    if (!rect.contains(at))
        return hpNothing;
    if (cell.y() == allDayRow)
        return !place.extendsBefore && at.x() < rect.left() + 3 ? hpLeftEdge : !place.extendsAfter && at.x() > rect.right() - 3 ? hpRightEdge : hpBody;
    // The edges are those that the user sees, not those of the rows.
    const QRect body = BodyOf(*FindDisplayItem(item, cell.x(), cell.y()), place);
    if (!place.extendsBefore && std::abs(at.y() - body.top()) < 2)
        return hpTopEdge;
    if (!place.extendsAfter && std::abs(at.y() - body.bottom()) < 2)
        return hpBottomEdge;
    return at.x() <= body.left() + StripeWidth() ? hpGrip : hpBody;
}
