#include "shell/overviews/designpanel.h"
#include "controls/style.h"
#include "shell/overviews/overviewpanel.h"

namespace {
constexpr int handle = 7, half = handle / 2;
constexpr QPoint sides[] = {{-1, -1}, {-1, 0}, {-1, 1}, {0, 1}, {1, 1}, {1, 0}, {1, -1}, {0, -1}};
}

TDesignPanel::TDesignPanel(QWidget *parent) : QWidget(parent)
{
    setObjectName("DesignPanel");
    setAutoFillBackground(true);
    setMouseTracking(true);
}

void TDesignPanel::SetGrid(int grid)
{
    grid_ = grid;
    update();
}

int TDesignPanel::Snapped(int value) const
{
    return grid_ * int(std::nearbyint(value / double(grid_)));
}

void TDesignPanel::FitToPanels()
{
    QRect used;
    for (const TZVPanel *const panel : findChildren<TZVPanel *>(Qt::FindDirectChildrenOnly))
        used |= panel->geometry();
    setMinimumSize(used.right() + 2 * grid_, used.bottom() + 2 * grid_);
}

void TDesignPanel::paintEvent(QPaintEvent *event)
{
    QPainter painter(this);
    painter.setPen(Look().edge);
    const QRect &part = event->rect();
    for (int y = std::max(1, part.top() / grid_) * grid_; y <= part.bottom(); y += grid_)
        for (int x = std::max(1, part.left() / grid_) * grid_; x <= part.right(); x += grid_)
            painter.drawPoint(x, y);
}

void TDesignPanel::mousePressEvent(QMouseEvent *event)
{
    emit Pressed(event->pos());
}

void TDesignPanel::mouseMoveEvent(QMouseEvent *event)
{
    emit MouseAt(event->pos());
}

TZVDesignComponent::TZVDesignComponent(TDesignPanel *area) : QWidget(area), area_(*area)
{
    setMouseTracking(true);
    hide();
}

void TZVDesignComponent::Watch(TZVPanel *panel)
{
    panel->installEventFilter(this);
}

void TZVDesignComponent::SetPanel(TZVPanel *panel)
{
    panel_ = panel;
    from_.reset();
    setVisible(panel);
    if (panel)
        Follow();
}

TZVPanel *TZVDesignComponent::GetPanel() const
{
    return static_cast<TZVPanel *>(panel_.get());
}

QRect TZVDesignComponent::Handle(QPoint side) const
{
    const QRect frame = rect().adjusted(half, half, -half, -half);
    const QPoint centre(side.x() < 0 ? frame.left() : side.x() ? frame.right() : frame.center().x(), side.y() < 0 ? frame.top() : side.y() ? frame.bottom() : frame.center().y());
    return {centre - QPoint(half, half), QSize(handle, handle)};
}

std::optional<QPoint> TZVDesignComponent::HandleAt(QPoint at) const
{
    for (const QPoint side : sides)
        if (Handle(side).contains(at))
            return side;
    return {};
}

// Only the frame and its handles are there for the mouse; the panel inside gets its own clicks.
void TZVDesignComponent::Follow()
{
    setGeometry(panel_->geometry().adjusted(-half, -half, half, half));
    QRegion frame = QRegion(rect()).subtracted(rect().adjusted(handle, handle, -handle, -handle));
    for (const QPoint side : sides)
        frame += Handle(side);
    setMask(frame);
    raise();
    update();
}

void TZVDesignComponent::Place(const QRect &place)
{
    const QPoint outermost = GetPanel()->Outermost();
    if (place.left() >= outermost.x() && place.top() >= outermost.y() && place.width() >= panel_->minimumWidth() && place.height() >= panel_->minimumHeight())
        panel_->setGeometry(place);
}

void TZVDesignComponent::MoveBy(QPoint offset)
{
    const QPoint outermost = GetPanel()->Outermost();
    const QPoint to = before_.topLeft() + QPoint(area_.Snapped(offset.x()), area_.Snapped(offset.y()));
    panel_->move(std::max(to.x(), outermost.x()), std::max(to.y(), outermost.y()));
}

void TZVDesignComponent::Finish()
{
    from_.reset();
    area_.FitToPanels();
    if (panel_ && panel_->geometry() != before_)
        emit OnResized();
}

bool TZVDesignComponent::MoveByKey(const QKeyEvent &key)
{
    const int step = area_.GetGrid();
    const QPoint offset = key.key() == Qt::Key_Left ? QPoint(-step, 0) : key.key() == Qt::Key_Right ? QPoint(step, 0)
                        : key.key() == Qt::Key_Up ? QPoint(0, -step) : key.key() == Qt::Key_Down ? QPoint(0, step) : QPoint();
    if (offset.isNull())
        return false;
    before_ = panel_->geometry();
    Place(key.modifiers() & Qt::ShiftModifier ? before_.adjusted(0, 0, offset.x(), offset.y()) : before_.translated(offset));
    Finish();
    return true;
}

bool TZVDesignComponent::eventFilter(QObject *object, QEvent *event)
{
    auto *const panel = static_cast<TZVPanel *>(object);
    auto *const mouse = static_cast<QMouseEvent *>(event);
    switch (event->type()) {
    case QEvent::FocusIn:
        emit Selected(panel);
        return false;
    case QEvent::MouseButtonPress:
        if (!panel->hasFocus())
            panel->setFocus();
        emit Selected(panel);
        if (panel_ == panel && mouse->button() == Qt::LeftButton && mouse->pos().y() < TZVPanel::headHeight) {
            from_ = mouse->globalPosition().toPoint();
            before_ = panel->geometry();
        }
        return false;
    case QEvent::MouseMove:
        if (!from_ || panel_ != panel)
            return false;
        MoveBy(mouse->globalPosition().toPoint() - *from_);
        return true;
    case QEvent::MouseButtonRelease:
        if (from_ && panel_ == panel)
            Finish();
        return false;
    case QEvent::KeyPress: return panel_ == panel && MoveByKey(*static_cast<QKeyEvent *>(event));
    case QEvent::Move:
    case QEvent::Resize:
        if (panel_ == panel)
            Follow();
        return false;
    default: return false;
    }
}

void TZVDesignComponent::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.setPen(QPen(Look().accent, 1, Qt::DashLine));
    painter.drawRect(rect().adjusted(half, half, -half - 1, -half - 1));
    for (const QPoint side : sides)
        painter.fillRect(Handle(side), Look().accent);
}

void TZVDesignComponent::mousePressEvent(QMouseEvent *event)
{
    const std::optional<QPoint> side = HandleAt(event->pos());
    if (!side || event->button() != Qt::LeftButton)
        return;
    side_ = *side;
    from_ = event->globalPosition().toPoint();
    before_ = panel_->geometry();
}

void TZVDesignComponent::mouseMoveEvent(QMouseEvent *event)
{
    if (!from_) {
        const QPoint side = HandleAt(event->pos()).value_or(QPoint());
        setCursor(side.isNull() ? Qt::ArrowCursor : !side.y() ? Qt::SizeHorCursor : !side.x() ? Qt::SizeVerCursor
                                : side.x() == side.y() ? Qt::SizeFDiagCursor : Qt::SizeBDiagCursor);
        return;
    }
    const QPoint to = area_.mapFromGlobal(event->globalPosition().toPoint()), at(area_.Snapped(to.x()), area_.Snapped(to.y()));
    QRect place = before_;
    if (side_.x())
        side_.x() < 0 ? place.setLeft(at.x()) : place.setWidth(at.x() - place.x());
    if (side_.y())
        side_.y() < 0 ? place.setTop(at.y()) : place.setHeight(at.y() - place.y());
    Place(place);
    QToolTip::showText(event->globalPosition().toPoint() + QPoint(10, 10), QString("%1 x %2").arg(panel_->height()).arg(panel_->width()), this);
}

void TZVDesignComponent::mouseReleaseEvent(QMouseEvent *)
{
    if (!from_)
        return;
    QToolTip::hideText();
    Finish();
}

#include "moc_designpanel.cpp"
