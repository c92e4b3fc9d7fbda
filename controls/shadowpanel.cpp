#include "controls/shadowpanel.h"
#include "controls/style.h"

TZVCustomShadowPanel::TZVCustomShadowPanel(QWidget *parent) : QWidget(parent) {}

void TZVShadowPanel::SetShadow(bool on)
{
    shadow_ = on;
    Fit();
}

void TZVShadowPanel::SetShadowWidth(int width)
{
    shadowWidth_ = width;
    Fit();
}

void TZVShadowPanel::Fit()
{
    setContentsMargins(0, 0, ShadowSize(), ShadowSize());
    update();
}

void TZVShadowPanel::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    const int shadow = ShadowSize();
    const QRect panel = rect().adjusted(0, 0, -shadow, -shadow);
    if (shadow) {
        painter.fillRect(QRect(panel.right() + 1, shadow, shadow, height() - shadow), Look().hairline);
        painter.fillRect(QRect(shadow, panel.bottom() + 1, width() - shadow, shadow), Look().hairline);
    }
    painter.fillRect(panel, palette().brush(backgroundRole()));
}

void TZVShadowPanel::mouseReleaseEvent(QMouseEvent *event)
{
    if (event->button() == Qt::LeftButton && rect().contains(event->pos()))
        emit Click();
}

namespace {
class Corners : public QWidget {
public:
    Corners(QWidget *panel) : QWidget(panel)
    {
        setObjectName(panel->objectName() + "imgCorners");
        setAttribute(Qt::WA_TransparentForMouseEvents);
        panel->installEventFilter(this);
    }
    QColor color;
    int radius = 0, corners = 0;
    bool filled = false;

protected:
    bool eventFilter(QObject *, QEvent *event) override
    {
        if (event->type() == QEvent::Resize)
            resize(parentWidget()->size());
        return false;
    }
    void paintEvent(QPaintEvent *) override
    {
        const QRectF box = QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5);
        QPainterPath path;
        path.setFillRule(Qt::WindingFill);
        path.addRoundedRect(box, radius, radius);
        const QRectF square(0, 0, radius, radius);
        const QPointF places[] = {box.topLeft(), {box.right() - radius, box.top()}, {box.right() - radius, box.bottom() - radius},
                                  {box.left(), box.bottom() - radius}};
        for (int i = 0; i < 4; ++i)
            if (!(corners & 1 << i))
                path.addRect(square.translated(places[i]));
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(filled ? QPen(Qt::NoPen) : QPen(color));
        painter.setBrush(filled ? QBrush(color) : QBrush(Qt::NoBrush));
        painter.drawPath(path.simplified());
    }
};
}

void PaintRoundedCorners(QWidget *panel, const QColor &color, int radius, bool filled, bool visible, int corners)
{
    auto *picture = static_cast<Corners *>(panel->findChild<QWidget *>(panel->objectName() + "imgCorners", Qt::FindDirectChildrenOnly));
    if (!picture)
        picture = new Corners(panel);
    picture->color = color;
    picture->radius = radius;
    picture->filled = filled;
    picture->corners = corners;
    picture->resize(panel->size());
    picture->lower();
    picture->setVisible(visible);
    picture->update();
}
