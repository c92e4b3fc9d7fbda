#pragma once

// A link to an outside web service tells who asks in an "Info" document, which only the unit's authentication ticket opens.
QByteArray UnitAuthentTicket();                                     // of the session's unit; empty without one that can be a key
QString InfoElement(const char *name, const QString &value);
QString InfoToken(const QString &elements, const QByteArray &ticket);       // the document, encrypted, as it stands in an address
