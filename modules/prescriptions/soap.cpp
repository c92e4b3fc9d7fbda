#include "modules/prescriptions/soap.h"
#include "controls/outside.h"
#include <QNetworkAccessManager>
#include <QNetworkReply>

namespace {
const QString envelopeSpace = "http://schemas.xmlsoap.org/soap/envelope/", encodingSpace = "http://schemas.xmlsoap.org/soap/encoding/",
              schemaSpace = "http://www.w3.org/2001/XMLSchema", instanceSpace = schemaSpace + "-instance";
constexpr int deepest = 64, mostValues = 2'000'000;
constexpr qint64 longestAnswer = 128 << 20;

[[noreturn]] void Unreadable(const QString &why)
{
    throw SoapTransportError(QCoreApplication::translate("Soap", "The answer of the drug service cannot be read: %1").arg(why));
}

void WriteValue(QXmlStreamWriter &xml, const SoapValue &value)
{
    xml.writeStartElement(value.name);
    if (value.nil) {
        xml.writeAttribute("xsi:nil", "true");
    } else if (value.type.endsWith("[]")) {
        const QString item = value.type.chopped(2);
        xml.writeAttribute("xsi:type", "arrays:ArrayOf_" + QString(item).replace(':', '_'));
        xml.writeAttribute("soapenc:arrayType", QString("%1[%2]").arg(item).arg(value.children.size()));
    } else if (!value.type.isEmpty()) {
        xml.writeAttribute("xsi:type", value.type);
    }
    if (!value.text.isEmpty()) {
        static const QRegularExpression forbidden("[\\x00-\\x08\\x0B\\x0C\\x0E-\\x1F]");       // pasted into a search text
        xml.writeCharacters(QString(value.text).remove(forbidden));
    }
    for (const SoapValue &child : value.children)
        WriteValue(xml, child);
    xml.writeEndElement();
}

QByteArray Envelope(const QString &element, const std::vector<SoapValue> &children, const SoapNamespaces &namespaces)
{
    QByteArray bytes;
    QXmlStreamWriter xml(&bytes);
    xml.writeStartDocument();
    xml.writeStartElement("soapenv:Envelope");
    for (const auto &[prefix, space] : QList<std::pair<QString, QString>>{
             {"soapenv", envelopeSpace}, {"soapenc", encodingSpace}, {"xsd", schemaSpace}, {"xsi", instanceSpace},
             {"service", namespaces.operations}, {"arrays", namespaces.operations}, {"tns1", namespaces.types}})
        xml.writeAttribute("xmlns:" + prefix, space);
    xml.writeStartElement("soapenv:Body");
    xml.writeStartElement(element);
    xml.writeAttribute("soapenv:encodingStyle", encodingSpace);
    for (const SoapValue &child : children)
        WriteValue(xml, child);
    xml.writeEndDocument();
    return bytes;
}

// Values may be sent by reference, also before what they name. A reference is kept as the type "#id" until all is read.
class Reader {
public:
    explicit Reader(const QByteArray &envelope) : xml_(envelope) {}

    SoapValue Message()
    {
        while (!xml_.atEnd() && xml_.readNext() != QXmlStreamReader::StartElement)
            if (xml_.isDTD())
                Unreadable("DTD");
        if (xml_.name() != u"Envelope")
            Unreadable(xml_.hasError() ? xml_.errorString() : "Envelope");
        while (xml_.readNextStartElement() && xml_.name() != u"Body")
            xml_.skipCurrentElement();
        SoapValue body = xml_.isStartElement() ? Element(0) : SoapValue();
        while (!xml_.atEnd())
            xml_.readNext();
        if (xml_.hasError() || body.children.empty())
            Unreadable(xml_.hasError() ? xml_.errorString() : "Body");
        if (hasReferences_)
            Resolve(body.children.front(), 0);
        return std::move(body.children.front());
    }

private:
    SoapValue Element(int depth)
    {
        Count(depth);
        SoapValue value{xml_.name().toString()};
        QString id;
        for (const QXmlStreamAttribute &attribute : xml_.attributes()) {
            const QStringView name = attribute.name();
            if (name == u"nil" || name == u"null") {
                value.nil = attribute.value() == u"true" || attribute.value() == u"1";
            } else if (name == u"href") {
                value.type = attribute.value().toString();
                hasReferences_ = true;
            } else if (name == u"id") {
                id = attribute.value().toString();
            }
        }
        while (!xml_.atEnd() && xml_.readNext() != QXmlStreamReader::EndElement) {
            if (xml_.isStartElement())
                value.children.push_back(Element(depth + 1));
            else if (xml_.isCharacters() && value.children.empty())
                value.text += xml_.text();
        }
        if (id.isEmpty())
            return value;
        SoapValue reference{value.name, '#' + id};
        named_[reference.type] = std::move(value);
        hasReferences_ = true;
        return reference;
    }

    void Resolve(SoapValue &value, int depth)
    {
        Count(depth);
        if (!value.type.isEmpty()) {
            const auto found = named_.constFind(value.type);
            if (found == named_.cend())
                Unreadable(value.type);
            const QString name = value.name;
            value = *found;
            value.name = name;
            return Resolve(value, depth + 1);
        }
        for (SoapValue &child : value.children)
            Resolve(child, depth + 1);
    }

    // References can go round in a circle, or double the answer at every step.
    void Count(int depth)
    {
        if (depth > deepest || ++values_ > mostValues)
            Unreadable(QCoreApplication::translate("Soap", "It is too large."));
    }

    QXmlStreamReader xml_;
    QHash<QString, SoapValue> named_;
    int values_ = 0;
    bool hasReferences_ = false;
};

struct HttpAnswer {
    int status = 0;
    QByteArray body;
    QString error = QCoreApplication::translate("Soap", "No answer in time.");
};

HttpAnswer Post(const QString &address, const QString &action, const QByteArray &body,
                std::chrono::milliseconds connectLimit, std::chrono::milliseconds timeLimit)
{
    QNetworkRequest request{QUrl(address.trimmed())};
    if (!request.url().scheme().startsWith("http"))
        return {.error = QCoreApplication::translate("Soap", "This is no web address.")};
    request.setHeader(QNetworkRequest::ContentTypeHeader, "text/xml; charset=utf-8");
    request.setRawHeader("SOAPAction", '"' + action.toUtf8() + '"');
    QEventLoop loop;
    QNetworkAccessManager network;
    QNetworkReply *const reply = network.post(request, body);
    QTimer limit;
    limit.start(connectLimit);
    QObject::connect(reply, &QNetworkReply::requestSent, &limit, [&] { limit.start(timeLimit); });
    QObject::connect(reply, &QNetworkReply::downloadProgress, reply, [reply](qint64 received) {
        if (received > longestAnswer)
            reply->abort();
    });
    QString refused;
    QObject::connect(reply, &QNetworkReply::sslErrors, reply, [&](const QList<QSslError> &errors) { refused = errors.value(0).errorString(); });
    QObject::connect(&limit, &QTimer::timeout, &loop, &QEventLoop::quit);
    QObject::connect(reply, &QNetworkReply::finished, &loop, &QEventLoop::quit);
    loop.exec();
    if (!reply->isFinished())
        return {};
    if (!refused.isEmpty())
        return {.error = QCoreApplication::translate("Soap", "Its certificate is refused. %1").arg(refused)};
    return {reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt(), reply->isOpen() ? reply->readAll() : QByteArray(),
            reply->error() ? reply->errorString() : QString()};
}
}

const SoapValue *SoapValue::Find(QStringView child) const
{
    const auto found = std::ranges::find_if(children, [child](const SoapValue &value) { return value.name == child; });
    return found == children.end() ? nullptr : &*found;
}

QByteArray WriteSoapMessage(const SoapValue &message, const SoapNamespaces &namespaces)
{
    return Envelope("service:" + message.name, message.children, namespaces);
}

QByteArray WriteSoapFault(const SoapFault &fault, const SoapNamespaces &namespaces)
{
    return Envelope("soapenv:Fault", {{"faultcode", {}, "soapenv:Server"}, {"faultstring", {}, fault.Text()},
                                      {.name = "detail", .children = fault.detail.children}}, namespaces);
}

SoapValue ReadSoapMessage(const QByteArray &envelope)
{
    static const QRegularExpression page("^\\s*<(!doctype\\s+)?html\\b", QRegularExpression::CaseInsensitiveOption);
    if (page.match(QString::fromLatin1(envelope.first(std::min<qsizetype>(envelope.size(), 1000)))).hasMatch())
        Unreadable(QCoreApplication::translate("Soap", "It is a web page. Is the address right?"));
    SoapValue message = Reader(envelope).Message();
    if (message.name != "Fault")
        return message;
    const SoapValue *const text = message.Find(u"faultstring"), *const detail = message.Find(u"detail");
    throw SoapFault(text ? text->text : QString(), detail ? *detail : SoapValue());
}

SoapValue SoapClient::Call(const QString &operation, std::vector<SoapValue> parameters) const
{
    const QByteArray call = WriteSoapMessage({.name = operation, .children = std::move(parameters)}, namespaces_);
    const QString action = namespaces_.namesAction ? namespaces_.operations + operation : QString();
    HttpAnswer answer;
    try {
        answer = AskOutside(QCoreApplication::translate("Soap", "Waiting for the drug service..."),
                            std::bind(Post, address_, action, call, connectLimit, timeLimit));
    } catch (const Error &) {           // given up
    }
    constexpr int faultStatus = 500;
    const SoapTransportError failure(QCoreApplication::translate("Soap", "The drug service at %1 does not answer: %2")
                                         .arg(QUrl(address_).toDisplayString(QUrl::RemoveUserInfo), answer.error));
    if (!answer.error.isEmpty() && answer.status != faultStatus)
        throw failure;
    try {
        SoapValue message = ReadSoapMessage(answer.body);
        if (!answer.error.isEmpty())
            throw failure;
        return message.children.empty() ? SoapValue{.nil = true} : std::move(message.children.front());
    } catch (const SoapFault &fault) {
        Raise(fault);
    }
}

namespace soap {

QStringList FieldNames(const char *fields)
{
    QStringList names = QString(fields).remove(' ').split(',');
    for (QString &name : names)
        if (name.endsWith('_'))
            name.chop(1);
    return names;
}

void Read(const SoapValue &from, QString &to) { to = from.text; }
void Read(const SoapValue &from, SoapDecimal &to) { to.text = from.text.trimmed(); }

void Read(const SoapValue &from, bool &to)
{
    const QStringView text = QStringView(from.text).trimmed();
    to = text == u"true" || text == u"1";
}

// A strength or a price that is no number must not pass for 0.
void Read(const SoapValue &from, int &to)
{
    bool isNumber = false;
    to = from.text.toInt(&isNumber);
    if (!isNumber && !from.text.isEmpty())
        Unreadable(from.name);
}

void Read(const SoapValue &from, float &to)
{
    bool isNumber = false;
    to = from.text.toFloat(&isNumber);
    if ((!isNumber && !from.text.isEmpty()) || !std::isfinite(to))
        Unreadable(from.name);
}

SoapValue Write(const QString &name, const QString &value) { return {name, "xsd:string", value}; }
SoapValue Write(const QString &name, bool value) { return {name, "xsd:boolean", value ? "true" : "false"}; }
SoapValue Write(const QString &name, int value) { return {name, "xsd:int", QString::number(value)}; }
SoapValue Write(const QString &name, float value) { return {name, "xsd:float", QString::number(value, 'g', 9)}; }
SoapValue Write(const QString &name, const SoapDecimal &value) { return {name, "xsd:decimal", value.text}; }

}
