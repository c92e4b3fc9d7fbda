#include "core/facade/getpatient.h"
#include "server/likeness.h"
#include "server/server.h"

namespace {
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
        QStringList conditions;
        if (const QString text = name.simplified(); !text.isEmpty())
            conditions << "(" + NameCondition(text, values) + ")";
        if (!birthDate.IsEmpty()) {
            conditions << "p.BirthDate = ?";
            values << birthDate.Day();
        }
        return FindPatients(store, conditions.isEmpty() ? everybody : conditions.join(" AND "), values, limit);
    }

    Recordset GetRecentPatients(const Ticket &ticket, int limit, UnitID unit) override
    {
        Call call(store, ticket, 0);
        call.NeedUnit(unit);
        return RecentPatients(store, unit, limit);
    }

    void AddRecentPatient(const Ticket &ticket, PatientID patient, UnitID unit) override
    {
        Call call(store, ticket, 0, Call::Write);
        call.NeedUnit(unit);
        store.Run("INSERT INTO RecentPatient (UnitID, PatientID, Created) VALUES (?, ?, ?) ON CONFLICT (UnitID, PatientID) DO UPDATE "
                  "SET Created = excluded.Created",
                  {unit, patient, call.now});
        call.Commit();
    }

    std::pair<bool, Recordset> IsPatientNamed(const Ticket &ticket, const QString &name, const QString &codeNumber, DateTime birthDate, const QString &sex,
                                              PatientID registeredAs, PatientID patient) override
    {
        Call call(store, ticket, 0);
        TZVPerson named;
        named.name = name;
        named.codeNumber = codeNumber;
        named.birthDate = birthDate;
        named.sex = sex;
        named.patientID = registeredAs;
        if (IsSurelySame(store, named, patient))
            return {true, {}};
        return {false, OthersWhoMayBeMeant(store, named, patient)};
    }

    bool IsOnlineRegisterEnabled(const Ticket &ticket) override
    {
        Call call(store, ticket, 0);
        return SystemSetting(store, "Server").value("OnlineRegister").toInt();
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

void AddPatients(Server &server)
{
    server.Provide<CoGetPatient, IGetPatient, GetPatientServer>();
}
