#include "frames/outputs.h"
#include "controls/layout.h"
#include "controls/recordheader.h"
#include "core/base/messages.h"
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
    Recordset rows = MessagesOut()->GetSentVersions(FrameData()->ticket, row);
    std::tie(sent.waitsFor, sent.maySend, sent.sentSince) = std::tuple(rows.Get<UserID>("WaitsFor"), rows.Bool("MaySend"), rows.Text("SentSince"));
    std::tie(sent.open, sent.given, sent.refusal) = std::tuple(rows.Text("Open"), rows.Text("Given"), rows.Text("Refusal"));
    std::tie(sent.missing, sent.present, sent.knowsPaper) = std::tuple(rows.Text("Missing"), rows.Text("GivenSo"), rows.Bool("KnowsPaper"));
    sent.former = FormerDrugs(rows);
    for (const auto &[field, entries] : {std::pair("SentEntries", &sent.sentEntries), {"OutdatedEntries", &sent.outdatedEntries}, {"NeededEntries", &sent.neededEntries},
                                          {"ToSend", &sent.toSend}})
        for (const QString &entry : rows.Text(field).split(',', Qt::SkipEmptyParts))
            *entries << DataRowID(entry.toInt());
    if (rows.Bool("CanBePutRight"))
        sent.howItLeaves = Outputs::tr("First type new dosages on the form (\"Edit\"), and delete there what is no longer taken or is in a newer prescription.");
    for (; !rows.Eof(); rows.Next()) {
        sent.isCalledBack = rows.Bool("CalledBack");
        if (!rows.IsNull("AckRecv"))
            sent.lastLeft = rows.Int("MsgOutID");
        sent.mayStillLeave |= rows.Bool("Canceled") && !sent.isCalledBack;
        sent.mayBeHeld |= rows.Bool("MayBeHeld");
        if (sent.isCalledBack || rows.IsNull("Version"))
            continue;
        const Sent::State state = rows.Bool("Canceled") ? Sent::unknown : rows.Int("Version") == version ? Sent::thisVersion : Sent::formerVersion;
        if (state >= sent.state)
            std::tie(sent.state, sent.time, sent.hasLeft) = std::tuple(state, rows.Date("MsgCreated"), !rows.IsNull("AckRecv"));
    }
    return sent;
}

FormerDrugs::FormerDrugs(const Recordset &sent)
{
    for (const auto &[field, drugs] : {std::pair("Former", &there), {"ToBeCorrected", &toBeCorrected}, {"OnPaper", &onPaper}, {"ToTelephone", &toTelephone}})
        *drugs = sent.Text(field).split('\n', Qt::SkipEmptyParts);
}

void FormerDrugs::Add(const FormerDrugs &more)
{
    for (QStringList FormerDrugs::*const list : {&FormerDrugs::there, &FormerDrugs::toBeCorrected, &FormerDrugs::onPaper, &FormerDrugs::toTelephone}) {
        this->*list += more.*list;
        (this->*list).removeDuplicates();
    }
}

QStringList FormerDrugs::Texts() const
{
    QStringList told;
    for (const auto &[drugs, text] : {std::pair(&there, Outputs::tr("Former prescriptions can still be dispensed: %1. A call to the pharmacy can stop that.")),
                                      {&toBeCorrected, Outputs::tr("The pharmacy has %1 until the correction leaves that waits in the outbox.")},
                                      {&toTelephone, Outputs::tr("If the prescription of %1 has been telephoned, the pharmacy goes on with it. A call can stop that.")},
                                      {&onPaper, Outputs::tr("Former prescriptions on paper can still be dispensed: %1.")}})
        if (!drugs->isEmpty())
            told << text.arg(drugs->join(", "));
    return told;
}

QString Sent::GoesOn() const
{
    QStringList there;
    if (state == formerVersion && hasLeft && !mayStillLeave)
        there << Outputs::tr("This version has not been sent.") << Outputs::tr("Previous version has been sent") + '.';
    there << former.Texts();
    if (!missing.isEmpty())
        there << NotPrescribed(missing) << (knowsPaper ? QStringList() : QStringList(Outputs::tr("If it was printed, the paper can still be dispensed.")));
    if (!present.isEmpty())
        there << AlreadyPrescribed(present);
    for (const DataRowID record : toSend)
        there << GetSent(record).WhoSends();
    return there.join("\r\n");
}

QString Sent::Text(const QString &hasBeenSent) const
{
    if (state < formerVersion)
        return {};
    if (state == thisVersion && hasLeft)
        return hasBeenSent;
    return (hasLeft ? Outputs::tr("Previous version has been sent") : Outputs::tr("The message waits in the outbox")) + (hasBeenSent.endsWith('.') ? "." : "");
}

// A new form would give once more what the receiver has by this one.
QString Sent::WhoSends(const QString &first) const
{
    QStringList told{first};
    if (waitsFor && (!open.isEmpty() || (sentSince + given).isEmpty())) {          // else the receiver has got all of it meanwhile
        const QString list = FrameData()->GetUserByUserID(waitsFor).name;
        const bool isClosed = !refusal.isEmpty() || (!sentSince.isEmpty() && sentSince != open), isOwn = waitsFor == FrameData()->user.userID;
        const QString way = lastLeft && !howItLeaves.isEmpty() ? howItLeaves : Outputs::tr("\"New form/Copy\" sends what you tick on the medication list.");
        const QString drugs = lastLeft ? Outputs::tr("%1, as a new version").arg(open) : open;
        told << (open.isEmpty() ? Outputs::tr("What is still to be sent waits on the \"To send\" list of %1.").arg(list)
                 : isClosed && isOwn ? Outputs::tr("You still have to send: %1.").arg(drugs)
                                     : Outputs::tr("Still to be sent, on the \"To send\" list of %1: %2.").arg(list, drugs)) + (isClosed ? ' ' + way : QString());
    }
    if (waitsFor && !given.isEmpty())
        told << AlreadyPrescribed(given);
    told.removeAll(QString());
    return told.join("\r\n");
}

QString Sent::NotPrescribed(const QString &drugs)
{
    return Outputs::tr("No valid prescription of %1 in the present dosage is known.").arg(drugs);
}

// Nobody tells the program of a call.
QString Sent::AlreadyPrescribed(const QString &drugs)
{
    return Outputs::tr("Already prescribed in the present dosage: %1, unless somebody has stopped that since.").arg(drugs);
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
        MessageDlgDefault(sent.Text(hasBeenSent), kind, mbOK);
    return sent;
}

bool Outputs::Sends() const
{
    const auto isDone = [](const Sent &sent) { return sent.state == Sent::thisVersion && !sent.waitsFor; };
    return IsOn(cbSend) && (editor_.IsNew() || editor_.IsEdited() || !IsProposed(cbSend) || !isDone(OutBox()));
}

void Outputs::Queue(DataRowID record) const
{
    MessagesOut()->SetToSend(FrameData()->ticket, record, tr("Not sent yet"));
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
           || MessageDlgCaption(tr("Send"), sent.Text(hasBeenSent) + "\r\n" + tr("Do You wish to continue?"), mtConfirmation, mbYes | mbNo, {}, mbNo) == mrYes;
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
    if (cbSend->isEnabled() && !cbSend->isChecked() && !Prints())
        MessageDlgDefault(tr("This has not been sent."), mtInformation, mbOK);
}

void Outputs::TellWhatIsCalledBack() const
{
    const Sent sent = OutBox();
    QString told;
    if (sent.mayStillLeave)
        told = tr("The message folder does not answer. What still waits is called back as soon as it does, unless it has been sent already: "
                  "look into the outbox later.");
    else if (sent.state == Sent::never && (sent.isCalledBack || !(cbSend->isEnabled() || sent.waitsFor)))
        told = tr("Nothing of this is sent: what still waited is called back.");
    else if (sent.state == Sent::thisVersion && sent.hasLeft && (sent.isCalledBack || sent.lastLeft > told_))
        told = tr("The receiver has got this already. It cannot be called back.");
    if (told = (told + "\r\n" + sent.GoesOn()).trimmed(); !told.isEmpty())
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
        const QueuedSending sending{header.GetDataRowID(), header.GetVersion(), told_, false};
        if (!editor_.SendStored())
            return false;
        Propose(cbSend, false);
    } else if (CallsBack()) {
        MessagesOut()->SetToSend(FrameData()->ticket, header.GetDataRowID(), {});
        PostAppMessage({.number = amNotifyCode, .value = ncOutBoxChanged});
        editor_.PostDataRowUpdated(header.GetDataRowID());              // for the "To send" list
        TellWhatIsCalledBack();
        Propose(cbSend, false);
    } else if (const Sent sent = OutBox(); sent.waitsFor) {
        const QString why = !sent.refusal.isEmpty() ? sent.refusal : sent.state == Sent::thisVersion ? QString() : tr("This version has not been sent.");
        MessageDlgDefault(sent.WhoSends(why), mtInformation, mbOK);
    }
    if (Prints()) {
        if (!editor_.PrintStored())
            return false;
        Propose(cbPrint, false);
    }
    return true;
}

#include "moc_outputs.cpp"
