#include "core/facade/childdevelopment.h"
#include "core/base/moduleid.h"
#include "server/server.h"

namespace {
constexpr TableColumn columns[] = {Int("ExamType"), Memo("Comment"), Blob("Development")};
constexpr RecordClass examination{.number = rcChildDevelopment, .table = "ChildDevelopment", .columns = columns};

class ChildDevelopmentServer : public ServerOf<IChildDevelopment> {
public:
    using ServerOf::ServerOf;

    Recordset NewChildDevelopment(const Ticket &ticket) override { return GetChildDevelopment(ticket, {}); }
    Recordset GetChildDevelopment(const Ticket &ticket, DataRowID id) override
    {
        Call call(store, ticket, miChildDevelop);
        return DataRows(call).Get(examination, id);
    }
    Recordset GetChildDevelopments(const Ticket &ticket, PatientID patient, CaseBookID caseBook) override
    {
        Call call(store, ticket, miChildDevelop);
        return DataRows(call).List(examination, patient, caseBook);
    }
    Recordset GetChildDevelopmentVersion(const Ticket &ticket, DataRowID id, int version) override
    {
        Call call(store, ticket, miChildDevelop);
        return DataRows(call).GetVersion(examination, id, version);
    }
    DataRowID SaveChildDevelopment(const Ticket &ticket, const Recordset &rows) override
    {
        return SaveRecords(store, ticket, examination, rows);
    }
    void SignChildDevelopment(const Ticket &ticket, DataRowID id, int version) override { SignRecord(store, ticket, examination, id, version); }
};
}

void AddChildDevelopment(Server &server)
{
    server.Add(examination).Provide<CoChildDevelopment, IChildDevelopment, ChildDevelopmentServer>();
}
