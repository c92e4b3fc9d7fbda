#include "shell/link/insconnect.h"
#include "controls/secondclick.h"
#include "core/base/guarded.h"
#include "core/base/msgdialogs.h"
#include "core/base/version.h"
#include "core/bus/registration.h"
#include "core/facade/errors.h"
#include "core/session/party.h"
#include "framework/errors.h"
#include "shell/link/externalcommand.h"
#include "shell/link/xmlparty.h"
#include "shell/window/window.h"

namespace {
TZVINSConnect *CurrentINSConnect = nullptr;

QString ServerProgram()
{
    return QCoreApplication::applicationDirPath() + "/ZRKIntSrv";
}
}

TZVINSConnect::TZVINSConnect(const TfrmMain &main) : main_(main)
{
    CurrentINSConnect = this;
    Connect();
}

// The hub notices by itself that the client has left.
TZVINSConnect::~TZVINSConnect()
{
    CurrentINSConnect = nullptr;
}

TZVINSConnect *TZVINSConnect::Instance()
{
    return CurrentINSConnect;
}

void TZVINSConnect::Connect()
{
    if (!QFile::exists(ServerProgram()))
        return;
    try {
        if (!bus_)
            Publish();
    } catch (const BusError &) {
        return;
    }
    if (const QString hub = bus_->OwnerOf(bus::hub); !hub.isEmpty())
        bus_->Send(hub, bus::hubWindow, "ZV_INTSRV_SHUT_DOWN");         // it may still hold an earlier client
    ConnectServer(true);
}

void TZVINSConnect::Publish()
{
    auto bus = std::make_unique<BusConnection>();
    // Commands come from the hub alone: whoever else asks could open any casebook.
    const auto fromServer = [this](const auto &work) {
        return [=, this](const BusCall &call) {
            if (call.Sender() != server_)
                throw Error(tr("Only the hub may call this."));
            work(call);
        };
    };
    bus->Publish(bus::client, {
        {"Execute", "s Command", "i CmdResult", fromServer([this](const BusCall &call) { call.Answer(ExecuteExternalCommand(call.Text(0))); })},
        {"ClientCount", "i aCount", "", fromServer([this](const BusCall &call) { ClientCountChanged(call.Number(0)); })},
        {"BusyState", "", "b", fromServer([this](const BusCall &call) { call.Answer(OnBusyState && OnBusyState() != 0); })},
    });
    on(bus.get(), &BusConnection::Left, this, [this](const QString &connection) {
        if (connection != server_)
            return;
        Disconnect();
        Connect();                      // what calls it next finds the client again
    });
    on(bus.get(), &BusConnection::BusEnded, this, [this] {
        Disconnect();
        bus_.release()->deleteLater();
    });
    bus_ = std::move(bus);
}

void TZVINSConnect::ConnectServer(bool mayRegister)
{
    const auto again = [=, this] {
        if (mayRegister)
            return RegisterServer();
        MessageDlgDefault(tr("Could not install the remote server"), mtError, mbOK);
    };
    if (!IsServiceRegistered(bus::hub))
        return again();
    bus_->Ask(bus::hub, bus::mainServer, "IntSrvVersion", {}, this, [=, this](const auto &answer) {
        QString version;
        try {
            version = answer().toString();
        } catch (const BusError &) {
        }
        if (version != GetExeFileVersion()) {
            MessageDlgDefault(tr("Wrong version of ZRKIntSrv.exe"), mtInformation, mbOK);
            return again();
        }
        server_ = bus_->OwnerOf(bus::hub);
        if (server_.isEmpty())              // nobody needed it for as long as the client was busy with something else
            return ConnectServer(mayRegister);
        bus_->Watch(server_);
        bus_->Send(server_, bus::mainServer, "Subscribe");
    });
}

// Waits for the program, and for a hub of another version to end, which it does when nobody needs it any more.
void TZVINSConnect::RegisterServer()
{
    const QString old = bus_->OwnerOf(bus::hub);
    auto *const program = new QProcess(this);
    auto *const wait = new QTimer(program);
    on(wait, &QTimer::timeout, this, [=, this, rounds = 0]() mutable {
        if (++rounds < 100 && (program->state() != QProcess::NotRunning || (!old.isEmpty() && bus_ && bus_->OwnerOf(bus::hub) == old)))
            return;
        program->deleteLater();
        wait->stop();
        if (bus_)
            ConnectServer(false);
    });
    program->start(ServerProgram(), {"-REGSERVER"});
    wait->start(100);
}

void TZVINSConnect::Reconnect()
{
    IsConnected() ? SendState(main_.GetPartyInFront()) : Connect();
}

void TZVINSConnect::Disconnect()
{
    if (IsConnected() && bus_)
        bus_->Send(server_, bus::mainServer, "UnSubscribe");        // or it would go on with a patient who is not in front any more
    server_.clear();
    clientCount_ = 0;
}

void TZVINSConnect::SetParty(TZVParty *party)
{
    if (IsConnected() && clientCount_ > 0)
        SendState(party);
}

// While somebody listens the hub has the state already.
void TZVINSConnect::BringUpToDate()
{
    if (clientCount_ == 0)
        SendState(main_.GetPartyInFront());
}

void TZVINSConnect::SendState(const TZVParty *party)
{
    static const QStringList states{"IDLE", "CLOSE", "NEW"};
    const TZVXMLParty state{party, ClientState == siNew ? QString() : states.value(ClientState), states.value(PartyState), main_.loginName};
    bus_->Ask(server_, bus::mainServer, "SetState", {state.GetXML()}, this, [this](const auto &answer) {
        try {
            answer();
        } catch (const BusError &) {
            Disconnect();
        }
    });
}

void TZVINSConnect::SendDataEvent(int message, int module, const QString &text, int value)
{
    if (!IsConnected())
        return;
    if (message == amDataRowNewWithData)
        return bus_->Send(server_, bus::mainServer, "NewData_WithData", {module, text});
    for (const auto &[number, method] : {std::pair(amDataRowUpdated, "ChangeData"), std::pair(amDataRowNew, "NewData"),
                                         std::pair(amDataRowDeleted, "DeleteData")})
        if (message == number)
            bus_->Send(server_, bus::mainServer, method, {module, value});
}

void TZVINSConnect::ClientCountChanged(int count)
{
    if (count < 0)
        return SendState(main_.GetPartyInFront());
    const bool isFirst = clientCount_ == 0 && count > 0;
    clientCount_ = count;
    if (isFirst && OnFirstClient)
        OnFirstClient();
}

void TZVINSConnect::SendToIntegrationServer(int extModule, const QString &data)
{
    if (!IsConnected())
        return;
    BringUpToDate();
    bus_->Send(server_, bus::mainServer, "Execute", {extModule, data, 0});
}

void TZVINSConnect::GetExtMiniModuleString(int extModule, QObject *receiver, std::function<void(const QString &text)> then)
{
    if (!IsConnected())
        return then({});
    BringUpToDate();
    bus_->Ask(server_, bus::mainServer, "GetMiniModuleString", {extModule}, receiver, [then](const auto &answer) {
        QString text;
        try {
            text = answer().toString();
        } catch (const BusError &) {
        }
        then(text);
    });
}

int TZVINSConnect::ExecuteExternalCommand(const QString &text)
{
    if (!OnExternalCommand)
        return -1;
    const TZVParty *const party = main_.GetPartyInFront();
    if (!party)
        return OnBusyState();           // no name can be looked up, and a message would wait over the login for somebody to come
    const SecondClickGuard::Unasked unasked(true);
    try {
        QString steps;
        if (const int refused = ExternalCommand(*party, OnBusyState() != 0).Parse(text, steps))
            return refused;
        return steps.startsWith("TRY_Journal") ? OnTryJournal(steps) : OnExternalCommand(steps);
    } catch (const FacadeError &e) {
        if (e.Number() != erSessionEnded)
            throw;
        TZVError::HandleServerError(e);     // nobody has noticed it yet: the login comes now
        return OnBusyState();
    }
}

#include "moc_insconnect.cpp"
