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

// The application server inside the process: the tables, record classes and interfaces of all areas, and a store for each site.
//   void AddWarnings(Server &server) { server.Add(warning).Provide<CoWarning, IWarning, WarningServer>(); }    // named in server.cpp
class Server {
public:
    Server();

    Server &Add(std::span<const Table> tables);
    Server &Add(const RecordClass &type);               // its tables, and IDRFacade under its class id
    template<class Co, class Interface, class Impl> Server &Provide()
    {
        Co::Provide([this](const QString &host) -> std::shared_ptr<Interface> { return std::make_shared<Impl>(StoreOf(host)); });
        return *this;
    }

    Store &StoreOf(const QString &host);                // opened at first use; throws FacadeError 2 when it cannot be
};
