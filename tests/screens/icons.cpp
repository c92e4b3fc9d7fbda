#include "controls/style.h"
#include "tests/screens/screens.h"

namespace {
constexpr int cellWidth = 124, cellHeight = 56, columns = 8, rows = 9;

// Every icon in the three sizes in which it is used.
class IconSheet : public QWidget {
public:
    explicit IconSheet(int page) : page_(page) {}

private:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        painter.setFont(TextFont(TextStyle::Small));
        int place = 0;
        for (const QString &file : QDir(":/icons").entryList().mid(page_ * columns * rows, columns * rows)) {
            const QString name = file.section('.', 0, 0);
            const QPoint at(8 + place % columns * cellWidth, 8 + place / columns * cellHeight);
            Icon(name).paint(&painter, at.x(), at.y() + 16, 16, 16);
            Icon(name).paint(&painter, at.x() + 24, at.y() + 8, 24, 24);
            Icon(name).paint(&painter, at.x() + 56, at.y(), 32, 32);
            painter.setPen(Look().quiet);
            painter.drawText(QRect(at.x(), at.y() + 34, cellWidth - 4, 16), painter.fontMetrics().elidedText(name, Qt::ElideRight, cellWidth - 4));
            ++place;
        }
    }
    const int page_;
};

QWidget *Page(int page)
{
    Icon("close");                  // makes the resource known
    return new IconSheet(page);
}

constexpr QSize size(columns * cellWidth + 8, rows * cellHeight + 8);
const Screen first("icons-1", [] { return Page(0); }, size);
const Screen second("icons-2", [] { return Page(1); }, size);
const Screen third("icons-3", [] { return Page(2); }, size);
}
