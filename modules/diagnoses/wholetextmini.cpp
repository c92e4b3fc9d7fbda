#include "modules/diagnoses/wholetextmini.h"

namespace {
QStringList LinesOf(const QString &text, const QFontMetrics &metrics, int width)
{
    QStringList lines;
    for (const QString &word : text.simplified().split(' '))
        if (!lines.isEmpty() && metrics.horizontalAdvance(lines.last() + ' ' + word) <= width)
            lines.last() += ' ' + word;
        else
            lines << word;
    return lines;
}
}

QList<MiniGroup> WholeTextMini::WithWholeTexts(QList<MiniGroup> groups) const
{
    constexpr int gap = 8;
    const TZVMiniStringGrid grid;
    const QFontMetrics metrics(grid.font());
    int room = height() / 16;
    std::vector<QStringList> texts;
    std::vector<int> counts;
    for (const MiniGroup &group : groups) {
        const int last = int(group.widths.size()) - 1;
        int width = this->width() - 2 * gap;
        for (int column = 0; column < last; ++column) {
            int widest = 0;
            for (const QStringList &row : group.rows)
                widest = std::max(widest, metrics.horizontalAdvance(row[column]));
            width -= widest ? widest + gap : 0;
        }
        for (const QStringList &row : group.rows)
            counts.push_back(int(texts.emplace_back(LinesOf(row[last], metrics, width)).size()));
        room -= !group.rows.isEmpty() && !group.caption.isEmpty();
    }
    // Where there is no room for all, each has its beginning there and an ellipsis behind it.
    const std::vector<int> shares = ShareLines(room, counts);
    size_t text = 0;
    for (MiniGroup &group : groups)
        for (QStringList row : std::exchange(group.rows, {})) {
            const QStringList &lines = texts[text];
            const int shown = std::max(1, shares[text++]);
            for (int line = 0; line < shown; ++line) {
                row.last() = line + 1 < shown ? lines[line] : lines.mid(line).join(' ');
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
