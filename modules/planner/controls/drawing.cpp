#include "modules/planner/controls/drawing.h"
#include "controls/imagelist.h"
#include "controls/lists/celltext.h"
#include "controls/style.h"
#include "modules/planner/data/planitem.h"

QColor BlendColors(const QColor &a, const QColor &b)
{
    return QColor((a.red() + b.red()) / 2, (a.green() + b.green()) / 2, (a.blue() + b.blue()) / 2);
}

QColor Lighter(const QColor &color, int times)
{
    if (!color.isValid())
        return Look().base;
    return times == 0 ? color : Lighter(BlendColors(color, Look().base), times - 1);
}

QColor DayCellColor(const QColor &color, bool current)
{
    return color.isValid() || current ? Lighter(color, current ? 3 : 2) : Look().heading;
}

QColor TimeCellColor(const QColor &color, bool fullHour)
{
    const QColor line = fullHour ? BlendColors(Look().edge, Look().hairline) : BlendColors(Look().hairline, Look().grid);
    return color.isValid() ? BlendColors(line, Lighter(color, fullHour ? 1 : 2)) : line;
}

void DrawFrame(QPainter &painter, const QRect &rect, const QColor &color, int width)
{
    painter.fillRect(rect.left(), rect.top(), rect.width(), width, color);
    painter.fillRect(rect.left(), rect.bottom() - width + 1, rect.width(), width, color);
    painter.fillRect(rect.left(), rect.top(), width, rect.height(), color);
    painter.fillRect(rect.right() - width + 1, rect.top(), width, rect.height(), color);
}

void DrawLine(QPainter &painter, const QRect &line) { painter.fillRect(line, Look().hairline); }

void DrawLabel(QPainter &painter, const QRect &rect, const QString &text, Qt::Alignment alignment)
{
    if (rect.width() > 0)
        painter.drawText(rect, int(alignment) | Qt::AlignVCenter | Qt::TextSingleLine,
                         CutText(text.simplified(), painter.fontMetrics(), rect.width()));
}

void DrawSlotBlock(QPainter &painter, const QRect &rect, const TSPPlanItem &block, Qt::Orientation time, double pixelsPerMinute)
{
    painter.fillRect(rect, Lighter(block.Color(), 0));
    if (block.Kind() == pkInactiveSlot)
        painter.fillRect(rect, QBrush(Look().text, Qt::DiagCrossPattern));
    DrawFrame(painter, rect, Look().edge);
    for (int slot = 1; slot < block.SlotCount(); ++slot) {
        const int at = int(pixelsPerMinute * block.SlotLength() * slot);
        const QRect line = time == Qt::Vertical ? QRect(rect.left(), rect.top() + at, rect.width(), 1)
                                                : QRect(rect.left() + at, rect.top(), 1, rect.height());
        painter.fillRect(line & rect, Look().edge);
    }
}

int DrawItemIcons(QPainter &painter, const QRect &rect, const ImageList *images, const QList<int> &icons)
{
    if (!images || icons.isEmpty() || rect.width() <= images->Size())
        return 0;
    const int size = images->Size();
    QPoint at = rect.topLeft();
    for (const int icon : icons) {
        if (at.x() + size > rect.right() + 1)
            at = {rect.left(), at.y() + size};
        if (at.y() < rect.bottom())
            images->Draw(&painter, at, icon);
        at.rx() += size;
    }
    return int(icons.size()) * size + 2;
}

void DrawGlow(QPainter &painter, const QRect &rect)
{
    if (rect.height() >= 6)
        painter.fillRect(rect.left() + 1, rect.bottom() - 2, rect.width() - 2, 2, Lighter(Look().accent));
}

void DrawShadow(QPainter &painter, const QRect &rect)
{
    const QColor shade(0, 0, 0, 28);
    painter.fillRect(rect.right() + 1, rect.top() + 2, 1, rect.height() - 1, shade);
    painter.fillRect(rect.left() + 2, rect.bottom() + 1, rect.width() - 2, 1, shade);
}

void DrawMoreMark(QPainter &painter, const QRect &box, bool upwards)
{
    const PainterState state(painter, box);
    const QRectF area(box);
    const double base = upwards ? area.bottom() : area.top(), tip = upwards ? area.top() : area.bottom();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(Look().accent);
    painter.drawPolygon(QPolygonF({{area.left(), base}, {area.right(), base}, {area.center().x(), tip}}));
}
