#include "server/people.h"
#include "core/session/codenumber.h"

namespace {
constexpr char doubleReg[] = "CASE WHEN p.MasterPatientID IS NULL THEN 0 ELSE 1 END AS DoubleReg:bool";

QString FoundFields()
{
    return QString("p.PatientID, p.Name, p.Sex, p.CodeNumberType, p.CodeNumber, p.BirthDate, %1, "
                   "COALESCE(p.MasterPatientID, p.PatientID) AS MainPatientID:int, CAST(? AS INTEGER) AS TotalNumberOfPatients:int").arg(doubleReg);
}

Recordset JournalTypes(Store &store, UnitID unit, TAccessLevel least)
{
    return Alphabetical(store.Read("SELECT j.JournalTypeID, j.Name, x.AccessType FROM UnitJournalType x JOIN JournalType j ON j.JournalTypeID = x.JournalTypeID "
                                   "WHERE x.UnitID = ? AND x.AccessType >= ? AND j.Active = 1", {unit, least}), "Name");
}

int Limit(int limit)
{
    return limit > 0 ? limit : std::numeric_limits<int>::max();
}

// Has the address where the patient can be reached now, or else the registered one.
QString SummaryOf(const QString &condition, const QString &fields = {}, const QString &joins = {})
{
    return QString("SELECT %1, p.NMark, p.PhoneNumber AS HomePhone, p.WorkPhone, p.MobilePhone, p.Email, a.AddressType, a.CareOf, "
                   "a.Address1, a.Address2, a.ZipCode, a.City, a.District, a.State, a.Country, a.CityCode, a.DistrictCode, a.StateCode, "
                   "a.PhoneNumber AS AddressPhone, p.FDUserID, p.FDUnitID, p.FDStatus, p.InterpreterNeeded, (SELECT MAX(d.Private) %4) AS Private:bool, %2 "
                   "FROM Patient p LEFT JOIN PatientAddress a ON a.PatientID = p.PatientID AND (a.Active = 1 OR a.Domiciled = 1) %3 "
                   "WHERE %5 ORDER BY a.Active DESC")
        .arg(fields::person, doubleReg + (fields.isEmpty() ? QString() : ", " + fields), joins, fields::hisRegistrations, condition);
}
}

Recordset UnitsOfUser(Call &call)
{
    return Alphabetical(call.store.Read("SELECT n.UnitID, n.Name FROM UserUnit x JOIN Unit n ON n.UnitID = x.UnitID WHERE x.UserID = ? "
                                        "AND n.Active = 1", {call.user}), "Name");
}

Recordset JournalTypesOfUnit(Store &store, UnitID unit)
{
    return JournalTypes(store, unit, alNone);
}

Recordset ReadableJournalTypes(Store &store, UnitID unit)
{
    return JournalTypes(store, unit, alRead);
}

Recordset UsersOfUnit(Store &store, UnitID unit)
{
    return Alphabetical(store.Read(QString("SELECT %1 FROM UserUnit x JOIN UserAccount u ON u.UserID = x.UserID JOIN UserData d ON d.UserDataID = u.UserDataID "
                                      "WHERE x.UnitID = ? AND u.Active = 1").arg(fields::user), {unit}), "Name", {"Initial", "Title"});
}

Recordset FindUser(Store &store, AnyUserID user, const QString &fields)
{
    return store.Read(QString("SELECT %1 FROM UserData d WHERE d.UserDataID = %2").arg(fields, user.IsUserData() ? "?" : "(SELECT UserDataID FROM UserAccount WHERE UserID = ?)"),
                      {user});
}

Recordset FindUnit(Store &store, UnitID unit)
{
    return store.Read("SELECT UnitID, Name, Eid, Address1, Address2, ZipCode, City, State, Country, PhoneNumber, FaxNumber, Email, HomePage "
                      "FROM Unit WHERE UnitID = ?", {unit});
}

Recordset FindPatients(Store &store, const QString &condition, const SqlValues &values, int limit)
{
    const SqlValue count = store.Value("SELECT COUNT(*) FROM Patient p WHERE " + condition, values).toInt();
    return Alphabetical(store.Read(QString("SELECT %1 FROM Patient p WHERE %2 ORDER BY p.NameFold, p.PatientID LIMIT ?").arg(FoundFields(), condition),
                              SqlValues{count} + values + SqlValues{Limit(limit)}), "Name");
}

Recordset RecentPatients(Store &store, UnitID unit, int limit)
{
    const SqlValue count = store.Value("SELECT COUNT(*) FROM RecentPatient WHERE UnitID = ?", {unit}).toInt();
    return store.Read(QString("SELECT %1, r.Created FROM RecentPatient r JOIN Patient p ON p.PatientID = r.PatientID WHERE r.UnitID = ? "
                              "ORDER BY r.Created DESC, r.PatientID LIMIT ?").arg(FoundFields()), {count, unit, Limit(limit)});
}

Recordset PatientSummary(Store &store, PatientID patient, const QString &fields, const QString &joins)
{
    return store.Read(SummaryOf("p.PatientID = ?", fields, joins) + " LIMIT 1", {patient});
}

Recordset PatientSummaries(Store &store, const QList<PatientID> &patients)
{
    return store.Read(SummaryOf("p.PatientID IN ?", fields::registrations), {SqlValue::List(patients)});
}

Recordset CodeNumberTypes(Store &store)
{
    return store.Read("SELECT Name, SearchOnly, Definition FROM CodeNumberType ORDER BY CodeNumberTypeID");
}

std::vector<CodeNumberRule> CodeNumberRules(Store &store)
{
    std::vector<CodeNumberRule> rules;
    for (Recordset types = CodeNumberTypes(store); !types.Eof(); types.Next())
        if (!types.Bool("SearchOnly"))
            rules.emplace_back(GetCodeNumberRoot(LoadXMLText(types.Text("Definition"))));
    return rules;
}

int OwnerOf(const Recordset &rows, const char *field, ErrorNumber missingError, ErrorNumber severalError)
{
    const int number = rows.Field(QString(field));
    int owner = 0;
    for (int row = 0; row < rows.RowCount(); ++row) {
        if (rows.State(row) == RowState::Untouched)
            continue;
        const int other = rows.ValueAt(row, number).toInt();
        if (other <= 0)
            throw ServerError(missingError);
        if (owner && owner != other)
            throw ServerError(severalError);
        owner = other;
    }
    return owner;
}

SqlValue CodeNumberKey(const QString &codeNumber)
{
    static const QRegularExpression passedOver(R"([\s-]+)");
    const QString key = QString(codeNumber).remove(passedOver).toUpper();
    return key.isEmpty() || key == QString(16, 'X') ? SqlValue(nullptr) : SqlValue(key);
}

QList<PatientID> RegistrationsOf(Store &store, PatientID patient)
{
    // A double is found among the doubles of its main registration. So a patient for whom none are found is registered once.
    Recordset doubles = store.Read("SELECT PatientID, MasterPatientID FROM Patient "
                                   "WHERE MasterPatientID = COALESCE((SELECT m.MasterPatientID FROM Patient m WHERE m.PatientID = ?), ?)", {patient, patient});
    QList<PatientID> all{doubles.Eof() ? patient : doubles.Get<PatientID>("MasterPatientID")};
    for (; !doubles.Eof(); doubles.Next())
        all << doubles.Get<PatientID>("PatientID");
    return all;
}

void NeedMaster(Store &store, PatientID patient, PatientID master)
{
    if (master && (master == patient || store.Value("SELECT MasterPatientID FROM Patient WHERE PatientID = ?", {master}).isValid()))
        throw ServerError(erMasterHasMaster);
    if (master && store.Value("SELECT 1 FROM Patient WHERE MasterPatientID = ?", {patient}).isValid())
        throw ServerError(erDoubleHasDoubles);
}

Recordset RelativesOf(Store &store, PatientID patient)
{
    return store.Read("SELECT r.* FROM PatientRelative r WHERE r.PatientID = ? ORDER BY r.RelativeID", {patient});
}

Recordset EmployersOf(Store &store, PatientID patient)
{
    return store.Read("SELECT e.*, a.Name, a.Address1, a.Address2, a.ZipCode, a.City, a.Country, a.State, a.PhoneNumber, a.FaxNumber, a.Email, a.HomePage "
                      "FROM PatientEmployer e JOIN Address a ON a.AddressID = e.EmployerID WHERE e.PatientID = ? ORDER BY e.PatientEmployerID", {patient});
}
