#include "modules/communication/mail/mail_data.h"
#include "controls/imagelists.h"
#include "controls/modulebar.h"
#include "controls/sethead.h"
#include "core/base/dates.h"
#include "core/session/ask.h"
#include "framework/macrocommand.h"
#include "framework/modulesettings.h"
#include "modules/communication/mail/mail_edit.h"
#include "modules/communication/mail/mail_notify.h"
#include "modules/communication/mail/mail_overview.h"
#include "modules/communication/mail/mail_settings.h"
#include "modules/record/previews.h"
#include "shell/printing/reportmanager.h"

TZVMailData::TZVMailData(QObject *container) : PersonalModule(container, module, ngCommunication, mcaCommunication)
{
    SetCaption(tr("Message"));
    SetImage(Icon("mail"));
    SetMessageFlags(hfAnyParty);        // the mailbox is the user's, wherever he reads it
    newAction = AddAction("act0FNewMail", "catNew", tr("Message"), tr("New message"), Icon("mail", "newoverlay"), [this] { OpenFrame(mcNew, vsNew); });
    viewAction = AddAction("act0FViewMail", "catOverView", tr("Messages"), tr("Messages overview"), Icon("mail"), [this] { OpenFrame(mcOverView); });
    AddAction("act4CSendTo_Mail", {}, tr("New message"), {}, Icon("mail"), [this] { OpenFrame(mcNew, vsNew, DataRowID(-1), SentLinks()); });
}

bool TZVMailData::HasUnreadMail() const
{
    return Ask(&IMail::GetUnreadCount, FrameData()->user.userID, Patient()) > 0;
}

void TZVMailData::MarkRead(const Recordset &mail)
{
    if (mail.IsEmpty() || !mail.IsNull("ReadDate"))
        return;
    Ask(&IMail::MarkRead, mail.Int("MailID"), tr("Receipt:") + mail.Text("Subject"), tr("Read:") + WrittenTime(Now()) + "\r\n" + mail.Text("Body"));
    ShowUnread(HasUnreadMail());
    PostDataRowUpdated(mail.Get<DataRowID>("MailID"));
}

QString TZVMailData::SenderName(const Recordset &mail)
{
    return mail.IsNull("Sender") ? mail.Text("SenderAsText") : FrameData()->GetUserByUserID(mail.Get<UserID>("Sender")).name;
}

QString TZVMailData::WrittenTime(DateTime time)
{
    return time.IsEmpty() ? QString() : DateTimeToXMLDate(time) + ' ' + TimeToShortString(time);
}

QString TZVMailData::CopiedText(const Recordset &mail, const QString &body)
{
    return tr("Messages from:") + SenderName(mail) + " - " + WrittenTime(mail.Date("SendDate")) + "\r\n" + body;
}

void TZVMailData::FillPreview(TfrmPreViewRich &preview, int id)
{
    const WaitCursor wait;
    const auto [mail, links, receivers] = Ask(&IMail::GetMail, id);
    if (mail.IsEmpty())
        return preview.ClearPreview();
    {
        preview.BeginUpdate();
        const auto end = qScopeGuard([&] { preview.EndUpdate(); });
        SetHead(*preview.Head, Icon("mail"), {tr("Message"), DateToDisplayString(false, mail.Date("SendDate")),
                                              FrameData()->GetUserByUserID(mail.Get<UserID>("Owner")).initial});
        preview.AddTextRow(tr("Headline:"), mail.Text("Subject"));
        preview.AddTextRow(tr("Text:"), mail.Text("Body"));
        if (const auto patient = mail.Get<PatientID>("PatientID"); patient && IsMyWork())
            AddPersonLine(preview, patient, true);
        AddAttachmentLinks(preview, ImageModule2().Common_Images16.Get(1), links, GetParty()->GetModules(), true, mail);
    }
    MarkRead(mail);
}

bool TZVMailData::PrintMails(const QString &reportName, Recordset mails, bool direct) const
{
    const QStringList copied{"Subject", "Body", "ReturnReceipt", "SendDate", "ReadDate", "SenderAsText", "ReceiverAsText"};
    Recordset printed;
    for (const char *name : {"Owner", "PatientName", "PatientID"})
        printed.AddField({name, FieldType::String, 50});
    CopyFieldDefs(printed, mails, copied);
    std::map<PatientID, TZVPerson> patients;
    for (mails.First(); !mails.Eof(); mails.Next()) {
        printed.Append();
        CopyFieldValues(printed, mails, copied);
        printed.Set("Owner", FrameData()->GetUserByUserID(mails.Get<UserID>("Owner")).name);
        if (const auto id = mails.Get<PatientID>("PatientID")) {
            TZVPerson &patient = patients[id];
            if (!patient)
                patient = FrameData()->LoadPerson(id);
            printed.Set("PatientName", patient.name);
            printed.Set("PatientID", patient.GetCodeNumberText());
        }
        printed.Post();
    }
    printed.First();
    TZVReportManager manager(GetParty(), reportName);
    manager.AddMainDataSet("Message", printed);
    manager.SetDirectPrint(direct);
    manager.SetKeepLastReport(reportName == "Mail_Card1");
    return manager.Execute();
}

void TZVMailData::FillFolderList(QListWidget *list) const
{
    Recordset folders = Ask(&IMail::GetFolders, FrameData()->user.userID);
    list->clear();
    for (; !folders.Eof(); folders.Next())
        (new QListWidgetItem(folders.Text("FolderName"), list))->setData(Qt::UserRole, folders.Int("FolderID"));
}

QWidget *TZVMailData::CreateFrame(QWidget *parent, const TZVOpenModuleCommand &command, QObject *)
{
    switch (command.GetFrameKind()) {
    case mcMini: return new TfrmMailMini(parent);
    case mcSettings: return new TZVMailSettingsFrame(parent);
    case mcOverView: return new TfrmMailOverView(parent, IsMyWork());
    case mcNew: case mcEdit: case mcView: return new TfrmMailEdit(parent);
    default: return nullptr;
    }
}

void TZVMailData::AttachModuleBar(TZVImageViewList *bar)
{
    TZVdaModule::AttachModuleBar(bar);
    if (!bar)
        return;
    bar->AddActionButton(GetModuleID(), true, viewAction);          // when it cannot be read now, there may be some
    ShowUnread(HasUnreadMail());
}

void TZVMailData::ShowUnread(bool on)
{
    if (ModuleBar())
        ModuleBar()->SetButtonVisible(GetModuleID(), on);
}

void TZVMailData::Notify(int message, TModuleID, int)
{
    if (message == amDataRowNew || message == amDataRowUpdated || message == amDataRowDeleted || message == amDataRowsChanged)
        ShowUnread(HasUnreadMail());
}

void TZVMailData::TimerTick()
{
    if (++tickCount_ >= ModuleSettings(miMail).Read<TZVMailSettings>().interval)
        CheckNow();
}

void TZVMailData::CheckNow()
{
    tickCount_ = 0;
    Recordset mails = Ask(&IMail::GetNewMails, 0);
    if (mails.IsEmpty())
        return;
    PostDataRowNew();               // the server announces a message once, to whichever container asks first: so the others hear of it
    ShowUnread(HasUnreadMail());
    const auto settings = ModuleSettings(miMail).Read<TZVMailSettings>();
    if (settings.soundOn)
        PlaySoundAlias(settings.soundAlias);
    bool isWorthTelling = false;
    for (; !mails.Eof(); mails.Next())
        isWorthTelling |= !mails.Text("Importance").isEmpty() && settings.GetImportanceFilter().contains(mails.Text("Importance"));
    auto *const myWork = static_cast<TZVMailData *>(FrameData()->FindModule(miMail, true));        // this casebook may be closed by then
    if (isWorthTelling && myWork)
        InPauseOfWriting(myWork, [=] { myWork->TellOfNewMail(); });
}

void TZVMailData::TellOfNewMail()
{
    QWidget *const window = QApplication::activeWindow();
    if (!window || window->isMinimized())
        return FrameData()->ShowNotification(tr("You have new message!"));
    if (qobject_cast<TfrmNotifyPopUp *>(QApplication::activeModalWidget()))
        return;
    // It has no owner, because the dialog in front may close by itself meanwhile.
    if (TfrmNotifyPopUp(nullptr, !QApplication::activeModalWidget()).ShowModal() != mrYes)
        return;
    ExecuteCommand(TZVMacroCommand({myWork, PatientID(0)}, TZVOpenModuleCommand(OpenFrameText(miMail, mcOverView))).GetText());
}

#include "moc_mail_data.cpp"
