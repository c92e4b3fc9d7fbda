#include "frames/wholetextmini.h"

namespace {
QStringList LinesOf(const QString &text, const QFontMetrics &metrics, int width)
{
    // The grid elides what is wider by half a pixel, which a width in whole ones does not tell.
    const auto fits = [&](const QString &line) { return metrics.elidedText(line, Qt::ElideRight, width) == line; };
    QStringList lines;
    for (QString word : text.simplified().split(' ')) {
        if (!lines.isEmpty() && fits(lines.last() + ' ' + word)) {
            lines.last() += ' ' + word;
            continue;
        }
        while (word.size() > 1 && !fits(word)) {            // "Acetylsalicylsyra" beside an ATC code
            qsizetype letters = word.size() - 1;
            while (letters > 1 && !fits(word.left(letters)))
                --letters;
            lines << word.left(letters);
            word.remove(0, letters);
        }
        lines << word;
    }
    return lines;
}
}

QList<MiniGroup> WholeTextMini::WithWholeTexts(QList<MiniGroup> groups) const
{
    constexpr int gap = 8;
    const TZVMiniStringGrid grid;
    const QFontMetrics metrics(grid.font());
    for (MiniGroup &group : groups) {
        const int last = int(group.widths.size()) - 1;
        int room = width() - 2 * 8 - style()->pixelMetric(QStyle::PM_ScrollBarExtent);
        for (int column = 0; column < last; ++column) {
            int widest = 0;
            for (const QStringList &row : group.rows)
                widest = std::max(widest, metrics.horizontalAdvance(row[column]));
            room -= widest ? widest + gap : 0;
        }
        for (QStringList row : std::exchange(group.rows, {}))
            for (const QString &line : LinesOf(row[last], metrics, room)) {
                row.last() = line;
                group.rows << row;
                row.fill({});
            }
    }
    return groups;
}

void WholeTextMini::resizeEvent(QResizeEvent *event)
{
    GridMini::resizeEvent(event);
    if (shownFor_.isValid() && width() != shownFor_.width())
        ShowSoon();
}
