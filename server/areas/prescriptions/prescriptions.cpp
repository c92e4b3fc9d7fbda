#include "server/areas/prescriptions/prescriptions.h"
#include "core/facade/prescriptions/drug.h"
#include "server/givendrugs.h"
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

// The text of an entry in the casebook says when and by whom its dosage was changed.
void DropCachedText(Store &store, DataRowID id)
{
    if (id)
        store.Run("DELETE FROM JournalCache WHERE DataRowID = ?", {id});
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

QString HasNewDosage(const char *table, const char *e)
{
    return QString("EXISTS (SELECT 1 FROM %1 n JOIN DataRow x ON x.DataRowID = n.DataRowID AND x.LastVersion = n.Version AND x.Deleted = 0 "
                   "WHERE n.ChangesDataRowID = %2.DataRowID)").arg(table, e);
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
            CallBack(call, id, Because::Changed);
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
        if (version == 1)               // what is to be sent leaves in the new dosage; the former one keeps its row for when that is deleted
            store.Run("INSERT INTO ToSend (DataRowID, Description, Created, CreatedBy, AfterMsgOutID) "
                      "SELECT ?, Description, Created, CreatedBy, AfterMsgOutID FROM ToSend WHERE DataRowID = ?", {id, former});
        CallBack(call, former, Because::Changed);
    }
}

void UnchainEntry(Call &call, const char *table, DataRowID id)
{
    const DataRowID before = ChangedBy(call.store, table, id);
    DropCachedText(call.store, before);
    // The dosage after the deleted one is linked to the one before it, which would otherwise become current, too.
    if (before) {
        call.store.Run(QString("UPDATE %1 SET ChangesDataRowID = ? WHERE ChangesDataRowID = ?").arg(table), {before, id});
        CallBack(call, id, Because::GivenUp);           // the former one is to be sent if it was before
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

const MedicationList *MedicationListOf(const QString &messageType)
{
    const auto found = std::ranges::find(medicationLists, messageType, &MedicationList::messageType);
    return found == std::end(medicationLists) ? nullptr : found;
}

QString ChildFields(const ChildTable &table)
{
    QString fields = QString("t.") + table.key;
    for (const TableColumn &column : table.columns)
        fields += QString(", t.") + column.name;
    return fields;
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
              + " ORDER BY " + fields::newestFirst + ", t.SortOrder, t." + table.key;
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

void TakePlaceOfWaiting(Call &call, DataRowID form)
{
    call.store.Run("DELETE FROM ToSend WHERE DataRowID = ?", {form});          // what was not read out before is to be telephoned now
    const Ledger ledger(call.store, {form});
    for (const Ledger::Message &each : ledger.messages)
        if (each.state == Ledger::Waits && ledger.IsGivenByHand(each))
            SendLater(call, each.id);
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
