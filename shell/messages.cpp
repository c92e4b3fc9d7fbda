#include "shell/messages.h"
#include "core/base/guarded.h"
#include "shell/integrationlink.h"
#include "shell/session.h"
#include "shell/window.h"

MainMessages::MainMessages(TfrmMain &main) : main_(main)
{
    on(AppMessages::Instance(), &AppMessages::Received, this, &MainMessages::Receive);
}

void MainMessages::Receive(const AppMessage &message)
{
    switch (message.number) {
    case amSessionEnded: return main_.session->OnSessionEnded();
    case amText:
    case amObject: return MsgList().Release(message.value);
    }
}

void MainMessages::NotifyContainerClose(int index, TZVParty *party)
{
    if (!main_.integrationLink || !main_.IsLoggedIn())
        return;
    main_.integrationLink->ClientState = index == 0 ? IntegrationLink::siClose : IntegrationLink::siIdle;
    main_.integrationLink->PartyState = IntegrationLink::siClose;
    main_.integrationLink->SetParty(party);
}

void MainMessages::NotifyIntegrationClose()
{
    if (!main_.integrationLink || !main_.IsLoggedIn())
        return;
    main_.integrationLink->ClientState = main_.integrationLink->PartyState = IntegrationLink::siClose;
    main_.integrationLink->SetParty(nullptr);
}

#include "moc_messages.cpp"
