#include "core/facade/warning.h"
#include "server/server.h"

namespace {
void NeedTextOrCode(Call &call, DataRowID id, int version)
{
    if (!call.store.Value("SELECT 1 FROM Warning WHERE DataRowID = ? AND Version = ? AND (COALESCE(Text, '') <> '' OR COALESCE(ATCCode, '') <> '')", {id, version}).isValid())
        throw ServerError(62);
}

constexpr TableColumn columns[] = {Text("Text", 40), Text("ATCCode", 8), Text("ATCCodeDesc", 100), Memo("Comment")};
constexpr RecordClass warning{30, "Warning", "{91E21717-56A3-4135-8498-ED7F69027940}", 38, columns, {}, nullptr, NeedTextOrCode};

class WarningServer : public ServerOf<IWarning> {
public:
    using ServerOf::ServerOf;

    int GetWarningCount(const Ticket &ticket, PatientID patient, CaseBookID caseBook) override
    {
        return GetLatestWarnings(ticket, patient, caseBook, 0).RecordCount();
    }
    void CancelWarning(const Ticket &ticket, DataRowID row, int version, AnyUserID by, DateTime date, const QString &comment) override
    {
        Call call(store, ticket, warning.Module(), Call::Write);
        DataRows(call).Cancel(warning, row, version, by, date, comment);
        call.Commit();
    }
    Recordset GetLatestWarnings(const Ticket &ticket, PatientID patient, CaseBookID caseBook, int limit) override
    {
        Call call(store, ticket, warning.Module());
        return DataRows(call).List(warning, patient, caseBook, {.where = "r.CancelDataRowID IS NULL", .limit = limit});
    }
};
}

void AddWarnings(Server &server)
{
    server.Add(warning).Provide<CoWarning, IWarning, WarningServer>();
}
