#include "modules/journal/keywordruler.h"
#include "controls/style.h"

TZVKeywordRVERuler::TZVKeywordRVERuler(QWidget *parent) : QWidget(parent)
{
    setFixedHeight(12);
    setMouseTracking(true);
}

void TZVKeywordRVERuler::SetKeywordTextStartPos(int position)
{
    textStart_ = std::max(position, left_ + 50);
    update();
}

void TZVKeywordRVERuler::SetLeftMarginPos(int position)
{
    left_ = position;
    update();
}

void TZVKeywordRVERuler::SetRightMarginPos(int position)
{
    right_ = std::max(position, left_ + 40);
    update();
}

void TZVKeywordRVERuler::SetTabs(const QList<int> &tabs)
{
    tabs_ = tabs;
    update();
}

void TZVKeywordRVERuler::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    const ColourScheme &look = Look();
    const int h = height();
    painter.fillRect(rect(), look.window);
    painter.fillRect(0, h - 1, width(), 1, look.hairline);
    auto line = [&](int x, int size, int width, const QColor &color) { painter.fillRect(x, h - size, width, size, color); };
    line(left_, 8, 1, look.edge);
    line(right_, 8, 1, look.edge);
    if (textStart_ > left_ && textStart_ <= right_ + 1)
        line(textStart_ - 1, h, 2, drag_ ? look.edge : look.accent);
    for (int tab : tabs_) {
        const int x = tab + left_;
        if (x > right_)
            break;
        if (std::abs(x - textStart_) > 8)       // the column itself is one
            line(x, 5, 1, look.edge);
    }
    if (drag_)
        line(*drag_ - 1, h, 2, look.accent);
}

int TZVKeywordRVERuler::Place(const QMouseEvent *e) const
{
    return std::max(left_ + 50, std::min(e->pos().x(), right_));
}

void TZVKeywordRVERuler::mouseMoveEvent(QMouseEvent *e)
{
    if (drag_) {
        drag_ = Place(e);
        update();
    } else if (std::abs(Place(e) - textStart_) < 3) {
        setCursor(Qt::SplitHCursor);
    } else {
        unsetCursor();
    }
}

void TZVKeywordRVERuler::mousePressEvent(QMouseEvent *e)
{
    if (e->button() == Qt::LeftButton && std::abs(Place(e) - textStart_) < 3)
        drag_ = Place(e);
}

void TZVKeywordRVERuler::mouseReleaseEvent(QMouseEvent *e)
{
    if (e->button() != Qt::LeftButton || !drag_)
        return;
    drag_.reset();
    SetKeywordTextStartPos(Place(e));
    emit OnKeywordTextStartPosMoved();
}
