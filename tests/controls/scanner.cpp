#include "controls/scanner.h"
#include "tests/support/run/run.h"

class TestScanner : public QObject {
    Q_OBJECT

private slots:
    void scansInColour()
    {
        QTemporaryDir folder;           // with the scanner of the scanning library's own tests
        const auto write = [&](const char *name, const char *text) {
            QFile file(folder.filePath(name));
            QVERIFY(file.open(QIODevice::WriteOnly) && file.write(text) > 0);
        };
        write("dll.conf", "test\n");
        write("test.conf", "number_of_devices 1\nmode Color\ntest-picture \"Color pattern\"\n");
        qputenv("SANE_CONFIG_DIR", folder.path().toLocal8Bit());
        const QList<ScanSource> sources = ScanSources();
        QCOMPARE(sources.size(), 1);
        QWidget owner;
        const QImage picture = Scan(sources[0], {.resolution = 50}, &owner);
        QCOMPARE(picture.size(), QSize(157, 196));
        QSet<QRgb> colours;
        for (int y = 0; y < picture.height(); ++y)
            for (int x = 0; x < picture.width(); ++x)
                colours << picture.pixel(x, y);
        QVERIFY(colours.contains(qRgb(255, 0, 0)) && colours.contains(qRgb(0, 0, 255)));
    }
};

TEST_CLASS(TestScanner)
#include "scanner.moc"
