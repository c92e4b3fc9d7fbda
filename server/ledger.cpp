#include "server/ledger.h"
#include "core/facade/prescriptions/drug.h"
#include "server/areas/prescriptions/prescriptions.h"

namespace {
struct Texts {
    Q_DECLARE_TR_FUNCTIONS(MessageNetwork)
};

// Of these records, and of all forms with these drugs: they are given by hand when they are printed ("P"), to be telephoned ("T"), telephoned ("D"), or electronic
// without a message of ours ("E"), since another program has sent them. What nobody has read out in the call is with nobody. What was read out is with the pharmacy
// until it hears otherwise, so the former versions that were telephoned are there, too.
QString LinesOf(const MedicationList &list)
{
    const QString lines = "FROM %1 l JOIN DataRow r ON r.DataRowID = l.DataRowID ";
    if (!list.forms)
        return ("SELECT l.*, r.LastVersion " + lines + "WHERE l.DataRowID IN ? AND r.LastVersion = l.Version").arg(list.entries);
    return ("SELECT l.*, r.LastVersion, f.DeliveryType, c.CallID, "
            "CASE WHEN c.CallID = 0 THEN '' WHEN f.DeliveryType = 'T' AND %3 = 1 THEN 'D' WHEN r.Deleted = 1 "
            "OR (f.DeliveryType = 'E' AND (EXISTS (SELECT 1 FROM SentVersion s WHERE s.DataRowID = r.DataRowID) "
            "OR EXISTS (SELECT 1 FROM ToSend t WHERE t.DataRowID = r.DataRowID))) THEN '' ELSE f.DeliveryType END "
            "AS Way:text " + lines + "JOIN %2 f ON f.DataRowID = l.DataRowID AND f.Version = l.Version LEFT JOIN Telephoned c ON c.DataRowID = l.DataRowID "
            "AND c.Version = l.Version AND c.ToldID = l.PrescDataRowID WHERE (l.DataRowID IN ? OR l.PrescDataRowID IN ?) "
            "AND (r.LastVersion = l.Version OR (f.DeliveryType = 'T' AND %3 = 1)) ORDER BY l.DataRowID, l.Version").arg(list.lines, list.forms, list.isTelephoned);
}
}

const Ledger::Message *Ledger::Last(const std::function<bool(const Message &)> &that) const
{
    const auto found = std::find_if(messages.rbegin(), messages.rend(), that);
    return found == messages.rend() ? nullptr : &*found;
}

int Ledger::EntryTold(const Message &message, int drug) const
{
    int newest = 0;
    for (const int entry : message.tells)
        if (DrugOf(entry) == drug && (!newest || entry > newest))
            newest = entry;
    return newest;
}

// The receiver, or any, has got the record by a message up to that one. So a later one is a correction there.
bool Ledger::IsThere(DataRowID record, int until, AddressID receiver) const
{
    return Last([&](const Message &each) { return each.record == record && each.id <= until && each.HasCome() && (!receiver || each.receiver == receiver); });
}

// The drug is told after that message, or by hand in a later record: by the record itself, or by another one in its place. What the patient takes otherwise now has
// nothing left to say once that is told.
bool Ledger::IsTold(const Line &line, int after, bool isThere) const
{
    // Else each goes on beside the other: a correction takes the place of what the receiver has of the record, and of nothing else.
    const auto takesPlace = [&](bool isTaken, bool isCorrection) { return (line.isOutdated && isTaken) || (!isThere && !isCorrection); };
    return std::ranges::any_of(messages, [&](const Message &each) {
        return each.id > after && each.Counts() && TellsDrug(each, line.drug)
            && (each.record == line.record || takesPlace(each.says.value(line.drug).isTaken, IsThere(each.record, after, each.receiver)));
    }) || std::ranges::any_of(byHand_, [&](const ByHand &each) {
        return each.given > Written(line.record, line.entry) && TakesPlace(each) && DrugOf(each.entry) == line.drug && takesPlace(each.told.isTaken, false);
    });
}

bool Ledger::IsOpen(const Line &line) const
{
    const Record &record = *records_.find(line.record);
    return record.isAsked && !record.isDeleted && !line.present.isEmpty() && !IsTold(line, record.after, IsThere(line.record, record.after));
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
        return Texts::tr("%1 has gone out in another prescription since. This one is not sent.").arg(sent);
    for (const Line &line : records_.value(id).lines)
        if (line.isOutdated)
            return (line.present.isEmpty() ? Texts::tr("%1 has been discontinued. The prescription is not sent.")
                                           : Texts::tr("%1 has another form, strength or dosage now. The prescription is not sent.")).arg(line.name);
    return {};
}

// The clocks of the desks differ, so the numbers tell: a record has a higher one than all that were written before it. The first message of this record, or of
// a later one with its drug, came after it was written.
int Ledger::WrittenAfter(DataRowID id) const
{
    const Record record = records_.value(id);
    const auto first = std::ranges::find_if(messages, [&](const Message &each) {
        return each.record >= id && (each.record == id || std::ranges::any_of(record.lines, [&](const Line &line) { return TellsDrug(each, line.drug); }));
    });
    return record.isAsked ? record.after : first == messages.end() ? INT_MAX : first->id - 1;
}

QString Ledger::SentElsewhere(DataRowID id, AddressID receiver) const
{
    const auto counts = [&](const Message &each) { return each.record == id && each.Counts(); };
    const Message *const last = Last(counts);
    const bool isCorrection = !IsAlone(id) && Last([&](const Message &each) { return counts(each) && (!receiver || each.receiver == receiver); });
    for (const Line &line : records_.value(id).lines)
        if (!isCorrection && IsTold(line, last ? last->id : WrittenAfter(id)))
            return line.name;
    return {};
}

// The clocks of the desks differ: once in a while he is asked in vain, or not.
bool Ledger::HasComeSince(const Line &line) const
{
    const Record &record = *records_.find(line.record);
    const Message *const own = Last([&](const Message &each) { return each.record == line.record; });
    const bool isBack = own && !own->Counts();
    return (isBack || record.isAsked) && Last([&](const Message &each) {
        return each.record != line.record && each.HasCome() && (isBack ? each.left >= own->created : each.left > record.asked)
            && !IsThere(each.record, each.id - 1, each.receiver) && each.says.value(line.drug).isTaken;
    });
}

QString Ledger::HasComeSince(DataRowID id) const
{
    QStringList drugs;
    for (const Line &line : records_.value(id).lines)
        if (HasComeSince(line))
            drugs << line.name;
    drugs.sort();
    return drugs.join(", ");
}

QString Ledger::StillToTell(DataRowID id) const
{
    QStringList drugs;
    for (const Line &line : records_.value(id).lines)
        if (IsOpen(line) && !HasComeSince(line))
            drugs << line.presentName;
    drugs.sort();
    drugs.removeDuplicates();
    return drugs.join(", ");
}

const Ledger::Message *Ledger::LastHeard(DataRowID id) const
{
    return Last([&](const Message &each) { return !each.isCanceled && (each.isRefused || each.HasCome()) && DrugOf(each.record.value) == DrugOf(id.value); });
}

std::optional<Ledger::Given> Ledger::LastGiven(int drug, const std::function<bool(const Message &)> &message, const std::function<bool(const ByHand &)> &byHand) const
{
    const Message *const last = Last([&](const Message &each) {
        return each.says.contains(drug) && !each.says[drug].hasExpired && !IsReplaced(each) && message(each);
    });
    const auto form = std::find_if(byHand_.rbegin(), byHand_.rend(),
                                   [&](const ByHand &each) { return DrugOf(each.entry) == drug && !each.told.hasExpired && byHand(each); });
    if (form != byHand_.rend() && (!last || form->given > Written(last->record, EntryTold(*last, drug))))
        return Given{DataRowID(form->given.first), form->told};
    return last ? std::optional(Given{last->record, last->says[drug], last->Waits()}) : std::nullopt;
}

QString Ledger::Former(int entry, DataRowID record, const std::function<bool(DataRowID)> &isSeen) const
{
    const auto isOther = [&](const auto &each) { return each.record != record && isSeen(each.record); };
    const auto last = LastGiven(DrugOf(entry), [&](const Message &each) { return each.HasCome() && isOther(each); },
                                [&](const ByHand &each) { return (each.way == ByHand::Telephoned || each.way == ByHand::FromElsewhere) && isOther(each); });
    return last && !last->told.isTaken ? last->told.name : QString();
}

QStringList Ledger::Former(DataRowID id, const std::function<bool(DataRowID)> &isSeen) const
{
    QStringList former;
    for (const Line &line : records_.value(id).lines)
        if (!line.present.isEmpty())    // who has stopped the drug has heard that the pharmacy has it
            former << Former(line.drug, id, isSeen);
    former.removeAll(QString());
    former.sort();
    former.removeDuplicates();
    return former;
}

bool Ledger::Has(DataRowID id, int entry) const
{
    const Record record = records_.value(id);
    return !record.isDeleted && std::ranges::find(record.lines, DrugOf(entry), &Line::drug) != record.lines.end();
}

bool Ledger::IsOnPaper(int entry, const std::function<bool(DataRowID)> &isSeen) const
{
    return !GivenOutBy(entry, isSeen) && std::ranges::any_of(byHand_, [&](const ByHand &each) {
        return each.way == ByHand::OnPaper && !each.told.hasExpired && DrugOf(each.entry) == DrugOf(entry) && isSeen(each.record);
    });
}

bool Ledger::IsInNewerOne(const ByHand &form) const
{
    const int drug = DrugOf(form.entry);
    return Last([&](const Message &each) { return Written(each.record, EntryTold(each, drug)) > form.given && each.Counts() && each.says.value(drug).isTaken; })
        || std::ranges::any_of(byHand_, [&](const ByHand &each) {
               return each.record != form.record && each.given > form.given && each.way != ByHand::FromElsewhere && each.told.isTaken && DrugOf(each.entry) == drug;
           });
}

// An electronic form without a message can also be one that nobody has sent, and nobody is to send any more.
bool Ledger::TakesPlace(const ByHand &form) const
{
    return form.way == ByHand::ToTelephone ? IsReadOut(form) : form.way != ByHand::FromElsewhere;
}

QMap<int, bool> Ledger::NotReadOut(DataRowID form) const
{
    QMap<int, bool> drugs;
    for (const ByHand &each : byHand_)
        if (each.record == form && each.isNewest && !IsReadOut(each))
            drugs[each.entry] = each.told.isTaken;
    return drugs;
}

bool Ledger::MayBeTelephoned(int entry, const std::function<bool(DataRowID)> &isSeen) const
{
    return std::ranges::any_of(byHand_, [&](const ByHand &each) {
        return each.way == ByHand::ToTelephone && !each.told.isTaken && !each.told.hasExpired && DrugOf(each.entry) == DrugOf(entry) && isSeen(each.record);
    });
}

DataRowID Ledger::GivenOutBy(int entry, const std::function<bool(DataRowID)> &isSeen) const
{
    const auto last = LastGiven(DrugOf(entry), [&](const Message &each) { return !each.isRefused && !each.IsCalledBack() && isSeen(each.record); },
                                [&](const ByHand &each) { return isSeen(each.record); });
    const bool isOut = last && last->told.isTaken && !last->waits
        && std::ranges::none_of(records_.keys(), [&](DataRowID id) { return id >= last->record && isSeen(id) && Has(id, entry) && IsToSend(id); });
    return isOut ? last->record : DataRowID();
}

bool Ledger::IsLastThere(DataRowID entry) const
{
    const Message *const last = Last([&](const Message &each) { return each.HasCome() && TellsDrug(each, DrugOf(entry.value)); });
    return last && last->record == entry && last->version == records_.value(entry).version;
}

bool Ledger::IsReplaced(const Message &message) const
{
    return !message.isRefused && Last([&](const Message &next) {
        return next.record == message.record && next.id > message.id && next.HasCome() && next.receiver == message.receiver;
    });
}

bool Ledger::Replaces(const Message &next, const Message &former) const
{
    // What corrects a record that the receiver had before replaces that one only, and nothing else replaces it.
    return former.record == next.record
        || (!IsThere(next.record, former.id, next.receiver) && !IsThere(former.record, former.id - 1, former.receiver)
            && std::ranges::any_of(next.tells, [&](int entry) { return TellsDrug(former, DrugOf(entry)); }));
}

bool Ledger::IsGivenByHand(const Message &message) const
{
    return !IsThere(message.record, message.id - 1, message.receiver) && std::ranges::any_of(byHand_, [&](const ByHand &each) {
        const int told = EntryTold(message, DrugOf(each.entry));
        return told && each.given > Written(message.record, told) && TakesPlace(each);
    });
}

bool Ledger::IsCorrected(const Message &message) const
{
    const auto record = records_.find(message.record);          // none: it was sent alone, and has another dosage now
    return record == records_.end() || record->version > message.version || std::ranges::any_of(record->lines, [&](const Line &line) {
        return line.isOutdated && !line.present.isEmpty() && !IsTold(line, message.id);
    });
}

Ledger::Ledger(Store &store, int message)
    : Ledger(store, QList{DataRowID(store.Value("SELECT DataRowID FROM SentVersion WHERE MsgOutID = ?", {message}).toInt())}) {}

Ledger::Ledger(Store &store, const QList<DataRowID> &records)
{
    if (records.isEmpty())
        return;
    const SqlValue these = SqlValue::List(records);
    QSet<int> classes;
    for (Recordset rows = store.Read("SELECT r.DataRowID, r.LastVersion, r.RecordClass, r.Deleted, t.DataRowID AS Asked, t.AfterMsgOutID, t.Created FROM DataRow r "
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
                                rows.Date(7), rows.Bool(8), rows.Bool(9), !rows.IsNull(10)});
        if (!rows.IsNull(11))
            messages.back().tells << rows.Int(11);
    }
    for (const MedicationList &list : medicationLists)
        if (classes.contains(list.sent) && !messages.empty())
            ReadWhatWasTold(store, list);
}

// What has no last day of its own does not expire.
Ledger::Message::Told Ledger::ToldNow(const TakenDrug &told, int number, const Recordset &row, bool isLine) const
{
    const DateTime validTo = row.HasField(u"ValidPeriod") ? row.Date("ValidPeriod") : DateTime();
    return {told.DisplayName(), std::ranges::any_of(taken_.values(number), [&](const TakenDrug &now) {
                return isLine ? now.IsSameDrug(told) && now.Says(told.dosage) : now.IsTakenLike(told);
            }), !validTo.IsEmpty() && validTo < Today()};
}

// Each message has told the drugs as its version of the record had them.
void Ledger::ReadWhatWasTold(Store &store, const MedicationList &list)
{
    QList<int> sent;
    for (const Message &each : messages)
        sent << each.id;
    Recordset rows = store.Read(QString("SELECT l.*, s.MsgOutID FROM SentVersion s JOIN %1 l ON l.DataRowID = s.DataRowID AND l.Version = s.Version "
                                        "WHERE s.MsgOutID IN ?").arg(list.lines ? list.lines : list.entries), {SqlValue::List(sent)});
    for (const TakenDrug &told : KnownOfRows<TakenDrug>(rows)) {
        const int drug = DrugOf(rows.Int(list.lines ? "PrescDataRowID" : "DataRowID"));
        std::ranges::lower_bound(messages, rows.Int("MsgOutID"), {}, &Message::id)->says[drug] = ToldNow(told, drug, rows, list.lines);
        rows.Next();
    }
}

// The lines of these records, and all entries of each drug that has ever stood there.
void Ledger::ReadDrugs(Store &store, const MedicationList &list, const SqlValue &records)
{
    struct Entry : TakenDrug {
        int id;
    };
    const QString lines = list.lines ? list.lines : list.entries, entryID = list.lines ? "PrescDataRowID" : "DataRowID";
    std::vector<Entry> taken, written;
    QSet<int> changed;
    Recordset rows = store.Read(QString("SELECT e.*, r.LastVersion, r.Deleted, r.CancelDataRowID FROM %1 e JOIN DataRow r ON r.DataRowID = e.DataRowID "
                                        "WHERE e.OriginDataRowID IN "
                                        "(SELECT o.OriginDataRowID FROM %2 l JOIN %1 o ON o.DataRowID = l.%3 WHERE l.DataRowID IN ?)")
                                    .arg(list.entries, lines, entryID), {records});
    for (auto drugs = KnownOfRows<TakenDrug>(rows); !rows.Eof(); rows.Next()) {
        const int id = rows.Int("DataRowID");
        drugs_[id] = rows.Int("OriginDataRowID");
        written.push_back({drugs[rows.RecNo() - 1], id});
        if (rows.Int("Version") < rows.Int("LastVersion"))
            continue;
        rows.Bool("Deleted") ? deleted_ << id : changed << rows.Int("ChangesDataRowID");
        if (!rows.Bool("Deleted") && rows.IsNull("CancelDataRowID"))
            taken.push_back(written.back());
    }
    std::erase_if(taken, [&](const Entry &entry) { return changed.contains(entry.id); });
    for (const Entry &entry : written)
        if (std::ranges::any_of(taken, [&](const Entry &now) { return DrugOf(now.id) == DrugOf(entry.id) && now.IsTakenLike(entry); }))
            taken_.insert(DrugOf(entry.id), entry);

    rows = store.Read(LinesOf(list), list.forms ? SqlValues{records, SqlValue::List(drugs_.keys())} : SqlValues{records});
    for (const TakenDrug &drug : KnownOfRows<TakenDrug>(rows)) {
        const auto id = rows.Get<DataRowID>("DataRowID");
        const int entry = rows.IsNull(entryID) ? -id.value : rows.Int(entryID);        // below 0: it is on no list
        const bool isNewest = rows.Int("Version") == rows.Int("LastVersion");
        if (const QString way = list.forms && entry > 0 ? rows.Text("Way") : QString(); way == "P" || way == "T" || way == "D" || way == "E") {
            if (way == "D")             // the pharmacy has heard what is otherwise than in the former call
                std::erase_if(byHand_, [&](const ByHand &each) { return each.record == id && DrugOf(each.entry) == DrugOf(entry); });
            byHand_.push_back({id, isNewest, entry, ToldNow(drug, DrugOf(entry), rows, true), ByHand::Way(way[0].unicode()),
                               Written(id, entry, rows.Int("CallID"))});
        }
        Line line{id, entry, DrugOf(entry), drug.DisplayName(), drug.DisplayName(), {}, entry > 0};
        if (entry < 0)
            line.present << entry;
        for (const Entry &now : taken)
            if (DrugOf(now.id) == line.drug) {
                line.present << now.id;
                line.presentName = now.DisplayName();
                line.isOutdated &= list.lines ? !now.IsSameDrug(drug) || !now.Says(drug.dosage) : now.id != entry;
            }
        if (const auto record = records_.find(id); record != records_.end() && isNewest) {
            record->lines << line;
            record->isForTelephone = list.forms && rows.Text("DeliveryType") == "T";
        }
        rows.Next();
    }
    std::ranges::sort(byHand_, {}, &ByHand::given);
}
