#include "modules/planner/controls/baseplanner.h"
#include "controls/paint.h"
#include "controls/style.h"
#include "core/base/dates.h"
#include "core/base/guarded.h"

namespace {
// The borders of so many parts; each takes its share of what is left.
QList<int> Share(int length, int parts)
{
    QList<int> borders{0};
    for (; parts > 0; --parts)
        borders << borders.last() + int(std::nearbyint(double(length - borders.last()) / parts));
    return borders;
}
}

TSPBasePlanner::TSPBasePlanner(QWidget *parent) : QAbstractScrollArea(parent), rowTops_{0, 1}
{
    setFocusPolicy(Qt::StrongFocus);
    setFrameShape(QFrame::NoFrame);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setAcceptDrops(true);
    viewport()->setMouseTracking(true);
}

void TSPBasePlanner::SetSource(TZVPlannerSource *source)
{
    if (source_)
        source_->disconnect(this);
    source_ = source;
    if (source)
        on(source, &TSPCustomSource::OnChange, this, [this] {
            if (!requesting_)
                SourceChanged();
            if (selected_.removeAll(nullptr))
                emit OnSelectionChanged();
        });
    ClearSelectedItems();
    LayoutChanged();
}

void TSPBasePlanner::SetResources(const QList<TSPPlannerResource> &resources)
{
    resources_ = resources;
    LayoutChanged();
}

int TSPBasePlanner::IndexOfResource(UnitID unit, int key) const
{
    const auto found = std::ranges::find_if(resources_, [&](const TSPPlannerResource &resource) { return resource.Is(unit, key); });
    return found == resources_.end() ? -1 : int(found - resources_.begin());
}

void TSPBasePlanner::SetGroupBy(TSPGroupBy groupBy)
{
    if (std::exchange(groupBy_, groupBy) != groupBy)
        LayoutChanged();
}

void TSPBasePlanner::SetWeekStart(TSPWeekStart start)
{
    if (std::exchange(weekStart_, start) != start)
        RequestData();
}

void TSPBasePlanner::SetFilter(int kinds)
{
    filter_ = kinds;
    SourceChanged();
}

void TSPBasePlanner::SetBackgroundColor(const QColor &color)
{
    backgroundColor_ = color;
    InvalidateItems();
}

void TSPBasePlanner::SetActive(bool active)
{
    active_ = active;
    InvalidateItems();
}

void TSPBasePlanner::SetOtherUnitShowGrayed(bool grayed)
{
    otherUnitShowGrayed_ = grayed;
    InvalidateItems();
}

QColor TSPBasePlanner::CellColor(const QColor &own) const
{
    return !active_ || resources_.isEmpty() ? Look().quiet : own.isValid() ? own : backgroundColor_;
}

void TSPBasePlanner::RequestAndShow(const std::function<void(const TSPPlannerResource &)> &request)
{
    // Also when the server fails: the columns must be those of the days that the header names.
    const auto show = qScopeGuard([this] { LayoutChanged(); });
    if (!source_ || requesting_)
        return;
    const QScopedValueRollback requesting(requesting_, true);
    const TSPCustomSource::Update update(source_);
    for (const TSPPlannerResource &resource : QList(resources_))
        request(resource);
}

bool TSPBasePlanner::IsRead() const
{
    const auto [first, last] = ShownDays();
    return !source_ || std::ranges::all_of(resources_, [&](const TSPPlannerResource &resource) { return HasLoaded(resource, first, last); });
}

bool TSPBasePlanner::IsItemVisible(const TSPPlanItem *item) const
{
    return filter_ & (item->AllDay() ? flAllDay : flNormal) && (filter_ & flPrivate || !item->Private());
}

QList<TSPBasePlanner::Shown> TSPBasePlanner::WithDragged(const QList<TSPPlanItem *> &items, DateTime from, DateTime to) const
{
    QList<Shown> shown;
    const auto add = [&](TSPPlanItem *item, UnitID unit, int key, double offset) {
        const DateTime start(item->StartTime().Value() + offset), end(item->EndTime().Value() + offset);
        if (start < to && (end > from || start == from) && IsItemVisible(item))
            shown << Shown{item, unit, key, offset};
    };
    const QList<TSPPlanItem *> dragged = target_.from ? target_.from->SelectedItems() : QList<TSPPlanItem *>();
    for (TSPPlanItem *item : items)
        if (!dragged.contains(item))
            add(item, item->GetUnitID(), item->ResourceID(), 0);
    for (TSPPlanItem *item : dragged)
        add(item, Grouped() ? target_.unit : item->GetUnitID(), Grouped() ? target_.key : item->ResourceID(), target_.offset);
    return shown;
}

QDate TSPBasePlanner::WeekStartOf(QDate day) const { return day.addDays(weekStart_ == wsMonday ? 1 - day.dayOfWeek() : -(day.dayOfWeek() % 7)); }

// Geometry

void TSPBasePlanner::CalcLayout()
{
    const int width = viewport()->width(), height = viewport()->height(), line = LineHeight() + 6;
    const int bar = timeBarChars_ ? std::max(56, CharWidth() * timeBarChars_ + 6) : 0;
    header_ = QRect(bar, 0, width - bar, headerRows_ * line);
    // However many all-day entries there are, the hours keep half of the room.
    subHeader_ = QRect(bar, header_.height(), width - bar, subHeaderRows_ ? std::min(subHeaderRows_ * line + 8, std::max(line, height / 2)) : 0);
    corner_ = QRect(0, 0, bar, header_.height() + subHeader_.height());
    timeBar_ = QRect(0, corner_.height(), bar, height - corner_.height());
    grid_ = QRect(bar, corner_.height(), width - bar, timeBar_.height());
    SpreadColumns(bar, width);
    rowTops_ = Share(fitRows_ ? grid_.height() : rowCount_ * line, rowCount_);
    SetTopRow(wantedTopRow_);
}

void TSPBasePlanner::SpreadColumns(int left, int right)
{
    const QList<int> borders = Share(right - left, ColumnCount());
    for (int col = 0; col < ColumnCount(); ++col) {
        columns_[col].left = left + borders[col];
        columns_[col].right = left + borders[col + 1];
    }
}

int TSPBasePlanner::VisibleRows() const { return fitRows_ ? rowCount_ : std::max(1, grid_.height() / (LineHeight() + 6)); }

void TSPBasePlanner::SetTopRow(int row)
{
    // The wish is kept: a planner that is not yet on the screen does not know how many rows it will have room for.
    wantedTopRow_ = row;
    const int most = std::max(0, rowCount_ - VisibleRows());
    topRow_ = std::clamp(row, 0, most);
    const QScopedValueRollback layingOut(layingOut_, true);
    verticalScrollBar()->setRange(0, most);
    verticalScrollBar()->setPageStep(VisibleRows());
    verticalScrollBar()->setValue(topRow_);
    InvalidateItems();
}

int TSPBasePlanner::RowTop(int row) const
{
    return grid_.top() + (fitRows_ ? rowTops_.value(row, grid_.height()) : (row - topRow_) * (LineHeight() + 6));
}

bool TSPBasePlanner::IsValidCell(int col, int row) const
{
    return col >= 0 && col < ColumnCount() && row >= (subHeaderRows_ ? allDayRow : 0) && row < rowCount_;
}

QPoint TSPBasePlanner::CellFromPoint(QPoint at) const
{
    const auto column = std::ranges::find_if(columns_, [&](const TSPPlannerColumn &c) { return c.left <= at.x() && at.x() < c.right; });
    if (column == columns_.end() || (!grid_.contains(at) && !subHeader_.contains(at)))
        return {-1, noRow};
    int row = subHeader_.contains(at) ? allDayRow : topRow_;
    while (row != allDayRow && row < rowCount_ && RowTop(row + 1) <= at.y())
        ++row;
    return {int(column - columns_.begin()), row};
}

QRect TSPBasePlanner::CellRect(int col, int row) const
{
    if (!IsValidCell(col, row))
        return {};
    const TSPPlannerColumn &column = columns_[col];
    const int top = row == allDayRow ? subHeader_.top() : RowTop(row), bottom = row == allDayRow ? grid_.top() : RowTop(row + 1);
    return {column.left, top, column.right - column.left, bottom - top};
}

DateTime TSPBasePlanner::DateAtPos(QPoint at) const
{
    const QPoint cell = CellFromPoint(at);
    return GetCellDates(cell.x(), cell.y()).start;
}

const TSPPlannerResource *TSPBasePlanner::ResourceAtPos(QPoint at) const
{
    const QPoint cell = CellFromPoint(at);
    return GetCellResource(cell.x(), cell.y());
}

TSPBasePlanner::ItemPlace TSPBasePlanner::GetItemRect(const TSPPlanItem *item, int col, int row) const
{
    const TSPDisplayItem *shown = IsValidCell(col, row) ? FindDisplayItem(item, col, row) : nullptr;
    return shown ? GetDisplayItemRect(*shown, col, row) : ItemPlace();
}

// Selection

const TSPPlannerResource *TSPBasePlanner::FocusCellResource() const
{
    return IsValidCell(FocusCol(), FocusRow()) ? GetCellResource(FocusCol(), FocusRow()) : nullptr;
}

int TSPBasePlanner::IndexOf(QPoint cell) const
{
    const int above = subHeaderRows_ ? 1 : 0;
    return selectionFlow_ == sfVertical ? cell.x() * (rowCount_ + above) + cell.y() + above : (cell.y() + above) * ColumnCount() + cell.x();
}

void TSPBasePlanner::SetSelection(QPoint start, QPoint end)
{
    if (IndexOf(end) < IndexOf(start))
        std::swap(start, end);
    selStart_ = start;
    selEnd_ = end;
    hasCellSelection_ = true;
    InvalidateItems();
    emit OnSelectionChanged();
}

void TSPBasePlanner::FocusCell(int col, int row)
{
    anchor_ = focus_ = {col, row};
    SetSelection(focus_, focus_);
}

bool TSPBasePlanner::IsCellSelected(int col, int row) const
{
    return IndexOf(selStart_) <= IndexOf({col, row}) && IndexOf({col, row}) <= IndexOf(selEnd_);
}

void TSPBasePlanner::ClearCellSelection()
{
    if (!std::exchange(hasCellSelection_, false))
        return;
    InvalidateItems();
    emit OnSelectionChanged();
}

void TSPBasePlanner::MoveFocus(Qt::Key key, bool extend)
{
    // The former place was counted in other rows or columns.
    if (!hasCellSelection_ || !IsValidCell(FocusCol(), FocusRow()))
        return FocusFirstCell();
    const int firstRow = subHeaderRows_ ? allDayRow : 0, lastRow = rowCount_ - 1, lastCol = ColumnCount() - 1, page = VisibleRows() - 1;
    const bool vertical = selectionFlow_ == sfVertical;
    QPoint cell = focus_;
    auto &col = cell.rx(), &row = cell.ry();
    switch (key) {
    case Qt::Key_Left:
        cell = col > 0 || vertical ? QPoint(col - 1, row) : QPoint(lastCol, row - 1);
        break;
    case Qt::Key_Right:
        cell = col < lastCol || vertical ? QPoint(col + 1, row) : QPoint(0, row + 1);
        break;
    case Qt::Key_Up:
        cell = row > firstRow || !vertical ? QPoint(col, row - 1) : QPoint(col - 1, lastRow);
        break;
    case Qt::Key_Down:
        cell = row < lastRow || !vertical ? QPoint(col, row + 1) : QPoint(col + 1, firstRow);
        break;
    case Qt::Key_PageUp:
        row = row == allDayRow ? row : std::max(0, row - page);
        break;
    case Qt::Key_PageDown:
        row = std::min(lastRow, row + page);
        break;
    default:
        cell = key == Qt::Key_Home ? QPoint(0, 0) : QPoint(lastCol, lastRow);
    }
    if (!IsValidCell(col, row))
        return;
    focus_ = cell;
    if (!extend)
        anchor_ = cell;
    SetSelection(anchor_, focus_);
    ShowColumn(col);
    if (row >= 0)
        SetTopRow(std::clamp(topRow_, row - VisibleRows() + 1, row));
}

QList<TSPPlanItem *> TSPBasePlanner::SelectedItems() const
{
    QList<TSPPlanItem *> items(selected_.begin(), selected_.end());
    items.removeAll(nullptr);
    return items;
}

bool TSPBasePlanner::IsSelected(const TSPPlanItem *item) const
{
    return item && std::ranges::any_of(selected_, [item](const TSPPlanItem *selected) { return selected == item; });
}

void TSPBasePlanner::SetSelectedItems(const QList<TSPPlanItem *> &items)
{
    if (items == SelectedItems())
        return;
    selected_ = {items.begin(), items.end()};
    InvalidateItems();
    emit OnSelectionChanged();
}

void TSPBasePlanner::ClearSelectedItems() { SetSelectedItems({}); }
bool TSPBasePlanner::SelectItem(TSPPlanItem *item) { return SelectItemAt(item, -1, noRow); }

// The editor has one for each participant.
bool TSPBasePlanner::SelectItemByID(const QString &id)
{
    return source_ && std::ranges::any_of(source_->Items(), [&](TSPPlanItem *item) { return item->id == id && SelectItem(item); });
}

bool TSPBasePlanner::SelectItemAt(TSPPlanItem *item, int col, int row)
{
    if (!FindDisplayItem(item, col, row))
        return false;
    if (!IsSelected(item))
        SetSelectedItems(SelectedItems() << item);
    return true;
}

// Hints and painting

QString TSPBasePlanner::TimeSpanText(const TSPPlanItem *item)
{
    if (item->AllDay())
        return DateToDisplayString(false, item->StartTime());
    const auto text = item->LastDay() == item->StartTime().Day() ? TimeToShortString : DateTimeToShortString;
    return text(item->StartTime()) + '-' + text(item->EndTime());
}

QString TSPBasePlanner::HintAt(QPoint at) const
{
    QString text;
    if (const TSPPlanItem *item = ItemAt(at)) {
        if (OnItemHint) {
            OnItemHint(item, text);
            return text;
        }
        text = TimeSpanText(item) + '\n' + item->title + '\n' + item->details;
        if (item->id == templateItemID)
            text += QString("\n%1 x %2").arg(item->SlotCount()).arg(item->SlotLength());
    } else if (const TSPPlannerResource *resource = ResourceAtPos(at); resource && CellFromPoint(at).y() == noRow) {
        if (OnHeaderHint)
            OnHeaderHint(*resource, text, DateAtPos(at));
        else
            text = resource->name + '\n' + DateToDisplayString(false, DateAtPos(at));
    }
    return text;
}

bool TSPBasePlanner::viewportEvent(QEvent *event)
{
    if (event->type() == QEvent::Leave && !pressed_) {
        hot_ = nullptr;
        InvalidateItems();
    }
    if ((dynamic_cast<QMouseEvent *>(event) || dynamic_cast<QDropEvent *>(event)) && !IsRead())         // nobody books or moves what he does not see
        return true;
    if (event->type() != QEvent::ToolTip)
        return QAbstractScrollArea::viewportEvent(event);
    const auto *help = static_cast<QHelpEvent *>(event);
    const QString text = pressed_ ? QString() : HintAt(help->pos()).trimmed();
    // It goes when the mouse moves on, or it would name one patient over the appointment of another.
    QToolTip::showText(help->globalPos(), text.isEmpty() ? text : HintText(text), viewport(), QRect(help->pos() - QPoint(3, 3), QSize(7, 7)));
    return true;
}

bool TSPBasePlanner::DoDrawItem(const TSPPlanItem *item, QPainter &painter, const ItemPlace &place) const
{
    return OnDrawItem && OnDrawItem(item, painter, place, IsSelected(item), item == hot_);
}

void TSPBasePlanner::changeEvent(QEvent *event)
{
    QAbstractScrollArea::changeEvent(event);
    if (event->type() == QEvent::FontChange)
        CalcLayout();
}

void TSPBasePlanner::resizeEvent(QResizeEvent *) { CalcLayout(); }

void TSPBasePlanner::scrollContentsBy(int, int)
{
    if (!layingOut_)
        SetTopRow(verticalScrollBar()->value());
}

void TSPBasePlanner::paintEvent(QPaintEvent *)
{
    QPainter painter(viewport());
    painter.fillRect(viewport()->rect(), Look().window);
    painter.setFont(font());
    painter.setPen(active_ && !resources_.isEmpty() ? Look().text : Look().quiet);
    if (source_)
        Paint(painter);
    if (IsRead() || requesting_)
        return;
    const QRect times = grid_ | subHeader_;             // what is taken must not look free
    painter.fillRect(times, Look().window);
    painter.setPen(Look().text);
    painter.drawText(times, Qt::AlignCenter, tr("This could not be read."));
}
