#include "modules/communication/messages/communication_mini.h"
#include "core/base/dates.h"
#include "core/base/momenttext.h"
#include "core/session/colours.h"
#include "framework/captions.h"
#include "modules/communication/messages/communication_data.h"
#include "modules/communication/messages/communication_pages.h"
#include "modules/record/sending.h"

TfrmCommunicationMini::TfrmCommunicationMini(QWidget *parent, bool isOutbox) : GridMini(parent, isOutbox ? tr("Outbox") : tr("Inbox")), isOutbox_(isOutbox)
{
    ReloadAlsoOn(amPrivateUpdate);
    Events().OnNotifyCode = [this](TModuleID, int code) {
        if (isOutbox_ && code == ncOutBoxChanged)
            ShowSoon();
    };
}

QList<MiniGroup> TfrmCommunicationMini::Load(int)
{
    Recordset rows = Ask(isOutbox_ ? &ICommunication::GetOutboxSummary : &ICommunication::GetInboxSummary);
    setWindowTitle(WithSilence(isOutbox_ ? tr("Outbox") : tr("Inbox")));
    const QString what = isOutbox_ ? tr("Not sent") : tr("Unprocessed:");
    MiniGroup group{.widths = {185, 130}, .rows = {{what + " 0", {}}}, .alignments = {0, 2}};
    if (rows.IsEmpty())
        return {group};
    group.SetFont({.bold = true});
    int total = 0, some = 0;
    DateTime oldest = Now();
    for (; !rows.Eof(); rows.Next()) {
        const int count = rows.Int(isOutbox_ ? "NotSentTotal" : "CountTotal"), part = rows.Int(isOutbox_ ? "NotSentUser" : "CreatedToday");
        total += count;
        some += part;
        oldest = std::min(oldest, rows.Date("FirstCreated"));
        group.rows << QStringList{"  " + MessageTypeCaption(rows.Text("MsgType")) + ':', QString("%1 (%2)").arg(count).arg(part)};
    }
    group.rows[0] = {QString("%1 %2 (%3 %4)").arg(what).arg(total).arg(isOutbox_ ? tr("Mine") : tr("Today:")).arg(some),
                     tr("Oldest:") + ' ' + DateToDisplayString(false, oldest)};
    return {group};
}

TfrmCommunicationMiniToSend::TfrmCommunicationMiniToSend(QWidget *parent) : GridMini(parent, tr("To send"))
{
    SetMessageFlags(hfOthersUpdated | hfOthersNew | hfOthersDeleted | hfAnyParty | hfCaseBookModules);
    ReloadAlsoOn(amPrivateUpdate);
}

void TfrmCommunicationMiniToSend::Notify(int message, TModuleID sender, int value)
{
    if (message == amDataRowsChanged || sender == GetModuleID() || IsSendingModule(GetParty(), sender))
        GridMini::Notify(message, sender, value);
}

QList<MiniGroup> TfrmCommunicationMiniToSend::Load(int)
{
    Recordset rows = Ask(&ICommunication::GetOwnRowsToSend);
    MiniGroup group{.widths = {150, 130}, .rows = {{tr("My records to send:"), QString::number(rows.RecordCount())}}};
    if (!rows.IsEmpty())
        group.Cell(1).font = {.color = FrameData()->Colors().Div().GetHighLightTextColor(), .bold = true};
    rows.SetSort("DataDate DESC");
    group.rows << QStringList{tr("Newest:"), MomentText(rows.Date("DataDate"))};
    rows.Last();
    group.rows << QStringList{tr("Oldest:"), MomentText(rows.Date("DataDate"))};
    return {group};
}

#include "moc_communication_mini.cpp"
