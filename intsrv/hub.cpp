#include "intsrv/hub.h"
#include "controls/layout.h"
#include "controls/style.h"
#include "core/base/guarded.h"
#include "core/base/msgdialogs.h"
#include "core/base/tags.h"
#include "core/base/text.h"
#include "core/base/version.h"
#include "core/bus/registration.h"
#include "core/facade/reportplugin.h"
#include "framework/errors.h"
#include "intsrv/datapars.h"
#include "intsrv/functionpars.h"

namespace {
const QString extCommon = "{A2252C08-AE4D-4482-9552-67EAC8C69E75}";     // the class of ZRKExtCommon

QLabel *Label(const char *name, const QString &text)
{
    auto *const label = new QLabel(text);
    label->setObjectName(name);
    return label;
}
}

TMainForm::TMainForm(bool staysOpen)
    : staysOpen_(staysOpen), lblNumClients(Label("lblNumClients", {})), lblZrkConnected(Label("lblZrkConnected", {})), lblError(Label("lblError", "..."))
{
    setObjectName("TMainForm");
    setWindowTitle(tr("ZRK IntegrationServer"));
    resize(304, 76);
    setLayout(ui::column(lblNumClients, lblZrkConnected, lblError));
    lblError->setFont(TextFont(TextStyle::Bold));
    QPalette red = lblError->palette();
    red.setColor(QPalette::WindowText, Look().warning);
    lblError->setPalette(red);
    ShowClientCount(0);
    ShowClientConnected();

    idle_.setSingleShot(true);
    idle_.setInterval(5000);
    on(&idle_, &QTimer::timeout, this, [this] { bus_.End(bus::hub, [this] { return IsIdle(); }); });
    on(&bus_, &BusConnection::Left, this, &TMainForm::Leave);
    on(&bus_, &BusConnection::CallsDone, this, &TMainForm::EndWhenIdle);
    on(&bus_, &BusConnection::BusEnded, this, [] { QCoreApplication::quit(); });
    Publish();
    if (!bus_.TakeName(bus::hub))
        throw BusError(tr("ZRK IntegrationServer is running already."));
    EndWhenIdle();
}

void TMainForm::Publish()
{
    const auto tell = [this](const char *event) {
        return [=, this](const BusCall &call) { Tell(event, {call.Number(0)}, {call.Number(0), call.Number(1)}); };
    };
    bus_.Publish(bus::mainServer, {
        {"Execute", "i ExtModuleID, s Data, i CmdResult", "", [this](const BusCall &call) {
             call.Answer();                         // nobody waits for a module
             WithState(call, [=, this] { guarded(this, [&] { ExecuteExtModule(call.Number(0), call.Text(1)); }); });
         }},
        {"SetState", "s State", "", [this](const BusCall &call) { SetState(call.Sender(), call.Text(0)); }},
        {"NewData", "i ModuleID, i DataID", "", tell("OnNewData")},
        {"ChangeData", "i ModuleID, i DataID", "", tell("OnChangeData")},
        {"DeleteData", "i ModuleID, i DataID", "", tell("OnDeleteData")},
        {"Subscribe", "", "", [this](const BusCall &call) { SubscribeClient(call.Sender()); }},
        {"UnSubscribe", "", "", [this](const BusCall &call) {
             if (call.Sender() != client_)
                 throw Error(tr("Only the client that is connected can do this."));
             UnsubscribeClient();
         }},
        {"ClientConnected", "", "b", [this](const BusCall &call) { call.Answer(HasEventSinks()); }},
        {"GetMiniModuleString", "i ExtModuleID", "s", [this](const BusCall &call) {
             WithState(call, [=, this] {
                 const auto [classID, text] = FindExtModule(call.Number(0));
                 if (classID.isEmpty())
                     return call.Answer(QString());
                 CallExtModule("GetMiniModuleString", classID, text, state_, [call](const auto &answer) { call.Do([&] { call.Answer(answer()); }); });
             });
         }},
        {"NewData_WithData", "i ModuleID, s Data", "",
         [this](const BusCall &call) { Tell("OnNewData_WithData", {call.Number(0), call.Text(1)}, {call.Number(0), call.Text(1)}); }},
        {"IntSrvVersion", "", "s", [](const BusCall &call) { call.Answer(GetExeFileVersion()); }},
    });

    bus_.Publish(bus::server, {
        {"Parse", "s Template", "s", [this](const BusCall &call) { WithState(call, [=, this] { call.Answer(PlainValue(Parse(call.Text(0), state_))); }); }},
        {"ParseGuarded", "s Template", "s", [this](const BusCall &call) {
             const QString &run = call.Sender();
             if (startedRuns_.contains(call.Text(0)))
                 KeepState(run, startedRuns_.take(call.Text(0)));
             const auto parse = [=, this] {
                 if (!runStates_.contains(run))
                     KeepState(run, state_);
                 call.Answer(Parse(call.Text(0), runStates_[run]));
             };
             runStates_.contains(run) ? parse() : WithState(call, parse);
         }},
        {"Execute", "s Command", "i CmdResult", [this](const BusCall &call) { client_.isEmpty() ? call.Answer(-1) : Forward(call, "Execute", {InItsCasebook(call.Sender(), call.Text(0))}); }},
        {"ZRKBusyState", "", "b", [this](const BusCall &call) { Forward(call, "BusyState"); }},
        {"ZRKConnected", "", "b", [this](const BusCall &call) { call.Answer(!client_.isEmpty()); }},
        {"ZRKLoggedIn", "", "b", [this](const BusCall &call) {
             WithState(call, [=, this] {
                 TdaDataPars state;
                 call.Answer(!client_.isEmpty() && state.LoadState(state_) && !state.GetTicket().IsEmpty());
             });
         }},
    });

    bus_.Publish(bus::reportPlugin, {
        {"Parse", "s Template", "s",
         [this](const BusCall &call) { WithState(call, [=, this] { call.Answer(PlainValue(Parse(call.Text(0), state_, false))); }); }},
        {"ExecuteQuery", "s aGUID, s aName, s aParamList", "ay", [this](const BusCall &call) {
             WithState(call, [=, this] {
                 const Session &session = LoadSession(call.Sender());
                 Recordset rows;
                 if (!session.host.isEmpty())
                     rows = CoReportPlugin::CreateRemote(session.host)->ExecuteQuery(session.ticket, call.Text(0), call.Text(1), call.Text(2));
                 call.Answer(rows.IsOpen() ? rows.Save() : QByteArray());
             });
         }},
        {"SendMessage", "s Body, i AddressID", "i RetValue", [this](const BusCall &call) {
             WithState(call, [=, this] {
                 const Session &session = LoadSession(call.Sender());
                 bool isUser, isUnit;
                 const int user = Parse("<#USER_ID>", state_).toInt(&isUser), unit = Parse("<#UNIT_ID>", state_).toInt(&isUnit);
                 call.Answer(session.host.isEmpty() || !isUser || !isUnit ? -1
                                 : CoIntSrv::CreateRemote(session.host)->SendMessage(session.ticket, call.Text(0),
                                                                                     AddressID(call.Number(1)), UnitID(unit),
                                                                                     UserID(user)));
             });
         }},
        {"SaveCustomSetting", "s PluginReportID, v CustomSetting", "", [this](const BusCall &call) {
             WithState(call, [=, this] {
                 const Session &session = LoadSession(call.Sender());
                 if (!session.host.isEmpty())
                     CoReportPlugin::CreateRemote(session.host)->SaveCustomSetting(session.ticket, call.Text(0), call.Argument(1));
             });
         }},
    });

    for (auto [interface, events, sinks, row] : {std::tuple(bus::event, bus::events, &sinks_, "i ModuleID"),
                                                 {bus::event2, bus::events2, &sinks2_, "i ModuleID, i DataID"}})
        bus_.Publish(interface, {{"Connect", "", "", [=, this](const BusCall &call) { AddEventSink(*sinks, call.Sender()); }},
                                 {"Disconnect", "", "", [=, this](const BusCall &call) { RemoveEventSink(*sinks, call.Sender()); }}},
                     events, {{"OnStateChange", ""}, {"OnNewData", row}, {"OnChangeData", row}, {"OnDeleteData", row},
                              {"OnNewData_WithData", "i ModuleID, s Data"}});
    bus_.Publish(bus::hubWindow, {
        {"ZV_INTSRV_SHUT_DOWN", "", "", [this](const BusCall &) { UnsubscribeClient(); }},
        {"CLIENT_COUNT", "", "i", {}, [this] { return clientCount_; }},
        {"ZRK_CONNECTED", "", "i", {}, [this] { return int(!client_.isEmpty()); }},
    });
}

void TMainForm::ShowClientCount(qsizetype count)
{
    clientCount_ = int(count);
    lblNumClients->setText(tr("%s Clients connected").replace("%s", QString::number(count)));
}

void TMainForm::ShowClientConnected()
{
    lblZrkConnected->setText(client_.isEmpty() ? tr("ZRK is not connected") : tr("ZRK is connected"));
}

bool TMainForm::IsIdle() const
{
    return !staysOpen_ && client_.isEmpty() && !HasEventSinks() && sessions_.empty() && runStates_.isEmpty() && !bus_.IsBusy();
}

void TMainForm::EndWhenIdle()
{
    IsIdle() ? idle_.start() : idle_.stop();
}

void TMainForm::closeEvent(QCloseEvent *e)
{
    e->ignore();
    guarded(this, [&] {
        if ((client_.isEmpty() && !HasEventSinks())
            || MessageDlgDefault(tr("Other programs are connected. Close all the same?"), mtConfirmation, mbYes | mbNo) == mrYes)
            QCoreApplication::quit();
    });
}

void TMainForm::Leave(const QString &connection)
{
    if (connection == client_)
        UnsubscribeClient();
    for (QStringList *const sinks : {&sinks_, &sinks2_})
        RemoveEventSink(*sinks, connection);
    sessions_.erase(connection);
    runStates_.remove(connection);
    EndWhenIdle();
}

// Whose casebook an earlier client had in front is nobody's business any more.
void TMainForm::SubscribeClient(const QString &client)
{
    client_ = client;
    state_.clear();
    bus_.Watch(client);
    ShowClientConnected();
    if (HasEventSinks())
        bus_.Send(client_, bus::client, "ClientCount", {int(sinks_.size() + sinks2_.size())});
}

void TMainForm::UnsubscribeClient()
{
    client_.clear();
    state_.clear();
    ShowClientConnected();
}

void TMainForm::SetState(const QString &sender, const QString &text)
{
    if (!client_.isEmpty() && sender != client_)
        throw Error(tr("Another client is connected."));
    state_.clear();                     // better none than an earlier patient's
    TdaDataPars().LoadState(text);
    state_ = text;
    Tell("OnStateChange");
}

// While nobody listens the client does not tell of another casebook. With a call of its own it has sent its state.
void TMainForm::WithState(const BusCall &call, std::function<void()> work)
{
    if (client_.isEmpty() || (!state_.isEmpty() && (HasEventSinks() || call.Sender() == client_)))
        return call.Do(work);
    waitingForState_ << [=] { call.Do(work); };
    if (!requestingState_)
        RequestClientState();
}

// The client sends its state before it answers. Who asks meanwhile waits for the next answer, so that his is not older than his question.
void TMainForm::RequestClientState()
{
    const auto answerThem = [waiting = std::exchange(waitingForState_, {})] {
        for (const auto &work : waiting)
            work();
    };
    requestingState_ = !client_.isEmpty();
    if (!requestingState_)
        return answerThem();                // it has left meanwhile, and its state with it
    bus_.Ask(client_, bus::client, "ClientCount", {-1}, this, [=, this](const auto &answer) {
        try {
            answer();
        } catch (const BusError &) {
            state_.clear();
        }
        requestingState_ = false;
        answerThem();
        if (!waitingForState_.isEmpty() && !requestingState_)
            RequestClientState();
    });
}

void TMainForm::Forward(const BusCall &call, const char *method, const QVariantList &arguments)
{
    if (client_.isEmpty())
        throw Error(tr("ZRK is not connected"));
    bus_.Ask(client_, bus::client, method, arguments, this, [call](const auto &answer) { call.Do([&] { call.Answer(answer()); }); });
}

void TMainForm::AddEventSink(QStringList &sinks, const QString &listener)
{
    if (sinks.contains(listener))
        throw Error(tr("This program is connected already."));
    if (!HasEventSinks())
        state_.clear();                 // nobody was told of other casebooks until now
    sinks << listener;
    bus_.Watch(listener);
    const qsizetype count = &sinks == &sinks_ ? sinks_.size() : sinks_.size() + sinks2_.size();
    ShowClientCount(count);
    if (!client_.isEmpty())
        bus_.Send(client_, bus::client, "ClientCount", {int(count)});
}

void TMainForm::RemoveEventSink(QStringList &sinks, const QString &listener)
{
    if (!sinks.removeOne(listener))
        return;
    ShowClientCount(&sinks == &sinks_ ? sinks_.size() : sinks_.size() + sinks2_.size());
    if (!HasEventSinks() && !client_.isEmpty())
        bus_.Send(client_, bus::client, "ClientCount", {0});
}

void TMainForm::Tell(const char *event, const QVariantList &arguments, const QVariantList &arguments2)
{
    for (const QString &listener : sinks_)
        bus_.Signal(listener, bus::events, event, arguments);
    for (const QString &listener : sinks2_)
        bus_.Signal(listener, bus::events2, event, arguments2);
}

QString TMainForm::Parse(const QString &text, const QString &state, bool withVersion)
{
    // Functions wait until their data are there.
    QString result = QString(text).replace("#FUNCTION.", "~FUNC");
    if (result.contains("<#")) {
        TdaDataPars data;
        data.CommandHandler = [this](const QString &error) { lblError->setText(error); };
        if (withVersion)
            data.IntSrvVersion = GetExeFileVersion();
        result = data.LoadState(state) ? data.Parse(result) : text;
    }
    return TFunctionPars::Parse(result);
}

void TMainForm::KeepState(const QString &run, const QString &state)
{
    runStates_[run] = state;
    bus_.Watch(run);
}

// What a module opens is for the patient with whom it was started: it may bring his values along, and the user may have turned to another.
QString TMainForm::InItsCasebook(const QString &run, const QString &command)
{
    static const QRegularExpression opens("\\[(OPEN|CONTACT|URL|CONTAINER|MACRO|ECLOGFILE);"), names("\\[(TRY_)?JOURNAL;");
    if (!runStates_.contains(run) || !command.contains(opens) || command.contains(names))
        return command;
    return Parse("[JOURNAL;<#JOURNAL_ID>;I;<#P_ID>;N]", runStates_[run]) + command;
}

// A report that has begun for one user goes on as his, whoever logs in meanwhile.
const TMainForm::Session &TMainForm::LoadSession(const QString &caller)
{
    Session &session = sessions_[caller];
    if (session.ticket.IsEmpty()) {
        bus_.Watch(caller);
        TdaDataPars state;
        if (!state.LoadState(state_))
            throw Error(tr("ZRK is not connected"));
        session = {state.GetTicket(), state.GetFacadeHost()};
    }
    return session;
}

// Modules of other makers

std::pair<QString, QString> TMainForm::FindExtModule(int module) const
{
    TdaDataPars state;
    if (!state.LoadState(state_) || state.GetTicket().IsEmpty())
        return {};
    const Recordset found = CoIntSrv::CreateRemote(state.GetFacadeHost())->GetExtModule(state.GetTicket(), module);
    if (found.RecordCount() != 1)
        return {};
    if (!IsClassRegistered(found.Text("ClassID"))) {
        MessageDlgDefault(tr("External module not installed."), mtInformation, mbOK);
        return {};
    }
    return {found.Text("ClassID"), found.Text("Template")};
}

// The state of the moment goes with the call: the user may open another casebook before the program asks for its first value.
void TMainForm::CallExtModule(const char *method, const QString &classID, const QString &text, const QString &state, BusConnection::Answered then)
{
    const QString key = classID == extCommon ? QUuid::createUuid().toString() : QString();
    if (!key.isEmpty())
        startedRuns_[key] = state;
    bus_.Ask(ServiceOfClass(classID), bus::extClient, method, {key + text}, this, [=, this](const auto &answer) {
        startedRuns_.remove(key);
        then(answer);
    });
}

void TMainForm::ExecuteExtModule(int module, const QString &data)
{
    const QString state = state_;
    const auto [classID, pattern] = FindExtModule(module);
    if (classID.isEmpty())
        return;
    const QString text = MergeTemplateData(pattern, data, classID == extCommon);
    if (classID != extCommon)
        return CallExtModule("Execute", classID, text, state, [](const auto &answer) { answer(); });

    const auto checked = [](bool hasBegun, const auto &work) {
        try {
            work();
        } catch (const std::exception &e) {
            const QString reason = QString::fromUtf8(e.what());
            TZVError::WriteLog(QString("Error=%1\nPlace=ZRKExtCommon\n").arg(reason));
            MessageDlgDefault(hasBegun ? tr("The external module failed: %1").arg(reason) : tr("Vrong version of ZRKExtCommon.exe"), mtInformation, mbOK);
        }
    };
    bus_.Ask(ServiceOfClass(classID), bus::extClient, "ExtVersion", {}, this, [=, this](const auto &answer) {
        checked(false, [&] {
            if (const QString version = answer().toString(); version != GetExeFileVersion())
                throw Error("Version " + version);
            CallExtModule("Execute", classID, text, state, [=](const auto &done) { checked(true, done); });
        });
    });
}

// In one pass: a value may hold what looks like a later name.
QString MergeTemplateData(const QString &text, const QString &data, bool guard)
{
    QList<std::pair<QString, QString>> values;
    for (const QString &line : data.split(QRegularExpression("\r?\n")))
        if (const QString value = line.section('=', 1); line.indexOf('=') > 0)
            values.emplace_back(line.section('=', 0, 0).replace('<', "&lt;").replace('>', "&gt;"), guard ? GuardValue(value) : EscapeXML(value));
    QString result;
    for (qsizetype at = 0; at < text.size();) {
        const auto found = std::ranges::find_if(values, [&](const auto &named) { return QStringView(text).sliced(at).startsWith(named.first); });
        result += found == values.end() ? QStringView(text).sliced(at, 1) : QStringView(found->second);
        at += found == values.end() ? 1 : found->first.size();
    }
    return result;
}

#include "moc_hub.cpp"
