#include "core/base/moduleid.h"
#include "core/facade/caseplan.h"
#include "server/areas/diagnoses.h"
#include "server/links.h"
#include "server/people.h"
#include "server/server.h"
#include "server/terms.h"
#include "server/versionedrows.h"

namespace {
enum { tuCaseTypes = 190 };

// The condition under which the caller sees the case r: that of a record which is not private, owned by the user who has saved the version.
QString Seen(Call &call, CaseBookID caseBook, SqlValues &values)
{
    return DataRows(call).Visible(caseBook, values, "(SELECT o.UserID FROM UserData o WHERE o.UserDataID = r.CreatedBy)", "0", "0");
}

bool IsSeen(Call &call, const Recordset &row)
{
    return std::ranges::any_of(std::array{"CasePlan", "CasePlanHistory"}, [&](const char *table) {
        SqlValues values{row.Text("CaseId"), row.Int("Version")};
        const QString seen = Seen(call, {}, values);
        return call.store.Value(QString("SELECT 1 FROM %1 r WHERE r.CaseId = ? AND r.Version = ? AND ").arg(table) + seen, values).isValid();
    });
}

void NeedSeen(Call &call, const Recordset &row)
{
    if (!IsSeen(call, row))
        throw ServerError(erNoReadAccess);
}

void CheckCase(Call &call, const Recordset &before, const Recordset &now)
{
    const auto caseBook = now.Get<CaseBookID>("JournalTypeID");
    const auto unit = now.Get<UnitID>("UnitID");
    if (!before.IsEmpty()) {
        NeedSeen(call, before);
        call.NeedWrite(before.Get<CaseBookID>("JournalTypeID"));
    }
    call.NeedWrite(caseBook);
    if (unit != call.unit && (before.IsEmpty() || unit != before.Get<UnitID>("UnitID")))
        throw ServerError(erNoAccessToUnit);
    const bool isNewThere = before.IsEmpty() || caseBook != before.Get<CaseBookID>("JournalTypeID");
    if (isNewThere && call.Access(caseBook) == alChange && !call.WorksFor(call.unit, caseBook).contains(call.User(now.Get<UserDataID>("CreatedBy"))))
        throw ServerError(erOwnerNoWriteAccess);

    // The linked records must be this patient's: the case shows them as such.
    QList<int> linked{now.Int("DiagnoseDataRowID"), now.Int("HealthIssueDataRowID")};
    for (Recordset link = ReadLinks(call.store, {lkCase, now.Text("CaseId"), now.Int("Version")}); !link.Eof(); link.Next())
        linked << link.Int("DataRowID");
    if (call.store.Value("SELECT 1 FROM DataRow WHERE DataRowID IN ? AND PatientID NOT IN ?",
                         {SqlValue::List(linked), SqlValue::List(RegistrationsOf(call.store, now.Get<PatientID>("PatientID")))}).isValid())
        throw ServerError(erWrongLinkedDataRow);
}

constexpr TableColumn sortOrder = Key(Int("SortOrder"), 0), sortOrderOcc = Key(Int("SortOrderOcc"), 0), name = Text("Name", 100);
constexpr TableColumn caseColumns[] = {
    name, Ref(OrNull(Int("Type")), "Term"), Int("Status"), Day("StartDate"), Day("EndDate"), Memo("Comment"),
    Ref(OrNull(Int("DiagnoseDataRowID")), "DataRow"), Ref(OrNull(Int("HealthIssueDataRowID")), "DataRow"),
    Ref(Int("PatientID"), "Patient"), Ref(Int("JournalTypeID"), "JournalType"), Ref(Int("UnitID"), "Unit")};
constexpr Table caseParts[] = {
    {"CaseOccasion", {sortOrder, name, Int("Status"), Bool("Deviation"), Day("DateOfOccasion"), Memo("Comment")}},
    {"CaseActivity", {sortOrderOcc, sortOrder, name, Memo("Module"), Int("Status"), Bool("Deviation"), Day("DateOfActivity"), Memo("Comment")}},
    {"CaseCareProvider", {Key(Ref(Int("UserDataID"), "UserData"))}}};
constexpr VersionedTable caseTable{.name = "CasePlan", .key = "CaseId", .columns = caseColumns, .indexes = {"PatientID", "UnitID"},
                                   .children = caseParts, .links = lkCase, .createdAsSent = true, .mayRead = NeedSeen, .maySave = CheckCase};

constexpr TableColumn templateID = Key(Ref(Int("OccasionTemplateID"), "OccasionTemplate"));
constexpr Table templateTables[] = {
    {"OccasionTemplate", {Key(Int("OccasionTemplateID")), Ref(Int("JournalTypeID"), "JournalType"), name, Memo("Description"), Int("RowVersion")},
     {"JournalTypeID"}},
    {"OccasionTemplateItem", {templateID, sortOrder, name, Memo("Description")}},
    {"ActivityTemplate", {templateID, sortOrderOcc, sortOrder, name, Memo("Module"), Memo("Description")}}};

// Some of the cases r that stand and that the caller sees.
struct Cases {
    QString where;
    SqlValues values;

    static Cases OfUnit(Call &call, UnitID unit)
    {
        call.NeedUnit(unit);
        Cases cases{" WHERE r.UnitID = ? AND r.Deleted = 0 AND ", {unit}};
        cases.where += Seen(call, {}, cases.values);
        return cases;
    }
    static Cases OfPatient(Call &call, PatientID patient, CaseBookID caseBook)
    {
        call.NeedRead(caseBook);
        Cases cases{" WHERE r.PatientID = ? AND r.JournalTypeID = ? AND r.Deleted = 0 AND ", {patient, caseBook}};
        cases.where += Seen(call, caseBook, cases.values);
        return cases;
    }
};
constexpr char withProviders[] = " FROM CasePlan r JOIN CaseCareProvider c ON c.CaseId = r.CaseId AND c.Version = r.Version "
                                 "JOIN UserData d ON d.UserDataID = c.UserDataID";

class CaseServer : public ServerOf<ICasePlan> {
public:
    using ServerOf::ServerOf;

    CaseRows GetCase(const Ticket &ticket, const QString &caseId) override { return GetCaseVersion(ticket, caseId, -1); }
    CaseRows GetNewCase(const Ticket &ticket) override { return GetCase(ticket, {}); }
    CaseRows GetCaseVersion(const Ticket &ticket, const QString &caseId, int version) override
    {
        Call call(store, ticket, miCasePlan);
        VersionedRows cases(call, caseTable);
        const Recordset row = cases.Get(caseId, version);
        const QList<Recordset> below = cases.Below(row);
        return {row, below[0], below[1], below[2], below[3]};
    }

    QString SaveCase(const Ticket &ticket, const CaseRows &plan) override
    {
        Call call(store, ticket, miCasePlan, Call::Write);
        if (plan[cpCase].RowCount() > 1)
            throw ServerError(erMultipleRecords);
        const QString key = VersionedRows(call, caseTable).Save(plan[cpCase], QList<Recordset>(plan.begin() + 1, plan.end()));
        call.Commit();
        return key;
    }

    Recordset GetCaseVersions(const Ticket &ticket, const QString &caseId) override
    {
        Call call(store, ticket, miCasePlan);
        Recordset versions = VersionedRows(call, caseTable).Versions(caseId, "t.*");
        for (int i = versions.RecordCount(); i > 0; --i) {      // the case may have stood in another casebook in that version
            versions.MoveTo(i);
            if (!IsSeen(call, versions))
                versions.Delete();
        }
        versions.AcceptChanges();
        versions.First();
        return versions;
    }

    CaseRows GetPatientCases(const Ticket &ticket, PatientID patient, CaseBookID caseBook) override
    {
        Call call(store, ticket, miCasePlan);
        const Cases cases = Cases::OfPatient(call, patient, caseBook);
        const auto below = [&](const char *table, const char *order) {
            return store.Read(QString("SELECT c.* FROM CasePlan r JOIN %1 c ON c.CaseId = r.CaseId AND c.Version = r.Version").arg(table) + cases.where
                                  + " ORDER BY " + order, cases.values);
        };
        return {store.Read("SELECT r.* FROM CasePlan r" + cases.where + " ORDER BY r.StartDate, r.Name, r.CaseId", cases.values),
                below("CaseOccasion", "c.SortOrder"), below("CaseActivity", "c.SortOrderOcc, c.SortOrder"), below("CaseCareProvider", "c.UserDataID"),
                store.Read("SELECT r.CaseId, l.JournalTypeID, l.DataRowID, x.ModuleID FROM CasePlan r CROSS JOIN DataRowLink l "
                           "LEFT JOIN DataRow x ON x.DataRowID = l.DataRowID" + cases.where
                               + " AND l.OwnerKind = ? AND l.OwnerKey = r.CaseId AND l.OwnerVersion = r.Version ORDER BY l.LinkNo",
                           cases.values + SqlValues{QString(QChar(char(lkCase)))})};
    }

    Recordset GetUnitCases(const Ticket &ticket, UnitID unit, int) override
    {
        Call call(store, ticket, miCasePlan);
        return Listed(Cases::OfUnit(call, unit));
    }
    Recordset GetUnitCasesOfCareProvider(const Ticket &ticket, UnitID unit, int, AnyUserID user) override
    {
        Call call(store, ticket, miCasePlan);
        Cases cases = Cases::OfUnit(call, unit);
        cases.where += " AND EXISTS (SELECT 1 FROM CaseCareProvider x JOIN UserData u ON u.UserDataID = x.UserDataID "
                       "WHERE x.CaseId = r.CaseId AND x.Version = r.Version AND u.UserID = ?)";
        cases.values << call.User(user);
        return Listed(cases);
    }
    Recordset GetCareProviders(const Ticket &ticket, UnitID unit) override
    {
        Call call(store, ticket, miCasePlan);
        const Cases cases = Cases::OfUnit(call, unit);
        return Alphabetical(store.Read(QString("SELECT n.UserID, n.Name, n.Initial, n.Title") + withProviders + " JOIN UserAccount u ON u.UserID = d.UserID "
                                       "JOIN UserData n ON n.UserDataID = u.UserDataID" + cases.where + " GROUP BY n.UserID, n.Name, n.Initial, n.Title", cases.values), "Name",
                            {"Initial", "Title"});
    }

    Recordset GetPatientCaseCounts(const Ticket &ticket, PatientID patient, CaseBookID caseBook) override
    {
        Call call(store, ticket, miCasePlan);
        return Counts(Cases::OfPatient(call, patient, caseBook));
    }
    Recordset GetUnitCaseCounts(const Ticket &ticket, UnitID unit) override
    {
        Call call(store, ticket, miCasePlan);
        return Counts(Cases::OfUnit(call, unit));
    }

    Recordset GetCaseTypes(const Ticket &ticket) override
    {
        Call call(store, ticket, miCasePlan);
        return OfferedTerms(store, tuCaseTypes);
    }
    std::array<Recordset, 2> GetPatientDiagnoses(const Ticket &ticket, PatientID patient, CaseBookID caseBook, int limit, int chronic) override
    {
        Call call(store, ticket, miCasePlan);
        return PatientDiagnoses(call, patient, caseBook, limit, chronic);
    }
    Recordset GetDiagnosis(const Ticket &ticket, DataRowID row) override { return Linked(ticket, "c.Code, c.Name", "Diagnosis", row); }
    Recordset GetHealthIssue(const Ticket &ticket, DataRowID row) override { return Linked(ticket, "c.Name", "HealthIssue", row); }

private:
    Recordset Listed(const Cases &cases)
    {
        QHash<QString, QStringList> providers;
        for (Recordset one = store.Read(QString("SELECT r.CaseId, d.Name") + withProviders + cases.where + " ORDER BY d.Name",
                                        cases.values); !one.Eof(); one.Next())
            providers[one.Text(0)] << one.Text(1);
        Recordset listed = Alphabetical(store.Read("SELECT r.CaseId, r.Version, r.Name, r.Type, r.Status, r.StartDate, r.EndDate, r.Comment, r.JournalTypeID, r.PatientID, "
                                                   + fields::patientInList + ", '' AS Careliable:memo FROM CasePlan r "
                                                   "JOIN Patient p ON p.PatientID = r.PatientID" + cases.where + " ORDER BY r.PatientID, r.StartDate, r.CaseId",
                                                   cases.values), "PatientName");
        for (const int field = listed.Field(u"Careliable"); !listed.Eof(); listed.Next())
            listed.Set(field, providers.value(listed.Text(0)).join(", ") + ' ');
        listed.AcceptChanges();
        listed.First();
        return listed;
    }
    Recordset Counts(const Cases &cases)
    {
        return Alphabetical(store.Read("SELECT t.TermName AS Name, COUNT(*) AS NrOfCase:int FROM CasePlan r LEFT JOIN Term t ON t.TermID = r.Type"
                                       + cases.where + " GROUP BY r.Type, t.TermName", cases.values), "Name");
    }
    Recordset Linked(const Ticket &ticket, const char *fields, const char *table, DataRowID row)
    {
        Call call(store, ticket, miCasePlan);
        SqlValues values{row};
        const QString visible = DataRows(call).Visible({}, values);
        return store.Read(QString("SELECT %1 FROM DataRow r JOIN %2 c ON c.DataRowID = r.DataRowID AND c.Version = r.LastVersion "
                                  "WHERE r.DataRowID = ? AND r.Deleted = 0 AND ")
                              .arg(fields, table) + visible, values);
    }
};

class TemplateServer : public ServerOf<IOccasionTemplate> {
public:
    using ServerOf::ServerOf;

    Recordset GetTemplateJournalTypes(const Ticket &ticket, UnitID unit, AnyUserID) override
    {
        Call call(store, ticket, 0);
        call.NeedUnit(unit);
        return ReadableJournalTypes(store, unit);
    }
    Recordset GetTemplates(const Ticket &ticket, CaseBookID caseBook) override
    {
        Call call(store, ticket, 0);
        return Alphabetical(store.Read("SELECT t.* FROM OccasionTemplate t WHERE t.JournalTypeID = ? ORDER BY t.OccasionTemplateID", {caseBook}), "Name");
    }
    std::array<Recordset, 2> GetTemplate(const Ticket &ticket, int id) override
    {
        Call call(store, ticket, 0);
        return Parts(id);
    }
    std::array<Recordset, 3> GetNewTemplate(const Ticket &ticket) override
    {
        Call call(store, ticket, 0);
        const auto [occasions, activities] = Parts(0);
        return {store.Empty("SELECT t.* FROM OccasionTemplate t"), occasions, activities};
    }

    int SaveTemplate(const Ticket &ticket, const Recordset &sent, const Recordset &occasions, const Recordset &activities) override
    {
        Call call(store, ticket, 0, Call::Write);
        call.NeedAdminLevel(adLocal);
        if (sent.RecordCount() != 1)
            throw ServerError(erMultipleRecords);
        Recordset head = sent;
        head.First();
        call.NeedRead(head.Get<CaseBookID>("JournalTypeID"));
        int id = head.Int("OccasionTemplateID");
        if (id)
            BeginChange(call, id, head.Int("RowVersion"));
        else
            id = store.NextID("OccasionTemplateID");
        store.Put("OccasionTemplate", {{"OccasionTemplateID", id}, {"JournalTypeID", head.Int("JournalTypeID")}, {"Name", head.Text("Name")},
                                       {"Description", head.Text("Description")}});
        WriteParts(id, occasions, activities);
        call.Commit();
        return id;
    }

    void DeleteTemplate(const Ticket &ticket, int id, int version) override
    {
        Call call(store, ticket, 0, Call::Write);
        BeginChange(call, id, version);
        for (const char *const table : {"ActivityTemplate", "OccasionTemplateItem", "OccasionTemplate"})
            store.Run(QString("DELETE FROM %1 WHERE OccasionTemplateID = ?").arg(table), {id});
        call.Commit();
    }
    void DeleteOccasionTemplate(const Ticket &ticket, int id, int version, int occasion) override
    {
        ChangeParts(ticket, id, version, [&](Recordset &occasions, Recordset &activities) {
            TakeOut(occasions, "SortOrder", occasion);
            TakeOut(activities, "SortOrderOcc", occasion);
        });
    }
    void DeleteActivityTemplate(const Ticket &ticket, int id, int version, int occasion, int activity) override
    {
        ChangeParts(ticket, id, version, [&](Recordset &, Recordset &activities) {
            TakeOut(activities, "SortOrder", activity, [&] { return activities.Int("SortOrderOcc") == occasion; });
        });
    }

private:
    std::array<Recordset, 2> Parts(int id)
    {
        return {store.Read("SELECT t.* FROM OccasionTemplateItem t WHERE t.OccasionTemplateID = ? ORDER BY t.SortOrder", {id}),
                store.Read("SELECT t.* FROM ActivityTemplate t WHERE t.OccasionTemplateID = ? ORDER BY t.SortOrderOcc, t.SortOrder", {id})};
    }
    // The numbers of the rows are their keys, so after a deletion all rows are written anew.
    void WriteParts(int id, Recordset occasions, Recordset activities)
    {
        store.Run("DELETE FROM ActivityTemplate WHERE OccasionTemplateID = ?", {id});
        store.Run("DELETE FROM OccasionTemplateItem WHERE OccasionTemplateID = ?", {id});
        const auto common = [&](const Recordset &row) -> SqlColumns {
            return {{"OccasionTemplateID", id}, {"SortOrder", row.Int("SortOrder")}, {"Name", row.Text("Name")}, {"Description", row.Text("Description")}};
        };
        for (occasions.First(); !occasions.Eof(); occasions.Next())
            store.Insert("OccasionTemplateItem", common(occasions));
        for (activities.First(); !activities.Eof(); activities.Next())
            store.Insert("ActivityTemplate", common(activities) + SqlColumns{{"SortOrderOcc", activities.Int("SortOrderOcc")},
                                                                             {"Module", activities.Text("Module")}});
    }

    // Refuses a template that a colleague has changed meanwhile: a deletion by place would hit another line, and a save would overwrite the change.
    void BeginChange(Call &call, int id, int version)
    {
        call.NeedAdminLevel(adLocal);
        const QVariant caseBook = store.Value("UPDATE OccasionTemplate SET RowVersion = RowVersion + 1 WHERE OccasionTemplateID = ? AND RowVersion = ? "
                                              "RETURNING JournalTypeID", {id, version});
        if (!caseBook.isValid())
            throw FacadeError::RowChanged(QCoreApplication::translate("TemplateServer", "The template has been changed by somebody else."));
        call.NeedRead(CaseBookID(caseBook.toInt()));
    }
    void ChangeParts(const Ticket &ticket, int id, int version, const std::function<void(Recordset &occasions, Recordset &activities)> &change)
    {
        Call call(store, ticket, 0, Call::Write);
        BeginChange(call, id, version);
        auto [occasions, activities] = Parts(id);
        change(occasions, activities);
        WriteParts(id, occasions, activities);
        call.Commit();
    }
    static void TakeOut(Recordset &rows, const char *field, int place, const std::function<bool()> &counts = [] { return true; })
    {
        for (int i = rows.RecordCount(); i > 0; --i) {
            rows.MoveTo(i);
            if (counts() && rows.Int(field) == place)
                rows.Delete();
            else if (counts() && rows.Int(field) > place)
                rows.Set(field, rows.Int(field) - 1);
        }
        rows.Post();
    }
};
}

void AddCases(Server &server)
{
    server.Add(caseTable).Add(templateTables).Provide<CoCasePlan, ICasePlan, CaseServer>().Provide<CoOccasionTemplate, IOccasionTemplate, TemplateServer>();
}
