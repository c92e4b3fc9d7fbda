#include "modules/prescriptions/soapservice.h"
#include <QTcpSocket>

SoapService::SoapService(const SoapNamespaces &namespaces) : namespaces_(namespaces)
{
    QObject::connect(&server_, &QTcpServer::newConnection, &server_, [this] {
        QTcpSocket *const socket = server_.nextPendingConnection();
        QObject::connect(socket, &QTcpSocket::disconnected, socket, &QObject::deleteLater);
        QObject::connect(socket, &QTcpSocket::readyRead, socket, [this, socket] {
            constexpr int longestCall = 4 << 20;
            static const QRegularExpression lengthLine("\r\nContent-Length: *(\\d+)", QRegularExpression::CaseInsensitiveOption);
            if (socket->bytesAvailable() > longestCall)
                return socket->abort();
            const QByteArray request = socket->peek(longestCall);
            const qsizetype head = request.indexOf("\r\n\r\n");
            if (head < 0 || request.size() - head - 4 < lengthLine.match(QString::fromLatin1(request.left(head))).captured(1).toInt())
                return;
            const QByteArray path = request.left(head).split(' ').value(1);
            socket->write(mounted_.value(path, this)->Answer(socket->readAll().mid(head + 4)));
            socket->disconnectFromHost();
        });
    });
}

bool SoapService::Listen(int port)
{
    return server_.listen(QHostAddress::LocalHost, port);
}

QByteArray SoapService::Answer(const QByteArray &envelope) const
{
    QByteArray status = "500 Internal Server Error", body;
    try {
        const SoapValue call = ReadSoapMessage(envelope);
        if (OnCall)
            OnCall(call);
        const auto operation = operations_.constFind(call.name);
        if (operation == operations_.cend())
            throw SoapFault("No such operation: " + call.name);
        body = WriteSoapMessage({.name = call.name + "Response", .children = {(*operation)(call)}}, namespaces_);
        status = "200 OK";
    } catch (const SoapFault &fault) {
        body = WriteSoapFault(fault, namespaces_);
    } catch (const Error &error) {
        body = WriteSoapFault(SoapFault(error.Text()), namespaces_);
    }
    return "HTTP/1.1 " + status + "\r\nContent-Type: text/xml; charset=utf-8\r\nConnection: close\r\nContent-Length: "
           + QByteArray::number(body.size()) + "\r\n\r\n" + body;
}
