#include "modules/planner/controls/dayplanner.h"
#include "controls/style.h"
#include "modules/planner/controls/drawing.h"
#include "modules/planner/data/plannerutils.h"

namespace {
void FadeToGrey(QPainter &painter, const QRect &rect, const QColor &from)
{
    QLinearGradient gradient(rect.topLeft(), rect.topRight());
    gradient.setColorAt(0, from);
    gradient.setColorAt(1, Lighter(Qt::darkGray));
    painter.fillRect(rect, gradient);
}
}

void TSPDayPlanner::Paint(QPainter &painter)
{
    PaintHeader(painter);
    PaintSubHeader(painter);
    PaintTimeBar(painter);
    const PainterState state(painter, grid_);
    for (int col = 0; col < ColumnCount(); ++col)
        PaintColumn(painter, col);
}

void TSPDayPlanner::PaintHeader(QPainter &painter) const
{
    const bool byDate = Grouped() && GroupBy() == grDate;
    const int line = LineHeight() + 6, perGroup = byDate ? Groups() : dayCount_;
    const int letters = header_.width() / ColumnCount() * (byDate ? perGroup : 1) / std::max(1, CharWidth());
    const char *const format = letters >= 37 ? "dddd dd MMMM" : letters >= 25 ? "ddd dd MMMM" : letters >= 8 ? "ddd d" : "d";
    const auto draw = [&](int col, QRect box, bool date) {
        DrawLine(painter, {box.right(), box.top(), 1, box.height()});
        DrawLine(painter, {box.left(), box.bottom(), box.width(), 1});
        box.adjust(2, 0, -3, 0);
        DrawLabel(painter, box, date ? QLocale().toString(timed_[col].origin.ToQDate(), format)
                                     : resources_[GroupOf(col)].HeaderTitle(painter.fontMetrics(), box.width(), resources_));
    };
    for (int col = 0; col < ColumnCount(); ++col) {
        const TSPPlannerColumn &column = columns_[col];
        QRect box(column.left, header_.height() - line, column.right - column.left, line);
        const TSPPlannerResource *resource = GetCellResource(col, 0);
        if (showMode_ == smNormal && resource && source_->IsDayOverridden(*resource, timed_[col].origin)) {
            DrawLine(painter, {box.left(), box.bottom(), box.width(), 1});
            box.setLeft(box.left() + DrawItemIcons(painter, box.adjusted(2, 4, 0, 0), source_->images, {piOverride}));
        }
        draw(col, box, !byDate);
        if (Grouped() && col % perGroup == 0) {
            const PainterState state(painter, header_);
            painter.setFont(Apply({.bold = true}, font()));
            draw(col, {column.left, 0, columns_[col + perGroup - 1].right - column.left, line}, byDate);
        }
    }
}

void TSPDayPlanner::PaintSubHeader(QPainter &painter) const
{
    if (subHeader_.isEmpty())
        return;
    const PainterState state(painter, subHeader_);
    painter.fillRect(subHeader_, Look().tabGround);
    for (int col = 0; col < ColumnCount(); ++col) {
        const QRect cell = CellRect(col, allDayRow);
        if (ShowsCellSelection() && SelStart().y() == allDayRow && col >= SelStart().x() && col <= SelEnd().x()) {
            painter.fillRect(cell, Look().selection);
            DrawFrame(painter, cell, hasFocus() ? Look().accent : Look().edge);
        }
        painter.fillRect(cell.right(), cell.top(), 1, cell.height(), Look().edge);
    }
    painter.fillRect(subHeader_.left(), subHeader_.bottom(), subHeader_.width(), 1, Look().edge);
    for (int col = 0; col < ColumnCount(); ++col) {
        if (DayOf(col) > 0 && (GroupBy() != grDate || Groups() == 1))
            continue;
        for (const TSPDisplayItem &shown : allDay_[GroupOf(col)].items) {
            const TSPPlanItem *item = shown.item;
            const ItemPlace place = GetDisplayItemRect(shown, col, allDayRow);
            if (!item || place.rect.isEmpty() || DoDrawItem(item, painter, place))
                continue;
            const bool foreign = source_->IsForeign(item);
            const QColor fill = foreign || item->ContentHidden() ? Lighter(Qt::darkGray) : Lighter(item->Color(), 0);
            const PainterState inside(painter, place.rect);
            painter.fillRect(place.rect, fill);
            if (shown.otherUnit && otherUnitShowGrayed_)
                FadeToGrey(painter, place.rect, fill);
            const int icons = DrawItemIcons(painter, place.rect.adjusted(3, 3, 0, 0), source_->images, shown.otherUnit ? otherIcons_ : item->icons);
            painter.setFont(Apply({.strikeOut = item->Cancelled()}, font()));
            if (!foreign && !shown.otherUnit)
                DrawLabel(painter, place.rect.adjusted(icons + 3, 0, -2, 0), item->Text() + "  " + item->title, Qt::AlignLeft);
            if (item == HotItem())
                DrawGlow(painter, place.rect);
            DrawFrame(painter, place.rect, IsSelected(item) ? Look().accent : Look().edge, IsSelected(item) ? 2 : 1);
        }
    }
}

void TSPDayPlanner::PaintTimeBar(QPainter &painter) const
{
    DrawLine(painter, {corner_.right(), 0, 1, viewport()->height()});
    if (corner_.height() > 40) {
        const int line = std::min(corner_.height() / 2, LineHeight() + 6);
        DrawLabel(painter, {0, 0, corner_.width(), line}, QLocale().toString(date_.ToQDate(), "MMM yyyy"));
        DrawLabel(painter, {0, line, corner_.width(), line}, tr("week") + ':' + QString::number(date_.ToQDate().weekNumber()));
    }
    const PainterState state(painter, timeBar_);
    const int step = MinutesOf(timeScale_), perHour = 60 / step, minutesWidth = 4 * CharWidth(), right = timeBar_.right();
    const int lastRow = std::min(rowCount_ - 1, TopRow() + VisibleRows());
    const bool whole = Uses24HourClock();
    QFont large = font();
    large.setPointSizeF(large.pointSizeF() * 1.7);
    for (int row = TopRow(); row <= lastRow; ++row) {
        const QTime time = MakeTime(0, row * step);
        const QRect box(0, RowTop(row), right - 4, LineHeight() + 6);
        const int tick = (row + 1) % perHour == 0 ? right - CharWidth() : minutesWidth;
        DrawLine(painter, {right - tick, box.bottom(), tick, 1});
        painter.setFont(font());
        DrawLabel(painter, box, QLocale().toString(time, perHour > 1 ? "mm" : whole ? "HH:mm" : "hhap"), Qt::AlignRight);
        if (perHour == 1 || (row % perHour != 0 && row != TopRow()))
            continue;
        const QRect hour(2, box.top(), right - minutesWidth - 2, std::min(2, perHour - row % perHour) * box.height());
        const QString text = QLocale().toString(time, whole ? "HH" : "hhap");
        if (whole)
            painter.setFont(large);
        painter.drawText(hour, Qt::AlignCenter, text);
    }
    const auto anyItem = [this](const auto &test) {
        return std::ranges::any_of(timed_, [&](const TSPDisplayItems &list) { return std::ranges::any_of(list.items, test); });
    };
    if (anyItem([this](const TSPDisplayItem &shown) { return shown.firstRow < TopRow(); }))
        DrawMoreMark(painter, {2, timeBar_.top() + 2, 10, 6}, true);
    if (anyItem([this](const TSPDisplayItem &shown) { return shown.lastRow >= TopRow() + VisibleRows(); }))
        DrawMoreMark(painter, {2, timeBar_.bottom() - 7, 10, 6});
}

void TSPDayPlanner::PaintColumn(QPainter &painter, int col) const
{
    const TSPPlannerColumn &column = columns_[col];
    const int step = MinutesOf(timeScale_), height = LineHeight() + 6, stripe = showMode_ <= smAppointment ? StripeWidth() : 0;
    const int left = column.left + stripe, width = column.right - left, lastRow = std::min(rowCount_ - 1, TopRow() + VisibleRows());
    const QColor color = CellColor(column.backColor);
    const int firstLight = RowOf(activeStart_), lastLight = (activeEnd_.msecsSinceStartOfDay() / 60000 + step - 1) / step - 1;
    const bool selects = ShowsCellSelection();
    QRect selection;
    for (int row = TopRow(); row <= lastRow; ++row) {
        const QRect cell(left, RowTop(row), width, height);
        const bool selected = selects && IsCellSelected(col, row);
        painter.fillRect(cell, selected ? Look().selection : DayCellColor(color, row >= firstLight && row <= lastLight));
        painter.fillRect(left, cell.bottom(), width, 1, TimeCellColor(color, (row + 1) * step % 60 == 0));
        if (selected)
            selection |= cell;
    }
    if (!selection.isEmpty() && hasFocus())
        DrawFrame(painter, selection.adjusted(1, 0, -1, 0), Look().accent);
    const int bottom = RowTop(lastRow + 1) - grid_.top();
    if (stripe) {
        painter.fillRect(column.left, grid_.top(), stripe, bottom, Look().base);
        DrawLine(painter, {left, grid_.top(), 1, bottom});
    }
    const bool endsGroup = Groups() > 1 && (col + 1) % (GroupBy() == grDate ? Groups() : dayCount_) == 0 && col + 1 < ColumnCount();
    painter.fillRect(column.right - 1 - endsGroup, grid_.top(), 1 + endsGroup, bottom, endsGroup ? Look().text : Look().edge);

    const auto inSight = [&](const TSPDisplayItem &shown) { return shown.item && shown.lastRow >= TopRow() && shown.firstRow <= lastRow; };
    if (showMode_ == smNormal && stripe)
        for (const TSPDisplayItem &shown : templates_[col].items)
            if (inSight(shown)) {
                const QRect body = BodyOf(shown, GetDisplayItemRect(shown, col, 0));
                DrawSlotBlock(painter, {column.left, body.top(), stripe + 1, body.height()}, *shown.item, Qt::Vertical, double(height) / step);
            }
    for (const TSPDisplayItem &shown : timed_[col].items)
        if (inSight(shown))
            if (const ItemPlace place = GetDisplayItemRect(shown, col, 0); !DoDrawItem(shown.item, painter, place))
                PaintItem(painter, shown, BodyOf(shown, place));
}

void TSPDayPlanner::PaintItem(QPainter &painter, const TSPDisplayItem &shown, const QRect &body) const
{
    const TSPPlanItem *item = shown.item;
    const int height = LineHeight() + 6;
    if (showMode_ == smNormal && !shown.otherUnit)
        DrawShadow(painter, body);
    const PainterState state(painter, body);
    if (source_->IsForeign(item)) {
        painter.fillRect(body, Lighter(Qt::darkGray));
    } else if (showMode_ > smAppointment) {
        DrawSlotBlock(painter, body, *item, Qt::Vertical, double(height) / MinutesOf(timeScale_));
        const QString text = QString("%1 %2X%3").arg(item->Text()).arg(item->SlotCount()).arg(item->SlotLength());
        // A type may have any colour; its name must be readable on all.
        painter.setBackground(Lighter(item->Color(), 2));
        painter.setBackgroundMode(Qt::OpaqueMode);
        painter.drawText(body.adjusted(4, 2, -2, 0), Qt::TextWordWrap, text);
    } else {
        const bool grey = shown.otherUnit && otherUnitShowGrayed_;
        const QColor fill = Lighter(grey ? QColor(Qt::darkGray) : item->Color());
        const QRect band(body.topLeft(), QSize(body.width(), std::min(height, body.height())));
        painter.fillRect(body, fill);
        if (grey)
            FadeToGrey(painter, band, Lighter(fill));
        else if (!item->ContentHidden())
            painter.fillRect(band, Lighter(fill, band == body ? 0 : 1));
        if (body.width() > CharWidth() + 5)     // on a crowded day, texts that nobody can see are not laid out
            PaintTexts(painter, shown, body);
    }
    if (item == HotItem())
        DrawGlow(painter, body);
    DrawFrame(painter, body, IsSelected(item) ? Look().accent : Look().edge, IsSelected(item) ? 2 : 1);
}

void TSPDayPlanner::PaintTexts(QPainter &painter, const TSPDisplayItem &shown, const QRect &body) const
{
    const TSPPlanItem *item = shown.item;
    const int height = LineHeight() + 6, first = std::clamp(body.height(), LineHeight() - 4, height);
    const bool grey = shown.otherUnit && otherUnitShowGrayed_, low = body.height() + 4 < 2 * height;
    QString title = grey ? item->GetDisplayText() : item->title, details = grey ? tr("Appointment on other unit") : item->details;
    if (grey && low)
        title += ",  " + std::exchange(details, {});

    QRect line(body.left() + 3, body.top(), body.width() - 5, first);
    if (showMode_ == smNormal) {
        // In a narrow column the name matters more than the last of its marks.
        const QList<int> icons = (shown.otherUnit ? otherIcons_ : item->icons).mid(0, std::max(1, line.width() / 48));
        line.setLeft(line.left() + DrawItemIcons(painter, line.adjusted(0, (first - 16) / 2, 0, 0), source_->images, icons));
    }
    painter.setFont(Apply({.bold = true, .strikeOut = item->Cancelled()}, font()));
    DrawLabel(painter, line, title, Qt::AlignLeft);
    line.setLeft(line.left() + painter.fontMetrics().horizontalAdvance(title + "  "));
    if (details.isEmpty())
        return;
    painter.setFont(Apply({.strikeOut = item->Cancelled()}, font()));
    if (low) {
        if (line.width() > 20)
            DrawLabel(painter, line, details, Qt::AlignLeft);
        return;
    }
    const QRect rest = body.adjusted(4, height, -2, -1);
    QRect needed;
    painter.drawText(rest, Qt::TextWordWrap, details, &needed);
    if (needed.height() > rest.height())
        DrawMoreMark(painter, {body.right() - 12, body.bottom() - 8, 10, 6});
}
