#include "controls/paint.h"
#include "controls/richtext/columns.h"
#include "controls/style.h"

void PaintBox(QPainter *painter, const QRectF &rect, const QColor &fill, const QColor &edge, double radius, double width)
{
    const double inset = edge.isValid() ? width / 2 : 0;
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setBrush(fill.isValid() ? QBrush(fill) : QBrush(Qt::NoBrush));
    painter->setPen(edge.isValid() ? QPen(edge, width) : QPen(Qt::NoPen));
    painter->drawRoundedRect(rect.adjusted(inset, inset, -inset, -inset), radius, radius);
    painter->restore();
}

void PaintChevron(QPainter *painter, const QRect &rect, Way way, const QColor &color)
{
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setPen(QPen(color, 1.5, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter->translate(QRectF(rect).center());
    painter->rotate(90 * int(way));
    painter->drawPolyline(QPolygonF{{-3.5, 1.75}, {0, -1.75}, {3.5, 1.75}});
    painter->restore();
}

void PaintTick(QPainter *painter, const QRect &rect, Qt::CheckState state, bool enabled)
{
    const ColourScheme &look = Look();
    const QRectF box(rect.x() + (rect.width() - 13) / 2, rect.y() + (rect.height() - 13) / 2, 13, 13);
    const QColor edge = !enabled ? look.hairline : state ? look.accent : look.edge;
    PaintBox(painter, box, !enabled ? look.window : state ? look.accent : look.base, edge, 2);
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setPen(QPen(enabled ? look.base : look.quiet, 2, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter->translate(box.topLeft());
    if (state == Qt::Checked)
        painter->drawPolyline(QPolygonF{{3.2, 6.8}, {5.5, 9.2}, {9.8, 3.8}});
    else if (state == Qt::PartiallyChecked)
        painter->drawLine(QPointF(3.5, 6.5), QPointF(9.5, 6.5));
    painter->restore();
}

void SetWorkspace(QWidget *container, int workspace)
{
    container->setProperty("workspace", workspace);
    container->update();
}

namespace {
const QWidget *Container(const QWidget *widget)
{
    while (widget && !widget->property("workspace").isValid())
        widget = widget->parentWidget();
    return widget;
}
}

int GetWorkspace(const QWidget *widget)
{
    const QWidget *container = Container(widget);
    return container ? container->property("workspace").toInt() : 0;
}

QColor TitleColor(const QWidget *widget)
{
    const int workspace = GetWorkspace(widget);
    return workspace ? Look().workspaces[workspace - 1].title : Look().accent;
}

void PaintGround(QPainter *painter, const QWidget *part, const QRect &rect)
{
    const ColourScheme &look = Look();
    const QWidget *container = Container(part);
    const int workspace = GetWorkspace(part);
    const QColor tab = workspace ? look.workspaces[workspace - 1].tab : look.window;
    if (look.flat || !workspace) {
        painter->fillRect(rect, tab);
        return;
    }
    const int top = part->mapTo(container, QPoint()).y();
    QLinearGradient ground(0, -top, 0, container->height() - top);
    ground.setColorAt(0, tab);
    ground.setColorAt(0.6, look.window);
    painter->fillRect(rect, ground);
}

QString HintText(const QString &text)
{
    if (!text.contains('\t'))
        return text.isEmpty() ? text : "<p style='white-space:pre-wrap'>" + text.toHtmlEscaped() + "</p>";
    // Results that wrap would stand below other days, and Qt makes a hint as narrow as it likes. A long remark behind them does wrap.
    const QStringList lines = FoldedTable(QString(text).remove('\r').split('\n'), casebookRoom);
    const QStringList shown = BlanksForTabs(lines.join('\n'), QToolTip::font()).split('\n');
    QString hint;
    for (qsizetype i = 0; i < lines.size(); ++i) {
        const bool isRow = lines[i].contains('\t') && WidthOf(shown[i]) <= widestCell;
        hint += QString("<p style='margin:0; white-space:%1'>%2</p>").arg(isRow ? "pre" : "pre-wrap", shown[i].isEmpty() ? "&nbsp;" : shown[i].toHtmlEscaped());
    }
    return hint;
}
