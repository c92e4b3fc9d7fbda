#include "server/givendrugs.h"

using Giving = Ledger::Giving;

namespace {
struct Texts {
    Q_DECLARE_TR_FUNCTIONS(MessageNetwork)
};

bool IsThere(const Giving &giving)
{
    return giving.state == Ledger::HasCome || giving.state == Ledger::Telephoned || giving.state == Ledger::PerhapsSent;
}

QString DayOf(const Giving &giving)
{
    return giving.given.ToQDate().toString(Qt::ISODate);
}

QString WithMore(const TakenDrug &drug, QStringList more)
{
    more.removeAll({});
    return drug.DisplayName() + (more.isEmpty() ? QString() : " (" + more.join(", ") + ')');
}
}

// The one that was deleted can stand beside another one which says the same.
QString GivenDrugs::AsThere(const Giving &giving) const
{
    const TakenDrug &drug = giving.words;
    return WithMore(drug, {giving.pharmacy, ledger_.IsWithdrawn(giving) ? Texts::tr("deleted, of %1").arg(DayOf(giving)) : QString(),
                           TellWhenNecessary((drug.shortDosage.isEmpty() ? drug.dosage : drug.shortDosage).simplified(),
                                             drug.whenNecessary || SaysWhenNecessary(drug.dosage))});           // which can be long
}

QString GivenDrugs::GivenSo(int drug) const
{
    const Giving *const given = ledger_.GivenSo(drug);
    if (!given)
        return {};
    QStringList more;
    if (given->state == Ledger::ToTelephone)
        more << Texts::tr("still to be telephoned");
    else if (isSeen_(given->record))
        more << DayOf(*given) << (given->state == Ledger::OnPaper ? Texts::tr("on paper") : given->pharmacy);
    return WithMore(given->words, more);
}

QStringList GivenDrugs::GivenAnyway() const
{
    return ledger_.Names(beside_, [&](const Ledger::Line &line) { return ledger_.IsGivenAnyway(line) ? GivenSo(line.drug) : QString(); });
}

const Giving *GivenDrugs::FormerThere(int drug) const
{
    const Ledger::Message *const now = ledger_.Sent(beside_), *const before = now ? ledger_.Sent(beside_, now->id) : nullptr;
    const bool isSentSo = before && now->version == ledger_.records.value(beside_).version;
    const bool isNews = isSentSo && (before->receiver != now->receiver || (before->tells.contains(drug) && !before->tells[drug].isTaken));
    const Giving *const left = ledger_.LastOf(drug, [&](const Giving &each) {
        return isNews && each.record == beside_ && each.state == Ledger::HasCome && !each.hasExpired && each.message->receiver != now->receiver;
    });
    const Giving *const other = ledger_.LastOf(drug, [&](const Giving &each) {
        return IsThere(each) && !each.hasExpired && each.record != beside_ && isSeen_(each.record);
    });
    return left ? left : other && (!other->isTaken || ledger_.IsWithdrawn(*other)) ? other : nullptr;
}

QString GivenDrugs::Former(int drug) const
{
    const Giving *const there = FormerThere(drug);
    return there ? AsThere(*there) : QString();
}

QStringList GivenDrugs::Former() const
{
    QStringList drugs = ledger_.Names(beside_, [&](const Ledger::Line &line) {
        return !line.present.isEmpty() ? Former(line.drug) : QString();         // who has stopped the drug has heard that the pharmacy has it
    });
    for (const Giving &each : ledger_.givings)          // also what it has brought before it was deleted, or before it moved without that
        if (each.record == beside_ && !ledger_.Has(beside_, each.drug)
            && (ledger_.IsWithdrawn(each) ? IsThere(each) && !each.hasExpired : &each == FormerThere(each.drug)))
            drugs << AsThere(each);
    drugs.sort();
    drugs.removeDuplicates();
    return drugs;
}

GivenDrugs::Fate GivenDrugs::FateOf(int drug) const
{
    const auto last = [&](const std::function<bool(const Giving &)> &that) {
        return ledger_.LastOf(drug, [&](const Giving &each) { return each.record != beside_ && isSeen_(each.record) && that(each); });
    };
    const Giving *const former = FormerThere(drug);
    Fate fate{.isToBeCorrected = former && former->correction};
    const Giving *const given = last([](const Giving &each) { return each.state != Ledger::Refused && each.state != Ledger::CalledBack && !each.hasExpired; });
    fate.isGivenOut = given && given->isTaken && given->state != Ledger::Waits && std::ranges::none_of(ledger_.records.keys(), [&](DataRowID id) {
        return id != beside_ && id.value >= given->time.record && ledger_.Has(id, drug) && ledger_.IsToSend(id);
    });
    // What was called back of a record that does not have the drug any more is forgotten.
    const Giving *const newest = last([&](const Giving &each) { return each.state != Ledger::CalledBack || ledger_.Has(each.record, drug); });
    fate.isCalledBack = newest && newest->state == Ledger::CalledBack;
    fate.mayStillLeave = last([](const Giving &each) { return each.state == Ledger::MayStillLeave; });
    const Giving *const present = beside_ ? nullptr : ledger_.GivenSo(drug);
    fate.isOnPaper = !fate.isGivenOut && last([&](const Giving &each) { return each.state == Ledger::OnPaper && !each.hasExpired && &each != present; });
    fate.mayBeTelephoned = last([](const Giving &each) { return each.state == Ledger::ToTelephone && !each.isTaken && !each.hasExpired; });
    return fate;
}

int GivenDrugs::VersionThere(int drug) const
{
    const Giving *const there = ledger_.LastOf(drug, [&](const Giving &each) {
        return each.record == beside_ && each.message && ledger_.Gives(each);
    });
    return there ? there->message->version : 0;
}

std::vector<Giving> GivenDrugs::Others(int drug) const
{
    std::vector<Giving> others;
    for (const Giving &each : ledger_.givings) {
        const bool isTakenOff = each.correction && !each.correction->tells.contains(drug);
        const bool counts = ledger_.Counts(each) || IsThere(each);          // also what was deleted: until somebody calls
        if (each.drug == drug && each.record != beside_ && isSeen_(each.record) && each.isTaken && !each.hasExpired && counts && !isTakenOff)
            others.push_back(each);
    }
    return others;
}

DateTime GivenDrugs::LastGiven(int drug) const
{
    DateTime last;
    for (const Giving &each : Others(drug)) {
        const bool givesWay = each.message && (ledger_.IsAlone(each.record) || !ledger_.IsCorrection(*each.first));
        if (each.state != Ledger::ToTelephone)
            last = std::max(last, givesWay ? each.since : each.given);
    }
    return last;
}

DateTime GivenDrugs::GivenBeside(int drug) const
{
    const Ledger::Message *const sent = ledger_.Last([&](const auto &each) { return each.record == beside_; });
    const bool isToLeave = sent && sent->state != Ledger::HasCome, isGiven = ledger_.LastOf(drug, [&](const Giving &each) { return each.record == beside_; });
    const QList<Ledger::Line> lines = ledger_.records.value(beside_).lines;
    const auto line = std::ranges::find(lines, drug, &Ledger::Line::drug);
    DateTime last;
    for (const Giving &each : isGiven && line != lines.end() ? Others(drug) : std::vector<Giving>())
        if (each.time > Ledger::Time(beside_, line->entry) && !(isToLeave && each.IsNewSince(sent->id, sent->created)))
            last = std::max(last, each.given);
    return last;
}

bool GivenDrugs::IsLater(const Giving &giving, const Ledger::Time &time) const
{
    return giving.record != beside_ && giving.time > time && !ledger_.IsWithdrawn(giving);
}

bool GivenDrugs::IsNeeded(const Ledger::Line &line) const
{
    return !line.present.isEmpty() && !ledger_.LastOf(line.drug, [&](const Giving &each) {
        return IsLater(each, Ledger::Time(beside_, line.entry)) && ledger_.Gives(each);
    });
}

QStringList GivenDrugs::Lost() const
{
    QStringList lost;
    for (const Giving &each : ledger_.givings) {
        const auto isLater = [&](const Giving &other) { return IsLater(other, each.time) && !other.hasExpired && (IsThere(other) || other.state == Ledger::OnPaper); };
        if (each.record == beside_ && IsThere(each) && !each.hasExpired && ledger_.GoesOn(each.drug) && !ledger_.Has(beside_, each.drug) && !ledger_.LastOf(each.drug, isLater))
            lost << each.words.DisplayName();
    }
    lost.removeDuplicates();            // two pharmacies can have it by this one
    return lost;
}

bool GivenDrugs::CanBePutRight() const
{
    const Ledger::Record record = ledger_.records.value(beside_);
    return !record.isAlone && !record.isForTelephone && std::ranges::any_of(record.lines, [&](const Ledger::Line &line) {       // the last one cannot be deleted
        return !ledger_.IsInAnother(line) && (!line.isOutdated || IsNeeded(line));
    });
}
