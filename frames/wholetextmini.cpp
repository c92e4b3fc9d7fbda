#include "frames/wholetextmini.h"

namespace {
// The first line stands beside what the other columns have, the others have the whole width.
QStringList LinesOf(const QString &text, const QFontMetrics &metrics, int beside, int width)
{
    QStringList lines{QString()};
    // The grid elides what is wider by half a pixel, which a width in whole ones does not tell.
    const auto fits = [&](const QString &line) { return metrics.elidedText(line, Qt::ElideRight, lines.size() == 1 ? beside : width) == line; };
    for (QString word : text.simplified().split(' ')) {
        if (const QString longer = (lines.last() + ' ' + word).trimmed(); fits(longer)) {
            lines.last() = longer;
            continue;
        }
        lines << word;
        while (word.size() > 1 && !fits(word)) {
            qsizetype letters = word.size() - 1;
            while (letters > 1 && !fits(word.left(letters)))
                --letters;
            lines.last() = word.left(letters);
            lines << word.remove(0, letters);
        }
    }
    return lines;
}
}

QList<MiniGroup> WholeTextMini::WithWholeTexts(QList<MiniGroup> groups) const
{
    constexpr int gap = 8;
    const TZVMiniStringGrid grid;
    const QFontMetrics metrics(grid.font());
    const int width = this->width() - 2 * grid.pad - style()->pixelMetric(QStyle::PM_ScrollBarExtent);
    for (MiniGroup &group : groups) {
        const int last = int(group.widths.size()) - 1;
        int beside = width;
        for (int column = 0; column < last; ++column) {
            int widest = 0;
            for (const QStringList &row : group.rows)
                widest = std::max(widest, metrics.horizontalAdvance(row[column]));
            beside -= widest ? widest + gap : 0;
        }
        for (const QStringList &row : std::exchange(group.rows, {})) {
            const QStringList lines = LinesOf(row[last], metrics, beside, width - grid.acrossIndent);
            group.rows << row;
            group.rows.last()[last] = lines[0];
            for (const QString &line : lines.mid(1)) {
                group.rows << QStringList(last) + QStringList{line};
                group.Cell(last).across = true;
            }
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
