#include "modules/planner/controls/baseplanner.h"
#include "controls/dragobject.h"
#include "core/base/guarded.h"

namespace {
constexpr char itemsType[] = "application/x-zrk-planitems";
constexpr int slack = 5;        // pixels that a click may slip

TSPBasePlanner *DraggedPlanner(const QDropEvent *event)
{
    return event->mimeData()->hasFormat(itemsType) ? qobject_cast<TSPBasePlanner *>(event->source()) : nullptr;
}
}

bool TSPBasePlanner::event(QEvent *event)
{
    // Here, because Tab never reaches keyPressEvent.
    if (event->type() == QEvent::KeyPress && OnKeyDown && OnKeyDown(static_cast<QKeyEvent *>(event)))
        return true;
    if (event->type() == QEvent::FocusIn)
        emit OnEnter();
    if (event->type() == QEvent::FocusIn || event->type() == QEvent::FocusOut)
        InvalidateItems();
    return QAbstractScrollArea::event(event);
}

void TSPBasePlanner::keyPressEvent(QKeyEvent *event)
{
    if (!IsRead())
        return event->ignore();
    const auto key = Qt::Key(event->key());
    if (key == Qt::Key_Escape && std::exchange(resizing_, Edge::None) != Edge::None) {
        pressed_ = false;
        if (hot_)
            hot_->RestoreState();
    } else if (key >= Qt::Key_Home && key <= Qt::Key_PageDown && !(event->modifiers() & Qt::AltModifier)) {
        ClearSelectedItems();
        MoveFocus(key, event->modifiers() & Qt::ShiftModifier);
    } else if (event->matches(QKeySequence::Copy)) {
        emit OnCopy();
    } else if (event->matches(QKeySequence::Cut)) {
        emit OnCut();
    } else if (event->matches(QKeySequence::Paste)) {
        if (!event->isAutoRepeat())     // each paste is a booking
            emit OnPaste();
    } else {
        event->ignore();
    }
}

void TSPBasePlanner::wheelEvent(QWheelEvent *event)
{
    if (OnMouseWheel && OnMouseWheel(event))
        return;
    wheelRest_ += event->angleDelta().y();
    SetTopRow(std::max(0, topRow_ - wheelRest_ / QWheelEvent::DefaultDeltasPerStep));
    wheelRest_ %= QWheelEvent::DefaultDeltasPerStep;
}

bool TSPBasePlanner::MayChange(const TSPPlanItem *item) const
{
    return item && CanEdit() && item->Source() && !item->IsFixed() && !source_->IsForeign(item);
}

void TSPBasePlanner::mousePressEvent(QMouseEvent *event)
{
    setFocus(Qt::MouseFocusReason);
    const bool left = event->button() == Qt::LeftButton, shift = event->modifiers() & Qt::ShiftModifier;
    pressedAt_ = event->pos();
    pressed_ = left;
    moved_ = false;
    resizing_ = Edge::None;
    hot_ = ItemAt(pressedAt_);
    const QPoint cell = CellFromPoint(pressedAt_);
    if (TSPPlanItem *item = hot_) {
        if (const PlanItemPart part = HitPart(item, pressedAt_); left && MayChange(item) && part != hpNothing && part < hpGrip) {
            resizing_ = part <= hpTopEdge ? Edge::Start : Edge::End;
            item->SaveState();
        }
        const bool toggles = event->modifiers() & Qt::ControlModifier && resizing_ == Edge::None;
        QList<TSPPlanItem *> items = toggles || (shift && resizing_ == Edge::None) ? SelectedItems() : QList<TSPPlanItem *>();
        if (!items.contains(item))
            items << item;
        else if (toggles)
            items.removeOne(item);
        SetSelectedItems(items);
        FocusCell(cell.x(), cell.y());
    } else if (left) {
        ClearSelectedItems();
        if (IsValidCell(cell.x(), cell.y())) {
            focus_ = cell;
            if (!shift)
                anchor_ = cell;
            SetSelection(anchor_, focus_);
        }
    } else if (IsValidCell(cell.x(), cell.y()) && !(ShowsCellSelection() && IsCellSelected(cell.x(), cell.y()))) {
        // "Paste" in the menu books without a question: at the time that was pointed at, not at one chosen earlier.
        ClearSelectedItems();
        FocusCell(cell.x(), cell.y());
    }
    emit OnMouseDown(event->button(), pressedAt_);
}

void TSPBasePlanner::mouseMoveEvent(QMouseEvent *event)
{
    if (!pressed_ || !(event->buttons() & Qt::LeftButton))
        return Hover(event->pos());
    const QPoint way = event->pos() - pressedAt_, cell = CellFromPoint(event->pos());
    moved_ = moved_ || std::abs(way.x()) > slack || std::abs(way.y()) > slack;
    if (!moved_ || !IsValidCell(cell.x(), cell.y()))
        return;
    if (SelectedCount() == 0) {
        if (allowCellSelect) {
            focus_ = cell;
            SetSelection(anchor_, focus_);
        }
    } else if (MayChange(hot_)) {
        if (resizing_ != Edge::None)
            Resize(cell);
        else if (std::ranges::all_of(SelectedItems(), [this](const TSPPlanItem *item) { return MayChange(item); }))
            BeginDrag();
    }
}

void TSPBasePlanner::Hover(QPoint at)
{
    if (TSPPlanItem *item = ItemAt(at); hot_ != item) {
        hot_ = item;
        InvalidateItems();
    }
    constexpr Qt::CursorShape shapes[] = {Qt::ArrowCursor, Qt::SizeHorCursor, Qt::SizeVerCursor, Qt::SizeHorCursor, Qt::SizeVerCursor,
                                          Qt::SizeAllCursor, Qt::ArrowCursor};
    viewport()->setCursor(shapes[MayChange(hot_) ? HitPart(hot_, at) : hpNothing]);
}

void TSPBasePlanner::Resize(QPoint cell)
{
    const TSPPlannerResource *resource = GetCellResource(cell.x(), cell.y());
    if ((resource && resource->resourceID != hot_->ResourceID()) || (cell.y() == allDayRow) != (anchor_.y() == allDayRow))
        return;
    const double way = GetCellDates(cell.x(), cell.y()).start - GetCellDates(anchor_.x(), anchor_.y()).start;
    const DateTime start(hot_->StartTime().Value() + (resizing_ == Edge::Start ? way : 0));
    const DateTime end(hot_->EndTime().Value() + (resizing_ == Edge::End ? way : 0));
    if (start >= end || end > start.Day().AddDays(1))
        return;
    hot_->SetTimes(start, end);
    FocusCell(cell.x(), cell.y());
}

void TSPBasePlanner::mouseReleaseEvent(QMouseEvent *event)
{
    const bool left = event->button() == Qt::LeftButton, clicked = left && std::exchange(pressed_, false);
    const QPointer alive(this);
    if (left && std::exchange(resizing_, Edge::None) != Edge::None && moved_ && hot_)
        emit OnItemUpdated(this, hot_);
    if (alive && clicked)
        emit OnClick();
    if (alive)
        emit OnMouseUp(event->button(), event->pos());
}

void TSPBasePlanner::mouseDoubleClickEvent(QMouseEvent *event)
{
    mousePressEvent(event);
    pressed_ = false;
    resizing_ = Edge::None;
    if (event->button() == Qt::LeftButton && IsInItemArea(pressedAt_))
        emit OnDblClick();
}

// Dragging

void TSPBasePlanner::BeginDrag()
{
    pressed_ = false;
    auto *data = new QMimeData;
    data->setData(itemsType, {});
    auto *drag = new QDrag(this);
    drag->setMimeData(data);
    drag->exec(Qt::MoveAction);
}

std::optional<TSPBasePlanner::Target> TSPBasePlanner::TargetAt(TSPBasePlanner *from, QPoint at) const
{
    const QPoint cell = CellFromPoint(at);
    const QList<TSPPlanItem *> items = from->SelectedItems();
    const DateTime anchor = from->GetCellDates(from->anchor_.x(), from->anchor_.y()).end;
    if (!CanEdit() || items.isEmpty() || !IsValidCell(cell.x(), cell.y()) || anchor.IsEmpty())
        return {};
    Target target{from, GetCellDates(cell.x(), cell.y()).end - anchor};
    if (Grouped()) {
        const TSPPlanItem *first = items.first();
        if (std::ranges::any_of(items, [first](const TSPPlanItem *item) {
                return item->ResourceID() != first->ResourceID() || item->GetUnitID() != first->GetUnitID();
            }))
            return {};
        // Within its own column an appointment at another unit stays at that unit.
        const TSPPlannerResource *column = GetCellResource(cell.x(), cell.y());
        const bool stays = from == this && column == GetCellResource(anchor_.x(), anchor_.y());
        target.unit = stays ? first->GetUnitID() : column->unitID;
        target.key = stays ? first->ResourceID() : column->resourceID;
    }
    if (OnDragOver && !OnDragOver(from, nullptr, at))
        return {};
    return target;
}

void TSPBasePlanner::ShowTarget(const Target &target)
{
    if (std::exchange(target_, target) != target)
        BuildItems();
}

bool TSPBasePlanner::DragOver(TSPBasePlanner *from, QPoint at)
{
    const auto target = TargetAt(from, at);
    ShowTarget(target.value_or(Target()));
    return target.has_value();
}

void TSPBasePlanner::Drop(TSPBasePlanner *from, QPoint at)
{
    const auto target = TargetAt(from, at);
    ShowTarget({});
    if (!target)
        return;
    const TSPPlanItem *first = from->SelectedItem();
    const bool copies = from->source_ != source_
        || (copyOnDrop && Grouped() && first->ResourceID() != target->key && first->GetUnitID() != target->unit);
    QPointer<TSPPlanItem> last;
    {
        const TSPCustomSource::Update update(source_);
        for (TSPPlanItem *item : from->SelectedItems()) {
            last = copies ? source_->NewItem() : item;
            if (copies)
                last->Assign(*item);
            last->MoveBy(target->offset);
            if (Grouped()) {
                last->SetResourceID(target->key);
                last->SetUnitID(target->unit);
            }
        }
    }
    if (last && isSignalConnected(QMetaMethod::fromSignal(&TSPBasePlanner::OnItemUpdated)))
        emit OnItemUpdated(from, last);
    else if (last)
        last->Post();
}

void TSPBasePlanner::dragEnterEvent(QDragEnterEvent *event)
{
    event->setAccepted(DraggedPlanner(event) || TzvDragObject::FromMimeData(event->mimeData()));
}

void TSPBasePlanner::dragMoveEvent(QDragMoveEvent *event)
{
    const QPoint at = event->position().toPoint();
    const auto object = TzvDragObject::FromMimeData(event->mimeData());
    if (TSPBasePlanner *from = DraggedPlanner(event))
        event->setAccepted(DragOver(from, at));
    else
        event->setAccepted(object && OnDragOver && OnDragOver(nullptr, &*object, at));
}

void TSPBasePlanner::dragLeaveEvent(QDragLeaveEvent *) { ShowTarget({}); }

void TSPBasePlanner::dropEvent(QDropEvent *event)
{
    event->acceptProposedAction();
    // After the drag has let go of the mouse: what follows asks questions and opens frames.
    QTimer::singleShot(0, this, [this, from = QPointer(DraggedPlanner(event)), object = TzvDragObject::FromMimeData(event->mimeData()),
                                 at = event->position().toPoint()] {
        guarded(this, [&] {
            if (from)
                Drop(from, at);
            else if (object)
                emit OnDragDrop(*object, at);
        });
    });
}
