#include "modules/planner/controls/onedayplanner.h"
#include "controls/style.h"
#include "core/base/dates.h"
#include "modules/planner/controls/drawing.h"
#include "modules/planner/data/plannerutils.h"

namespace {
constexpr int workStart = 8 * 60, workEnd = 17 * 60;
}

TZVOneVerticalDayPlanner::TZVOneVerticalDayPlanner(QWidget *parent) : TSPBasePlanner(parent)
{
    fitRows_ = true;
    headerRows_ = 0;
    selectionFlow_ = sfHorizontal;
    allowItemEdit = false;
    setMinimumHeight(40);
    CalcLayout();
}

void TZVOneVerticalDayPlanner::SetDate(DateTime date)
{
    if (date.IsEmpty() || std::exchange(date_, date.Day()) == date.Day())
        return;
    ClearCellSelection();               // a time that was chosen on the former day
    RequestData();
}

void TZVOneVerticalDayPlanner::SetTimeScale(TSPTimeScale scale)
{
    timeScale_ = scale;
    CalcLayout();
    horizontalScrollBar()->setValue(workStart / MinutesOf(timeScale_));
}

void TZVOneVerticalDayPlanner::SetFitRows(bool fit)
{
    fit_ = fit;
    setHorizontalScrollBarPolicy(fit ? Qt::ScrollBarAlwaysOff : Qt::ScrollBarAsNeeded);
    SetTimeScale(timeScale_);
}

void TZVOneVerticalDayPlanner::RequestData()
{
    RequestAndShow([this](const TSPPlannerResource &resource) {
        source_->RequestResourceRange(resource, date_, date_);
        source_->RequestTemplates(resource, false, date_, date_);
    });
}

void TZVOneVerticalDayPlanner::FocusFirstCell() { FocusCell(workStart / MinutesOf(timeScale_), 0); }

void TZVOneVerticalDayPlanner::CalcLayout()
{
    TSPBasePlanner::CalcLayout();
    const int width = std::max(1, viewport()->width()), above = viewport()->height() - 2 * LineHeight();
    header_ = QRect(0, 0, width, above > 21 + LineHeight() ? LineHeight() + 3 : 0);
    grid_ = QRect(0, header_.height(), width, above - header_.height());
    timeBar_ = QRect(0, above, width, 2 * LineHeight());
    if (fit_)
        for (timeScale_ = ts5Minutes; timeScale_ < ts1Hour && 72000 / width / MinutesOf(timeScale_) >= 5;)
            timeScale_ = TSPTimeScale(timeScale_ + 1);
    const int count = 24 * 60 / MinutesOf(timeScale_), fixed = 2 * CharWidth() + 6;
    if (count != ColumnCount()) {
        columns_.resize(count);
        ClearCellSelection();
    }
    horizontalScrollBar()->setRange(0, fit_ ? 0 : std::max(0, count - width / fixed));
    horizontalScrollBar()->setPageStep(width / fixed);
    const int left = -horizontalScrollBar()->value() * fixed;
    SpreadColumns(left, fit_ ? width : left + ColumnCount() * fixed);
    BuildItems();
}

void TZVOneVerticalDayPlanner::BuildItems()
{
    items_ = stripe_ = {date_, MinutesOf(timeScale_)};
    if (source_ && !resources_.isEmpty()) {
        const TSPPlannerResource &resource = resources_.first();
        for (const Shown &shown : WithDragged(source_->Items(), date_, date_.AddDays(1)))
            if (shown.key == resource.resourceID && (!shown.item->AllDay() || shown.unit != resource.unitID))
                items_.Add(shown.item, 0, shown.unit != resource.unitID);
        for (const Shown &shown : WithDragged(source_->TemplateItems(), date_, date_.AddDays(1)))
            if (resource.Is(shown.unit, shown.key))
                stripe_.Add(shown.item);
    }
    items_.Arrange();
    stripe_.Arrange();
    InvalidateItems();
}

TSPBasePlanner::CellDates TZVOneVerticalDayPlanner::GetCellDates(int col, int) const
{
    const int step = MinutesOf(timeScale_);
    return IsValidCell(col, 0) ? CellDates{date_.AddMinutes(col * step), date_.AddMinutes((col + 1) * step)} : CellDates();
}

const TSPPlannerResource *TZVOneVerticalDayPlanner::GetCellResource(int, int row) const
{
    return row == 0 && !resources_.isEmpty() ? &resources_.first() : nullptr;
}

int TZVOneVerticalDayPlanner::XOf(DateTime time) const
{
    const double steps = std::clamp(time - date_, 0.0, 1.0) * ColumnCount();
    const int col = std::min(int(steps + 1e-6), ColumnCount() - 1);
    return columns_[col].left + qRound((steps - col) * (columns_[col].right - columns_[col].left));
}

TSPBasePlanner::ItemPlace TZVOneVerticalDayPlanner::GetDisplayItemRect(const TSPDisplayItem &shown, int, int) const
{
    const int left = XOf(shown.start), width = std::max(3, XOf(shown.end) - left);
    const int lane = (grid_.height() - StripeHeight() - 2) / std::max(1, shown.laneCount);
    const bool slot = shown.item && shown.item->id == templateItemID;
    return {slot ? QRect(left, grid_.bottom() + 1 - StripeHeight(), width, StripeHeight())
                 : QRect(left, grid_.top() + 2 + lane * shown.lane, width, lane * std::max(1, shown.laneEnd - shown.lane) - 3),
            shown.firstRow < 0, shown.lastRow >= ColumnCount()};
}

TSPPlanItem *TZVOneVerticalDayPlanner::ItemAt(QPoint at) const
{
    for (const TSPDisplayItems *list : {&items_, &stripe_})
        for (const TSPDisplayItem &shown : list->items)
            if (shown.item && GetDisplayItemRect(shown, 0, 0).rect.contains(at))
                return shown.item;
    return nullptr;
}

void TZVOneVerticalDayPlanner::PaintTimeBar(QPainter &painter) const
{
    const int step = MinutesOf(timeScale_);
    for (int col = 0; col < ColumnCount(); ++col) {
        const bool hour = col * step % 60 == 0;
        painter.fillRect(columns_[col].left - 1, timeBar_.top(), 1, hour ? timeBar_.height() / 2 : 3, Look().edge);
        if (hour)
            painter.drawText(columns_[col].left + 2, timeBar_.top() + LineHeight(),
                             QLocale().toString(MakeTime(0, col * step), step == 60 && !Uses24HourClock() ? "hhap" : "HH"));
    }
}

void TZVOneVerticalDayPlanner::Paint(QPainter &painter)
{
    PaintTimeBar(painter);
    if (!header_.isEmpty())
        DrawLabel(painter, header_.adjusted(4, 0, 0, 0), resources_.value(0).name + "   " + DateToDisplayString(false, date_), Qt::AlignLeft);

    const PainterState state(painter, grid_);
    const QColor color = CellColor({});
    const int step = MinutesOf(timeScale_), height = grid_.height() - StripeHeight();
    painter.fillRect(grid_, Look().base);
    for (int col = 0; col < ColumnCount(); ++col) {
        const QRect cell(columns_[col].left, grid_.top(), columns_[col].right - columns_[col].left, height);
        const bool selected = ShowsCellSelection() && IsCellSelected(col, 0);
        painter.fillRect(cell, selected ? Look().selection : DayCellColor(color, col * step >= workStart && col * step < workEnd));
        painter.fillRect(cell.right(), cell.top(), 1, height, TimeCellColor(color, (col + 1) * step % 60 == 0));
    }
    for (const TSPDisplayItem &shown : std::as_const(items_.items)) {
        const TSPPlanItem *item = shown.item;
        const ItemPlace place = GetDisplayItemRect(shown, 0, 0);
        if (!item || DoDrawItem(item, painter, place))
            continue;
        DrawShadow(painter, place.rect);
        const PainterState inside(painter, place.rect);
        painter.fillRect(place.rect, Lighter(shown.otherUnit ? QColor(Qt::darkGray) : item->Color()));
        DrawItemIcons(painter, {place.rect.left() + 1, place.rect.top() + 1, std::min(18, place.rect.width()), place.rect.height()},
                      source_->images, item->icons);
        DrawFrame(painter, place.rect, IsSelected(item) ? Look().accent : Look().edge, IsSelected(item) ? 2 : 1);
    }
    if (date_ == Today())
        painter.fillRect(XOf(Now()), grid_.top(), 2, height, Look().warning);
    const double pixelsPerMinute = (columns_.last().right - columns_.first().left) / (24 * 60.0);
    for (const TSPDisplayItem &shown : std::as_const(stripe_.items))
        if (shown.item && StripeHeight())
            DrawSlotBlock(painter, GetDisplayItemRect(shown, 0, 0).rect, *shown.item, Qt::Horizontal, pixelsPerMinute);
}
