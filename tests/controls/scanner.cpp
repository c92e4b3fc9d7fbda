#include "controls/scanner.h"
#include "core/base/error.h"
#include "tests/support/run/run.h"
#include <arpa/inet.h>
#include <csignal>

namespace {
// What the user sees while the page arrives.
void Meanwhile(int milliseconds, std::function<void(QProgressDialog &)> act)
{
    QTimer::singleShot(milliseconds, qApp, [act] {
        auto *const dialog = qobject_cast<QProgressDialog *>(QApplication::activeModalWidget());
        QVERIFY(dialog);
        act(*dialog);
    });
}

QList<pid_t> Programs()
{
    QFile children(QString("/proc/self/task/%1/children").arg(getpid()));
    QList<pid_t> programs;
    if (children.open(QIODevice::ReadOnly))
        for (const QByteArray &id : children.readAll().simplified().split(' '))
            if (const int program = id.toInt())
                programs << program;
    return programs;
}
}

class TestScanner : public QObject {
    Q_OBJECT

private slots:
    void initTestCase()
    {
        Write("dll.conf", "test\n");
        qputenv("SANE_CONFIG_DIR", folder_.path().toLocal8Bit());
    }
    void init() { SetDevice({}); }

    void scansInColour()
    {
        QList<ScanSource> sources;
        FindScanSources(&owner_, [&](const QList<ScanSource> &found) { sources = found; });
        QTRY_COMPARE_WITH_TIMEOUT(sources.size(), 1, 20'000);
        const QImage picture = Scan(sources[0], {.resolution = 50}, &owner_);
        QCOMPARE(picture.size(), QSize(157, 196));
        QSet<QRgb> colours;
        for (int y = 0; y < picture.height(); ++y)
            for (int x = 0; x < picture.width(); ++x)
                colours << picture.pixel(x, y);
        QVERIFY(colours.contains(qRgb(255, 0, 0)) && colours.contains(qRgb(0, 0, 255)));
    }

    void oneThatHangsInTheNetworkHidesNoOther()
    {
        const int silent = socket(AF_INET, SOCK_STREAM, 0);         // takes the call and never answers
        sockaddr_in address{AF_INET, htons(6566), {htonl(INADDR_LOOPBACK + 0x10000 + uint(getpid()) % 0x8000 * 2)}, {}};
        QVERIFY(bind(silent, reinterpret_cast<const sockaddr *>(&address), sizeof address) == 0 && listen(silent, 5) == 0);
        Write("dll.conf", "net\ntest\n");
        Write("net.conf", QByteArray(inet_ntoa(address.sin_addr)) + '\n');
        const auto alone = qScopeGuard([&] {
            close(silent);
            Write("dll.conf", "test\n");
        });
        QList<ScanSource> sources;
        const auto *const search = FindScanSources(&owner_, [&](const QList<ScanSource> &found) { sources = found; });
        QTest::qWait(3000);
        QVERIFY(search->state() == QProcess::Running && sources.isEmpty());
        kill(pid_t(search->processId()), SIGKILL);      // as when the user has waited long enough
        QTRY_COMPARE(sources.size(), 1);
    }

    void aPageIsMarkedWithTheResolutionThatTheScannerTook()
    {
        SetDevice("resolution_min 100\nresolution 100\n");
        const QImage picture = Scan(source_, {.resolution = 50}, &owner_);
        QCOMPARE(picture.width(), 314);
        QCOMPARE(qRound(picture.dotsPerMeterX() * 0.0254), 100);
    }

    void aPageThatCouldNotBeOpenedAgainIsRefused()
    {
        SetDevice("geometry_max 300\nbr_x 210\nbr_y 297\n");
        QVERIFY_THROWS_EXCEPTION(Error, Scan(source_, {.resolution = 1200}, &owner_));
    }

    void theWindowWaitsFromTheFirstMoment()
    {
        SetDevice("read-delay true\nread-delay-duration 200000\nread-limit true\nread-limit-size 100\n");
        Meanwhile(0, [](QProgressDialog &dialog) { QVERIFY(dialog.isVisible()); });
        Meanwhile(1500, [](QProgressDialog &dialog) { dialog.findChild<QPushButton *>()->click(); });
        QVERIFY(Scan(source_, {.resolution = 300}, &owner_).isNull());
        QCOMPARE(Programs(), {});
    }

    void aScannerThatIsSwitchedOffEndsTheScan()
    {
        SetDevice("read-delay true\nread-delay-duration 200000\nread-limit true\nread-limit-size 100\n");
        Meanwhile(1000, [](QProgressDialog &) {
            QCOMPARE(Programs().size(), 1);
            kill(Programs()[0], SIGSTOP);
        });
        QVERIFY_THROWS_EXCEPTION(Error, Scan(source_, {.resolution = 300, .patience = std::chrono::seconds(2)}, &owner_));
        QCOMPARE(Programs(), {});
    }

private:
    void Write(const char *name, const QByteArray &text)
    {
        QFile file(folder_.filePath(name));
        QVERIFY(file.open(QIODevice::WriteOnly) && file.write(text) > 0);
    }
    void SetDevice(const QByteArray &settings) { Write("test.conf", "number_of_devices 1\nmode Color\ntest-picture \"Color pattern\"\n" + settings); }

    QTemporaryDir folder_;              // with the scanner of the scanning library's own tests
    const ScanSource source_{"test:0", {}};
    QWidget owner_;
};

TEST_CLASS(TestScanner)
#include "scanner.moc"
