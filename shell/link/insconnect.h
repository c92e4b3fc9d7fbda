#pragma once
#include "core/base/messages.h"
#include "core/bus/bus.h"
#include "shell/link/integrationlink.h"

class TfrmMain;

// The client's one link to the hub, which it starts when nobody has. Without bus or hub the client works the same; nothing here keeps
// it waiting.
class TZVINSConnect : public QObject, public IntegrationLink {
    Q_OBJECT

public:
    explicit TZVINSConnect(const TfrmMain &main);
    ~TZVINSConnect() override;
    static TZVINSConnect *Instance();                   // none without the main window's

    bool IsConnected() const { return !server_.isEmpty(); }
    void SetParty(TZVParty *party) override;
    void SendDataEvent(int message, int module, const QString &text, int value) override;
    void Reconnect() override;
    void Disconnect() override;

    // Modules of other makers, for the patient in front: one is run, with lines "name=value" that fill its template; or it tells what its
    // mini view shows, unless the receiver is gone by then.
    void SendToIntegrationServer(int extModule, const QString &data);
    void GetExtMiniModuleString(int extModule, QObject *receiver, std::function<void(const QString &text)> then);

private:
    void Connect();
    void Publish();
    void ConnectServer(bool mayRegister);
    void RegisterServer();
    void SendState(const TZVParty *party);
    void BringUpToDate();
    void ClientCountChanged(int count);
    int ExecuteExternalCommand(const QString &text);

    const TfrmMain &main_;
    std::unique_ptr<BusConnection> bus_;                // none without a bus
    QString server_;                                    // the hub's own connection: a call to its name would start another one
    int clientCount_ = 0;                               // how many listen
};
