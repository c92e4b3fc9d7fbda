#pragma once
#include "core/base/messages.h"

class TfrmMain;
class TZVParty;

// What the main window does when modules, outside programs or the desktop tell it something.
class MainMessages : public QObject {
    Q_OBJECT

public:
    explicit MainMessages(TfrmMain &main);

    void NotifyContainerClose(int index, TZVParty *party);          // to the hub: this casebook is gone, or all of them
    void NotifyIntegrationClose();

private:
    void Receive(const AppMessage &message);

    TfrmMain &main_;
};
