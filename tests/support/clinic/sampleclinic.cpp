#include "tests/support/clinic/sampleclinic.h"
#include "core/base/clinicclock.h"
#include "core/facade/frameset.h"
#include "core/session/together.h"
#include "server/areas/reports.h"
#include "server/folderthread.h"
#include "server/loader.h"
#include <QtTest/qtestcase.h>

SampleClinic::SampleClinic(const std::function<void(Server &server)> &more)
    : copy((more ? more(server) : void(), server.Tables()), [this](Store &filled) {
          LoadSample(server, filled, SampleDates::AsWritten);
          ShipReports(filled);
      }), store(*[this] {
          SetNow(DateTime(QDate(2024, 6, 15), QTime(8, 5)));
          server.Use("localhost", copy.Open());
          return &server.StoreOf("localhost");
      }())
{
    FolderThread::patience = std::chrono::seconds(20);         // a busy machine is no folder that hangs
    Together::onEvents = [] { QTest::qFail("An event loop runs inside of Together: whatever a timer asks for is stored with it", __FILE__, __LINE__); };
}

SampleClinic::~SampleClinic()
{
    SetNow(EmptyDate);
    SetClinicZone({});
    server.Use("localhost", nullptr);       // closed before its copy goes
}

Ticket SampleClinic::Open(int user, int unit)
{
    return OpenSession(store, UserID(user), UnitID(unit));
}

Ticket SampleClinic::Login(const QString &name, int unit)
{
    const int user = Value("SELECT UserID FROM UserAccount WHERE LoginName = ?", {name}).toInt();
    if (!user)
        qFatal("The sample clinic has no user %s", qPrintable(name));
    return Open(user, unit ? unit : Value("SELECT MIN(UnitID) FROM UserUnit WHERE UserID = ?", {user}).toInt());
}

QVariant SampleClinic::Value(const QString &select, const SqlValues &values)
{
    store.Begin(false);
    const auto end = qScopeGuard([this] { store.Rollback(); });
    return store.Value(select, values);
}

int SampleClinic::Run(const QString &statement, const SqlValues &values)
{
    store.Begin(true);
    const auto end = qScopeGuard([this] { store.Rollback(); });
    const int rows = store.Run(statement, values);
    store.Commit();
    return rows;
}

DataRowID SampleClinic::Add(int recordClass, const QVariantMap &fields, int patient, int casebook)
{
    const RecordClass &type = server.Class(recordClass);
    Call call(store, Open(), type.Module(), Call::Write);
    DataRows rows(call);
    Recordset row = rows.New(type, PatientID(patient), CaseBookID(casebook), call.unit);
    for (auto field = fields.begin(); field != fields.end(); ++field)
        row.Set(field.key(), field.value());
    row.Post();
    const DataRowID id = rows.Save(type, row);
    call.Commit();
    return id;
}

Recordset SampleClinic::Load(int recordClass, DataRowID row)
{
    const RecordClass &type = server.Class(recordClass);
    Call call(store, Open(), type.Module());
    return DataRows(call).Get(type, row);
}

SampleSession::SampleSession(SampleClinic &clinic, const QString &login, int unit)
{
    const auto server = CoSessionFacade::CreateRemote("localhost");
    host = "localhost";
    ticket = clinic.Login(login, unit);
    unitID = UnitID(clinic.Value("SELECT UnitID FROM Session ORDER BY SessionID DESC LIMIT 1").toInt());
    unitName = GetUnit(unitID).name;
    sessionText = server->GetSessionText(ticket);
    const auto [level, person] = server->SelectUnit(ticket, unitID);
    adminLevel = level;
    user = TZVPerson::FromRow(person);
    rights.Load(host, ticket, sessionText);
    TUserRec record;
    FillUserRec(record);
    TZVSettings store;
    store.SetUserRec(record);
    settings = store.LoadAll()->CloneItem();
}

void SampleSession::Open(TZVParty &party, int patient, int casebook)
{
    const CaseBookID id(casebook);
    party.SetFrameData(this);
    party.SetPatient(LoadPatient(PatientID(patient)));
    party.SetCaseBookID(id);
    party.accessLevel = CoFrameSet::CreateRemote(host)->GetJournalTypeAccess(ticket, unitID, id);
    party.workFor = user;
    party.isPrivate = party.GetPatient().isPrivate;
    party.SetUseTime(GetCaseBookUseTime(id));
    party.SetDate(Now());
}

int ErrorOf(const std::function<void()> &work)
{
    try {
        work();
    } catch (const FacadeError &e) {
        return e.Number();
    }
    return -1;
}
