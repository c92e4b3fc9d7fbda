#pragma once
#include <QSvgGenerator>

// What a widget paints: the texts in their order, and the columns of pixels that they take.
struct PaintedTexts {
    explicit PaintedTexts(QWidget &widget)
    {
        QBuffer svg;
        QSvgGenerator picture;
        picture.setOutputDevice(&svg);
        widget.render(&picture);
        static const QRegularExpression text("<text[^>]* x=\"([-\\d]*)[^>]*>([^<]*)</text>");
        for (QRegularExpressionMatchIterator all = text.globalMatch(QString::fromUtf8(svg.data())); all.hasNext();) {
            const QRegularExpressionMatch one = all.next();
            const int left = one.captured(1).toInt();
            texts << one.captured(2).trimmed();
            if (texts.last() == "…")            // half of it is no other number
                continue;
            begin = std::min(begin, left);
            end = std::max(end, left + widget.fontMetrics().horizontalAdvance(texts.last()));
        }
    }

    QStringList texts;
    int begin = std::numeric_limits<int>::max(), end = 0;
};
