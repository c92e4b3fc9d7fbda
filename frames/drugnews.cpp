#include "frames/drugnews.h"
#include "core/base/msgdialogs.h"
#include "core/session/framedata.h"

namespace {
struct Texts {
    Q_DECLARE_TR_FUNCTIONS(DrugNews)
};

// Several records can bring the same one.
QStringList Each(QStringList texts)
{
    texts.removeAll(QString());
    texts.removeDuplicates();
    return texts;
}

// Nobody tells the program of a call.
QString AlreadyPrescribed(const QString &drugs)
{
    return Texts::tr("Already prescribed in the present dosage: %1, unless somebody has stopped that since.").arg(drugs);
}
}

void DrugNews::AddFormer(const FormerDrugs &more)
{
    for (QStringList FormerDrugs::*const list : {&FormerDrugs::there, &FormerDrugs::toBeCorrected, &FormerDrugs::onPaper, &FormerDrugs::toTelephone})
        former_.*list += more.*list;
}

void DrugNews::AddChanged(DataRowID id, const QString &name)
{
    const SentDrug drug = GetSentDrug(id);
    AddFormer(drug.former);
    const bool isCalledBack = drug.isCalledBack && !drug.mayStillLeave && (drug.former.there + drug.former.toBeCorrected).isEmpty();
    if (drug.mayStillLeave)
        mayStillLeave_ << name;
    if (isCalledBack && !drug.isTaken)  // else he hears whether the patient gets it
        calledBack_ << name;
    if (isCalledBack && !drug.knowsPaper)
        printed_ << name;
    AddPresent(drug);
    AddWaiting(drug);
}

// No list names the drugs of what is canceled or deleted. Whoever is told that they are still to be sent would give them twice unless he knows of the paper, or the call.
void DrugNews::AddUnsent(const Sent &own, bool isDeleted)
{
    if (!isDeleted && own.state == Sent::formerVersion && own.hasLeft && !own.mayStillLeave)
        unsent_ = {Texts::tr("This version has not been sent."), Texts::tr("Previous version has been sent") + '.'};
    AddFormer(own.former);
    for (const Sent::Line &line : isDeleted || (own.isCalledBack && !own.waitsFor) ? own.lines : QList<Sent::Line>()) {
        if (isDeleted && (own.mayStillLeave || own.IsCanceled()))
            (own.mayStillLeave ? mayStillLeave_ : calledBack_) << line.name;
        const SentDrug drug = line.entry ? GetSentDrug(line.entry) : SentDrug();
        AddFormer(drug.former);
        former_.toTelephone << (line.isToTelephone ? line.name : QString());
        printed_ << (line.isOnPaper ? line.name : drug.knowsPaper ? QString() : drug.missing);
        missing_ << drug.missing;
        given_ << drug.givenSo;
        AddWaiting(drug);
    }
}

void DrugNews::WillPrescribe(DataRowID drug, const QString &name, DataRowID record, bool isChanged)
{
    prescribed_ << Drug{drug, name, GetSentDrug(drug, record).isCalledBack, isChanged};
}

// Each takes the prescription with it that still waits, and the other drugs of that are still to be sent.
void DrugNews::AddPrescribed(DataRowID record)
{
    const Sent own = record && !prescribed_.isEmpty() ? GetSent(record) : Sent();
    for (const auto &[id, name, wasCalledBack, isChanged] : std::as_const(prescribed_)) {
        const SentDrug drug = GetSentDrug(id, record ? record : id, isChanged);
        const bool isCalledBack = drug.isCalledBack && !wasCalledBack;
        AddFormer(drug.former);
        if (isChanged)                  // he may give it twice, or not at all
            AddPresent(drug);
        if (drug.mayStillLeave && !own.mayBeHeld)       // else he has heard that the new one waits if the other one has left
            mayStillLeave_ << name;
        if (isCalledBack || drug.mayStillLeave || (record && !own.waitsFor))
            AddWaiting(drug);
        if (isCalledBack && !drug.mayStillLeave && (!drug.toSend.isEmpty() || own.state == Sent::never))        // it was printed, or is to be telephoned
            calledBack_ << name;
    }
}

void DrugNews::AddPresent(const SentDrug &drug)
{
    const bool isPrescribed = drug.mayStillLeave || drug.isCalledBack || !drug.former.IsEmpty() || !drug.givenSo.isEmpty();          // a call can have stopped the last
    missing_ << (drug.knowsPaper && isPrescribed ? drug.missing : QString());
    given_ << drug.givenSo;
}

void DrugNews::AddWaiting(const SentDrug &drug)
{
    for (const Sent &record : drug.toSend)
        if (const QString text = WhoSends(record); !text.isEmpty())
            waits_ << text;
}

QString DrugNews::Text() const
{
    QStringList told = unsent_;
    for (const auto &[drugs, text] :
         {std::pair(&former_.there, Texts::tr("Former prescriptions can still be dispensed: %1. A call to the pharmacy can stop that.")),
          {&former_.toBeCorrected, Texts::tr("The pharmacy has %1 until the correction leaves that waits in the outbox.")},
          {&former_.toTelephone, Texts::tr("If the prescription of %1 has been telephoned, the pharmacy goes on with it. A call can stop that.")},
          {&former_.onPaper, Texts::tr("Former prescriptions on paper can still be dispensed: %1.")},
          {&mayStillLeave_, Texts::tr("The message folder does not answer. The prescription of %1 that waits there is called back as soon as it does, "
                                      "unless it has been sent already: look into the outbox later.")},
          {&calledBack_, Texts::tr("The prescription of %1 that waited does not leave any more.")},
          {&printed_, Texts::tr("If the prescription of %1 was printed, the paper can still be dispensed.")},
          {&missing_, Texts::tr("No valid prescription of %1 in the present dosage is known.")}, {&given_, AlreadyPrescribed("%1")}})
        if (const QString all = Each(*drugs).join(", "); !all.isEmpty())
            told << text.arg(all);
    return Each((told + waits_).join("\r\n").split("\r\n")).join("\r\n");
}

void DrugNews::Show() const
{
    if (const QString text = Text(); !text.isEmpty())
        MessageDlgDefault(text, mtWarning, mbOK);
}

// A new form would give once more what the receiver has by this one.
QString DrugNews::WhoSends(const Sent &sent, const QString &first)
{
    QStringList told{first};
    if (sent.waitsFor && (!sent.open.isEmpty() || (sent.sentSince + sent.given).isEmpty())) {           // else the receiver has got all of it meanwhile
        const QString list = FrameData()->GetUserByUserID(sent.waitsFor).name;
        const bool isClosed = !sent.refusal.isEmpty() || (!sent.sentSince.isEmpty() && sent.sentSince != sent.open), isOwn = sent.waitsFor == FrameData()->user.userID;
        const QString way = sent.lastLeft && sent.canBePutRight ? HowItLeaves() : Texts::tr("\"New form/Copy\" sends what you tick on the medication list.");
        const QString drugs = sent.lastLeft ? Texts::tr("%1, as a new version").arg(sent.open) : sent.open;
        told << (sent.open.isEmpty() ? Texts::tr("What is still to be sent waits on the \"To send\" list of %1.").arg(list)
                 : isClosed && isOwn ? Texts::tr("You still have to send: %1.").arg(drugs)
                                     : Texts::tr("Still to be sent, on the \"To send\" list of %1: %2.").arg(list, drugs)) + (isClosed ? ' ' + way : QString());
    }
    if (sent.waitsFor && !sent.given.isEmpty())
        told << AlreadyPrescribed(sent.given);
    return Each(told).join("\r\n");
}

QString DrugNews::HowItLeaves()
{
    return Texts::tr("First type new dosages on the form (\"Edit\"), and delete there what is no longer taken or is in a newer prescription.");
}
