#include "server/ledger.h"
#include "server/areas/prescriptions/prescriptions.h"

namespace {
struct Texts {
    Q_DECLARE_TR_FUNCTIONS(MessageNetwork)
};
}

const Ledger::Message *Ledger::Last(const std::function<bool(const Message &)> &that) const
{
    const auto found = std::find_if(messages.rbegin(), messages.rend(), that);
    return found == messages.rend() ? nullptr : &*found;
}

const Ledger::Giving *Ledger::LastOf(int drug, const std::function<bool(const Giving &)> &that) const
{
    const auto found = std::find_if(givings.rbegin(), givings.rend(), [&](const Giving &each) { return each.drug == drug && that(each); });
    return found == givings.rend() ? nullptr : &*found;
}

bool Ledger::Has(DataRowID id, int drug) const
{
    const Record record = records.value(id);
    return !record.isDeleted && std::ranges::find(record.lines, drug, &Line::drug) != record.lines.end();
}

DataRowID Ledger::Present(DataRowID id) const
{
    const Record record = records.value(id);
    return record.isAlone && !record.lines[0].present.isEmpty() ? DataRowID(std::ranges::max(record.lines[0].present)) : record.isDeleted ? DataRowID() : id;
}

QStringList Ledger::Names(DataRowID record, const std::function<QString(const Line &line)> &nameOf) const
{
    QStringList names;
    for (const Line &line : records.value(record).lines)
        names << nameOf(line);
    names.removeAll(QString());
    names.sort();
    names.removeDuplicates();
    return names;
}

bool Ledger::IsToSend(DataRowID id) const
{
    return std::ranges::any_of(records.value(id).lines, [&](const Line &line) { return IsOpen(line) && (!HasComeSince(line) || Refusal(id).isEmpty()); });
}

bool Ledger::IsOpen(const Line &line) const
{
    const Record &record = *records.find(line.record);
    return record.isWanted && !line.present.isEmpty() && !IsTold(line, record.after);
}

// What corrects a form takes the place of nothing else, and nothing else takes its place. But a form that says one drug otherwise than the patient takes it cannot
// leave: then what anybody has told as he takes it now is told, also by the form itself long ago, unless it was corrected there since.
bool Ledger::IsTold(const Line &line, int after, AddressID receiver) const
{
    const bool isCorrection = !IsAlone(line.record) && IsThere(line.record, after, receiver);
    const bool cannotLeave = std::ranges::any_of(records.find(line.record)->lines, &Line::isOutdated);
    return LastOf(line.drug, [&](const Giving &each) {
        const bool isLater = each.message ? each.message->id > after : each.time > Time(line.record, line.entry);
        const bool isKnown = cannotLeave && each.isTaken;
        if (!Counts(each))
            return false;
        if (each.record == line.record)
            return isLater || (isCorrection && isKnown && each.SaysLike(line));
        const bool corrects = each.message && IsThere(each.record, after, each.message->receiver, line.drug);
        return isLater && (isKnown || !(isCorrection || corrects));
    });
}

QString Ledger::Refusal(DataRowID id, AddressID receiver) const
{
    if (records.value(id).isForTelephone)
        return Texts::tr("This is a telephone prescription. It is not sent.");
    const QStringList sent = IsAlone(id) ? QStringList() : InAnother(id, receiver);
    QStringList reasons;
    for (const Line &line : records.value(id).lines)
        if (line.isOutdated && (sent.isEmpty() || !IsInAnother(line, receiver)))
            reasons << (!line.present.isEmpty() ? Texts::tr("%1 has another form, strength or dosage now.")
                        : line.isDiscontinued ? Texts::tr("%1 has been discontinued.") : Texts::tr("%1 is no longer on the medication list.")).arg(line.words.DisplayName());
    reasons.removeDuplicates();
    if (!sent.isEmpty())
        reasons << Texts::tr("%1 is already in another prescription. This one is not sent.").arg(sent.join(", "));
    else if (!reasons.isEmpty())
        reasons << Texts::tr("The prescription is not sent.");
    return reasons.join(' ');
}

// The one before the first message that tells a drug of it for this record, or for a later one.
int Ledger::WrittenAfter(DataRowID id) const
{
    const Record record = records.value(id);
    const auto found = std::ranges::find_if(messages, [&](const Message &each) {
        return each.record >= id && std::ranges::any_of(record.lines, [&](const Line &line) { return each.tells.contains(line.drug); });
    });
    return record.isWanted ? record.after : found == messages.end() ? INT_MAX : found->id - 1;
}

bool Ledger::IsInAnother(const Line &line, AddressID receiver) const
{
    const Message *const last = Last([&](const Message &each) { return each.record == line.record && each.Counts(); });
    const bool isCorrection = last && !IsAlone(line.record) && (!receiver || last->receiver == receiver);
    return !isCorrection && IsTold(line, last ? last->id : WrittenAfter(line.record), receiver);
}

QStringList Ledger::InAnother(DataRowID record, AddressID receiver) const
{
    return Names(record, [&](const Line &line) { return IsInAnother(line, receiver) ? line.words.DisplayName() : QString(); });
}

// The clocks of the desks differ: once in a while he is asked in vain, or not.
bool Ledger::HasComeSince(const Line &line) const
{
    const Record &record = *records.find(line.record);
    const Message *const own = Last([&](const Message &each) { return each.record == line.record; });
    const bool isBack = own && !own->Counts();
    return (!own || isBack || record.isWanted) && LastOf(line.drug, [&](const Giving &each) {
        return each.record != line.record && each.isTaken && Counts(each)
            && (isBack ? each.IsNewSince(own->id, own->created) : each.IsNewSince(record.after, record.knowsUntil));
    });
}

QStringList Ledger::HasComeSince(DataRowID record) const
{
    return Names(record, [&](const Line &line) { return HasComeSince(line) ? line.words.DisplayName() : QString(); });
}

QStringList Ledger::StillOpen(DataRowID record) const
{
    const bool isAsked = !HasComeSince(record).isEmpty();       // who says "No" leaves the receiver what he has by this record
    return Names(record, [&](const Line &line) {
        const bool isThere = isAsked && LastOf(line.drug, [&](const Giving &each) {
            return each.record == record && each.SaysLike(line) && Gives(each);
        });
        return IsOpen(line) && !HasComeSince(line) && !isThere ? line.presentName : QString();
    });
}

bool Ledger::Replaces(const Message &next, const Message &former) const
{
    // What corrects a record that the receiver had before replaces that one only, and nothing else replaces it.
    return former.record == next.record
        || (!IsCorrection(former) && std::ranges::any_of(next.tells.keys(), [&](int drug) {
               return former.tells.contains(drug) && !IsThere(next.record, former.id, next.receiver, drug);
           }));
}

bool Ledger::IsGivenByHand(const Message &message) const
{
    return !IsCorrection(message) && std::ranges::any_of(message.tells.keys(), [&](int drug) {
        return LastOf(drug, [&](const Giving &each) { return !each.message && each.time > Time(message.record, message.tells[drug].entry) && Counts(each); });
    });
}

bool Ledger::IsOutdated(const Message &message) const
{
    const auto record = records.find(message.record);          // none: it was sent alone, and has another dosage now
    return record == records.end() || record->version > message.version || std::ranges::any_of(record->lines, [&](const Line &line) {
        return line.isOutdated && !line.present.isEmpty() && !IsTold(line, message.id);
    });
}

bool Ledger::Counts(const Giving &giving) const
{
    return giving.message ? giving.message->Counts() : giving.state == ToTelephone ? IsReadOut(giving) : giving.state != PerhapsSent;
}

bool Ledger::IsThere(DataRowID record, int until, AddressID receiver, int drug) const
{
    return Last([&](const Message &each) {
        return each.record == record && each.id <= until && each.state == HasCome && (!receiver || each.receiver == receiver) && (!drug || each.tells.contains(drug));
    });
}

// Whether a later form counts asks the same of that one. Each asks only for later ones, so it ends.
bool Ledger::IsReadOut(const Giving &form) const
{
    return form.isTaken && !LastOf(form.drug, [&](const Giving &each) {
        return (each.time > form.time || (each.message && each.since > form.since)) && each.record != form.record && each.isTaken && Counts(each);
    });
}
