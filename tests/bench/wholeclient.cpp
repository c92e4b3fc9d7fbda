#include "allmodules.h"
#include "core/base/resources.h"
#include "server/loader.h"
#include "tests/support/run/run.h"
#include "tests/support/window/mainwindow.h"

// The main window as it is shipped. Each casebook is opened once, for the first time is what a user waits for.
class BenchWholeClient : public QObject {
    Q_OBJECT

    std::unique_ptr<MainWindow> client_;
    double first_ = 0;

private slots:
    void initTestCase()
    {
        RegisterModules();
        client_ = std::make_unique<MainWindow>();
        const DateTime now = Now();
        LoadFiles(client_->clinic.server, client_->clinic.store, {ResourceFile("sample/30-history.json")});
        SetNow(now);
    }
    void cleanupTestCase() { client_.reset(); }

    void firstCaseBook()                // 300 ms
    {
        if (!first_) {                  // Qt runs a benchmark once before it measures
            QElapsedTimer timer;
            timer.start();
            client_->Open("Journal:7:530#");
            client_->window.grab();
            first_ = timer.elapsed();
        }
        QTest::setBenchmarkResult(first_, QTest::WalltimeMilliseconds);
    }
    void switching()                    // 50 ms
    {
        client_->Open("Journal:7:516#");
        int turn = 0;
        QBENCHMARK {
            client_->window.SwitchToContainer(1 + turn++ % 2);
            QApplication::processEvents();
        }
    }
    void memoryOfFifteenCaseBooks()     // 300 MB
    {
        for (int patient = 601; patient < 614; ++patient)
            client_->Open(QString("Journal:7:%1#").arg(patient));
        QVERIFY(client_->window.containers->GetContainer(15));
        QFile status("/proc/self/status");
        QVERIFY(status.open(QFile::ReadOnly));
        QTest::setBenchmarkResult(QRegularExpression("VmRSS:\\s*(\\d+)").match(status.readAll()).captured(1).toDouble() * 1024, QTest::BytesAllocated);
    }
};

TEST_CLASS(BenchWholeClient)
#include "wholeclient.moc"
