#pragma once

class ImageList;
class TSPPlanItem;

// What the grids of the book have in common when they paint.

QColor BlendColors(const QColor &a, const QColor &b);
QColor Lighter(const QColor &color, int times = 1);     // blended with white; none gives white
QColor DayCellColor(const QColor &color, bool current); // current: working hours, days of the month. None: the greys of the look
QColor TimeCellColor(const QColor &color, bool fullHour);

void DrawFrame(QPainter &painter, const QRect &rect, const QColor &color, int width = 1);       // inside the rectangle
void DrawLine(QPainter &painter, const QRect &line);    // between areas
void DrawLabel(QPainter &painter, const QRect &rect, const QString &text, Qt::Alignment alignment = Qt::AlignCenter);   // one line, cut with "…"
void DrawSlotBlock(QPainter &painter, const QRect &rect, const TSPPlanItem &block, Qt::Orientation time, double pixelsPerMinute);
int DrawItemIcons(QPainter &painter, const QRect &rect, const ImageList *images, const QList<int> &icons);      // answers the width taken
void DrawGlow(QPainter &painter, const QRect &rect);
void DrawShadow(QPainter &painter, const QRect &rect);
void DrawMoreMark(QPainter &painter, const QRect &box, bool upwards = false);

// Puts pen, font and clip back.
class PainterState {
public:
    explicit PainterState(QPainter &painter, const QRect &clip) : painter_(painter)
    {
        painter_.save();
        painter_.setClipRect(clip, Qt::IntersectClip);
    }
    ~PainterState() { painter_.restore(); }
    Q_DISABLE_COPY_MOVE(PainterState)

private:
    QPainter &painter_;
};
