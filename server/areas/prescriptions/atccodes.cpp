#include "core/facade/prescriptions/atccode.h"
#include "server/server.h"

namespace {
constexpr Table tables[] = {{"AtcCode", {Key(Text("AtcCode", 8)), Text("Description", 100)}, {"Description"}}};

class AtcCodeServer : public ServerOf<IATCCode> {
public:
    using ServerOf::ServerOf;

    Recordset GetATCCode(const Ticket &ticket, const QString &code) override
    {
        Call call(store, ticket, 0);
        constexpr int lengths[] = {1, 3, 4, 5, 7};      // of the codes of each level
        const QString above = code.trimmed();
        const int *const below = std::upper_bound(std::begin(lengths), std::end(lengths), int(above.size()));
        return store.Read("SELECT AtcCode, Description FROM AtcCode WHERE LENGTH(AtcCode) = ? AND SUBSTR(AtcCode, 1, ?) = ? ORDER BY AtcCode",
                          {below == std::end(lengths) ? 0 : *below, int(above.size()), above});
    }
    Recordset GetATCCodes(const Ticket &ticket, int) override
    {
        Call call(store, ticket, 0);
        return store.Read("SELECT AtcCode, Description FROM AtcCode ORDER BY AtcCode");
    }
};
}

void AddAtcCodes(Server &server)
{
    server.Add(tables).Provide<CoATCCode, IATCCode, AtcCodeServer>();
}
