#include "core/bus/bus.h"
#include "core/base/guarded.h"
#include "core/facade/types.h"
#include <QtDBus>

namespace {
const QString properties = "org.freedesktop.DBus.Properties";

QVariant Plain(const QVariant &value)
{
    return value.metaType() == QMetaType::fromType<QDBusVariant>() ? value.value<QDBusVariant>().variant() : value;
}

QVariant AnswerOf(const QDBusPendingCall &call)
{
    if (!call.isFinished())
        throw BusError(QCoreApplication::translate("Bus", "The program is ending."));
    if (call.isError())
        throw BusError(call.error().message());
    return Plain(call.reply().arguments().value(0));
}
}

struct BusCall::Data {
    const QPointer<BusConnection> owner;
    QDBusConnection bus;
    const QDBusMessage message;
    const QString sender, gives;
    const QVariantList arguments;
    bool answered = false;

    Data(BusConnection *owner, const QDBusConnection &bus, const QDBusMessage &message, const QString &gives, const QVariantList &arguments)
        : owner(owner), bus(bus), message(message), sender(message.service()), gives(gives), arguments(arguments)
    {
        ++owner->openCalls_;
    }
    ~Data()
    {
        gives.isEmpty() ? Send(message.createReply()) : Fail("No answer");
        if (owner && --owner->openCalls_ == 0)
            QMetaObject::invokeMethod(owner, &BusConnection::CallsDone, Qt::QueuedConnection);
    }

    void Send(const QDBusMessage &answer)
    {
        if (!std::exchange(answered, true) && message.isReplyRequired())
            bus.send(answer);
    }
    void Fail(const QString &text) { Send(message.createErrorReply("zarvik.Failed", text)); }
};

const QString &BusCall::Sender() const
{
    return data_->sender;
}

QVariant BusCall::Argument(int index) const
{
    return data_->arguments.value(index);
}

void BusCall::Answer(const QVariant &value) const
{
    const bool any = data_->gives == "v";
    data_->Send(data_->gives.isEmpty() ? data_->message.createReply() : data_->message.createReply(any ? QVariant::fromValue(QDBusVariant(value)) : value));
}

void BusCall::Fail(const std::exception &error) const
{
    const auto *const readable = dynamic_cast<const Error *>(&error);
    const auto *const refusal = dynamic_cast<const FacadeError *>(&error);
    data_->Fail((readable ? readable->Text() : QString::fromUtf8(error.what())) + (refusal ? " ErrCode=" + QString::number(refusal->Number()) : QString()));
}

void BusCall::Do(const std::function<void()> &work) const
{
    try {
        work();
    } catch (const std::exception &error) {
        Fail(error);
    }
}

namespace {
// Answers for one path. Every member is checked against its declaration, and no exception reaches Qt.
class Published : public QDBusVirtualObject {
public:
    Published(const BusInterface &interface, const QList<BusMember> &members, const BusInterface &events, const QList<BusSignal> &sent, BusConnection *owner)
        : QDBusVirtualObject(owner), owner_(owner), interface_(interface.name), events_(events.name), members_(members), sent_(sent) {}

    QString introspect(const QString &) const override
    {
        QString xml = "<interface name=\"" + interface_ + "\">";
        for (const BusMember &member : members_)
            if (member.value)
                xml += QString("<property name=\"%1\" type=\"%2\" access=\"read\"/>").arg(member.name, member.gives);
            else
                xml += QString("<method name=\"%1\">%2%3</method>").arg(member.name, Told(member.takes, "in"), Told(member.gives, "out"));
        if (!sent_.isEmpty())
            xml += "</interface><interface name=\"" + events_ + "\">";
        for (const BusSignal &signal : sent_)
            xml += QString("<signal name=\"%1\">%2</signal>").arg(signal.name, Told(signal.carries, "out"));
        return xml + "</interface>";
    }

    bool handleMessage(const QDBusMessage &message, const QDBusConnection &bus) override
    {
        if (message.interface() == properties)
            return Tell(message, bus);
        if (!message.interface().isEmpty() && message.interface() != interface_)
            return false;
        for (const BusMember &member : members_) {
            if (!member.run || message.member() != QLatin1String(member.name) || message.signature() != Signature(member.takes))
                continue;
            QVariantList arguments = message.arguments();
            std::ranges::transform(arguments, arguments.begin(), Plain);
            const BusCall call(std::make_shared<BusCall::Data>(owner_, bus, message, member.gives, arguments));
            const auto run = member.run;        // a copy: the call may wait for a dialog, and this object be deleted meanwhile
            call.Do([&] { run(call); });
            return true;
        }
        return false;
    }

private:
    static QString Signature(QString arguments) { return arguments.remove(QRegularExpression(" \\w+(, |$)")); }

    static QString Told(const QString &arguments, const char *direction)
    {
        QString xml;
        for (const QString &argument : arguments.split(", ", Qt::SkipEmptyParts))
            xml += QString("<arg type=\"%1\" name=\"%2\" direction=\"%3\"/>").arg(argument.section(' ', 0, 0),
                                                                                  argument.split(' ').value(1, "Value"), direction);
        return xml;
    }

    bool Tell(const QDBusMessage &message, const QDBusConnection &bus)
    {
        QVariantMap all;
        for (const BusMember &member : members_)
            if (member.value)
                all[member.name] = member.value();
        const QString name = message.arguments().value(1).toString();
        if (message.member() == "GetAll")
            return bus.send(message.createReply(all));
        return message.member() == "Get" && all.contains(name) && bus.send(message.createReply(QVariant::fromValue(QDBusVariant(all[name]))));
    }

    BusConnection *const owner_;
    const QString interface_, events_;
    const QList<BusMember> members_;
    const QList<BusSignal> sent_;
};
}

BusConnection::BusConnection()
{
    static int count = 0;
    bus_ = std::make_unique<QDBusConnection>(QDBusConnection::connectToBus(QDBusConnection::SessionBus, QString("zrk%1").arg(++count)));
    if (!bus_->isConnected())
        throw BusError(bus_->lastError().message());
    watcher_ = new QDBusServiceWatcher(this);
    watcher_->setConnection(*bus_);
    watcher_->setWatchMode(QDBusServiceWatcher::WatchForUnregistration);
    on(watcher_, &QDBusServiceWatcher::serviceUnregistered, this, [this](const QString &name) {
        watcher_->removeWatchedService(name);
        emit Left(name);
    });
    bus_->connect({}, "/org/freedesktop/DBus/Local", "org.freedesktop.DBus.Local", "Disconnected", this, SLOT(End()));
}

BusConnection::~BusConnection()
{
    // Qt closes the connection in another thread, which uses the published objects. So these are deleted first.
    const QObjectList published = children();
    qDeleteAll(published);
    QDBusConnection::disconnectFromBus(bus_->name());
}

bool BusConnection::TakeName(const QString &name)
{
    return bus_->registerService(name);
}

void BusConnection::GiveUpName(const QString &name)
{
    bus_->unregisterService(name);
}

QString BusConnection::OwnerOf(const QString &name) const
{
    return bus_->interface()->serviceOwner(name);
}

void BusConnection::Publish(const BusInterface &interface, const QList<BusMember> &members, const BusInterface &events, const QList<BusSignal> &sent)
{
    bus_->registerVirtualObject(interface.path, new Published(interface, members, events, sent, this));
}

QDBusPendingCall BusConnection::Start(const QString &service, const BusInterface &interface, const char *method, const QVariantList &arguments)
{
    QDBusMessage message = QDBusMessage::createMethodCall(service, interface.path, interface.name, method);
    message.setArguments(arguments);
    return bus_->asyncCall(message, INT_MAX);
}

QVariant BusConnection::Call(const QString &service, const BusInterface &interface, const char *method, const QVariantList &arguments)
{
    const QDBusPendingCallWatcher answer(Start(service, interface, method, arguments));
    QEventLoop loop;
    QObject::connect(&answer, &QDBusPendingCallWatcher::finished, &loop, &QEventLoop::quit);
    if (!answer.isFinished())
        loop.exec(QEventLoop::ExcludeUserInputEvents);
    return AnswerOf(answer);
}

void BusConnection::Ask(const QString &service, const BusInterface &interface, const char *method, const QVariantList &arguments,
                        QObject *receiver, Answered then)
{
    auto *const answer = new QDBusPendingCallWatcher(Start(service, interface, method, arguments), this);
    QObject::connect(answer, &QDBusPendingCallWatcher::finished, answer, &QObject::deleteLater);
    on(answer, &QDBusPendingCallWatcher::finished, receiver, [then, call = QDBusPendingCall(*answer)] { then([call] { return AnswerOf(call); }); });
}

void BusConnection::Send(const QString &service, const BusInterface &interface, const char *method, const QVariantList &arguments)
{
    QDBusMessage message = QDBusMessage::createMethodCall(service, interface.path, interface.name, method);
    message.setArguments(arguments);
    bus_->send(message);
}

void BusConnection::Signal(const QString &listener, const BusInterface &interface, const char *name, const QVariantList &arguments)
{
    QDBusMessage message = QDBusMessage::createTargetedSignal(listener, interface.path, interface.name, name);
    message.setArguments(arguments);
    bus_->send(message);
}

void BusConnection::Listen(const QString &service, const BusInterface &interface)
{
    bus_->connect(service, interface.path, interface.name, {}, this, SLOT(Hear(QDBusMessage)));
}

void BusConnection::Hear(const QDBusMessage &signal)
{
    emit Heard(signal.member(), signal.arguments());
}

QVariant BusConnection::Property(const QString &service, const BusInterface &interface, const char *name)
{
    return Call(service, {interface.path, "org.freedesktop.DBus.Properties"}, "Get", {interface.name, name});
}

void BusConnection::Watch(const QString &connection)
{
    watcher_->addWatchedService(connection);
    if (OwnerOf(connection).isEmpty())                  // the other program had left before it was watched
        QMetaObject::invokeMethod(this, [=, this] { emit Left(connection); }, Qt::QueuedConnection);
}

void BusConnection::WhenStarted(const QString &name, std::function<void()> work)
{
    on(new QDBusServiceWatcher(name, *bus_, QDBusServiceWatcher::WatchForRegistration, this), &QDBusServiceWatcher::serviceRegistered, this, std::move(work));
}

void BusConnection::End(const QString &name, const std::function<bool()> &isIdle)
{
    GiveUpName(name);
    QCoreApplication::processEvents();
    if (isIdle())
        QCoreApplication::quit();
    else
        TakeName(name);
}

#include "moc_bus.cpp"
