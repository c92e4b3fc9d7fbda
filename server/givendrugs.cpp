#include "server/givendrugs.h"

using Telling = Ledger::Telling;

const Telling *GivenDrugs::FormerThere(int drug) const
{
    const Ledger::Message *const own = ledger_.Last([&](const auto &each) {
        return each.record == beside_ && each.version == ledger_.records.value(beside_).version && each.Counts();
    });
    const Telling *const last = ledger_.LastOf(drug, [&](const Telling &each) {
        const bool isBeside = each.record != beside_ || (own && each.message && each.message->receiver != own->receiver && !each.isTaken);
        const bool isThere = each.state == Ledger::HasCome || each.state == Ledger::Telephoned || each.state == Ledger::FromElsewhere;
        return isThere && isBeside && !each.hasExpired && isSeen_(each.record);
    });
    return last && !last->isTaken ? last : nullptr;
}

QString GivenDrugs::TextOf(const TakenDrug &former)
{
    const QString dosage = TellWhenNecessary((former.shortDosage.isEmpty() ? former.dosage : former.shortDosage).simplified(),
                                             former.whenNecessary || SaysWhenNecessary(former.dosage));
    return former.DisplayName() + (dosage.isEmpty() ? QString() : " (" + dosage + ')');
}

QStringList GivenDrugs::Former() const
{
    return ledger_.Names(beside_, [&](const Ledger::Line &line) {
        const Telling *const former = FormerThere(line.drug);
        return former && !line.present.isEmpty() ? TextOf(former->words) : QString();       // who has stopped the drug has heard that the pharmacy has it
    });
}

GivenDrugs::Fate GivenDrugs::FateOf(int drug) const
{
    const auto last = [&](const std::function<bool(const Telling &)> &that) {
        return ledger_.LastOf(drug, [&](const Telling &each) { return each.record != beside_ && isSeen_(each.record) && that(each); });
    };
    Fate fate;
    if (const Telling *const former = FormerThere(drug))
        fate = {.former = former->words, .isToBeCorrected = bool(former->next)};
    const Telling *const given = last([](const Telling &each) { return each.state != Ledger::Refused && each.state != Ledger::CalledBack && !each.hasExpired; });
    fate.isGivenOut = given && given->isTaken && given->state != Ledger::Waits && std::ranges::none_of(ledger_.records.keys(), [&](DataRowID id) {
        return id != beside_ && id.value >= given->time.givenBy && isSeen_(id) && ledger_.Has(id, drug) && ledger_.IsToSend(id);
    });
    // What was called back of a record that does not have the drug any more is forgotten.
    const Telling *const newest = last([&](const Telling &each) { return each.state != Ledger::CalledBack || ledger_.Has(each.record, drug); });
    fate.isCalledBack = newest && newest->state == Ledger::CalledBack;
    fate.mayStillLeave = last([](const Telling &each) { return each.state == Ledger::MayStillLeave; });
    fate.isOnPaper = !fate.isGivenOut && last([](const Telling &each) { return each.state == Ledger::OnPaper && !each.hasExpired; });
    fate.mayBeTelephoned = last([](const Telling &each) { return each.state == Ledger::ToTelephone && !each.isTaken && !each.hasExpired; });
    return fate;
}

int GivenDrugs::VersionThere(int drug) const
{
    const Telling *const there = ledger_.LastOf(drug, [&](const Telling &each) {
        return each.record == beside_ && each.message && each.isTaken && !each.hasExpired && ledger_.Counts(each);
    });
    return there ? there->message->version : 0;
}

DateTime GivenDrugs::GivenBeside(int drug) const
{
    const auto isOnPaper = [&](const Telling &each) { return each.record == beside_ && each.state == Ledger::OnPaper; };
    if (beside_ && !ledger_.LastOf(drug, isOnPaper) && !ledger_.IsThere(beside_, INT_MAX))
        return {};                      // he is asked when it leaves, also about what has come since a message of it that waits, or came back
    const Ledger::Message *const own = ledger_.Last([&](const auto &each) { return each.record == beside_; });
    const auto isAskedLater = [&](const Telling &each) { return own && own->state != Ledger::HasCome && each.IsNewSince(own->id, own->created); };
    Ledger::Time written(beside_, 0);
    for (const Ledger::Line &line : ledger_.records.value(beside_).lines)
        if (line.drug == drug)
            written = Ledger::Time(beside_, line.entry);
    DateTime last;
    for (const Telling &each : ledger_.tellings) {
        const bool isGiven = each.isTaken && !each.hasExpired && (ledger_.Counts(each) || each.state == Ledger::FromElsewhere) && (!each.next || each.next->tells.contains(drug));
        // A new record takes the place of what waits or is to be telephoned, but not of a correction. One that is written anew takes the place of nothing.
        const bool stays = beside_ || (each.first ? !ledger_.IsAlone(each.record) && ledger_.IsCorrection(*each.first) : each.state != Ledger::ToTelephone);
        if (each.drug == drug && isGiven && each.time > written && !isAskedLater(each) && each.record != beside_ && isSeen_(each.record) && (stays || each.message))
            last = std::max(last, stays ? each.given : each.since);
    }
    return last;
}

bool GivenDrugs::CanBePutRight() const
{
    const Ledger::Record record = ledger_.records.value(beside_);
    return !record.isAlone && !record.isForTelephone && std::ranges::all_of(record.lines, [&](const Ledger::Line &line) {
        const bool canBeTyped = line.isSameDrug && std::ranges::all_of(line.present, [&](int entry) { return isSeen_(DataRowID(entry)); });
        return !line.isOutdated || line.present.isEmpty() || canBeTyped || !GivenBeside(line.drug).IsEmpty();
    });
}
