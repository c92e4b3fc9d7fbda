#include "tests/support/clinic/opencasebook.h"
#include "server/datarows.h"

namespace {
constexpr TableColumn columns[] = {Text("Name", 100), Memo("Comment")};
constexpr RecordClass finding{29, "TestFinding", "{00000000-0000-0000-0000-0000000000F1}", erDiagnosisCanceled, columns};
}

OpenCaseBook::OpenCaseBook(const std::function<void(Server &server)> &more)
    : clinic([&](Server &server) {
          server.Add(finding);
          if (more)
              more(server);
      }),
      session(clinic)
{
    session.Open(party, 516, 7);
    findings.SetParty(&party);
    findings.SetClassID("{00000000-0000-0000-0000-0000000000F1}");
}

DataRowID OpenCaseBook::AddFinding(const QString &name, DateTime date, bool isSigned)
{
    Recordset row = findings.NewDataRow();
    row.Edit();
    row.Set("Name", name);
    row.Set("DataDate", date);
    row.Set("OwnedBy", session.user.userDataID);
    row.Post();
    findings.SaveDataRows(row);
    Recordset rows = findings.GetDataRows();
    DataRowID id;
    for (rows.First(); !rows.Eof(); rows.Next())
        id = std::max(id, rows.Get<DataRowID>("DataRowID"));
    if (isSigned)
        findings.SignDataRow(id, 1);
    return id;
}

void OpenCaseBook::ChangeFinding(DataRowID id, const QString &name)
{
    Recordset row = findings.GetDataRow(id);
    row.Edit();
    row.Set("Name", name);
    row.Post();
    findings.SaveDataRows(row);
}
