#include "modules/communication/messages/communication_edit.h"
#include "controls/imagelists.h"
#include "controls/sethead.h"
#include "core/base/momenttext.h"
#include "core/facade/answerlost.h"
#include "modules/communication/messages/communication_data.h"

namespace {
using Data = TZVCommunicationData;

// A colleague may have filed, rejected or taken it back since it was opened here.
Recordset Stored(const IncomingMessage &message)
{
    return std::get<0>(Ask(&ICommunication::GetInMessageInfo, message.id));
}

// None when it could not be read as it came: what the store has of it then may still look like a message.
std::optional<ZRKMessage::TXMLZRKMessage> ReadMessage(const IncomingMessage &message)
{
    if (message.type.isEmpty())
        return std::nullopt;
    try {
        return GetZRKMessage(LoadXMLText(message.text));
    } catch (const Error &) {
        return std::nullopt;
    }
}

QIcon StatusIcon(int image)
{
    return ZVImageModule().Communication_Action16.Get(image);
}

// Some laboratories name nobody, only the order: then it is the patient who was found by that.
QString LineOf(const TfrmCommunication_ActionBase &action)
{
    const TXMLNode patient = action.root.Header().Patient();
    for (const QString &who : {TextOf(patient, "Name").simplified(), TextOf(patient, "CodeNumber").trimmed(), action.GetPatientText().trimmed()})
        if (!who.isEmpty())
            return who + " - " + action.message.type;
    return action.message.type;
}
}

TfrmCommunicationEdit::TfrmCommunicationEdit(QWidget *parent)
    : TZVSlideFrame(parent), ZVPanelHead1(new TZVPanelHead), imgStatus(new QLabel), lblStatus(ui::MakeField<QLabel>("lblStatus")),
      TabControl1(new QTabWidget), envelope_(new QWidget), xml_(new TfrmCommunication_XML("XMLView")),
      log_(new MessageLogList("MessageLog", {{tr("Date"), 130}, {tr("Created by"), 150}, {{}, 100}})), actions_(new QStackedWidget),
      chkListInput(new QListWidget)
{
    using namespace ui;
    SetCanSplit(false);
    SetHead(*ZVPanelHead1, Icon("inbox"), {tr("Incoming message "), {}});
    envelope_->setLayout(areas());
    TabControl1->setObjectName("TabControl1");
    TabControl1->setDocumentMode(true);
    TabControl1->addTab(envelope_, tr("Envelopeinfo"));
    TabControl1->addTab(xml_, tr("XML"));
    TabControl1->addTab(log_, tr("Log"));
    TabControl1->addTab(actions_, tr("Process"));
    QLayout *const status = row(new QLabel(tr("Status:")), imgStatus, lblStatus);
    status->setContentsMargins(8, 6, 8, 6);
    auto *const pnlTop = new QWidget;
    pnlTop->setLayout(status);
    pnlTop->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Maximum);
    auto *const workSpace = new QWidget;
    workSpace->setLayout(areas(ZVPanelHead1, pnlTop, TabControl1));
    SetWorkSpace(toolBar({action("btnClose", tr("Close"), "close"), nullptr}), workSpace);
    chkListInput->setObjectName("chkListInput");
    chkListInput->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Expanding);
    ShowSlidePanel(column(tr("Messages:"), chkListInput));
    ZVSlidePanel->SetOpenWidth(240);
    ZVSlidePanel->SetPanelState(spFixed);

    on(Tool("btnClose"), &QAction::triggered, this, &TZVFrame::CloseFrame);
    AddTool("btnSave", tr("&Import"), "import", [this] { Save(); }, ttSave)->setEnabled(false);
    AddTool("btnProcess", tr("&Process"), "edit", [this] { ReplaceFrame(*this, Data::InMessageCommand(vsNew, ids_)); }, ttEdit);
    AddTool("btnReject", tr("&Reject"), "remove", [this] { Reject(); });
}

void TfrmCommunicationEdit::InitFrame()
{
    TZVSlideFrame::InitFrame();
    ids_ = TZVModuleParamCommand(GetCommandParams()).params.GetValue("ROWID");
    const bool isView = viewState == vsView;
    setWindowTitle(isView ? tr("View inbox message") : tr("Process inbox message"));
    Tool("btnSave")->setVisible(!isView);
    Tool("btnProcess")->setVisible(isView);
    ZVSlidePanel->setVisible(!isView);
    if (isView)
        TabControl1->removeTab(TabControl1->indexOf(actions_));
    else
        TabControl1->setCurrentWidget(actions_);
    if (!LoadMessages()) {
        DataSaved();
        return CloseFrame();
    }
    if (!actions_->count())
        return;
    for (int i = 0; i < actions_->count(); ++i) {
        if (ActionAt(i)->message.status == msProcessed)
            chkListInput->item(i)->setCheckState(Qt::Unchecked);
        if (!Data::IsProcessableMessageType(ActionAt(i)->message.type))
            Tool("btnProcess")->setEnabled(false);
    }
    ForgetSavedChanges();
    on(chkListInput, &QListWidget::currentRowChanged, this, [this] { SelectMessage(); });
    on(TabControl1, &QTabWidget::currentChanged, this, [this] { SelectMessage(); });
    chkListInput->setCurrentRow(0);
    SelectMessage();
    QWidget *const first = isView ? nullptr : Selected()->focusProxy();
    (first ? first : TabControl1)->setFocus();
}

// Of what was taken back at another desk no message tells.
bool TfrmCommunicationEdit::MatchesCommand(const TZVModuleParamCommand &command)
{
    const bool isShown = TZVSlideFrame::MatchesCommand(command);
    if (isShown)
        ReleaseTakenBack();
    return isShown;
}

bool TfrmCommunicationEdit::LoadMessages()
{
    QList<int> ids;
    for (const QString &id : ids_.split(';'))
        ids << id.toInt();
    for (const IncomingMessage &message : FromRows<IncomingMessage>(Ask(&ICommunication::GetInMessages, ids))) {
        if (message.status == msProcessed && viewState == vsNew)
            MessageDlgDefault(tr("Warning! This message is already imported! "), mtWarning, mbOK);
        if (const auto root = ReadMessage(message)) {
            AddMessage(message, *root);
            continue;
        }
        if (message.status == msUnprocessed)
            RejectOpened(message, tr("Error in XML"), {tr("Its text may tell whose it is and who has sent it.")});
        else
            MessageDlgDefault(tr("Error in XML"), mtError, mbOK);
        if (viewState != vsView)
            continue;
        ShowInvalidXML(message);
        return true;
    }
    return actions_->count();
}

void TfrmCommunicationEdit::AddMessage(const IncomingMessage &message, const ZRKMessage::TXMLZRKMessage &root)
{
    Action *const action = Action::Create(message, root);
    actions_->addWidget(action);
    auto *const item = new QListWidgetItem(chkListInput);
    item->setCheckState(Qt::Unchecked);
    action->OnChange = [this] { DataChanged(); };
    action->OnStatusChange = [=, this] {
        // Its patient may be the wrong one again: what was taken back is only ticked by the user.
        if (!action->message.takenBack)
            item->setCheckState(action->IsReadyToImport() ? Qt::Checked : Qt::Unchecked);
        UpdateView();
    };
    action->Prepare();
    if (message.takenBack && message.status == msUnprocessed)
        action->modified = false;           // closing leaves it as it is
    if (viewState != vsNew || message.status != msUnprocessed || action->GetFaults().isEmpty())
        return;
    RejectOpened(message, tr("Error in body"), WhoseIs(root) + action->GetFaults());
    action->message.status = msRejected;
}

// What was deleted as another patient's waits again, and who was chosen for it does not count any more.
QStringList TfrmCommunicationEdit::ReleaseTakenBack()
{
    QStringList released;
    for (int i = 0; i < actions_->count(); ++i) {
        Action &action = *ActionAt(i);
        const Recordset stored = Stored(action.message);
        if (viewState == vsView)
            action.message.status = stored.Text("Status");          // a page to process it keeps what the user has seen, and "Import" asks
        if (stored.Int("TakenBack") == action.message.takenBack)
            continue;
        released << (action.GetPatientText() + ' ' + action.message.type + ' ' + MomentText(action.message.created)).trimmed();
        action.message.takenBack = stored.Int("TakenBack");
        action.message.status = stored.Text("Status");
        const bool isModified = action.modified;
        action.Propose();
        action.modified = isModified;
        chkListInput->item(i)->setCheckState(Qt::Unchecked);
        chkListInput->setCurrentRow(i);
    }
    ForgetSavedChanges();
    SelectMessage();
    return released;
}

void TfrmCommunicationEdit::RejectOpened(const IncomingMessage &message, const QString &reason, const QStringList &details)
{
    const bool isTold = Data::SetInMessageStatus(message.id, msRejected, reason);
    PostPrivateUpdate(message.id);
    TellRejected(QStringList(reason) + details, isTold);
}

void TfrmCommunicationEdit::ShowInvalidXML(const IncomingMessage &message)
{
    for (const char *button : {"btnReject", "btnSave", "btnProcess"})
        Tool(button)->setVisible(false);
    TabControl1->tabBar()->hide();
    TabControl1->setCurrentWidget(xml_);
    xml_->ShowXML(message.text);
    ShowStatus(tr("Rejected"), imgRejected, false, message.created);
    SetLabelLook(lblStatus, true, false);
}

void TfrmCommunicationEdit::SelectMessage()
{
    Action *const action = Selected();
    if (!action)
        return;
    actions_->setCurrentWidget(action);
    UpdateView();
    const QWidget *const tab = TabControl1->currentWidget();
    SetCanPrint(tab == xml_);
    helpContext = tab == envelope_ ? 112008 : tab == xml_ ? 112009 : tab == log_ ? 112010 : 112011;
    if (tab == envelope_) {
        ShowEnvelope(*action);
    } else if (tab == xml_) {
        xml_->ShowXML(action->message.text);
    } else if (tab == log_) {
        log_->Clear();
        const Recordset entries = std::get<1>(Ask(&ICommunication::GetInMessageInfo, action->message.id));
        log_->ShowLog(entries, [](const Recordset &entry) {
            return QStringList{CreatorName(entry), Data::GetLogEntryText(entry.Text("Code"), entry.Text("Comment"))};
        });
    }
}

void TfrmCommunicationEdit::ShowEnvelope(const Action &action)
{
    using namespace ui;
    using Elements = QList<std::pair<const char *, QString>>;
    const auto value = [](const QByteArray &name, const QString &caption, const QString &text) { return line(caption, TextLabel("lbl" + name, text)); };
    const auto values = [&](QFormLayout *rows, const QByteArray &prefix, const TXMLNode &node, const Elements &elements) {
        for (const auto &[element, caption] : elements)
            AddRow(rows, value(prefix + element, caption, TextOf(node, element)));
        return rows;
    };
    const auto system = [&](const QByteArray &prefix, const QString &eid, const TXMLNode &node) {
        return values(form(value(prefix + "EId", tr("EId:"), eid)), prefix, node,
                      {{"Name", tr("Name:")}, {"Address1", tr("Address1:")}, {"Address2", tr("Address2:")}, {"ZipCode", tr("Zipcode:")},
                       {"City", tr("City:")}, {"Country", tr("Country:")}, {"State", tr("State:")}, {"PhoneNumber", tr("Phonenumber:")},
                       {"FaxNumber", tr("Fax number:")}, {"Email", tr("Email:")}, {"Homepage", tr("Homepage:")}});
    };
    const IncomingMessage &message = action.message;
    const auto envelope = action.root.Envelope();
    qDeleteAll(envelope_->findChildren<QWidget *>(Qt::FindDirectChildrenOnly));
    envelope_->layout()->addWidget(page(
        group(tr("Message"), value("MsgInId", tr("ID:"), message.msgID), value("MsgType", tr("Type:"), message.type),
              value("MsgCreated", tr("Received datetime:"), MomentText(message.created)),
              value("MsgSentDate", tr("Sent datetime:"), MomentText(SentTime(envelope)))),
        SideBySide(group(tr("From system"), system("From", message.fromEID, envelope.FromSystem())),
                   group(tr("To system"), system("To", message.toEID, envelope.ToSystem()))),
        group(tr("Sender"), values(form(), "Sender", action.root.Header().Sender(),
                                   {{"ID", tr("Id:")}, {"Name", tr("Name:")}, {"Title", tr("Title:")}, {"PhoneNumber", tr("Phonenumber:")},
                                    {"MobilePhone", tr("Cellphone:")}, {"Email", tr("Email:")}, {"Pager", tr("Pager:")}}))));
}

void TfrmCommunicationEdit::ShowStatus(const QString &text, int image, bool stressed, DateTime received)
{
    ZVPanelHead1->GetColumn(1)->SetCaption(MomentText(received));
    imgStatus->setPixmap(StatusIcon(image).pixmap(16));
    lblStatus->setText(text);
    SetLabelLook(lblStatus, stressed, stressed);
}

std::pair<QString, int> TfrmCommunicationEdit::StatusOf(const Action &action) const
{
    const QString &status = action.message.status;
    if (status == msProcessed)
        return {tr("Imported"), imgImported};
    if (!Data::IsKnownMessageType(action.message.type))
        return {tr("Unprocessable message type"), imgRejected};
    if (action.IsReadyToImport() && (viewState != vsView || status != msRejected))         // what was rejected can be imported after all, but not from a view
        return {tr("Ready to import"), imgReady};
    return status == msRejected ? std::pair(tr("Rejected"), imgRejected) : std::pair(tr("Needs processing"), imgUnprocessed);
}

void TfrmCommunicationEdit::UpdateView()
{
    for (int i = 0; i < actions_->count(); ++i) {
        QListWidgetItem *const item = chkListInput->item(i);
        item->setText(LineOf(*ActionAt(i)));
        item->setIcon(StatusIcon(StatusOf(*ActionAt(i)).second));
        item->setFont(Apply({.strikeOut = ActionAt(i)->message.status == msRejected}, chkListInput->font()));
    }
    const Action *const action = Selected();
    Tool("btnReject")->setEnabled(action && action->message.status != msProcessed);
    if (!action)
        return;
    const auto [text, image] = StatusOf(*action);
    ShowStatus(text, image, action->message.status == msProcessed, action->message.created);
}

void TfrmCommunicationEdit::DataChanged()
{
    TZVSlideFrame::DataChanged();
    Tool("btnSave")->setEnabled(true);
}

void TfrmCommunicationEdit::Print()
{
    if (TabControl1->currentWidget() == xml_)
        xml_->Print();
}

bool TfrmCommunicationEdit::Save()
{
    TZVSlideFrame::Save();
    if (const QStringList released = ReleaseTakenBack(); !released.isEmpty()) {
        MessageDlgDefault(tr("A colleague has taken back what was imported. Look whose it is before you import it again.") + "\r\n\r\n" + released.join("\r\n"),
                          mtWarning, mbOK);
        return false;
    }
    bool isNoneChosen = true, isAnyWaiting = false;
    std::map<QString, QStringList> waiting;                 // by why they were not filed
    std::exception_ptr lost;
    for (int i = 0; i < actions_->count(); ++i) {
        isAnyWaiting |= ActionAt(i)->modified || ActionAt(i)->message.status == msUnprocessed;
        if (chkListInput->item(i)->checkState() != Qt::Checked || (!ActionAt(i)->IsReadyToImport() && ActionAt(i)->message.status != msUnprocessed))
            continue;
        isNoneChosen = false;
        if (!ActionAt(i)->IsReadyToImport()) {
            waiting[tr("Something is still to be chosen: patient, receiver, casebook or header.")] << chkListInput->item(i)->text();
            continue;
        }
        chkListInput->setCurrentRow(i);         // a question or an error is about the message that is shown
        try {
            Import(*ActionAt(i));
        } catch (const Error &error) {
            if (IsConnectionLost(error)) {
                lost = std::current_exception();
                break;
            }
            waiting[error.Text()] << chkListInput->item(i)->text();
        }
        chkListInput->item(i)->setCheckState(Qt::Unchecked);
    }
    UpdateView();
    QStringList told;
    for (const auto &[reason, messages] : waiting)
        told << messages.join("\r\n") + "\r\n" + reason;
    if (!told.isEmpty())
        MessageDlgDefault(tr("Not imported:") + "\r\n\r\n" + told.join("\r\n\r\n"), mtWarning, mbOK);
    if (lost)
        std::rethrow_exception(lost);
    SelectMessage();
    if (isNoneChosen && isAnyWaiting)
        MessageDlgDefault(tr("Nothing was imported. Tick the message below \"Messages:\" when it is ready to import."), mtInformation, mbOK);
    return ForgetSavedChanges();
}

bool TfrmCommunicationEdit::ForgetSavedChanges()
{
    for (int i = 0; i < actions_->count(); ++i)
        if (ActionAt(i)->modified)
            return false;
    DataSaved();
    return true;
}

void TfrmCommunicationEdit::Import(Action &action)
{
    const QString status = Stored(action.message).Text("Status");
    const QString warning = status == msProcessed ? tr("Warning! This message is already imported! ") + '.'
                                                   : tr("Warning! A colleague has rejected this message.");
    const bool isKnown = status == msUnprocessed || (status == msRejected && action.message.status == msRejected);
    action.message.status = status;
    if (!isKnown && MessageDlgCaption(tr("Import"), warning + "\r\n" + tr("Import anyway ?"), mtConfirmation, mbYes | mbNo, {}, mbNo) != mrYes)
        return;
    const WaitCursor wait;
    const Busy busy(this);
    action.Import();
    PostDataRowUpdated(DataRowID(action.message.id));
    PostAppMessage({.number = amDataRowsChanged, .sender = miAll});     // the patient's casebook may be open
}

void TfrmCommunicationEdit::Reject()
{
    const int index = chkListInput->currentRow();
    Action &action = *ActionAt(index);
    if (!RejectMessage(this, action.message.id, action.GetLogComment()))
        return;
    action.message.status = msRejected;
    action.modified = false;
    chkListInput->item(index)->setCheckState(Qt::Unchecked);        // or the next import would take it along
    ForgetSavedChanges();
    SelectMessage();
    PostPrivateUpdate(action.message.id);
}

#include "moc_communication_edit.cpp"
