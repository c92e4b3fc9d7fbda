#include "core/base/moduleid.h"
#include "core/facade/prescriptions/presc.h"
#include "server/areas/diagnoses.h"
#include "server/areas/prescriptions/medicationserving.h"
#include "server/areas/prescriptions/presctemplates.h"

namespace {
constexpr TableColumn registerColumn = Ref(OrNull(Int("PrescRegID")), "PrescRegister");

constexpr Table tables[] = {
    {"PrescRegister", {Key(Int("PrescRegID")), Text("Name", 50), Memo("Description")}},
    {"PrescForm", {Key(Int("PrescFormID")), Text("Form", 20), Text("FormSingular", 80), Text("FormPlural", 80)}},
    {"PrescRegItem",
     {Key(Int("PrescItemID")), Ref(Int("PrescRegID"), "PrescRegister"), Int("PrescFormID"), Text("Name", 50), Text("NameFold", 50),
      Text("Strength", 52), Text("ATC", 23), Text("ATCFold", 23), Real("DDD"), Text("Manufacturer", 100), Money("Cost"), Text("Package", 50),
      Text("PackageID", 20), Text("DrugID", 20), Memo("Description"), Text("InfoURL", 250)},
     {"PrescRegID, NameFold", "PrescRegID, ATCFold"}},
    {"PrescTemplateList", {Key(Int("ListID")), Text("Name", 50), Ref(OrNull(Int("UserID")), "UserAccount"), Int("RowVersion")}},
    {"PrescTemplateItem",
     {Key(Int("ItemID")), Ref(Int("ListID"), "PrescTemplateList"), OrNull(Int("ParentItemID")), Bool("Folder"), Text("Name", 150),
      Text("DrugName", 50), Text("Strength", 52), Text("Form", 80), Text("ShortForm", 20), Text("ATC", 23), Memo("Dosage"),
      Text("ShortDosage", 20), Bool("WhenNecessary"), Bool("Substitute"), Text("Package", 50), Int("PackageNum"), Int("Iteration"),
      Int("TreatmentPeriod"), Int("Reimbursment"), registerColumn, Text("PackageID", 20), Memo("Description")},
     {"ListID"}},
};
constexpr TemplateTables templates{"PrescTemplateList", "PrescTemplateItem", true};

constexpr TableColumn columns[] = {
    Text("Name", 50), Text("Strength", 52), Text("Form", 80), Text("ShortForm", 20), Text("ATC", 23), Memo("Dosage"), Text("ShortDosage", 20),
    Text("Package", 50), OrNull(Int("PackageNum")), registerColumn, Text("DrugID", 20), Text("PackageID", 20), Day("StartDate"), Day("EndDate"),
    Bool("WhenNecessary"), Memo("Comment"), Text("DiagnoseCode", 10), Text("Diagnose", 500), OrNull(Int("Reimbursment")), Bool("Substitute"),
    Bool("ExternalPrescription"), Int("Iteration"), Ref(OrNull(Int("AddressID")), "Address"), Ref(OrNull(Int("OriginDataRowID")), "DataRow"),
    Ref(OrNull(Int("ChangesDataRowID")), "DataRow")};

constexpr RecordClass presc{.number = rcPresc, .table = "Presc", .canceledError = erPrescriptionCanceled, .columns = columns,
                            .indexes = {"OriginDataRowID", "ChangesDataRowID"},
                            .mayDelete = [](Call &call, DataRowID id) { UnchainEntry(call, "Presc", id); },
                            .maySave = [](Call &call, DataRowID id, int version) { ChainEntry(call, "Presc", id, version); }, .ofPerson = true};

// Before, only the chain of its dosages told what is one drug.
constexpr SchemaStep steps[] = {{"Presc", 1, [](Store &store) {
    store.Run("UPDATE Presc SET OriginDataRowID = (WITH RECURSIVE former(ID) AS (SELECT Presc.DataRowID UNION SELECT f.ChangesDataRowID FROM former "
              "JOIN Presc f ON f.DataRowID = former.ID AND f.ChangesDataRowID IS NOT NULL) SELECT MIN(ID) FROM former)" + QString(Store::allRows));
}}, {"Presc", 2, [](Store &store) {         // what was to be sent stood on the list with its last dosage alone
    store.Run("INSERT INTO ToSend (DataRowID, Description, Created, CreatedBy, AfterMsgOutID) "
              "SELECT f.DataRowID, t.Description, t.Created, t.CreatedBy, t.AfterMsgOutID FROM ToSend t JOIN Presc p ON p.DataRowID = t.DataRowID AND p.Version = 1 "
              "JOIN Presc f ON f.OriginDataRowID = p.OriginDataRowID AND f.DataRowID < p.DataRowID AND f.Version = 1 "
              "JOIN DataRow r ON r.DataRowID = f.DataRowID AND r.Deleted = 0 WHERE NOT EXISTS (SELECT 1 FROM SentVersion s "
              "JOIN MessageOut m ON m.MsgOutID = s.MsgOutID AND m.AckRecv IS NOT NULL AND m.AppAckError = 0 WHERE s.DataRowID = f.DataRowID) "
              "ON CONFLICT (DataRowID) DO NOTHING");
}}};

class PrescServer : public MedicationServing<TemplateServing<IPresc, miPresc, templates>, presc, erMultiplePrescriptions> {
public:
    using MedicationServing::MedicationServing;

    Recordset GetArticle(const Ticket &ticket, int article) override { return Articles(ticket, "i.PrescItemID = ?", {article}); }
    Recordset SearchArticlesByATC(const Ticket &ticket, const QString &code, int drugRegister) override
    {
        SqlValues values{drugRegister};
        const QString begins = Store::Begins("i.ATC", code, values);
        return Alphabetical(Articles(ticket, "i.PrescRegID = ? AND " + begins, values), "Name");
    }
    Recordset SearchArticles(const Ticket &ticket, const QString &text, int drugRegister, int match) override
    {
        if (match == wholeName)
            return Articles(ticket, "i.PrescRegID = ? AND i.NameFold = ?", {drugRegister, Store::Fold(text)});
        SqlValues values{drugRegister};
        const QString contains = Store::Contains("i.Name", text, values);
        return Alphabetical(Articles(ticket, "i.PrescRegID = ? AND " + contains, values), "Name");
    }
    Recordset FindTemplateArticle(const Ticket &ticket, const QString &name, const QString &strength, const QString &shortForm,
                                  int drugRegister) override
    {
        return Articles(ticket, "i.PrescRegID = ? AND i.NameFold = ? AND COALESCE(i.Strength, '') = ? AND COALESCE(f.Form, '') = ?",
                        {drugRegister, Store::Fold(name), strength, shortForm}, "i.PrescItemID, i.Package, i.PackageID");
    }
    Recordset GetPrescRegisters(const Ticket &ticket) override
    {
        Call call(store, ticket, miPresc);
        return Alphabetical(store.Read("SELECT PrescRegID, Name FROM PrescRegister"), "Name");
    }
    Recordset GetPrescForms(const Ticket &ticket) override
    {
        Call call(store, ticket, miPresc);
        return store.Read("SELECT f.* FROM PrescForm f ORDER BY f.PrescFormID");
    }
    Recordset GetDosageCodes(const Ticket &ticket) override
    {
        Call call(store, ticket, miPresc);
        return DosageCodes(store);
    }

    Recordset GetPrescriptions(const Ticket &ticket, PatientID patient, CaseBookID caseBook) override { return Entries(ticket, patient, caseBook); }
    Recordset GetCurrentPrescriptions(const Ticket &ticket, PatientID patient, CaseBookID caseBook, int limit) override
    {
        return CurrentEntries(ticket, patient, caseBook, ">", limit);
    }
    void SignPrescription(const Ticket &ticket, DataRowID row, int version) override { SignRecord(store, ticket, presc, row, version); }
    void CancelPrescription(const Ticket &ticket, DataRowID row, int version, AnyUserID by, DateTime date, const QString &comment) override
    {
        Discontinue(ticket, row, version, by, date, comment);
    }
    DataRowID ChangeDosage(const Ticket &ticket, const Recordset &prescription, DataRowID changed, int version) override
    {
        return ChangeEntry(ticket, prescription, changed, version);
    }

    Diagnoses GetPatientDiagnoses(const Ticket &ticket, PatientID patient, CaseBookID caseBook, int limit, int chronic) override
    {
        Call call(store, ticket, miPresc);
        return PatientDiagnoses(call, patient, caseBook, limit, chronic);
    }
    Recordset GetWarnings(const Ticket &ticket, PatientID patient, CaseBookID caseBook) override { return Warnings(ticket, patient, caseBook); }
    Recordset GetAttentions(const Ticket &ticket, PatientID patient, CaseBookID caseBook) override { return Attentions(ticket, patient, caseBook); }
    Recordset GetTemplateItems(const Ticket &ticket, const QString &lists) override { return ItemsOfLists(ticket, lists); }

private:
    Recordset Articles(const Ticket &ticket, const QString &where, const SqlValues &values,
                       const QString &fields = "i.*, f.Form, f.FormSingular, f.FormPlural")
    {
        Call call(store, ticket, miPresc);
        return store.Read(QString("SELECT %1 FROM PrescRegItem i LEFT JOIN PrescForm f ON f.PrescFormID = i.PrescFormID WHERE %2 "
                                  "ORDER BY i.NameFold, i.PrescItemID").arg(fields, where), values);
    }
};
}

void AddPresc(Server &server)
{
    server.Add(tables).Add(presc).Add(steps).Provide<CoPresc, IPresc, PrescServer>();
}
