#include "modules/communication/messages/communication_data.h"
#include "controls/navigator.h"
#include "controls/sethead.h"
#include "core/base/momenttext.h"
#include "core/base/text.h"
#include "formats/messages/messagetext.h"
#include "framework/modulemenus.h"
#include "modules/communication/messages/communication_edit.h"
#include "modules/communication/messages/communication_inbox.h"
#include "modules/communication/messages/communication_mini.h"
#include "modules/communication/messages/communication_outbox.h"
#include "modules/communication/messages/communication_settings.h"
#include "modules/communication/messages/communication_tosend.h"

namespace {
[[nodiscard]] auto BeginMessagePreview(TfrmPreViewRich &preview)
{
    preview.BeginUpdate();
    SetHead(*preview.Head, Icon("inbox"), {TZVCommunicationData::tr("Message info"), {}, {}});
    return qScopeGuard([&preview] { preview.EndUpdate(); });
}

// The label stands before the first entry only.
void AddLogRows(TfrmPreViewRich &preview, QString label, Recordset log, const std::function<QString(const Recordset &)> &text)
{
    for (log.First(); !log.Eof(); log.Next())
        preview.AddTextRow(std::exchange(label, {}), MomentText(log.Date("Created")) + "  " + text(log));
}
}

TZVCommunicationData::TZVCommunicationData(QObject *container) : TZVdaModule(container, module)
{
    SetCaption(tr("Communication"));
    const auto add = [this](const char *name, const QString &caption, const QString &hint, const char *page) {
        const QString command = OpenFrameText(miCommunication, mcOverView, vsNone, DataRowID(-1), page);
        QAction *const action = AddAction(name, "catOverView", caption, hint, GetImage(page), [=, this] { ExecuteCommand(command); });
        action->setProperty("command", command);
        MainMenu->mnuVisa->addAction(action);
    };
    add("act0BViewInBox", tr("Inbox"), {}, "Inbox");
    add("act0BViewOutBox", tr("Outbox"), tr("Outbox overview"), "Outbox");
    add("act0BOverWiewToSend", tr("ToSend"), {}, "ToSend");
}

QWidget *TZVCommunicationData::CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *)
{
    const QString page = command.param.GetParamText();
    switch (command.GetFrameKind()) {
    case mcMini:
        if (page == "ToSend")
            return new TfrmCommunicationMiniToSend(parent);
        return new TfrmCommunicationMini(parent, page == "Outbox");
    case mcOverView:
        if (page == "Inbox")
            return new TfrmCommunicationInbox(parent);
        if (page == "Outbox")
            return new TfrmCommunicationOutbox(parent);
        return page == "ToSend" ? new TfrmCommunicationToSend(parent) : nullptr;
    case mcSettings: return new TZVCommunicationSettingsFrame(parent);
    case mcEdit: return new TfrmCommunicationEdit(parent);
    case mcView: return new TfrmCommunicationOutView(parent);
    default: return nullptr;
    }
}

QString TZVCommunicationData::PageName(const QString &parameters)
{
    return parameters == "Inbox" ? tr("Inbox") : parameters == "Outbox" ? tr("Outbox") : parameters == "ToSend" ? tr("To send") : QString();
}

QString TZVCommunicationData::GetCaption(const QString &commandText) const
{
    const QString caption = TZVdaModule::GetCaption();
    return commandText.isEmpty() ? caption : caption + '-' + PageName(TZVOpenModuleCommand(commandText).param.GetParamText());
}

QIcon TZVCommunicationData::GetImage(const QString &parameters) const
{
    const QString page = TZVModuleParamCommand(parameters).GetParamText();
    return Icon(page == "Outbox" ? "outbox" : page == "ToSend" ? "tosend" : "inbox");
}

void TZVCommunicationData::GetMiniOptions(int, TMiniInfo &info)
{
    for (const QString page : {"Inbox", "ToSend", "Outbox"})
        info.options << page + ';' + PageName(page);
}

ModuleMenu *TZVCommunicationData::GetMainMenu(int)
{
    for (QAction *const action : MainMenu->mnuVisa->actions())
        MoveMenuItemToCategory(action, mcaCommunication);
    return MainMenu;
}

void TZVCommunicationData::AddNavigatorNode(TZVCustomTreeNavigator &navigator)
{
    for (QAction *const action : MainMenu->mnuVisa->actions())
        navigator.AddModuleItem(ngCommunication, GetModuleID(), nullptr, -1, action);
}

void TZVCommunicationData::GetModuleCommands(int, CaseBookID, TZVOpenModuleCommandList &commands)
{
    for (const QString page : {"Inbox", "Outbox", "ToSend"})
        commands.GetItem(AddModuleMenuCommand(commands, tr("Overview") + " - " + PageName(page), mcOverView)).command.param.SetParamText(page);
}

bool TZVCommunicationData::IsProcessableMessageType(const QString &type)
{
    static const QStringList types{"ZRKLabResult", "ZRKDocument", "ZRKRadiologyResult", "ZRKAddress", "ZRKGeneralReferral", "ZRKGeneralReferralAnswer",
                                   "ZRKCasebook"};
    return types.contains(type);
}

bool TZVCommunicationData::IsKnownMessageType(const QString &type)
{
    static const QStringList others{"ZRKReceipt", "ZRKWebPlanner", "ZRKAuthentTicket", "ZRKPatientOverview"};
    return IsProcessableMessageType(type) || others.contains(type);
}

QString TZVCommunicationData::GetLogEntryText(const QString &code, const QString &comment)
{
    const QHash<QString, QString> labels{
        {"PASE", tr("Patient selected: ")}, {"CLSE", tr("Care provider selected: ")}, {"CBSE", tr("Casebook selected: ")},
        {"DRID", tr("Datarow created:")}, {"Comm", tr("Comment:")}, {"Read", tr("Read")}, {"Stat", tr("Status changed:")},
        {"PERR", tr("Auto process error:")}, {"AUTO", tr("Auto processed:")}, {"CLDR", tr("Care provider from datarow:")}, {"XERR", tr("Invalide XML:")}};
    QString text = comment;
    for (const auto &[stored, when] : {std::pair{"New value: ", tr("New:")}, {"Old value: ", tr("Old:")}})
        for (const auto &[status, word] : {std::pair{msProcessed, tr("Processed")}, {msUnprocessed, tr("Unprocessed")}, {msRejected, tr("Rejected")}})
            text.replace(stored + status, when + ' ' + word + ',');
    if (text.endsWith(','))
        text.chop(1);
    return labels.value(code, '[' + code + "]:") + ' ' + ReplaceLineBreaks(text, " ");
}

void TZVCommunicationData::ShowInMessagePreview(TfrmPreViewRich &preview, int id)
{
    const WaitCursor wait;
    preview.ClearPreview();         // the former message does not stay when this one cannot be read
    const auto [row, log, text] = Ask(&ICommunication::GetInMessageInfo, id);
    const auto end = BeginMessagePreview(preview);
    ZRKMessage::TXMLEnvelope envelope;
    try {
        envelope = GetZRKMessage(LoadXMLText(text)).Envelope();
    } catch (const Error &error) {
        preview.SetTextRow(0, tr("Message Id:"), row.Text("MsgInID"));
        preview.SetTextRow(1, tr("XML Error:"), ParserReason(error.Text(), text));
        return;
    }
    preview.SetTextRow(0, tr("Message type:"), envelope.Message().Type() + tr(" (Id: ") + row.Text("MsgInID") + ')');
    preview.AddTextRow(tr("Sender:"), envelope.FromSystem().ID());
    preview.AddTextRow(tr("Receiver:"), envelope.ToSystem().ID());
    preview.AddTextRow(tr("Care provider:"), "-");
    if (const DateTime sent = SentTime(envelope); !sent.IsEmpty())
        preview.AddTextRow(tr("Sent:"), MomentText(sent));
    preview.AddTextRow(tr("Received:"), "--");
    const QString status = row.Text("Status");
    preview.AddTextRow(tr("Status:"), status == msRejected ? tr("Rejected") : status == msUnprocessed ? tr("Unprocessed") : tr("Imported"));
    AddLogRows(preview, tr("Log:"), log, [](const Recordset &entry) {
        return CreatorName(entry) + ": " + GetLogEntryText(entry.Text("Code"), entry.Text("Comment"));
    });
}

void TZVCommunicationData::ShowOutMessagePreview(TfrmPreViewRich &preview, int id)
{
    const WaitCursor wait;
    preview.ClearPreview();
    const auto [log, events, text] = Ask(&ICommunication::GetOutMessageInfo, id);
    const auto message = GetZRKMessage(LoadXMLText(text));
    const auto end = BeginMessagePreview(preview);
    preview.SetTextRow(0, tr("Message type:"), message.Envelope().Message().Type());
    preview.AddTextRow(tr("Message ID:"), message.Envelope().Message().ID());
    preview.AddTextRow(tr("Sender:"), message.Header().Sender().Name());
    preview.AddTextRow(tr("Receiver:"), message.Header().Receiver().Name());
    preview.AddTextRow({}, {});
    AddLogRows(preview, tr("Event log:"), events, [](const Recordset &event) { return event.Text("Code") + ':' + event.Text("Error"); });
    AddLogRows(preview, tr("Log:"), log, [](const Recordset &entry) {
        return CreatorName(entry) + "  " + entry.Text("Code") + ':' + entry.Text("Comment");
    });
}

void TZVCommunicationData::AddInMessageComment(int message, const QString &comment)
{
    if (!comment.isEmpty())
        Ask(&ICommunication::AddInMessageComment, message, comment);
}

bool TZVCommunicationData::SetInMessageStatus(int message, const QString &status, const QString &comment)
{
    const bool isTold = Ask(&ICommunication::SetInMessageStatus, message, status);
    AddInMessageComment(message, comment);
    return isTold;
}

bool IsSendingModule(const TZVParty *party, int module)
{
    const TZVdaModule *const found = party ? party->FindModule(module) : nullptr;
    return found && found->GetModuleFlags() & mfSendQueue;
}

#include "moc_communication_data.cpp"
