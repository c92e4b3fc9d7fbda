#include "core/session/links.h"
#include "core/base/messages.h"

QString GetLinkText(const TZVDataRowLink &link)
{
    return link.text.isEmpty() ? link.moduleCaption : link.text;
}

TZVDataRowLink *TZVDataRowLinkList::AddLink()
{
    links_.push_back(std::make_unique<TZVDataRowLink>());
    PostAppMessage({.number = amLinksChanged});
    return links_.back().get();
}

void TZVDataRowLinkList::Clear()
{
    *this = {};
}
