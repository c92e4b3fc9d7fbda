#pragma once
#include "core/facade/remote.h"
#include "server/datarows.h"

// What an object of the server derives from: class WarningServer : public ServerOf<IWarning> { using ServerOf::ServerOf; ... };
template<class... Interfaces> class ServerOf : public Interfaces... {
public:
    explicit ServerOf(Store &store) : store(store) {}

protected:
    Store &store;
};

// For interfaces with many operations that only read: each is one statement, and needs the right for the module (0: open to everybody).
template<int module, class... Interfaces> class ReadingServer : public ServerOf<Interfaces...> {
public:
    using ServerOf<Interfaces...>::ServerOf;

protected:
    Recordset Rows(const Ticket &ticket, const QString &select, const SqlValues &values = {}, Store::Origin origin = Store::Origin::current())
    {
        Call call(this->store, ticket, module);
        return this->store.Read(select, values, origin);
    }
};

// The application server inside the process: the tables, record classes and interfaces of all areas, and a store for each site.
//   void AddWarnings(Server &server) { server.Add(warning).Provide<CoWarning, IWarning, WarningServer>(); }    // named in server.cpp
class Server {
public:
    Server();

    Server &Add(std::span<const Table> tables);
    Server &Add(std::span<const SchemaStep> steps);
    Server &Add(const RecordClass &type);               // adds the tables of the class, and IDRFacade under its class id
    Server &Add(const VersionedTable &table);
    template<class Co, class Interface, class Impl> Server &Provide()
    {
        Co::Provide([this](const QString &host) -> std::shared_ptr<Interface> { return std::make_shared<Impl>(StoreOf(host)); });
        return *this;
    }

    // "localhost" is a file in the data folder; any other host is a PostgreSQL server with the database "zrk".
    std::unique_ptr<Store> OpenStore(const QString &host) const;
    Store &StoreOf(const QString &host);                // opened at first use; an empty "localhost" gets the sample clinic
    void Use(const QString &host, std::unique_ptr<Store> store);       // in place of the site's own store; for tests
    const Schema &Tables() const { return schema_; }
    const RecordClass &Class(int number) const;
    bool HasClass(int number) const { return classes_.contains(number); }

private:
    Schema schema_;
    QHash<int, const RecordClass *> classes_;
    std::map<QString, std::unique_ptr<Store>> stores_;
};
