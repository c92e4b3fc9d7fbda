#pragma once
#include "core/session/framedata.h"
#include "core/session/links.h"
#include "formats/messages/moduledataexchange.h"

// As "Copy Link" does.
inline void CopyLinks(const QList<TZVDataRowLink> &copied, const QString &subject = {})
{
    TZVDataRowLinkList links;
    links.subject = subject;
    links << copied;
    const auto document = NewZRKModuleDataExchange();
    WriteLinks(document, links);
    TZVFrameData::CopyExchangeToClipboard(document);
}
