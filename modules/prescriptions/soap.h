#pragma once
#include "core/base/error.h"

// SOAP 1.1 in the RPC style with SOAP encoding, as the drug services speak it.

// A value as it travels: a text, a structure or an array. References are resolved when it is read.
struct SoapValue {
    QString name, type, text;           // type: "xsd:int", "tns1:Drug"; of an array that of its items, with "[]"
    bool nil = false;
    std::vector<SoapValue> children;

    const SoapValue *Find(QStringView child) const;
};

// No connection, no answer in time, or an answer that cannot be read.
class SoapTransportError : public Error {
public:
    using Error::Error;
};

// The service has refused the call.
class SoapFault : public Error {
public:
    SoapFault(const QString &text, SoapValue detail = {}) : Error(text), detail(std::move(detail)) {}
    SoapValue detail;
};

struct SoapNamespaces {
    QString operations, types;
    bool namesAction = false;           // "SOAPAction" is the namespace and the operation; else it is empty
};

// The call or the answer: an element named after the operation, with the parameters or the result below it.
QByteArray WriteSoapMessage(const SoapValue &message, const SoapNamespaces &namespaces);
QByteArray WriteSoapFault(const SoapFault &fault, const SoapNamespaces &namespaces);
SoapValue ReadSoapMessage(const QByteArray &envelope);      // throws SoapFault where that is what the envelope holds

// Makes a struct a structure on the wire. The members are named in their order; a "_" at the end does not travel.
#define SOAP_TYPE(Type, ...) SOAP_TYPE_AS(#Type, #__VA_ARGS__, __VA_ARGS__)
// For one that has other names there.
#define SOAP_TYPE_AS(type, names, ...) \
    static constexpr const char *soapType = type, *soapFields = names; \
    auto Members() { return std::tie(__VA_ARGS__); } \
    auto Members() const { return std::tie(__VA_ARGS__); }

struct SoapDecimal {
    QString text;
};

namespace soap {

QStringList FieldNames(const char *fields);

void Read(const SoapValue &from, QString &to);
void Read(const SoapValue &from, bool &to);
void Read(const SoapValue &from, int &to);
void Read(const SoapValue &from, float &to);
void Read(const SoapValue &from, SoapDecimal &to);
template<class T> void Read(const SoapValue &from, QList<T> &to);
template<class T> void Read(const SoapValue &from, std::optional<T> &to);

template<class T> requires requires { T::soapType; } void Read(const SoapValue &from, T &to)
{
    static const QStringList names = FieldNames(T::soapFields);
    int i = 0;
    auto read = [&](auto &member) {
        if (const SoapValue *field = from.Find(names[i++]); field && !field->nil)
            Read(*field, member);
    };
    std::apply([&](auto &...members) { (read(members), ...); }, to.Members());
}

template<class T> void Read(const SoapValue &from, QList<T> &to)
{
    for (const SoapValue &item : from.children)
        if (!item.nil)
            Read(item, to.emplace_back());
}

template<class T> void Read(const SoapValue &from, std::optional<T> &to)
{
    if (!from.nil)
        Read(from, to.emplace());
}

SoapValue Write(const QString &name, const QString &value);
SoapValue Write(const QString &name, bool value);
SoapValue Write(const QString &name, int value);
SoapValue Write(const QString &name, float value);
SoapValue Write(const QString &name, const SoapDecimal &value);
template<class T> SoapValue Write(const QString &name, const QList<T> &items);
template<class T> SoapValue Write(const QString &name, const std::optional<T> &value);

template<class T> requires requires { T::soapType; } SoapValue Write(const QString &name, const T &value)
{
    static const QStringList names = FieldNames(T::soapFields);
    SoapValue written{name, QString("tns1:") + T::soapType};
    int i = 0;
    std::apply([&](const auto &...members) { (written.children.push_back(Write(names[i++], members)), ...); }, value.Members());
    return written;
}

template<class T> SoapValue Write(const QString &name, const QList<T> &items)
{
    static const QString type = Write({}, T()).type + "[]";
    SoapValue written{name, type};
    for (const T &item : items)
        written.children.push_back(Write("item", item));
    return written;
}

template<class T> SoapValue Write(const QString &name, const std::optional<T> &value)
{
    return value ? Write(name, *value) : SoapValue{.name = name, .nil = true};
}

}

// One address of a service. No click gets into a half-filled form while a call waits.
class SoapClient {
public:
    SoapClient(const QString &address, const SoapNamespaces &namespaces) : address_(address), namespaces_(namespaces) {}
    SoapClient(const SoapClient &) = delete;
    virtual ~SoapClient() = default;

    const QString &Address() const { return address_; }
    SoapValue Call(const QString &operation, std::vector<SoapValue> parameters) const;     // the result; nil when there is none

    std::chrono::milliseconds connectLimit{4000}, timeLimit{30000};

protected:
    [[noreturn]] virtual void Raise(const SoapFault &fault) const { throw fault; }

private:
    QString address_;
    SoapNamespaces namespaces_;
};

// An operation as a member of a client. Its parameters travel as "in0", "in1", "in2".
template<class Result, class... Parameters> struct SoapOperation {
    const SoapClient *client;
    const char *name;

    Result operator()(const Parameters &...parameters) const
    {
        std::vector<SoapValue> values;
        (values.push_back(soap::Write(QString("in%1").arg(values.size()), parameters)), ...);
        Result result{};
        soap::Read(client->Call(name, std::move(values)), result);
        return result;
    }
};
