#pragma once
#include "core/base/error.h"

class QDBusConnection;
class QDBusMessage;
class QDBusPendingCall;

// Another program has answered with an error, or is not running.
class BusError : public Error {
public:
    using Error::Error;
};

// The objects that the programs have for each other.
struct BusInterface {
    const char *path, *name;
};
namespace bus {
constexpr char hub[] = "zarvik.ZRKIntSrv";
constexpr BusInterface mainServer{"/ZRKMainServer", "zarvik.IZRKMainServer"};
constexpr BusInterface server{"/ZRKServer", "zarvik.IZRKServer"};
constexpr BusInterface reportPlugin{"/ZRKReportPlugin", "zarvik.IZRKReportPlugin"};
constexpr BusInterface event{"/ZRKEvent", "zarvik.IZRKEvent"};
constexpr BusInterface events{"/ZRKEvent", "zarvik.IZRKEventEvents"};              // what its listeners hear
constexpr BusInterface event2{"/ZRKEvent2", "zarvik.IZRKEvent2"};
constexpr BusInterface events2{"/ZRKEvent2", "zarvik.IZRKEventEvents2"};
constexpr BusInterface hubWindow{"/TMainForm", "zarvik.TMainForm"};
constexpr BusInterface client{"/ZRKRemoteClient", "zarvik.IZRKMainClient"};
constexpr BusInterface extClient{"/ZRKExtClient", "zarvik.IZRKExtClient"};
}

// A call from another program. Copies stand for the same call; it can be answered later. When the last copy goes, a call that gives
// nothing is answered by itself.
class BusCall {
public:
    struct Data;
    explicit BusCall(std::shared_ptr<Data> data) : data_(std::move(data)) {}

    const QString &Sender() const;
    QVariant Argument(int index) const;
    QString Text(int index) const { return Argument(index).toString(); }
    int Number(int index) const { return Argument(index).toInt(); }
    void Answer(const QVariant &value = {}) const;
    void Fail(const std::exception &error) const;
    // What the work throws becomes the answer.
    void Do(const std::function<void()> &work) const;

private:
    std::shared_ptr<Data> data_;
};

// A method or property of an object on the bus. Types are written as on the bus: "s" text, "i" integer, "b" truth value, "v" any of
// these, "ay" bytes. Arguments have their names behind them: "i ModuleID, s Data".
struct BusMember {
    const char *name, *takes, *gives;
    std::function<void(const BusCall &call)> run;
    std::function<QVariant()> value = {};
};

struct BusSignal {
    const char *name, *carries;
};

// A connection to the session bus. A program can have several; to other programs they look like different programs.
class BusConnection : public QObject {
    Q_OBJECT

public:
    BusConnection();                                    // throws BusError when there is no bus
    ~BusConnection() override;

    bool TakeName(const QString &name);                 // false when somebody else has it
    void GiveUpName(const QString &name);
    QString OwnerOf(const QString &name) const;         // the connection behind the name, ":1.42"; empty when there is none
    // "events" and "sent" only describe the signals, for programs that ask for the members of the object.
    void Publish(const BusInterface &interface, const QList<BusMember> &members, const BusInterface &events = {}, const QList<BusSignal> &sent = {});

    // Waits until the other program answers, however long that takes: it may call back first, or have a dialog open. A service that
    // is named starts when it is not running; a connection does not.
    QVariant Call(const QString &service, const BusInterface &interface, const char *method, const QVariantList &arguments = {});
    // Goes on at once; the answer comes to "then" while the receiver lives.
    using Answered = std::function<void(const std::function<QVariant()> &answer)>;       // answer() throws what Call would
    void Ask(const QString &service, const BusInterface &interface, const char *method, const QVariantList &arguments, QObject *receiver, Answered then);
    // Nobody hears whether it arrives.
    void Send(const QString &service, const BusInterface &interface, const char *method, const QVariantList &arguments = {});
    void Signal(const QString &listener, const BusInterface &interface, const char *name, const QVariantList &arguments);
    void Listen(const QString &service, const BusInterface &interface);     // Heard tells what comes from there
    QVariant Property(const QString &service, const BusInterface &interface, const char *name);

    void Watch(const QString &connection);              // until it has left
    void WhenStarted(const QString &name, std::function<void()> work);      // each time that a program takes the name
    bool IsBusy() const { return openCalls_ > 0; }      // with calls that are not answered yet
    // Ends the program. Calls that have come already are answered first; later ones start a new program under this name.
    void End(const QString &name, const std::function<bool()> &isIdle);

signals:
    void Heard(const QString &event, const QVariantList &arguments);
    void CallsDone();                                   // all of them are answered
    void Left(const QString &connection);
    void BusEnded();

private slots:
    void Hear(const QDBusMessage &signal);
    void End() { emit BusEnded(); }

private:
    friend struct BusCall::Data;
    QDBusPendingCall Start(const QString &service, const BusInterface &interface, const char *method, const QVariantList &arguments);

    std::unique_ptr<QDBusConnection> bus_;
    class QDBusServiceWatcher *watcher_;
    int openCalls_ = 0;
};
