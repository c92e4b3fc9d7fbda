#include "frames/rowstext.h"
#include "controls/lists/treelist.h"

QString TextOfRows(const TZVTreeList &list, const std::function<bool(const TZVTreeListRow &)> &isMeant)
{
    constexpr int most = 8, longest = 100;
    QStringList lines;
    for (int i = 0; i < list.GetRowCount() && lines.size() <= most; ++i) {
        const TZVTreeListRow &row = *list.GetRow(i);
        if (!isMeant(row))
            continue;
        QStringList cells;
        for (int column = 0; column < list.GetColCount(); ++column)
            if (const QString text = row.GetText(column).simplified(); !text.isEmpty() && list.GetColumn(column)->GetVisible())
                cells << text;
        const QString line = cells.join(", ");
        lines << (lines.size() == most ? "..." : line.size() > longest ? line.left(longest) + "..." : line);
    }
    return lines.join("\r\n");
}
