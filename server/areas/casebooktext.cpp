#include "server/areas/casebooktext.h"
#include "core/base/dates.h"
#include "core/base/moduleid.h"
#include "formats/xml/xmlnode.h"
#include "server/areas/prescriptions/prescriptions.h"
#include "server/likeness.h"

namespace {
struct Texts {
    Q_DECLARE_TR_FUNCTIONS(CaseBookText)
};

bool IsTerm(const TableColumn &column) { return column.table && !qstrcmp(column.table, "Term"); }
bool IsRecord(const TableColumn &column) { return column.table && !qstrcmp(column.table, "DataRow"); }
bool IsCarried(const TableColumn &column) { return column.carries != Carries::Nothing; }

// Whether the column points to a register, which has other numbers in each clinic. Records hold the texts as well, and only these are sent.
bool IsRegister(const TableColumn &column)
{
    if (column.table)
        return !IsTerm(column) && !IsRecord(column) && !IsCarried(column);
    return column.type == ColumnType::Int && column.null && !column.fromZero && QByteArray(column.name).endsWith("ID");
}

// What a carried row holds besides numbers, which mean nothing elsewhere.
QList<TableColumn> ContentColumns(const TableInfo &table)
{
    QList<TableColumn> columns = table.columns;
    columns.removeIf([](const TableColumn &column) {
        const QByteArray name = column.name;
        return column.key || column.table || name == "Active" || name.endsWith("Fold")
            || (column.type == ColumnType::Int && (name.endsWith("ID") || name.endsWith("By")));
    });
    return columns;
}

TableColumn KeyOf(const ChildTable &table)
{
    return table.keyPicture ? CarriedPicture(Int(table.key), table.keyPicture) : Int(table.key);
}

QString ToText(const QVariant &value)
{
    if (value.canConvert<DateTime>())
        return DateTimeToXML(value.value<DateTime>());
    return value.typeId() == QMetaType::QByteArray ? QString::fromLatin1(value.toByteArray().toBase64()) : value.toString();
}

QVariant FromText(ColumnType type, const QString &text)
{
    switch (type) {
    case ColumnType::Time: case ColumnType::Day: return QVariant::fromValue(XMLToDateTime(text));
    case ColumnType::Blob: return QByteArray::fromBase64(text.toLatin1());
    case ColumnType::Real: case ColumnType::Money: return text.toDouble();
    case ColumnType::Bool: return QVariant(text).toBool();
    default: return text;
    }
}

// Letters beyond ASCII are escaped, since some receivers read the text in an 8-bit code page, and so is CR, which every XML reader drops.
QString ToAscii(const QString &text)
{
    QString plain;
    plain.reserve(text.size());
    for (const uint sign : text.toUcs4())
        sign < 128 && sign != '\r' ? plain += QChar(sign) : plain += "&#" + QString::number(sign) + ';';
    return plain;
}

struct Chosen {
    const RecordClass &type;
    Recordset rows;
};

// Left out are private entries of other units, and their entries in a casebook that is private to units: the caller may open these to read
// them, not to hand them on. Drafts are left out, too, unless an earlier version of the record was completed.
Recordset ListOf(const RecordClass &type, Call &call, const CaseBookChoice &choice)
{
    const DataRowSelect select{.where = "r.JournalTypeID = ? AND EXISTS (SELECT 1 FROM DataRowVersion d WHERE d.DataRowID = r.DataRowID AND d.Draft = 0) "
                                        "AND (r.Private = 0 OR ? = 1) AND (r.UnitID = ? OR r.OwnerID = ? OR (r.Private = 0 "
                                        "AND EXISTS (SELECT 1 FROM JournalType t WHERE t.JournalTypeID = r.JournalTypeID AND t.UnitPrivate = 0)))",
                               .values = {choice.caseBook, choice.withPrivate, call.unit, call.user},
                               .order = "r.DataRowID"};          // records of one day keep their order at the receiver
    return DataRows(call).List(type, choice.patient, choice.caseBook, select);
}

std::vector<Chosen> Choose(const Server &server, Call &call, const CaseBookChoice &choice)
{
    std::vector<Chosen> chosen;
    for (const int module : choice.modules)
        for (int number = module * 10; number < module * 10 + 10; ++number)
            if (server.HasClass(number) && call.MayUse(module))
                chosen.push_back({server.Class(number), ListOf(server.Class(number), call, choice)});
    return chosen;
}

// Names of clinics and units change, and others have the same.
QString StoreName(Store &store)
{
    return store.Value("SELECT Store FROM StoreName").toString();
}

QString NeedStoreName(Call &call)
{
    if (StoreName(call.store).isEmpty()) {
        call.Alone("StoreName");
        if (StoreName(call.store).isEmpty())
            call.store.Insert("StoreName", {{"StoreNameID", 1}, {"Store", QUuid::createUuid().toString()}});
    }
    return StoreName(call.store);
}

class CopyWriter {
public:
    CopyWriter(const Server &server, Call &call) : server_(server), call_(call), store_(call.store) {}

    QString Write(const CaseBookChoice &choice)
    {
        root_.SetAttribute("Name", store_.Value("SELECT Name FROM JournalType WHERE JournalTypeID = ?", {choice.caseBook}).toString());
        root_.SetAttribute("Store", NeedStoreName(call_));
        const Recordset person = PatientSummary(store_, choice.patient);
        QStringList told{"Name", "NMark", "CodeNumber", "BirthDate", "Sex"};
        if (person.Text("CodeNumberType") != "C")
            told.removeOne("CodeNumber");
        for (const QString &field : told)
            if (!person.IsNull(field))
                root_.Child("Patient").Child(field).SetNodeText(ToText(person.Value(field)));
        std::vector<Chosen> chosen = Choose(server_, call_, choice);
        for (auto &[type, rows] : chosen)
            for (rows.First(); !rows.Eof(); rows.Next())
                sent_ << rows.Int("DataRowID");
        if (LeavesRecordsOut(server_, call_, choice) || HasUnsent(choice))
            remark_ = ' ' + Texts::tr("Some records are filtered out") + '.';
        for (auto &[type, rows] : chosen)
            for (rows.First(); !rows.Eof(); rows.Next())
                WriteRecord(type, rows.Bool("Draft") ? Completed(type, rows.Get<DataRowID>("DataRowID")) : rows);
        return ToAscii(document_.XML());
    }

private:
    // Private entries, too. The patient's paper is silent about these, since employers read it.
    bool HasUnsent(const CaseBookChoice &choice)
    {
        return store_.Value("SELECT 1 FROM DataRow r WHERE r.PatientID IN " + fields::allRegistrations + " AND r.JournalTypeID = ? AND r.Deleted = 0 "
                            "AND r.ModuleID > 0 AND r.CancelsDataRowID IS NULL AND r.DataRowID NOT IN ? AND EXISTS (SELECT 1 FROM DataRowVersion d WHERE d.DataRowID = r.DataRowID "
                            "AND d.Draft = 0) LIMIT 1", {choice.patient, choice.caseBook, SqlValue::List(sent_.values())}).isValid();
    }

    // The newest completed version of a record that has a draft now: drafts are not sent.
    Recordset Completed(const RecordClass &type, DataRowID id)
    {
        return DataRows(call_).GetVersion(type, id, store_.Value("SELECT MAX(Version) FROM DataRowVersion WHERE DataRowID = ? AND Draft = 0", {id}).toInt());
    }

    void WriteRecord(const RecordClass &type, const Recordset &row)
    {
        const TXMLNode record = TXMLItems(root_, "Record").Append();
        const DataRowID id = row.Get<DataRowID>("DataRowID");
        record.SetAttribute("ID", QString::number(id.value));
        record.SetAttribute("Class", QString::number(type.number));
        record.SetAttribute("Unit", store_.Value("SELECT Name FROM Unit WHERE UnitID = ?", {row.Int("UnitID")}).toString());
        for (const auto &[attribute, field] : {std::pair("Owner", "OwnedBy"), {"Signer", "SignedBy"}, {"CanceledBy", "CanceledBy"}})
            if (!row.IsNull(field))
                record.SetAttribute(attribute, FindUser(store_, row.Get<UserDataID>(field), "d.Name").Text("Name"));
        for (const char *const field : {"Version", "DataDate", "UseTime", "Private", "SignedDate", "CanceledDate", "ImportedFrom"})
            if (!row.IsNull(field))
                record.SetAttribute(field, ToText(row.Value(field)));
        if (!remark_.isEmpty())         // every receiver shows this text with the record
            record.SetAttribute("ImportedFrom", (row.Text("ImportedFrom") + remark_).trimmed());
        // An imported record that nobody has changed here is sent with its first number. A receiver who wrote it, or has it from that clinic, then
        // does not file it twice.
        const Recordset origin = store_.Read("SELECT Store, SenderNumber, SenderVersion FROM DataRowOrigin WHERE DataRowID = ? AND Version = ? AND Store <> ''",
                                             {id, row.Int("Version")});
        if (!origin.IsEmpty())
            for (const auto &[attribute, field] : {std::pair("OriginStore", "Store"), {"OriginID", "SenderNumber"}, {"OriginVersion", "SenderVersion"}})
                record.SetAttribute(attribute, origin.Text(field));
        WriteFields(record, row, type.columns);
        const QList<Recordset> children = DataRows(call_).Children(type, row);
        for (int child = 0; child < children.size(); ++child) {
            const ChildTable &table = type.children[child];
            Recordset below = children[child];
            // Left out are rows that name a record which is not sent: the line of a prescription form would tell the receiver of that drug.
            const auto staysHere = [&](const TableColumn &column) { return IsRecord(column) && !column.null && !sent_.contains(below.Int(column.name)); };
            for (below.First(); !below.Eof(); below.Next()) {
                if (std::ranges::any_of(table.columns, staysHere))
                    continue;
                const TXMLNode node = TXMLItems(record, table.name).Append();
                if (!table.firstID)
                    node.SetAttribute("Key", below.Text(table.key));
                if (table.keyPicture)
                    Carry(KeyOf(table), below.Int(table.key));
                WriteFields(node, below, table.columns);
            }
        }
    }

    void WriteFields(const TXMLNode &node, const Recordset &row, std::span<const TableColumn> columns)
    {
        for (const TableColumn &column : columns) {
            const QString name = FieldName(column);
            if (IsRegister(column) || row.IsNull(name))
                continue;
            if (IsCarried(column))
                Carry(column, row.Int(name));
            if (!IsTerm(column)) {
                node.Child(name).SetNodeText(ToText(row.Value(name)));
                continue;
            }
            const Recordset term = store_.Read("SELECT t.TermName, t.Unit, (SELECT MIN(x.TermUsageID) FROM TermUse x WHERE x.TermID = t.TermID) AS Usage:int "
                                               "FROM Term t WHERE t.TermID = ?", {row.Int(name)});
            node.Child(name).SetNodeText(term.Text("TermName"));
            node.Child(name).SetAttribute("Usage", term.Text("Usage"));
            node.Child(name).SetAttribute("Unit", term.Text("Unit"));
        }
    }

    // Adds the row to the text, once for all records that name it.
    void Carry(const TableColumn &column, int id)
    {
        const TableInfo &table = server_.Tables().Get(column.table);
        if (!carried_.emplace(table.name, id).second)
            return;
        const TXMLNode node = TXMLItems(root_, "Content").Append();
        node.SetAttribute("Table", table.name);
        node.SetAttribute("ID", QString::number(id));
        WriteFields(node, store_.Read(QString("SELECT t.* FROM %1 t WHERE t.%2 = ?").arg(table.name, table.columns.first().name), {id}), ContentColumns(table));
    }

    const Server &server_;
    Call &call_;
    Store &store_;
    const TXMLDocument document_;
    const TXMLNode root_ = document_.CreateDocumentElement("CaseBook");
    QSet<int> sent_;
    QString remark_;
    std::set<std::pair<QString, int>> carried_;
};

// The code number alone does not tell who the patient is, since clinics give the same reserve numbers, and one digit makes it that of a twin.
Recordset FindPatient(Store &store, const TXMLNode &person, PatientID patient)
{
    const auto text = [&](const char *name) { return person.Child(name).NodeText().trimmed(); };
    const SqlValue number = CodeNumberKey(text("CodeNumber"));
    const Recordset found =
        store.Read(QString("SELECT PatientID, Name, CodeNumber, BirthDate, Sex FROM Patient "
                           "WHERE %1 = ?").arg(patient ? "PatientID" : "CodeNumberKey"),
                                       {patient ? SqlValue(patient) : number});
    if (found.RecordCount() != 1)
        throw ServerError(erPatientMissing);
    const DateTime born = text("BirthDate").isEmpty() ? EmptyDate : XMLToDateTime(text("BirthDate")).Day();
    TZVPerson named;
    named.name = text("Name");
    named.codeNumber = text("CodeNumber");
    named.birthDate = born;
    named.sex = text("Sex");
    const QString sex = named.sex, sexHere = found.Text("Sex").trimmed();
    const bool bothBorn = !born.IsEmpty() && !found.IsNull("BirthDate");
    const bool isNamesake = Store::Fold(text("Name")) == Store::Fold(found.Text("Name"));
    if (number.Value() != CodeNumberKey(found.Text("CodeNumber")).Value()
        || (bothBorn ? born != found.Date("BirthDate") : !number.Value().isValid() || !isNamesake)
        || (!sex.isEmpty() && !sexHere.isEmpty() && sex != sexHere)
        // Whoever has chosen the patient was asked.
        || (!patient && !IsSurelySame(store, named, found.Get<PatientID>("PatientID"))))
        throw FacadeError(erPatientChanged, Texts::tr("The casebook was not filed. It is that of %1. The patient here is %2.")
                                                .arg(NameAndNumbers(named), NameAndNumbers(TZVPerson::FromRow(found))));
    return found;
}

// A term that is missing here, or has another unit, is added when the record needs one. It is not active, so users cannot choose it.
int FindTerm(Store &store, const TXMLNode &node, bool needed)
{
    const bool hasUnit = node.HasAttribute("Unit");         // not in the copies of earlier senders
    const QString name = node.NodeText(), unit = node.Attribute("Unit");
    const QVariant known = store.Value("SELECT t.TermID FROM Term t LEFT JOIN TermUse x ON x.TermID = t.TermID AND x.TermUsageID = ? WHERE t.TermName = ? "
                                       "AND (? = 0 OR COALESCE(t.Unit, '') = ?) ORDER BY CASE WHEN x.TermID IS NULL THEN 1 ELSE 0 END, t.TermID LIMIT 1",
                                       {node.Attribute("Usage").toInt(), name, needed && hasUnit, unit});
    if (known.isValid() || !needed)
        return known.toInt();
    const int id = store.NextID("TermID");
    store.Insert("Term", {{"TermID", id}, {"TermName", name}, {"TermType", 1}, {"Unit", unit}});
    return id;
}

// Owner and signer at the sending clinic, put behind the origin that the record had there already.
QString OriginText(const TXMLNode &record, const QString &sender)
{
    QStringList parts{Texts::tr("From %1: written by %2, %3").arg(sender, record.Attribute("Owner"), record.Attribute("Unit"))};
    if (const QString day = record.Attribute("SignedDate").left(10); !day.isEmpty())
        parts << (record.Attribute("Signer").isEmpty() ? Texts::tr("signed %1").arg(day) : Texts::tr("signed by %1 %2").arg(record.Attribute("Signer"), day));
    else
        parts << (QVariant(record.Attribute("Draft")).toBool() ? Texts::tr("draft") : Texts::tr("not signed"));
    if (const QString by = record.Attribute("CanceledBy"); !by.isEmpty())
        parts << Texts::tr("discontinued by %1").arg(by);
    return (record.Attribute("ImportedFrom") + ' ' + parts.join("; ") + '.').trimmed().left(1000);       // every editor shows the whole text
}

class CopyReader {
public:
    CopyReader(const Server &server, Call &call, CaseBookID caseBook, const QString &sender, int message)
        : server_(server), call_(call), store_(call.store), caseBook_(caseBook), sender_(sender), message_(message) {}

    PatientID Read(const TXMLNode &root, PatientID patient)
    {
        const Recordset found = FindPatient(store_, root.Child("Patient"), patient);
        patient_ = found.Get<PatientID>("PatientID");
        patientIsPrivate_ = PatientSummary(store_, patient_).Bool("Private");
        storeThere_ = root.Attribute("Store");
        std::list<Record> records;
        for (const TXMLNode &node : root.ChildNodes()) {
            if (node.NodeName() == "Content")
                contents_[{node.Attribute("Table"), node.Attribute("ID").toInt()}] = node;
            if (node.NodeName() != "Record")
                continue;
            const int number = node.Attribute("Class").toInt();
            if (!server_.HasClass(number))
                throw Error(Texts::tr("The casebook holds records that this clinic does not know: %1").arg(number));
            if (!call_.MayUse(server_.Class(number).Module()))
                throw ServerError(erInsufficientRights);
            records.push_back({node, server_.Class(number)});
            records_[node.Attribute("ID").toInt()] = &records.back();
        }
        // A prescription that is sent at this moment would not be called back, though its drug is taken in another dosage then.
        for (const MedicationList &list : medicationLists)
            if (std::ranges::any_of(records, [&](const Record &record) { return !qstrcmp(record.type.table, list.entries); }))
                call_.Alone(list.entries);
        for (Record &record : records)
            File(record, 0);
        // A record can name itself, or one that comes later in the text.
        for (const Record &record : records)
            for (const TableColumn &column : record.type.columns)
                if (record.isWritten && IsRecord(column))
                    if (const Record *other = Named(record.node, column))
                        store_.Run(QString("UPDATE %1 SET %2 = ? WHERE DataRowID = ? AND Version >= ?").arg(record.type.table, column.name),
                                   {other->id, record.id, record.version});
        NeedCaseBook(records);
        return patient_;
    }

private:
    struct Record {
        TXMLNode node;
        const RecordClass &type;
        DataRowID id = {};              // here
        int version = 1;                // the first version that this copy writes
        bool isBegun = false, isWritten = false;
    };
    using ContentKey = std::pair<QString, int>;         // table and number at the sender

    // Refuses a copy whose records all stand in another casebook already: a user who had chosen the wrong one at first would now be told that the
    // copy is filed, and not find it here.
    void NeedCaseBook(const std::list<Record> &records)
    {
        QList<DataRowID> ids;
        for (const Record &record : records)
            ids << record.id;
        QStringList others;
        for (Recordset rows = store_.Read("SELECT DISTINCT t.JournalTypeID, t.Name FROM DataRow r JOIN JournalType t ON t.JournalTypeID = r.JournalTypeID "
                                          "WHERE r.DataRowID IN ? ORDER BY t.Name", {SqlValue::List(ids)}); !rows.Eof(); rows.Next()) {
            if (rows.Get<CaseBookID>("JournalTypeID") == caseBook_)
                return;
            others << rows.Text("Name");
        }
        if (!others.isEmpty())
            throw Error(Texts::tr("Nothing was filed. The records of this copy stand in another casebook already: %1. File the copy there too. If an earlier copy was filed "
                                  "there by mistake, delete that one first.").arg(others.join(", ")));
    }

    Record *Named(const TXMLNode &node, const TableColumn &column) const
    {
        return node.HasChild(column.name) ? records_.value(node.Child(column.name).NodeText().toInt()) : nullptr;
    }

    // Where a record was written first.
    struct Origin {
        QString store;                  // empty in the copies of earlier senders
        int number, version;
    };
    Origin OriginOf(const TXMLNode &node) const
    {
        if (node.HasAttribute("OriginStore"))
            return {node.Attribute("OriginStore"), node.Attribute("OriginID").toInt(), node.Attribute("OriginVersion").toInt()};
        return {storeThere_, node.Attribute("ID").toInt(), node.Attribute("Version").toInt()};
    }

    // The record of this clinic that comes back in the copy of another one. Store and number are not enough to know it: two clinics that began
    // with the same store have the same store name, and give their later records the same numbers.
    DataRowID OwnRecord(const Record &record, const Origin &origin)
    {
        if (origin.store.isEmpty() || origin.store != StoreName(store_))
            return {};
        SqlValues values{origin.version, origin.number, DataRows(call_).Whose(record.type, patient_), record.type.number, caseBook_};
        const QString visible = DataRows(call_).Visible({}, values);
        const Recordset own = store_.Read("SELECT r.DataRowID, v.DataDate FROM DataRow r JOIN DataRowVersion v ON v.DataRowID = r.DataRowID AND v.Version = ? "
                                          "WHERE r.DataRowID = ? AND r.PatientID IN ? AND r.RecordClass = ? AND (r.Deleted = 0 "
                                          "OR r.JournalTypeID = ?) AND " + visible, values);
        const QString day = record.node.HasAttribute("DataDate") ? record.node.Attribute("DataDate") : QString();
        return own.IsEmpty() || ToText(own.Value("DataDate")) != day ? DataRowID() : own.Get<DataRowID>("DataRowID");
    }

    // The record as it was filed from an earlier copy, and the newest SenderVersion that ever was. What was deleted here stays deleted, unless the message
    // that brought it waits, since it was thought to be another patient's, or is filed anew now.
    Recordset FiledBefore(const Record &record, const Origin &origin)
    {
        SqlValues values{DataRows(call_).Whose(record.type, patient_), record.type.number, origin.store, origin.number, sender_,
                         record.node.Attribute("Unit"), record.node.Attribute("ID").toInt(), caseBook_, message_};
        const QString visible = DataRows(call_).Visible({}, values);
        return store_.Read("SELECT r.DataRowID, r.JournalTypeID, r.Deleted, r.Private, r.SignState, MAX(o.SenderVersion) OVER () AS SenderVersion:int "
                           "FROM DataRow r JOIN DataRowOrigin o ON o.DataRowID = r.DataRowID "
                           "WHERE r.PatientID IN ? AND r.RecordClass = ? AND ((o.Store <> '' AND o.Store = ? AND o.SenderNumber = ?) "
                           "OR (COALESCE(o.Store, '') = '' AND o.Sender = ? AND o.SenderUnit = ? AND o.SenderNumber = ?)) AND "
                           "o.SenderNumber > 0 AND (r.Deleted = 0 OR (r.JournalTypeID = ? AND NOT EXISTS (SELECT 1 FROM DataRowOrigin b "
                           "JOIN MessageIn m ON m.MsgInID = b.MsgInID WHERE b.DataRowID = r.DataRowID AND (m.MsgInID = ? OR m.Status <> 'P')))) AND "
                           + visible + " ORDER BY r.Deleted, o.SenderVersion DESC", values);
    }

    // The id of the filed record, if nobody has changed or signed it here and the caller may change it.
    DataRowID Untouched(const RecordClass &type, const Recordset &filed)
    {
        const auto id = filed.Get<DataRowID>("DataRowID");
        // The text came from another clinic as well, and is not only this sender's to correct.
        if (type.addImported && store_.Value("SELECT 1 FROM DataRowOrigin WHERE DataRowID = ? AND Version = 0", {id}).isValid())
            return {};
        const bool mayChange = call_.Access(filed.Get<CaseBookID>("JournalTypeID")) >= alChange;
        return mayChange && filed.Int("SignState") == ssNotNeeded ? id : DataRowID();
    }

    // The record with all fields empty, since the text of a copy does not contain empty ones.
    Recordset Emptied(const RecordClass &type, DataRowID id)
    {
        Recordset row = DataRows(call_).Get(type, id);
        row.Edit();
        for (const TableColumn &column : type.columns)
            row.Clear(FieldName(column));
        return row;
    }

    void File(Record &record, int depth)
    {
        if (std::exchange(record.isBegun, true))
            return;
        const TXMLNode &node = record.node;
        const RecordClass &type = record.type;
        const Origin origin = OriginOf(node);
        if ((record.id = OwnRecord(record, origin)))
            return;
        const Recordset before = FiledBefore(record, origin);
        const int version = origin.version;
        if (!before.IsEmpty() && (version <= before.Int("SenderVersion") || (before.Bool("Deleted") && !type.addImported))) {
            record.id = before.Get<DataRowID>("DataRowID");
            return;
        }
        if (depth > 100)
            throw Error(Texts::tr("The casebook is damaged."));
        for (const ChildTable &table : type.children)           // the lines of a form need their prescriptions
            for (const TableColumn &column : table.columns)
                if (IsRecord(column))
                    for (const TXMLNode &below : TXMLList<TXMLNode>(node, table.name))
                        if (Record *other = Named(below, column))
                            File(*other, depth + 1);

        DataRows rows(call_);
        own_.clear();
        // The sender's correction becomes the next version. A record that was changed or signed here stays as it is, and the correction is filed
        // beside it.
        const DataRowID former = before.IsEmpty() || before.Bool("Deleted") ? DataRowID() : Untouched(type, before);
        const bool isCorrected = !before.IsEmpty() && (former || !type.addImported);
        Recordset row = former ? Emptied(type, former) : rows.New(type, patient_, caseBook_, call_.unit);
        if (node.HasAttribute("DataDate"))
            row.Set("DataDate", XMLToDateTime(node.Attribute("DataDate")));
        row.Set("UseTime", QVariant(node.Attribute("UseTime")).toBool());
        if (const bool isPrivate = patientIsPrivate_ || QVariant(node.Attribute("Private")).toBool(); isPrivate || !former)
            row.Set("Private", isPrivate || before.Bool("Private"));
        ReadFields(node, row, type.columns);
        if (type.importing)
            type.importing(row);
        row.Post();
        const QString from = OriginText(node, sender_) + (isCorrected ? ' ' + Texts::tr("Changed there since an earlier copy.") : QString());
        if (type.addImported && !former)
            record.id = type.addImported(call_, row, from);
        if (!record.id) {
            record.id = rows.Save(type, row, ReadChildren(type, node, row));
            record.version = former ? row.Int("Version") + 1 : 1;
            record.isWritten = true;
            for (const auto &[key, id] : own_)
                if (const TableInfo &table = server_.Tables().Get(key.first); table.Find("DataRowID"))
                    store_.Run(QString("UPDATE %1 SET DataRowID = ? WHERE %2 = ?").arg(table.name, table.columns.first().name), {record.id, id});
            if (node.HasAttribute("CanceledDate") && (!former || row.IsNull("CanceledDate")))
                rows.Cancel(type, record.id, record.version, call_.user, XMLToDateTime(node.Attribute("CanceledDate")), node.Child("Comment").NodeText());
            // The user who files a record has not written it, and is not asked to sign it.
            store_.Run("UPDATE DataRow SET ImportedFrom = ?, SignState = ? WHERE DataRowID IN (?, (SELECT x.CancelDataRowID "
                       "FROM DataRow x WHERE x.DataRowID = ?))",
                       {from, ssNotNeeded, record.id, record.id});
        }
        store_.Insert("DataRowOrigin", {{"OriginID", store_.NextID("OriginID")}, {"DataRowID", record.id}, {"Sender", sender_},
                                        {"SenderUnit", node.Attribute("Unit")},
                                        {"SenderNumber", origin.number}, {"SenderVersion", version}, {"Store", origin.store}, {"MsgInID", message_},
                                        {"Version", record.isWritten ? store_.Value("SELECT LastVersion FROM DataRow WHERE DataRowID = ?",
                                                                                    {record.id}).toInt() : 0}});
    }

    QList<Recordset> ReadChildren(const RecordClass &type, const TXMLNode &node, const Recordset &record)
    {
        QList<Recordset> children = DataRows(call_).Children(type, record);
        for (int child = 0; child < children.size(); ++child) {
            const ChildTable &table = type.children[child];
            Recordset &rows = children[child];
            DeleteAllRecords(rows);
            for (const TXMLNode &below : TXMLList<TXMLNode>(node, table.name)) {
                rows.Append();
                if (below.HasAttribute("Key")) {
                    const int key = below.Attribute("Key").toInt();
                    rows.Set(table.key, table.keyPicture ? Content(KeyOf(table), key) : key);
                }
                ReadFields(below, rows, table.columns);
                rows.Post();
            }
        }
        return children;
    }

    void ReadFields(const TXMLNode &node, Recordset &row, std::span<const TableColumn> columns)
    {
        // Most records hold the name of the term as well. A measured value does not: without its term nobody knows what was measured.
        const bool isNamed = std::ranges::any_of(columns, [](const TableColumn &column) {
            return QByteArrayView(column.name).endsWith("Name") || QByteArrayView(column.name).endsWith("Text");
        });
        for (const TableColumn &column : columns) {
            const QString name = FieldName(column);
            if (IsRegister(column) || !node.HasChild(name))
                continue;
            if (IsRecord(column)) {
                if (const Record *other = Named(node, column); other && other->id)
                    row.Set(name, other->id);
            } else if (IsCarried(column)) {
                row.Set(name, Content(column, node.Child(name).NodeText().toInt()));
            } else if (!IsTerm(column)) {
                row.Set(name, FromText(column.type, node.Child(name).NodeText()));
            } else if (const int term = FindTerm(store_, node.Child(name), !column.null || !isNamed)) {
                row.Set(name, term);
            }
        }
    }

    // The number that a carried row has here.
    int Content(const TableColumn &column, int number)
    {
        const TableInfo &table = server_.Tables().Get(column.table);
        const ContentKey key{table.name, number};
        int &id = (column.carries == Carries::Picture ? pictures_ : own_)[key];
        if (id)
            return id;
        const auto content = contents_.find(key);
        if (content == contents_.end())
            throw Error(Texts::tr("The casebook is damaged: a file or picture of one of its records is missing."));
        SqlColumns columns;
        for (const TableColumn &field : ContentColumns(table))
            if (const TXMLNode &node = content->second; node.HasChild(FieldName(field)))
                columns.emplace_back(field.name, SqlValue::Of(field, FromText(field.type, node.Child(FieldName(field)).NodeText())));
        if (column.carries == Carries::Picture && (id = SamePicture(table, columns)))
            return id;
        const char *const counter = table.columns.first().name;
        columns.emplace_back(counter, id = store_.NextID(counter));
        store_.Insert(column.table, columns);           // not Active, so users cannot choose the picture
        return id;
    }

    int SamePicture(const TableInfo &table, const SqlColumns &columns)
    {
        QStringList same;
        SqlValues values;
        for (const auto &[name, value] : columns)
            if (table.Find(name)->type == ColumnType::Blob) {
                same << QString(name) + " = ?";
                values << value;
            }
        if (same.isEmpty())
            return 0;
        Recordset found = store_.Read(QString("SELECT %1 FROM %2 WHERE %3 ORDER BY %1").arg(table.columns.first().name, table.name,
                                                                                            same.join(" AND ")), values);
        // Two pictures of the sender stay two, also when they are equal: a drawing tells its images apart by their numbers.
        const auto isTaken = [&](const auto &picture) { return picture.first.first == table.name && picture.second == found.Int(0); };
        while (!found.Eof() && std::ranges::any_of(pictures_, isTaken))
            found.Next();
        return found.Eof() ? 0 : found.Int(0);
    }

    const Server &server_;
    Call &call_;
    Store &store_;
    const CaseBookID caseBook_;
    const QString sender_;
    const int message_;
    PatientID patient_;
    QString storeThere_;
    bool patientIsPrivate_ = false;
    QHash<int, Record *> records_;                      // by the sender's number
    std::map<ContentKey, TXMLNode> contents_;
    std::map<ContentKey, int> pictures_, own_;          // by number at the sender: the number here. own_ is for the record that is being filed
};
}

QList<DataRowID> ChosenRecords(const Server &server, Call &call, const CaseBookChoice &choice)
{
    QList<DataRowID> ids;
    for (auto &[type, rows] : Choose(server, call, choice))
        for (rows.First(); !rows.Eof(); rows.Next())
            ids << rows.Get<DataRowID>("DataRowID");
    return ids;
}

int CountPrivateRecords(const Server &server, Call &call, CaseBookChoice choice)
{
    choice.withPrivate = true;
    int count = 0;
    for (auto &[type, rows] : Choose(server, call, choice))
        for (rows.First(); !rows.Eof(); rows.Next())
            count += rows.Bool("Private");
    return count;
}

bool LeavesRecordsOut(const Server &server, Call &call, const CaseBookChoice &choice)
{
    // An allergy and a blood thinner hold wherever they stand, and the receiver would take them for unknown.
    const auto holdsHere = [&](int number) {
        return !DataRows(call).List(server.Class(number), choice.patient, choice.caseBook,
                                    {.where = "r.JournalTypeID <> ? AND r.CancelDataRowID IS NULL", .values = {choice.caseBook}, .limit = 1}).IsEmpty();
    };
    if (DataRows(call).HasRecordsElsewhere(choice.patient)
        || std::ranges::any_of(std::array{rcWarning, rcAttention, rcPrescSV, rcPrescDk, rcPresc}, holdsHere))
        return true;
    for (int module = 1; IsCaseBookModule(module); ++module) {
        if (choice.modules.contains(module) && call.MayUse(module))
            continue;
        for (int number = module * 10; number < module * 10 + 10; ++number)
            if (server.HasClass(number) && !ListOf(server.Class(number), call, choice).IsEmpty())
                return true;
    }
    return false;
}

QString WriteCaseBook(const Server &server, Call &call, const CaseBookChoice &choice)
{
    return CopyWriter(server, call).Write(choice);
}

PatientID ReadCaseBook(const Server &server, Call &call, const QString &text, CaseBookID caseBook, PatientID patient, const QString &sender,
                       int message)
{
    const TXMLNode root = LoadXMLText(text).DocumentElement();
    if (root.NodeName() != "CaseBook")
        throw ServerError(erMessageTypeNotFound);
    call.NeedWrite(caseBook);
    return CopyReader(server, call, caseBook, sender, message).Read(root, patient);
}
