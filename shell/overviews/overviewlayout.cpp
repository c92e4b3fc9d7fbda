#include "shell/overviews/overviewlayout.h"
#include "core/base/error.h"

namespace {
// Drawn in one country, opened in another: a fraction may have a point or a comma.
double ReadNumber(const QString &text)
{
    bool valid = false;
    const double number = QString(text).replace(',', '.').toDouble(&valid);
    if (!valid || std::abs(number) > 1e6)
        throw ConvertError(QCoreApplication::translate("Overview", "The layout of the overview is damaged."));
    return number;
}

int ReadInteger(const QString &text)
{
    return int(std::nearbyint(ReadNumber(text)));
}
}

QString EscapeParams(const QString &text)
{
    return QString(text).replace('#', "¤23").replace(';', "¤3B");
}

QString UnescapeParams(const QString &text)
{
    return QString(text).replace("¤23", "#").replace("¤3B", ";");
}

OverviewLayout OverviewLayout::FromText(const QString &text)
{
    OverviewLayout layout;
    if (text.isEmpty())
        return layout;
    QStringList groups = text.split('#');
    if (groups.last().isEmpty())
        groups.removeLast();                // every group ends with its "#"
    const auto field = [&](int group, int n) { return groups.value(group).section(';', n - 1, n - 1); };
    const auto orZero = [&](int group, int n) { return field(group, n).isEmpty() ? 0 : ReadInteger(field(group, n)); };
    layout.margins = {orZero(0, 2), orZero(0, 1), orZero(0, 3), orZero(0, 4)};
    layout.size = {ReadInteger(field(1, 1)), ReadInteger(field(1, 2))};
    layout.borders = field(2, 1) == "1";
    layout.autoSize = field(2, 2) == "1";
    layout.icons = field(2, 3) == "1";
    for (int i = 3; i < groups.size(); ++i) {
        const auto number = [&](int n) { return ReadInteger(field(i, n)); };
        layout.panels << OverviewPanel{
            .number = orZero(i, 1), .place = QRect(number(3), number(2), number(4), number(5)), .spaceL = ReadNumber(field(i, 6)),
                .spaceT = ReadNumber(field(i, 7)),
            .panelL = field(i, 8).toInt(), .panelT = field(i, 9).toInt(), .parameters = UnescapeParams(field(i, 11)), .module = IntToModuleID(orZero(i, 12))};
    }
    return layout;
}

QString OverviewLayout::GetText() const
{
    const auto flag = [](bool on) { return QString(on ? "1" : "0"); };
    QString text = QString("%1;%2;%3;%4#%5;%6#").arg(margins.top()).arg(margins.left()).arg(margins.right()).arg(margins.bottom()).arg(size.width()).arg(size.height())
        + flag(borders) + ';' + flag(autoSize) + ';' + flag(icons) + '#';
    for (const OverviewPanel &panel : panels) {
        const QRect &place = panel.place;
        text += QStringList{QString::number(panel.number), QString::number(place.top()), QString::number(place.left()), QString::number(place.width()),
                            QString::number(place.height()), QString::number(panel.spaceL), QString::number(panel.spaceT), QString::number(panel.panelL),
                            QString::number(panel.panelT), "0", EscapeParams(panel.parameters), QString::number(panel.module)}.join(';') + '#';
    }
    return text;
}

QList<QRect> OverviewLayout::ScaledTo(QSize area) const
{
    const QSize from = size.shrunkBy(margins), to = area.shrunkBy(margins);
    QList<QRectF> places;
    for (const OverviewPanel &panel : panels) {
        QRectF place = panel.place;
        if (!from.isEmpty() && !to.isEmpty()) {
            place.setWidth((panel.spaceL + place.width()) * to.width() / from.width() - panel.spaceL);
            place.setHeight((panel.spaceT + place.height()) * to.height() / from.height() - panel.spaceT);
            for (qsizetype i = 0; i < places.size(); ++i) {
                if (panel.panelL && panels[i].number == panel.panelL)
                    place.moveLeft(places[i].right() + panel.spaceL);
                if (panel.panelT && panels[i].number == panel.panelT)
                    place.moveTop(places[i].bottom() + panel.spaceT);
            }
        }
        places << place;
    }
    QList<QRect> rounded;
    for (const QRectF &place : places)
        rounded << QRect(qRound(place.x()), qRound(place.y()), qRound(place.width()), qRound(place.height()));
    return rounded;
}

void ShareColumns(QList<QRect> &places, const QList<PanelNeed> &needs)
{
    constexpr int tolerance = 5, smallest = 42, least = 74;         // a head and one line; and three
    QList<int> rest(places.size());
    std::iota(rest.begin(), rest.end(), 0);
    std::ranges::stable_sort(rest, {}, [&](int i) { return places[i].top(); });
    while (!rest.isEmpty()) {
        QList<int> column{rest.takeFirst()};
        for (const int i : QList(rest)) {
            const QRect &above = places[column.last()], &place = places[i];
            const int gap = place.top() - above.top() - above.height();
            // With a wider gap another panel can reach into it.
            if (std::abs(place.left() - above.left()) <= tolerance && std::abs(place.width() - above.width()) <= tolerance && gap >= 0 && gap < smallest) {
                column << i;
                rest.removeOne(i);
            }
        }
        QList<int> heights(places.size()), order = column;
        int left = 0;
        for (const int i : column)
            left += places[i].height();
        const auto raise = [&](const std::function<int(int)> &wanted) {
            std::ranges::stable_sort(order, {}, [&](int i) { return wanted(i) - heights[i]; });
            for (int others = int(order.size()); const int i : order) {
                const int more = std::clamp(wanted(i) - heights[i], 0, left / others--);
                heights[i] += more;
                left -= more;
            }
        };
        const auto drawn = [&](int i) { return places[i].height(); };
        const auto needed = [&](int i) { return std::max(smallest, needs[i].height < 0 ? drawn(i) : needs[i].height); };
        raise([&](int i) { return std::min({std::max(smallest, drawn(i)), needed(i), least}); });
        raise([&](int i) { return needs[i].warns ? needed(i) : 0; });
        raise([&](int i) { return std::min(drawn(i), needed(i)); });
        raise(needed);
        raise(drawn);
        int moved = 0;
        for (const int i : column) {
            places[i].translate(0, moved);
            moved += heights[i] - places[i].height();
            places[i].setHeight(heights[i]);
        }
    }
}

void OverviewLayout::Sort()
{
    if (panels.isEmpty())
        return;
    // The first one is at the upper left; nothing may lie further out than it does.
    QPoint corner(INT_MAX, INT_MAX);
    qsizetype first = 0;
    for (qsizetype i = 0; i < panels.size(); ++i)
        if (const QPoint at = panels[i].place.topLeft(); at.x() <= corner.x() && at.y() <= corner.y()) {
            corner = at;
            first = i;
        }
    for (OverviewPanel &panel : panels)
        panel.place.moveTo(std::max(panel.place.x(), corner.x()), std::max(panel.place.y(), corner.y()));
    panels.move(first, 0);
    std::reverse(panels.begin() + 1, panels.end());         // of two at one place the later one comes first
    std::ranges::stable_sort(panels.begin() + 1, panels.end(), {}, [](const OverviewPanel &panel) { return std::pair(panel.place.x(), panel.place.y()); });

    QRect used = panels.first().place;
    for (qsizetype i = 0; i < panels.size(); ++i) {
        OverviewPanel &a = panels[i];
        const QRect &place = a.place;
        used |= place;
        a.number = int(i) + 1;
        a.spaceL = a.spaceT = a.panelL = a.panelT = 0;
        // Edges that are not quite in line still make neighbours.
        constexpr int tolerance = 5;
        for (qsizetype j = 0; j < i; ++j) {
            const QRect &b = panels[j].place;
            const int right = b.x() + b.width(), bottom = b.y() + b.height();
            if (b.x() < place.x() && b.y() - tolerance < place.y() && place.y() <= bottom && (a.spaceL == 0 || place.x() - right <= a.spaceL)) {
                a.spaceL = place.x() - right;
                a.panelL = int(j) + 1;
            }
            if (b.y() < place.y() && b.x() - tolerance < place.x() && place.x() <= right && (a.spaceT == 0 || place.y() - bottom <= a.spaceT)) {
                a.spaceT = place.y() - bottom;
                a.panelT = int(j) + 1;
            }
        }
    }
    margins = {used.x(), used.y(), size.width() - used.x() - used.width(), size.height() - used.y() - used.height()};
}
