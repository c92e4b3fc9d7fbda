#include "modules/communication/mail/mail_overview.h"
#include "controls/imagelists.h"
#include "controls/layout.h"
#include "core/base/dates.h"
#include "core/session/colours.h"
#include "frames/storedlinks.h"
#include "framework/storedposform.h"

namespace {
enum { colName, colImportance, colDate, colPatient, colClip, colSubject };

QColor UnreadColor()
{
    return FrameData()->Colors().Div().GetHighLightTextColor();
}
}

QList<Column<ListedMail>> TfrmMailOverView::Columns(bool isMyWork)
{
    using M = ListedMail;
    const auto none = [](const M &) { return QString(); };
    const ImageList *const images = &ImageModule2().Common_Images16;
    return {Column<M>("Name", tr("From/To"), 170, &M::senderText, [](const M &mail) {
                return mail.IsOwn() ? mail.receiverText : mail.sender ? FrameData()->GetUserByUserID(mail.sender).name : mail.senderText;
            }).ByText(),
            Column<M>("Importance", {}, 30, &M::importance,
                      [](const M &mail) { return mail.importance == "H" ? QString("!") : mail.importance == "L" ? tr("-") : QString(); }),
            Column<M>("SendDate", tr("Date"), 90, &M::sendDate, [](const M &mail) { return DateToDisplayString(false, mail.sendDate); }),
            Column<M>("PatientID", {}, 30, &M::patientID, none).Images(images, [](const M &mail) { return mail.patientID ? 0 : -1; }),
            Column<M>("AttachmentCount", {}, 30, &M::attachmentCount, none).Images(images, [](const M &mail) { return mail.attachmentCount ? 1 : -1; }),
            Column<M>("Subject", tr("Subject"), 150, &M::subject, [isMyWork](const M &mail) {
                return isMyWork && mail.patientID ? mail.NumberText() + ' ' + mail.patientName + " - " + mail.subject : mail.subject;
            }).ByText().AutoWidth()};
}

TfrmMailOverView::TfrmMailOverView(QWidget *parent, bool isMyWork)
    : OfModule(parent, tr("Messages"), Columns(isMyWork), &ListedMail::id), chkShowSend(ui::MakeField<QCheckBox>("chkShowSend", tr("Show sent messages"))),
      cmbPatientSelect(MakeFilterBox("cmbPatientSelect")), rdTimeDec(ui::MakeField<QRadioButton>("rdTimeDec", tr("Date descending")))
{
    using namespace ui;
    helpContext = 107001;
    SetCanPrint(true);
    SetMessageFlags(hfAnyParty);
    AddTool(ttNew, [this] { OpenFrame(mcNew, vsNew); });
    AddTool(ttEdit, WithCurrent([this](const ListedMail &mail) { OpenRow(mcEdit, vsEdit, mail); }));
    AddTool(ttView, WithCurrent([this](const ListedMail &mail) { OpenRow(mcView, vsView, mail); }));
    AddTool("btnCopyToFolder", tr("Move to folder.."), "folderopen", [this] { btnCopyToFolderClick(); });
    AddTool(ttDelete, [this] { Delete(); });
    AddSettingsTool();

    TreeList->GetColumn(colImportance)->SetAlignment(2);
    TreeList->GetColumn(colPatient)->SetVisible(isMyWork);
    TreeList->SetOnCopy([this] { ClipboardCopy(); });
    TreeList->SetOnPaste([this] { ClipboardPaste(); });
    Rows.group = [this](const ListedMail &mail) {
        return mail.location == MailLocation::folder ? folderHeadings_.value(mail.folder) : Rows.headings[mail.location == MailLocation::draft].group;
    };
    Rows.look = [](const ListedMail &mail, TZVTreeListRow &row) {
        if (mail.importance == "H")
            row.GetCell(colImportance)->GetFont().color = UnreadColor();
        if (mail.readDate.IsEmpty() && mail.location != MailLocation::draft)
            row.GetFont() = {.color = UnreadColor(), .bold = true};
    };

    SetHidesRows(chkShowSend, false);
    rdTimeDec->setChecked(true);
    ShowSlidePanel(column(group(tr("Selection"), chkShowSend, above(tr("Patient:"), cmbPatientSelect)),
                          group(tr("Sort order"), rdTimeDec, MakeField<QRadioButton>("rdTimeInc", tr("Date ascending"))), stretch()));
    on(cmbPatientSelect, &QComboBox::currentIndexChanged, this, [this] { Reload(); });
    for (QAbstractButton *const button : QList<QAbstractButton *>{chkShowSend, rdTimeDec})
        on(button, &QAbstractButton::toggled, this, [this] { Reload(); });
}

void TfrmMailOverView::InitFrame()
{
    FillPatientFilter(cmbPatientSelect, Module().IsMyWork());
    OfModule::InitFrame();
}

void TfrmMailOverView::Refresh()
{
    Reload();
    Module().CheckNow();
}

// The first message of an empty box stays unread until somebody chooses it: an open preview would mark it as read while nobody is there.
void TfrmMailOverView::Reload()
{
    const QScopedValueRollback arriving(arriving_, !Rows.headings.empty() && !TreeList->HasRecords());         // not when it is opened
    OfModule::Refresh();
    if (arriving_)
        TreeList->SetSelectedRow(0);
}

void TfrmMailOverView::Notify(int message, TModuleID sender, int value)
{
    if (message != amDataRowUpdated || !ShowAsRead(value))
        OfModule::Notify(message, sender, value);
}

// Reading is all that can happen to a received message. False for any other.
bool TfrmMailOverView::ShowAsRead(int id)
{
    for (TZVTreeListRow *row = TreeList->GetRow(0); row; row = row->GetNext())
        if (const ListedMail *const mail = Rows.Get(row); mail && mail->id == id && !mail->IsOwn()) {
            row->GetFont() = {};
            TreeList->SubTreeList->viewport()->update();
            return true;
        }
    return false;
}

std::vector<ListedMail> TfrmMailOverView::Load()
{
    const UserID user = FrameData()->user.userID;
    const bool sent = chkShowSend->isChecked();
    const PatientID patient = Module().IsMyWork() ? PatientID(ChosenNumber(cmbPatientSelect)) : Module().Patient();
    std::vector<ListedMail> mails = FromRows<ListedMail>(Ask(sent ? &IMail::GetSentMails : &IMail::GetReceivedMails, user));
    std::erase_if(mails, [&](const ListedMail &mail) { return (patient || !Module().IsMyWork()) && mail.patientID != patient; });
    std::ranges::stable_sort(mails, {}, &ListedMail::createdDate);
    if (rdTimeDec->isChecked())
        std::ranges::reverse(mails);

    if (sent) {
        Rows.headings = {{tr("Sent messages"), true, true}};
        return mails;
    }
    Rows.headings = {{tr("Inbox"), true, true}, {tr("Draft"), true, true}};
    for (Recordset folders = Ask(&IMail::GetFolders, user); !folders.Eof(); folders.Next()) {
        // A heading is known by its text, and a folder may have any name, or none.
        QString heading = folders.Text("FolderName").simplified();
        while (heading.isEmpty() || std::ranges::count(Rows.headings, heading, &RowHeading::group))
            heading += ' ';
        Rows.headings.push_back({folderHeadings_[folders.Int("FolderID")] = heading});
    }
    return mails;
}

void TfrmMailOverView::Preview(const ListedMail &mail)
{
    if (arriving_)
        return PreView->ClearPreview();
    const bool wasUnread = TreeList->GetFocusedRow()->GetFont().bold;
    Module().FillPreview(*PreView, mail.id);
    if (wasUnread && ShowAsRead(mail.id))
        PostPrivateUpdate(-1);
}

void TfrmMailOverView::UpdateButtons()
{
    OfModule::UpdateButtons();
    Tool("btnCopyToFolder")->setEnabled(Current());
    SetCanCopyLink(Current());
}

void TfrmMailOverView::DeleteRows(const std::vector<ListedMail> &mails)
{
    for (const ListedMail &mail : mails) {
        Ask(&IMail::DeleteMail, mail.id);
        PostDataRowDeleted(DataRowID(mail.id));
    }
}

void TfrmMailOverView::btnCopyToFolderClick()
{
    const std::vector<ListedMail> chosen = ChosenRows();
    TZVStoredPosForm dialog(this, "frmMailFolders");
    dialog.setWindowTitle(tr("Folders"));
    dialog.helpContext = HelpContext(107007);
    auto *const liFolders = new QListWidget;
    liFolders->setObjectName("liFolders");
    dialog.setLayout(ui::column(liFolders, dialog.ButtonRow()));
    Module().FillFolderList(liFolders);
    liFolders->setCurrentRow(0);
    dialog.OKButton()->setEnabled(liFolders->count());
    on(liFolders, &QListWidget::itemSelectionChanged, &dialog, [&] { dialog.OKButton()->setEnabled(!liFolders->selectedItems().isEmpty()); });
    on(liFolders, &QListWidget::itemDoubleClicked, &dialog, [&] { dialog.OKButton()->click(); });
    if (dialog.ShowModal() != mrOk)
        return;
    Recordset moves({{"MailID", FieldType::Integer}, {"FolderID", FieldType::Integer}});
    for (const ListedMail &mail : chosen)
        moves.AddRow({mail.id, liFolders->currentItem()->data(Qt::UserRole).toInt()});
    ChangeRows([&] { Ask(&IMail::MoveToFolder, moves); });
}

// What was received, also while the list shows what was sent. A printout from a casebook is about its patient alone.
void TfrmMailOverView::PrintList()
{
    Recordset mails = Ask(&IMail::GetReceivedMails, FrameData()->user.userID);
    if (!Module().IsMyWork()) {
        mails.SetFilter("PatientID = " + QString::number(Module().Patient().value));
        mails.SetFiltered(true);
    }
    Module().PrintMails("Mail_List1", mails, false);
}

std::optional<bool> TfrmMailOverView::CanPaste()
{
    return TreeList->SubTreeList->hasFocus() ? std::optional(ClipboardHasOwnDataRow()) : std::nullopt;
}

bool TfrmMailOverView::ClipboardHasOwnDataRow() const
{
    return !CopiedLinks().isEmpty();
}

void TfrmMailOverView::ClipboardPaste()
{
    if (ClipboardHasOwnDataRow())
        OpenFrame(mcNew, vsNew, DataRowID(-1), "PasteLink");
}

void TfrmMailOverView::GetDataRowLinks(TZVDataRowLinkList &links)
{
    if (!Current())
        return;
    const auto [mail, linked, receivers] = Ask(&IMail::GetMail, Current()->id);
    links.subject = mail.Text("Subject");
    links.description = TZVMailData::CopiedText(mail, mail.Text("Body"));
    AddStoredLinks(links, mail.Get<PatientID>("PatientID"), linked);
}

void TfrmMailOverView::FillTransferData(const Exchange &records)
{
    if (!Current())
        return;
    auto [mail, linked, receivers] = Ask(&IMail::GetMail, Current()->id);
    for (; !receivers.Eof(); receivers.Next())
        if (const TZVPerson &user = FrameData()->GetUserByUserID(receivers.Get<UserID>("Receiver"))) {
            const auto node = records.Users().Add();
            node.SetID(user.userID.value);
            node.SetName(user.name);
        }
    if (mail.IsNull("PatientID"))
        return;
    records.Party().Patient().SetID(mail.Int("PatientID"));
    for (; !linked.Eof(); linked.Next())
        if (!linked.IsNull("DataRowID")) {
            const auto copied = records.Datarow().Add();
            copied.SetJournalID(linked.Int("JournalTypeID"));
            copied.SetModuleID(linked.Int("ModuleID"));
            copied.SetPatientID(mail.Int("PatientID"));
            copied.SetRowID(linked.Int("DataRowID"));
        }
}

TfrmMailMini::TfrmMailMini(QWidget *parent) : OfModule(parent, tr("Messages")), lblAntMsg(new QLabel), grdData(new TZVMiniStringGrid)
{
    SetMessageFlags(hfAnyParty);
    ReloadAlsoOn(amPrivateUpdate);
    lblAntMsg->setObjectName("lblAntMsg");
    lblAntMsg->setFont(grdData->font());
    lblAntMsg->setIndent(8);
    grdData->setObjectName("grdData");
    grdData->SetColWidths({130, 20, 76, 100});
    grdData->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
    QVBoxLayout *const all = ui::areas(lblAntMsg, grdData);
    all->setStretchFactor(grdData, 1);
    setLayout(all);
}

void TfrmMailMini::Show()
{
    Recordset mails = Ask(&IMail::GetUnreadMails, FrameData()->user.userID, Module().Patient());
    FlushMessageQueue();
    mails.SetSort("CreatedDate DESC");
    lblAntMsg->setText(tr("Unread messages:") + QString::number(mails.RecordCount()));
    layout()->activate();
    const int count = std::min(mails.RecordCount(), grdData->GetVisibleRowCount() + 1);     // one more than fits says that there are more
    grdData->ClearCells();
    grdData->SetRowCount(count);
    for (int row = 0; row < count; ++row, mails.Next()) {
        int column = 0;
        for (const QString &text : {FrameData()->GetUserByUserID(mails.Get<UserID>("Sender")).name, QString(mails.Text("Importance") == "H" ? "!" : ""),
                                    DateToDisplayString(false, mails.Date("SendDate")), mails.Text("Subject")})
            grdData->SetText(column++, row, text);
    }
}

void TfrmMailMini::mouseDoubleClickEvent(QMouseEvent *)
{
    guarded(this, [this] { Activate(); });
}

#include "moc_mail_overview.cpp"
