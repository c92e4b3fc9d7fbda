#include "server/areas/casebooktext.h"
#include "core/base/dates.h"
#include "formats/xml/xmlnode.h"
#include "server/people.h"

namespace {
bool IsTerm(const TableColumn &column) { return column.table && !qstrcmp(column.table, "Term"); }
bool IsRecord(const TableColumn &column) { return column.table && !qstrcmp(column.table, "DataRow"); }

// The clinic's registers have other numbers elsewhere; records have their texts beside them.
bool IsRegister(const TableColumn &column)
{
    return column.table ? !IsTerm(column) && !IsRecord(column) : column.type == ColumnType::Int && column.null && !column.fromZero && QByteArray(column.name).endsWith("ID");
}

QString ToText(const QVariant &value)
{
    return value.canConvert<DateTime>() ? DateTimeToXML(value.value<DateTime>()) : value.typeId() == QMetaType::QByteArray ? QString::fromLatin1(value.toByteArray().toBase64()) : value.toString();
}

QVariant FromText(FieldType type, const QString &text)
{
    switch (type) {
    case FieldType::DateTime: return QVariant::fromValue(XMLToDateTime(text));
    case FieldType::Blob: return QByteArray::fromBase64(text.toLatin1());
    case FieldType::Double: case FieldType::Currency: return text.toDouble();
    case FieldType::Boolean: return QVariant(text).toBool();
    default: return text;
    }
}

void WriteFields(Store &store, const TXMLNode &node, const Recordset &row, std::span<const TableColumn> columns)
{
    for (const TableColumn &column : columns) {
        const QString name = FieldName(column);
        if (IsRegister(column) || row.IsNull(name))
            continue;
        if (!IsTerm(column)) {
            node.Child(name).SetNodeText(ToText(row.Value(name)));
            continue;
        }
        const Recordset term = store.Read("SELECT t.TermName, (SELECT MIN(x.TermUsageID) FROM TermUse x WHERE x.TermID = t.TermID) AS Usage:int FROM Term t WHERE t.TermID = ?", {row.Int(name)});
        node.Child(name).SetNodeText(term.Text("TermName"));
        node.Child(name).SetAttribute("Usage", term.Text("Usage"));
    }
}

// A record that cannot be without a term brings it along, although nobody is offered it.
int FindTerm(Store &store, const TXMLNode &node, bool needed)
{
    const QString name = node.NodeText();
    const QVariant known = store.Value("SELECT t.TermID FROM Term t LEFT JOIN TermUse x ON x.TermID = t.TermID AND x.TermUsageID = ? WHERE t.TermName = ? "
                                       "ORDER BY CASE WHEN x.TermID IS NULL THEN 1 ELSE 0 END, t.TermID LIMIT 1", {node.Attribute("Usage").toInt(), name});
    if (known.isValid() || !needed)
        return known.toInt();
    const int id = store.NextID("TermID");
    store.Insert("Term", {{"TermID", id}, {"TermName", name}, {"TermType", 1}});
    return id;
}

void ReadFields(Store &store, const TXMLNode &node, Recordset &row, std::span<const TableColumn> columns)
{
    for (const TableColumn &column : columns) {
        const QString name = FieldName(column);
        if (IsRegister(column) || IsRecord(column) || !node.HasChild(name))
            continue;
        if (!IsTerm(column))
            row.Set(name, FromText(row.Fields()[row.Field(name)].type, node.Child(name).NodeText()));
        else if (const int term = FindTerm(store, node.Child(name), !column.null))
            row.Set(name, term);
    }
}

// Some readers take the text for one of an 8-bit code page, and every reader of XML drops the first half of a line break.
QString ToAscii(const QString &text)
{
    QString plain;
    plain.reserve(text.size());
    for (const uint sign : text.toUcs4())
        sign < 128 && sign != '\r' ? plain += QChar(sign) : plain += "&#" + QString::number(sign) + ';';
    return plain;
}
}

QString WriteCaseBook(const Server &server, Call &call, PatientID patient, CaseBookID caseBook, const QList<int> &modules)
{
    Store &store = call.store;
    const TXMLDocument document;
    const TXMLNode root = document.CreateDocumentElement("CaseBook");
    root.SetAttribute("Name", store.Value("SELECT Name FROM JournalType WHERE JournalTypeID = ?", {caseBook}).toString());
    const Recordset person = PatientSummary(store, patient);
    for (const char *const field : {"Name", "NMark", "CodeNumber", "BirthDate", "Sex"})
        if (!person.IsNull(field))
            root.Child("Patient").Child(field).SetNodeText(ToText(person.Value(field)));
    for (const int module : modules) {
        if (!call.MayUse(module))
            continue;
        for (int number = module * 10; number < module * 10 + 10; ++number) {
            if (!server.HasClass(number))
                continue;
            const RecordClass &type = server.Class(number);
            Recordset rows = DataRows(call).List(type, patient, caseBook, {.where = "r.JournalTypeID = ?", .values = {caseBook}, .order = "v.DataDate, r.DataRowID"});
            for (rows.First(); !rows.Eof(); rows.Next()) {
                const TXMLNode record = TXMLItems(root, "Record").Append();
                const DataRowID id = rows.Get<DataRowID>("DataRowID");
                record.SetAttribute("ID", QString::number(id.value));
                record.SetAttribute("Class", QString::number(number));
                record.SetAttribute("Unit", store.Value("SELECT Name FROM Unit WHERE UnitID = ?", {rows.Int("UnitID")}).toString());
                record.SetAttribute("Owner", FindUser(store, rows.Get<UserDataID>("OwnedBy"), "d.Name").Text("Name"));
                for (const char *const field : {"DataDate", "UseTime", "Private", "Draft", "SignedDate", "CanceledDate"})
                    if (!rows.IsNull(field))
                        record.SetAttribute(field, ToText(rows.Value(field)));
                WriteFields(store, record, rows, type.columns);
                for (int child = 0; child < int(type.children.size()); ++child) {
                    const ChildTable &table = type.children[child];
                    Recordset below = DataRows(call).Children(type, child, id, -1);
                    for (below.First(); !below.Eof(); below.Next()) {
                        const TXMLNode row = TXMLItems(record, table.name).Append();
                        if (!table.firstID)
                            row.SetAttribute("Key", below.Text(table.key));
                        WriteFields(store, row, below, table.columns);
                    }
                }
            }
        }
    }
    return ToAscii(document.XML());
}

PatientID ReadCaseBook(const Server &server, Call &call, const QString &text, CaseBookID caseBook, PatientID patient)
{
    Store &store = call.store;
    const TXMLNode root = LoadXMLText(text).DocumentElement();
    if (root.NodeName() != "CaseBook")
        throw ServerError(erMessageTypeNotFound);
    if (!patient) {
        const SqlValue number = CodeNumberKey(root.Child("Patient").Child("CodeNumber").NodeText());
        const Recordset found = store.Read("SELECT PatientID FROM Patient WHERE CodeNumberKey = ?", {number});
        if (found.RecordCount() != 1)
            throw ServerError(erPatientMissing);
        patient = found.Get<PatientID>("PatientID");
    }
    DataRows rows(call);
    std::map<int, DataRowID> filed;         // by the number that the sender has for them
    for (const TXMLNode &record : TXMLList<TXMLNode>(root, "Record")) {
        const int number = record.Attribute("Class").toInt();
        if (!server.HasClass(number))
            throw Error(QString("The casebook holds records that this clinic does not know: %1").arg(number));
        const RecordClass &type = server.Class(number);
        Recordset row = rows.New(type, patient, caseBook, call.unit);
        for (const char *const field : {"DataDate", "UseTime", "Private", "Draft"})
            if (record.HasAttribute(field))
                row.Set(field, FromText(row.Fields()[row.Field(QString(field))].type, record.Attribute(field)));
        ReadFields(store, record, row, type.columns);
        row.Post();
        QList<Recordset> children;
        for (int child = 0; child < int(type.children.size()); ++child) {
            const ChildTable &table = type.children[child];
            children << rows.Children(type, child, {}, -1);
            for (const TXMLNode &below : TXMLList<TXMLNode>(record, table.name)) {
                children.last().Append();
                if (below.HasAttribute("Key"))
                    children.last().Set(table.key, below.Attribute("Key").toInt());
                ReadFields(store, below, children.last(), table.columns);
                children.last().Post();
            }
        }
        const DataRowID id = rows.Save(type, row, children);
        filed[record.Attribute("ID").toInt()] = id;
        if (record.HasAttribute("CanceledDate"))
            rows.Cancel(type, id, 1, call.user, XMLToDateTime(record.Attribute("CanceledDate")), record.HasChild("Comment") ? record.Child("Comment").NodeText() : QString());
    }
    // A record can speak of one that comes after it.
    for (const TXMLNode &record : TXMLList<TXMLNode>(root, "Record")) {
        const RecordClass &type = server.Class(record.Attribute("Class").toInt());
        for (const TableColumn &column : type.columns)
            if (IsRecord(column) && record.HasChild(column.name))
                if (const auto other = filed.find(record.Child(column.name).NodeText().toInt()); other != filed.end())
                    store.Run(QString("UPDATE %1 SET %2 = ? WHERE DataRowID = ?").arg(type.table, column.name), {other->second, filed[record.Attribute("ID").toInt()]});
    }
    return patient;
}
