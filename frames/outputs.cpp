#include "frames/outputs.h"
#include "controls/layout.h"
#include "controls/recordheader.h"
#include "core/facade/document.h"
#include "core/facade/drmsgout.h"
#include "frames/editframebase.h"

namespace {
// Each of the objects that send answers for the records of all.
std::shared_ptr<IDRMsgOut> MessagesOut()
{
    return std::dynamic_pointer_cast<IDRMsgOut>(CoDocument::CreateRemote(FrameData()->host));
}
}

Sent GetSent(DataRowID row, int version)
{
    Sent sent;
    for (Recordset rows = MessagesOut()->GetSentVersions(FrameData()->ticket, row); !rows.Eof(); rows.Next()) {
        sent.isCalledBack = rows.Bool("CalledBack");
        if (sent.isCalledBack)
            continue;
        const Sent::State state = rows.Bool("Canceled") ? Sent::unknown : rows.Int("Version") == version ? Sent::thisVersion : Sent::formerVersion;
        if (state >= sent.state)
            std::tie(sent.state, sent.time, sent.hasLeft) = std::tuple(state, rows.Date("MsgCreated"), !rows.IsNull("AckRecv"));
    }
    return sent;
}

QString Sent::Text(const QString &hasBeenSent) const
{
    if (state < formerVersion)
        return {};
    if (state == thisVersion && hasLeft)
        return hasBeenSent;
    return (hasLeft ? Outputs::tr("Previous version has been sent") : Outputs::tr("The message waits in the outbox")) + (hasBeenSent.endsWith('.') ? "." : "");
}

static Recordset Pending(DataRowID row)
{
    return MessagesOut()->GetPendingMessages(FrameData()->ticket, row);
}

bool WaitsToBeSent(DataRowID row)
{
    return !Pending(row).IsEmpty();
}

bool IsLeftToOwner(DataRowID row)
{
    const Recordset waits = Pending(row);
    return !waits.IsEmpty() && !waits.Bool("MaySend");
}

bool IsToLeave(DataRowID row)
{
    const Sent sent = GetSent(row, {});
    return (sent.state >= Sent::formerVersion && !sent.hasLeft) || WaitsToBeSent(row);
}

QString WhoSends(DataRowID row)
{
    const Recordset waits = Pending(row);
    return waits.IsEmpty() ? QString()
                           : Outputs::tr("What is still to be sent waits on the \"To send\" list of %1.").arg(FrameData()->GetUserByUserID(waits.Get<UserID>("OwnerID")).name);
}

Outputs::Outputs(EditFrameBase &editor, TfrmNotatInfo &header, const QString &send, const QString &print)
    : QObject(&editor), cbSend(ui::MakeField<QCheckBox>("cbSend", send)), cbPrint(ui::MakeField<QCheckBox>("cbPrint", print)), header(header),
      editor_(editor)
{
    editor.outputs_ = this;
    for (QCheckBox *const tick : {cbSend, cbPrint}) {
        tick->setParent(&unplaced_);
        on(tick, &QCheckBox::toggled, this, [this, tick] {
            touched_ << tick;
            editor_.OutputsChanged();
        });
    }
}

void Outputs::Propose(QCheckBox *tick, bool on)
{
    tick->setChecked(on);
    touched_.remove(tick);
    editor_.OutputsChanged();
}

void Outputs::ShowStored(const QString &hasBeenSent, TMsgDlgType kind, bool tellsEachChange)
{
    const Sent sent = OutBox();
    const bool isSent = sent.state >= Sent::formerVersion;
    if (cbSend->isEnabled() && !editor_.IsNew() && ((isSent && (tellsEachChange || !sent.hasLeft)) || WaitsToBeSent(header.GetDataRowID())))
        Propose(cbSend, true);
    if (sent.state == Sent::thisVersion)
        MessageDlgDefault(sent.Text(hasBeenSent), kind, mbOK);
}

bool Outputs::Sends() const
{
    return IsOn(cbSend) && (editor_.IsNew() || editor_.IsEdited() || !IsProposed(cbSend) || OutBox().state != Sent::thisVersion
                             || WaitsToBeSent(header.GetDataRowID()));
}

void Outputs::Queue(DataRowID record)
{
    MessagesOut()->SetToSend(FrameData()->ticket, record, tr("Not sent yet"));
}

bool Outputs::IsTakenAway() const
{
    return !editor_.IsNew() && cbSend->parent() != &unplaced_ && cbSend->isEnabled() && !cbSend->isChecked() && !IsProposed(cbSend);
}

bool Outputs::LeavesList() const
{
    return IsTakenAway() && Pending(header.GetDataRowID()).Bool("MaySend");
}

bool Outputs::AreUnsaved() const
{
    return LeavesList() || std::ranges::any_of(std::array{cbSend, cbPrint}, [this](const QCheckBox *tick) { return IsOn(tick) && !IsProposed(tick); });
}

Sent Outputs::OutBox() const
{
    return header.GetVersion() ? GetSent(header.GetDataRowID(), header.GetVersion()) : Sent();
}

bool Outputs::MayLeaveAgain(const QString &ofThisVersion, const QString &ofFormerVersion, bool isTold, const QString &caption, TMsgDlgButton proposed)
{
    const Sent sent = Sends() ? OutBox() : Sent();
    const bool isAsked = sent.state == Sent::formerVersion || (sent.state == Sent::thisVersion && !(isTold && (!sent.hasLeft || !IsProposed(cbSend))));
    const auto agrees = [=](const QString &question) { return MessageDlgCaption(caption, question, mtConfirmation, mbYes | mbNo, {}, proposed) == mrYes; };
    mayFollow_ = {};
    if (sent.state != Sent::never && !sent.hasLeft && !isAsked)
        mayFollow_ = [=] { return agrees(ofFormerVersion); };
    return !isAsked || agrees(sent.state == Sent::thisVersion ? ofThisVersion : ofFormerVersion);
}

bool Outputs::CarryOut()
{
    // The save calls back what still waits, but the network may have been faster.
    if (const auto mayFollow = std::exchange(mayFollow_, {}); mayFollow && Sends() && OutBox().hasLeft && !mayFollow())
        cbSend->setChecked(false);
    const bool sends = Sends();
    for (const QCheckBox *const tick : {cbSend, cbPrint})
        if (tick != cbSend || sends)
            touched_ << tick;           // the user has seen the tick when saving: it is no longer a mere proposal, and an error is reported
    editor_.OutputsChanged();
    if (sends) {
        if (!editor_.SendStored())
            return false;
        Propose(cbSend, false);
    } else if (LeavesList()) {
        MessagesOut()->SetToSend(FrameData()->ticket, header.GetDataRowID(), {});
        const Sent sent = OutBox();
        if (sent.state == Sent::unknown)
            MessageDlgDefault(tr("The message folder does not answer. What still waits is called back as soon as it does, unless it has been sent already: "
                                 "look into the outbox later."), mtWarning, mbOK);
        else if (sent.state == Sent::never && sent.isCalledBack)
            MessageDlgDefault(tr("Nothing of this is sent: what still waited is called back."), mtWarning, mbOK);
    } else if (const QString who = IsTakenAway() ? WhoSends(header.GetDataRowID()) : QString(); !who.isEmpty()) {
        MessageDlgDefault(who, mtInformation, mbOK);
    }
    if (Prints()) {
        if (!editor_.PrintStored())
            return false;
        Propose(cbPrint, false);
    }
    return true;
}

#include "moc_outputs.cpp"
