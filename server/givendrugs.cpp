#include "server/givendrugs.h"
#include "server/areas/prescriptions/prescriptions.h"

using Giving = Ledger::Giving;

namespace {
struct Texts {
    Q_DECLARE_TR_FUNCTIONS(MessageNetwork)
};

bool IsThere(const Giving &giving)
{
    return giving.state == Ledger::HasCome || giving.state == Ledger::Telephoned || giving.state == Ledger::PerhapsSent;
}

// By a message that waits. It can also say the drug as before, when that is not what it corrects.
bool IsToBeCorrected(const Giving &giving)
{
    return giving.correction && (!giving.correction->tells.contains(giving.drug) || giving.correction->tells[giving.drug].isTaken);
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

QSet<DataRowID> GivenDrugs::SeenBy(Call &call, const Ledger &ledger, DataRowID beside)
{
    QSet<DataRowID> given, seen;
    for (const Giving &each : ledger.givings)
        if (each.record != beside && !each.words.name.isEmpty())           // else it is no drug
            given << each.record;
    for (const Ledger::Record &record : ledger.records)
        for (const Ledger::Line &line : record.lines)
            if (line.isOutdated && !line.present.isEmpty())
                given << DataRowID(line.present.last());
    if (given.isEmpty())
        return {};
    SqlValues values{SqlValue::List(given.values())};
    const QString visible = DataRows(call).Visible({}, values);
    for (Recordset rows = call.store.Read("SELECT r.DataRowID FROM DataRow r WHERE r.DataRowID IN ? AND " + visible, values); !rows.Eof(); rows.Next())
        seen << rows.Get<DataRowID>(0);
    return seen;
}

QString GivenDrugs::AsThere(const Giving &giving, const QString &when) const
{
    const TakenDrug &drug = giving.words;
    return WithMore(drug, {when, giving.state == Ledger::OnPaper ? QString() : giving.pharmacy, ledger_.IsWithdrawn(giving) ? Texts::tr("deleted") : QString(),
                           TellWhenNecessary((drug.shortDosage.isEmpty() ? drug.dosage : drug.shortDosage).simplified(),
                                             drug.whenNecessary || SaysWhenNecessary(drug.dosage))});           // which can be long
}

QString GivenDrugs::GivenSo(int drug, DataRowID except) const
{
    const Giving *given = ledger_.GivenSo(drug, except);
    if (!given)
        for (const Giving &each : ledger_.formerPapers)         // he may take it again as before
            if (each.drug == drug && each.record != except && each.isTaken && !each.hasExpired)
                given = &each;
    if (!given)
        return {};
    if (!Sees(given->record))
        return given->words.name;       // the strength can be news as well
    if (given->state == Ledger::ToTelephone)
        return WithMore(given->words, {Texts::tr("still to be telephoned")});
    // Whoever corrects a form need not print it, and nothing tells that.
    const bool isCorrected = std::ranges::any_of(ledger_.formerPapers, [&](const Giving &each) {
        return &each != given && each.record == given->record && each.drug == drug && each.given <= given->given;
    });
    const QString paper = isCorrected ? Texts::tr("on paper, if that was printed") : Texts::tr("on paper");
    return WithMore(given->words, {DayOf(*given), given->state == Ledger::OnPaper ? paper : given->pharmacy});
}

QStringList GivenDrugs::StillOpen() const
{
    return ledger_.Names(beside_, [&](const Ledger::Line &line) {
        if (!ledger_.IsStillOpen(line))
            return QString();
        if (!line.isOutdated)
            return line.words.DisplayName();
        return Sees(DataRowID(line.present.last())) ? line.now.DisplayName() : line.now.name;       // another unit can have changed the strength in private
    });
}

QStringList GivenDrugs::GivenAnyway() const
{
    return ledger_.Names(beside_, [&](const Ledger::Line &line) { return ledger_.IsGivenAnyway(line) ? GivenSo(line.drug) : QString(); });
}

// Whoever corrects something else has read of what was there when an earlier version was sent.
bool GivenDrugs::HasBeenTold(const Giving &other) const
{
    return ledger_.Last([&](const Ledger::Message &each) {
        return each.record == beside_ && each.version < ledger_.records.value(beside_).version && each.state == Ledger::HasCome && each.created >= other.given
            && each.tells.value(other.drug).isTaken;
    });
}

bool GivenDrugs::IsFormer(const Giving &giving, bool isChanged) const
{
    const auto isGiven = [&](const Giving &each) { return (IsThere(each) || each.state == Ledger::OnPaper) && !each.hasExpired && Sees(each.record); };
    const auto isOver = [&](const Giving &each) { return !each.isTaken || ledger_.IsWithdrawn(each); };
    if (!isGiven(giving))
        return false;
    if (giving.record != beside_) {
        const Giving *const last = ledger_.LastOf(giving.drug, [&](const Giving &each) { return each.record != beside_ && isGiven(each); });
        const bool hasRead = !isOver(*last) || HasBeenTold(*last);
        return isOver(giving) && (isChanged || !hasRead);
    }
    const Ledger::Message *const now = ledger_.Sent(beside_), *const before = now ? ledger_.Sent(beside_, now->id) : nullptr;
    const bool isNews = before && now->version == ledger_.records.value(beside_).version
                        && (before->receiver != now->receiver || (before->tells.contains(giving.drug) && !before->tells[giving.drug].isTaken));
    return ledger_.IsWithdrawn(giving) || (isNews ? giving.message && giving.message->receiver != now->receiver : !giving.isTaken && !giving.correction);
}

// Somebody may have read it out before the record took its place. Who renews that has read so.
bool GivenDrugs::MayBeTelephoned(const Giving &giving, bool isChanged) const
{
    const auto next = std::ranges::find_if(ledger_.givings, [&](const Giving &each) {
        return each.drug == giving.drug && each.record != giving.record && each.time > giving.time && each.isTaken
            && (each.state == Ledger::ToTelephone || ledger_.Counts(each));
    });
    const bool isReplaced = next != ledger_.givings.end(), isByThis = isReplaced && next->record == beside_;
    const bool isNews = isReplaced && !isChanged ? isByThis && !HasBeenTold(giving) : isByThis || !giving.isTaken;
    return giving.state == Ledger::ToTelephone && !giving.hasExpired && giving.record != beside_ && isNews && Sees(giving.record);
}

FormerDrugs GivenDrugs::FormerOf(const std::function<bool(const Giving &)> &that, bool isChanged) const
{
    std::vector<Giving> all;
    std::ranges::copy_if(ledger_.givings, std::back_inserter(all), [&](const Giving &each) {
        return that(each) && (IsFormer(each, isChanged) || MayBeTelephoned(each, isChanged));
    });
    std::ranges::copy_if(ledger_.formerPapers, std::back_inserter(all), [&](const Giving &each) {
        return isChanged && that(each) && !each.isTaken && !each.hasExpired && Sees(each.record);
    });
    std::erase_if(all, [](const Giving &each) { return each.words.name.isEmpty(); });             // a record of another kind
    std::ranges::stable_sort(all, {}, [](const Giving &each) { return each.words.DisplayName(); });
    std::ranges::stable_sort(all, std::greater(), [](const Giving &each) { return std::pair(DayOf(each), each.time); });
    FormerDrugs former;
    for (const Giving &each : all) {
        QStringList &drugs = each.state == Ledger::ToTelephone ? former.toTelephone : each.state == Ledger::OnPaper ? former.onPaper
                             : IsToBeCorrected(each) ? former.toBeCorrected : former.there;
        QString text = AsThere(each, DayOf(each));
        if (drugs.contains(text))       // who calls for one would leave the other
            text = AsThere(each, each.given.ToQDateTime().toString("yyyy-MM-dd hh:mm"));
        if (!drugs.contains(text))
            drugs << text;
    }
    return former;
}

FormerDrugs GivenDrugs::FormerOfAll() const
{
    const QList<Ledger::Line> lines = ledger_.records.value(beside_).lines;
    return FormerOf([&](const Giving &each) {           // who has stopped the drug has heard that the pharmacy has it
        const bool isTaken = std::ranges::any_of(lines, [&](const Ledger::Line &line) { return line.drug == each.drug && !line.present.isEmpty(); });
        return isTaken || (each.record == beside_ && !ledger_.Has(beside_, each.drug));
    }, false);
}

SentDrug GivenDrugs::FateOf(int drug, bool isChanged) const
{
    const auto last = [&](const std::function<bool(const Giving &)> &that) {
        return ledger_.LastOf(drug, [&](const Giving &each) { return each.record != beside_ && Sees(each.record) && that(each); });
    };
    SentDrug fate{FormerOf([&](const Giving &each) { return each.drug == drug; }, isChanged)};
    // What was called back of a record that does not have the drug any more is forgotten.
    const Giving *const newest = last([&](const Giving &each) { return each.state != Ledger::CalledBack || ledger_.Has(each.record, drug); });
    fate.isCalledBack = newest && newest->state == Ledger::CalledBack;
    fate.mayStillLeave = last([](const Giving &each) { return each.state == Ledger::MayStillLeave; });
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
    const auto isOther = [&](const Giving &each) { return each.drug == drug && each.record != beside_ && Sees(each.record) && each.isTaken && !each.hasExpired; };
    std::vector<Giving> others;
    std::ranges::copy_if(ledger_.givings, std::back_inserter(others), [&](const Giving &each) {
        const bool isTakenOff = each.correction && !each.correction->tells.contains(drug);
        return isOther(each) && !isTakenOff && (ledger_.Counts(each) || IsThere(each));           // also what was deleted: until somebody calls
    });
    std::ranges::copy_if(ledger_.formerPapers, std::back_inserter(others), isOther);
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

Sent SentOf(Call &call, const Ledger &ledger, const QSet<DataRowID> &seen, DataRowID record, int version)
{
    Sent sent;
    const UserID owner = DataRows(call).OwnerIfVisible(record);
    if (!owner)
        return sent;
    // The receiver may have got a former one that is still to be called back.
    const auto mayBeHeld = [&](const Ledger::Message &next) {
        return next.state == Ledger::Waits && std::ranges::any_of(ledger.messages, [&](const auto &each) {
            return each.id < next.id && each.state == Ledger::MayStillLeave && ledger.Replaces(next, each);
        });
    };
    for (const Ledger::Message &each : ledger.messages) {
        if (each.record != record || each.state == Ledger::Refused)             // what the receiver has refused is with nobody
            continue;
        sent.isCalledBack = each.state == Ledger::CalledBack;
        if (!each.left.IsEmpty())
            sent.lastLeft = each.id;
        sent.mayStillLeave |= each.state == Ledger::MayStillLeave;
        sent.mayBeHeld |= mayBeHeld(each);
        const Sent::State state = each.state == Ledger::MayStillLeave ? Sent::unknown : each.version == version ? Sent::thisVersion : Sent::formerVersion;
        if (!sent.isCalledBack && state >= sent.state)
            std::tie(sent.state, sent.time, sent.hasLeft) = std::tuple(state, each.created, !each.left.IsEmpty());
    }
    sent.waitsFor = ledger.IsToSend(record) ? owner : UserID();
    sent.maySend = call.MaySignFor(owner);
    const GivenDrugs given(ledger, seen, record);
    for (const Ledger::Line &line : ledger.records.value(record).lines)
        if (!line.words.name.isEmpty())
            sent.lines << Sent::Line{DataRowID(std::max(line.entry, 0)), line.words.DisplayName(), line.byHand == "P", line.byHand == "T", ledger.IsInAnother(line), line.isOutdated,
                                     ledger.Sent(record) && given.IsNeeded(line)};
    sent.open = given.StillOpen().join(", ");
    sent.given = given.GivenAnyway().join(", ");
    sent.refusal = ledger.Refusal(record);
    const QStringList elsewhere = ledger.InAnother(record);
    sent.sentSince = (sent.refusal.isEmpty() && elsewhere.isEmpty() ? ledger.GivesAgain(record) : elsewhere).join(", ");
    sent.canBePutRight = given.CanBePutRight();
    sent.former = given.FormerOfAll();
    return sent;
}

SentDrug FindSentDrug(Call &call, DataRowID drug, DataRowID beside, bool isChanged)
{
    const auto list = std::ranges::find(medicationLists, call.store.Value("SELECT RecordClass FROM DataRow WHERE DataRowID = ?", {drug}).toInt(), &MedicationList::listed);
    if (list == std::end(medicationLists))
        return {};
    SqlValues values{drug};
    const QString visible = DataRows(call).Visible({}, values);
    QList<DataRowID> records;           // that have ever had it, in any dosage
    for (Recordset rows = call.store.Read(
             QString("SELECT DISTINCT r.DataRowID FROM %1 l JOIN DataRow r ON r.DataRowID = l.DataRowID WHERE l.%2 IN "
                     "(SELECT e.DataRowID FROM %3 o JOIN %3 e ON e.OriginDataRowID = o.OriginDataRowID WHERE o.DataRowID = ?) AND ")
                     .arg(list->lines ? list->lines : list->entries, list->lines ? "PrescDataRowID" : "DataRowID", list->entries)
                 + visible + " ORDER BY r.DataRowID DESC", values); !rows.Eof(); rows.Next())
        records << rows.Get<DataRowID>("DataRowID");
    const Ledger ledger(call.store, records);
    const int number = ledger.DrugOf(drug.value);
    const DataRowID present = ledger.Present(beside);
    const DataRowID own = !present || records.contains(present) || DataRows(call).OwnerIfVisible(present) ? present : DataRowID();
    const GivenDrugs given(ledger, QSet(records.begin(), records.end()), own);
    SentDrug sent = given.FateOf(number, isChanged);
    sent.knowsPaper = list->forms;
    sent.givenBeside = own ? given.GivenBeside(number) : given.LastGiven(number);
    sent.versionThere = given.VersionThere(number);
    // What can leave as it stands comes first. What only names drugs that are named by then would have them sent twice.
    records.removeIf([&](DataRowID record) { return !ledger.Has(record, number) || !ledger.IsToSend(record); });
    std::ranges::stable_partition(records, [&](DataRowID record) { return ledger.Refusal(record).isEmpty(); });
    const QSet<DataRowID> seen = records.isEmpty() ? QSet<DataRowID>() : GivenDrugs::SeenBy(call, ledger);
    QStringList named;
    for (const DataRowID record : std::as_const(records)) {
        const QStringList open = GivenDrugs(ledger, seen, record).StillOpen();
        if (!std::ranges::all_of(open, [&](const QString &drug) { return named.contains(drug); }))
            sent.toSend << SentOf(call, ledger, seen, record);
        named << open;
    }
    sent.isTaken = ledger.GoesOn(number);
    if (!sent.isTaken)
        return sent;
    sent.givenSo = given.GivenSo(number, own);
    const bool isOpen = std::ranges::any_of(ledger.records, [&](const Ledger::Record &record) {
        return std::ranges::any_of(record.lines, [&](const auto &line) { return line.drug == number && ledger.IsStillOpen(line); });
    });
    if (const Ledger::Prescribed taken = ledger.TakenNow(number); !isOpen && given.GivenSo(number).isEmpty())        // another unit can have changed the strength in private
        sent.missing = DataRows(call).OwnerIfVisible(DataRowID(taken.entry)) ? taken.words.DisplayName() : taken.words.name;
    return sent;
}
