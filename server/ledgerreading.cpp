#include "core/facade/prescriptions/drug.h"
#include "server/areas/prescriptions/prescriptions.h"
#include "server/ledger.h"
#include "server/people.h"

namespace {
// A line "l" with all that its form "f" says beside it
QString WithForm(const MedicationList &list)
{
    const auto ofPackages = [&](const QString &told) {
        return QString("(SELECT GROUP_CONCAT(k.Pack, ', ') FROM (SELECT %1 AS Pack FROM %2 p "
                       "WHERE p.DataRowID = l.DataRowID AND p.Version = l.Version AND p.SortOrder = l.SortOrder ORDER BY 1) k)").arg(told, list.packages);
    };
    const QString package = "p.Quantity || ' ' || COALESCE(p.Package, '') || ' ' || COALESCE(p.ArticleNo, '')";
    return list.forms ? QString("l.*, f.AddressID, %1 AS ForPharmacy:memo, %2 AS Packages:memo, %3 AS PackageTerms:memo")
                            .arg(list.forPharmacy, ofPackages(package), ofPackages(package + " || ' ' || " + list.ofPackage))
                      : "l.*";
}

// Of these records, and of all forms with these drugs: they are given by hand when they are printed ("P"), to be telephoned ("T"), telephoned ("D"), or electronic
// without a message of ours ("E"), since another program has sent them. What nobody has read out in the call is with nobody. What was read out is with the pharmacy
// until it hears otherwise, and a paper with the patient, so the former versions of these are there, too. "Since" is when the form began to say the drug so.
QString LinesOf(const MedicationList &list)
{
    const QString lines = "FROM %1 l JOIN DataRow r ON r.DataRowID = l.DataRowID ";
    if (!list.forms)
        return ("SELECT l.*, r.LastVersion " + lines + "WHERE l.DataRowID IN ? AND r.LastVersion = l.Version").arg(list.entries);
    return ("SELECT " + WithForm(list) + ", r.LastVersion, r.Deleted, f.DeliveryType, " + fields::calledAddress + " AS Pharmacy:text, "
            "COALESCE(c.Created, v.Created) AS Since:time, n.Created AS Written:time, c.CallID, "
            "CASE WHEN c.CallID = 0 THEN '' WHEN f.DeliveryType = 'T' AND %3 = 1 THEN 'D' WHEN r.Deleted = 1 "
            "OR (f.DeliveryType = 'E' AND (EXISTS (SELECT 1 FROM SentVersion s WHERE s.DataRowID = r.DataRowID) "
            "OR EXISTS (SELECT 1 FROM ToSend t WHERE t.DataRowID = r.DataRowID))) THEN '' ELSE f.DeliveryType END "
            "AS Way:text " + lines + "JOIN %2 f ON f.DataRowID = l.DataRowID AND f.Version = l.Version "
            "LEFT JOIN Address a ON a.AddressID = f.AddressID "
            "LEFT JOIN DataRowVersion v ON v.DataRowID = l.DataRowID AND v.Version = 1 + (SELECT COALESCE(MAX(o.Version), 0) FROM DataRowVersion o "
            "WHERE o.DataRowID = l.DataRowID AND o.Version < l.Version AND NOT EXISTS (SELECT 1 FROM %1 b WHERE b.DataRowID = o.DataRowID AND b.Version = o.Version "
            "AND b.PrescDataRowID = l.PrescDataRowID AND COALESCE(b.Dosage, '') = COALESCE(l.Dosage, ''))) "
            "JOIN DataRowVersion n ON n.DataRowID = l.DataRowID AND n.Version = l.Version LEFT JOIN Telephoned c ON c.DataRowID = l.DataRowID "
            "AND c.Version = l.Version AND c.ToldID = l.PrescDataRowID WHERE (l.DataRowID IN ? OR l.PrescDataRowID IN ?) "
            "AND (r.LastVersion = l.Version OR f.DeliveryType = 'P' OR (f.DeliveryType = 'T' AND %3 = 1)) ORDER BY l.DataRowID, l.Version").arg(list.lines, list.forms, list.isTelephoned);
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

Ledger::Ledger(Store &store, const QList<DataRowID> &about)
{
    if (about.isEmpty())
        return;
    const SqlValue these = SqlValue::List(about);
    QSet<int> classes;
    for (Recordset rows = store.Read("SELECT r.DataRowID, r.LastVersion, r.RecordClass, r.Deleted, t.DataRowID AS Asked, t.AfterMsgOutID, "
                                     "COALESCE(t.Created, v.Created) AS Since:time FROM DataRow r LEFT JOIN DataRowVersion v ON v.DataRowID = r.DataRowID AND v.Version = 1 "
                                     "LEFT JOIN ToSend t ON t.DataRowID = r.DataRowID WHERE r.DataRowID IN ?", {these}); !rows.Eof(); rows.Next()) {
        records[rows.Get<DataRowID>(0)] = {rows.Int(1), rows.Int(2) == rcPresc, rows.Bool(3), !rows.IsNull(4), rows.IsNull(5) ? INT_MAX : rows.Int(5), rows.Date(6)};
        classes << rows.Int(2);
    }
    for (const MedicationList &list : medicationLists)
        if (classes.contains(list.sent))
            ReadDrugs(store, list, these);
    for (auto [id, record] : records.asKeyValueRange())
        if (record.lines.isEmpty())
            record.lines = {{{.entry = id.value}, id, id.value, {}, {id.value}}};
    for (Recordset rows = store.Read("SELECT m.MsgOutID, s.DataRowID, s.Version, m.CreatedBy, m.ToAddressID, m.AddressName, s.MsgCreated, m.AckRecv, "
                                     "m.AppAckError, m.Canceled, m.FileID, t.ToldID, d.Deleted FROM SentVersion s JOIN MessageOut m ON m.MsgOutID = s.MsgOutID "
                                     "JOIN DataRow d ON d.DataRowID = s.DataRowID "
                                     "LEFT JOIN Tells t ON t.MsgOutID = m.MsgOutID WHERE s.DataRowID IN (SELECT r.DataRowID FROM DataRow r WHERE r.DataRowID IN ? "
                                     "UNION SELECT o.DataRowID FROM Tells d JOIN SentVersion o ON o.MsgOutID = d.MsgOutID WHERE d.ToldID IN ?) ORDER BY m.MsgOutID",
                                     {these, SqlValue::List(drugs_.keys())}); !rows.Eof(); rows.Next()) {
        if (messages.empty() || messages.back().id != rows.Int(0))
            messages.push_back({rows.Int(0), rows.Get<DataRowID>(1), rows.Int(2), rows.Get<UserDataID>(3), rows.Get<AddressID>(4), rows.Text(5), rows.Date(6),
                                rows.Date(7),
                                rows.Bool(8) ? Refused : !rows.IsNull(7) ? HasCome : !rows.Bool(9) ? Waits : rows.IsNull(10) ? CalledBack : MayStillLeave});
        if (rows.Bool(12))
            withdrawn_ << messages.back().record;
        if (!rows.IsNull(11)) {
            int &newest = messages.back().tells[DrugOf(rows.Int(11))].entry;
            newest = std::max(newest, rows.Int(11));
        }
    }
    for (const MedicationList &list : medicationLists)
        if (classes.contains(list.sent) && !messages.empty())
            ReadWhatWasSent(store, list);
    // At its receiver each message takes the place of the former one of its record. What both say alike he has had since the former one.
    for (const Message &each : messages) {
        const auto isFormer = [&](const Giving &told) {
            return told.message && told.message != &each && told.record == each.record && told.message->receiver == each.receiver;
        };
        for (const auto &[drug, told] : each.tells.asKeyValueRange()) {
            const Giving *const there = LastOf(drug, [&](const Giving &former) { return isFormer(former) && former.state == HasCome; });
            const bool goesOn = there && !IsAlone(each.record)           // a drug that is sent alone is given anew each time
                                && std::tie(there->isTaken, there->hasExpired, there->amount) == std::tie(told.isTaken, told.hasExpired, told.amount);
            const Message &first = goesOn ? *there->first : each;
            givings.push_back({told, drug, each.record, Time(each.record, told.entry), each.state, &each, true, &first, first.left, first.created, each.receiverName});
        }
        if (each.state == HasCome)
            std::erase_if(givings, isFormer);
        for (Giving &former : givings)
            if (each.state == Waits && isFormer(former))
                former.correction = &each;
    }
    std::ranges::stable_sort(givings, {}, &Giving::time);
}

// The lines of these records, and all entries of each drug that has ever stood there.
void Ledger::ReadDrugs(Store &store, const MedicationList &list, const SqlValue &these)
{
    struct Entry : TakenDrug {
        int id;
        bool isOver;                    // or somebody else prescribes it
    };
    const QString lines = list.lines ? list.lines : list.entries, entryID = list.lines ? "PrescDataRowID" : "DataRowID";
    std::vector<Entry> taken, written;
    QSet<int> changed, discontinued;
    Recordset rows = store.Read(QString("SELECT e.*, r.LastVersion, r.Deleted, r.CancelDataRowID FROM %1 e JOIN DataRow r ON r.DataRowID = e.DataRowID "
                                        "WHERE e.OriginDataRowID IN "
                                        "(SELECT o.OriginDataRowID FROM %2 l JOIN %1 o ON o.DataRowID = l.%3 WHERE l.DataRowID IN ?)")
                                    .arg(list.entries, lines, entryID), {these});
    for (auto drugs = KnownOfRows<TakenDrug>(rows); !rows.Eof(); rows.Next()) {
        const int id = rows.Int("DataRowID");
        drugs_[id] = rows.Int("OriginDataRowID");
        written.push_back({drugs[rows.RecNo() - 1], id, rows.Bool("ExternalPrescription") || (list.endsByDate && !rows.IsNull("EndDate") && rows.Date("EndDate") < Today())});
        if (rows.Int("Version") < rows.Int("LastVersion") || rows.Bool("Deleted"))
            continue;
        changed << rows.Int("ChangesDataRowID");
        if (rows.IsNull("CancelDataRowID"))
            taken.push_back(written.back());
        else
            discontinued << drugs_[id];
    }
    std::erase_if(taken, [&](const Entry &entry) { return changed.contains(entry.id); });
    for (const Entry &now : taken)
        if (!now.isOver)
            goesOn_[DrugOf(now.id)] = {now.id, now};
    for (const Entry &entry : written)
        if (std::ranges::any_of(taken, [&](const Entry &now) { return DrugOf(now.id) == DrugOf(entry.id) && now.IsTakenLike(entry); }))
            taken_.insert(DrugOf(entry.id), entry);

    rows = store.Read(LinesOf(list), list.forms ? SqlValues{these, SqlValue::List(drugs_.keys())} : SqlValues{these});
    for (const TakenDrug &drug : KnownOfRows<TakenDrug>(rows)) {
        const auto id = rows.Get<DataRowID>("DataRowID");
        const int entry = EntryOf(rows, list);
        const bool isNewest = rows.Int("Version") == rows.Int("LastVersion");
        const QString way = list.forms && entry > 0 ? rows.Text("Way") : QString();
        const bool isDated = list.forms && way != "P";          // nobody knows when a paper was printed last
        const Prescribed says = ReadLine(drug, entry, rows, list, isDated ? rows.Date(way == "D" ? "Since" : "Written") : DateTime());
        if (list.forms && rows.Bool("Deleted"))
            withdrawn_ << id;
        if (way == "P" || way == "T" || way == "D" || way == "E") {
            if (way == "D")             // the pharmacy has heard what is otherwise than in the former call
                std::erase_if(givings, [&](const Giving &each) { return each.record == id && each.drug == DrugOf(entry); });
            if (way == "P")             // a later one that says so is the same to the patient
                std::erase_if(formerPapers, [&](const Giving &each) { return each.record == id && each.drug == DrugOf(entry) && each.words.IsTakenLike(drug); });
            (way == "P" && !isNewest ? formerPapers : givings)
                .push_back({says, DrugOf(entry), id, Time(id, entry, rows.Int("CallID")),
                                 State(way[0].unicode()), nullptr, isNewest, nullptr, rows.Date("Since"), rows.Date(way == "P" ? "Written" : "Since"),
                                 rows.Text("Pharmacy")});
        }
        Line line{says, id, DrugOf(entry), drug, {}, entry > 0, discontinued.contains(DrugOf(entry))};
        if (list.forms && !says.hasExpired && way != "D" && rows.IsNull("CallID"))
            line.byHand = rows.Text("DeliveryType");
        if (entry < 0)
            line.present << entry;
        for (const Entry &now : taken)
            if (DrugOf(now.id) == line.drug) {
                line.present << now.id;
                line.now = now;
                line.isOutdated &= list.lines ? !now.IsSameDrug(drug) || !now.Says(drug.dosage) : now.id != entry;
            }
        if (const auto record = records.find(id); record != records.end() && isNewest) {
            record->lines << line;
            record->isForTelephone = list.forms && rows.Text("DeliveryType") == "T";
        }
        rows.Next();
    }
}

// Each message has told the drugs as its version of the record had them.
void Ledger::ReadWhatWasSent(Store &store, const MedicationList &list)
{
    QList<int> sent;
    for (const Message &each : messages)
        sent << each.id;
    Recordset rows = store.Read(QString("SELECT %1, s.MsgOutID FROM SentVersion s JOIN %2 l ON l.DataRowID = s.DataRowID AND l.Version = s.Version "
                                        "JOIN %3 f ON f.DataRowID = l.DataRowID AND f.Version = l.Version WHERE s.MsgOutID IN ?")
                                    .arg(WithForm(list), list.lines ? list.lines : list.entries, list.forms ? list.forms : list.entries), {SqlValue::List(sent)});
    for (const TakenDrug &told : KnownOfRows<TakenDrug>(rows)) {
        const int entry = EntryOf(rows, list);
        Message &message = *std::ranges::lower_bound(messages, rows.Int("MsgOutID"), {}, &Message::id);
        Prescribed &now = message.tells[DrugOf(entry)];
        now = ReadLine(told, std::max(now.entry, entry), rows, list, message.created);
        rows.Next();
    }
}

// What has no last day of its own nobody dispenses for more than two years.
Ledger::Prescribed Ledger::ReadLine(const TakenDrug &told, int entry, const Recordset &row, const MedicationList &list, DateTime given) const
{
    const DateTime validTo = row.HasField(u"ValidPeriod") ? row.Date("ValidPeriod") : DateTime(),
                   lastDay = validTo.IsEmpty() ? DateTime(given.ToQDate().addYears(2)) : validTo;
    const auto textOf = [&](const QStringList &fields) {
        QString text;
        for (const QString &field : fields)
            text += row.HasField(field) ? row.Text(field) + ' ' : QString();
        return text;
    };
    return {entry, told, std::ranges::any_of(taken_.values(DrugOf(entry)), [&](const TakenDrug &now) {
                return list.lines ? now.IsSameDrug(told) && now.Says(told.dosage) : now.IsTakenLike(told);
            }), !lastDay.IsEmpty() && lastDay < Today(), textOf({"AddressID", "Iteration", "QuantityText", "Packages"}),
            textOf({"ForPharmacy", "PackageTerms", "IterationInterval", "IterationIntervalPeriod", "ValidPeriod", "DispenseBefore", "Substitute", "StartPackage", "StrengthText",
                    "Indication", "IndicationCode", "Benefit", "Dosdispense", "Distributor"})};
}
