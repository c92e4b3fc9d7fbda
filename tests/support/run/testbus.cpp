#include "tests/support/run/testbus.h"
#include <csignal>
#include <sys/prctl.h>

void StartTestBus()
{
    static QProcess *bus = nullptr;
    if (bus)
        return;
    QDir().mkpath(QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + "/dbus-1/services");
    bus = new QProcess(qApp);
    bus->setChildProcessModifier([] { prctl(PR_SET_PDEATHSIG, SIGKILL); });     // also when the test crashes
    bus->start("dbus-daemon", {"--session", "--nofork", "--print-address"});
    if (!bus->waitForReadyRead())
        qFatal("No bus: %s", qPrintable(bus->errorString()));
    qputenv("DBUS_SESSION_BUS_ADDRESS", bus->readLine().trimmed());
    qAddPostRoutine([] {
        bus->kill();
        bus->waitForFinished();
    });
}
