#pragma once
#include "core/base/compress.h"
#include "formats/messages/zrkmessage.h"
#include "tests/support/clinic/sampleclinic.h"

// The copy of a casebook in an outgoing message, as IJournalExport.ImportCasebook takes it.
inline QString SentCaseBook(SampleClinic &clinic, int message)
{
    const auto body = GetZRKMessage(LoadXMLText(clinic.Value("SELECT Msg FROM MessageOut WHERE MsgOutID = ?", {message}).toString())).Body();
    return QString::fromLatin1(Inflate(QByteArray::fromBase64(body.ZRKCasebook().Data().toLatin1())));
}
