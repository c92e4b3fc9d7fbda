#include "modules/communication/messages/communication_outbox.h"
#include "controls/sethead.h"
#include "core/base/momenttext.h"
#include "core/session/likeness.h"
#include "frames/drugnews.h"
#include "framework/captions.h"

namespace {
enum Delivery { notSent, waiting, sent, failed, canceled };         // in the order of the list

Delivery DeliveryOf(DateTime fetched, DateTime answered, bool wantsReceipt, bool reportsError)
{
    return fetched.IsEmpty() ? notSent : answered.IsEmpty() && wantsReceipt ? waiting : reportsError ? failed : sent;
}
}

QList<Column<OutboxMessage>> TfrmCommunicationOutbox::Columns()
{
    using M = OutboxMessage;
    return {{"Created", tr("Created"), 140, &M::created, [](const M &message) { return MomentText(message.created); }},
            Column<M>("CreatedBy", tr("Created by"), 70, &M::createdBy, [](const M &message) { return FrameData()->GetUser(message.createdBy).initial; })
                .ByText(),
            Column<M>("MsgType", tr("Msg type"), 150, &M::type, [](const M &message) { return MessageTypeCaption(message.type); }).ByText(),
            Column<M>("AddressName", tr("To address"), 100, &M::addressName).AutoWidth()};
}

TfrmCommunicationOutbox::TfrmCommunicationOutbox(QWidget *parent) : MessageList(parent, tr("Outbox"), Columns(), &OutboxMessage::id)
{
    using namespace ui;
    helpContext = 112007;
    TreeList->SetOptions(0);
    TreeList->SubTreeList->SetMultiSelect(false);
    AddTool(ttView, [this] { View(); });
    AddTool("ToolButtonCancel", tr("Cancel"), "stop", WithCurrent([this](const OutboxMessage &message) { Change(message, true); }));
    AddTool("ToolButtonRestore", tr("Restore"), "undo", WithCurrent([this](const OutboxMessage &message) { Change(message, false); }));
    AddSettingsTool();
    Events().OnNotifyCode = [this](TModuleID, int code) {
        if (code == ncOutBoxChanged)
            ReloadSoon();
    };

    Rows.headings = {{tr("Not sent")}, {tr("Waiting for receipt")}, {tr("Sent")}, {tr("Error")}, {tr("Canceled")}};
    Rows.group = [this](const OutboxMessage &m) {
        return Rows.headings[m.canceled ? canceled : DeliveryOf(m.fetched, m.answered, m.wantsReceipt, m.failed)].group;
    };

    using M = OutboxMessage;
    QComboBox *const cmbMessageType = AddFilter("cmbMessageType", [](const M &message) { return std::pair(MessageTypeCaption(message.type), message.type); });
    QComboBox *const cmbSenderID = AddFilter("cmbSenderID", [](const M &message) {
        return std::pair(FrameData()->GetUser(message.createdBy).name, message.createdBy.value);
    });
    QComboBox *const cmbAddressID = AddFilter("cmbAddressID", [](const M &message) { return std::pair(message.addressName, message.address.value); });
    dateOrder.addButton(MakeField<QRadioButton>("rdoDateDecending", tr("Date descending")), newestFirst);
    dateOrder.addButton(MakeField<QRadioButton>("rdoDateAsending", tr("Date ascending")), oldestFirst);
    KeepOrder(&TZVCommunicationSettings::outBoxSortDateIndex, dateOrder);
    QPushButton *const btnUpdate = button("btnUpdate", tr("Update"));
    ShowSlidePanel(column(
        group(tr("Selection "), line(tr("From:"), days_.drDateFrom), line(tr("To:"), days_.drDateTo), line(tr("Message type:"), cmbMessageType),
              line(tr("Created by:"), cmbSenderID), line(tr("To adress:"), cmbAddressID)),
        group(tr("Sort order "), dateOrder.button(oldestFirst), dateOrder.button(newestFirst)),
        row(btnUpdate), stretch()));
    on(btnUpdate, &QPushButton::clicked, this, [this] { Refresh(); });
}

void TfrmCommunicationOutbox::InitFrame()
{
    // What still waits is not hidden by its age, as after a holiday. One that is canceled then stays in the list, and can be restored.
    for (Recordset waiting = Ask(&ICommunication::GetOutboxSummary); !waiting.Eof(); waiting.Next())
        days_.drDateFrom->SetDate(std::min(days_.drDateFrom->GetDate(), waiting.Date("FirstCreated").Day()));
    ListOf::InitFrame();
}

std::vector<OutboxMessage> TfrmCommunicationOutbox::Load()
{
    const WaitCursor wait;
    auto messages = FromRows<OutboxMessage>(
        Ask(&ICommunication::GetOutbox, days_.drDateFrom->GetDate(), days_.drDateTo->GetDate()));
    setWindowTitle(WithSilence(tr("Outbox")));
    FilterAndSort(messages);
    return messages;
}

void TfrmCommunicationOutbox::UpdateButtons()
{
    ListOf::UpdateButtons();
    const OutboxMessage *const message = Current();
    Tool("ToolButtonCancel")->setEnabled(message && !message->canceled && message->fetched.IsEmpty());
    Tool("ToolButtonRestore")->setEnabled(message && message->canceled);
}

void TfrmCommunicationOutbox::Change(const OutboxMessage &message, bool cancel)
{
    const QString question = cancel ? tr("Cancel selected message?") : tr("Restore selected message?");
    const QString patient = message.patient ? DescribePerson(FrameData()->LoadPerson(message.patient)) : QString();         // no column has him
    if (!Confirm((question + "\r\n\r\n" + patient).trimmed(), {}, mbYes | mbNo))
        return;
    UserDataID sender;
    ChangeRows([&] { cancel ? Ask(&ICommunication::CancelOutMessage, message.id) : void(sender = Ask(&ICommunication::RestoreOutMessage, message.id)); });
    PostPrivateUpdate(message.id);
    for (const int claimant : {miTalon, miEconomyDk, miSMS})       // what the message claimed is to be sent anew, or has been sent after all
        PostAppMessage({.number = amPrivateUpdate, .sender = claimant, .value = -1});
    if (sender)
        MessageDlgDefault(tr("The medication list may have changed since. So the prescription waits on the \"To send\" list of %1, and leaves from there once it says what the list has now.")
                              .arg(FrameData()->GetUser(sender).name), mtInformation, mbOK);
    if (!cancel)
        return;
    // Who believes that he has stopped a prescription does not phone the pharmacy.
    const auto &all = Rows.Records();
    const auto now = std::find_if(all.begin(), all.end(), [&](const OutboxMessage &each) { return each.id == message.id && !each.canceled; });
    QStringList told;
    if (now != all.end())
        told << (now->fetched.IsEmpty() ? tr("The message folder does not answer. The message is canceled as soon as it does, unless it has been sent already: "
                                             "look here again.")
                                        : tr("The message had already been sent and is not canceled."));
    DrugNews news;
    if (now == all.end() || now->fetched.IsEmpty())
        news.AddUnsent(GetSent(message.record, message.version));
    if (const QString rest = news.Text(); !rest.isEmpty())
        told << patient + ':' << rest;
    if (!told.isEmpty())
        MessageDlgDefault(told.join("\r\n"), mtWarning, mbOK);
}

TfrmCommunicationOutView::TfrmCommunicationOutView(QWidget *parent) : TZVToolFrame(parent), ZVPanelHead1(new TZVPanelHead), TabControl1(new QTabWidget)
{
    setWindowTitle(tr("View outbox message"));
    helpContext = 112004;
    TabControl1->setObjectName("TabControl1");
    TabControl1->setDocumentMode(true);
    ZVPanelHead1->setObjectName("ZVPanelHead1");
    QAction *const btnAvbryt = ui::action("btnAvbryt", tr("Close"), "close");
    setLayout(ui::areas(ui::toolBar({btnAvbryt}), ZVPanelHead1, TabControl1));
    setFocusProxy(TabControl1);
    on(btnAvbryt, &QAction::triggered, this, &TZVFrame::CloseFrame);
}

void TfrmCommunicationOutView::InitFrame()
{
    TZVToolFrame::InitFrame();
    const WaitCursor wait;
    const auto [message, log, events] = Ask(&ICommunication::GetOutMessage, dataRowID.value);
    if (message.IsEmpty())
        return CloseFrame();
    message_ = message;
    const QStringList states{tr("Not sent"), tr("Waiting"), tr("Sent"), tr("Error")};
    const Delivery delivery = DeliveryOf(message.Date("AckRecv"), message.Date("AppAckRecv"), message.Bool("AppAckWanted"), message.Bool("AppAckError"));
    SetHead(*ZVPanelHead1, Icon("outbox"), {tr("Outgoing message"), states[delivery]});

    TabControl1->addTab(MakeEnvelope(), tr("Envelopeinfo"));
    TabControl1->addTab(xml_ = new TfrmCommunication_XML("XMLView"), tr("XML"));
    auto *const reads = new MessageLogList("ReadLog", {{tr("Date"), 130}, {tr("Created by"), 100}, {tr("Code"), 100}, {tr("Comment"), 100}});
    TabControl1->addTab(reads, tr("Read log"));
    reads->ShowLog(log, [](const Recordset &entry) { return QStringList{CreatorName(entry), entry.Text("Code"), entry.Text("Comment")}; });
    auto *const steps = new MessageLogList("EventLog", {{tr("Created"), 130}, {tr("Code"), 100}, {tr("Error"), 100}});
    TabControl1->addTab(steps, tr("Event log"));
    steps->ShowLog(events, [](const Recordset &event) { return QStringList{event.Text("Code"), event.Text("Error")}; });
    if (!message.IsNull("AppAckID"))
        TabControl1->addTab(receipt_ = new TfrmCommunication_XML("ReceiptXMLView"), tr("Reciept-XML"));
    on(TabControl1, &QTabWidget::currentChanged, this, [this] { ShowTab(); });
}

QWidget *TfrmCommunicationOutView::MakeEnvelope() const
{
    using namespace ui;
    const auto message = GetZRKMessage(LoadXMLText(message_.Text("Msg")));
    const auto value = [](const char *name, const QString &caption, const QString &text) { return line(caption, TextLabel(name, text)); };
    const auto time = [this](const char *field) { return MomentText(message_.Date(field)); };
    QFormLayout *const patient = form();
    for (const auto &[element, caption] : std::initializer_list<std::pair<const char *, QString>>{
             {"CodeNumber", tr("CodeNumber:")}, {"BirthDate", tr("BirthDate:")}, {"Name", tr("Name:")}, {"Address1", tr("Address1:")},
             {"Address2", tr("Address2:")}, {"ZipCode", tr("Zip:")}, {"City", tr("City:")}, {"Country", tr("Country:")}, {"Email", tr("Email:")},
             {"PhoneNumber", tr("Phonenumber:")}, {"MobilePhone", tr("Mobilephone:")}, {"WorkPhone", tr("Workphone:")}})
        AddValue(patient, QByteArray("lblPatient") + element, caption, TextOf(message.Header().Patient(), element));
    return page(value("lblMsgType", tr("Message type:"), message_.Text("MsgType")), value("lblMsgOutId", tr("Message ID:"), message_.Text("MsgID")),
                value("lblCreated", tr("Created:"), time("Created")), value("lblCreatedBy", tr("Created by:"), CreatorName(message_)),
                value("lblFromAddr", tr("Sender:"), message.Header().Sender().Name()),
                value("lblToAddres", tr("To address:"), message.Envelope().ToSystem().Name()),
                value("lblToUnitID", tr("Receiver:"), message.Header().Receiver().Name()),
                value("lblAckRecv", tr("AckRecv:"), time("AckRecv")), value("lblAppAckRecv", tr("AppAckRecv:"), time("AppAckRecv")),
                group(tr("Patient:"), patient));
}

// A long text is laid out, and the receipt is read, only for whoever wants to see it.
void TfrmCommunicationOutView::ShowTab()
{
    if (TabControl1->currentWidget() == xml_ && xml_->document()->isEmpty())
        xml_->ShowXML(message_.Text("Msg"));
    else if (receipt_ && TabControl1->currentWidget() == receipt_ && receipt_->document()->isEmpty())
        receipt_->ShowXML(Ask(&ICommunication::GetInMessages, {message_.Int("AppAckID")}).Text("Msg"));
}

#include "moc_communication_outbox.cpp"
