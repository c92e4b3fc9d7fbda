#include "core/session/servicelink.h"
#include "core/base/ansi.h"
#include "core/base/cpscrypto.h"
#include "core/facade/adminznx.h"
#include "core/session/ask.h"

QByteArray UnitAuthentTicket()
{
    constexpr int keySize = 32;
    Recordset tickets = Ask(&IAdminZNX::GetInterchangeAuthentication);
    const QByteArray ticket = tickets.Locate("EAN", FrameData()->GetUnit(FrameData()->unitID).eid) ? ToAnsi(tickets.Text("AuthentTicket")) : QByteArray();
    return QByteArray::fromBase64(ticket).size() < keySize ? QByteArray() : ticket;
}

QString InfoElement(const char *name, const QString &value)
{
    return QString("<%1>%2</%1>").arg(name, QString(value).replace('&', "&amp;").replace('<', "&lt;").replace('>', "&gt;"));
}

QString InfoToken(const QString &elements, const QByteArray &ticket)
{
    return QString::fromLatin1(CPSEncryptText(("<Info>" + elements + "</Info>").toUtf8(), ticket)).replace('+', "%2b").replace('/', "%2f").replace('=', "%3d");
}
