#include "server/areas/child/childcare.h"
#include "core/base/moduleid.h"
#include "core/facade/childcare.h"
#include "server/areas/school/schools.h"
#include "server/people.h"
#include "server/server.h"
#include "server/versionedrows.h"

namespace {
constexpr int centreUsage = 3, placeUsage = 4;
constexpr char registrationRules[] = "ChildCare";       // for Call::Alone

// A registration may start on the day on which another one ends: sending a copy of the casebook to the next centre ends the old one today.
void CheckRegistration(Call &call, const Recordset &, const Recordset &now)
{
    if (now.Bool("Deleted"))
        return;
    const DateTime start = now.Date("StartDate"), end = now.Date("EndDate");
    if (start.IsEmpty())
        throw ServerError(erFieldMissing, "StartDate");
    if (!end.IsEmpty() && end < start)
        throw ServerError(erStartAfterEnd);
    for (Recordset other = call.store.Read("SELECT t.StartDate, t.EndDate FROM CentreRegistration t WHERE t.PatientID = ? "
                                           "AND t.Deleted = 0 AND t.CCItemID <> ?",
                                           {now.Int("PatientID"), now.Text("CCItemID")});
         !other.Eof(); other.Next())
        if ((other.IsNull("EndDate") || start < other.Date("EndDate")) && (end.IsEmpty() || other.Date("StartDate") < end))
            throw ServerError(erRegistrationsOverlap);
}

// Only new admissions are checked: where two are open already, a user must be able to end one.
void CheckAdmission(Call &call, const Recordset &before, const Recordset &now)
{
    if (before.IsEmpty() && now.IsNull("EndDate")
        && call.store.Value("SELECT 1 FROM HealthCareAdmission t WHERE t.PatientID = ? AND t.Deleted = 0 AND t.EndDate IS NULL AND t.CCAdmittedID <> ?",
                            {now.Int("PatientID"), now.Text("CCAdmittedID")}).isValid())
        throw ServerError(erRegistrationsOverlap);
}

constexpr TableColumn patientID = Ref(Int("PatientID"), "Patient");
constexpr TableColumn Address(const char *name) { return Ref(OrNull(Int(name)), "Address"); }
constexpr TableColumn Finding(const char *name) { return OrNull(Bool(name)); }      // null: unknown

constexpr TableColumn registrationColumns[] = {patientID, Day("StartDate"), Day("EndDate"), Address("ChildCareCentralID"),
                                               Ref(OrNull(Int("PersonID")), "AddressPerson"), Memo("Comment")};
constexpr VersionedTable registrations{.name = "CentreRegistration", .key = "CCItemID", .columns = registrationColumns,
                                       .indexes = {"PatientID", "ChildCareCentralID"}, .createdAsSent = true, .maySave = CheckRegistration};

constexpr TableColumn admissionColumns[] = {patientID, Day("StartDate"), Day("EndDate"), Address("SchoolAddressID"), Memo("AdmitComment"),
                                            Finding("NeonatalperionUA"), Finding("NeonatalWard"), Finding("OAERightEarUA"), Finding("OAELeftEarUA"),
                                            Bool("AdoptedChild"), Bool("FosterChild"), FromZero(Int("ChildInOrder")), Day("PKUDate")};
constexpr VersionedTable admissions{.name = "HealthCareAdmission", .key = "CCAdmittedID", .columns = admissionColumns,
                                    .indexes = {"PatientID", "SchoolAddressID"}, .createdAsSent = true, .maySave = CheckAdmission};

constexpr TableColumn periodColumns[] = {patientID, Day("StartDate"), Day("EndDate"), Address("AddressID"), Text("Name", 100), Text("Address1", 50),
                                         Text("Address2", 50), Text("ZipCode", 10), Text("City", 50), Text("PhoneNumber", 50), Memo("Comment")};
constexpr VersionedTable periods{.name = "ChildCarePeriod", .key = "CCChildCareID", .columns = periodColumns,
                                 .indexes = {"PatientID", "AddressID"}, .createdAsSent = true};

constexpr Table tables[] = {{"UnitCentre", {Key(Ref(Int("UnitID"), "Unit")), Key(Ref(Int("AddressID"), "Address"))}}};

// A kind of record, and the fields that the address book adds.
struct RecordKind {
    const VersionedTable &table;
    const char *fields = "", *joins = "";

    Recordset Get(Call &call, const QString &id, int version) const { return VersionedRows(call, table).Get(id, version, fields, joins); }
    Recordset OfPatient(Store &store, PatientID patient) const
    {
        return store.Read(QString("SELECT t.*%1%2 FROM %3 t %4 WHERE t.PatientID = ? AND t.Deleted = 0 ORDER BY t.StartDate DESC, t.Created DESC")
                              .arg(*fields ? ", " : "", fields, table.name, joins), {patient});
    }
};
constexpr RecordKind registration{registrations, "a.Name AS ChildCareCentralName, a.City", "LEFT JOIN Address a ON a.AddressID = t.ChildCareCentralID"};
constexpr RecordKind admission{admissions};
constexpr RecordKind period{periods,
                            "a.Name AS ChildCareName, a.Address1 AS ChildCareNameAddress1, a.Address2 AS ChildCareNameAddress2, "
                            "a.ZipCode AS ChildCareNameZipCode, a.City AS ChildCareNameCity",
                            "LEFT JOIN Address a ON a.AddressID = t.AddressID"};

class ChildCareServer : public ServerOf<IChildCare> {
public:
    using ServerOf::ServerOf;

    Recordset NewCentreRegistration(const Ticket &ticket) override { return Get(ticket, registration, {}); }
    Recordset GetCentreRegistration(const Ticket &ticket, const QString &id) override { return Get(ticket, registration, id); }
    Recordset GetCentreRegistrationVersion(const Ticket &ticket, const QString &id, int version) override { return Get(ticket, registration, id, version); }
    Recordset GetCentreRegistrationVersions(const Ticket &ticket, const QString &id) override { return Versions(ticket, registrations, id); }
    Recordset GetPatientCentreRegistrations(const Ticket &ticket, PatientID patient) override { return OfPatient(ticket, registration, patient); }
    QString SaveCentreRegistration(const Ticket &ticket, const Recordset &rows) override { return Save(ticket, WriteCentreRegistration, rows); }
    void DeleteChildCareCentreRegistration(const Ticket &ticket, const QString &id, int version) override { Delete(ticket, registrations, id, version); }
    void ChangeResponsible(const Ticket &ticket, int person, const QStringList &ids) override
    {
        Call call(store, ticket, miChildCare, Call::Write);
        call.Alone(registrationRules);
        for (const QString &id : ids)
            VersionedRows(call, registrations).Change(id, {{"PersonID", person > 0 ? SqlValue(person) : SqlValue(nullptr)}});
        call.Commit();
    }

    Recordset GetCentreChildren(const Ticket &ticket, AddressID centre, DateTime date) override { return Children(ticket, centre, date); }
    Recordset GetResponsibleChildren(const Ticket &ticket, int person, AddressID centre, DateTime date) override
    {
        return Children(ticket, centre, date, " AND COALESCE(t.PersonID, 0) = ?", {person});
    }
    Recordset GetCentreResponsibles(const Ticket &ticket, AddressID centre) override
    {
        Call call(store, ticket, miChildCare);
        return Alphabetical(store.Read("SELECT PersonID, Name, Active, Title, PhoneNumber FROM AddressPerson WHERE AddressID = ?", {centre}), "Name",
                            {"Title", "PhoneNumber"});
    }
    Recordset GetChildDetails(const Ticket &ticket, PatientID patient) override
    {
        Call call(store, ticket, miChildCare);
        return PatientSummary(store, patient);
    }

    Recordset NewAdmission(const Ticket &ticket) override { return Get(ticket, admission, {}); }
    Recordset GetAdmission(const Ticket &ticket, const QString &id) override { return Get(ticket, admission, id); }
    Recordset GetAdmissionVersion(const Ticket &ticket, const QString &id, int version) override { return Get(ticket, admission, id, version); }
    Recordset GetAdmissionVersions(const Ticket &ticket, const QString &id) override { return Versions(ticket, admissions, id); }
    Recordset GetPatientAdmissions(const Ticket &ticket, PatientID patient) override { return OfPatient(ticket, admission, patient); }
    QString SaveAdmission(const Ticket &ticket, const Recordset &rows) override { return Save(ticket, WriteAdmission, rows); }
    void DeleteAdmission(const Ticket &ticket, const QString &id, int version) override { Delete(ticket, admissions, id, version); }

    Recordset NewChildCarePeriod(const Ticket &ticket) override { return Get(ticket, period, {}); }
    Recordset GetChildCarePeriod(const Ticket &ticket, const QString &id) override { return Get(ticket, period, id); }
    Recordset GetChildCarePeriodVersion(const Ticket &ticket, const QString &id, int version) override { return Get(ticket, period, id, version); }
    Recordset GetChildCarePeriodVersions(const Ticket &ticket, const QString &id) override { return Versions(ticket, periods, id); }
    Recordset GetPatientChildCarePeriods(const Ticket &ticket, PatientID patient) override { return OfPatient(ticket, period, patient); }
    QString SaveChildCarePeriod(const Ticket &ticket, const Recordset &rows) override
    {
        return Save(ticket, [](Call &call, const Recordset &rows) { return VersionedRows(call, periods).Save(rows); }, rows);
    }
    void DeleteChildCarePeriod(const Ticket &ticket, const QString &id, int version) override { Delete(ticket, periods, id, version); }

    Recordset GetAllCentres(const Ticket &ticket) override { return Addresses(ticket, centreUsage, InUse(registrations, "ChildCareCentralID")); }
    Recordset GetUnitCentres(const Ticket &ticket, UnitID unit) override
    {
        return Addresses(ticket, centreUsage, "s.AddressID IN (SELECT c.AddressID FROM UnitCentre c WHERE c.UnitID = ?)", {unit});
    }
    Recordset GetAllChildCarePlaces(const Ticket &ticket) override { return Addresses(ticket, placeUsage, InUse(periods, "AddressID")); }
    Recordset GetAllSchools(const Ticket &ticket) override
    {
        Call call(store, ticket, miChildCare);
        return ReadSchools(store, InUse(admissions, "SchoolAddressID"));
    }
    Recordset GetSchool(const Ticket &ticket, AddressID school) override
    {
        Call call(store, ticket, miChildCare);
        return ReadSchools(store, "s.AddressID = ?", {school});
    }
    void SetCentreActive(const Ticket &ticket, AddressID address, bool active) override { SetUsage(ticket, address, centreUsage, active); }
    void SetChildCarePlaceActive(const Ticket &ticket, AddressID address, bool active) override { SetUsage(ticket, address, placeUsage, active); }
    void SetSchoolActive(const Ticket &ticket, AddressID address, bool active) override { SetUsage(ticket, address, schoolAddressUsage, active); }

private:
    Recordset Get(const Ticket &ticket, const RecordKind &kind, const QString &id, int version = 0)
    {
        Call call(store, ticket, miChildCare);
        return kind.Get(call, id, version);
    }
    Recordset Versions(const Ticket &ticket, const VersionedTable &table, const QString &id)
    {
        Call call(store, ticket, miChildCare);
        return VersionedRows(call, table).Versions(id);
    }
    Recordset OfPatient(const Ticket &ticket, const RecordKind &kind, PatientID patient)
    {
        Call call(store, ticket, miChildCare);
        return kind.OfPatient(store, patient);
    }
    QString Save(const Ticket &ticket, QString (*write)(Call &, const Recordset &), const Recordset &rows)
    {
        Call call(store, ticket, miChildCare, Call::Write);
        const QString id = write(call, rows);
        call.Commit();
        return id;
    }
    void Delete(const Ticket &ticket, const VersionedTable &table, const QString &id, int version)
    {
        Call call(store, ticket, miChildCare, Call::Write);
        VersionedRows(call, table).Delete(id, version);
        call.Commit();
    }

    Recordset Children(const Ticket &ticket, AddressID centre, DateTime date, const char *condition = "", const SqlValues &values = {})
    {
        Call call(store, ticket, miChildCare);
        const SqlValue day = SqlValue::Of(Day("StartDate"), QVariant::fromValue(date.Day()));
        return Alphabetical(store.Read(QString("SELECT t.*, %1, " + fields::nameInList + ", p.Sex, p.CodeNumberType, p.CodeNumber, p.BirthDate, "
                                               "CASE WHEN p.MasterPatientID IS NULL THEN 0 ELSE 1 END AS DoubleReg:bool, "
                                               "COALESCE(r.Name || ' ', '') AS UserStr:text101 FROM CentreRegistration t %2 "
                                               "JOIN Patient p ON p.PatientID = t.PatientID LEFT JOIN AddressPerson r ON r.PersonID = t.PersonID "
                                               "WHERE t.ChildCareCentralID = ? AND t.Deleted = 0 AND t.StartDate <= ? AND (t.EndDate IS NULL OR t.EndDate >= ?)%3")
                                           .arg(registration.fields, registration.joins, condition), SqlValues{centre, day, day} + values), "Name");
    }

    // The condition that the address s has this usage, or is named by a record.
    static QString InUse(const VersionedTable &table, const char *column)
    {
        return QString("u.AddressID IS NOT NULL OR EXISTS (SELECT 1 FROM %1 t WHERE t.%2 = s.AddressID AND t.Deleted = 0)").arg(table.name, column);
    }
    Recordset Addresses(const Ticket &ticket, int usage, const QString &condition, const SqlValues &values = {})
    {
        Call call(store, ticket, miChildCare);
        return Alphabetical(store.Read("SELECT s.AddressID, s.Name, CASE WHEN u.AddressID IS NULL THEN 0 ELSE 1 END AS Active:bool, s.Address1, s.ZipCode, s.City "
                                       "FROM Address s LEFT JOIN AddressUsage u ON u.AddressID = s.AddressID AND u.AddressUsageID = ? WHERE " + condition,
                                       SqlValues{usage} + values), "Name", {"Address1", "City"});
    }
    void SetUsage(const Ticket &ticket, AddressID address, int usage, bool on)
    {
        Call call(store, ticket, miChildCare, Call::Write);
        call.NeedAdminLevel(adLocal);
        if (usage == schoolAddressUsage)
            MarkAsSchool(call, address, on);
        else if (on)
            store.Put("AddressUsage", {{"AddressID", address}, {"AddressUsageID", usage}});
        else
            store.Run("DELETE FROM AddressUsage WHERE AddressID = ? AND AddressUsageID = ?", {address, usage});
        if (on && usage == centreUsage && store.Value("SELECT 1 FROM UnitCentre WHERE UnitID = ?", {call.unit}).isValid())
            store.Put("UnitCentre", {{"UnitID", call.unit}, {"AddressID", address}});
        call.Commit();
    }
};
}

Recordset ReadCentreRegistration(Call &call, const QString &id)
{
    return registration.Get(call, id, 0);
}

QString WriteCentreRegistration(Call &call, const Recordset &rows)
{
    call.Alone(registrationRules);
    return VersionedRows(call, registrations).Save(rows);
}

Recordset AdmissionOfPatient(Call &call, PatientID patient)
{
    return admission.Get(call, call.store.Value("SELECT CCAdmittedID FROM HealthCareAdmission WHERE PatientID = ? AND Deleted = 0 "
                                                "ORDER BY CASE WHEN EndDate IS NULL THEN 0 ELSE 1 END, StartDate DESC", {patient}).toString(), 0);
}

QString WriteAdmission(Call &call, const Recordset &rows)
{
    call.Alone(registrationRules);
    return VersionedRows(call, admissions).Save(rows);
}

void AddChildCare(Server &server)
{
    server.Add(tables).Add(registrations).Add(admissions).Add(periods).Provide<CoChildCare, IChildCare, ChildCareServer>();
}
