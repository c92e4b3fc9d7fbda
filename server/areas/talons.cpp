#include "server/areas/talons.h"
#include "core/base/dates.h"
#include "core/base/moduleid.h"
#include "core/facade/economy/talonlv.h"
#include "formats/messages/zrkmessage.h"
#include "server/areas/diagnoses.h"
#include "server/messagenetwork.h"
#include "server/msgout.h"
#include "server/people.h"
#include "server/versionedrows.h"

namespace {
void MayRead(Call &call, const Recordset &talon)
{
    if (!call.WorksAt(call.user, talon.Get<UnitID>("UnitID")))
        throw ServerError(erNoReadAccess);
    call.NeedRead(talon.Get<CaseBookID>("JournalTypeID"));
}

void MayChange(Call &call, const Recordset &talon)
{
    MayRead(call, talon);
    call.NeedWrite(talon.Get<CaseBookID>("JournalTypeID"));
}

// Only checked when a Talon is closed, since it is then sent to the agency.
void NeedEndAfterStart(DateTime start, DateTime end)
{
    if (!end.IsEmpty() && end < start)
        throw FacadeError(erEndDateRequired, QCoreApplication::translate("TalonServer", "The Talon ends before it begins."));
}

void MaySave(Call &call, const Recordset &before, const Recordset &now)
{
    if (!now.Bool("Deleted"))
        NeedEndAfterStart(now.Date("StartDate"), now.Date("EndDate"));
    const auto caseBook = now.Get<CaseBookID>("JournalTypeID");
    call.NeedWrite(caseBook);
    if (!before.IsEmpty())
        return MayChange(call, before);
    const UserID owner = call.User(now.Get<UserDataID>("OwnedBy"));
    if (!call.WorksAt(owner, call.unit) || (call.Access(caseBook) < alAll && !call.WorksFor(call.unit, caseBook).contains(owner)))
        throw ServerError(erOwnerNoWriteAccess);
}

// Talons are no record class: a copy of the casebook would contain them, and the other clinic would claim the same care again.
constexpr TableColumn columns[] = {
    Ref(Int("PatientID"), "Patient"), Ref(Int("JournalTypeID"), "JournalType"), Ref(Int("UnitID"), "Unit"), Int("OwnedBy"), Text("Serie", 2),
    Int("Number"), Day("StartDate"), Day("EndDate"), Text("PayerCode", 2), Text("InsurerCode", 2), Text("TerritoryCode", 2),
    Text("SpecialityCode", 10), Text("UnitType", 1), Text("AssistanceType", 1), Text("EpisodeType", 1), Text("ForwardType", 1),
    Int("VisitAll"), Int("VisitPrimary"), Int("VisitPatientAll"), Int("VisitPatientPrimary"), Int("VisitDoctorAll"), Int("VisitDoctorPrimary"),
    Text("SubstituteCode", 11), Text("SubstituteSpecialityCode", 10), Text("SubstituteUnitCode", 9), Text("DiagnoseCode", 10),
    Text("Diagnose", 500), Bool("Complication"), Memo("Comment"), Text("Status", 1), Day("Reported")};
constexpr Table below[] = {
    {"TalonManipulation", {Key(Text("Code", 10)), Int("Count")}},
    {"TalonPatientGroup", {Key(Text("Code", 10))}},
    {"TalonDiagnosis", {Key(Int("DiagnosisNo")), Text("Code", 10), Text("Name", 500), Bool("Complication")}},
};
constexpr VersionedTable talonTable{.name = "Talon", .key = "TalonID", .columns = columns, .indexes = {"PatientID, UnitID", "UnitID, Reported"},
                                    .children = below, .mayRead = MayRead, .maySave = MaySave};
constexpr Table tables[] = {
    {"TalonPatientData",
     {Key(Ref(Int("PatientID"), "Patient")), Text("PayerCode", 2), Text("InsurerCode", 2), Text("DistrictCode", 2), Text("PatientGroup", 250),
      Text("AtvkCode", 10)}},
    {"TalonReportSetting",
     {Key(Ref(Int("UnitID"), "Unit")), Ref(OrNull(Int("ReportUserCodeSys")), "Term"), Ref(OrNull(Int("ReportUnitCodeSys")), "Term")}},
    {"TalonSerie", {Key(Ref(Int("UnitID"), "Unit")), Key(Text("Serie", 2)), Int("LastNumber")}},
    // What the agency has been told, or will be as soon as the message leaves; 0 for a file. Reported is empty when the Talon has been changed since.
    {"TalonReport", {Key(Int("MsgOutID")), Key(Guid("TalonID")), Day("Reported")}, {"TalonID"}},
};

// The Talons t of a unit that the caller may read.
Recordset Listed(Call &call, UnitID unit, const QString &where, const SqlValues &values = {})
{
    call.NeedUnit(unit);
    return call.store.Read("SELECT t.TalonID, t.Version, t.JournalTypeID, t.OwnedBy, t.StartDate, t.EndDate, t.DiagnoseCode, t.Comment, t.Status, t.Created, "
                           "t.CreatedBy, t.PatientID, p.Name AS PatientName, p.CodeNumber, p.CodeNumberType, p.BirthDate, p.Sex FROM Talon t " NAMED_BY("t")
                           "WHERE t.UnitID = ? AND t.Deleted = 0 AND "
                           "(t.JournalTypeID < 0 OR EXISTS (SELECT 1 FROM UnitJournalType j WHERE j.UnitID = ? AND j.JournalTypeID = t.JournalTypeID "
                           "AND j.AccessType > 0)) AND " + where + " ORDER BY t.StartDate DESC NULLS LAST, t.Number DESC", SqlValues{unit, call.unit} + values);
}

// The Talons with these keys, in this order. The caller must have the right to change them, since they are marked as reported afterwards.
Recordset TalonsOf(Call &call, const QStringList &keys)
{
    Recordset talons = call.store.Empty("SELECT t.* FROM Talon t");
    for (const QString &key : keys) {
        const Recordset talon = call.store.Read("SELECT t.* FROM Talon t WHERE t.TalonID = ?", {VersionedRows::KeyOf(key)});
        if (talon.IsEmpty())
            throw ServerError(erNoRecordAffected, "Talon");
        MayChange(call, talon);
        talons.AddRow(ValuesOfRow(talon, 0));
    }
    talons.First();
    return talons;
}

// Of a Talon that was loaded as reported no report is known, nor whether it was changed since.
void NoteFormerReport(Store &store, const QString &talon)
{
    store.Run("INSERT INTO TalonReport (MsgOutID, TalonID, Reported) SELECT 0, t.TalonID, CASE WHEN t.Reported > t.Created THEN t.Reported END "
              "FROM Talon t WHERE t.TalonID = ? AND t.Reported IS NOT NULL "
              "AND NOT EXISTS (SELECT 1 FROM TalonReport r WHERE r.TalonID = t.TalonID)", {talon});
}

// The Talon changes: what still waits in the outbox with it does not leave, and what has left tells of a former version.
void CallBackReports(Call &call, const QString &talon)
{
    NoteFormerReport(call.store, talon);
    call.store.Run("UPDATE TalonReport SET Reported = NULL WHERE TalonID = ?", {talon});
    for (Recordset reports = call.store.Read("SELECT m.MsgOutID FROM TalonReport r JOIN MessageOut m ON m.MsgOutID = r.MsgOutID "
                                             "WHERE r.TalonID = ? AND m.AckRecv IS NULL", {talon}); !reports.Eof(); reports.Next())
        Withdraw(call, reports.Int(0));
}

class TalonServer : public ServerOf<ITalonLv> {
public:
    using ServerOf::ServerOf;

    Rows NewTalon(const Ticket &ticket) override
    {
        Rows rows = GetTalonVersion(ticket, {}, -1, {});
        rows[0].Append();
        rows[0].Post();
        return rows;
    }
    Rows GetTalon(const Ticket &ticket, const QString &talon, UnitID unit) override { return GetTalonVersion(ticket, talon, -1, unit); }
    Rows GetTalonVersion(const Ticket &ticket, const QString &key, int version, UnitID unit) override
    {
        Call call(store, ticket, miTalon);
        VersionedRows talons(call, talonTable);
        const Recordset talon = talons.Get(key, version);
        if (!talon.IsEmpty() && talon.Get<UnitID>("UnitID") != unit)
            throw ServerError(erNoReadAccess);
        const QList<Recordset> more = talons.Below(talon);
        return {talon, more[0], more[1], more[2]};
    }
    Recordset GetTalonVersions(const Ticket &ticket, const QString &talon) override
    {
        Call call(store, ticket, miTalon);
        return VersionedRows(call, talonTable).Versions(talon);
    }

    QString SaveTalon(const Ticket &ticket, const Recordset &rows, const Recordset &manipulations, const Recordset &groups,
                      const Recordset &diagnoses, int serialNumber) override
    {
        Call call(store, ticket, miTalon, Call::Write);
        call.Alone("Talons");
        if (rows.RowCount() != 1)
            throw ServerError(rows.RowCount() ? erMultipleRecords : erNotEnoughParameters);
        const auto sent = [&](const char *field) { return rows.ValueAt(0, rows.Field(QString(field))); };
        if (rows.State(0) == RowState::Deleted || (rows.IsWritten(0, rows.Field(u"Deleted")) && sent("Deleted").toBool()))
            throw ServerError(erOthersTalon);           // DeleteTalon checks the owner
        bool hasCodes = !sent("DiagnoseCode").toString().trimmed().isEmpty();
        for (int row = 0; row < diagnoses.RowCount(); ++row)
            hasCodes &= diagnoses.State(row) == RowState::Deleted || !diagnoses.ValueAt(row, diagnoses.Field(u"Code")).toString().trimmed().isEmpty();
        if (!hasCodes)
            throw ServerError(erDiagnosisRequired);

        VersionedRows talons(call, talonTable);
        SqlColumns own;
        if (rows.State(0) == RowState::New) {
            if (sent("UnitID").toInt() != call.unit.value)
                throw ServerError(erNoAccessToUnit);
            call.NeedWrite(CaseBookID(sent("JournalTypeID").toInt()));
            const QString serie = sent("Serie").toString();
            const int last = store.Value("SELECT LastNumber FROM TalonSerie WHERE UnitID = ? AND Serie = ?", {call.unit, serie}).toInt();
            if (!last && serialNumber <= 0)
                throw ServerError(erNumberNotStated);
            const qint64 number = last ? last + qint64(1) : serialNumber;
            store.Put("TalonSerie", {{"UnitID", call.unit}, {"Serie", serie}, {"LastNumber", number}});
            const UserDataID owner(sent("OwnedBy").toInt());
            own = {{"Serie", serie}, {"Number", number}, {"OwnedBy", owner ? call.UserData(owner) : call.userData}, {"Status", nullptr}, {"Reported", nullptr}};
        } else {
            const QString talon = VersionedRows::KeyOf(sent("TalonID").toString());
            CallBackReports(call, talon);
            const Recordset stored = talons.Get(talon);
            if (stored.IsEmpty())
                throw ServerError(erNoRecordAffected, "Talon");
            const auto keep = [&](const char *name) { own.emplace_back(name, SqlValue::Of(*store.Tables().Get("Talon").Find(name), stored.Value(name))); };
            for (const char *name : {"JournalTypeID", "UnitID", "OwnedBy", "Serie", "Number"})
                keep(name);
            // The Talon has to be reported again when it is opened again, or when it was reported while the user was adding a visit.
            const bool isUntold = (rows.IsWritten(0, rows.Field(u"EndDate")) && sent("EndDate").isNull())
                                  || (stored.Text("Status") == "R" && sent("Status").toString() != "R");
            for (const char *name : {"Status", "Reported"})
                isUntold ? void(own.emplace_back(name, nullptr)) : keep(name);
        }
        const QString key = talons.Save(rows, {manipulations, groups, diagnoses}, own);
        call.Commit();
        return key;
    }
    void DeleteTalon(const Ticket &ticket, const QString &key) override
    {
        Call call(store, ticket, miTalon, Call::Write);
        call.Alone("Talons");
        VersionedRows talons(call, talonTable);
        const Recordset talon = talons.Get(key);
        if (!talon.IsEmpty() && call.User(talon.Get<UserDataID>("OwnedBy")) != call.user)
            throw ServerError(erOthersTalon);
        CallBackReports(call, talon.Text("TalonID"));
        talons.Delete(key, talon.Int(talonTable.version));
        call.Commit();
    }

    Recordset GetPatientTalons(const Ticket &ticket, UnitID unit, PatientID patient) override
    {
        Call call(store, ticket, miTalon);
        return Listed(call, unit, "t.PatientID IN " + fields::allRegistrations, {patient});
    }
    Recordset GetCurrentTalons(const Ticket &ticket, UnitID unit) override
    {
        Call call(store, ticket, miTalon);
        return Listed(call, unit, "t.Reported IS NULL");
    }
    Recordset GetSentTalons(const Ticket &ticket, UnitID unit, DateTime from, DateTime to) override
    {
        Call call(store, ticket, miTalon);
        return Listed(call, unit, "t.Reported >= ? AND t.Reported <= ?", {from.Day(), to.Day()});
    }

    void CloseTalons(const Ticket &ticket, const QStringList &talons) override
    {
        Call call(store, ticket, miTalon, Call::Write);
        call.Alone("Talons");
        for (Recordset talon = TalonsOf(call, talons); !talon.Eof(); talon.Next()) {
            const DateTime start = talon.Date("StartDate"), day = std::min(call.now.Day(), start.AddDays(longestTalonDays));
            NeedEndAfterStart(start, day);
            store.Run("UPDATE Talon SET EndDate = ?, Status = 'C' WHERE TalonID = ? AND EndDate IS NULL AND Deleted = 0", {day, talon.Text("TalonID")});
        }
        call.Commit();
    }
    void MarkTalonsReported(const Ticket &ticket, const QStringList &talons, int message) override
    {
        Call call(store, ticket, miTalon, Call::Write);
        call.Alone("Talons");
        for (Recordset talon = TalonsOf(call, talons); !talon.Eof(); talon.Next()) {
            if (talon.IsNull("EndDate"))
                continue;           // the Talon was opened again meanwhile, and will be in the next report
            const QString key = talon.Text("TalonID");
            NoteFormerReport(store, key);
            store.Put("TalonReport", {{"MsgOutID", message}, {"TalonID", key}, {"Reported", call.now.Day()}});
            store.Run("UPDATE Talon SET Reported = ?, Status = 'R' WHERE TalonID = ?", {call.now.Day(), key});
        }
        call.Commit();
    }
    Recordset GetTalonReports(const Ticket &ticket, const QString &talon) override
    {
        Call call(store, ticket, miTalon);
        return store.Read("SELECT r.MsgOutID, CASE WHEN m.MsgOutID IS NULL OR m.AckRecv IS NOT NULL THEN 1 ELSE 0 END AS HasLeft:bool FROM Talon t "
                          "LEFT JOIN TalonReport r ON r.TalonID = t.TalonID LEFT JOIN MessageOut m ON m.MsgOutID = r.MsgOutID "
                          "WHERE t.TalonID = ? AND t.UnitID = ? AND (r.TalonID IS NOT NULL OR t.Reported IS NOT NULL)",
                          {VersionedRows::KeyOf(talon), call.unit});
    }
    std::array<Recordset, 5> GetTalonReportData(const Ticket &ticket, const QStringList &listed) override
    {
        Call call(store, ticket, miTalon);
        const Recordset talons = TalonsOf(call, listed);
        QStringList keys;
        QList<int> patients;
        for (Recordset talon = talons; !talon.Eof(); talon.Next()) {
            if (talon.Bool("Deleted"))
                throw ServerError(erDataRowDeleted);
            if (talon.IsNull("EndDate"))
                throw ServerError(erEndDateRequired);
            keys << talon.Text("TalonID");
            patients << talon.Int("PatientID");
        }
        const auto rowsBelow = [&](const char *table, const char *fields, const char *order) {
            return store.Read(QString("SELECT b.TalonID, %1 FROM Talon t JOIN %2 b ON b.TalonID = t.TalonID AND b.Version = t.Version "
                                      "WHERE t.TalonID IN ? ORDER BY %3").arg(fields, table, order), {SqlValue::List(keys)});
        };
        return {talons, rowsBelow("TalonManipulation", "b.Code, b.Count", "b.Code"), rowsBelow("TalonPatientGroup", "b.Code", "b.Code"),
                rowsBelow("TalonDiagnosis", "b.Code, b.Complication", "b.DiagnosisNo"),
                store.Read("SELECT t.PatientID, p.Name, p.Sex, p.CodeNumber, p.CodeNumberType FROM Patient t " NAMED_BY("t") "WHERE t.PatientID IN ?",
                           {SqlValue::List(patients)})};
    }
    // Any user of the module may send a report, although it has Talons of many colleagues.
    int SendReport(const Ticket &ticket, const QString &base64, AddressID address, AnyUserID sender) override
    {
        Call call(store, ticket, miTalon, Call::Write);
        call.Alone("Talons");
        if (!call.WorksAt(call.User(sender), call.unit))
            throw ServerError(erOwnerNoWriteAccess);
        const auto report = NewZRKMessage().Body().ZRKTalonLvReport();
        report.SetData(base64);
        const Outgoing message{report, call.unit, address, sender};
        NeedDeliverable(call, message);
        const int id = WriteMessage(call, message);
        call.Commit();
        return id;
    }

    Recordset GetReportSettings(const Ticket &ticket) override
    {
        Call call(store, ticket, miTalon);
        return store.Read("SELECT ReportUserCodeSys, ReportUnitCodeSys FROM TalonReportSetting WHERE UnitID = ?", {call.unit});
    }
    void SaveReportSettings(const Ticket &ticket, const Recordset &settings) override
    {
        Call call(store, ticket, miTalon, Call::Write);
        call.NeedAdminLevel(adSystem);
        call.Apply("TalonReportSetting", settings, {{"UnitID", call.unit}});
        call.Commit();
    }

    Recordset GetPatientAttributes(const Ticket &ticket, PatientID patient) override
    {
        Call call(store, ticket, miTalon);
        return store.Read("SELECT d.* FROM TalonPatientData d WHERE d.PatientID = ?", {patient});
    }
    void SavePatientAttributes(const Ticket &ticket, const Recordset &attributes) override
    {
        Call call(store, ticket, miTalon, Call::Write);
        if (const int patient = OwnerOf(attributes, "PatientID", erPatientMissing, erMultiplePatients))
            call.Apply("TalonPatientData", attributes, {{"PatientID", patient}});
        call.Commit();
    }

    std::array<Recordset, 2> GetPatientDiagnoses(const Ticket &ticket, PatientID patient, CaseBookID caseBook, int limit, int chronic) override
    {
        Call call(store, ticket, miTalon);
        return PatientDiagnoses(call, patient, caseBook, limit, chronic);
    }
};
}

void ReleaseTalons(Store &store, int message)
{
    const QString toldOf = " WHERE TalonID IN (SELECT r.TalonID FROM TalonReport r WHERE r.MsgOutID = ?)";
    store.Run("UPDATE Talon SET Reported = (SELECT MAX(o.Reported) FROM TalonReport o WHERE o.TalonID = Talon.TalonID AND o.MsgOutID <> ?)"
              + toldOf, {message, message});
    store.Run("UPDATE Talon SET Status = 'C'" + toldOf + " AND Status = 'R' AND Reported IS NULL", {message});
    store.Run("DELETE FROM TalonReport WHERE MsgOutID = ?", {message});
}

void AddTalons(Server &server)
{
    server.Add(talonTable).Add(tables).Provide<CoTalonLv, ITalonLv, TalonServer>();
}
