#include "controls/imagefile.h"
#include "tests/support/drawdesk.h"
#include "tests/support/run/run.h"

namespace {
// "Axel" on 4000 by 3000 pixels with 200 objects, ten of them free lines of 3,000 points in the corner that the window shows.
void Enlarge(SampleClinic &clinic)
{
    QImage image(4000, 3000, QImage::Format_RGB32);
    image.fill(0xF6EBE0);
    clinic.Run("UPDATE DrawImage SET Image = ? WHERE ImageID = 1", {WriteImageFile({.image = image, .format = ImageFile::Png})});
    TDrawGraphicSettings settings;
    for (int order = 1; order < 200; ++order) {
        const bool isLine = order <= 10;
        settings.tool = isLine ? dtFreePen : order % 4 + 1;
        TDrawPen pen(isLine ? QPointF(10, 50 * order) : QPointF(order * 19, order * 97 % 2900), settings);
        for (int i = 1; i < (isLine ? 3000 : 2); ++i)
            pen.MoveLastPoint(pen.startPoint + (isLine ? QPointF(i / 5 + 20 * std::sin(i / 5.0), 20 * std::cos(i / 5.0)) : QPointF(80, 60)));
        clinic.Run("INSERT INTO DrawingItem (DataRowID, Version, ImageID, SortOrder, ItemXML) VALUES (2102, 1, 1, ?, ?)", {order, pen.SaveToXML().itemXML});
    }
}
}

class BenchDrawing : public QObject {
    Q_OBJECT

private slots:
    // At most 2 s.
    void open()
    {
        DrawDesk desk;
        Enlarge(desk.clinic);
        desk.Show(516);
        QBENCHMARK_ONCE {
            TFrameDrawImage *const canvas = desk.Edit(2102)->Canvas();
            canvas->Image->repaint();
            QCOMPARE(canvas->Items().size(), 200);
        }
    }

    // At most 33 ms, here with one of the long lines.
    void dragStep()
    {
        DrawDesk desk;
        Enlarge(desk.clinic);
        TFrameDrawImage &canvas = *desk.Edit(2102)->Canvas();
        MouseOn(canvas, QEvent::MouseButtonPress, {10, 260});
        QCOMPARE(canvas.Current(), canvas.Items()[5].get());
        QApplication::processEvents();
        int step = 0;
        QBENCHMARK {
            MouseOn(canvas, QEvent::MouseMove, {20 + ++step % 50, 270});
            QApplication::processEvents();
        }
    }
};

TEST_CLASS(BenchDrawing)
#include "drawingspeed.moc"
