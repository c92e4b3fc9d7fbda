#include "core/bus/bus.h"

// listen [2]: prints what the hub tells its listeners, as one of the first or of the second kind.
int main(int argc, char **argv)
{
    QCoreApplication app(argc, argv);
    const bool second = app.arguments().value(1) == "2";
    try {
        BusConnection connection;
        QObject::connect(&connection, &BusConnection::Heard, [](const QString &event, const QVariantList &arguments) {
            QTextStream out(stdout);
            out << event;
            for (const QVariant &argument : arguments)
                out << ' ' << argument.toString();
            out << '\n';
        });
        QObject::connect(&connection, &BusConnection::BusEnded, &app, &QCoreApplication::quit);
        connection.Listen(bus::hub, second ? bus::events2 : bus::events);
        connection.Call(bus::hub, second ? bus::event2 : bus::event, "Connect");
        return app.exec();
    } catch (const BusError &e) {
        fprintf(stderr, "listen: %s\n", e.what());
        return 1;
    }
}
