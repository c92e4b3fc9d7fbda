#include "core/facade/adminterm.h"
#include "core/facade/termcache.h"
#include "server/server.h"
#include "server/terms.h"

namespace {
class AdminTermServer : public ServerOf<IAdminTerm> {
public:
    using ServerOf::ServerOf;

    Recordset GetTermsOfGroup(const Ticket &ticket, int usage) override
    {
        Call call(store, ticket, 0);
        return TermsOfUsage(store, usage);
    }
};

class TermCacheServer : public ServerOf<ITermCache> {
public:
    using ServerOf::ServerOf;

    Recordset GetTerm(const Ticket &ticket, TermID term) override { return Terms(ticket, "t.TermID = ?", term); }
    Recordset GetTermsByType(const Ticket &ticket, int termType) override { return Terms(ticket, "t.TermType = ?", termType); }
    Recordset GetTermsByModule(const Ticket &ticket, int module) override
    {
        return Terms(ticket, "t.TermID IN (SELECT x.TermID FROM TermUse x JOIN TermUsage y ON y.TermUsageID = x.TermUsageID WHERE y.ModuleID = ?)", module);
    }
    Recordset GetTermValues(const Ticket &ticket, TermID term) override
    {
        Call call(store, ticket, 0);
        return store.Read("SELECT t.TermID, t.TermName FROM TermValue v JOIN Term t ON t.TermID = v.ValueTermID WHERE v.TermID = ? "
                          "ORDER BY v.SortOrder, t.TermID", {term});
    }

private:
    Recordset Terms(const Ticket &ticket, const char *condition, SqlValue value)
    {
        Call call(store, ticket, 0);
        return store.Read(QString("SELECT t.TermID, t.TermName, t.Description, t.RegExp, t.Unit, t.InputType, t.DataType, t.TermType "
                                  "FROM Term t WHERE %1 ORDER BY t.TermID").arg(condition),
                          {value});
    }
};
}

Recordset TermsOfUsage(Store &store, int usage)
{
    return store.Read("SELECT t.TermID, t.TermName, x.Active FROM TermUse x JOIN Term t ON t.TermID = x.TermID WHERE x.TermUsageID = ? "
                      "ORDER BY x.SortOrder, t.TermID", {usage});
}

Recordset OfferedTerms(Store &store, int usage)
{
    return store.Read("SELECT t.TermID, t.TermName, t.Description FROM TermUse x JOIN Term t ON t.TermID = x.TermID "
                      "WHERE x.TermUsageID = ? AND x.Active = 1 ORDER BY x.SortOrder, t.TermID", {usage});
}

void AddTerms(Server &server)
{
    server.Provide<CoAdminTerm, IAdminTerm, AdminTermServer>().Provide<CoTermCache, ITermCache, TermCacheServer>();
}
