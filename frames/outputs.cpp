#include "frames/outputs.h"
#include "controls/layout.h"
#include "controls/recordheader.h"
#include "core/base/messages.h"
#include "core/facade/document.h"
#include "frames/drugnews.h"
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
    return MessagesOut()->GetSentVersions(FrameData()->ticket, row, version);
}

SentDrug GetSentDrug(DataRowID drug, DataRowID beside, bool isChanged)
{
    return MessagesOut()->GetSentDrug(FrameData()->ticket, drug, beside, isChanged);
}

QString StateText(const Sent &sent, const QString &hasBeenSent)
{
    if (sent.state < Sent::formerVersion)
        return {};
    if (sent.state == Sent::thisVersion && sent.hasLeft)
        return hasBeenSent;
    return (sent.hasLeft ? Outputs::tr("Previous version has been sent") : Outputs::tr("The message waits in the outbox")) + (hasBeenSent.endsWith('.') ? "." : "");
}

Outputs::Outputs(EditFrameBase &editor, TfrmNotatInfo &header, const QString &send, const QString &print)
    : QObject(&editor), cbSend(ui::MakeField<QCheckBox>("cbSend", send)), cbPrint(ui::MakeField<QCheckBox>("cbPrint", print)), header(header),
      editor_(editor)
{
    editor.outputs_ = this;
    for (QCheckBox *const tick : {cbSend, cbPrint}) {
        tick->setParent(&unplaced_);
        // Only a click speaks for the user. What the form ticks or unticks calls back nothing, whatever he has clicked before.
        on(tick, &QCheckBox::toggled, this, [this, tick] { touched_.remove(tick); });
        on(tick, &QCheckBox::clicked, this, [this, tick] {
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

Sent Outputs::ShowStored(const QString &hasBeenSent, TMsgDlgType kind, bool tellsEachChange)
{
    const Sent sent = OutBox();
    if (cbSend->isEnabled() && !editor_.IsNew() && (sent.IsToLeave() || (tellsEachChange && sent.state >= Sent::formerVersion)))
        Propose(cbSend, true);
    told_ = sent.lastLeft;
    if (sent.state == Sent::thisVersion)
        MessageDlgDefault(StateText(sent, hasBeenSent), kind, mbOK);
    return sent;
}

bool Outputs::Sends() const
{
    const auto isDone = [](const Sent &sent) { return sent.state == Sent::thisVersion && !sent.waitsFor; };
    return IsOn(cbSend) && (editor_.IsNew() || editor_.IsEdited() || !IsProposed(cbSend) || !isDone(OutBox()));
}

void Outputs::Queue(DataRowID record, bool isToSend) const
{
    MessagesOut()->SetToSend(FrameData()->ticket, record, isToSend ? tr("Not sent yet") : QString());
    if (isToSend)
        return;
    editor_.PostDataRowUpdated(record);                 // for the lists
    PostAppMessage({.number = amNotifyCode, .value = ncOutBoxChanged});
}

bool Outputs::CallsBack() const
{
    if (!cbSend->isEnabled() || cbSend->isChecked() || IsProposed(cbSend))
        return false;
    const Sent sent = OutBox();
    return sent.maySend && (sent.IsToLeave() || sent.lastLeft > told_);
}

QString Outputs::LeftToDo() const
{
    const auto isWanted = [this](const QCheckBox *tick) { return IsOn(tick) && !IsProposed(tick); };
    QStringList left;
    if (isWanted(cbSend))
        left << tr("sent");
    else if (CallsBack())
        left << tr("called back");
    if (isWanted(cbPrint))
        left << tr("printed");
    return left.join(tr(" or "));
}

Sent Outputs::OutBox() const
{
    return header.GetVersion() ? GetSent(header.GetDataRowID(), header.GetVersion()) : Sent();
}

bool Outputs::MayLeaveAgain(const QString &hasBeenSent, const std::function<bool(const Sent &sent)> &isTold)
{
    if (!Sends())
        return true;
    const Sent sent = OutBox();
    told_ = sent.lastLeft;
    const bool isKnown = sent.state == Sent::thisVersion && (!sent.hasLeft || !IsProposed(cbSend)) && isTold(sent);
    return sent.state < Sent::formerVersion || isKnown
           || MessageDlgCaption(tr("Send"), StateText(sent, hasBeenSent) + "\r\n" + tr("Do You wish to continue?"), mtConfirmation, mbYes | mbNo, {}, mbNo) == mrYes;
}

void Outputs::AskAgain(const QString &ofThisVersion, const QString &resend, const QString &ofUnsent, const std::function<QString(const Sent &sent)> &refusalOf)
{
    if (editor_.IsNew() || !Sends())
        return;
    const Sent sent = OutBox();
    if (sent.state == Sent::formerVersion)
        told_ = sent.lastLeft;
    const bool isThere = sent.state == Sent::thisVersion && sent.hasLeft && editor_.IsAsStored();           // the receiver has all of it
    const QString refusal = refusalOf && !sent.refusal.isEmpty() ? refusalOf(sent) : QString();
    const bool refuses = !refusal.isEmpty();
    if (refuses && !(sent.waitsFor && isThere)) {
        if (!sent.waitsFor)             // else he hears it after the save, with the drugs that are still to be sent
            MessageDlgDefault(refusal, mtWarning, mbOK);
        return Propose(cbSend, false);
    }
    const QString question = sent.state == Sent::thisVersion ? ofThisVersion
                             : sent.state == Sent::formerVersion ? tr("Previous version has been sent.") + "\r\n" + resend
                             : !sent.waitsFor || (editor_.IsAsStored() && sent.sentSince.isEmpty()) ? ofUnsent : QString();
    const bool isWanted = question.isEmpty() || MessageDlgDefault(question, mtConfirmation, mbYes | mbNo) == mrYes;
    if (isWanted && !refuses)
        return;
    Propose(cbSend, false);
    if (!isWanted && isThere)
        touched_ << cbSend;             // so it does not stand on "To send" any more
}

void Outputs::TellIfUnsent() const
{
    if (cbSend->isEnabled() != cbSend->isChecked() && !Prints())
        MessageDlgDefault(tr("This has not been sent."), mtInformation, mbOK);
}

void Outputs::TellWhatIsCalledBack(bool isOnPaper) const
{
    Sent sent = OutBox();
    QString told;
    if (sent.mayStillLeave)
        told = tr("The message folder does not answer. What still waits is called back as soon as it does, unless it has been sent already: "
                  "look into the outbox later.");
    else if (sent.state == Sent::never && (sent.isCalledBack || !(cbSend->isEnabled() || sent.waitsFor)))
        told = tr("Nothing of this is sent: what still waited is called back.");
    else if (sent.state == Sent::thisVersion && sent.hasLeft && (sent.isCalledBack || sent.lastLeft > told_))
        told = tr("The receiver has got this already. It cannot be called back.");
    if (isOnPaper)
        sent.lines.clear();             // whoever reads that nothing is prescribed would send it again
    DrugNews news;
    news.AddUnsent(sent);
    if (told = (told + "\r\n" + news.Text()).trimmed(); !told.isEmpty())
        MessageDlgDefault(told, mtWarning, mbOK);
}

bool Outputs::CarryOut()
{
    const bool sends = Sends();
    for (const QCheckBox *const tick : {cbSend, cbPrint})
        if (tick != cbSend || sends)
            touched_ << tick;           // the user has seen the tick when saving: it is no longer a mere proposal, and an error is reported
    editor_.OutputsChanged();
    if (sends) {
        const QueuedSending sending{header.GetDataRowID(), header.GetVersion(), told_, false, again};
        if (!editor_.SendStored())
            return false;
        Propose(cbSend, false);
    } else if (CallsBack()) {
        Queue(header.GetDataRowID(), false);
        TellWhatIsCalledBack();
        Propose(cbSend, false);
    } else if (const Sent sent = OutBox(); sent.waitsFor && (sent.lines.isEmpty() || !Prints())) {         // a drug is given by its paper
        const QString why = !sent.refusal.isEmpty() ? sent.refusal : sent.state == Sent::thisVersion ? QString() : tr("This version has not been sent.");
        MessageDlgDefault(DrugNews::WhoSends(sent, why), mtInformation, mbOK);
    }
    if (Prints()) {
        if (!editor_.PrintStored())
            return false;
        Propose(cbPrint, false);
    }
    return true;
}

#include "moc_outputs.cpp"
