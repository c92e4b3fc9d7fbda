#include "modules/drawing_dictation/drawing/drawgraphic.h"

using DrawItemXML::TXMLGraphic;

namespace {
constexpr int base64Line = 76, firstPenVersion = 4, mostPixelsOfPen = 1000, mostDashes = 50000;
enum { psSolid, psDotted, psCircles, psSquares };

TDrawGraphic::ShapeKind ShapeOf(int type)
{
    switch (type) {
    case dtFreePen: case dtFreeArea: return TDrawGraphic::Polyline;
    case dtRectangle: case dtAreaRectangle: return TDrawGraphic::Rectangle;
    case dtEllipse: case dtAreaEllipse: return TDrawGraphic::Ellipse;
    case dtLine: case dtArrow: return TDrawGraphic::Line;
    case dtText: return TDrawGraphic::Text;
    case dtTens: return TDrawGraphic::TwoPictures;
    default: return TDrawGraphic::Picture;
    }
}

int Between(int type, int first, int last)
{
    if (type < first || type > last)
        throw ConvertError(DrawTypes::tr("Unknown DrawType %1").arg(type));
    return type;
}

QPolygonF ReadPoints(const TXMLGraphic &graphic)
{
    QPolygonF points;
    if (const QString text = graphic.PointsB64(); !text.isEmpty()) {
        const QByteArray bytes = QByteArray::fromBase64(text.toLatin1());
        for (qsizetype i = 0; i + 4 <= bytes.size(); i += 4)
            points << QPointF(qFromLittleEndian<qint16>(bytes.data() + i), qFromLittleEndian<qint16>(bytes.data() + i + 2));
    } else if (const QString old = graphic.Points(); old.size() % 6 == 0) {
        for (qsizetype i = 0; i < old.size(); i += 6)
            points << QPointF(old.mid(i, 3).toInt(nullptr, 16), old.mid(i + 3, 3).toInt(nullptr, 16));
    }
    return points.isEmpty() ? QPolygonF{QPointF()} : points;
}

double Distance(QPointF point, QPointF from, QPointF to)
{
    const QPointF along = to - from;
    const double squared = QPointF::dotProduct(along, along);
    const double share = squared > 0 ? std::clamp(QPointF::dotProduct(point - from, along) / squared, 0.0, 1.0) : 0;
    return QLineF(point, from + share * along).length();
}

// Qt has no pointed dashes: squares that stand on a corner follow each other along the line.
void PaintSquares(QPainter &painter, const QPainterPath &line, double width, const QColor &color)
{
    QPainterPath squares;
    squares.setFillRule(Qt::WindingFill);
    double next = width / 2;
    for (const QPolygonF &points : line.toSubpathPolygons())
        for (qsizetype i = 1; i < points.size(); ++i) {
            const QLineF piece(points[i - 1], points[i]);
            const double length = piece.length();
            for (; next < length; next += 1.2 * width) {
                const QPointF centre = piece.pointAt(next / length), along = (piece.p2() - piece.p1()) * (width / 2 / length), across(-along.y(), along.x());
                squares.addPolygon(QPolygonF{centre - along, centre + across, centre + along, centre - across, centre - along});
            }
            next -= length;
        }
    painter.fillPath(squares, color);
}

// Tiles of 8 by 8 pixels, a byte for each line.
QBrush Hatch(int pattern, QRgb color)
{
    static const QHash<int, quint64> tiles{
        {27, 0xFF00FF00FF00FF00}, {26, 0xAAAAAAAAAAAAAAAA}, {7, 0x8000080080000800}, {9, 0x8822882288228822}, {12, 0xAA55AA55AA55AA55},
        {15, 0x77DD77DD77DD77DD}, {36, 0x8142241881422418}, {40, 0xF80808088F808080}, {42, 0x0040204000040804}, {18, 0x8844221188442211},
        {19, 0x1122448811224488}, {48, 0xFF888888FF888888}, {51, 0x8041221408142241}};
    const quint64 bits = tiles.value(pattern, tiles[12]);
    QImage tile(8, 8, QImage::Format_ARGB32);
    for (int i = 0; i < 64; ++i)
        tile.setPixel(i % 8, i / 8, bits >> (63 - i) & 1 ? color : 0);
    return tile;
}
}

QTransform TurnAbout(QPointF centre, double degrees)
{
    return QTransform::fromTranslate(centre.x(), centre.y()).rotate(degrees).translate(-centre.x(), -centre.y());
}

TDrawGraphic::TDrawGraphic(int type, QPointF point, const TDrawGraphicSettings &settings)
    : itemType(type), shapeKind(ShapeOf(type)), color(settings.Argb()), path(point), startPoint(point), endPoint(point)
{
}

TDrawGraphic::TDrawGraphic(int type, const Item &item) : itemType(type), shapeKind(ShapeOf(type)), drawVersion_(item.DrawVersion())
{
    const TXMLGraphic graphic = item.Graphic();
    color = HexTextToColor(graphic.Color());
    const QPolygonF points = ReadPoints(graphic);
    startPoint = points.first();
    endPoint = points.last();
    if (shapeKind == Polyline)
        path.addPolygon(points);        // an area is filled as if it were closed
    else if (shapeKind <= Line)
        path = Outline(shapeKind, startPoint, endPoint);
    if ((shapeKind == Rectangle || shapeKind == Ellipse) && !graphic.Rotation().isEmpty()) {
        rotation = XMLValue<double>(graphic.Rotation());
        path = TurnAbout((startPoint + endPoint) / 2, rotation).map(path);
    }
}

QPainterPath TDrawGraphic::Outline(ShapeKind kind, QPointF start, QPointF end)
{
    QPainterPath outline;
    if (kind == Line)
        outline.addPolygon(QPolygonF{start, end});
    else if (kind == Ellipse)
        outline.addEllipse(QRectF(start, end).normalized());
    else
        outline.addRect(QRectF(start, end).normalized());
    return outline;
}

QRectF TDrawGraphic::Extent() const
{
    const double reach = 24 + 3 * penWidth;         // of an arrow head, a needle's tip, a slanted letter, the handles
    return path.controlPointRect().adjusted(-reach, -reach, reach, reach);
}

void TDrawGraphic::MoveLastPoint(QPointF point)
{
    endPoint = point;
    if (shapeKind == Polyline)
        path.lineTo(point);
    else
        path = Outline(shapeKind, startPoint, point);
}

void TDrawGraphic::ApplyPath(const QPainterPath &outline, double angle)
{
    const QRectF bounds = outline.boundingRect();
    if (bounds.width() < 1 && bounds.height() < 1)
        return;
    path = outline;
    rotation = shapeKind == Rectangle || shapeKind == Ellipse ? angle : 0;      // other shapes have it in their points
    const QRectF upright = rotation ? TurnAbout(bounds.center(), -rotation).map(outline).boundingRect() : bounds;
    startPoint = shapeKind == Line ? QPointF(outline.elementAt(0)) : upright.topLeft();
    endPoint = shapeKind == Line ? QPointF(outline.elementAt(1)) : upright.bottomRight();
}

void TDrawGraphic::StoreSettings(TDrawGraphicSettings &settings) const
{
    settings.color = QColor(color);
    settings.alpha = qAlpha(color);
}

QString TDrawGraphic::GetPointsB64() const
{
    QByteArray bytes;
    const auto add = [&](QPointF point) {
        for (const double place : {point.x(), point.y()}) {
            // What turning there and back leaves of 100 must not be cut to 99.
            const quint16 low = qToLittleEndian(quint16(qint64(place + std::copysign(1e-4, place))));
            bytes.append(reinterpret_cast<const char *>(&low), 2);
        }
    };
    if (shapeKind == Polyline) {
        for (int i = 0; i < path.elementCount(); ++i)
            add(path.elementAt(i));
    } else {
        add(startPoint);
        add(endPoint);
    }
    const QString plain = QString::fromLatin1(bytes.toBase64());
    QString text;
    for (qsizetype i = 0; i < plain.size(); i += base64Line)
        text += plain.mid(i, base64Line) + (i + base64Line <= plain.size() ? "\r\n" : "");
    return text;
}

DrawItemRow TDrawGraphic::SaveToXML() const
{
    const Item item = NewDrawItem();
    item.SetDrawVersion(std::max(drawVersion_, itemType <= dtArrow ? firstPenVersion : 1));
    item.SetItemType(itemType);
    const TXMLGraphic graphic = item.Graphic();
    graphic.SetColor(ColorToHexText(color));
    graphic.SetPoints({});
    graphic.SetPointsB64(GetPointsB64());
    if (rotation)
        graphic.SetRotation(XMLText(rotation));
    WriteKind(graphic);
    item.OwnerDocument().SetEncoding("UTF-8");
    const bool isListed = itemType > dtArrow && itemType != dtText;
    return {item.OwnerDocument().XML(), isListed ? DrawTypes::KindName(DrawTool(itemType)) + DrawItemText::separator + Details() : QString()};
}

DrawItemRow TDrawGraphicEx::SaveToXML() const
{
    DrawItemRow row = TDrawGraphic::SaveToXML();
    row.comment = comment;
    return row;
}

// Pens

TDrawPen::TDrawPen(QPointF point, const TDrawGraphicSettings &settings) : TDrawGraphic(settings.tool, point, settings), penStyle(settings.penStyle)
{
    penWidth = settings.penWidth;
}

TDrawPen::TDrawPen(const Item &item) : TDrawGraphic(Between(item.Graphic().Pen().DrawType(), dtFreePen, dtArrow), item), penStyle(item.Graphic().Pen().Style())
{
    penWidth = std::clamp(item.Graphic().Pen().Width(), 0, mostPixelsOfPen);
}

void TDrawPen::Paint(QPainter &painter) const
{
    const QColor ink = QColor::fromRgba(color);
    const double width = std::max(1, penWidth);
    QPainterPath line = path;
    if (const QLineF shaft(endPoint, startPoint); itemType == dtArrow && shaft.length() > 0) {
        const double length = penWidth < 8 ? 8 + 2 * width : 2.5 * width;
        const QPointF back = (startPoint - endPoint) * (length / shaft.length()), across(-back.y() / 2, back.x() / 2);
        QPainterPath head;
        head.addPolygon(QPolygonF{endPoint, endPoint + back + across, endPoint + back - across});
        painter.fillPath(head, ink);
        line = shaft.length() > length ? Outline(Line, startPoint, endPoint + back) : QPainterPath();
    }
    // No hand draws so long a line, but a copy of a casebook can claim one: its dashes would take minutes.
    const int style = penStyle != psSolid && line.length() / width > mostDashes ? psSolid : penStyle;
    if (style == psSquares)
        return PaintSquares(painter, line, width, ink);
    const bool isRound = style == psCircles || (style != psDotted && (itemType == dtFreePen || itemType == dtEllipse));
    QPen pen(ink, width, Qt::SolidLine, isRound ? Qt::RoundCap : Qt::FlatCap, itemType == dtRectangle ? Qt::MiterJoin : Qt::RoundJoin);
    if (style == psDotted)
        pen.setDashPattern({1, 0.2});
    else if (style == psCircles)
        pen.setDashPattern({0.01, 1.19});       // Qt puts the caps outside of a dash
    painter.strokePath(line, pen);
}

bool TDrawPen::HitTest(QPointF point)
{
    if (!Extent().contains(point))
        return false;
    const double reach = std::max(penWidth, 2) / 2.0;
    for (const QPolygonF &points : path.toSubpathPolygons())
        for (qsizetype i = 1; i < points.size(); ++i)
            if (Distance(point, points[i - 1], points[i]) <= reach)
                return true;
    return false;
}

void TDrawPen::StoreSettings(TDrawGraphicSettings &settings) const
{
    TDrawGraphic::StoreSettings(settings);
    settings.penWidth = penWidth;
    settings.penStyle = penStyle;
}

void TDrawPen::WriteKind(const TXMLGraphic &graphic) const
{
    const auto pen = graphic.Pen();
    pen.SetWidth(penWidth);
    pen.SetStyle(penStyle);
    pen.SetDrawType(itemType);
}

// Areas

TDrawArea::TDrawArea(QPointF point, const TDrawGraphicSettings &settings) : TDrawGraphicEx(settings.tool, point, settings), pattern(settings.areaPattern) {}

TDrawArea::TDrawArea(const Item &item) : TDrawGraphicEx(Between(item.Graphic().Area().DrawType(), dtFreeArea, dtAreaEllipse), item)
{
    static const QHash<int, int> noLongerOffered{{0, 27}, {1, 26}, {8, 9}, {13, 15}};
    const auto area = item.Graphic().Area();
    pattern = noLongerOffered.value(area.Pattern(), area.Pattern());
    painMin = area.PainMin();
    painMax = area.PainMax();
    painKind = area.PainKind();
}

void TDrawArea::Paint(QPainter &painter) const
{
    painter.fillPath(path, pattern == -1 ? QBrush(QColor::fromRgba(color)) : Hatch(pattern, color));
}

void TDrawArea::StoreSettings(TDrawGraphicSettings &settings) const
{
    TDrawGraphic::StoreSettings(settings);
    settings.areaPattern = pattern;
}

void TDrawArea::WriteKind(const TXMLGraphic &graphic) const
{
    const auto area = graphic.Area();
    area.SetDrawType(itemType);
    area.SetPattern(pattern);
    area.SetPainMin(painMin);
    area.SetPainMax(painMax);
    area.SetPainKind(painKind);
}

QString TDrawArea::Details() const
{
    return DrawTypes::tr("VAS1: %1, VAS2: %2, %3").arg(painMin).arg(painMax).arg(NameOf(DrawTypes::PainKindNames(), painKind));
}

// Texts

TDrawText::TDrawText(QPointF point, const TDrawGraphicSettings &settings)
    : TDrawGraphicEx(dtText, point, settings), text(" "), fontName(settings.fontName), fontSize(settings.fontSize), fontStyle(settings.fontStyle),
      editing(true), caret_(1)
{
    Measure();
}

TDrawText::TDrawText(const Item &item) : TDrawGraphicEx(dtText, item)
{
    const auto stored = item.Graphic().Text();
    fontName = stored.FontName();
    fontSize = stored.FontSize();
    fontStyle = stored.FontStyle();
    text = stored.Text();
    caret_ = text.size();
    Measure();
}

QFont TDrawText::Font() const
{
    QFont font(fontName);
    font.setPixelSize(std::clamp(fontSize, 1, mostPixelsOfPen));
    font.setBold(fontStyle & dfBold);
    font.setItalic(fontStyle & dfItalic);
    font.setUnderline(fontStyle & dfUnderline);
    font.setStrikeOut(fontStyle & dfStrikeOut);
    font.setStyleStrategy(QFont::NoSubpixelAntialias);
    return font;
}

void TDrawText::Measure()
{
    const QFontMetricsF metrics(Font());
    const QStringList lines = QString(text.isEmpty() ? "X" : text).remove('\r').split('\n');        // an empty one can still be clicked
    double width = 1;
    for (const QString &line : lines)
        width = std::max(width, metrics.horizontalAdvance(line));
    path = Outline(Rectangle, startPoint, startPoint + QPointF(width, metrics.height() * lines.size()));
}

double TDrawText::Baseline() const
{
    return QFontMetricsF(Font()).ascent();
}

QRectF TDrawText::Caret() const
{
    const QFontMetricsF metrics(Font());
    const QString before = text.left(caret_).remove('\r');
    return {startPoint + QPointF(metrics.horizontalAdvance(before.section('\n', -1)), metrics.height() * before.count('\n')), QSizeF(3, metrics.height())};
}

void TDrawText::PaintText(QPainter &painter, QPointF at, const QColor &ink) const
{
    const QFontMetricsF metrics(Font());
    painter.setFont(Font());
    painter.setPen(ink);
    at.ry() += metrics.ascent();
    for (const QString &line : QString(text).remove('\r').split('\n')) {
        painter.drawText(at, line);
        at.ry() += metrics.height();
    }
}

void TDrawText::HandleKey(int key, const QString &typed)
{
    const auto beside = [this](bool right) {            // a letter may be several characters
        QTextBoundaryFinder letters(QTextBoundaryFinder::Grapheme, text);
        letters.setPosition(caret_);
        const qsizetype place = right ? letters.toNextBoundary() : letters.toPreviousBoundary();
        return place < 0 ? caret_ : place;
    };
    switch (key) {
    case Qt::Key_Return: case Qt::Key_Enter: case Qt::Key_Escape: Deselect(); break;
    case Qt::Key_Backspace: {
        const qsizetype end = std::exchange(caret_, beside(false));
        text.remove(caret_, end - caret_);
        break;
    }
    case Qt::Key_Delete: text.remove(caret_, beside(true) - caret_); break;
    case Qt::Key_Home: caret_ = 0; break;
    case Qt::Key_End: caret_ = text.size(); break;
    case Qt::Key_Left: case Qt::Key_Right: caret_ = beside(key == Qt::Key_Right); break;
    default:
        for (const QChar c : typed)
            if (c.isPrint() || c.isSurrogate())
                text.insert(caret_++, c);
    }
    Measure();
}

void TDrawText::StoreSettings(TDrawGraphicSettings &settings) const
{
    TDrawGraphic::StoreSettings(settings);
    settings.fontName = fontName;
    settings.fontSize = fontSize;
    settings.fontStyle = fontStyle;
}

void TDrawText::WriteKind(const TXMLGraphic &graphic) const
{
    const auto stored = graphic.Text();
    stored.SetFontName(fontName);
    stored.SetFontSize(fontSize);
    stored.SetFontStyle(fontStyle);
    stored.SetText(text);
}
