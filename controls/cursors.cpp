#include "controls/cursors.h"

QCursor CursorOf(ScreenCursor number)
{
    const auto picture = [](const char *name, int x, int y) { return QCursor(QPixmap::fromImage(KeyedBitmap(ResourceBitmap(name))), x, y); };
    static QHash<int, QCursor> *const pictures = new QHash<int, QCursor>{           // never freed: the display is gone before them
        {crDrawPen, picture("DRAWCURPEN", 1, 22)}, {crDrawArea, picture("DRAWCURAREA", 7, 7)},
        {crDrawTens, picture("DRAWTENS", 0, 0)}, {crDrawUltra, picture("DRAWULTRA", 0, 0)}};
    switch (number) {
    case crIBeam: return Qt::IBeamCursor;
    case crDrawPointer: return Qt::ArrowCursor;
    case crDrawPointerOn: return Qt::PointingHandCursor;
    case crDrawMove: return Qt::SizeAllCursor;
    case crDrawHand: return Qt::OpenHandCursor;
    default: return pictures->value(number, Qt::CrossCursor);
    }
}

QImage ResourceBitmap(const QString &name)
{
    Q_INIT_RESOURCE(bitmaps);
    return QImage(":/bitmaps/" + name.toLower() + ".png");
}

QImage KeyedBitmap(const QImage &bitmap, QRgb black)
{
    QImage keyed = bitmap.convertToFormat(QImage::Format_ARGB32);
    const QRgb key = keyed.isNull() ? 0 : keyed.pixel(0, 0);
    for (int y = 0; y < keyed.height(); ++y)
        for (QRgb &pixel : std::span(reinterpret_cast<QRgb *>(keyed.scanLine(y)), keyed.width()))
            pixel = pixel == key ? 0 : pixel == 0xFF000000 ? black : pixel;
    return keyed;
}
