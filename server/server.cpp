#include "core/base/files.h"
#include "core/facade/drfacade.h"
#include "server/areas/reports.h"
#include "server/loader.h"
#include "server/session.h"

namespace {
constexpr TableColumn skeletonColumns[] = {Text("Name", 100), Bool("Active")};
constexpr RecordClass skeleton{.number = rcSkeleton, .table = "Skeleton", .classID = "{FB2CF37D-31F2-42D0-8963-94E0F3C546B7}",
                               .columns = skeletonColumns};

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
        return SaveRecords(store, ticket, type_, rows);
    }
    Recordset GetDataRows(const Ticket &ticket, CaseBookID caseBook, PatientID patient) override
    {
        Call call(store, ticket, type_.Module());
        return DataRows(call).List(type_, patient, caseBook);
    }
    Recordset GetDataRow(const Ticket &ticket, DataRowID row) override { return GetDataRowVersion(ticket, row, -1); }
    void SignDataRow(const Ticket &ticket, DataRowID row, int version) override { SignRecord(store, ticket, type_, row, version); }
    Recordset GetDataRowVersion(const Ticket &ticket, DataRowID row, int version) override
    {
        Call call(store, ticket, type_.Module());
        return DataRows(call).GetVersion(type_, row, version);
    }

private:
    const RecordClass &type_;
};
}

// Every area that the server knows, by name: nothing registers itself. Each line calls that function of a file in areas/.
Server::Server()
{
#define USE(add) void add(Server &server); add(*this)
    USE(AddCoreTables);
    Add(skeleton).Provide<CoSessionFacade, ISessionFacade, SessionServer>();
    USE(AddTogether);
    USE(AddFrameSet);
    USE(AddTerms);
    USE(AddReports);
    USE(AddReportPlugins);
    USE(AddIntSrv);
    USE(AddOutsideServices);

    // Patients and addresses
    USE(AddPatients);
    USE(AddEditPatient);
    USE(AddAddressBook);
    USE(AddContacts);

    // The casebook and its notes
    USE(AddJournal);
    USE(AddCaseBookMemo);
    USE(AddYellowNotes);
    USE(AddJournalExport);

    // Diagnoses, warnings and their kin
    USE(AddAtcCodes);
    USE(AddWarnings);
    USE(AddVaccinations);
    USE(AddSummaries);
    USE(AddDiagnoses);
    USE(AddHealthIssues);
    USE(AddSymbols);

    // Documents
    USE(AddDocuments);
    USE(AddRadiology);

    // Lab and radiology
    USE(AddLab);

    // Swedish prescriptions and aids
    USE(AddPrescriptionRegisters);
    USE(AddPrescSV);
    USE(AddAidProv);
    USE(AddPrescSVWatch);

    // Danish and international prescriptions
    USE(AddPrescDk);
    USE(AddPresc);

    // Planner
    USE(AddPlanner);
    USE(AddPlannerTemplates);
    USE(AddWaitingLists);

    // Messages, mail and SMS
    USE(AddCommunication);
    USE(AddMail);
    USE(AddSMS);
    USE(AddPatientOverview);

    // Status checks, nutrition and time series
    USE(AddStatusChecks);
    USE(AddNutrition);
    USE(AddTimeSeries);

    // Sick leave
    USE(AddSickLeave);

    // Cases, groups and card reads
    USE(AddCases);
    USE(AddGroups);
    USE(AddCardReads);

    // Work lists
    USE(AddToDo);
    USE(AddSignLists);
    USE(AddDocumentTracking);
    USE(AddWebLinks);

    // Drawings and dictations
    USE(AddDraw);
    USE(AddDictations);

    // Child health
    USE(AddChildDevelopment);
    USE(AddChildCare);

    // School health
    USE(AddClassAdmin);
    USE(AddAbsence);

    // Cash register
    USE(AddEconomyTables);
    USE(AddEconomy);

    // Economy reports
    USE(AddEconomyReports);

    // National billing
    USE(AddTalons);
    USE(AddEDkClient);

#undef USE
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

Server &Server::Add(const VersionedTable &table)
{
    schema_.Add(table);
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
    std::unique_ptr<Store> store = host == "localhost" ? Store::OpenFile(GetUserDataFolder() + "localhost.db", schema_)
        : Store::OpenServer(host, "zrk", schema_);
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
        UseClinicZone(*opened);         // a program that is handed a session never logs in
        store = std::move(opened);
    }
    return *store;
}

void Server::Use(const QString &host, std::unique_ptr<Store> store)
{
    stores_[host] = std::move(store);
}
