#include "frames/wholetextmini.h"

namespace {
QStringList LinesOf(const QString &text, const QFontMetrics &metrics, int width)
{
    // The grid elides what is wider by half a pixel, which a width in whole ones does not tell.
    const auto fits = [&](const QString &line) { return metrics.elidedText(line, Qt::ElideRight, width) == line; };
    QStringList lines;
    for (const QString &word : text.simplified().split(' '))
        if (!lines.isEmpty() && fits(lines.last() + ' ' + word))
            lines.last() += ' ' + word;
        else
            lines << word;
    return lines;
}

QList<MiniGroup> Wrapped(QList<MiniGroup> groups, int room)
{
    constexpr int gap = 8;
    const TZVMiniStringGrid grid;
    const QFontMetrics metrics(grid.font());
    for (MiniGroup &group : groups) {
        const int last = int(group.widths.size()) - 1;
        int width = room;
        for (int column = 0; column < last; ++column) {
            int widest = 0;
            for (const QStringList &row : group.rows)
                widest = std::max(widest, metrics.horizontalAdvance(row[column]));
            width -= widest ? widest + gap : 0;
        }
        for (QStringList row : std::exchange(group.rows, {}))
            for (const QString &line : LinesOf(row[last], metrics, width)) {
                row.last() = line;
                group.rows << row;
                row.fill({});
            }
    }
    return groups;
}
}

QList<MiniGroup> WholeTextMini::WithWholeTexts(const QList<MiniGroup> &groups) const
{
    const int room = width() - 2 * 8;
    const QList<MiniGroup> whole = Wrapped(groups, room);
    int lines = 0;
    for (const MiniGroup &group : whole)
        lines += group.rows.isEmpty() ? 0 : int(group.rows.size()) + !group.caption.isEmpty();
    return lines <= height() / 16 ? whole : Wrapped(groups, room - style()->pixelMetric(QStyle::PM_ScrollBarExtent));
}

void WholeTextMini::resizeEvent(QResizeEvent *event)
{
    GridMini::resizeEvent(event);
    if (shownFor_.isValid() && width() != shownFor_.width())
        ShowSoon();
}
