#include "core/base/moduleid.h"
#include "core/facade/prescriptions/prescsv.h"
#include "server/areas/prescriptions/medicationserving.h"
#include "server/areas/prescriptions/presctemplates.h"
#include "server/people.h"
#include "server/session.h"

namespace {
// The codes come from the drug service: the store does not check them.
#define DRUG \
    Text("Name", 150), Real("StrengthNum"), Text("StrengthUnit", 20), Text("Strength", 52), Text("Form", 200), Text("FormCode", 10), \
    Memo("Dosage"), Text("ShortDosage", 20), Text("ATCCode", 23), Memo("Comment"), Text("DrugID", 20), Text("NplID", 20)
constexpr TableColumn Entry(const char *name) { return Ref(OrNull(Int(name)), "DataRow"); }

constexpr TableColumn entryColumns[] = {DRUG, Day("StartDate"), Day("EndDate"), Bool("WhenNecessary"), Bool("ExternalPrescription"),
                                        Entry("OriginDataRowID"), Entry("ChangesDataRowID")};
constexpr TableColumn formColumns[] = {Text("DeliveryType", 1), Memo("PrescribersComment"), Ref(OrNull(Int("AddressID")), "Address"),
                                       Text("DeliveryLocation", 50), Int("Fee"), Text("Tag", 36), Bool("Done")};
constexpr TableColumn lineColumns[] = {DRUG, Entry("PrescDataRowID"), Int("Iteration"), Int("IterationInterval"),
                                       Text("IterationIntervalPeriod", 1), Bool("Substitute"), Bool("StartPackage"), Day("ValidPeriod"),
                                       Day("DispenseBefore"), Text("StrengthText", 50), Text("QuantityText", 50), Text("FormType", 1),
                                       Bool("FormRenew")};
#undef DRUG
constexpr TableColumn packageColumns[] = {Int("SortOrder"), Text("ArticleNo", 20), Text("NplPackID", 20), Text("Package", 100),
                                          Int("Quantity"), Bool("Benefit")};
constexpr ChildTable belowForm[] = {{"PrescSVFormLine", "SortOrder", lineColumns, 0, {"PrescDataRowID"}},
                                    {"PrescSVFormPackage", "PackageNo", packageColumns}};

constexpr RecordClass prescSV{.number = rcPrescSV, .table = "PrescSV", .canceledError = erDrugCanceled, .columns = entryColumns,
                              .indexes = {"OriginDataRowID", "ChangesDataRowID"},
                              .mayDelete = [](Call &call, DataRowID id) { UnchainEntry(call, "PrescSV", id); },
                              .maySave = [](Call &call, DataRowID id, int version) { ChainEntry(call, "PrescSV", id, version); }, .ofPerson = true};

void CheckForm(Call &call, DataRowID id, int version)
{
    GiveTag(call, "PrescSVForm", id, version);
    NeedOwnEntries(call, "PrescSVFormLine", rcPrescSV, id, version);
}

constexpr Table tables[] = {
    {"PrescSVPatient", {Key(Ref(Int("PatientID"), "Patient"), 0), Bool("ApoDos"), Text("DeliveryLocation", 50), Text("Information", 50),
                        Text("Language", 2), Ref(OrNull(Int("PharmacyID")), "Address")}},
    {"PrescSVTemplateList", {Key(Int("ListID")), Text("Name", 150), Ref(OrNull(Int("UserID")), "UserAccount"), Int("RowVersion")}},
    {"PrescSVTemplateItem",
     {Key(Int("ItemID")), Ref(Int("ListID"), "PrescSVTemplateList"), OrNull(Int("ParentItemID")), Bool("Folder"), Text("Name", 150),
      Text("NplID", 20), Text("DrugID", 20), Text("DrugName", 150), Text("Strength", 52), Text("Form", 200), Memo("Dosage"),
      Text("ShortDosage", 20), Bool("WhenNecessary"), Text("AtcCode", 23), Bool("StartPackage"), Bool("Substitute"), Int("Iteration"),
      Int("IterationInterval"), Text("IterationIntervalPeriod", 1), Text("StrengthText", 50), Text("QuantityText", 50), Memo("Article"),
      Memo("Description")},
     {"ListID"}},
};
}

constexpr RecordClass prescSVForm{.number = rcPrescSVForm, .table = "PrescSVForm", .columns = formColumns, .children = belowForm,
                                  .indexes = {"DeliveryType, Done"}, .maySave = CheckForm, .importing = MarkDone};

namespace {
constexpr TemplateTables templates{"PrescSVTemplateList", "PrescSVTemplateItem"};

class PrescSVServer : public FormServing<TemplateServing<IPrescSV, miPrescription, templates>, prescSV, erMultipleDrugs, prescSVForm> {
public:
    using FormServing::FormServing;

    Recordset GetSilSettings(const Ticket &ticket) override
    {
        Call call(store, ticket, 0);
        NeedOneOf(call, {miPrescription, miAidProvisions});
        return DrugServiceSettings(store, "SIL");
    }

    Recordset GetPrescriptionList(const Ticket &ticket, PatientID patient, CaseBookID caseBook) override { return Entries(ticket, patient, caseBook); }
    Lines GetPrescriptionForms(const Ticket &ticket, PatientID patient, CaseBookID caseBook, int limit) override
    {
        Call call(store, ticket, miPrescription);
        return {RowsBelow(call, prescSVForm, 0, patient, caseBook, {.fields = ChildFields(belowForm[0]), .limit = limit}),
                RowsBelow(call, prescSVForm, 1, patient, caseBook, {.fields = ChildFields(belowForm[1])})};
    }
    DataRowID SaveDoseChange(const Ticket &ticket, const Recordset &entry, DataRowID changed, int version) override
    {
        return ChangeEntry(ticket, entry, changed, version);
    }
    Recordset GetWarningATCCodes(const Ticket &ticket, PatientID patient, CaseBookID caseBook) override { return Warnings(ticket, patient, caseBook); }
    Recordset GetAttentionATCCodes(const Ticket &ticket, PatientID patient, CaseBookID caseBook) override { return Attentions(ticket, patient, caseBook); }
    Recordset GetDosageCodes(const Ticket &ticket) override
    {
        Call call(store, ticket, miPrescription);
        return DosageCodes(store);
    }

    Form NewPrescriptionForm(const Ticket &ticket) override { return GetPrescriptionForm(ticket, {}); }
    Form GetPrescriptionForm(const Ticket &ticket, DataRowID row) override { return GetPrescriptionFormVersion(ticket, row, -1); }
    DataRowID SavePrescriptionForm(const Ticket &ticket, const Recordset &form, const Recordset &lines, const Recordset &packages) override
    {
        return SaveForm(ticket, form, {lines, packages});
    }
    Recordset GetDosageHistory(const Ticket &ticket, PatientID patient, CaseBookID caseBook, DataRowID row) override
    {
        return OfSameOrigin(ticket, patient, caseBook, row);
    }

    Recordset GetPatientAttributes(const Ticket &ticket, PatientID patient) override
    {
        Call call(store, ticket, miPrescription);
        return store.Read("SELECT p.* FROM PrescSVPatient p WHERE p.PatientID = ?", {patient});
    }
    void SavePatientAttributes(const Ticket &ticket, const Recordset &attributes) override
    {
        Call call(store, ticket, miPrescription, Call::Write);
        if (const int patient = OwnerOf(attributes, "PatientID", erPatientMissing, erMultiplePatients))
            call.Apply("PrescSVPatient", attributes, {{"PatientID", patient}});
        call.Commit();
    }
    Recordset GetSendSettings(const Ticket &ticket, UserID user, UnitID unit) override
    {
        Call call(store, ticket, 0);
        NeedOneOf(call, {miPrescription, miAidProvisions});
        return SendSettings(call, user, unit);
    }

    Recordset GetTemplateListItems(const Ticket &ticket, const QString &lists) override { return ItemsOfLists(ticket, lists); }

    bool CheckPassword(const Ticket &ticket, const QString &userName, const QString &password) override
    {
        const Recordset own = GetLoginNames(ticket);
        if (password.isEmpty() || userName.isEmpty() || (Store::Fold(userName) != Store::Fold(own.Text("LoginName")) && userName != own.Text("SSOName")))
            return false;
        try {
            return bool(SessionServer(store).CheckPassword(own.Text("LoginName"), password));
        } catch (const FacadeError &error) {
            if (error.Number() != erWrongLogin)
                throw;
            return false;
        }
    }
    Recordset GetLoginNames(const Ticket &ticket) override
    {
        Call call(store, ticket, 0);
        NeedOneOf(call, {miPrescription, miAidProvisions});
        return store.Read("SELECT LoginName, SSOName FROM UserAccount WHERE UserID = ?", {call.user});
    }
    void NeedMaySign(const Ticket &ticket, AnyUserID prescriber) override
    {
        Call call(store, ticket, 0);
        NeedOneOf(call, {miPrescription, miAidProvisions, miPrescriptionDk});
        if (!call.MaySignFor(call.User(prescriber)))
            throw ServerError(erMayNotSign);
    }
};
}

void AddPrescSV(Server &server)
{
    server.Add(tables).Add(prescSV).Add(prescSVForm).Provide<CoPrescSV, IPrescSV, PrescSVServer>();
}
