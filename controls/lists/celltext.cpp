#include "controls/lists/celltext.h"

QString CutText(const QString &text, const QFontMetrics &metrics, int width)
{
    const QString shown = metrics.elidedText(text, Qt::ElideRight, width);
    if (shown == text || shown.isEmpty())
        return shown;
    // A number can go on behind a blank: "10 000", "1 + 0 + 1", "1 x 3". Dates are longer, and times have a colon: each is a number of its own.
    // Of "Berg_Anna_2026-12-30.pdf" the name must stay, or it looks like the letter of another patient.
    static const QRegularExpression number("(?<![^ _])(?:[^\\pL _:]{1,7} (?:x )?(?!\\pL))*[^ _]*\\pN[^ _]*");
    const qsizetype end = shown.size() - 1;
    for (const QRegularExpressionMatch &found : number.globalMatch(text))
        if (found.capturedStart() < end && end <= found.capturedEnd())
            return text.left(found.capturedStart()) + "…";
    return shown;
}

QRect CellInSight(const QWidget *surface, QRect cell)
{
    int left = 0;           // of the surface in each widget around it
    for (const QWidget *around = surface;; around = around->parentWidget()) {
        cell.setLeft(std::max(cell.left(), -left));
        cell.setRight(std::min(cell.right(), around->width() - 1 - left));
        if (around->isWindow() || !around->parentWidget())
            return cell;
        left += around->x();
    }
}

void PaintCellText(QPainter *painter, const QWidget *surface, QRect place, int alignment, QString text)
{
    constexpr int edge = 4;
    place = CellInSight(surface, place.adjusted(-edge, 0, edge, 0)).adjusted(edge, 0, -edge, 0);
    if (place.isEmpty() || text.isEmpty())
        return;
    const QFontMetrics metrics = painter->fontMetrics();
    alignment = (alignment & Qt::AlignHorizontal_Mask) | Qt::AlignVCenter;
    if (place.height() >= 2 * metrics.lineSpacing()) {
        const QSize needed = metrics.boundingRect(place, alignment | Qt::TextWordWrap, text).size();
        if (needed.width() <= place.width() && needed.height() <= place.height())
            return painter->drawText(place, alignment | Qt::TextWordWrap, text);
    }
    text.remove('\r').replace('\n', ' ').replace(QChar::LineSeparator, ' ');
    painter->drawText(place, alignment | Qt::TextSingleLine, CutText(text, metrics, place.width()));
}
