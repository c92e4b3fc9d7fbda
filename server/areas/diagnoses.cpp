#include "server/areas/diagnoses.h"
#include "core/base/moduleid.h"
#include "core/facade/diagnose.h"
#include "server/people.h"
#include "server/server.h"

namespace {
// The numbers of register and item are no references: a record keeps its code and name when the register is deleted.
constexpr TableColumn columns[] = {Text("Code", 10), Text("Name", 500), Memo("Comment"), OrNull(Int("DiaListID")), OrNull(Int("DiaItemID")), Bool("ChronicDia"),
                                   Text("ChronicYear", 4), Bool("MainDia"), Bool("SecDia")};
constexpr TableColumn complementColumns[] = {Text("Code", 10), Text("Name", 500)};
constexpr ChildTable children[] = {{"DiagnosisComplement", "ComplementNo", complementColumns}};
constexpr RecordClass diagnosis{.number = rcDiagnosis, .table = "Diagnosis", .canceledError = erDiagnosisCanceled, .columns = columns,
                                .children = children, .ofPerson = true};

constexpr TableColumn list = Ref(Int("DiaListID"), "DiagnosisList"), folder = Ref(Int("DiaFolderID"), "DiagnosisFolder"),
    item = Ref(Int("DiaItemID"), "DiagnosisItem");
constexpr Table tables[] = {
    {"DiagnosisList", {Key(Int("DiaListID")), Text("Name", 100), Bool("Active")}},
    {"JournalTypeDiagnosisList", {Key(Ref(Int("JournalTypeID"), "JournalType")), Key(list), Int("SortOrder")}},
    {"DiagnosisFolder",
     {Key(Int("DiaFolderID")), list, Ref(OrNull(Int("ParentFolderID")), "DiagnosisFolder"), Text("Code", 10), Text("Name", 500), Memo("Description")},
     {"DiaListID, ParentFolderID"}},
    {"DiagnosisItem",
     {Key(Int("DiaItemID")), list, folder, Text("Code", 10), Text("CodeFold", 10), Text("Name", 500), Text("NameFold", 500), Text("Sex", 1),
      Text("ForceLink", 1),
      Memo("Description")},
     {"DiaFolderID", "DiaListID, CodeFold", "DiaListID, NameFold", "DiaListID, Code, Name"}},
    {"DiagnosisFolderLink", {Key(item), Key(folder)}},
    {"DiagnosisLink", {Key(item), Key(Ref(Int("LinkDiaItemID"), "DiagnosisItem")), Text("Name", 500)}},
};

const char folders[] = "SELECT DiaFolderID, DiaListID, ParentFolderID, Code, Name, Description FROM DiagnosisFolder WHERE %1 ORDER BY Code NULLS LAST, Name";
const char items[] =
    "SELECT DiaItemID, DiaListID, DiaFolderID, Code, Name, Sex, Description, ForceLink FROM DiagnosisItem WHERE %1 "
    "ORDER BY Code NULLS LAST, Name";

Recordset Complements(Call &call, PatientID patient, CaseBookID caseBook)
{
    SqlValues values{patient, diagnosis.number};
    const QString visible = DataRows(call).Visible(caseBook, values);
    return call.store.Read("SELECT t.* FROM DiagnosisComplement t JOIN DataRow r ON r.DataRowID = t.DataRowID AND r.LastVersion = t.Version "
                           "WHERE r.PatientID IN " + fields::allRegistrations + " AND r.RecordClass = ? AND r.Deleted = 0 AND " + visible
                           + " ORDER BY t.DataRowID, t.ComplementNo", values);
}

class DiagnoseServer : public ServerOf<IDiagnose> {
public:
    using ServerOf::ServerOf;

    Diagnoses NewDiagnosis(const Ticket &ticket) override { return GetDiagnosisVersion(ticket, {}, -1); }
    Diagnoses GetDiagnosis(const Ticket &ticket, DataRowID row) override { return GetDiagnosisVersion(ticket, row, -1); }
    Diagnoses GetDiagnosisVersion(const Ticket &ticket, DataRowID row, int version) override
    {
        return ReadRecord<Diagnoses>(store, ticket, diagnosis, row, version);
    }
    Diagnoses GetDiagnoses(const Ticket &ticket, PatientID patient, CaseBookID caseBook) override
    {
        Call call(store, ticket, miDiagnose);
        return {DataRows(call).List(diagnosis, patient, caseBook), Complements(call, patient, caseBook)};
    }
    Diagnoses GetPatientDiagnoses(const Ticket &ticket, PatientID patient, CaseBookID caseBook, int limit, int chronic) override
    {
        Call call(store, ticket, miDiagnose);
        return PatientDiagnoses(call, patient, caseBook, limit, chronic);
    }

    DataRowID SaveDiagnosis(const Ticket &ticket, const Recordset &rows, const Recordset &complements) override
    {
        DataRows::RefuseMultiple(rows, erMultipleDiagnoses);
        return SaveRecords(store, ticket, diagnosis, rows, {complements});
    }
    void SignDiagnosis(const Ticket &ticket, DataRowID row, int version) override { SignRecord(store, ticket, diagnosis, row, version); }
    void DiscontinueDiagnosis(const Ticket &ticket, DataRowID row, int version, AnyUserID by, DateTime date, const QString &comment) override
    {
        CancelRecord(store, ticket, diagnosis, row, version, by, date, comment);
    }

    Recordset GetDiagnoseList(const Ticket &ticket, int list) override
    {
        return Register(ticket, "SELECT DiaListID, Name, Active FROM DiagnosisList WHERE DiaListID = ?", {list});
    }
    Recordset GetDiagnoseLists(const Ticket &ticket, CaseBookID caseBook) override
    {
        return Register(ticket, "SELECT l.DiaListID, l.Name, l.Active FROM JournalTypeDiagnosisList j JOIN DiagnosisList l ON l.DiaListID = j.DiaListID "
                                "WHERE j.JournalTypeID = ? ORDER BY j.SortOrder, l.DiaListID", {caseBook});
    }
    Recordset GetListFolders(const Ticket &ticket, int list) override { return Register(ticket, QString(folders).arg("DiaListID = ? AND ParentFolderID IS NULL"), {list}); }
    Recordset GetSubFolders(const Ticket &ticket, int folder) override { return Register(ticket, QString(folders).arg("ParentFolderID = ?"), {folder}); }
    Recordset GetFolderItems(const Ticket &ticket, int folder) override { return Register(ticket, QString(items).arg("DiaFolderID = ?"), {folder}); }
    Recordset GetDiagnoseItem(const Ticket &ticket, int item) override { return Register(ticket, QString(items).arg("DiaItemID = ?"), {item}); }
    Recordset FindDiagnoseItems(const Ticket &ticket, int list, const QString &code, const QString &name, int freeText) override
    {
        SqlValues values{list};
        QString where = "DiaListID = ?";
        if (!code.trimmed().isEmpty())
            where += " AND (" + Store::Begins("Code", code, values) + " OR " + Store::Begins("Code", WithOtherDot(code.trimmed()), values) + ')';
        if (!name.trimmed().isEmpty())
            where += " AND " + (freeText ? Store::Contains("Name", name, values) : Store::Begins("Name", name, values));
        return Register(ticket, QString(items).arg(values.size() > 1 ? where : where + " AND 0 = 1"), values);
    }
    Recordset GetLinkFolders(const Ticket &ticket, int item) override
    {
        return Register(ticket, "SELECT f.Name, f.Code, f.DiaFolderID, f.Description FROM DiagnosisFolderLink l JOIN DiagnosisFolder f ON f.DiaFolderID = l.DiaFolderID "
                                "WHERE l.DiaItemID = ? ORDER BY f.Code NULLS LAST, f.Name", {item});
    }
    Recordset GetLinkItems(const Ticket &ticket, int item) override
    {
        return Register(ticket, "SELECT COALESCE(l.Name, i.Name) AS Name:text500, l.LinkDiaItemID, i.Code, i.Description, i.Sex FROM DiagnosisLink l "
                                "JOIN DiagnosisItem i ON i.DiaItemID = l.LinkDiaItemID WHERE l.DiaItemID = ? ORDER BY i.Code NULLS LAST, i.Name", {item});
    }

private:
    // "J20.9" for "J209", and the other way round: registers have codes in both ways, and so do people.
    static QString WithOtherDot(QString code) { return code.contains('.') ? code.remove('.') : code.insert(3, '.'); }
    Recordset Register(const Ticket &ticket, const QString &select, const SqlValues &values)
    {
        Call call(store, ticket, miDiagnose);
        return store.Read(select, values);
    }
};
}

std::array<Recordset, 2> PatientDiagnoses(Call &call, PatientID patient, CaseBookID caseBook, int limit, bool chronic)
{
    return {DataRows(call).List(diagnosis, patient, caseBook, {.where = "c.ChronicDia = ? AND r.CancelDataRowID IS NULL", .values = {chronic}, .limit = limit}),
            Complements(call, patient, caseBook)};
}

void AddDiagnoses(Server &server)
{
    server.Add(tables).Add(diagnosis).Provide<CoDiagnose, IDiagnose, DiagnoseServer>();
}
