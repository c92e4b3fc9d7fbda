#include "core/base/moduleid.h"
#include "core/facade/prescriptions/prescdk.h"
#include "server/areas/prescriptions/medicationserving.h"
#include "server/msgout.h"
#include "server/people.h"

namespace {
// The codes come from the drug database: the store does not check them.
#define DRUG \
    Text("Name", 150), Text("Strength", 52), Real("StrengthNum"), Text("StrengthUnit", 20), Text("Form", 200), Text("FormCode", 10), \
    Text("ATCCode", 23), Text("DrugID", 20), Memo("Dosage"), OrNull(Int("DosageCode")), Text("Indication", 100), OrNull(Int("IndicationCode")), \
    Bool("Dosdispense"), Memo("Comment")
constexpr TableColumn Entry(const char *name) { return Ref(OrNull(Int(name)), "DataRow"); }

constexpr TableColumn prescriptionColumns[] = {DRUG, Day("StartDate"), Day("EndDate"), Int("PrescStatus"), Bool("ExternalPrescription"),
                                               Entry("OriginDataRowID"), Entry("ChangesDataRowID")};
constexpr TableColumn setColumns[] = {Text("DeliveryType", 1), Text("DeliveryCode", 1), Text("DeliveryLocationType", 1), Text("DeliveryLocation", 250),
                                      Bool("DoseSchemeCopy"), Ref(OrNull(Int("AddressID")), "Address"), Memo("PrescribersComment"),
                                      Text("LmsDbVersion", 20)};
constexpr TableColumn lineColumns[] = {DRUG, Entry("PrescDataRowID"), Int("Iteration"), Int("IterationInterval"),
                                       Text("IterationIntervalPeriod", 1), Int("Substitute"), Bool("Benefit"), Bool("FormRenew"), Bool("Narcotic"), Text("Distributor", 100)};
#undef DRUG
constexpr TableColumn packageColumns[] = {Int("SortOrder"), Text("ArticleNo", 10), Text("Package", 200), Int("Quantity")};
constexpr ChildTable belowSet[] = {{"PrescDkSetLine", "SortOrder", lineColumns, 0, {"PrescDataRowID"}},
                                   {"PrescDkSetPackage", "PackageNo", packageColumns}};

constexpr RecordClass prescDk{.number = rcPrescDk, .table = "PrescDk", .canceledError = erPrescriptionCanceled, .columns = prescriptionColumns,
                              .indexes = {"OriginDataRowID", "ChangesDataRowID"},
                              .mayDelete = [](Call &call, DataRowID id) { UnchainEntry(call, "PrescDk", id); },
                              .maySave = [](Call &call, DataRowID id, int version) { ChainEntry(call, "PrescDk", id, version); }, .ofPerson = true};
constexpr RecordClass prescDkSet{.number = rcPrescDkSet, .table = "PrescDkSet", .columns = setColumns, .children = belowSet,
                                 .maySave = [](Call &call, DataRowID id, int version) { NeedOwnEntries(call, "PrescDkSetLine", rcPrescDk, id, version); }};

constexpr Table tables[] = {
    {"PrescDkPatient", {Key(Ref(Int("PatientID"), "Patient"), 0), Text("Information", 50), Ref(OrNull(Int("AddressID")), "Address")}},
};

class PrescDkServer : public FormServing<SendingServer<IPrescDk, miPrescriptionDk>, prescDk, erMultiplePrescriptions, prescDkSet> {
public:
    using FormServing::FormServing;

    Recordset GetQvrSettings(const Ticket &ticket) override
    {
        Call call(store, ticket, miPrescriptionDk);
        return DrugServiceSettings(store, "DK");
    }

    Recordset GetPrescriptions(const Ticket &ticket, PatientID patient, CaseBookID caseBook) override { return Entries(ticket, patient, caseBook); }
    DataRowID ChangeDosage(const Ticket &ticket, const Recordset &prescription, DataRowID changed, int version) override
    {
        return ChangeEntry(ticket, prescription, changed, version);
    }
    Recordset GetDoseChanges(const Ticket &ticket, PatientID patient, CaseBookID caseBook, DataRowID row) override
    {
        return OfSameOrigin(ticket, patient, caseBook, row);
    }
    Recordset GetWarnings(const Ticket &ticket, PatientID patient, CaseBookID caseBook) override { return Warnings(ticket, patient, caseBook); }
    Recordset GetAttentions(const Ticket &ticket, PatientID patient, CaseBookID caseBook) override { return Attentions(ticket, patient, caseBook, "APL"); }

    Set NewPrescriptionSet(const Ticket &ticket) override { return GetPrescriptionSet(ticket, {}); }
    Set GetPrescriptionSet(const Ticket &ticket, DataRowID row) override { return GetPrescriptionFormVersion(ticket, row, -1); }
    Lines GetPrescriptionSets(const Ticket &ticket, PatientID patient, CaseBookID caseBook) override
    {
        Call call(store, ticket, miPrescriptionDk);
        return {RowsBelow(call, prescDkSet, 0, patient, caseBook, {.fields = "c.DeliveryType, " + ChildFields(belowSet[0])}),
                RowsBelow(call, prescDkSet, 1, patient, caseBook, {.fields = ChildFields(belowSet[1])})};
    }
    DataRowID SavePrescriptionSet(const Ticket &ticket, const Recordset &set, const Recordset &lines, const Recordset &packages) override
    {
        return SaveForm(ticket, set, {lines, packages});
    }

    Recordset GetPatientPrescriptionInfo(const Ticket &ticket, PatientID patient) override
    {
        Call call(store, ticket, miPrescriptionDk);
        return store.Read("SELECT p.* FROM PrescDkPatient p WHERE p.PatientID = ?", {patient});
    }
    void SavePatientInfo(const Ticket &ticket, const Recordset &info) override
    {
        Call call(store, ticket, miPrescriptionDk, Call::Write);
        if (const int patient = OwnerOf(info, "PatientID", erPatientMissing, erMultiplePatients))
            call.Apply("PrescDkPatient", info, {{"PatientID", patient}});
        call.Commit();
    }
    Recordset GetSendSettings(const Ticket &ticket, UserID user, UnitID unit) override
    {
        Call call(store, ticket, miPrescriptionDk);
        return SendSettings(call, user, unit, "AuthorizationID");
    }
};
}

void AddPrescDk(Server &server)
{
    server.Add(tables).Add(prescDk).Add(prescDkSet).Provide<CoPrescDk, IPrescDk, PrescDkServer>();
}
