#include "server/ledger.h"
#include "core/facade/prescriptions/drug.h"
#include "server/areas/prescriptions/prescriptions.h"

namespace {
struct Texts {
    Q_DECLARE_TR_FUNCTIONS(MessageNetwork)
};

// Of these records, and of all forms with these drugs: they are given by hand when they are printed ("P"), to be telephoned ("T"), telephoned ("D"), or electronic
// without a message of ours ("E"), since another program has sent them. What nobody has read out in the call is with nobody. What was read out is with the pharmacy
// until it hears otherwise, so the former versions that were telephoned are there, too. "Since" is when the form began to say the drug so.
QString LinesOf(const MedicationList &list)
{
    const QString lines = "FROM %1 l JOIN DataRow r ON r.DataRowID = l.DataRowID ";
    if (!list.forms)
        return ("SELECT l.*, r.LastVersion " + lines + "WHERE l.DataRowID IN ? AND r.LastVersion = l.Version").arg(list.entries);
    return ("SELECT l.*, r.LastVersion, f.DeliveryType, COALESCE(c.Created, v.Created) AS Since:time, n.Created AS Written:time, c.CallID, "
            "CASE WHEN c.CallID = 0 THEN '' WHEN f.DeliveryType = 'T' AND %3 = 1 THEN 'D' WHEN r.Deleted = 1 "
            "OR (f.DeliveryType = 'E' AND (EXISTS (SELECT 1 FROM SentVersion s WHERE s.DataRowID = r.DataRowID) "
            "OR EXISTS (SELECT 1 FROM ToSend t WHERE t.DataRowID = r.DataRowID))) THEN '' ELSE f.DeliveryType END "
            "AS Way:text " + lines + "JOIN %2 f ON f.DataRowID = l.DataRowID AND f.Version = l.Version "
            "LEFT JOIN DataRowVersion v ON v.DataRowID = l.DataRowID AND v.Version = 1 + (SELECT COALESCE(MAX(o.Version), 0) FROM DataRowVersion o "
            "WHERE o.DataRowID = l.DataRowID AND o.Version < l.Version AND NOT EXISTS (SELECT 1 FROM %1 b WHERE b.DataRowID = o.DataRowID AND b.Version = o.Version "
            "AND b.PrescDataRowID = l.PrescDataRowID AND COALESCE(b.Dosage, '') = COALESCE(l.Dosage, ''))) "
            "JOIN DataRowVersion n ON n.DataRowID = l.DataRowID AND n.Version = l.Version LEFT JOIN Telephoned c ON c.DataRowID = l.DataRowID "
            "AND c.Version = l.Version AND c.ToldID = l.PrescDataRowID WHERE (l.DataRowID IN ? OR l.PrescDataRowID IN ?) "
            "AND (r.LastVersion = l.Version OR (f.DeliveryType = 'T' AND %3 = 1)) ORDER BY l.DataRowID, l.Version").arg(list.lines, list.forms, list.isTelephoned);
}

// Below 0: it is on no list.
int EntryOf(const Recordset &line, const MedicationList &list)
{
    const char *const field = list.lines ? "PrescDataRowID" : "DataRowID";
    return line.IsNull(field) ? -line.Int("DataRowID") : line.Int(field);
}
}

Ledger::Ledger(Store &store, int message)
    : Ledger(store, QList{DataRowID(store.Value("SELECT DataRowID FROM SentVersion WHERE MsgOutID = ?", {message}).toInt())}) {}

Ledger::Ledger(Store &store, const QList<DataRowID> &records)
{
    if (records.isEmpty())
        return;
    const SqlValue these = SqlValue::List(records);
    QSet<int> classes;
    for (Recordset rows = store.Read("SELECT r.DataRowID, r.LastVersion, r.RecordClass, r.Deleted, t.DataRowID AS Asked, t.AfterMsgOutID, "
                                     "COALESCE(t.Created, v.Created) AS Since:time FROM DataRow r LEFT JOIN DataRowVersion v ON v.DataRowID = r.DataRowID AND v.Version = 1 "
                                     "LEFT JOIN ToSend t ON t.DataRowID = r.DataRowID WHERE r.DataRowID IN ?", {these}); !rows.Eof(); rows.Next()) {
        records_[rows.Get<DataRowID>(0)] = {rows.Int(1), rows.Int(2) == rcPresc, rows.Bool(3), !rows.IsNull(4), rows.IsNull(5) ? INT_MAX : rows.Int(5), rows.Date(6)};
        classes << rows.Int(2);
    }
    for (const MedicationList &list : medicationLists)
        if (classes.contains(list.sent))
            ReadDrugs(store, list, these);
    for (auto [id, record] : records_.asKeyValueRange())
        if (record.lines.isEmpty())
            record.lines = {{.record = id, .entry = id.value, .drug = id.value, .present = {id.value}}};
    for (Recordset rows = store.Read("SELECT m.MsgOutID, s.DataRowID, s.Version, m.CreatedBy, m.ToAddressID, m.AddressName, s.MsgCreated, m.AckRecv, "
                                     "m.AppAckError, m.Canceled, m.FileID, t.ToldID FROM SentVersion s JOIN MessageOut m ON m.MsgOutID = s.MsgOutID "
                                     "LEFT JOIN Tells t ON t.MsgOutID = m.MsgOutID WHERE s.DataRowID IN (SELECT r.DataRowID FROM DataRow r WHERE r.DataRowID IN ? "
                                     "UNION SELECT o.DataRowID FROM Tells d JOIN SentVersion o ON o.MsgOutID = d.MsgOutID WHERE d.ToldID IN ?) ORDER BY m.MsgOutID",
                                     {these, SqlValue::List(drugs_.keys())}); !rows.Eof(); rows.Next()) {
        if (messages.empty() || messages.back().id != rows.Int(0))
            messages.push_back({rows.Int(0), rows.Get<DataRowID>(1), rows.Int(2), rows.Get<UserDataID>(3), rows.Get<AddressID>(4), rows.Text(5), rows.Date(6),
                                rows.Date(7),
                                rows.Bool(8) ? Refused : !rows.IsNull(7) ? HasCome : !rows.Bool(9) ? Waits : rows.IsNull(10) ? CalledBack : MayStillLeave});
        if (!rows.IsNull(11)) {
            int &newest = messages.back().tells[DrugOf(rows.Int(11))].entry;
            newest = std::max(newest, rows.Int(11));
        }
    }
    for (const MedicationList &list : medicationLists)
        if (classes.contains(list.sent) && !messages.empty())
            ReadWhatWasTold(store, list);
    // At its receiver each message takes the place of the former one of its record. What both say alike he has had since the former one.
    for (const Message &each : messages) {
        const auto isFormer = [&](const Telling &told) {
            return told.message && told.message != &each && told.record == each.record && told.message->receiver == each.receiver;
        };
        for (const auto &[drug, told] : each.tells.asKeyValueRange()) {
            const Telling *const there = LastOf(drug, [&](const Telling &former) { return isFormer(former) && former.state == HasCome; });
            const bool goesOn = there && there->GivesLike(told) && !IsAlone(each.record);          // a drug that is sent alone is given anew each time
            const Message &first = goesOn ? *there->first : each;
            tellings_.push_back({told, drug, each.record, Time(each.record, told.entry), each.state, &each, true, &first, first.left, first.created});
        }
        if (each.state == HasCome)
            std::erase_if(tellings_, isFormer);
        for (Telling &former : tellings_)
            if (each.state == Waits && isFormer(former))
                former.next = &each;
    }
    std::ranges::stable_sort(tellings_, {}, &Telling::time);
}

// The lines of these records, and all entries of each drug that has ever stood there.
void Ledger::ReadDrugs(Store &store, const MedicationList &list, const SqlValue &records)
{
    struct Entry : TakenDrug {
        int id;
    };
    const QString lines = list.lines ? list.lines : list.entries, entryID = list.lines ? "PrescDataRowID" : "DataRowID";
    std::vector<Entry> taken, written;
    QSet<int> changed, discontinued;
    Recordset rows = store.Read(QString("SELECT e.*, r.LastVersion, r.Deleted, r.CancelDataRowID FROM %1 e JOIN DataRow r ON r.DataRowID = e.DataRowID "
                                        "WHERE e.OriginDataRowID IN "
                                        "(SELECT o.OriginDataRowID FROM %2 l JOIN %1 o ON o.DataRowID = l.%3 WHERE l.DataRowID IN ?)")
                                    .arg(list.entries, lines, entryID), {records});
    for (auto drugs = KnownOfRows<TakenDrug>(rows); !rows.Eof(); rows.Next()) {
        const int id = rows.Int("DataRowID");
        drugs_[id] = rows.Int("OriginDataRowID");
        written.push_back({drugs[rows.RecNo() - 1], id});
        if (rows.Int("Version") < rows.Int("LastVersion") || rows.Bool("Deleted"))
            continue;
        changed << rows.Int("ChangesDataRowID");
        if (rows.IsNull("CancelDataRowID"))
            taken.push_back(written.back());
        else
            discontinued << drugs_[id];
    }
    std::erase_if(taken, [&](const Entry &entry) { return changed.contains(entry.id); });
    for (const Entry &entry : written)
        if (std::ranges::any_of(taken, [&](const Entry &now) { return DrugOf(now.id) == DrugOf(entry.id) && now.IsTakenLike(entry); }))
            taken_.insert(DrugOf(entry.id), entry);

    rows = store.Read(LinesOf(list), list.forms ? SqlValues{records, SqlValue::List(drugs_.keys())} : SqlValues{records});
    for (const TakenDrug &drug : KnownOfRows<TakenDrug>(rows)) {
        const auto id = rows.Get<DataRowID>("DataRowID");
        const int entry = EntryOf(rows, list);
        const bool isNewest = rows.Int("Version") == rows.Int("LastVersion");
        if (const QString way = list.forms && entry > 0 ? rows.Text("Way") : QString(); way == "P" || way == "T" || way == "D" || way == "E") {
            if (way == "D")             // the pharmacy has heard what is otherwise than in the former call
                std::erase_if(tellings_, [&](const Telling &each) { return each.record == id && each.drug == DrugOf(entry); });
            tellings_.push_back({ToldNow(drug, entry, rows, list), DrugOf(entry), id, Time(id, entry, rows.Int("CallID")),
                                 State(way[0].unicode()), nullptr, isNewest, nullptr, rows.Date("Since"), rows.Date(way == "P" ? "Written" : "Since")});
        }
        Line line{id, entry, DrugOf(entry), drug.DisplayName(), drug.DisplayName(), {}, entry > 0, discontinued.contains(DrugOf(entry))};
        if (entry < 0)
            line.present << entry;
        for (const Entry &now : taken)
            if (DrugOf(now.id) == line.drug) {
                line.present << now.id;
                line.presentName = now.DisplayName();
                line.isSameDrug |= now.IsSameDrug(drug);
                line.isOutdated &= list.lines ? !now.IsSameDrug(drug) || !now.Says(drug.dosage) : now.id != entry;
            }
        if (const auto record = records_.find(id); record != records_.end() && isNewest) {
            record->lines << line;
            record->isForTelephone = list.forms && rows.Text("DeliveryType") == "T";
        }
        rows.Next();
    }
}

// Each message has told the drugs as its version of the record had them.
void Ledger::ReadWhatWasTold(Store &store, const MedicationList &list)
{
    QList<int> sent;
    for (const Message &each : messages)
        sent << each.id;
    const QString packages = list.packages ? QString("(SELECT SUM(p.Quantity) FROM %1 p WHERE p.DataRowID = l.DataRowID AND p.Version = l.Version "
                                                     "AND p.SortOrder = l.SortOrder) AS Packages:int, ").arg(list.packages) : QString();
    Recordset rows = store.Read(QString("SELECT l.*, %2s.MsgOutID FROM SentVersion s JOIN %1 l ON l.DataRowID = s.DataRowID AND l.Version = s.Version "
                                        "WHERE s.MsgOutID IN ?").arg(list.lines ? list.lines : list.entries, packages), {SqlValue::List(sent)});
    for (const TakenDrug &told : KnownOfRows<TakenDrug>(rows)) {
        const int entry = EntryOf(rows, list);
        Told &now = std::ranges::lower_bound(messages, rows.Int("MsgOutID"), {}, &Message::id)->tells[DrugOf(entry)];
        now = ToldNow(told, std::max(now.entry, entry), rows, list);
        for (const char *const field : {"Iteration", "QuantityText", "Packages"})
            now.amount += rows.HasField(QString(field)) ? rows.Text(field) + ' ' : QString();
        rows.Next();
    }
}

// What has no last day of its own does not expire.
Ledger::Told Ledger::ToldNow(const TakenDrug &told, int entry, const Recordset &row, const MedicationList &list) const
{
    const DateTime validTo = row.HasField(u"ValidPeriod") ? row.Date("ValidPeriod") : DateTime();
    return {entry, told, std::ranges::any_of(taken_.values(DrugOf(entry)), [&](const TakenDrug &now) {
                return list.lines ? now.IsSameDrug(told) && now.Says(told.dosage) : now.IsTakenLike(told);
            }), !validTo.IsEmpty() && validTo < Today()};
}

const Ledger::Message *Ledger::Last(const std::function<bool(const Message &)> &that) const
{
    const auto found = std::find_if(messages.rbegin(), messages.rend(), that);
    return found == messages.rend() ? nullptr : &*found;
}

const Ledger::Telling *Ledger::LastOf(int drug, const std::function<bool(const Telling &)> &that) const
{
    const auto found = std::find_if(tellings_.rbegin(), tellings_.rend(), [&](const Telling &each) { return each.drug == drug && that(each); });
    return found == tellings_.rend() ? nullptr : &*found;
}

bool Ledger::IsThere(DataRowID record, int until, AddressID receiver, int drug) const
{
    return Last([&](const Message &each) {
        return each.record == record && each.id <= until && each.state == HasCome && (!receiver || each.receiver == receiver) && (!drug || each.tells.contains(drug));
    });
}

// An electronic form without a message can also be one that nobody has sent, and nobody is to send any more.
bool Ledger::Counts(const Telling &telling) const
{
    return telling.message ? telling.message->Counts() : telling.state == ToTelephone ? IsReadOut(telling) : telling.state != FromElsewhere;
}

// It asks only for later ones, so it ends.
bool Ledger::IsReadOut(const Telling &form) const
{
    return form.isTaken && !LastOf(form.drug, [&](const Telling &each) {
        return (each.time > form.time || (each.message && each.since > form.since)) && each.record != form.record && each.isTaken && Counts(each);
    });
}

// What corrects a form takes the place of nothing else, and nothing else takes its place. But a form that says one drug otherwise than the patient takes it stays
// here: then what anybody has told as he takes it now is told, also by the form itself long ago.
bool Ledger::IsTold(const Line &line, int after, AddressID receiver) const
{
    const bool isCorrection = !IsAlone(line.record) && IsThere(line.record, after, receiver);
    const bool stays = std::ranges::any_of(records_.find(line.record)->lines, &Line::isOutdated);
    return LastOf(line.drug, [&](const Telling &each) {
        const bool isLater = each.message ? each.message->id > after : each.time > Time(line.record, line.entry);
        const bool isKnown = stays && each.isTaken;
        if (each.record == line.record)
            return Counts(each) && (isLater || (isCorrection && isKnown));
        const bool corrects = each.message && IsThere(each.record, after, each.message->receiver, line.drug);
        return Counts(each) && isLater && (isKnown || !(isCorrection || corrects));
    });
}

bool Ledger::IsOpen(const Line &line) const
{
    const Record &record = *records_.find(line.record);
    return record.isOnToSend && !record.isDeleted && !line.present.isEmpty() && !IsTold(line, record.after);
}

bool Ledger::IsToSend(DataRowID id) const
{
    return std::ranges::any_of(records_.value(id).lines, [&](const Line &line) { return IsOpen(line) && (!HasComeSince(line) || Refusal(id).isEmpty()); });
}

QList<int> Ledger::ToTell(DataRowID record) const
{
    QSet<int> all;
    for (const Line &line : records_.value(record).lines)
        all.unite(QSet<int>(line.present.begin(), line.present.end()));
    return all.values();
}

DataRowID Ledger::Present(DataRowID id) const
{
    const Record record = records_.value(id);
    return record.isAlone && !record.lines[0].present.isEmpty() ? DataRowID(std::ranges::max(record.lines[0].present)) : record.isDeleted ? DataRowID() : id;
}

QString Ledger::Refusal(DataRowID id, AddressID receiver) const
{
    if (records_.value(id).isForTelephone)
        return Texts::tr("This is a telephone prescription. It is not sent.");
    if (const QString sent = IsAlone(id) ? QString() : SentElsewhere(id, receiver); !sent.isEmpty())
        return Texts::tr("%1 is already in another prescription. This one is not sent.").arg(sent);
    QStringList reasons;
    for (const Line &line : records_.value(id).lines)
        if (line.isOutdated)
            reasons << (!line.present.isEmpty() ? Texts::tr("%1 has another form, strength or dosage now.")
                        : line.isDiscontinued ? Texts::tr("%1 has been discontinued.") : Texts::tr("%1 is no longer on the medication list.")).arg(line.name);
    reasons.removeDuplicates();
    return reasons.isEmpty() ? QString() : (reasons << Texts::tr("The prescription is not sent.")).join(' ');
}

bool Ledger::LacksDosage(DataRowID id, const IsSeen &isSeen) const
{
    const Record record = records_.value(id);
    return !record.isAlone && !record.isForTelephone && std::ranges::all_of(record.lines, [&](const Line &line) {
        const bool canBeTyped = line.isSameDrug && std::ranges::all_of(line.present, [&](int entry) { return isSeen(DataRowID(entry)); });
        return (canBeTyped || !line.isOutdated) && (VersionThere(id, line.drug) || (GivenBeside(id, line.drug, isSeen).IsEmpty() && !HasComeSince(line)));
    });
}

// The clocks of the desks differ, so the numbers tell: a record has a higher one than all that were written before it. The first message of this record, or of
// a later one, that has told its drug came after it was written. Who telephones reads what has left, so for him also an older one that has brought it since did.
int Ledger::WrittenAfter(DataRowID id) const
{
    const Record record = records_.value(id);
    if (record.isOnToSend)
        return record.after;
    const auto first = std::ranges::find_if(messages, [&](const Message &each) {
        return std::ranges::any_of(record.lines, [&](const Line &line) {
            const auto brings = [&](const Telling &told) { return told.first == &each; };
            return each.tells.contains(line.drug) && (each.record >= id || (record.isForTelephone && each.left > record.asked && LastOf(line.drug, brings)));
        });
    });
    return first == messages.end() ? INT_MAX : first->id - 1;
}

QString Ledger::SentElsewhere(DataRowID id, AddressID receiver) const
{
    const auto counts = [&](const Message &each) { return each.record == id && each.Counts(); };
    const Message *const last = Last(counts);
    const bool isCorrection = !IsAlone(id) && Last([&](const Message &each) { return counts(each) && (!receiver || each.receiver == receiver); });
    for (const Line &line : records_.value(id).lines)
        if (!isCorrection && IsTold(line, last ? last->id : WrittenAfter(id), receiver))
            return line.name;
    return {};
}

// The clocks of the desks differ: once in a while he is asked in vain, or not.
bool Ledger::HasComeSince(const Line &line) const
{
    const Record &record = *records_.find(line.record);
    const Message *const own = Last([&](const Message &each) { return each.record == line.record; });
    const bool isBack = own && !own->Counts();
    return (isBack || record.isOnToSend) && LastOf(line.drug, [&](const Telling &each) {
        return each.record != line.record && each.isTaken && Counts(each)
            && (isBack ? each.IsNewSince(own->id, own->created) : each.IsNewSince(record.after, record.asked));
    });
}

QStringList Ledger::Names(DataRowID record, const std::function<QString(const Line &line)> &nameOf) const
{
    QStringList names;
    for (const Line &line : records_.value(record).lines)
        names << nameOf(line);
    names.removeAll(QString());
    names.sort();
    names.removeDuplicates();
    return names;
}

QStringList Ledger::HasComeSince(DataRowID record) const
{
    return Names(record, [&](const Line &line) { return HasComeSince(line) ? line.name : QString(); });
}

QStringList Ledger::StillToTell(DataRowID record) const
{
    const bool stays = !HasComeSince(record).isEmpty();         // unless he gives that again. Then its other drugs are with the receiver as he has them by it
    return Names(record, [&](const Line &line) {
        const bool isThere = stays && LastOf(line.drug, [&](const Telling &each) { return each.record == record && each.isTaken && !each.hasExpired && Counts(each); });
        return IsOpen(line) && !HasComeSince(line) && !isThere ? line.presentName : QString();
    });
}

const Ledger::Message *Ledger::LastHeard(DataRowID id) const
{
    return Last([&](const Message &each) { return (each.state == Refused || each.state == HasCome) && DrugOf(each.record.value) == DrugOf(id.value); });
}

const Ledger::Telling *Ledger::LastThere(int drug, const IsSeen &isSeen, DataRowID beside) const
{
    const Message *const own = Last([&](const Message &each) { return each.record == beside && each.version == records_.value(beside).version && each.Counts(); });
    return LastOf(drug, [&](const Telling &each) {
        const bool isBeside = each.record != beside || (own && each.message && each.message->receiver != own->receiver && !each.isTaken);
        return (each.state == HasCome || each.state == Telephoned || each.state == FromElsewhere) && !each.hasExpired && isSeen(each.record) && isBeside;
    });
}

TakenDrug Ledger::Former(int drug, const IsSeen &isSeen, DataRowID beside) const
{
    const Telling *const last = LastThere(drug, isSeen, beside);
    return last && !last->isTaken ? last->words : TakenDrug();
}

QString Ledger::TextOf(const TakenDrug &former)
{
    const QString dosage = TellWhenNecessary((former.shortDosage.isEmpty() ? former.dosage : former.shortDosage).simplified(),
                                             former.whenNecessary || SaysWhenNecessary(former.dosage));
    return former.DisplayName() + (dosage.isEmpty() ? QString() : " (" + dosage + ')');
}

QStringList Ledger::Former(DataRowID record, const IsSeen &isSeen) const
{
    return Names(record, [&](const Line &line) {
        // Who has stopped the drug has heard that the pharmacy has it.
        return line.present.isEmpty() ? QString() : TextOf(Former(line.drug, isSeen, record));
    });
}

Ledger::Fate Ledger::FateOf(int drug, const IsSeen &isSeen, DataRowID beside) const
{
    const auto last = [&](const std::function<bool(const Telling &)> &that) {
        return LastOf(drug, [&](const Telling &each) { return each.record != beside && isSeen(each.record) && that(each); });
    };
    Fate fate{Former(drug, isSeen, beside)};
    const Telling *const there = LastThere(drug, isSeen, beside);
    fate.isToBeCorrected = there && !there->isTaken && there->next;
    const Telling *const given = last([](const Telling &each) { return each.state != Refused && each.state != CalledBack && !each.hasExpired; });
    fate.isGivenOut = given && given->isTaken && given->state != Waits && std::ranges::none_of(records_.keys(), [&](DataRowID id) {
        return id != beside && id.value >= given->time.givenBy && isSeen(id) && Has(id, drug) && IsToSend(id);
    });
    // What was called back of a record that does not have the drug any more is forgotten.
    const Telling *const newest = last([&](const Telling &each) { return each.state != CalledBack || Has(each.record, drug); });
    fate.isCalledBack = newest && newest->state == CalledBack;
    fate.mayStillLeave = last([](const Telling &each) { return each.state == MayStillLeave; });
    fate.isOnPaper = !fate.isGivenOut && last([](const Telling &each) { return each.state == OnPaper && !each.hasExpired; });
    fate.mayBeTelephoned = last([](const Telling &each) { return each.state == ToTelephone && !each.isTaken && !each.hasExpired; });
    return fate;
}

int Ledger::VersionThere(DataRowID id, int drug) const
{
    const Telling *const there = LastOf(drug, [&](const Telling &each) { return each.record == id && each.message && each.isTaken && !each.hasExpired && Counts(each); });
    return there ? there->message->version : 0;
}

DateTime Ledger::GivenBeside(DataRowID id, int drug, const IsSeen &isSeen) const
{
    const auto isOnPaper = [&](const Telling &each) { return each.record == id && each.state == OnPaper; };
    if (id && !LastOf(drug, isOnPaper) && !IsThere(id, INT_MAX))
        return {};                      // he is asked when it leaves, also about what has come since a message of it that waits, or came back
    const Message *const own = Last([&](const Message &each) { return each.record == id; });
    const auto isAskedLater = [&](const Telling &each) { return own && own->state != HasCome && each.IsNewSince(own->id, own->created); };
    Time written(id, 0);
    for (const Line &line : records_.value(id).lines)
        if (line.drug == drug)
            written = Time(id, line.entry);
    DateTime last;
    for (const Telling &each : tellings_) {
        const bool isGiven = each.isTaken && !each.hasExpired && (Counts(each) || each.state == FromElsewhere) && (!each.next || each.next->tells.contains(drug));
        // A new record takes the place of what waits or is to be telephoned, but not of a correction. One that is written anew takes the place of nothing.
        const bool stays = id || (each.first ? !IsAlone(each.record) && IsCorrection(*each.first) : each.state != ToTelephone);
        if (each.drug == drug && isGiven && each.time > written && !isAskedLater(each) && each.record != id && isSeen(each.record) && (stays || each.message))
            last = std::max(last, stays ? each.given : each.since);
    }
    return last;
}

bool Ledger::Has(DataRowID id, int drug) const
{
    const Record record = records_.value(id);
    return !record.isDeleted && std::ranges::find(record.lines, drug, &Line::drug) != record.lines.end();
}

QMap<int, bool> Ledger::NotReadOut(DataRowID form) const
{
    QMap<int, bool> drugs;
    for (const Telling &each : tellings_)
        if (each.record == form && !each.message && each.isNewest && !IsReadOut(each))
            drugs[each.entry] = each.isTaken;
    return drugs;
}

bool Ledger::IsLastThere(DataRowID entry) const
{
    const Message *const last = Last([&](const Message &each) { return each.state == HasCome && each.tells.contains(DrugOf(entry.value)); });
    return last && last->record == entry && last->version == records_.value(entry).version;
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
        return LastOf(drug, [&](const Telling &each) { return !each.message && each.time > Time(message.record, message.tells[drug].entry) && Counts(each); });
    });
}

bool Ledger::IsCorrected(const Message &message) const
{
    const auto record = records_.find(message.record);          // none: it was sent alone, and has another dosage now
    return record == records_.end() || record->version > message.version || std::ranges::any_of(record->lines, [&](const Line &line) {
        return line.isOutdated && !line.present.isEmpty() && !IsTold(line, message.id);
    });
}
