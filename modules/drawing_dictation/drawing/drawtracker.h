#pragma once
#include "modules/drawing_dictation/drawing/drawgraphic.h"

// The frame and handles of the selected object. It moves, resizes and turns the object's outline, and hands each step to the object.
// The handles of a turned rectangle or ellipse turn with it.
class TDrawTracker {
public:
    enum Handle { TopLeft, Top, TopRight, Right, BottomRight, Bottom, BottomLeft, Left, Body = 9, Nothing = 255 };      // of a line: start TopLeft, end BottomRight

    explicit TDrawTracker(bool readOnly) : readOnly_(readOnly) {}

    int HitTest(TDrawGraphic &graphic, QPointF point) const;
    QCursor CursorFor(int handle) const;
    void Paint(QPainter &painter, const TDrawGraphic &graphic) const;

    void BeginTrack(TDrawGraphic &graphic, QPointF point, bool turning);
    void Drag(TDrawGraphic &graphic, QPointF point);
    void EndTrack() { handle_ = Nothing; }
    static void KeyStep(TDrawGraphic &graphic, QPoint step, bool scaling, QSize image);

private:
    QPainterPath Resized(QPointF point) const;
    QPainterPath Reshaped(TDrawGraphic::ShapeKind kind, QPointF point) const;

    const bool readOnly_;
    int handle_ = Nothing;
    bool turning_ = false;
    // As the gesture found them
    QPainterPath path_;
    QRectF box_;
    QPointF grabbed_, start_, end_;
    double rotation_ = 0;
};
