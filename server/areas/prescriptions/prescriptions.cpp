#include "server/areas/prescriptions/prescriptions.h"
#include "core/facade/prescriptions/drug.h"
#include "server/messagenetwork.h"
#include "server/people.h"
#include "server/server.h"

namespace {
constexpr Table tables[] = {
    {"DosageCode", {Key(Int("DosageCodeID")), Text("ShortDosage", 20), Text("MaskText", 250)}, {"unique ShortDosage"}},
    {"DrugService", {Key(Text("Name", 10), 0), Memo("URLList"), Bool("Randomize")}},
    {"PrescSetting", {Key(Ref(Int("UnitID"), "Unit"), 0), Text("BankGiroCode", 20), Text("PlusGiroCode", 20), Memo("CentralPharmacyList"),
                      Memo("DelegatePharmacyList"), Bool("PasswordRequired")}},
};

DataRowID ChangedBy(Store &store, const char *table, DataRowID id)
{
    return DataRowID(store.Value(QString("SELECT c.ChangesDataRowID FROM %1 c JOIN DataRow r ON r.DataRowID = c.DataRowID "
                                         "AND r.LastVersion = c.Version WHERE c.DataRowID = ?").arg(table), {id}).toInt());
}

// Of an entry "e"
QString HasNewDosage(const char *table, const char *e)
{
    return QString("EXISTS (SELECT 1 FROM %1 n JOIN DataRow x ON x.DataRowID = n.DataRowID AND x.LastVersion = n.Version AND x.Deleted = 0 "
                   "WHERE n.ChangesDataRowID = %2.DataRowID)").arg(table, e);
}

// The text of an entry in the casebook says when and by whom its dosage was changed.
void DropCachedText(Store &store, DataRowID id)
{
    if (id)
        store.Run("DELETE FROM JournalCache WHERE DataRowID = ?", {id});
}

// The last that a receiver has got of the drug is this entry, as it stands now.
bool IsLastThere(Store &store, const char *table, DataRowID id)
{
    return store.Value(QString("SELECT 1 FROM SentVersion s JOIN DataRow r ON r.DataRowID = s.DataRowID AND r.LastVersion = s.Version WHERE r.DataRowID = ? "
                               "AND s.MsgOutID = (SELECT MAX(t.MsgOutID) FROM %1 o JOIN %1 e ON e.OriginDataRowID = o.OriginDataRowID JOIN Tells t "
                               "ON t.ToldID = e.DataRowID JOIN MessageOut m ON m.MsgOutID = t.MsgOutID AND m.AckRecv IS NOT NULL AND m.AppAckError = 0 "
                               "WHERE o.DataRowID = r.DataRowID)").arg(table), {id}).isValid();
}

// What is to be sent of a drug stands on the list with its present dosage.
void GoOnIn(Store &store, DataRowID now, DataRowID former)
{
    store.Run("DELETE FROM ToSend WHERE DataRowID = ?", {now});
    store.Run("UPDATE ToSend SET DataRowID = ? WHERE DataRowID = ?", {now, former});
}
}

void NeedOneOf(Call &call, std::initializer_list<int> modules)
{
    if (std::ranges::none_of(modules, [&](int module) { return call.MayUse(module); }))
        throw ServerError(erInsufficientRights);
}

Recordset DosageCodes(Store &store)
{
    return store.Read("SELECT ShortDosage, MaskText FROM DosageCode ORDER BY DosageCodeID");
}

Recordset DrugServiceSettings(Store &store, const char *name)
{
    return store.Read("SELECT URLList, Randomize FROM DrugService WHERE Name = ?", {name});
}

Recordset SendSettings(Call &call, UserID user, UnitID unit, const QString &codeName)
{
    call.NeedUnit(unit);
    const auto server = SystemSetting(call.store, "Server");
    return call.store.Read("SELECT u.Code AS " + codeName + ", n.Code AS WorkPlaceCode, s.BankGiroCode, s.PlusGiroCode, s.CentralPharmacyList, "
                           "s.DelegatePharmacyList, s.PasswordRequired FROM PrescSetting s "
                           "LEFT JOIN Code u ON u.OwnerKind = 'U' AND u.OwnerID = ? AND u.TermID = ? "
                           "LEFT JOIN Code n ON n.OwnerKind = 'N' AND n.OwnerID = s.UnitID AND n.TermID = ? WHERE s.UnitID = ?",
                           {user, server.value("PrescriberCodeID").toInt(), server.value("WorkPlaceCodeID").toInt(), unit});
}

DataRowSelect WithDoseChange(const char *table)
{
    return {.fields = "dr.DataRowID AS DoseChangedDataRowID, dv.DataDate AS DoseChangedDate, dv.OwnedBy AS DoseChangedBy",
            .joins = QString("LEFT JOIN DataRow dr ON dr.DataRowID = (SELECT MAX(x.DataRowID) FROM %1 n JOIN DataRow x ON x.DataRowID = n.DataRowID "
                             "AND x.LastVersion = n.Version WHERE n.ChangesDataRowID = r.DataRowID AND x.Deleted = 0) "
                             "LEFT JOIN DataRowVersion dv ON dv.DataRowID = dr.DataRowID AND dv.Version = dr.LastVersion").arg(table)};
}

DataRowSelect WithReadableDoseChange(Call &call, const char *table, CaseBookID caseBook)
{
    DataRowSelect select = WithDoseChange(table);
    select.fields.replace("dr.DataRowID", "ds.DataRowID");
    select.values << SqlValue::Of(Day("EndDate"), QVariant::fromValue(Today()));
    // When any later dosage is readable, or the last one was stopped or has ended, this entry is not current. Otherwise the drug would be
    // listed twice, or although it was stopped.
    select.joins += QString(" LEFT JOIN DataRow ds ON ds.DataRowID = dr.DataRowID AND EXISTS (SELECT 1 FROM %1 l JOIN DataRow r ON r.DataRowID = l.DataRowID "
                            "AND r.LastVersion = l.Version AND r.Deleted = 0 WHERE l.OriginDataRowID = c.OriginDataRowID AND l.DataRowID > c.DataRowID "
                            "AND (r.CancelDataRowID IS NOT NULL OR (l.EndDate < ? AND NOT ").arg(table) + HasNewDosage(table, "r") + ") OR "
                    + DataRows(call).Visible(caseBook, select.values) + "))";
    return select;
}

void ChainEntry(Call &call, const char *table, DataRowID id, int version)
{
    Store &store = call.store;
    // Both records must be the same person's: a new dosage must not end the drug of another patient. A chain of dosages can have records of more
    // than one registration, because a copy of the casebook has the drugs of all.
    if (store.Value(QString("SELECT 1 FROM %1 c JOIN DataRow r ON r.DataRowID = c.DataRowID JOIN DataRow o ON o.DataRowID IN "
                            "(c.OriginDataRowID, c.ChangesDataRowID) WHERE c.DataRowID = ? AND c.Version = ? "
                            "AND (%2 <> %3 OR o.RecordClass <> r.RecordClass)").arg(table, fields::PersonOf("o"), fields::PersonOf("r")),
                    {id, version}).isValid())
        throw ServerError(erWrongLinkedDataRow);
    if (version > 1 && store.Tables().Get(table).Find("StrengthNum")) {         // else it is sent by itself
        const auto versions = KnownOfRows<TakenDrug>(store.Read(QString("SELECT c.* FROM %1 c WHERE c.DataRowID = ? AND c.Version >= ?").arg(table), {id, version - 1}));
        if (!versions.back().IsTakenLike(versions.front()))
            CallBack(call, id, Told::Otherwise);
    }
    // A drug that the caller may not change goes on beside the new dosage.
    SqlValues values{id, version};
    const QString visible = DataRows(call).Visible({}, values);
    store.Run(QString("UPDATE %1 SET ChangesDataRowID = NULL WHERE DataRowID = ? AND Version = ? AND ChangesDataRowID IS NOT NULL AND NOT EXISTS "
                      "(SELECT 1 FROM DataRow r JOIN UnitJournalType w ON w.JournalTypeID = r.JournalTypeID WHERE r.DataRowID = %1.ChangesDataRowID AND ").arg(table)
                  + visible + QString(" AND w.UnitID = ? AND w.AccessType >= ?) AND NOT EXISTS (SELECT 1 FROM %1 f WHERE f.DataRowID = %1.DataRowID "
                                      "AND f.Version = %1.Version - 1 AND f.ChangesDataRowID = %1.ChangesDataRowID)").arg(table),
              values + SqlValues{call.unit, alChange});
    store.Run(QString("UPDATE %1 SET OriginDataRowID = COALESCE((SELECT f.OriginDataRowID FROM %1 f WHERE f.DataRowID = %1.ChangesDataRowID AND f.Version = 1), "
                      "DataRowID) WHERE DataRowID = ? AND Version = ? AND OriginDataRowID IS NULL").arg(table), {id, version});
    if (const DataRowID former = ChangedBy(store, table, id)) {
        DropCachedText(store, former);
        if (version == 1)
            GoOnIn(store, id, former);
        CallBack(call, former, Told::Otherwise);
    }
}

void UnchainEntry(Call &call, const char *table, DataRowID id)
{
    const DataRowID before = ChangedBy(call.store, table, id);
    DropCachedText(call.store, before);
    // The dosage after the deleted one is linked to the one before it, which would otherwise become current, too.
    if (before) {
        call.store.Run(QString("UPDATE %1 SET ChangesDataRowID = ? WHERE ChangesDataRowID = ?").arg(table), {before, id});
        IsLastThere(call.store, table, before) ? CallBack(call, id, Told::GivenUp) : GoOnIn(call.store, before, id);
    }
}

DataRowID SaveDoseChange(Call &call, const RecordClass &type, const Recordset &entry, DataRowID changed, int version)
{
    call.Alone(type.table);
    DataRows rows(call);
    const Recordset old = rows.Get(type, changed, WithDoseChange(type.table));
    if (old.IsEmpty())
        throw ServerError(erDataRowNotFound);
    call.NeedWrite(old.Get<CaseBookID>("JournalTypeID"));
    if (old.Bool("Deleted"))
        throw ServerError(erDataRowDeleted);
    if (old.Int("CancelDataRowID"))
        throw ServerError(type.canceledError);
    // "version" is what the user has seen. If a colleague has corrected the entry since, the correction would be lost, or the new dosage be meant
    // for another strength.
    if (old.Int("DoseChangedDataRowID") || old.Int("Version") != version)
        throw ServerError(erModifyNotLastVersion);
    if (entry.RowCount() != 1 || entry.State(0) != RowState::New)
        throw ServerError(erMultipleRecords);
    Recordset next = entry.Clone();
    next.First();
    next.Edit();
    for (const TableColumn &column : type.columns)
        if (const int field = entry.Field(QString(column.name)); !entry.IsWritten(0, field) || !qstrcmp(column.name, "OriginDataRowID"))
            CopyFieldValues(next, old, {column.name});
    next.Set("ChangesDataRowID", old.Int("DataRowID"));
    if (old.Bool("Private") && old.Get<UnitID>("UnitID") == call.unit)         // users of another unit would lose sight of the drug
        next.Set("Private", true);
    next.Post();
    return rows.Save(type, next);
}

void DiscontinueEntry(Call &call, const RecordClass &type, DataRowID id, int version, AnyUserID by, DateTime date, const QString &comment)
{
    call.Alone(type.table);
    DataRows rows(call);
    // A colleague has changed the dosage since: the drug would seem to be stopped, and go on in the new dosage.
    if (rows.Get(type, id, WithDoseChange(type.table)).Int("DoseChangedDataRowID"))
        throw ServerError(erModifyNotLastVersion);
    rows.Cancel(type, id, version, by, date, comment);
}

static constexpr MedicationList lists[] = {{"ZRKPrescriptionSv", "PrescSV", "PrescSVFormLine"}, {"ZRKPrescriptionDk", "PrescDk", "PrescDkSetLine"},
                                           {"ZRKPrescriptionInt", "Presc", nullptr}};

// The entry "e" was deleted, stopped or got another dosage.
static QString IsOver(const char *entries)
{
    return "(e.Deleted = 1 OR e.CancelDataRowID IS NOT NULL OR " + HasNewDosage(entries, "e") + ')';
}

QString PresentDosage(const char *table, const QString &entry)
{
    return QString("(SELECT MAX(e.DataRowID) FROM %1 o JOIN %1 p ON p.OriginDataRowID = o.OriginDataRowID JOIN DataRow e ON e.DataRowID = p.DataRowID "
                   "WHERE o.DataRowID = %2 AND NOT %3)").arg(table, entry, IsOver(table));
}

QString WhatIsToTell(const QString &record)
{
    QStringList told{QString("SELECT f.DataRowID AS Drug, f.DataRowID AS ID, 0 AS IsNewer, 1 AS IsTaken, '' AS Name FROM DataRow f WHERE f.DataRowID = %1 "
                             "AND f.Deleted = 0 AND f.RecordClass NOT IN (%2, %3, %4)").arg(record).arg(rcPrescSVForm).arg(rcPrescDkSet).arg(rcPresc)};
    for (const MedicationList &list : lists)
        told << QString("SELECT COALESCE(d.OriginDataRowID, -f.DataRowID), COALESCE(d.DataRowID, -f.DataRowID), CASE WHEN d.DataRowID > l.%5 AND e.Deleted = 0 THEN 1 ELSE 0 END, "
                        "CASE WHEN d.DataRowID IS NULL OR (%1 AND NOT %2) THEN 1 ELSE 0 END, COALESCE(o.Name, l.Name) FROM DataRow f "
                        "JOIN %3 l ON l.DataRowID = f.DataRowID AND l.Version = f.LastVersion LEFT JOIN %4 o "
                        "ON o.DataRowID = l.%5 AND o.Version = 1 LEFT JOIN %4 d ON d.OriginDataRowID = o.OriginDataRowID AND d.Version = 1 "
                        "LEFT JOIN DataRow e ON e.DataRowID = d.DataRowID WHERE f.DataRowID = %6 AND f.Deleted = 0")
                    .arg(list.lines ? "1 = 1" : "d.DataRowID = f.DataRowID", IsOver(list.entries), list.lines ? list.lines : list.entries, list.entries,
                         list.lines ? "PrescDataRowID" : "DataRowID", record);
    return '(' + told.join(" UNION ALL ") + ')';
}

const MedicationList *MedicationListOf(const QString &messageType)
{
    const auto found = std::ranges::find(lists, messageType, &MedicationList::messageType);
    return found == std::end(lists) ? nullptr : found;
}

std::vector<FormerLine> MedicationList::FormerLines(Store &store, DataRowID row, int version) const
{
    struct Told : TakenDrug {
        DataRowID entry;
        static constexpr auto Fields() { return std::tuple_cat(TakenDrug::Fields(), std::tuple{Field{"PrescDataRowID", &Told::entry}}); }
    };
    std::vector<FormerLine> former;
    for (const Told &drug : KnownOfRows<Told>(store.Read(QString("SELECT l.* FROM %1 l WHERE l.DataRowID = ? AND l.Version = ? AND l.PrescDataRowID IS NOT NULL")
                                                             .arg(lines), {row, version}))) {
        const auto taken = KnownOfRows<TakenDrug>(store.Read(
            QString("SELECT n.* FROM %1 o JOIN %1 n ON n.OriginDataRowID = o.OriginDataRowID JOIN DataRow e ON e.DataRowID = n.DataRowID AND e.LastVersion = n.Version "
                    "WHERE o.DataRowID = ? AND o.Version = 1 AND NOT ").arg(entries) + IsOver(entries), {drug.entry}));
        if (std::ranges::none_of(taken, [&](const TakenDrug &entry) { return entry.IsSameDrug(drug) && entry.Says(drug.dosage); }))
            former.push_back({drug.entry, drug.name, !taken.empty()});
    }
    return former;
}

QString MedicationList::FormerDrug(Store &store, DataRowID row, int version) const
{
    const QString drugs = lines ? QString("SELECT l.PrescDataRowID FROM %1 l WHERE l.DataRowID = ? AND l.Version = ?").arg(lines) : "?";
    store.Run("UPDATE DataRow SET LastVersion = LastVersion WHERE DataRowID IN (" + drugs + ')', lines ? SqlValues{row, version} : SqlValues{row});
    if (!lines)
        return store.Value(QString("SELECT t.Name FROM %1 t JOIN DataRow e ON e.DataRowID = t.DataRowID WHERE t.DataRowID = ? AND t.Version = ? AND ").arg(entries)
                               + IsOver(entries), {row, version}).toString();
    const auto former = FormerLines(store, row, version);
    return former.empty() ? QString() : former.front().name;
}

QString ChildFields(const ChildTable &table)
{
    QString fields = QString("t.") + table.key;
    for (const TableColumn &column : table.columns)
        fields += QString(", t.") + column.name;
    return fields;
}

Recordset SentDrug(Call &call, const RecordClass &type, const RecordClass *forms, DataRowID drug, DataRowID beside)
{
    const QString dosage = call.store.Tables().Get(type.table).Find("ShortDosage") ? "COALESCE(NULLIF(Dosage, ''), ShortDosage) AS Dosage" : "Dosage";
    const QString told = forms ? QString("(SELECT f.DataRowID, f.Version, f.DeliveryType, n.PrescDataRowID AS ToldID, Name, Strength, StrengthNum, StrengthUnit, "
                                         "Form, %3 FROM %1 f JOIN %2 n ON n.DataRowID = f.DataRowID AND n.Version = f.Version)")
                                     .arg(forms->table, forms->children[0].name, dosage)
                               : QString("(SELECT DataRowID, Version, '' AS DeliveryType, DataRowID AS ToldID, Name, Strength, 0.0 AS StrengthNum, '' AS StrengthUnit, "
                                         "Form, %2 FROM %1)").arg(type.table, dosage);
    SqlValues values{drug};
    // All its dosages are one drug, also one that was deleted since. Of a record each receiver has the last version that has reached him, which may leave the
    // drug out, and keeps it when the record is deleted. Where the last prescription was called back or refused, the patient has the former one.
    return call.store.Read(
        "SELECT MAX(HasLeft) OVER () AS HasLeft:bool, MAX(MayStillLeave) OVER () AS MayStillLeave:bool, MAX(MayBeOnPaper) OVER () AS MayBeOnPaper:bool, "
        "CASE WHEN Ended = 'C' THEN 1 ELSE 0 END AS CalledBack:bool, MAX(WaitsFor) OVER () AS WaitsFor:int, "
        "FIRST_VALUE(Name) OVER last AS Name:text, FIRST_VALUE(Strength) OVER last AS Strength:text, FIRST_VALUE(StrengthNum) OVER last AS StrengthNum:real, "
        "FIRST_VALUE(StrengthUnit) OVER last AS StrengthUnit:text, FIRST_VALUE(Form) OVER last AS Form:text, "
        "FIRST_VALUE(CASE WHEN Ended = '' THEN Dosage END) OVER last AS Dosage:memo FROM (SELECT l.Name, l.Strength, l.StrengthNum, l.StrengthUnit, l.Form, r.DataRowID, s.MsgOutID, CASE WHEN m.AckRecv IS NULL THEN 0 ELSE 1 END AS HasLeft, "
        "CASE WHEN m.Canceled = 1 AND m.FileID IS NOT NULL THEN 1 ELSE 0 END AS MayStillLeave, "
        "CASE WHEN s.MsgOutID <> COALESCE(m.MsgOutID, 0) THEN 'R' WHEN m.Canceled = 1 AND m.FileID IS NULL THEN 'C' ELSE '' END AS Ended, "
        "CASE WHEN t.DataRowID IS NULL THEN 0 ELSE r.OwnerID END AS WaitsFor, "
        "CASE WHEN l.DeliveryType IN ('P', '') THEN 1 ELSE 0 END AS MayBeOnPaper, "
        "CASE WHEN t.DataRowID IS NULL AND (m.AckRecv IS NOT NULL OR COALESCE(m.Canceled, 1) = 1) THEN COALESCE(l.Dosage, '') END AS Dosage "
        "FROM DataRow r JOIN " + told + QString(" l ON l.DataRowID = r.DataRowID AND l.ToldID IN (SELECT e.DataRowID FROM %1 o "
        "JOIN %1 e ON e.OriginDataRowID = o.OriginDataRowID WHERE o.DataRowID = ?)").arg(type.table)
        + " LEFT JOIN ToSend t ON t.DataRowID = r.DataRowID AND " + IsToSend()
        + " LEFT JOIN SentVersion s ON s.DataRowID = r.DataRowID "
        "LEFT JOIN MessageOut m ON m.MsgOutID = s.MsgOutID AND m.AppAckError = 0 WHERE r.DataRowID <> " + QString::number(beside.value)
        + " AND l.Version = COALESCE(s.Version, r.LastVersion) "
        "AND (r.Deleted = 0 OR m.FileID IS NOT NULL OR s.MsgOutID <> COALESCE(m.MsgOutID, 0)) "
        "AND (s.MsgOutID IS NOT NULL OR t.DataRowID IS NOT NULL OR l.DeliveryType IN ('P', 'T', 'E')) "
        "AND NOT EXISTS (SELECT 1 FROM SentVersion n JOIN MessageOut x ON x.MsgOutID = n.MsgOutID AND x.AckRecv IS NOT NULL AND x.AppAckError = 0 "
        "AND x.ToAddressID = m.ToAddressID WHERE n.DataRowID = s.DataRowID AND n.MsgOutID > s.MsgOutID) AND " + DataRows(call).Visible({}, values)
        + ") d WINDOW last AS (ORDER BY CASE WHEN WaitsFor = 0 AND Ended <> '' THEN 1 ELSE 0 END, DataRowID DESC, MsgOutID DESC) "
          "ORDER BY MsgOutID DESC NULLS LAST, DataRowID DESC LIMIT 1", values);
}

Recordset RowsBelow(Call &call, const RecordClass &type, int child, PatientID patient, CaseBookID caseBook, const DataRowSelect &more)
{
    const ChildTable &table = type.children[child];
    SqlValues values = more.values + SqlValues{patient, type.number};
    QString select = QString("SELECT %1, %2, r.ImportedFrom "
                             "FROM DataRow r JOIN DataRowVersion v ON v.DataRowID = r.DataRowID AND v.Version = r.LastVersion "
                             "JOIN %3 c ON c.DataRowID = r.DataRowID AND c.Version = v.Version "
                             "JOIN %4 t ON t.DataRowID = r.DataRowID AND t.Version = v.Version %5 WHERE ")
                         .arg(fields::record, more.fields, type.table, table.name, more.joins);
    if (!more.where.isEmpty())
        select += more.where + " AND ";
    select += "r.PatientID = ? AND r.RecordClass = ? AND r.Deleted = 0 AND " + DataRows(call).Visible(caseBook, values)
              + " ORDER BY v.DataDate DESC NULLS LAST, r.DataRowID DESC, t.SortOrder, t." + table.key;
    if (more.limit > 0) {
        select += " LIMIT ?";
        values << more.limit;
    }
    return call.store.Read(select, values);
}

void NeedOwnEntries(Call &call, const char *lineTable, int entryClass, DataRowID id, int version)
{
    if (call.store.Value(QString("SELECT 1 FROM %1 l JOIN DataRow r ON r.DataRowID = l.DataRowID JOIN DataRow e ON e.DataRowID = l.PrescDataRowID "
                                 "WHERE l.DataRowID = ? AND l.Version = ? AND (%2 <> %3 OR e.RecordClass <> ?)").arg(lineTable, fields::PersonOf("e"), fields::PersonOf("r")),
                         {id, version, entryClass}).isValid())
        throw ServerError(erWrongLinkedDataRow);
}

// All versions have the tag of the first one, by which the pharmacy knows a changed prescription.
void GiveTag(Call &call, const char *table, DataRowID id, int version)
{
    const QString tag = version == 1 ? QUuid::createUuid().toString(QUuid::WithoutBraces).toUpper()
                                     : call.store.Value(QString("SELECT Tag FROM %1 WHERE DataRowID = ? AND Version = 1").arg(table), {id}).toString();
    call.store.Run(QString("UPDATE %1 SET Tag = ? WHERE DataRowID = ? AND Version = ?").arg(table), {tag, id, version});
}

void MarkDone(Recordset &row)
{
    row.Set("Done", true);
}

void AddPrescriptionRegisters(Server &server)
{
    server.Add(tables);
}

Recordset Joined(Recordset first, Recordset second)
{
    for (int row = 0; row < second.RowCount(); ++row)
        first.AddRow(ValuesOfRow(second, row));
    first.First();
    return first;
}
