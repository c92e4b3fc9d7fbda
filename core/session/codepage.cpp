#include "core/session/codepage.h"
#include "core/base/ansi.h"
#include "core/base/guarded.h"
#include "core/session/settings.h"

void ApplyCodePageSetting()
{
    guarded(nullptr, [] {
        const std::unique_ptr<TRegItem> settings = TZVSettings().LoadItem("Common", true);
        if (const TRegItem *const name = settings->FindItem("Common\\CodePage"); name && !name->GetValueAsString().isEmpty())
            SetAnsiCodePage(name->GetValueAsString().toLatin1());
    });
}
