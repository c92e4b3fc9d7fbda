#include "core/base/moduleid.h"
#include "core/facade/cps.h"
#include "server/server.h"

namespace {
class CPSServer : public ServerOf<ICPS> {
public:
    using ServerOf::ServerOf;

    QString GetServiceURL(const Ticket &ticket) override
    {
        Call call(store, ticket, miCPS);
        return SystemSetting(store, "Server").value("PatientOverviewURL");
    }
};
}

void AddPatientOverview(Server &server)
{
    server.Provide<CoCPS, ICPS, CPSServer>();
}
