#pragma once
#include "core/base/recordset.h"

// What a run of a template asks the hub for. Each run has its own, and with it the patient with whom it began. Values come guarded.
class IZRKServer {
public:
    virtual ~IZRKServer() = default;

    virtual QString Parse(const QString &text) = 0;
    virtual int Execute(const QString &command) = 0;            // in the client
    virtual bool ZRKConnected() = 0;                            // there is a client
    virtual Recordset ExecuteQuery(const QString &report, const QString &query, const QString &parameters) = 0;
};

// The key came with the template; it names the state in which the user has started the module.
std::unique_ptr<IZRKServer> CoZRKServer(const QString &key = {});
