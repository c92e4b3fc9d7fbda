#include "modules/communication/mail/mail_edit.h"
#include "core/base/momenttext.h"
#include "core/facade/errors.h"
#include "core/session/ask.h"
#include "frames/casebookcommands.h"
#include "frames/propertydialog.h"
#include "frames/selectusersdialog.h"

namespace {
constexpr char reSender[] = "reSender", reAll[] = "reAll", reForward[] = "reForward";
}

TfrmMailEdit::TfrmMailEdit(QWidget *parent)
    : OfModule(parent, {tr("New message"), tr("Edit message"), tr("View message")}), PageControl1(new QTabWidget), lblFrom(ui::MakeField<QLabel>("lblFrom")),
      lblSendDate(ui::MakeField<QLabel>("lblSendDate")), lblPatient(ui::MakeField<QLabel>("lblPatient")), lbTo(new QListWidget),
      btnReceiver(ui::button("btnReceiver", tr("&Receiver..."))), btnOpenPatient(ui::button("btnOpenPatient", tr("Open")))
{
    using namespace ui;
    using M = MailText;
    helpContext = 107002;
    owner = RowOwner::Anybody;
    SetCanPrint(true);
    PageControl1->setObjectName("PageControl1");
    lbTo->setObjectName("lbTo");
    lbTo->setFixedHeight(3 * fontMetrics().lineSpacing());
    lbTo->setMinimumWidth(int(Wide::Name));
    frmAttatchments1->Tree->setFixedHeight(4 * fontMetrics().lineSpacing());
    frmAttatchments1->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    PageControl1->addTab(page(line(tr("From:"), lblFrom), line(tr("Sent:"), lblSendDate), line(tr("To:"), lbTo, btnReceiver),
                              bind("edtSubject", tr("S&ubject:"), &M::subject, Wide::Page), line(tr("Patient:"), lblPatient, btnOpenPatient),
                              bind("memText", tr("&Text:"), &M::body), line(tr("Linked attachments:"), frmAttatchments1)), tr("Message"));
    PageControl1->addTab(page(group(tr("Priority"), bind("rbPrioHigh", tr("High"), &M::importance, "H"),
                                    bind("rbPrioNormal", tr("Normal"), &M::importance, "N"),
                                    bind("rbPrioLow", tr("Low"), &M::importance, "L")),
                              bind("chkKvitt", tr("Receipt"), &M::returnReceipt), stretch()), tr("Properties"));
    SetForm(PageControl1);
    edtSubject = bind.FieldOf<QLineEdit>(&M::subject);
    memText = bind.FieldOf<QPlainTextEdit>(&M::body);
    memText->installEventFilter(this);

    Tool("btnSave")->setText(tr("Save as draft"));
    AddTool("btnSend", tr("&Send"), "outbox", [this] {
        const QScopedValueRollback sending(sending_, true);
        SaveAndClose();
    }, ttSave, "btnSave");
    for (const auto &[name, caption, icon, mode] : {std::tuple{"btnReplySender", tr("Reply to sender"), "reply", reSender},
                                                    {"btnReplyAll", tr("Reply to &all"), "replyall", reAll},
                                                    {"btnForward", tr("&Forward"), "forwardmail", reForward}})
        AddTool(name, caption, icon, [this, mode] { ReplaceFrame(*this, OpenFrameText(miMail, mcEdit, vsEdit, DataRowID(key.Number()), mode)); });

    on(btnReceiver, &QPushButton::clicked, this, &TfrmMailEdit::btnReceiverClick);
    on(btnOpenPatient, &QPushButton::clicked, this,
       [this] { ExecuteCommand(OpenCaseBookCommand(frmAttatchments1->patientID)); });
    on(lbTo, &QListWidget::itemDoubleClicked, this, [this] { lbToDblClick(); });
}

void TfrmMailEdit::InitFrame()
{
    OfModule::InitFrame();
    if (rows.isEmpty())
        return;
    const QString mode = Command().params.GetItemValue(0);
    (IsView() || mode == reSender || mode == reAll ? static_cast<QWidget *>(memText) : btnReceiver)->setFocus();
    if (!IsNew())
        Module().MarkRead(rows.first());
}

Recordsets TfrmMailEdit::NewRows()
{
    auto [mail, links, receivers] = Ask(&IMail::NewMail);
    mail.Append();
    mail.Set("Owner", FrameData()->user.userID);
    mail.Set("Importance", "N");
    BeginInCaseBook(mail, links);
    return {mail, links, receivers};
}

Recordsets TfrmMailEdit::LoadRows()
{
    const auto [mail, links, receivers] = Ask(&IMail::GetMail, key.Number());
    return {mail, links, receivers};
}

void TfrmMailEdit::ShowRows()
{
    OfModule::ShowRows();
    const Recordset &mail = rows.first();
    lblFrom->setText(TZVMailData::SenderName(mail));
    lblSendDate->setText(MomentText(mail.Date("SendDate")));
    for (Recordset receivers = rows[2]; !receivers.Eof(); receivers.Next())
        AddReceiver(receivers.Get<UserID>("Receiver"));
    edtSubject->setReadOnly(IsView());
    memText->setReadOnly(IsView());
    btnReceiver->setEnabled(!IsView());
    for (QAbstractButton *const property : PageControl1->widget(1)->findChildren<QAbstractButton *>())
        property->setEnabled(!IsView());
    if (const QString mode = Command().params.GetItemValue(0); viewState == vsEdit && (mode == reSender || mode == reAll || mode == reForward))
        BuildReply(mode);
}

void TfrmMailEdit::AddReceiver(UserID user)
{
    for (int i = 0; i < lbTo->count(); ++i)
        if (Receiver(i) == user)
            return;
    if (user)
        (new QListWidgetItem(FrameData()->GetUserByUserID(user).name, lbTo))->setData(Qt::UserRole, user.value);
}

void TfrmMailEdit::SetPatient(PatientID patient)
{
    OfModule::SetPatient(patient);
    btnOpenPatient->setEnabled(bool(patient));
    if (!patient)
        return;
    const TZVPerson person = FrameData()->LoadPerson(patient);
    lblPatient->setText(person.GetCodeNumberText() + " - " + person.name);
}

void TfrmMailEdit::BuildReply(const QString &mode)
{
    const Recordset &mail = rows.first();
    QString head = "\n\n\n" + QString(27, '-') + '\n' + tr("Subject:") + mail.Text("Subject") + '\n';
    if (frmAttatchments1->patientID)
        head += tr("Patient:") + FrameData()->LoadPerson(frmAttatchments1->patientID).name + '\n';
    head += tr("Sender:") + lblFrom->text() + '\n' + tr("Date:") + TZVMailData::WrittenTime(mail.Date("SendDate")) + '\n' + tr("Receiver:");
    for (int i = 0; i < lbTo->count(); ++i)
        head += lbTo->item(i)->text() + ',';
    memText->setPlainText(head + '\n' + mail.Text("Body"));

    setWindowTitle(mode == reSender ? tr("Messages reply to sender") : mode == reAll ? tr("Messages reply to everyone") : tr("Messages forward"));
    lblFrom->clear();
    for (int i = lbTo->count(); i-- > 0;)
        if (mode != reAll || Receiver(i) == FrameData()->user.userID)
            delete lbTo->item(i);
    if (mode != reForward)
        AddReceiver(mail.Get<UserID>("Sender"));
}

// Any key in the text makes a draft ready to be sent.
bool TfrmMailEdit::eventFilter(QObject *object, QEvent *event)
{
    if (object == memText && event->type() == QEvent::KeyRelease && !IsView() && static_cast<QKeyEvent *>(event)->key() != Qt::Key_Escape)
        guarded(this, [this] { DataChanged(); });
    return OfModule::eventFilter(object, event);
}

void TfrmMailEdit::UpdateButtons()
{
    OfModule::UpdateButtons();
    Tool("btnSend")->setEnabled(HasUnsavedChanges() && lbTo->count());
    for (const char *name : {"btnReplySender", "btnReplyAll", "btnForward"})
        Tool(name)->setVisible(IsView() && !IsDraft());
}

void TfrmMailEdit::btnReceiverClick()
{
    QList<std::pair<QString, UserID>> chosen;
    for (int i = 0; i < lbTo->count(); ++i)
        chosen.append({lbTo->item(i)->text(), Receiver(i)});
    TfrmSelectUsers dialog(this);
    dialog.setWindowTitle(tr("Address message"));
    dialog.SetOnlyUserUnits(false);
    dialog.SetSelectMessage(tr("The receiver %s is already in the list"));
    dialog.SetSelectedUsers(chosen);
    if (dialog.ShowModal() == mrOk) {
        lbTo->clear();
        for (const TZVSelectItem &user : dialog.GetSelectedUsers())
            AddReceiver(UserID(user.value));
    }
    edtSubject->setFocus();
    if (!edtSubject->text().isEmpty() || !memText->document()->isEmpty() || frmAttatchments1->Tree->GetNodeCount())
        DataChanged();
    UpdateButtons();
}

void TfrmMailEdit::lbToDblClick()
{
    if (!lbTo->currentItem())
        return;
    const TZVPerson user = FrameData()->GetUserByUserID(Receiver(lbTo->currentRow()));
    TfrmProperty dialog(this);
    dialog.setWindowTitle(tr("User"));
    dialog.SetProperties({tr("Init") + '=' + user.initial, tr("Title") + '=' + user.title, tr("Name") + '=' + user.name});
    dialog.ShowModal();
}

bool TfrmMailEdit::MayBeSaved()
{
    if (!sending_ || (lbTo->count() && !edtSubject->text().isEmpty()))
        return true;
    PageControl1->setCurrentIndex(0);
    return lbTo->count() ? ui::Refuse(edtSubject, tr("Subject missing"), mtInformation) : ui::Refuse(btnReceiver, tr("Receiver missing"), mtInformation);
}

void TfrmMailEdit::WriteRows(Recordsets &copies)
{
    OfModule::WriteRows(copies);
    Recordset &mail = copies[0], &receivers = copies[2];
    mail.Set("SenderAsText", FrameData()->user.name);
    mail.Set("ReceiverAsText", lbTo->count() ? lbTo->item(0)->text() + (lbTo->count() > 1 ? "..." : "") : QString());
    DeleteAllRecords(receivers);
    for (int i = 0; i < lbTo->count(); ++i) {
        receivers.Append();
        receivers.Set("Receiver", Receiver(i));
        receivers.Post();
    }
}

std::optional<RowKey> TfrmMailEdit::StoreRows(const Recordsets &copies)
{
    const auto store = [&](auto operation) {
        Ask(operation, copies[0], copies[1], copies[2]);
        return RowKey();
    };
    if (sending_ || !IsDraft())
        return store(sending_ ? &IMail::SendMail : &IMail::SaveDraft);
    try {
        return store(&IMail::UpdateDraft);
    } catch (const FacadeError &error) {
        if (error.Number() != erNewMailNotSupported)
            throw;
        store(&IMail::SaveDraft);
        MessageDlgDefault(tr("This draft has been sent, changed or deleted since you opened it. What you have written is kept as a draft of its own."),
                          mtInformation, mbOK);
        return RowKey();
    }
}

void TfrmMailEdit::Announce(bool isNew)
{
    if (sending_ && !isNew)
        PostDataRowUpdated(DataRowID(key.Number()));
    else
        PostDataRowNew();
}

void TfrmMailEdit::Print()
{
    Recordsets shown;
    for (const Recordset &read : std::as_const(rows))
        shown << read.Clone();
    if (HasUnsavedChanges())
        WriteRows(shown);
    Module().PrintMails("Mail_Card1", shown.first(), false);
}

void TfrmMailEdit::GetDataRowLinks(TZVDataRowLinkList &links)
{
    links.subject = edtSubject->text();
    links.description = TZVMailData::CopiedText(rows.first(), ui::FieldText(memText));
    AddShownLinks(links, *frmAttatchments1);
}

#include "moc_mail_edit.cpp"
