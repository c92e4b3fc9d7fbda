#include "core/base/files.h"
#include "core/facade/drfacade.h"
#include "server/areas/reports.h"
#include "server/loader.h"
#include "server/session.h"

void AddCoreTables(Server &server);
void AddFrameSet(Server &server);
void AddTerms(Server &server);
void AddPatients(Server &server);
void AddEditPatient(Server &server);
void AddAddressBook(Server &server);
void AddReports(Server &server);
void AddReportPlugins(Server &server);
void AddJournal(Server &server);
void AddCaseBookMemo(Server &server);
void AddYellowNotes(Server &server);
void AddAtcCodes(Server &server);
void AddWarnings(Server &server);
void AddVaccinations(Server &server);
void AddSummaries(Server &server);
void AddIntSrv(Server &server);
void AddDiagnoses(Server &server);
void AddHealthIssues(Server &server);
void AddSymbols(Server &server);
void AddOutsideServices(Server &server);
void AddContacts(Server &server);
void AddJournalExport(Server &server);

namespace {
constexpr TableColumn skeletonColumns[] = {Text("Name", 100), Bool("Active")};
constexpr RecordClass skeleton{0, "Skeleton", "{FB2CF37D-31F2-42D0-8963-94E0F3C546B7}", 0, skeletonColumns};

// The operations that every record class has, under its class id.
class DataRowServer : public ServerOf<IDRFacade> {
public:
    DataRowServer(Store &store, const RecordClass &type) : ServerOf(store), type_(type) {}

    Recordset NewDataRow(const Ticket &ticket, PatientID patient, CaseBookID caseBook, UnitID unit) override
    {
        Call call(store, ticket, type_.Module());
        return DataRows(call).New(type_, patient, caseBook, unit);
    }
    DataRowID SaveDataRows(const Ticket &ticket, const Recordset &rows) override
    {
        Call call(store, ticket, type_.Module(), Call::Write);
        const DataRowID id = DataRows(call).Save(type_, rows);
        call.Commit();
        return id;
    }
    Recordset GetDataRows(const Ticket &ticket, CaseBookID caseBook, PatientID patient) override
    {
        Call call(store, ticket, type_.Module());
        return DataRows(call).List(type_, patient, caseBook);
    }
    Recordset GetDataRow(const Ticket &ticket, DataRowID row) override { return GetDataRowVersion(ticket, row, -1); }
    void SignDataRow(const Ticket &ticket, DataRowID row, int version) override
    {
        Call call(store, ticket, type_.Module(), Call::Write);
        DataRows(call).Sign(type_, row, version);
        call.Commit();
    }
    Recordset GetDataRowVersion(const Ticket &ticket, DataRowID row, int version) override
    {
        Call call(store, ticket, type_.Module());
        return DataRows(call).GetVersion(type_, row, version);
    }

private:
    const RecordClass &type_;
};
}

// Every area that the server knows, by name: nothing registers itself.
Server::Server()
{
    AddCoreTables(*this);
    Add(skeleton).Provide<CoSessionFacade, ISessionFacade, SessionServer>();
    AddFrameSet(*this);
    AddTerms(*this);
    AddPatients(*this);
    AddEditPatient(*this);
    AddAddressBook(*this);
    AddReports(*this);
    AddReportPlugins(*this);
    AddJournal(*this);
    AddCaseBookMemo(*this);
    AddYellowNotes(*this);
    AddAtcCodes(*this);
    AddWarnings(*this);
    AddVaccinations(*this);
    AddSummaries(*this);
    AddIntSrv(*this);
    AddDiagnoses(*this);
    AddHealthIssues(*this);
    AddSymbols(*this);
    AddOutsideServices(*this);
    AddContacts(*this);
    AddJournalExport(*this);
}

Server &Server::Add(std::span<const Table> tables)
{
    for (const Table &table : tables)
        schema_.Add(table);
    return *this;
}

Server &Server::Add(std::span<const SchemaStep> steps)
{
    for (const SchemaStep &step : steps)
        schema_.Add(step);
    return *this;
}

Server &Server::Add(const RecordClass &type)
{
    schema_.Add(type);
    if (*type.classID)
        RemoteClasses::Provide(type.classID, [this, &type](const QString &host) {
            return std::static_pointer_cast<IDRFacade>(std::make_shared<DataRowServer>(StoreOf(host), type));
        });
    classes_[type.number] = &type;
    return *this;
}

const RecordClass &Server::Class(int number) const
{
    if (const RecordClass *type = classes_.value(number))
        return *type;
    throw std::logic_error("There is no record class " + std::to_string(number));
}

std::unique_ptr<Store> Server::OpenStore(const QString &host) const
{
    std::unique_ptr<Store> store = host == "localhost" ? Store::OpenFile(GetUserDataFolder() + "localhost.db", schema_) : Store::OpenServer(host, "zrk", schema_);
    if (!store->IsNewer())
        ShipReports(*store);
    return store;
}

Store &Server::StoreOf(const QString &host)
{
    std::unique_ptr<Store> &store = stores_[host];
    if (!store) {
        std::unique_ptr<Store> opened = OpenStore(host);
        if (host == "localhost")
            LoadSample(*this, *opened, SampleDates::Moved);
        store = std::move(opened);
    }
    return *store;
}

void Server::Use(const QString &host, std::unique_ptr<Store> store)
{
    stores_[host] = std::move(store);
}
