#include "framework/display.h"
#include "tests/support/run/run.h"
#include <QTcpServer>

class TestDisplay : public QObject {
    Q_OBJECT

private slots:
    // Qt's VNC asks for all addresses: of both kinds, or on a machine without IPv6 for those of IPv4.
    void theWindowIsServedOnThisComputerOnly()
    {
        const QByteArray platform = qgetenv("QT_QPA_PLATFORM");
        const auto restore = qScopeGuard([&] { qputenv("QT_QPA_PLATFORM", platform); });
        qputenv("QT_QPA_PLATFORM", "vnc");
        PrepareDisplay();
        for (const auto all : {QHostAddress::Any, QHostAddress::AnyIPv4}) {
            QTcpServer server;
            QVERIFY(server.listen(all));
            QVERIFY2(server.serverAddress().isLoopback(), qPrintable(server.serverAddress().toString()));
        }
    }
};

TEST_CLASS(TestDisplay)
#include "display.moc"
