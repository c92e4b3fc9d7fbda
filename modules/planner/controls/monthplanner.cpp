#include "modules/planner/controls/monthplanner.h"
#include "controls/style.h"
#include "core/base/dates.h"
#include "modules/planner/controls/drawing.h"

namespace {
QDate FirstOfMonth(QDate day) { return day.addDays(1 - day.day()); }
bool IsWithinOneDay(const TSPPlanItem *item) { return !item->AllDay() && item->LastDay() == item->StartTime().Day(); }
}

TSPMonthPlanner::TSPMonthPlanner(QWidget *parent) : TSPBasePlanner(parent), first_(FirstOfMonth(Today().ToQDate()))
{
    fitRows_ = true;
    selectionFlow_ = sfHorizontal;
    setHorizontalScrollBarPolicy(Qt::ScrollBarAsNeeded);
    LayoutChanged();
}

void TSPMonthPlanner::SetDate(DateTime date)
{
    if (!date.IsEmpty() && std::exchange(first_, FirstOfMonth(date.ToQDate())) != first_)
        RequestData();
}

void TSPMonthPlanner::SetWeekNumberWidth(int pixels)
{
    weekNumberWidth_ = pixels;
    CalcLayout();
}

void TSPMonthPlanner::RequestData()
{
    const auto [first, last] = ShownDays();
    RequestAndShow([&](const TSPPlannerResource &resource) {
        if (mode_ == dmTemplates)
            source_->RequestTemplates(resource, false, first, last);
        else if (mode_ == dmAppointments)
            source_->RequestResourceRange(resource, first, last);
        else
            source_->RequestFreeSlots(resource, first, last);
    });
}

bool TSPMonthPlanner::HasLoaded(const TSPPlannerResource &resource, DateTime from, DateTime to) const
{
    for (DateTime day = from; mode_ == dmFreeSlots && day <= to; day = day.AddDays(1))
        if (!source_->FreeSlots().IsCached(resource.unitID, resource.resourceID, day))
            return false;
    return mode_ != dmAppointments || TSPBasePlanner::HasLoaded(resource, from, to);
}

void TSPMonthPlanner::LayoutChanged()
{
    const int blocks = Grouped() ? int(resources_.size()) : 1;
    const bool stacked = Grouped() && GroupBy() == grDate;
    rowCount_ = stacked ? 6 * blocks : 6;
    columns_.resize(stacked ? 7 : 7 * blocks);
    headerRows_ = Grouped() && !stacked ? 2 : 1;
    timeBarChars_ = stacked ? 3 : 0;
    weeks_.clear();
    for (int week = 0; week < 6 * blocks; ++week)
        weeks_ << TSPDisplayItems{FirstDisplayed().AddDays(week % 6 * 7)};
    CalcLayout();
    BuildItems();
}

void TSPMonthPlanner::CalcLayout()
{
    TSPBasePlanner::CalcLayout();
    grid_.setLeft(grid_.left() + weekNumberWidth_);
    // Whole columns only, half of the 30th is the 3rd; with room for a name, or for the last name where that shows the whole week.
    const auto fitting = [this](const QString &name) { return grid_.width() / (fontMetrics().horizontalAdvance(name) + 12); };
    const int shown = std::clamp(std::max(fitting("Andersson, Al…"), std::min(7, fitting("Andersson…"))), 1, ColumnCount());
    horizontalScrollBar()->setRange(0, ColumnCount() - shown);
    horizontalScrollBar()->setPageStep(shown);
    const auto border = [&](int col) { return grid_.left() + qRound(double(col - horizontalScrollBar()->value()) * grid_.width() / shown); };
    for (int col = 0; col < ColumnCount(); ++col) {
        columns_[col].left = border(col);
        columns_[col].right = border(col + 1);
    }
}

void TSPMonthPlanner::scrollContentsBy(int dx, int dy)
{
    TSPBasePlanner::scrollContentsBy(dx, dy);
    if (dx)
        CalcLayout();
}

void TSPMonthPlanner::ShowColumn(int col)
{
    QScrollBar &bar = *horizontalScrollBar();
    bar.setValue(std::clamp(bar.value(), col - bar.pageStep() + 1, col));
}

void TSPMonthPlanner::BuildItems()
{
    for (TSPDisplayItems &week : weeks_)
        week.items.clear();
    const DateTime first = FirstDisplayed();
    if (source_ && mode_ != dmFreeSlots)
        for (const Shown &shown : WithDragged(mode_ == dmTemplates ? source_->TemplateItems() : source_->Items(), first, first.AddDays(42))) {
            const int block = Grouped() ? IndexOfResource(shown.unit, shown.key) : 0;
            const double from = shown.item->StartTime().Day() - first + shown.offset, to = shown.item->LastDay() - first + shown.offset;
            for (int week = 0; week < 6 && block >= 0; ++week)
                if (from < week * 7 + 7 && to >= week * 7)
                    weeks_[block * 6 + week].Add(shown.item, shown.offset);
        }
    for (TSPDisplayItems &week : weeks_)
        week.Arrange();
    InvalidateItems();
}

TSPBasePlanner::CellDates TSPMonthPlanner::GetCellDates(int col, int row) const
{
    if (!IsValidCell(col, row))
        return {};
    const DateTime day = FirstDisplayed().AddDays(row % 6 * 7 + col % 7);
    return {day, day.AddDays(1)};
}

const TSPPlannerResource *TSPMonthPlanner::GetCellResource(int col, int row) const
{
    return Grouped() && IsValidCell(col, row) ? &resources_[BlockOf(col, row)] : nullptr;
}

const TSPDisplayItem *TSPMonthPlanner::FindDisplayItem(const TSPPlanItem *item, int col, int row) const
{
    if (col >= 0)
        return IsValidCell(col, row) ? WeekOf(col, row).Find(item) : nullptr;
    for (const TSPDisplayItems &week : weeks_)
        if (const TSPDisplayItem *shown = week.Find(item))
            return shown;
    return nullptr;
}

TSPBasePlanner::ItemPlace TSPMonthPlanner::GetDisplayItemRect(const TSPDisplayItem &shown, int col, int row) const
{
    const bool before = shown.firstRow < 0, after = shown.lastRow > 6;
    const int monday = col / 7 * 7;
    const int left = columns_[monday + std::clamp(shown.firstRow, 0, 6)].left + (before ? 0 : 3);
    const int right = columns_[monday + std::clamp(shown.lastRow, 0, 6)].right - (after ? 1 : 4);
    return {QRect(left, RowTop(row) + LineHeight() + (LineHeight() + 4) * shown.lane, right - left, LineHeight() + 2), before, after};
}

TSPPlanItem *TSPMonthPlanner::ItemAt(QPoint at) const
{
    const QPoint cell = CellFromPoint(at);
    if (IsValidCell(cell.x(), cell.y()))
        for (const TSPDisplayItem &shown : WeekOf(cell.x(), cell.y()).items)
            // What had no room to be drawn cannot be clicked.
            if (const QRect rect = GetDisplayItemRect(shown, cell.x(), cell.y()).rect; rect.contains(at) && rect.bottom() < RowTop(cell.y() + 1))
                return shown.item;
    return nullptr;
}

PlanItemPart TSPMonthPlanner::HitPart(const TSPPlanItem *item, QPoint at) const
{
    const QPoint cell = CellFromPoint(at);
    const auto [rect, before, after] = GetItemRect(item, cell.x(), cell.y());
    if (!rect.contains(at) || rect.bottom() >= RowTop(cell.y() + 1))
        return hpNothing;
    if (IsWithinOneDay(item))
        return HasRoomForTime(rect) && at.x() < rect.left() + 6 * CharWidth() ? hpGrip : hpBody;
    return !before && at.x() < rect.left() + 3 ? hpLeftEdge : !after && at.x() > rect.right() - 3 ? hpRightEdge : hpBody;
}

QString TSPMonthPlanner::HintAt(QPoint at) const
{
    QString text;
    const TSPPlanItem *item = ItemAt(at);
    const TSPPlannerResource *resource = ResourceAtPos(at);
    if (!OnItemHint || (!item && !resource))
        return text;
    TSPPlanItem day;
    if (!item) {
        day.SetUnitID(resource->unitID);
        day.SetResourceID(resource->resourceID);
        day.SetStartTime(DateAtPos(at));
    }
    OnItemHint(item ? item : &day, text);
    return text;
}

void TSPMonthPlanner::Paint(QPainter &painter)
{
    PaintSide(painter);
    const PainterState state(painter, {grid_.left(), 0, grid_.width(), viewport()->height()});
    PaintHeader(painter);
    for (int row = 0; row < rowCount_; ++row) {
        for (int col = 0; col < ColumnCount(); ++col) {
            PaintDay(painter, col, row);
            if (mode_ == dmFreeSlots)
                PaintFreeSlots(painter, col, row);
        }
        for (int col = 0; col < ColumnCount() && Active(); col += 7)
            PaintItems(painter, col, row);
    }
}

void TSPMonthPlanner::PaintHeader(QPainter &painter) const
{
    const int line = LineHeight() + 6;
    const auto length = (columns_[0].right - columns_[0].left) / CharWidth() <= 10 ? QLocale::ShortFormat : QLocale::LongFormat;
    for (int col = 0; col < ColumnCount(); ++col) {
        const TSPPlannerColumn &column = columns_[col];
        const QRect box(column.left, header_.height() - line, column.right - column.left, line);
        DrawLabel(painter, box, QLocale().dayName(FirstDisplayed().AddDays(col % 7).ToQDate().dayOfWeek(), length));
        DrawLine(painter, {column.right - 1, col % 7 == 6 ? 0 : box.top(), 1, header_.height()});
        if (headerRows_ > 1 && col % 7 == 0) {
            const PainterState state(painter, header_);
            painter.setFont(Apply({.bold = true}, font()));
            // Also of one that begins or ends outside
            const QRect title = QRect(column.left + 2, 0, columns_[col + 6].right - column.left - 4, line) & QRect(grid_.left() + 2, 0, grid_.width() - 4, line);
            DrawLabel(painter, title, resources_[col / 7].HeaderTitle(painter.fontMetrics(), title.width(), resources_));
        }
    }
    DrawLine(painter, {0, header_.bottom(), viewport()->width(), 1});
}

void TSPMonthPlanner::PaintSide(QPainter &painter) const
{
    for (int row = 0; row < rowCount_ && weekNumberWidth_ > 0; ++row) {
        const QRect box(grid_.left() - weekNumberWidth_, RowTop(row), weekNumberWidth_, RowTop(row + 1) - RowTop(row));
        DrawLabel(painter, box, weekLabel_ + QString::number(GetCellDates(1, row).start.ToQDate().weekNumber()));
        DrawLine(painter, {box.left(), box.bottom(), box.width(), 1});
        DrawLine(painter, {box.right(), box.top(), 1, box.height()});
    }
    for (int row = 0; row < rowCount_ && timeBarChars_ > 0; row += 6) {
        const int height = RowTop(row + 6) - RowTop(row);
        DrawLine(painter, {0, RowTop(row + 6) - 1, timeBar_.width(), 1});
        const PainterState state(painter, timeBar_);
        painter.translate(0, RowTop(row + 6));
        painter.rotate(-90);
        DrawLabel(painter, {2, 0, height - 4, timeBar_.width()}, resources_[row / 6].name);
    }
}

void TSPMonthPlanner::PaintDay(QPainter &painter, int col, int row) const
{
    const QRect cell = CellRect(col, row);
    const QDate day = GetCellDates(col, row).start.ToQDate();
    const TSPPlannerResource *resource = GetCellResource(col, row);
    const bool selected = ShowsCellSelection() && IsCellSelected(col, row);
    painter.fillRect(cell, selected ? Look().selection : DayCellColor(CellColor(resource ? resource->color : QColor()), day.month() == Month()));
    DrawLabel(painter, {cell.left() + 1, cell.top() + 1, cell.width() - 5, LineHeight()}, QString::number(day.day()), Qt::AlignRight);
    painter.fillRect(cell.right(), cell.top(), 1, cell.height(), col % 7 == 6 ? Look().edge : Look().hairline);
    painter.fillRect(cell.left(), cell.bottom(), cell.width(), 1, row % 6 == 5 ? Look().edge : Look().hairline);
    if (selected && hasFocus())
        DrawFrame(painter, cell, Look().accent, 2);
}

void TSPMonthPlanner::PaintFreeSlots(QPainter &painter, int col, int row) const
{
    const TSPPlannerResource *resource = GetCellResource(col, row);
    const TzvEmptySlots *day = resource ? source_->FreeSlots().GetDaySlots(resource->unitID, resource->resourceID, GetCellDates(col, row).start)
                                        : nullptr;
    if (!day)
        return;
    const QRect cell = CellRect(col, row).adjusted(2, 2, -3, -2);
    QRect line(cell.left(), cell.top() + LineHeight(), cell.width(), LineHeight());
    for (const TzvEmptySlotItem &kind : day->items) {
        if (line.bottom() > cell.bottom())
            return DrawMoreMark(painter, {cell.left(), cell.bottom() - 6, 10, 6});
        const QRect bar(line.topLeft(), QSize(line.width() * kind.Count() / day->MaxCount(), line.height()));
        painter.fillRect(bar, Lighter(kind.color));
        DrawFrame(painter, bar, Look().edge);
        DrawLabel(painter, line.adjusted(3, 0, -1, 0), QString::number(kind.Count()) + ' ' + kind.codeName, Qt::AlignLeft);
        line.translate(0, LineHeight() + 3);
    }
}

void TSPMonthPlanner::PaintItems(QPainter &painter, int col, int row) const
{
    for (const TSPDisplayItem &shown : WeekOf(col, row).items) {
        const TSPPlanItem *item = shown.item;
        const ItemPlace place = GetDisplayItemRect(shown, col, row);
        const QRect &rect = place.rect;
        if (rect.bottom() >= RowTop(row + 1)) {
            DrawMoreMark(painter, {rect.left(), RowTop(row) + 6, 10, 6});
        } else if (item && !DoDrawItem(item, painter, place)) {
            const bool timed = IsWithinOneDay(item), selected = IsSelected(item);
            const PainterState state(painter, rect);
            painter.fillRect(rect, selected ? Look().selection : Lighter(item->Color()));
            DrawFrame(painter, rect, selected ? Look().accent : Look().edge, selected ? 2 : 1);
            painter.setFont(Apply({.strikeOut = item->Cancelled()}, font()));
            const QString time = !item->AllDay() && HasRoomForTime(rect) ? TimeToShortString(shown.start) + ' ' : QString();
            // The title names the patient, the text the type of the visit.
            const QString &text = item->AllDay() || item->Kind() != pkAppointment || item->title.isEmpty() ? item->Text() : item->title;
            DrawLabel(painter, rect.adjusted(2, 0, -2, 0), time + text, timed ? Qt::AlignLeft : Qt::AlignHCenter);
        }
    }
}
