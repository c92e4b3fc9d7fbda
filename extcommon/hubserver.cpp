#include "extcommon/hubserver.h"
#include "core/bus/bus.h"

namespace {
class HubServer : public IZRKServer {
public:
    explicit HubServer(const QString &key)
    {
        if (!key.isEmpty())
            Parse(key);
    }
    QString Parse(const QString &text) override { return bus_.Call(bus::hub, bus::server, "ParseGuarded", {text}).toString(); }
    int Execute(const QString &command) override { return bus_.Call(bus::hub, bus::server, "Execute", {command}).toInt(); }
    bool ZRKConnected() override
    {
        return !bus_.OwnerOf(bus::hub).isEmpty() && bus_.Property(bus::hub, bus::hubWindow, "ZRK_CONNECTED").toInt() != 0;
    }
    Recordset ExecuteQuery(const QString &report, const QString &query, const QString &parameters) override
    {
        const QByteArray rows = bus_.Call(bus::hub, bus::reportPlugin, "ExecuteQuery", {report, query, parameters}).toByteArray();
        return rows.isEmpty() ? Recordset() : Recordset::Load(rows);
    }

private:
    BusConnection bus_;
};
}

std::unique_ptr<IZRKServer> CoZRKServer(const QString &key)
{
    return std::make_unique<HubServer>(key);
}
