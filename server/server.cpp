#include "server/session.h"
#include "core/base/files.h"

void AddCoreTables(Server &server);
void AddFrameSet(Server &server);
void AddTerms(Server &server);
void AddPatients(Server &server);
void AddEditPatient(Server &server);
void AddAddressBook(Server &server);

// Every area that the server knows, by name: nothing registers itself.
Server::Server()
{
    AddCoreTables(*this);
    Provide<CoSessionFacade, ISessionFacade, SessionServer>();
    AddFrameSet(*this);
    AddTerms(*this);
    AddPatients(*this);
    AddEditPatient(*this);
    AddAddressBook(*this);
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

Store &Server::StoreOf(const QString &host)
{
    std::unique_ptr<Store> &store = stores_[host];
    if (!store)
        store = host == "localhost" ? Store::OpenFile(GetUserDataFolder() + "localhost.db", schema_) : Store::OpenServer(host, "zrk", schema_);
    return *store;
}

void Server::Use(const QString &host, std::unique_ptr<Store> store)
{
    stores_[host] = std::move(store);
}
