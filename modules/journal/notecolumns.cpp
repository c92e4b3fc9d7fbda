#include "modules/journal/notecolumns.h"

QStringList WithOwnTags(const QStringList &lines)
{
    static const QRegularExpression parts("<(/?)(em|link|sub|sup|strike)>|[\t\n]");
    const QString text = lines.join('\n');
    QString own;
    QStringList open;
    qsizetype from = 0;
    for (auto part = parts.globalMatch(text); part.hasNext();) {
        const QRegularExpressionMatch match = part.next();
        own += text.mid(from, match.capturedStart() - from);
        from = match.capturedEnd();
        if (match.captured(2).isEmpty()) {
            for (const QString &tag : std::as_const(open))
                own += "</" + tag + ">";
            own += match.captured();
            for (const QString &tag : std::as_const(open))
                own += "<" + tag + ">";
            continue;
        }
        own += match.captured();
        if (match.captured(1).isEmpty())
            open << match.captured(2);
        else if (const qsizetype last = open.lastIndexOf(match.captured(2)); last >= 0)
            open.removeAt(last);
    }
    return (own + text.mid(from)).split('\n');
}

namespace {
struct Cell {
    int place, end;                     // of its first word: a remark reaches over the columns behind it
    QString text;
};
using Row = QList<Cell>;

// The places at which cells begin, each with that of its column. Cells that overlap were seen below each other, unless one row has several
// of them: then they belong to as many columns. Where it is not certain to which, a cell has one of its own and stands below no day.
std::map<int, int> ColumnsSeen(const QList<Row> &rows)
{
    std::map<int, int> ends, columns{{0, 0}};
    for (const Row &row : rows)
        for (const Cell &cell : row)
            if (cell.place > 0)
                ends[cell.place] = std::max(ends[cell.place], cell.end);
    for (auto from = ends.begin(), to = from; from != ends.end(); from = to) {
        for (int end = from->second; to != ends.end() && (to == from || to->first < end); ++to)
            end = std::max(end, to->second);
        const int last = std::prev(to)->first;
        QList<QList<int>> places;       // of each row, in this stretch
        qsizetype most = 0;
        for (const Row &row : rows) {
            places.emplaceBack();
            for (const Cell &cell : row)
                if (cell.place >= from->first && cell.place <= last)
                    places.last() << cell.place;
            most = std::max(most, places.last().size());
        }
        QList<std::pair<int, int>> spans(most, {last, 0});
        for (const QList<int> &row : std::as_const(places))
            for (int i = 0; row.size() == most && i < most; ++i)
                spans[i] = {std::min(spans[i].first, row[i]), std::max(spans[i].second, row[i])};
        const int next = to == ends.end() ? std::numeric_limits<int>::max() : to->first;
        const auto columnOf = [&](int place) {
            const auto span = std::ranges::find_if(spans, [&](const auto &s) { return s.first <= place && place <= s.second; });
            // below the end of one day, just before another
            const bool isUnclear = span == spans.end() || (most == 1 && place - span->first > next - place);
            return isUnclear ? place : span->first;
        };
        const bool isCertain = std::ranges::all_of(places, [&](const QList<int> &row) {
            return std::ranges::adjacent_find(row, [&](int a, int b) { return columnOf(a) >= columnOf(b); }) == row.end();
        });
        for (auto place = from; place != to; ++place)
            columns[place->first] = isCertain ? columnOf(place->first) : place->first;
    }
    return columns;
}

// For lines that were lined up by hand, where a tab led to the next stop behind a place. What was seen below each other becomes one column.
void OneTabAColumn(QStringList &lines, const std::function<int(const QString &cell)> &width, const std::function<int(int line, int place)> &nextStop)
{
    bool isLinedUp = false, isFull = true;
    qsizetype tabs = 0;                 // in each row, when all have as many cells
    QList<Row> rows;
    for (const QString &line : std::as_const(lines)) {
        rows.emplaceBack();
        const QStringList cells = line.split('\t');
        if (cells.size() == 1)
            continue;
        isFull &= (!tabs || tabs == cells.size()) && !cells.mid(1).contains(QString());
        tabs = cells.size();
        int place = 0;
        for (int i = 0; i < cells.size(); ++i) {
            const int line = int(rows.size()) - 1, next = nextStop(line, place), end = place + width(cells[i]);
            if (!cells[i].isEmpty())
                rows.last() << Cell{place, place + width(cells[i].section(' ', 0, 0)), cells[i]};
            place = nextStop(line, end);
            isLinedUp |= i + 1 < cells.size() && place != next;
        }
    }
    // Where no cell is left out, or none reached beyond its stop, a tab led to the next column already.
    if (isFull || !isLinedUp)
        return;
    const std::map<int, int> seen = ColumnsSeen(rows);
    std::set<int> columns;
    for (const auto &[place, column] : seen)
        columns.insert(column);
    for (int i = 0; i < lines.size(); ++i) {
        if (rows[i].isEmpty())
            continue;
        lines[i].clear();
        int last = 0;
        for (const Cell &cell : std::as_const(rows[i])) {
            const int column = int(std::distance(columns.begin(), columns.find(seen.at(cell.place))));
            lines[i] += QString(column - last, '\t') + cell.text;
            last = column;
        }
    }
}
}

void OneTabAColumnByHand(QStringList &lines, const std::function<int(const QString &cell)> &width, const std::function<int(int line, int place)> &nextStop)
{
    const auto isRow = [](const QString &line) { return line.contains('\t') && line.indexOf('\t') < line.size() - 1; };    // and no keyword
    const auto columns = [](const QStringList &rows) {     // that have cells
        QSet<qsizetype> columns;
        for (const QString &row : rows)
            for (const QStringList cells = row.split('\t'); const QString &cell : cells)
                if (!cell.isEmpty())
                    columns << &cell - cells.data();
        return columns.size();
    };
    for (qsizetype from = 0, to = 0; from < lines.size(); from = to + 1) {
        for (to = from; to < lines.size() && isRow(lines[to]);)
            ++to;
        const QStringList before = lines.mid(from, to - from);
        if (std::ranges::all_of(before, [&](const QString &row) { return row.count('\t') == before[0].count('\t'); }))
            continue;
        // Where the tabs were there for the eye, there are fewer columns than tabs.
        QStringList rows = before;
        OneTabAColumn(rows, width, [&](int line, int place) { return nextStop(int(from) + line, place); });
        if (columns(rows) < columns(before))
            std::ranges::copy(rows, lines.begin() + from);
    }
}
