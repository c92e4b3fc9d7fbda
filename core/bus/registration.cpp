#include "core/bus/registration.h"
#include "core/base/savefile.h"
#include <QtDBus>

QString ServiceOfClass(const QString &classID)
{
    return "zarvik.C" + classID.mid(1, 36).toUpper().replace('-', '_');
}

bool IsServiceRegistered(const QString &name)
{
    const QDBusConnection bus = QDBusConnection::sessionBus();
    return bus.isConnected() && (bus.interface()->activatableServiceNames().value().contains(name) || bus.interface()->isServiceRegistered(name));
}

bool IsClassRegistered(const QString &classID)
{
    return IsServiceRegistered(ServiceOfClass(classID));
}

bool HandleRegistration(int argc, char **argv, const QString &name)
{
    const QStringList arguments(argv, argv + argc);
    const bool add = arguments.contains("-REGSERVER", Qt::CaseInsensitive);
    if (!add && !arguments.contains("-UNREGSERVER", Qt::CaseInsensitive))
        return false;
    const QCoreApplication app(argc, argv);
    const QString folder = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + "/dbus-1/services";
    const QString fileName = folder + '/' + name + ".service";
    if (add) {
        QDir().mkpath(folder);
        const QString program = QCoreApplication::applicationFilePath().replace('\\', "\\\\").replace('"', "\\\"");
        SaveFile(fileName, QString("[D-BUS Service]\nName=%1\nExec=\"%2\"\n").arg(name, program).toUtf8());
    } else {
        QFile::remove(fileName);
    }
    // The bus has to be told of the new file. Without a bus there is nothing to do: the next one reads the file.
    const QDBusConnection bus = QDBusConnection::sessionBus();
    if (bus.isConnected())
        bus.call(QDBusMessage::createMethodCall("org.freedesktop.DBus", "/org/freedesktop/DBus", "org.freedesktop.DBus", "ReloadConfig"));
    return true;
}
