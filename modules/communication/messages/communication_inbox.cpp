#include "modules/communication/messages/communication_inbox.h"
#include "controls/imagelists.h"
#include "core/base/dates.h"
#include "core/base/momenttext.h"
#include "framework/captions.h"
#include "framework/customsettings.h"
#include "modules/record/sending.h"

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
    : ListOf(parent, tr("Inbox"), Columns(), &InboxMessage::id), cmbMessageType(MakeFilter("cmbMessageType")), cmbFromAdress(MakeFilter("cmbFromAdress")),
      chkShowProcessed(ui::MakeField<QCheckBox>("chkShowProcessed", tr("Show processed"))),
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

    const auto order = [](QButtonGroup &group, const QByteArray &name, const QString &caption) {
        group.addButton(MakeField<QRadioButton>(name + "Descending", tr("Descending")), 0);
        group.addButton(MakeField<QRadioButton>(name + "Ascending", tr("Ascending")), 1);
        group.button(0)->setChecked(true);
        return form(line(caption, group.button(0)), group.button(1));
    };
    QPushButton *const btnUpdate = button("btnUpdate", tr("Update"));
    ShowSlidePanel(column(
        group(tr("Selection "), line(tr("Message type:"), cmbMessageType), chkShowProcessed, chkShowRejected, line(tr("From adress:"), cmbFromAdress),
              line(tr("From:"), days_.drDateFrom), line(tr("To:"), days_.drDateTo)),
        group(tr("Sort order "), order(rdoGrDate, "rdoGrDate", tr("Date")), order(rdoGrTime, "rdoGrTime", tr("Time"))),
        row(btnUpdate), stretch()));
    on(btnUpdate, &QPushButton::clicked, this, [this] { Refresh(); });
}

void TfrmCommunicationInbox::LoadUserSettings(TRegItem *node)
{
    ListOf::LoadUserSettings(node);
    const auto settings = TZVCustomSettings(node).Read<TZVCommunicationSettings>();
    rdoGrDate.button(settings.inBoxSortDateIndex == 1)->setChecked(true);
    rdoGrTime.button(settings.inBoxSortTimeIndex == 1)->setChecked(true);
}

void TfrmCommunicationInbox::SaveUserSettings(TRegItem *node)
{
    ListOf::SaveUserSettings(node);
    auto settings = TZVCustomSettings(node).Read<TZVCommunicationSettings>();
    settings.inBoxSortDateIndex = rdoGrDate.checkedId();
    settings.inBoxSortTimeIndex = rdoGrTime.checkedId();
    TZVCustomSettings(node).Write(settings);
}

std::vector<InboxMessage> TfrmCommunicationInbox::Load()
{
    const WaitCursor wait;
    const QString statuses = msUnprocessed + (chkShowProcessed->isChecked() ? msProcessed : QString()) + (chkShowRejected->isChecked() ? msRejected : QString());
    auto messages = FromRows<InboxMessage>(
        Ask(&ICommunication::GetInbox, days_.drDateFrom->GetDate(), days_.drDateTo->GetDate(), statuses));
    setWindowTitle(WithSilence(tr("Inbox")));
    std::erase_if(messages, [&](const InboxMessage &message) {
        return !PassesFilter(cmbFromAdress, message.from) || !PassesFilter(cmbMessageType, message.type);
    });
    if (rdoGrDate.checkedId() == 0)             // they come oldest first
        std::reverse(messages.begin(), messages.end());
    for (const InboxMessage &message : messages) {
        if (!message.type.isEmpty())
            OfferInFilter(cmbMessageType, MessageTypeCaption(message.type), message.type);
        OfferInFilter(cmbFromAdress, message.from, message.from);
    }
    for (auto day = messages.begin(); rdoGrTime.checkedId() == 1 && day != messages.end();) {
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
    if (Current() && !Data::IsProcessableMessageType(Current()->type))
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
    for (TZVTreeListRow *const row : TreeList->GetCheckedRows()) {
        if (const InboxMessage *const message = Rows.Get(row); message->status != msProcessed && Data::IsKnownMessageType(message->type))
            ids << QString::number(message->id);
        row->SetChecked(false);         // the next time it is about others
    }
    if (ids.isEmpty())
        return TreeList->setFocus();
    ExecuteCommand(Data::InMessageCommand(vsNew, ids.join(';')));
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
