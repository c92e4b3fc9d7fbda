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
    for (Recordset rows = MessagesOut()->GetSentVersions(FrameData()->ticket, row); !rows.Eof() && sent.state != Sent::thisVersion; rows.Next())
        sent = {rows.Int("Version") == version ? Sent::thisVersion : Sent::formerVersion, rows.Date("MsgCreated")};
    return sent;
}

bool HasLeft(DataRowID row)
{
    Recordset rows = MessagesOut()->GetSentVersions(FrameData()->ticket, row);
    rows.Last();
    return !rows.IsEmpty() && !rows.IsNull("AckRecv");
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
    return WaitsToBeSent(row) || (!MessagesOut()->GetSentVersions(FrameData()->ticket, row).IsEmpty() && !HasLeft(row));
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

bool Outputs::Sends() const
{
    return IsOn(cbSend) && (editor_.IsNew() || editor_.IsEdited() || !IsProposed(cbSend) || OutBox().state != Sent::thisVersion
                             || WaitsToBeSent(header.GetDataRowID()));
}

void Outputs::Queue(DataRowID record)
{
    MessagesOut()->SetToSend(FrameData()->ticket, record, true);
}

bool Outputs::LeavesList() const
{
    return !editor_.IsNew() && cbSend->parent() != &unplaced_ && cbSend->isEnabled() && !cbSend->isChecked() && !IsProposed(cbSend)
           && Pending(header.GetDataRowID()).Bool("MaySend");
}

bool Outputs::AreUnsaved() const
{
    return LeavesList() || std::ranges::any_of(std::array{cbSend, cbPrint}, [this](const QCheckBox *tick) { return IsOn(tick) && !IsProposed(tick); });
}

Sent Outputs::OutBox() const
{
    return header.GetVersion() ? GetSent(header.GetDataRowID(), header.GetVersion()) : Sent();
}

bool Outputs::MayLeaveAgain(const QString &ofThisVersion, const QString &ofFormerVersion, const QString &caption, TMsgDlgButton proposed) const
{
    const Sent::State state = Sends() ? OutBox().state : Sent::never;
    const QString question = state == Sent::never ? QString() : state == Sent::thisVersion ? ofThisVersion : ofFormerVersion;
    return question.isEmpty() || MessageDlgCaption(caption, question, mtConfirmation, mbYes | mbNo, {}, proposed) == mrYes;
}

bool Outputs::CarryOut()
{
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
        MessagesOut()->SetToSend(FrameData()->ticket, header.GetDataRowID(), false);
    }
    if (Prints()) {
        if (!editor_.PrintStored())
            return false;
        Propose(cbPrint, false);
    }
    return true;
}

#include "moc_outputs.cpp"
