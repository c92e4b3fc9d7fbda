#pragma once

// A link to an outside web service identifies the user in an "Info" document that is encrypted with the unit's authentication ticket.
QByteArray UnitAuthentTicket();                                     // of the session's unit; empty without one that can be a key
QString InfoElement(const char *name, const QString &value);
QString InfoToken(const QString &elements, const QByteArray &ticket);       // the document, encrypted, as it stands in an address
