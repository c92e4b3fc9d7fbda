#include "core/base/moduleid.h"
#include "core/facade/healthissue.h"
#include "core/facade/medicaladvice.h"
#include "server/areas/school/schools.h"
#include "server/people.h"
#include "server/server.h"
#include "server/terms.h"

namespace {
enum { tuIssueTypes = 152, tuGivenBy, tuGivenTo };

// The numbers of register and item are no references: a record keeps its names when the register is deleted.
constexpr TableColumn issueColumns[] = {Text("Name", 100), OrNull(Int("HealthIssuesItemID")), OrNull(Int("HealthIssuesListID")),
                                        Text("StartDate", 50), Text("EndDate", 50),
                                        Ref(OrNull(Int("IssueType")), "Term"), Text("IssueTypeText", 100), OrNull(Bool("HPrivate")), Memo("Comment")};
constexpr RecordClass healthIssue{.number = rcHealthIssue, .table = "HealthIssue", .classID = "{5A37C0A4-FE1C-4EE1-AA9F-D103BD92A25C}",
                                  .canceledError = erHealthIssueCanceled, .columns = issueColumns,
                                  .isUnfinished = [](const auto &value) { return value("HPrivate").toBool() && value("EndDate").toString().isEmpty(); },
                                  .ofPerson = true};
constexpr char current[] = "r.CancelDataRowID IS NULL AND COALESCE(c.EndDate, '') = ''";         // as HealthIssue::IsCurrent has it

constexpr TableColumn adviceColumns[] = {Memo("Comment"), Ref(OrNull(Int("HealthIssuesDataRowID")), "DataRow")};
constexpr TableColumn givenToColumns[] = {Ref(OrNull(Int("GivenTo")), "Term"), Text("GivenToText", 100)};
constexpr TableColumn givenByColumns[] = {Ref(OrNull(Int("GivenBy")), "Term"), Text("GivenByText", 100)};
constexpr ChildTable given[] = {{"MedicalAdviceGivenTo", "GivenToNo", givenToColumns}, {"MedicalAdviceGivenBy", "GivenByNo", givenByColumns}};

// The health issue must be this patient's: the advice shows its name.
void RefuseOthersIssue(Call &call, DataRowID id, int version)
{
    if (call.store.Value("SELECT 1 FROM MedicalAdvice c JOIN DataRow r ON r.DataRowID = c.DataRowID JOIN DataRow i ON i.DataRowID = c.HealthIssuesDataRowID "
                         "WHERE c.DataRowID = ? AND c.Version = ? AND (i.PatientID <> r.PatientID OR i.RecordClass <> ?)",
                         {id, version, healthIssue.number}).isValid())
        throw ServerError(erWrongLinkedDataRow);
}

constexpr RecordClass medicalAdvice{.number = rcMedicalAdvice, .table = "MedicalAdvice", .columns = adviceColumns, .children = given,
                                    .maySave = RefuseOthersIssue};

constexpr TableColumn list = Ref(Int("HealthIssuesListID"), "HealthIssueList");
constexpr Table tables[] = {
    {"HealthIssueList", {Key(Int("HealthIssuesListID")), Text("Name", 50), Bool("Active")}},
    {"JournalTypeHealthIssueList", {Key(Ref(Int("JournalTypeID"), "JournalType")), Key(list)}},
    {"HealthIssueItem", {Key(Int("HealthIssuesItemID")), list, Text("Name", 100), Bool("Active")}, {"HealthIssuesListID"}},
};

class HealthIssueServer : public ServerOf<IHealthIssue, IAdminHealthIssues> {
public:
    using ServerOf::ServerOf;

    Recordset NewHealthIssue(const Ticket &ticket) override { return GetHealthIssue(ticket, {}); }
    Recordset GetHealthIssue(const Ticket &ticket, DataRowID row) override
    {
        Call call(store, ticket, miHealthIssue);
        return DataRows(call).Get(healthIssue, row);
    }
    Recordset GetPatientHealthIssues(const Ticket &ticket, PatientID patient, CaseBookID caseBook) override
    {
        Call call(store, ticket, miHealthIssue);
        return DataRows(call).List(healthIssue, patient, caseBook);
    }
    Recordset GetLatestPatientHealthIssues(const Ticket &ticket, PatientID patient, CaseBookID caseBook, int limit) override
    {
        Call call(store, ticket, miHealthIssue);
        return DataRows(call).List(healthIssue, patient, caseBook, {.where = current, .limit = limit});
    }
    void DiscontinueHealthIssue(const Ticket &ticket, DataRowID row, int version, AnyUserID by, DateTime date, const QString &comment,
                                const QString &endDate) override
    {
        CancelRecord(store, ticket, healthIssue, row, version, by, date, comment, endDate);
    }

    Recordset GetTrackingHealthIssues(const Ticket &ticket, UnitID unit) override
    {
        Call call(store, ticket, miHealthIssue);
        return Tracked(call, unit, 0, !SchoolsOfUnit(store, unit).IsEmpty());       // only with schools is a year chosen
    }
    Recordset GetLatestUnitHealthIssues(const Ticket &ticket, UnitID unit, int limit) override
    {
        Call call(store, ticket, miHealthIssue);
        return Tracked(call, unit, limit, false);
    }
    Recordset GetIssueTypes(const Ticket &ticket) override
    {
        Call call(store, ticket, miHealthIssue);
        return TermsOfUsage(store, tuIssueTypes);
    }
    Recordset GetSchools(const Ticket &ticket, UnitID unit) override
    {
        Call call(store, ticket, miHealthIssue);
        Recordset schools(QList<FieldDef>{{"AddressID", FieldType::Integer}, {"Name", FieldType::String, 100}, {"Active", FieldType::Boolean}});
        for (Recordset own = SchoolsOfUnit(store, unit); !own.Eof(); own.Next())
            schools.AddRow({own.Value("AddressID"), own.Value("Name"), own.Value("SchoolActive")});
        schools.First();
        return schools;
    }
    Recordset GetSchoolYears(const Ticket &ticket) override
    {
        Call call(store, ticket, miHealthIssue);
        return SchoolYears(store);
    }
    Recordset GetClasses(const Ticket &ticket, int year, AddressID school) override
    {
        Call call(store, ticket, miHealthIssue);
        return SchoolClasses(store, SchoolYearID(year), school);
    }

    Recordset GetRegisters(const Ticket &ticket, CaseBookID caseBook) override
    {
        Call call(store, ticket, miHealthIssue);
        const QString select = "SELECT l.HealthIssuesListID, l.Name, l.Active FROM HealthIssueList l WHERE EXISTS (SELECT 1 FROM JournalTypeHealthIssueList j%1 "
                               "WHERE j.HealthIssuesListID = l.HealthIssuesListID AND %2) ORDER BY l.HealthIssuesListID";
        return Alphabetical(caseBook ? store.Read(select.arg("", "j.JournalTypeID = ?"), {caseBook})
                                     : store.Read(select.arg(" JOIN UnitJournalType a ON a.JournalTypeID = j.JournalTypeID",
                                                             "a.UnitID = ? AND a.AccessType >= ?"), {call.unit, alRead}), "Name");
    }
    Recordset GetRegisterItems(const Ticket &ticket, int list) override
    {
        Call call(store, ticket, miHealthIssue);
        return Alphabetical(store.Read("SELECT HealthIssuesItemID, Name, Active FROM HealthIssueItem WHERE HealthIssuesListID = ?", {list}), "Name");
    }

private:
    Recordset Tracked(Call &call, UnitID unit, int limit, bool eachYear)
    {
        return DataRows(call).ListOfUnit(healthIssue, unit,
            {.fields = fields::patientInList + ", l.Name AS ListName, sc.Name AS ClassName, sc.ClassID, "
                       "sc.SchoolYearID, sc.AddressID",
             .joins = "JOIN Patient p ON p.PatientID = r.PatientID LEFT JOIN HealthIssueList l ON l.HealthIssuesListID = c.HealthIssuesListID "
                      + JoinSchoolClass(eachYear),
             .where = "r.Unfinished = 1",
             .values = {call.now.Day(), call.now.Day()},
             .limit = limit});
    }
};

class MedicalAdviceServer : public ServerOf<IMedicalAdvice> {
public:
    using ServerOf::ServerOf;

    Advice NewMedicalAdvice(const Ticket &ticket) override { return GetMedicalAdvice(ticket, {}); }
    Advice GetMedicalAdvice(const Ticket &ticket, DataRowID row) override { return GetMedicalAdviceVersion(ticket, row, -1); }
    Advice GetMedicalAdviceVersion(const Ticket &ticket, DataRowID row, int version) override
    {
        return ReadRecord<Advice>(store, ticket, medicalAdvice, row, version);
    }
    Recordset GetMedicalAdvices(const Ticket &ticket, PatientID patient, CaseBookID caseBook) override { return GetLatestMedicalAdvices(ticket, patient, caseBook, 0); }
    Recordset GetLatestMedicalAdvices(const Ticket &ticket, PatientID patient, CaseBookID caseBook, int limit) override
    {
        Call call(store, ticket, miMedicalAdvice);
        return DataRows(call).List(medicalAdvice, patient, caseBook, {.limit = limit});
    }

    DataRowID SaveMedicalAdvice(const Ticket &ticket, const Recordset &advice, const Recordset &givenTo, const Recordset &givenBy) override
    {
        Call call(store, ticket, miMedicalAdvice, Call::Write);
        DataRows::RefuseMultiple(advice, erMultipleRecords);
        const bool isDeleted = advice.RecordCount() != 1;
        const DataRowID id = isDeleted ? DataRows(call).Save(medicalAdvice, advice)
            : DataRows(call).Save(medicalAdvice, advice, {givenTo, givenBy}, DataRows::Instead);
        call.Commit();
        return id;
    }
    void SignMedicalAdvice(const Ticket &ticket, DataRowID row, int version) override { SignRecord(store, ticket, medicalAdvice, row, version); }

    Recordset GetGivenByTerms(const Ticket &ticket) override { return Terms(ticket, tuGivenBy); }
    Recordset GetGivenToTerms(const Ticket &ticket) override { return Terms(ticket, tuGivenTo); }
    Recordset GetPatientGivenBy(const Ticket &ticket, PatientID patient, CaseBookID caseBook) override
    {
        return OfPatient(ticket, patient, caseBook, medicalAdvice, "t.*", "MedicalAdviceGivenBy", "AND r.Deleted = 0 ORDER BY t.DataRowID, t.GivenByNo");
    }
    Recordset GetPatientGivenTo(const Ticket &ticket, PatientID patient, CaseBookID caseBook) override
    {
        return OfPatient(ticket, patient, caseBook, medicalAdvice, "t.*", "MedicalAdviceGivenTo", "AND r.Deleted = 0 ORDER BY t.DataRowID, t.GivenToNo");
    }
    Recordset GetPatientHealthIssues(const Ticket &ticket, PatientID patient, CaseBookID caseBook) override
    {
        return OfPatient(ticket, patient, caseBook, healthIssue, "t.DataRowID, t.Version, t.Name, r.Deleted", "HealthIssue",
                         "ORDER BY " + fields::newestFirst);
    }

private:
    Recordset Terms(const Ticket &ticket, int usage)
    {
        Call call(store, ticket, miMedicalAdvice);
        return TermsOfUsage(store, usage);
    }
    // What a table has of the newest versions.
    Recordset OfPatient(const Ticket &ticket, PatientID patient, CaseBookID caseBook, const RecordClass &type, const char *fields,
                        const char *table, const QString &more)
    {
        Call call(store, ticket, miMedicalAdvice);
        SqlValues values{patient, type.number};
        const QString visible = DataRows(call).Visible(caseBook, values);
        return store.Read(QString("SELECT %1 FROM %2 t JOIN DataRow r ON r.DataRowID = t.DataRowID AND r.LastVersion = t.Version "
                                  "JOIN DataRowVersion v ON v.DataRowID = t.DataRowID AND v.Version = t.Version WHERE r.PatientID = ? AND r.RecordClass = ? "
                                  "AND ").arg(fields, table) + visible + ' ' + more, values);
    }
};
}

void AddHealthIssues(Server &server)
{
    server.Add(tables).Add(healthIssue).Add(medicalAdvice);
    server.Provide<CoHealthIssue, IHealthIssue, HealthIssueServer>().Provide<CoAdminHealthIssues, IAdminHealthIssues, HealthIssueServer>();
    server.Provide<CoMedicalAdvice, IMedicalAdvice, MedicalAdviceServer>();
}
