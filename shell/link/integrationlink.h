#pragma once

class TZVParty;

// The link to the hub, over which outside programs follow and drive the client, as the main window uses it. There may be none.
class IntegrationLink {
public:
    enum State { siIdle, siClose, siNew };              // "IDLE", "CLOSE", "NEW"; a client is never new
    virtual ~IntegrationLink() = default;

    int ClientState = siIdle, PartyState = siIdle;      // written before each of the next two
    // None: nobody's casebook is shown. It can be closed at any time after this call; its Key() finds it among the open ones.
    virtual void SetParty(TZVParty *party) = 0;
    virtual void SendDataEvent(int message, int module, const QString &text, int value) = 0;
    virtual void Reconnect() = 0;                       // after a login
    virtual void Disconnect() = 0;                      // until then

    // What it asks of the main window. The answer is a result code.
    std::function<int(const QString &text)> OnExternalCommand, OnTryJournal;
    std::function<void()> OnFirstClient;
    std::function<int()> OnBusyState;                   // 0: idle
};
