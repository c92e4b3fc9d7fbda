#include "controls/scanner.h"
#include "controls/imagefile.h"
#include "core/base/error.h"
#include "core/base/guarded.h"

namespace {
struct Scanners {
    Q_DECLARE_TR_FUNCTIONS(Scanners)
};

constexpr int searchMilliseconds = 20'000, cancelMilliseconds = 3000;

class ScanProgram : public QProcess {
public:
    explicit ScanProgram(const QStringList &arguments, QObject *parent = nullptr) : QProcess(parent)
    {
        start(QCoreApplication::applicationDirPath() + "/zrk-scan", arguments);
        waitForStarted();
    }
    ~ScanProgram() override
    {
        disconnect();
        if (state() == NotRunning)
            return;
        terminate();
        if (waitForFinished(cancelMilliseconds))
            return;
        kill();
        waitForFinished();
    }
    void Check()
    {
        if (state() != NotRunning || exitStatus() != NormalExit)
            throw Error(Scanners::tr("The scanner does not answer."));
        if (exitCode() == pageIsTooLarge)
            throw Error(Scanners::tr("With so many dots an inch the page would be too large to be opened again. Choose fewer."));
        if (error() == FailedToStart || exitCode())
            throw Error(Scanners::tr("The scanner does not answer as it should: %1").arg(QString::fromLocal8Bit(readAllStandardError())));
    }
    QStringList Lines() { return QString::fromLocal8Bit(readAllStandardOutput()).split('\n', Qt::SkipEmptyParts); }
};

struct Page {
    int width = 0, lines = 0, bytesPerLine = 0, depth = 0, samples = 0, resolution = 0;
    qsizetype Size() const { return qsizetype(std::max(0, lines)) * bytesPerLine; }         // unknown for hand-held ones
};

// Reads data that come line by line. Devices that scan each colour by itself are no longer made, and not supported.
QImage ToImage(const QByteArray &data, const Page &page)
{
    const int lines = int(data.size() / std::max(1, page.bytesPerLine)), bytes = page.depth == 16 ? 2 : 1;
    QImage image(page.width, lines, QImage::Format_RGB32);
    for (int y = 0; y < lines; ++y) {
        const auto *const line = reinterpret_cast<const uchar *>(data.constData()) + qsizetype(y) * page.bytesPerLine;
        auto *const pixels = reinterpret_cast<QRgb *>(image.scanLine(y));
        for (int x = 0; x < page.width; ++x) {
            // The higher byte of 16 bits stands last on the machines that we run on; in black and white a set bit is ink.
            const auto sample = [&](int n) { return int(line[(x * page.samples + n) * bytes + bytes - 1]); };
            const int grey = page.depth == 1 ? (line[x / 8] >> (7 - x % 8) & 1 ? 0 : 255) : sample(0);
            pixels[x] = page.samples == 3 ? qRgb(sample(0), sample(1), sample(2)) : qRgb(grey, grey, grey);
        }
    }
    return image;
}
}

QProcess *FindScanSources(QObject *receiver, std::function<void(const QList<ScanSource> &)> found)
{
    auto *const program = new ScanProgram({}, receiver);
    QTimer::singleShot(searchMilliseconds, program, &QProcess::kill);
    on(program, &QProcess::finished, receiver, [=] {
        program->deleteLater();
        QList<ScanSource> sources;
        // On the glass of the same model in another room can lie another patient's paper.
        for (const QStringList lines = program->Lines(); const QString &line : lines) {
            const QString name = line.section('\t', 0, 0), model = line.section('\t', 1);
            sources << ScanSource{name, lines.filter('\t' + model).size() > 1 ? model + ", " + name : model};
        }
        found(sources);
    });
    return program;
}

QList<int> ScanResolutions(const ScanSource &source)
{
    ScanProgram program({source.name});
    program.waitForFinished(searchMilliseconds);
    program.Check();
    QList<int> offered;
    for (const QString &line : program.Lines())
        offered << line.toInt();
    return offered;
}

QImage Scan(const ScanSource &source, const ScanOptions &options, QWidget *owner)
{
    QProgressDialog progress(Scanners::tr("Scanning..."), Scanners::tr("Cancel"), 0, 0, owner);
    ScanProgram program({source.name, options.colour ? "colour" : "ink", QString::number(options.resolution)});
    Page page;
    QByteArray data;
    QTimer silence;
    silence.setSingleShot(true);
    silence.start(options.patience);
    on(&silence, &QTimer::timeout, &progress, [&] { progress.done(0); });
    on(&program, &QProcess::finished, &progress, [&] { progress.done(0); });
    const auto read = [&] {
        if (!page.width && program.canReadLine()) {
            QTextStream head(program.readLine());
            head >> page.width >> page.lines >> page.bytesPerLine >> page.depth >> page.samples >> page.resolution;
        }
        if (page.width)
            data += program.readAllStandardOutput();
    };
    on(&program, &QProcess::readyReadStandardOutput, &progress, [&] {
        silence.start();
        read();
        if (page.Size()) {
            progress.setMaximum(100);
            progress.setValue(int(std::min<qsizetype>(99, data.size() * 100 / page.Size())));
        }
    });
    if (program.state() == QProcess::Running)
        progress.exec();
    if (progress.wasCanceled())
        return {};
    program.Check();
    read();
    QImage image = ToImage(data, page);
    if (const int dots = page.resolution ? page.resolution : options.resolution)
        SetResolution(image, dots);
    return image;
}
