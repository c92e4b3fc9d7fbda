#include "core/facade/adminznx.h"
#include "core/facade/planner/adminpla.h"
#include "server/server.h"

namespace {
constexpr Table tables[] = {{"PLAService", {Key(Text("PLAService", 50)), Text("URL", 250)}}};

class OutsideServices : public ServerOf<IAdminPLA, IAdminZNX> {
public:
    using ServerOf::ServerOf;

    Recordset GetServices(const Ticket &ticket) override
    {
        Call call(store, ticket, 0);
        return store.Read("SELECT PLAService, URL FROM PLAService ORDER BY PLAService");
    }
    Recordset GetInterchangeAuthentication(const Ticket &ticket) override
    {
        Call call(store, ticket, 0);
        return store.Read("SELECT Eid AS EAN, AuthentTicket FROM Unit WHERE UnitID = ?", {call.unit});
    }
};
}

void AddOutsideServices(Server &server)
{
    server.Add(tables).Provide<CoAdminPLA, IAdminPLA, OutsideServices>().Provide<CoAdminZNX, IAdminZNX, OutsideServices>();
}
