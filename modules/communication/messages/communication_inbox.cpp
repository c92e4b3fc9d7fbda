#include "modules/communication/messages/communication_inbox.h"
#include "controls/imagelists.h"
#include "core/base/dates.h"
#include "core/base/momenttext.h"
#include "framework/captions.h"

namespace {
using Data = TZVCommunicationData;
constexpr int manyMessages = 30;

int StatusImage(const InboxMessage &message)
{
    return message.status == msRejected ? imgRejected : message.status == msUnprocessed ? imgUnprocessed : message.status == msProcessed ? imgImported : -1;
}
}

QList<Column<InboxMessage>> TfrmCommunicationInbox::Columns()
{
    using M = InboxMessage;
    Column<M> status = Column<M>("Status", tr("Status"), 40, &M::status, [](const M &) { return QString(); })
                           .Images(&ZVImageModule().Communication_Action16, StatusImage);
    status.alignment = 2;
    return {{"Created", tr("Time"), 140, &M::created, [](const M &message) { return MomentText(message.created); }},
            status,
            Column<M>("MsgType", tr("Type"), 140, &M::type, [](const M &message) { return MessageTypeCaption(message.type); }).ByText(),
            {"FromSystemName", tr("From"), 150, &M::from},
            {"ReceiverName", tr("To receiver"), 130, &M::receiver},
            Column<M>("Comment", tr("Comment"), 100, &M::comment, [](const M &message) { return message.comment.simplified(); }).AutoWidth()};
}

TfrmCommunicationInbox::TfrmCommunicationInbox(QWidget *parent)
    : MessageList(parent, tr("Inbox"), Columns(), &InboxMessage::id), chkShowProcessed(ui::MakeField<QCheckBox>("chkShowProcessed", tr("Show processed"))),
      chkShowRejected(ui::MakeField<QCheckBox>("chkShowRejected", tr("Show rejected")))
{
    using namespace ui;
    helpContext = 112001;
    ReloadAlsoOn(amPrivateUpdate);
    AddTool(ttView, [this] { View(); });
    AddTool("btnEdit", tr("Process/Import"), "import", [this] { Process(); }, ttEdit);
    AddTool("btnComment", tr("&Comment..."), "note", WithCurrent([this](const InboxMessage &message) { Comment(message); }), ttEdit);
    AddTool("btnReject", tr("&Reject"), "remove", WithCurrent([this](const InboxMessage &message) { Reject(message); }), ttDelete);
    AddSettingsTool();

    Rows.group = [](const InboxMessage &message) {
        const QString day = DateToDisplayString(false, message.created) + "  " + QLocale().dayName(message.created.ToQDate().dayOfWeek());
        return message.created.Day() == Today() ? day + " - " + tr("Today") : day;
    };
    Rows.look = [](const InboxMessage &message, TZVTreeListRow &row) { row.GetFont().strikeOut = message.status == msRejected; };

    const auto order = [this](int TZVCommunicationSettings::*setting, QButtonGroup &group, const QByteArray &name, const QString &caption) {
        group.addButton(MakeField<QRadioButton>(name + "Descending", tr("Descending")), newestFirst);
        group.addButton(MakeField<QRadioButton>(name + "Ascending", tr("Ascending")), oldestFirst);
        KeepOrder(setting, group);
        return form(line(caption, group.button(newestFirst)), group.button(oldestFirst));
    };
    using S = TZVCommunicationSettings;
    using M = InboxMessage;
    QComboBox *const cmbMessageType = AddFilter("cmbMessageType", [](const M &message) {
        return std::pair(message.type.isEmpty() ? QString() : MessageTypeCaption(message.type), message.type);
    });
    QComboBox *const cmbFromAdress = AddFilter("cmbFromAdress", [](const M &message) { return std::pair(message.from, message.from); });
    for (QCheckBox *const more : {chkShowProcessed, chkShowRejected})
        SetHidesRows(more, false);
    QPushButton *const btnUpdate = button("btnUpdate", tr("Update"));
    ShowSlidePanel(column(
        group(tr("Selection "), line(tr("Message type:"), cmbMessageType), chkShowProcessed, chkShowRejected, line(tr("From adress:"), cmbFromAdress),
              line(tr("From:"), days_.drDateFrom), line(tr("To:"), days_.drDateTo)),
        group(tr("Sort order "), order(&S::inBoxSortDateIndex, dateOrder, "rdoGrDate", tr("Date")),
              order(&S::inBoxSortTimeIndex, timeOrder_, "rdoGrTime", tr("Time"))),
        row(btnUpdate), stretch()));
    on(btnUpdate, &QPushButton::clicked, this, [this] { Refresh(); });
}

std::vector<InboxMessage> TfrmCommunicationInbox::Load()
{
    const WaitCursor wait;
    const QString statuses = msUnprocessed + (chkShowProcessed->isChecked() ? msProcessed : QString()) + (chkShowRejected->isChecked() ? msRejected : QString());
    auto messages = FromRows<InboxMessage>(
        Ask(&ICommunication::GetInbox, days_.drDateFrom->GetDate(), days_.drDateTo->GetDate(), statuses));
    setWindowTitle(WithSilence(tr("Inbox")));
    FilterAndSort(messages);
    for (auto day = messages.begin(); timeOrder_.checkedId() == oldestFirst && day != messages.end();) {
        const auto next = std::find_if(day, messages.end(), [&](const InboxMessage &message) { return message.created.Day() != day->created.Day(); });
        std::reverse(std::exchange(day, next), next);
    }
    return messages;
}

void TfrmCommunicationInbox::UpdateButtons()
{
    ListOf::UpdateButtons();
    if (Current() && Current()->status != msUnprocessed)
        Tool("btnReject")->setEnabled(false);
    const auto isOther = [](const InboxMessage *message) { return !Data::IsProcessableMessageType(message->type); };
    if (const auto ticked = Rows.Checked(); !ticked.empty())
        Tool("btnEdit")->setEnabled(!std::ranges::all_of(ticked, isOther));
    else if (Current() && isOther(Current()))
        Tool("btnEdit")->setEnabled(false);
}

void TfrmCommunicationInbox::Process()
{
    const int ticks = TreeList->GetCheckedCount();
    const QString question = tr("You have selected %d messages,").replace("%d", QString::number(ticks)) + "\r\n"
        + tr("the process time can be very long.") + "\r\n" + tr("Do You wish to continue?");
    if (ticks > manyMessages && MessageDlgCaption(tr("Process"), question, mtWarning, mbYes | mbNo, {}, mbYes) != mrYes)
        return;
    QStringList ids;
    if (!ticks && Current())
        ids << QString::number(Current()->id);
    for (const InboxMessage *const message : Rows.Checked())
        if (message->status != msProcessed && Data::IsKnownMessageType(message->type))
            ids << QString::number(message->id);
    if (ids.isEmpty())
        TreeList->setFocus();
    else
        ExecuteCommand(Data::InMessageCommand(vsNew, ids.join(';')));
    TreeList->UncheckAll();             // the next time it is about others
}

void TfrmCommunicationInbox::Comment(const InboxMessage &message)
{
    if (StoreComment(this, tr("Comment"), message.comment, [&](const QString &comment) { Data::AddInMessageComment(message.id, comment); }))
        Refresh();
}

void TfrmCommunicationInbox::Reject(const InboxMessage &message)
{
    if (message.type.isEmpty())
        return Open(message);       // that rejects it, and tells whose it may be
    if (!RejectMessage(this, message.id, {}))
        return ReloadSoon();
    Refresh();
    PostPrivateUpdate(message.id);
}

#include "moc_communication_inbox.cpp"
