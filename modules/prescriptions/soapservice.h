#pragma once
#include "modules/prescriptions/soap.h"
#include <QTcpServer>

// The other end of a SoapClient, for the drug services of the sample clinic. It can be reached from this computer only.
class SoapService {
public:
    explicit SoapService(const SoapNamespaces &namespaces);

    bool Listen(int port);                              // 0: a free one
    void Mount(const QByteArray &path, const SoapService *other) { mounted_[path] = other; }        // it answers there, on this port
    int Port() const { return server_.serverPort(); }

    // Offer("getDrugByDrugId", [](QString id) { return ...; }): the parameters after the last that it takes are passed over.
    template<class F> void Offer(const QString &name, F answer) { Add(name, std::function(std::move(answer))); }
    std::function<void(const SoapValue &call)> OnCall;  // before each answer; it may throw a SoapFault in its place

private:
    template<class Result, class... Parameters> void Add(const QString &name, std::function<Result(Parameters...)> answer)
    {
        operations_[name] = [=](const SoapValue &call) {
            if (call.children.size() < sizeof...(Parameters))
                throw SoapFault("Too few parameters for " + name);
            std::tuple<Parameters...> parameters;
            [[maybe_unused]] int i = 0;
            std::apply([&](auto &...each) { (soap::Read(call.children[i++], each), ...); }, parameters);
            return soap::Write(name + "Return", std::apply(answer, parameters));
        };
    }
    QByteArray Answer(const QByteArray &call) const;

    const SoapNamespaces namespaces_;
    QHash<QString, std::function<SoapValue(const SoapValue &)>> operations_;
    QHash<QByteArray, const SoapService *> mounted_;
    QTcpServer server_;
};
