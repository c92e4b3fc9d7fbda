#include "reports/producer.h"
#include "core/base/error.h"
#include "tests/support/run/run.h"
#include "tests/support/window/window.h"
#include <QPrinter>
#include <QTcpServer>

namespace {
// A print service of this test's own with three printers. It keeps every job as it came. "Tray" has A4 and A5, "Roll" takes free sizes as well,
// "Plain" has no driver that would tell any.
class PrintQueue {
public:
    PrintQueue()
    {
        const QString root = folder_.path();
        for (const char *const name : {"ppd", "var"})
            QDir(root).mkpath(name);
        Write("cups-files.conf", QString("ServerRoot %1\nCacheDir %1/var\nStateDir %1/var\nRequestRoot %1/var\nTempDir %1/var\nAccessLog %1/log\nErrorLog %1/log\n"
                                         "PageLog %1/pages\nFileDevice Yes\nSandboxing relaxed\n").arg(root));
        Write("cupsd.conf", QString("Listen %1/socket\nBrowsing Off\nPreserveJobFiles Yes\n<Location />\nAllow all\n</Location>\n").arg(root));
        Write("printers.conf", "<DefaultPrinter Tray>\nDeviceURI file:/dev/null\nState Idle\nAccepting Yes\n</DefaultPrinter>\n"
                               "<Printer Roll>\nDeviceURI file:/dev/null\nState Idle\nAccepting Yes\n</Printer>\n"
                               "<Printer Plain>\nDeviceURI file:/dev/null\nState Idle\nAccepting Yes\n</Printer>\n");
        QString sizes = "*PPD-Adobe: \"4.3\"\n*FormatVersion: \"4.3\"\n*FileVersion: \"1.0\"\n*LanguageVersion: English\n*LanguageEncoding: ISOLatin1\n"
                        "*PCFileName: \"TEST.PPD\"\n*Manufacturer: \"Test\"\n*Product: \"(Test)\"\n*ModelName: \"Test\"\n*ShortNickName: \"Test\"\n*NickName: \"Test\"\n"
                        "*PSVersion: \"(3010.000) 0\"\n*LanguageLevel: \"3\"\n*ColorDevice: True\n*DefaultColorSpace: RGB\n"
                        "*cupsFilter2: \"application/pdf application/pdf 0 -\"\n";
        for (const char *const option : {"PageSize", "PageRegion"})
            sizes += QString("*OpenUI *%1: PickOne\n*Default%1: A4\n*%1 A4/A4: \"<</PageSize[595 842]>>setpagedevice\"\n"
                             "*%1 A5/A5: \"<</PageSize[420 595]>>setpagedevice\"\n*CloseUI: *%1\n").arg(option);
        sizes += "*DefaultImageableArea: A4\n*ImageableArea A4/A4: \"12 12 583 830\"\n*ImageableArea A5/A5: \"12 12 408 583\"\n"
                 "*DefaultPaperDimension: A4\n*PaperDimension A4/A4: \"595 842\"\n*PaperDimension A5/A5: \"420 595\"\n";
        Write("ppd/Tray.ppd", sizes);
        Write("ppd/Roll.ppd", sizes + "*CustomPageSize True: \"pop pop pop <</PageSize[5 -2 roll]/ImagingBBox null>>setpagedevice\"\n"
                                      "*ParamCustomPageSize Width: 1 points 72 612\n*ParamCustomPageSize Height: 2 points 72 1008\n"
                                      "*ParamCustomPageSize WidthOffset: 3 points 0 0\n*ParamCustomPageSize HeightOffset: 4 points 0 0\n"
                                      "*ParamCustomPageSize Orientation: 5 int 0 0\n*MaxMediaWidth: \"612\"\n*MaxMediaHeight: \"1008\"\n"
                                      "*HWMargins: 12 12 12 12\n*VariablePaperSize: True\n");
        server_.start("/usr/sbin/cupsd", {"-f", "-c", root + "/cupsd.conf", "-s", root + "/cups-files.conf"});
        qputenv("CUPS_SERVER", QFile::encodeName(root + "/socket"));
    }
    ~PrintQueue()
    {
        server_.terminate();
        server_.waitForFinished();
    }
    bool IsOpen()
    {
        for (int i = 0; i < 100 && server_.state() != QProcess::NotRunning && Printers().names().size() < 3; ++i)
            QTest::qWait(50);
        return Printers().names().size() == 3;
    }

    // The paper of the newest job, a point a pixel.
    QImage Paper() const
    {
        const QString job = QDir(folder_.filePath("var")).entryList({"d*"}, QDir::Files, QDir::Name).value(count_++), picture = folder_.filePath("paper");
        QProcess::execute("pdftoppm", {"-r", "72", "-png", "-singlefile", folder_.filePath("var/" + job), picture});
        return QImage(picture + ".png");
    }
    QString Names() const                   // of all jobs, as everybody at the queue reads them
    {
        QFile log(folder_.filePath("pages"));
        return log.open(QFile::ReadOnly) ? QString::fromUtf8(log.readAll()) : QString();
    }

private:
    void Write(const QString &name, const QString &text) const
    {
        if (QFile file(folder_.filePath(name)); !file.open(QFile::WriteOnly) || file.write(text.toUtf8()) < 0)
            qFatal("%s", qPrintable(file.errorString()));
    }
    const QTemporaryDir folder_;
    QProcess server_;
    mutable int count_ = 0;
};

// Where it is black
QRect Ink(const QImage &paper)
{
    QRect ink;
    for (int y = 0; y < paper.height(); ++y)
        for (int x = 0; x < paper.width(); ++x)
            if (qGray(paper.pixel(x, y)) < 128)
                ink |= QRect(x, y, 1, 1);
    return ink;
}
}

class TestPrintQueue : public QObject {
    Q_OBJECT

private slots:
    // Each page has a black box 30 points from its corner.
    void pagesLieOnThePaperAsTheyWereLaidOut()
    {
        PrintQueue queue;
        if (!queue.IsOpen())
            QSKIP("No print service can run here.");
        const QSize a4(595, 842), a5(420, 595), strip(300, 900);
        const struct {
            const char *printer;
            QSize page, paper;
            QRect ink;
        } cases[] = {
            {"Tray", a4, a4, {30, 30, 100, 50}},
            {"Tray", a4.transposed(), a4.transposed(), {30, 30, 100, 50}},
            {"Tray", a5, a5, {30, 30, 100, 50}},
            {"Tray", strip, a4, {28, 28, 94, 47}},              // made to fit
            {"Roll", a4, a4, {30, 30, 100, 50}},
            {"Roll", a4.transposed(), a4.transposed(), {30, 30, 100, 50}},
            {"Roll", strip, strip, {30, 30, 100, 50}},
            {"Plain", a4, a4, {30, 30, 100, 50}},
            {"Plain", a4.transposed(), a4.transposed(), {30, 30, 100, 50}},
        };
        for (const auto &[printer, size, paper, ink] : cases) {
            Page page{.size = QSizeF(size) * unitsPerPoint};
            page.Fill(QRectF(300, 300, 1000, 500), Qt::black);
            Printers().print({.printerName = printer, .jobName = "Receipt"}, {page});
            const QImage printed = queue.Paper();
            const QString what = QString("%1 %2x%3").arg(printer).arg(size.width()).arg(size.height());
            const QRect found = Ink(printed);
            const int differences[] = {printed.width() - paper.width(), printed.height() - paper.height(), found.x() - ink.x(), found.y() - ink.y(),
                                       found.width() - ink.width(), found.height() - ink.height()};
            for (const int difference : differences)
                QVERIFY2(std::abs(difference) <= 1, qPrintable(QString("%1 %2x%3: %4x%5 with %6,%7 %8x%9").arg(printer).arg(size.width()).arg(size.height())
                    .arg(printed.width()).arg(printed.height()).arg(found.x()).arg(found.y()).arg(found.width()).arg(found.height())));
        }
        QCOMPARE(queue.Names().count("Receipt"), std::size(cases));

        // Paper that the user has laid across in the properties
        const auto chosen = OpenPrinter("Tray");
        QPageLayout layout = chosen->pageLayout();
        layout.setOrientation(QPageLayout::Landscape);
        QVERIFY(chosen->setPageLayout(layout));
        Page page{.size = QSizeF(a4) * unitsPerPoint};
        page.Fill(QRectF(300, 300, 1000, 500), Qt::black);
        Printers().print({.printerName = "Tray", .printer = chosen}, {page});
        const QImage printed = queue.Paper();
        QVERIFY(printed.width() > printed.height());
        QCOMPARE(Ink(printed), QRect(21, 21, 71, 36));
    }

    void aServiceThatNeverAnswersIsGivenUp()
    {
        QTcpServer silent;
        QVERIFY(silent.listen(QHostAddress::LocalHost));
        qputenv("CUPS_SERVER", QString("127.0.0.1:%1").arg(silent.serverPort()).toLatin1());
        AnswerDialog([](QWidget &dialog) { dialog.findChild<QPushButton *>()->click(); });
        QVERIFY_THROWS_EXCEPTION(Error, Printers().print({.printerName = "Tray"}, {Page()}));
    }
};

TEST_CLASS(TestPrintQueue)
#include "printqueue.moc"
