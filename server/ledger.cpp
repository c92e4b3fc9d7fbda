#include "server/ledger.h"
#include "core/facade/prescriptions/drug.h"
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

bool Ledger::TellsDrug(const Message &message, int drug) const
{
    return std::ranges::any_of(message.tells, [&](int entry) { return DrugOf(entry) == drug; });
}

// The receiver, or any, has got the record by a message up to that one. So a later one is a correction there.
bool Ledger::IsThere(DataRowID record, int until, AddressID receiver) const
{
    return Last([&](const Message &each) { return each.record == record && each.id <= until && each.HasCome() && (!receiver || each.receiver == receiver); });
}

// A message after that one tells the drug: one of the record itself, or one of another record in its place.
bool Ledger::IsTold(const Line &line, int after, bool isThere) const
{
    return std::ranges::any_of(messages, [&](const Message &each) {
        if (each.id <= after || !each.Counts())
            return false;
        if (each.record == line.record)
            return TellsDrug(each, line.drug);
        if (IsThere(each.record, after, each.receiver))
            return false;               // it corrects that record only
        // What a receiver has of this record another one does not correct, unless it tells a newer dosage: then there is nothing left to say here.
        return std::ranges::any_of(each.tells, [&](int entry) {
            return DrugOf(entry) == line.drug && (!isThere || (entry > line.entry && !deleted_.contains(entry)));
        });
    });
}

QStringList Ledger::Open(DataRowID id) const
{
    QStringList open;
    const Record record = records_.value(id);
    for (const Line &line : record.lines)
        if (record.isAsked && !record.isDeleted && !line.present.isEmpty() && !IsTold(line, record.after, IsThere(id, record.after)))
            open << line.presentName;
    open.sort();
    open.removeDuplicates();
    return open;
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
    if (const QString sent = IsAlone(id) ? QString() : SentElsewhere(id, receiver); !sent.isEmpty())
        return Texts::tr("%1 has been sent in another prescription since. This one is not sent.").arg(sent);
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
QString Ledger::HasComeAnyway(DataRowID id) const
{
    const Message *const own = Last([&](const Message &each) { return each.record == id; });
    const auto hasCome = [&](const Line &line) {
        return Last([&](const Message &each) {
            return each.record != id && each.id < own->id && each.HasCome() && each.left >= own->created && each.says.value(line.drug).isTaken;
        });
    };
    const QList<Line> lines = own && own->IsCalledBack() ? records_.value(id).lines : QList<Line>();
    const auto found = std::ranges::find_if(lines, hasCome);
    return found == lines.end() ? QString() : found->name;
}

const Ledger::Message *Ledger::LastHeard(DataRowID id) const
{
    return Last([&](const Message &each) { return !each.isCanceled && (each.isRefused || each.HasCome()) && DrugOf(each.record.value) == DrugOf(id.value); });
}

QString Ledger::Former(int entry, DataRowID record, const std::function<bool(DataRowID)> &isSeen) const
{
    const int drug = DrugOf(entry);
    const Message *const last = Last([&](const Message &each) {
        return each.record != record && each.HasCome() && each.says.contains(drug) && !IsReplaced(each) && isSeen(each.record);
    });
    return last && !last->says[drug].isTaken ? last->says[drug].name : QString();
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

std::optional<bool> Ledger::SaysDose(DataRowID id, int entry) const
{
    const Record record = records_.value(id);
    const auto line = std::ranges::find(record.lines, DrugOf(entry), &Line::drug);
    return record.isDeleted || line == record.lines.end() ? std::nullopt : std::optional(line->isDose);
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
    for (Recordset rows = store.Read("SELECT r.DataRowID, r.LastVersion, r.RecordClass, r.Deleted, t.DataRowID AS Asked, t.AfterMsgOutID FROM DataRow r "
                                     "LEFT JOIN ToSend t ON t.DataRowID = r.DataRowID WHERE r.DataRowID IN ?", {these}); !rows.Eof(); rows.Next()) {
        records_[rows.Get<DataRowID>(0)] = {rows.Int(1), rows.Int(2) == rcPresc, rows.Bool(3), !rows.IsNull(4), rows.IsNull(5) ? INT_MAX : rows.Int(5)};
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
        const bool isTaken = std::ranges::any_of(taken_.values(drug), [&](const TakenDrug &now) {
            return list.lines ? now.IsSameDrug(told) && now.Says(told.dosage) : now.IsTakenLike(told);
        });
        std::ranges::lower_bound(messages, rows.Int("MsgOutID"), {}, &Message::id)->says[drug] = {told.DisplayName(), isTaken};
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

    rows = store.Read(QString("SELECT l.* FROM %1 l JOIN DataRow r ON r.DataRowID = l.DataRowID AND r.LastVersion = l.Version WHERE l.DataRowID IN ?").arg(lines), {records});
    for (const TakenDrug &drug : KnownOfRows<TakenDrug>(rows)) {
        const auto id = rows.Get<DataRowID>("DataRowID");
        const int entry = rows.IsNull(entryID) ? -id.value : rows.Int(entryID);        // below 0: it is on no list
        Line line{id, entry, DrugOf(entry), drug.DisplayName(), drug.DisplayName(), {}, entry > 0};
        line.isDose = std::ranges::any_of(taken_.values(line.drug), [&](const TakenDrug &now) { return now.Says(drug.dosage); });
        if (entry < 0)
            line.present << entry;
        for (const Entry &now : taken)
            if (DrugOf(now.id) == line.drug) {
                line.present << now.id;
                line.presentName = now.DisplayName();
                line.isOutdated &= list.lines ? !now.IsSameDrug(drug) || !now.Says(drug.dosage) : now.id != entry;
            }
        records_[id].lines << line;
        rows.Next();
    }
}
