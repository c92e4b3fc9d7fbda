#include "core/facade/getpatient.h"
#include "server/people.h"
#include "server/server.h"

namespace {
constexpr TableColumn patientColumn = Ref(Int("PatientID"), "Patient");

constexpr Table tables[] = {
    {"Patient", {Key(Int("PatientID")), Text("Name", 250), Text("NameFold", 250), Text("NMark", 2), Text("Title", 50), Text("Sex", 1), Text("CodeNumberType", 8),
                 Text("CodeNumber", 16), Text("CodeNumberKey", 16), Day("BirthDate"), Text("PhoneNumber", 50), Text("WorkPhone", 50), Text("BirthPlace", 50),
                 Text("MobilePhone", 100), Text("Email", 100), Bool("Deceased"), Day("DeceasedDate"), Bool("Private"), Ref(OrNull(Int("FDUserID")), "UserAccount"),
                 Ref(OrNull(Int("FDUnitID")), "Unit"), Ref(OrNull(Int("FDStatus")), "Term"), Day("FDChanged"), Ref(OrNull(Int("NationalityID")), "Term"),
                 Ref(OrNull(Int("MartialStatusID")), "Term"), Ref(OrNull(Int("LanguageID")), "Term"), Bool("InterpreterNeeded"), Memo("Comment"),
                 Ref(OrNull(Int("MasterPatientID")), "Patient"), Time("Created"), OrNull(Int("CreatedBy")), Int("RowVersion")},
     {"NameFold", "CodeNumberKey", "BirthDate", "MasterPatientID"}},
    {"PatientPhoto", {Ref(Key(Int("PatientID")), "Patient"), Blob("Photo")}},
    // Types: 0 domicile, 1 work, 2 summer, 3 temporary, 4 previous, 5 other, 6 unspecified
    {"PatientAddress", {Key(Int("PatientAddressID")), patientColumn, Int("AddressType"), Bool("Active"), Bool("Domiciled"), Text("CareOf", 50), Text("Address1", 50),
                        Text("Address2", 50), Text("ZipCode", 10), Text("City", 50), Text("District", 50), Text("State", 50), Text("Country", 50), Text("PhoneNumber", 50),
                        Text("CityCode", 20), Text("DistrictCode", 20), Text("StateCode", 20)}, {"PatientID"}},
    {"PatientRelative", {Key(Int("RelativeID")), patientColumn, Ref(OrNull(Int("RelativeTypeID")), "Term"), Ref(OrNull(Int("LanguageID")), "Term"), Text("Name", 250),
                         Text("CodeNumber", 16), Day("BirthDate"), Day("DeceasedDate"), Bool("Deceased"), Bool("Custodian"), Text("CareOf", 50), Text("Address1", 50),
                         Text("Address2", 50), Text("ZipCode", 10), Text("City", 50), Text("State", 50), Text("Country", 50), Text("PhoneNumber", 50), Text("WorkPhone", 50),
                         Text("Profession", 50), Text("BirthPlace", 50), Text("MobilePhone", 100), Text("Email", 100)}, {"PatientID"}},
    {"PatientEmployer", {Key(Int("PatientEmployerID")), patientColumn, Ref(Int("EmployerID"), "Address"), Text("Profession", 50), Text("WorkPhone", 50), Text("HiredNr", 50),
                         Day("HiredFrom"), Day("HiredTo"), Bool("MainEmployer")}, {"PatientID"}},
    {"CodeNumberType", {Key(Int("CodeNumberTypeID")), Text("Name", 50), Bool("SearchOnly"), Memo("Definition")}},
    {"CodeNumberHistory", {Key(Int("CodeNumberHistoryID")), patientColumn, Text("CodeNumber", 16), Text("CodeNumberKey", 16), Time("Created")}, {"PatientID", "CodeNumberKey"}},
    {"RecentPatient", {Ref(Key(Int("UnitID")), "Unit"), Ref(Key(Int("PatientID")), "Patient"), Time("Created")}},
    {"OnlineRegister", {Key(Text("CodeNumberKey", 16)), Memo("Document")}},
    {"ZipCode", {Key(Int("ZipCodeID")), Text("ZipCode", 10), Text("City", 50), Text("District", 50), Text("State", 50), Text("CityCode", 20), Text("DistrictCode", 20),
                 Text("StateCode", 20)}, {"ZipCode"}},
};

class GetPatientServer : public ServerOf<IGetPatient> {
public:
    using ServerOf::ServerOf;

    Recordset GetUnits(const Ticket &ticket) override
    {
        Call call(store, ticket, 0);
        return UnitsOfUser(call);
    }

    Recordset GetPatientJournalTypes(const Ticket &ticket, UnitID unit) override
    {
        Call call(store, ticket, 0);
        return JournalTypesOfUnit(store, unit);
    }

    Recordset GetCodeNumberTypes(const Ticket &ticket) override
    {
        Call call(store, ticket, 0);
        return CodeNumberTypes(store);
    }

    Recordset FindPatientByCodeNumber(const Ticket &ticket, const QString &codeNumber) override
    {
        Call call(store, ticket, 0);
        return FindPatients(store, "p.CodeNumberKey = ?", {CodeNumberKey(codeNumber)});
    }

    Recordset FindPatientsByCodeNumberHistory(const Ticket &ticket, const QString &codeNumber) override
    {
        Call call(store, ticket, 0);
        return FindPatients(store, "p.PatientID IN (SELECT h.PatientID FROM CodeNumberHistory h WHERE h.CodeNumberKey = ?)", {CodeNumberKey(codeNumber)});
    }

    Recordset FindPatientsByBirthDate(const Ticket &ticket, DateTime birthDate) override
    {
        Call call(store, ticket, 0);
        return FindPatients(store, "p.BirthDate = ?", {birthDate.Day()});
    }

    Recordset SearchPatients(const Ticket &ticket, const QString &name, DateTime birthDate, int limit) override
    {
        Call call(store, ticket, 0);
        SqlValues values;
        QStringList conditions = {"1 = 1"};
        if (const QString text = name.simplified(); !text.isEmpty())
            conditions << "(" + NameCondition(text, values) + ")";
        if (!birthDate.IsEmpty()) {
            conditions << "p.BirthDate = ?";
            values << birthDate.Day();
        }
        return FindPatients(store, conditions.join(" AND "), values, limit);
    }

    Recordset GetRecentPatients(const Ticket &ticket, int limit, UnitID unit) override
    {
        Call call(store, ticket, 0);
        call.NeedUnit(unit);
        const SqlValue count = store.Value("SELECT COUNT(*) FROM RecentPatient WHERE UnitID = ?", {unit}).toInt();
        return store.Read(QString("SELECT %1, r.Created FROM RecentPatient r JOIN Patient p ON p.PatientID = r.PatientID WHERE r.UnitID = ? "
                                  "ORDER BY r.Created DESC, r.PatientID LIMIT ?").arg(foundFields), {count, unit, Limit(limit)});
    }

    void AddRecentPatient(const Ticket &ticket, PatientID patient, UnitID unit) override
    {
        Call call(store, ticket, 0, Call::Write);
        call.NeedUnit(unit);
        store.Run("INSERT INTO RecentPatient (UnitID, PatientID, Created) VALUES (?, ?, ?) ON CONFLICT (UnitID, PatientID) DO UPDATE SET Created = excluded.Created",
                  {unit, patient, call.now});
        call.Commit();
    }

    bool IsOnlineRegisterEnabled(const Ticket &ticket) override
    {
        Call call(store, ticket, 0);
        return ServerSetting(store, "OnlineRegister", 0);
    }

    QString GetOnlineRegisterPatient(const Ticket &ticket, const QString &codeNumber) override
    {
        Call call(store, ticket, 0);
        return store.Value("SELECT Document FROM OnlineRegister WHERE CodeNumberKey = ?", {CodeNumberKey(codeNumber)}).toString();
    }

private:
    // "Holm,P" stands for "Holm, P"; without a comma any blank may be the place of it: "von Holm P" finds "von Holm, Per".
    static QString NameCondition(const QString &text, SqlValues &values)
    {
        static const QRegularExpression comma(R"(\s*,\s*)");
        if (text.contains(','))
            return Store::Begins("p.Name", QString(text).replace(comma, ", "), values);
        QStringList ways = {Store::Begins("p.Name", text, values)};
        for (int blank = text.indexOf(' '); blank >= 0; blank = text.indexOf(' ', blank + 1))
            ways << Store::Begins("p.Name", QString(text).insert(blank, ','), values);
        return ways.join(" OR ");
    }
};
}

Recordset FindPatients(Store &store, const QString &condition, const SqlValues &values, int limit)
{
    const SqlValue count = store.Value("SELECT COUNT(*) FROM Patient p WHERE " + condition, values).toInt();
    const Recordset rows = store.Read(QString("SELECT %1 FROM Patient p WHERE %2 ORDER BY p.NameFold, p.PatientID LIMIT ?").arg(foundFields, condition),
                                      SqlValues{count} + values + SqlValues{Limit(limit)});
    return InOrder(rows, "Name");
}

Recordset CodeNumberTypes(Store &store)
{
    return store.Read("SELECT Name, SearchOnly, Definition FROM CodeNumberType ORDER BY CodeNumberTypeID");
}

void AddPatients(Server &server)
{
    server.Add(tables).Provide<CoGetPatient, IGetPatient, GetPatientServer>();
}
