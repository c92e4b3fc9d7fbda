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
    return record.isWanted && !line.present.isEmpty() && !(record.isAlone && line.isOutdated) && !IsTold(line, record.after);
}

// A form with an outdated line cannot leave. Then a correction, too, tells a drug as the patient takes it now, and so does what the form itself brought before,
// while it still says the same.
bool Ledger::IsTold(const Line &line, int after) const
{
    const Record &record = *records.find(line.record);
    const bool isCorrection = !record.isAlone && IsThere(line.record, after, record.receiver);
    const bool cannotLeave = std::ranges::any_of(record.lines, &Line::isOutdated);
    return LastOf(line.drug, [&](const Giving &each) {
        const bool isLater = each.message ? each.message->id > after : each.time > Time(line.record, line.entry);
        const bool tellsAnyway = cannotLeave && each.isTaken;
        if (!Counts(each))
            return false;
        if (each.record == line.record)
            return isLater || (isCorrection && tellsAnyway && each.SaysLike(line));
        const bool corrects = each.message && IsThere(each.record, after, each.message->receiver, line.drug);
        return isLater && (tellsAnyway || !(isCorrection || corrects));
    });
}

QString Ledger::Refusal(DataRowID id) const
{
    if (records.value(id).isForTelephone)
        return Texts::tr("This is a telephone prescription. It is not sent.");
    const QStringList sent = IsAlone(id) ? QStringList() : InAnother(id);
    QStringList reasons;
    for (const Line &line : records.value(id).lines)
        if (line.isOutdated && (IsAlone(id) || !IsInAnother(line)))
            reasons << (!line.present.isEmpty() ? Texts::tr("%1 has another form, strength or dosage now.")
                        : line.isDiscontinued ? Texts::tr("%1 has been discontinued.") : Texts::tr("%1 is no longer on the medication list.")).arg(line.words.DisplayName());
    reasons.removeDuplicates();
    if (!sent.isEmpty())
        reasons << Texts::tr("%1 is already in another prescription. This one is not sent.").arg(sent.join(", "));
    else if (!reasons.isEmpty())
        reasons << Texts::tr("The prescription is not sent.");
    return reasons.join(' ');
}

int Ledger::WrittenAfter(DataRowID id) const
{
    const Record record = records.value(id);
    const auto found = std::ranges::find_if(messages, [&](const Message &each) {
        return each.record >= id && std::ranges::any_of(record.lines, [&](const Line &line) { return each.tells.contains(line.drug); });
    });
    return record.isWanted ? record.after : found == messages.end() ? INT_MAX : found->id - 1;
}

bool Ledger::IsInAnother(const Line &line) const
{
    const Record &record = *records.find(line.record);
    const Message *const last = Sent(line.record);
    const bool isCorrection = last && !record.isAlone && (!record.receiver || last->receiver == record.receiver);
    return !isCorrection && IsTold(line, last ? last->id : WrittenAfter(line.record));
}

QStringList Ledger::InAnother(DataRowID record) const
{
    return Names(record, [&](const Line &line) { return IsInAnother(line) ? line.words.DisplayName() : QString(); });
}

// Clocks differ: rarely he is asked in vain, or not at all.
bool Ledger::HasComeSince(const Line &line, bool untilTheCall) const
{
    const Record &record = *records.find(line.record);
    const Message *const own = Last([&](const Message &each) { return each.record == line.record; });
    const bool isBack = own && !own->Counts();
    return (!own || isBack || record.isWanted) && LastOf(line.drug, [&](const Giving &each) {
        return each.record != line.record && each.isTaken && (Counts(each) || (untilTheCall && (each.state == HasCome || each.state == Telephoned)))
            && (isBack ? each.IsNewSince(own->id, own->created) : each.IsNewSince(record.after, record.knowsUntil));
    });
}

QStringList Ledger::GivesAgain(DataRowID record) const
{
    return Names(record, [&](const Line &line) { return HasComeSince(line, true) && !IsGiven(line, false) ? line.words.DisplayName() : QString(); });
}

bool Ledger::IsGiven(const Line &line, bool onItsTerms) const
{
    const Record &record = *records.find(line.record);
    return !record.isAlone && LastOf(line.drug, [&](const Giving &each) {
        return each.record == line.record && each.message && (!record.receiver || each.message->receiver == record.receiver)
            && each.amount == line.amount && (!onItsTerms || each.terms == line.terms) && Gives(each);
    });
}

bool Ledger::Replaces(const Message &next, const Message &former) const
{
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
    return !IsWithdrawn(giving)
        && (giving.message ? giving.message->Counts() : giving.state == ToTelephone ? IsReadOut(giving) : giving.state != PerhapsSent);
}

const Ledger::Giving *Ledger::GivenSo(int drug, DataRowID except) const
{
    const auto rank = [](const Giving &each) { return std::pair(each.state != ToTelephone, each.given); };        // what he has goes before a call to be made
    const Giving *last = nullptr;
    for (const Giving &each : givings)
        if (each.drug == drug && each.record != except && Gives(each) && !each.correction && (!last || rank(each) >= rank(*last)))       // a correction is a giving of its own
            last = &each;
    return last;
}

bool Ledger::IsThere(DataRowID record, int until, AddressID receiver, int drug) const
{
    return Last([&](const Message &each) {
        return each.record == record && each.id <= until && each.state == HasCome && (!receiver || each.receiver == receiver) && (!drug || each.tells.contains(drug));
    });
}

// Counts() asks the same of the later forms only, so it ends.
bool Ledger::IsReadOut(const Giving &form) const
{
    return form.isTaken && !LastOf(form.drug, [&](const Giving &each) {
        return (each.time > form.time || (each.message && each.since > form.since)) && each.record != form.record && each.isTaken && Counts(each);
    });
}
