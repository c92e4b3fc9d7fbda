#pragma once
#include "core/base/messages.h"

class IntegrationLink;
class TfrmMain;
class TZVOpenJournalCommand;

// What the main window does when modules, outside programs or the desktop tell it something.
class MainMessages : public QObject {
    Q_OBJECT

public:
    explicit MainMessages(TfrmMain &main);

    void SetIntegrationLink(std::unique_ptr<IntegrationLink> link);     // without one nobody outside is told anything
    void NotifyParty(int clientState, int partyState);  // whose casebook is in front, or that none is any more
    void Reconnect();                                   // after a login
    int GetBusyState() const;                           // 0 idle, 2 closed or in a dialog, 6 a macro is running

    QWidget *FocusedControl() const { return focused_; }        // the last one in the main window; a menu does not take its place

signals:
    void EditStateChanged();                            // another control has the focus, or something else can be pasted

protected:
    bool eventFilter(QObject *object, QEvent *e) override;

private:
    void Receive(const AppMessage &message);
    void SendDataEvent(const AppMessage &message, const QString &text);
    void WithLink(const std::function<void(IntegrationLink &link)> &work);

    int HandleExternalCommand(const QString &text);
    int HandleTryJournal(QString text);
    bool IsThere(const TZVOpenJournalCommand &casebook) const;
    bool ChangeUnit(int unit);
    bool ExecuteAction(const QString &name);

    TfrmMain &main_;
    std::unique_ptr<IntegrationLink> link_;
    QPointer<QWidget> focused_;
};
