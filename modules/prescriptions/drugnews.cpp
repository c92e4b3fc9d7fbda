#include "modules/prescriptions/drugnews.h"
#include "core/base/msgdialogs.h"

namespace {
struct Texts {
    Q_DECLARE_TR_FUNCTIONS(MedicationModule)
};
}

void DrugNews::AddChanged(const PrescEntry &drug)
{
    const Recordset sent = module_.GetSentDrug(drug.id);
    const FormerDrugs former(sent);
    former_.Add(former);
    const QString name = drug.DisplayName();
    const bool hasForms = sent.Bool("KnowsPaper"), isTaken = sent.Bool("IsTaken"), mayStillLeave = sent.Bool("MayStillLeave");
    const bool isCalledBack = sent.Bool("CalledBack") && !mayStillLeave && (former.there + former.toBeCorrected).isEmpty();
    if (mayStillLeave)
        mayStillLeave_ << name;
    if (isCalledBack && !isTaken)       // else he hears whether the patient gets it
        calledBack_ << name;
    if (isCalledBack && !hasForms)
        printed_ << name;
    const bool isPrescribed = mayStillLeave || isCalledBack || !former.IsEmpty() || !sent.Text("GivenSo").isEmpty();          // a call can have stopped the last
    if (isPrescribed)
        AddPresent(sent);
    if (isTaken || isPrescribed || !hasForms)           // without a form the former dosage waits again when this one is deleted
        AddWaiting(sent);
}

// Deleting has called back what waited with its drugs. Whoever is told that they are still to be sent would give them twice unless he knows of the paper, or the
// call.
void DrugNews::AddDeleted(const RecordRows &form)
{
    const auto id = form.Get<DataRowID>("DataRowID");
    const Sent own = GetSent(id);
    const QString way = form.Text("DeliveryType");
    const bool wasTelephoned = way == "T" && form.HasField(u"Done") && form.Bool("Done");          // then "former" names what was read out
    former_.Add(own.former);
    for (const PrescFormLine &line : KnownOfRows<PrescFormLine>(form.children[0])) {
        const QString name = line.DisplayName();
        const bool isValid = !line.validPeriod.isValid() || line.validPeriod >= Today().ToQDate();
        if (isValid && way == "P")
            printed_ << name;
        else if (isValid && way == "T" && !(wasTelephoned && line.entry))
            former_.toTelephone << name;
        if (own.mayStillLeave)
            mayStillLeave_ << name;
        else if (own.IsCanceled())
            calledBack_ << name;
        if (!line.entry)
            continue;
        const Recordset sent = module_.GetSentDrug(line.entry, id);
        former_.Add(FormerDrugs(sent));
        AddPresent(sent);
        AddWaiting(sent);
    }
}

// It takes the prescription with it that still waits, and the other drugs of that are still to be sent.
void DrugNews::AddPrescribed(const Drug &drug, DataRowID record, const Sent &own)
{
    const Recordset sent = module_.GetSentDrug(drug.id, record, drug.isChanged);
    const bool mayStillLeave = sent.Bool("MayStillLeave"), isCalledBack = sent.Bool("CalledBack") && !drug.wasCalledBack;
    const FormerDrugs former(sent);
    former_.Add(former);
    if (drug.isChanged && !(former.IsEmpty() && sent.Text("GivenSo").isEmpty()))          // he may give it twice, or not at all
        AddPresent(record ? sent : module_.GetSentDrug(drug.id, drug.id));          // but for what he has just sent
    if (mayStillLeave && !own.mayBeHeld)                // else he has heard that the new one waits if the other one has left
        mayStillLeave_ << drug.DisplayName();
    const qsizetype others = waits_.size();
    if (isCalledBack || mayStillLeave || (record && !own.waitsFor))
        AddWaiting(sent);
    if (isCalledBack && !mayStillLeave && (waits_.size() > others || own.state == Sent::never))         // it was printed, or is to be telephoned
        calledBack_ << drug.DisplayName();
}

void DrugNews::AddPresent(const Recordset &sentDrug)
{
    missing_ << (sentDrug.Bool("KnowsPaper") ? sentDrug.Text("Missing") : QString());
    given_ << sentDrug.Text("GivenSo");
}

void DrugNews::AddWaiting(const Recordset &sentDrug)
{
    for (const QString &record : sentDrug.Text("ToSend").split(',', Qt::SkipEmptyParts))
        if (const QString text = GetSent(DataRowID(record.toInt())).WhoSends(); !text.isEmpty())
            waits_ << text;
}

void DrugNews::Show() const
{
    const auto each = [](QStringList texts) {           // several records can bring the same one
        texts.removeAll(QString());
        texts.removeDuplicates();
        return texts;
    };
    QStringList told = former_.Texts();
    for (const auto &[drugs, text] :
         {std::pair(&mayStillLeave_, Texts::tr("The message folder does not answer. The prescription of %1 that waits there is called back as soon as it does, "
                                               "unless it has been sent already: look into the outbox later.")),
          {&calledBack_, Texts::tr("The prescription of %1 that waited does not leave any more.")},
          {&printed_, Texts::tr("If the prescription of %1 was printed, the paper can still be dispensed.")},
          {&missing_, Sent::NotPrescribed("%1")}, {&given_, Sent::AlreadyPrescribed("%1")}})
        if (const QString all = each(*drugs).join(", "); !all.isEmpty())
            told << text.arg(all);
    const QStringList lines = each((told + waits_).join("\r\n").split("\r\n"));
    if (!lines.isEmpty())
        MessageDlgDefault(lines.join("\r\n"), mtWarning, mbOK);
}
