#include "frames/imageframe.h"
#include "modules/documents/document_overview.h"
#include "tests/support/casebooks.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"
#include <malloc.h>

class BenchDocuments : public QObject {
    Q_OBJECT

    static QImage Stripes(QSize size, QImage::Format format)
    {
        QImage image(size, format);
        image.fill(Qt::white);
        QPainter painter(&image);
        for (int y = 0; y < size.height(); y += 40)
            for (int x = y % 70; x < size.width(); x += 70)
                painter.fillRect(x, y, 30, 12, Qt::black);
        return image;
    }

private slots:
    void initTestCase()
    {
        // Keep freed memory: a busy virtual machine takes longer to give 100 MB anew than an image takes to turn.
        mallopt(M_TRIM_THRESHOLD, 1 << 30);
        mallopt(M_MMAP_MAX, 0);
    }

    void aListOf3000In40HeadlinesAnd15Units()
    {
        RegisterModuleDataClass<TZVDocumentData>();
        CaseBooks desk;
        for (int i = 0; i < 40; ++i) {
            desk.clinic.Run("INSERT INTO Term (TermID, TermName) VALUES (?, ?)", {90000 + i, QString("Rubrik %1").arg(i)});
            desk.clinic.Run("INSERT INTO TermUse (TermUsageID, TermID, Active) VALUES (13, ?, 1)", {90000 + i});
            desk.clinic.Run("INSERT INTO Unit (UnitID, Name, Active) VALUES (?, ?, 1)", {900 + i, QString("Enhet %1").arg(i)});
        }
        for (int i = 0; i < 3000; ++i) {
            const DataRowID id = desk.clinic.Add(80, {{"DocName", "Brev"}, {"HeadingID", 90000 + i % 40}}, 516);
            desk.clinic.Run("UPDATE DataRow SET UnitID = ? WHERE DataRowID = ?", {900 + i % 15, id});
        }
        auto *const list = desk.Open<TfrmDocumentOverView>("miDocument;mcOverView;-1:");
        QBENCHMARK { list->Refresh(); }
    }

    void aPhotoOf24Megapixels_data()
    {
        QTest::addColumn<QByteArray>("tool");
        for (const char *tool : {"open", "btnRotateRight", "btnZin"})
            QTest::newRow(tool) << QByteArray(tool);
    }
    void aPhotoOf24Megapixels()
    {
        QFETCH(const QByteArray, tool);
        const QByteArray photo = WriteImageFile({.image = Stripes({6000, 4000}, QImage::Format_RGB32), .format = ImageFile::Jpeg});
        TZVImgFrame frame;
        frame.resize(1000, 700);
        frame.show();
        frame.LoadImage(photo);
        QBENCHMARK {
            tool == "open" ? frame.LoadImage(photo) : void(Trigger(frame, tool));
            frame.grab();
        }
    }

    void aPageOf600DotsIsStored()
    {
        const ImageFile page{.image = Stripes({4961, 7016}, QImage::Format_Grayscale8), .format = ImageFile::Tiff,
                             .compression = ImageFile::Group4, .blackAndWhite = true};
        QBENCHMARK { WriteImageFile(page); }
    }

    void fiveThousandStrokesAreDrawn()
    {
        CaseBooks desk;
        TFrameInk ink({.inkEnabled = true}, true);
        for (int i = 0; i < 5000; ++i) {
            const QPointF start(i * 37 % 960, i * 11 % 680);
            ink.PenDown(start);
            for (int step = 1; step < 8; ++step)
                ink.PenMove(start + QPointF(step * 3, step % 3 * 4));
            ink.PenUp();
        }
        QImage screen(1000, 700, QImage::Format_RGB32);
        QPainter painter(&screen);
        QBENCHMARK { ink.Draw(painter, screen.rect()); }
    }
};

TEST_CLASS(BenchDocuments)
#include "documents.moc"
