#include "reports/zvline.h"

void TZVLine::paintEvent(QPaintEvent *)
{
    const int thick = std::max(1, qRound(logicalDpiY() * weight_ / 72));
    QPainter painter(this);
    for (int offset = 0; offset <= (style_ == TppLine::lsDouble ? 2 * thick : 0); offset += 2 * thick) {
        const QRect lines[] = {{0, offset, width(), thick}, {0, height() - offset - thick, width(), thick}, {offset, 0, thick, height()},
                               {width() - offset - thick, 0, thick, height()}};
        if (position_ <= TppLine::lpRight)
            painter.fillRect(lines[position_], pen_.color());
    }
}
