#include "modules/drawing_dictation/drawing/drawtracker.h"
#include "modules/drawing_dictation/drawing/drawpictures.h"

namespace {
using Graphic = TDrawGraphic;
using Tracker = TDrawTracker;

// The bounds before it is turned.
QRectF UprightBox(const Graphic &graphic)
{
    return graphic.rotation ? QRectF(graphic.startPoint, graphic.endPoint).normalized() : graphic.TrackedPath().boundingRect();
}

QPointF HandlePosition(int handle, const QRectF &box)
{
    constexpr QPointF shares[] = {{0, 0}, {.5, 0}, {1, 0}, {1, .5}, {1, 1}, {.5, 1}, {0, 1}, {0, .5}};
    return box.topLeft() + QPointF(shares[handle].x() * box.width(), shares[handle].y() * box.height());
}

QMap<int, QPointF> Handles(const Graphic &graphic)
{
    if (graphic.shapeKind == Graphic::Line)
        return {{Tracker::TopLeft, graphic.startPoint}, {Tracker::BottomRight, graphic.endPoint}};
    QMap<int, QPointF> handles;
    const QRectF box = UprightBox(graphic);
    for (int handle = Tracker::TopLeft; handle <= Tracker::Left && graphic.shapeKind < Graphic::Line; ++handle)
        handles[handle] = TurnAbout(box.center(), graphic.rotation).map(HandlePosition(handle, box));
    return handles;
}

QRectF HandleBox(QPointF place)
{
    return {place - QPointF(3, 3), QSizeF(6, 6)};
}

QTransform ScaleAbout(QPointF fixed, double x, double y)
{
    return QTransform::fromTranslate(fixed.x(), fixed.y()).scale(x, y).translate(-fixed.x(), -fixed.y());
}
}

int TDrawTracker::HitTest(TDrawGraphic &graphic, QPointF point) const
{
    if (graphic.shapeKind > Graphic::Line)
        return graphic.HitTest(point) ? Body : Nothing;
    const QMap<int, QPointF> handles = Handles(graphic);
    for (auto handle = handles.begin(); handle != handles.end() && !readOnly_; ++handle)
        if (HandleBox(*handle).contains(point))
            return handle.key();
    return graphic.path.boundingRect().adjusted(-3, -3, 3, 3).contains(point) || graphic.HitTest(point) ? Body : Nothing;
}

QCursor TDrawTracker::CursorFor(int handle) const
{
    constexpr Qt::CursorShape sizing[] = {Qt::SizeFDiagCursor, Qt::SizeVerCursor, Qt::SizeBDiagCursor, Qt::SizeHorCursor};
    return handle <= Left ? QCursor(sizing[handle % 4]) : CursorOf(handle == Nothing ? crDrawPointer : readOnly_ ? crDrawPointerOn : crDrawHand);
}

void TDrawTracker::Paint(QPainter &painter, const TDrawGraphic &graphic) const
{
    const QPen dots(Qt::black, 0, Qt::DotLine), solid(Qt::black, 0);
    const auto *const text = dynamic_cast<const TDrawText *>(&graphic);
    const QRectF box = UprightBox(graphic);
    QList<QPointF> handles = Handles(graphic).values();
    if (text && handle_ != Nothing && start_ != text->startPoint)
        text->PaintText(painter, start_, QColor(0, 0, 0, 128));
    painter.setRenderHint(QPainter::Antialiasing, false);
    painter.setBrush(Qt::NoBrush);
    painter.setPen(dots);
    if (!text) {
        const int margin = graphic.shapeKind >= Graphic::Picture ? 2 : 0;
        painter.drawPolygon(TurnAbout(box.center(), graphic.rotation).map(QPolygonF(box.adjusted(-margin, -margin, margin, margin))));
        QPainterPath outline = graphic.TrackedPath();
        if (graphic.itemType == dtFreeArea)
            outline.closeSubpath();
        painter.drawPath(outline);
    } else if (!readOnly_) {
        if (text->editing)
            painter.drawRect(box);
        handles = {text->startPoint + QPointF(0, text->Baseline())};
        painter.setPen(solid);
        painter.drawLine(handles[0], handles[0] + QPointF(box.width(), 0));
    }
    painter.setPen(solid);
    painter.setBrush(Qt::white);
    for (const QPointF handle : readOnly_ ? QList<QPointF>() : handles)
        painter.drawRect(HandleBox(handle));
}

void TDrawTracker::BeginTrack(TDrawGraphic &graphic, QPointF point, bool turning)
{
    if (auto *const tens = dynamic_cast<TDrawTens *>(&graphic))
        tens->Grab(point);
    handle_ = HitTest(graphic, point);
    turning_ = turning;
    path_ = graphic.TrackedPath();
    box_ = UprightBox(graphic);
    grabbed_ = Handles(graphic).value(handle_, point);
    start_ = graphic.startPoint;
    end_ = graphic.endPoint;
    rotation_ = graphic.rotation;
}

void TDrawTracker::Drag(TDrawGraphic &graphic, QPointF point)
{
    if (handle_ == Nothing)
        return;
    if (handle_ == Body) {
        graphic.ApplyPath(path_.translated(point - grabbed_), rotation_);
    } else if (turning_) {
        const QPointF centre = box_.center();
        const double turn = QLineF(centre, point).angleTo(QLineF(centre, grabbed_));
        graphic.ApplyPath(TurnAbout(centre, turn).map(path_), std::fmod(rotation_ + turn, 360));
    } else if (graphic.shapeKind != Graphic::Polyline) {
        graphic.ApplyPath(Reshaped(graphic.shapeKind, point), rotation_);
    } else if (const QPainterPath resized = Resized(point); !resized.isEmpty()) {
        graphic.ApplyPath(resized, 0);
    }
}

// None where it would lose a dimension, which no later step could give back.
QPainterPath TDrawTracker::Resized(QPointF point) const
{
    const QPointF anchor = HandlePosition((handle_ + 4) % 8, box_);
    if (!box_.width() || !box_.height())
        return {};
    const double x = handle_ == Top || handle_ == Bottom ? 1 : std::abs(point.x() - anchor.x()) / box_.width();
    const double y = handle_ == Left || handle_ == Right ? 1 : std::abs(point.y() - anchor.y()) / box_.height();
    return x && y ? ScaleAbout(anchor, x, y).map(path_) : QPainterPath();
}

QPainterPath TDrawTracker::Reshaped(TDrawGraphic::ShapeKind kind, QPointF point) const
{
    if (kind == Graphic::Line)
        return handle_ == TopLeft ? Graphic::Outline(kind, point, end_) : Graphic::Outline(kind, start_, point);
    point = TurnAbout(box_.center(), -rotation_).map(point);
    QRectF box = box_;
    if (handle_ == TopLeft || handle_ >= BottomLeft)
        box.setLeft(point.x());
    if (handle_ <= TopRight)
        box.setTop(point.y());
    if (handle_ >= TopRight && handle_ <= BottomRight)
        box.setRight(point.x());
    if (handle_ >= BottomRight && handle_ <= BottomLeft)
        box.setBottom(point.y());
    return TurnAbout(box_.center(), rotation_).map(Graphic::Outline(kind, box.topLeft(), box.bottomRight()));
}

void TDrawTracker::KeyStep(TDrawGraphic &graphic, QPoint step, bool scaling, QSize image)
{
    if (scaling && graphic.shapeKind > Graphic::Line)
        return;
    QPainterPath path = graphic.TrackedPath();
    const QRectF before = path.boundingRect(), box = UprightBox(graphic);
    if (scaling) {
        const auto factor = [](double size, int change) { return !change ? 1 : size >= 10 ? (size + change) / size : 1.3; };
        const QTransform turn = TurnAbout(box.center(), graphic.rotation);
        path = (turn.inverted() * ScaleAbout(box.topLeft(), factor(box.width(), step.x()), factor(box.height(), step.y())) * turn).map(path);
    } else {
        path.translate(step);
    }
    // Something of it stays on the image, to be taken hold of.
    const bool leadsFurtherOut = (step.x() < 0 && qRound(before.right()) <= 5) || (step.y() < 0 && qRound(before.bottom()) <= 5)
                                 || (step.x() > 0 && image.width() < qRound(before.x()) + 6) || (step.y() > 0 && image.height() < qRound(before.y()) + 6);
    if (leadsFurtherOut)
        path.translate(-step);
    graphic.ApplyPath(path, graphic.rotation);
}
