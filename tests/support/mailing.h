#pragma once
#include "core/facade/mail.h"
#include "tests/support/clinic/rows.h"

// A message as the editor hands it to the server.
inline IMail::Message WrittenMail(const Ticket &by, const QList<int> &receivers, const QVariantMap &fields = {}, int linkedRow = 0)
{
    IMail::Message message = CoMail::CreateRemote("localhost")->NewMail(by);
    QVariantMap all{{"Subject", "Provsvar"}, {"Body", "Se svaret"}, {"Importance", "N"}};
    all.insert(fields);
    AddRow(message[0], all);
    if (linkedRow)
        AddRow(message[1], {{"JournalTypeID", 7}, {"DataRowID", linkedRow}});
    for (const int receiver : receivers)
        AddRow(message[2], {{"Receiver", receiver}});
    return message;
}

inline void SendMailAs(const Ticket &by, const QList<int> &receivers, const QVariantMap &fields = {}, int linkedRow = 0)
{
    const auto [mail, links, to] = WrittenMail(by, receivers, fields, linkedRow);
    CoMail::CreateRemote("localhost")->SendMail(by, mail, links, to);
}
