#pragma once
#include "core/bus/bus.h"
#include "core/facade/types.h"

// The hub between the client, the programs that follow or drive it, and modules of other makers. Its window is for support; as a
// rule nobody sees it.
class TMainForm : public QWidget {
    Q_OBJECT

public:
    explicit TMainForm(bool staysOpen);                 // throws BusError without a bus, and when there is a hub already

protected:
    void closeEvent(QCloseEvent *e) override;

private:
    struct Session {                                    // of a report program, for as long as it is connected
        Ticket ticket;
        QString host;
    };

    void Publish();
    void ShowClientCount(qsizetype count);
    void ShowClientConnected();
    bool IsIdle() const;
    void EndWhenIdle();

    // The client
    void SubscribeClient(const QString &client);
    void UnsubscribeClient();
    void SetState(const QString &sender, const QString &text);
    void RequestClientState();
    void WithState(const BusCall &call, std::function<void()> work);
    void Forward(const BusCall &call, const char *method, const QVariantList &arguments = {});

    // Those who listen
    bool HasEventSinks() const { return !sinks_.isEmpty() || !sinks2_.isEmpty(); }
    void AddEventSink(QStringList &sinks, const QString &listener);
    void RemoveEventSink(QStringList &sinks, const QString &listener);
    void Tell(const char *event, const QVariantList &arguments = {}, const QVariantList &arguments2 = {});
    void Leave(const QString &connection);

    QString Parse(const QString &text, const QString &state, bool withVersion = true);
    QString InItsCasebook(const QString &run, const QString &command);
    void KeepState(const QString &run, const QString &state);
    const Session &LoadSession(const QString &caller);
    std::pair<QString, QString> FindExtModule(int module) const;    // class and template; empty when there is nothing to run
    void ExecuteExtModule(int module, const QString &data);
    void CallExtModule(const char *method, const QString &classID, const QString &text, const QString &state, BusConnection::Answered then);

    const bool staysOpen_;
    QLabel *const lblNumClients, *const lblZrkConnected, *const lblError;
    int clientCount_ = 0;
    BusConnection bus_;
    QTimer idle_;

    QString client_, state_;
    QList<std::function<void()>> waitingForState_;
    bool requestingState_ = false;
    QStringList sinks_, sinks2_;                        // of the first and of the second kind
    std::map<QString, Session> sessions_;
    // With what state a module was started. Its program has a key, which it shows with the connection that it makes for the run.
    QHash<QString, QString> startedRuns_, runStates_;
};

// Puts the values of lines "name=value" into a template. Our own runner gets them guarded, others as XML.
QString MergeTemplateData(const QString &text, const QString &data, bool guard);
