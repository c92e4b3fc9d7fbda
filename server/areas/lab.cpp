#include "server/areas/lab.h"
#include "core/base/moduleid.h"
#include "core/facade/lab.h"
#include "server/areas/warnings.h"
#include "server/messagenetwork.h"
#include "server/msgout.h"
#include "server/numbers.h"
#include "server/people.h"

namespace {
enum { auLaboratory = 0 };

constexpr TableColumn addressID = Ref(OrNull(Int("AddressID")), "Address"), referredBy = Ref(OrNull(Int("ReferredBy")), "UserData");
constexpr TableColumn addressColumns[] = {addressID, Text("Name", 100), Text("Address1", 50), Text("Address2", 50), Text("ZipCode", 10), Text("City", 50)};
constexpr TableColumn medicationColumns[] = {Text("Medication", 100), Text("Dosage", 100), Day("StartDate"), Day("EndDate"), Int("SortOrder")};
constexpr TableColumn copyToColumns[] = {Text("Name", 100), Text("Receiver", 100), Text("Address1", 50), Text("Address2", 50), Text("ZipCode", 10),
                                         Text("City", 50), addressID, Int("SortOrder")};

constexpr TableColumn orderColumns[] = {Text("Priority", 1), referredBy, Ref(OrNull(Int("ReplyTo")), "UserData"), Time("RequestedSampleTime"),
                                        Bool("ToBeWatched"), Text("Tag", 50), Memo("Anamnesis"), Memo("Comment"), Memo("ReferralComment")};
constexpr TableColumn orderedColumns[] = {Text("Analysis", 50), Text("Specimen", 50), Text("Location", 50), Text("SpecimenCode", 25),
                                          Text("LocationCode", 25), Text("ExternalCode", 25), Time("SampleTime"), OrNull(Money("Cost"))};
constexpr TableColumn infoColumns[] = {Text("Name", 100), Text("Code", 25), Text("InfoType", 25), Text("LimitLow", 25), Text("LimitHigh", 25),
                                       Text("LimitUnit", 25), Text("Value", 250)};
constexpr ChildTable belowOrder[] = {{"LabOrderAnalysis", "SortOrder", orderedColumns, 0}, {"LabOrderInfo", "InfoNo", infoColumns},
                                     {"LabOrderAddress", "AddressNo", addressColumns}, {"LabOrderMedication", "MedicationNo", medicationColumns},
                                     {"LabOrderCopyTo", "CopyToNo", copyToColumns}};

constexpr TableColumn resultColumns[] = {Ref(OrNull(Int("OrderDataRowID")), "DataRow"), Text("LID", 30), Text("Status", 3), Text("Priority", 1),
                                         referredBy, Memo("Anamnesis"), Memo("Comment"), Memo("ObserversComment")};
constexpr TableColumn sampleColumns[] = {Time("SampleTime"), Time("ReportedTime"), Text("Specimen", 50), Text("Location", 50), Memo("GroupComment")};
// Values have no maximum length: one that was cut would be another value.
constexpr TableColumn valueColumns[] = {Int("GroupID"), Text("Analysis", 50), Text("Result", 0), Text("Unit", 0), Text("Range", 0),
                                        Text("ExternalCode", 25), OrNull(Bool("Pathological")), Text("Status", 1), Memo("AnalysisComment"),
                                        Memo("ResultText"), Blob("ResultImage"), OrNull(Int("ResultExtID"))};
// Analyses name their sample by its number, so samples keep the numbers of the client.
constexpr ChildTable belowResult[] = {{"LabResultSample", "GroupID", sampleColumns, 0},
                                      {.name = "LabResultAnalysis", .key = "AnalysisNo", .columns = valueColumns, .indexes = {"Analysis"}},
                                      {"LabResultAddress", "AddressNo", addressColumns}, {"LabResultMedication", "MedicationNo", medicationColumns},
                                      {"LabResultCopyTo", "CopyToNo", copyToColumns}};

void NeedRows(Call &call, const char *table, DataRowID id, int version, ErrorNumber error)
{
    if (!call.store.Value(QString("SELECT 1 FROM %1 WHERE DataRowID = ? AND Version = ?").arg(table), {id, version}).isValid())
        throw ServerError(error);
}

void CheckOrder(Call &call, DataRowID id, int version)
{
    NeedRows(call, "LabOrderAnalysis", id, version, erOrderItemRequired);
}

// The order of a result must be this patient's, since the result is read as its answer.
void RefuseOthersOrder(Call &call, DataRowID result, int version)
{
    const Recordset order = call.store.Read(
        "SELECT o.RecordClass, o.PatientID, r.PatientID AS Own:int FROM LabResult c JOIN DataRow r ON r.DataRowID = c.DataRowID "
        "JOIN DataRow o ON o.DataRowID = c.OrderDataRowID WHERE c.DataRowID = ? AND c.Version = ?", {result, version});
    if (order.Int("PatientID") != order.Int("Own"))
        throw ServerError(erOtherPatientInMessage);
    if (!order.IsEmpty() && order.Int("RecordClass") != rcLabOrder)
        throw ServerError(erWrongLinkedDataRow);
}

void CheckResult(Call &call, DataRowID id, int version)
{
    const QString hasMore = "(ResultText <> '' OR LENGTH(ResultImage) > 0)";
    const Recordset found = call.store.Read("SELECT COUNT(*) AS Analyses:int, COUNT(s.GroupID) AS InSamples:int, COUNT(CASE WHEN " + hasMore
                                            + " THEN 1 END) AS Long:int "
                                            "FROM LabResultAnalysis t LEFT JOIN LabResultSample s ON s.DataRowID = t.DataRowID AND s.Version = t.Version "
                                            "AND s.GroupID = t.GroupID WHERE t.DataRowID = ? AND t.Version = ?", {id, version});
    if (!found.Int("Analyses")) {
        NeedRows(call, "LabResultSample", id, version, erResultGroupRequired);
        throw ServerError(erResultItemRequired);
    }
    if (found.Int("InSamples") < found.Int("Analyses"))         // an analysis without a sample would not be shown
        throw ServerError(erResultGroupRequired);
    RefuseOthersOrder(call, id, version);
    if (found.Int("Long"))          // lists and views unfold texts of analyses that have this number
        call.store.Run("UPDATE LabResultAnalysis SET ResultExtID = AnalysisNo WHERE DataRowID = ? AND Version = ? "
                       "AND COALESCE(ResultExtID, 0) = 0 AND " + hasMore,
                       {id, version});
}

constexpr RecordClass labOrder{.number = rcLabOrder, .table = "LabOrder", .columns = orderColumns, .children = belowOrder,
                               .indexes = {"ToBeWatched WHERE ToBeWatched = 1"}, .maySave = CheckOrder,
                               .importing = [](Recordset &row) { row.Set("ToBeWatched", false); }};       // the clinic that has sent the copy gets the answer
constexpr RecordClass labResult{.number = rcLabResult, .table = "LabResult", .columns = resultColumns, .children = belowResult,
                                .indexes = {"OrderDataRowID"}, .maySave = CheckResult, .ofPerson = true};

constexpr TableColumn catalogID = Ref(Int("CatID"), "LabCatalog"), analysisName = Text("Analysis", 50);
constexpr Table tables[] = {
    {"LabCatalog", {Key(Int("CatID")), addressID, Text("Name", 50)}},
    {"LabAnalysis", {Key(catalogID), Key(analysisName), Text("Specimen", 50), Text("SpecimenCode", 25), Text("Unit", 25), Text("ExternalCode", 25),
                     OrNull(Money("Cost")), Bool("ResultOnly"), Text("InfoURL", 250), Memo("Description")}},
    {"LabAnalysisLocation", {Key(catalogID), Key(analysisName), Key(Int("SortOrder")), Text("Location", 50), Text("Code", 25)}},
    {"LabAnalysisCategory", {Key(catalogID), Key(analysisName), Key(Ref(Int("TermID"), "Term"))}},
    {"LabInfoType", {Key(Int("InfoTypeID")), catalogID, Text("Name", 100), Text("Code", 25), Text("InfoType", 25), Text("LimitLow", 25),
                     Text("LimitHigh", 25), Text("LimitUnit", 25), Memo("Items")}},
    {"LabAnalysisInfoType", {Key(catalogID), Key(analysisName), Key(Ref(Int("InfoTypeID"), "LabInfoType"))}},
    {"LabGroup", {Key(Int("GroupID")), catalogID, Text("Name", 50), Bool("Active"), Bool("OrderGroup"), Bool("ResultGroup"), Memo("Description")}},
    {"LabGroupMember", {Key(Ref(Int("GroupID"), "LabGroup")), Key(Int("SortOrder")), analysisName}},
};

const QString who = fields::patientInList, ofPatient = " JOIN Patient p ON p.PatientID = r.PatientID";
const QString takesOrders = "EXISTS (SELECT 1 FROM AddressMessageType t JOIN MessageType m ON m.MsgType = t.MsgType WHERE t.AddressID = d.AddressID "
                            "AND t.MsgType = 'ZRKLabOrder' AND m.Active = 1)";

// Nobody here has to sign the results that came with the copy of a casebook.
const QString writtenHere = "COALESCE(r.ImportedFrom, '') = ''";

QString WithLaboratory(const RecordClass &type)
{
    return QString(" LEFT JOIN %1Address l ON l.DataRowID = c.DataRowID AND l.Version = c.Version").arg(type.table);
}

QString HasPathological(const QString &among)
{
    return "CASE WHEN EXISTS (SELECT 1 FROM LabResultAnalysis t WHERE t.DataRowID = c.DataRowID AND t.Version = c.Version AND t.Pathological = 1 " + among
           + ") THEN 1 ELSE 0 END AS PathologicalResult:bool";
}

// FROM and WHERE for the results x of an order that the caller may see.
QString ResultsOf(Call &call, const QString &order, CaseBookID caseBook, SqlValues &values)
{
    return " FROM LabResult x JOIN DataRow r ON r.DataRowID = x.DataRowID AND r.LastVersion = x.Version JOIN DataRowVersion y ON y.DataRowID = x.DataRowID "
           "AND y.Version = x.Version WHERE x.OrderDataRowID = " + order + " AND r.Deleted = 0 AND " + DataRows(call).Visible(caseBook, values);
}

// FROM and WHERE for the analyses t of the patient, each with its sample s and result c.
QString ValuesOf(Call &call, PatientID patient, CaseBookID caseBook, SqlValues &values)
{
    values << patient << labResult.number;
    return " FROM DataRow r JOIN DataRowVersion v ON v.DataRowID = r.DataRowID AND v.Version = r.LastVersion JOIN LabResult c ON "
           "c.DataRowID = v.DataRowID AND c.Version = v.Version JOIN LabResultAnalysis t ON "
           "t.DataRowID = v.DataRowID AND t.Version = v.Version JOIN LabResultSample s ON s.DataRowID = t.DataRowID AND s.Version = t.Version "
           "AND s.GroupID = t.GroupID WHERE r.PatientID IN " + fields::allRegistrations + " AND r.RecordClass = ? AND r.Deleted = 0 AND "
           + DataRows(call).Visible(caseBook, values);
}

const QString labDate = "COALESCE(s.SampleTime, v.DataDate)", hasTime = "CASE WHEN SUBSTR(s.SampleTime, 12, 5) <> '00:00' THEN 1 ELSE 0 END";

// A laboratory calls its whole answer preliminary, or each value.
const QString isPreliminary = "COALESCE(NULLIF(TRIM(t.Status), ''), TRIM(c.Status)) IN ('P', 'U', 'PPA', 'PCO')";

// When an answer was typed by hand, ReportedTime is a day without a time. It then counts as reported when the result was first stored, or at
// the end of that day if it was stored later: adding a remark to an old value must not make it newer than its correction.
const QString reported = "CASE WHEN SUBSTR(s.ReportedTime, 12, 8) <> '00:00:00' THEN s.ReportedTime "
                         "WHEN SUBSTR(s.ReportedTime, 1, 10) < (SELECT SUBSTR(f.Created, 1, 10) FROM DataRowVersion f WHERE f.DataRowID = v.DataRowID "
                         "AND f.Version = 1) THEN SUBSTR(s.ReportedTime, 1, 10) || 'T23:59:59.000' "
                         "ELSE (SELECT f.Created FROM DataRowVersion f WHERE f.DataRowID = v.DataRowID AND f.Version = 1) END";

// The kinds of answers to one sample, in the order in which they follow each other.
enum { lsPreliminary, lsFinal, lsCorrection, lsAddition };

struct Answer {
    int record, row, stage;
    DateTime reported;
    bool isFinal, isWithdrawal;
    QString said;                                   // the value; a withdrawal repeats the one that it takes back
};

bool Replaces(const Answer &later, const Answer &one)
{
    return later.record != one.record && (!later.isWithdrawal || (one.isWithdrawal && later.said == one.said)) && later.stage != lsAddition
           && (later.stage != lsPreliminary || one.stage == lsPreliminary) && std::pair(later.reported, later.stage) > std::pair(one.reported, one.stage);
}

bool TakesBack(const Answer &withdrawal, const Answer &one, const std::vector<Answer> &sample)
{
    const auto isUntilThen = [&](const Answer &each) { return !each.isWithdrawal && each.reported <= withdrawal.reported; };
    const auto isRepeated = [&](const Answer &each) { return isUntilThen(each) && !each.said.isEmpty() && each.said == withdrawal.said; };
    const bool repeats = std::ranges::any_of(sample, isRepeated);
    const auto canBeMeant = [&](const Answer &each) { return repeats ? isRepeated(each) : isUntilThen(each); };
    if (!withdrawal.isWithdrawal || !canBeMeant(one))
        return false;
    if (one.reported < withdrawal.reported)
        return true;
    const bool followsAnother = one.isFinal && one.stage > lsFinal;         // of an answer that can be meant, but may never have reached this clinic
    return (repeats || !followsAnother) && std::ranges::none_of(sample, [&](const Answer &each) {
        return canBeMeant(each) && std::pair(each.reported, each.stage) < std::pair(one.reported, one.stage);
    });
}

// Rows without a number get the ones after the highest.
Recordset Numbered(const Recordset &sent, const char *key)
{
    Recordset rows = sent.Clone();
    rows.SetFiltered(false);
    rows.SetSort({});
    int last = 0;
    for (rows.First(); !rows.Eof(); rows.Next())
        last = std::max(last, rows.Int(key));
    for (rows.First(); !rows.Eof(); rows.Next())
        if (rows.Int(key) <= 0) {
            rows.Set(key, ++last);
            rows.Post();
        }
    return rows;
}

class LabServer : public SendingServer<ILab, miLab> {
public:
    using SendingServer::SendingServer;

    LabRows NewLabOrder(const Ticket &ticket) override { return ReadRecord<LabRows>(store, ticket, labOrder, {}, -1); }
    LabRows GetLabOrder(const Ticket &ticket, DataRowID row) override { return ReadRecord<LabRows>(store, ticket, labOrder, row, -1); }
    LabRows GetLabOrderVersion(const Ticket &ticket, DataRowID row, int version) override
    {
        return ReadRecord<LabRows>(store, ticket, labOrder, row, version);
    }
    DataRowID SaveLabOrder(const Ticket &ticket, const LabRows &order) override
    {
        Call call(store, ticket, miLab, Call::Write);
        Recordset head = order[0].Clone();
        head.First();
        if (!head.IsEmpty() && (head.State() == RowState::New || head.Int("DataRowID") <= 0)) {
            head.Set("ToBeWatched", true);
            head.Post();
        }
        return Save(call, labOrder, head, order, erMultipleLabOrders);
    }
    Recordset GetLabOrders(const Ticket &ticket, PatientID patient, CaseBookID caseBook) override
    {
        Call call(store, ticket, miLab);
        DataRowSelect more{.joins = WithLaboratory(labOrder)};
        more.fields = "l.Name AS AddressName, (SELECT COUNT(*)" + ResultsOf(call, "c.DataRowID", caseBook, more.values) + ") AS ResultCount:int";
        return DataRows(call).List(labOrder, patient, caseBook, more);
    }

    LabRows GetLabResult(const Ticket &ticket) override { return ReadRecord<LabRows>(store, ticket, labResult, {}, -1); }
    LabRows GetLabResultById(const Ticket &ticket, DataRowID row) override
    {
        return ReadRecord<LabRows>(store, ticket, labResult, row, -1);
    }
    LabRows GetLabResultVersion(const Ticket &ticket, DataRowID row, int version) override
    {
        return ReadRecord<LabRows>(store, ticket, labResult, row, version);
    }
    DataRowID SaveLabResult(const Ticket &ticket, const LabRows &result) override
    {
        Call call(store, ticket, miLab, Call::Write);
        return Save(call, labResult, result[0], result, erMultipleLabResults);
    }
    Recordset GetLabResultList(const Ticket &ticket, PatientID patient, CaseBookID caseBook) override
    {
        Call call(store, ticket, miLab);
        Recordset samples = DataRows(call).List(labResult, patient, caseBook,
            {.fields = "l.Name AS AddressName, s.GroupID, s.SampleTime, s.ReportedTime, s.Specimen, s.Location, s.GroupComment, " + labDate + " AS Moment:time, "
                       + hasTime + " AS HasTime:bool, 0 AS Place:int, " + HasPathological("AND t.GroupID = s.GroupID"),
             .joins = "JOIN LabResultSample s ON s.DataRowID = c.DataRowID AND s.Version = c.Version" + WithLaboratory(labResult),
             .order = fields::newestFirst + ", s.GroupID"});
        OrderSamples(call, patient, caseBook, samples);
        return samples;
    }
    Recordset GetResultAnalyses(const Ticket &ticket, DataRowID row) override
    {
        Call call(store, ticket, miLab);
        const Recordset head = DataRows(call).Get(labResult, row);
        return store.Read("SELECT t.GroupID, t.Analysis, t.Result, t.Unit, t.Range, t.Pathological, t.Status, t.ExternalCode, t.AnalysisComment, "
                          "t.ResultExtID, t.ResultText FROM LabResultAnalysis t WHERE t.DataRowID = ? AND t.Version = ? ORDER BY t.GroupID, t.AnalysisNo",
                          {head.Int("DataRowID"), head.Int("Version")});
    }

    LabRows GetLabRecord(const Ticket &ticket, DataRowID row, int version) override
    {
        Call call(store, ticket, miLab);
        return ReadRecord<LabRows>(call, ClassOf(row), row, version);
    }
    bool IsLabResult(const Ticket &ticket, DataRowID row) override
    {
        Call call(store, ticket, miLab);
        return !DataRows(call).Get(labResult, row).IsEmpty();
    }
    void SignDataRow(const Ticket &ticket, DataRowID row, int version) override
    {
        Call call(store, ticket, miLab, Call::Write);
        DataRows(call).Sign(ClassOf(row), row, version);
        call.Commit();
    }
    void SignVersion(const Ticket &ticket, DataRowID row, int version) override { SignDataRow(ticket, row, version); }
    void LinkResultToOrder(const Ticket &ticket, DataRowID order, DataRowID result) override
    {
        Call call(store, ticket, miLab, Call::Write);
        if (order)
            Existing(call, labOrder, order);
        const DataRowID before = FinallyAnswered(result);
        RefuseOthersOrder(call, result, ChangeInPlace(call, labResult, result, "OrderDataRowID", order ? SqlValue(order) : nullptr));
        TrackUnanswered(before, FinallyAnswered(result));
        call.Commit();
    }
    Recordset GetResultOrder(const Ticket &ticket, DataRowID result) override
    {
        Call call(store, ticket, miLab);
        SqlValues values{DataRows(call).Get(labResult, result).Int("OrderDataRowID")};
        return store.Read("SELECT r.DataRowID AS OrderDataRowID FROM DataRow r WHERE r.DataRowID = ? AND r.Deleted = 0 AND "
                          + DataRows(call).Visible({}, values), values);
    }
    Recordset GetOrderResults(const Ticket &ticket, DataRowID order) override
    {
        Call call(store, ticket, miLab);
        SqlValues values{DataRows(call).Get(labOrder, order).Int("DataRowID")};
        return store.Read("SELECT x.DataRowID" + ResultsOf(call, "?", {}, values) + " ORDER BY y.DataDate NULLS FIRST, x.DataRowID", values);
    }
    bool RemoveFromWatch(const Ticket &ticket, DataRowID order, int, bool toBeWatched) override
    {
        Call call(store, ticket, miLab, Call::Write);
        ChangeInPlace(call, labOrder, order, "ToBeWatched", toBeWatched);
        call.Commit();
        return true;
    }

    Recordset GetLabs(const Ticket &ticket, UnitID) override
    {
        Call call(store, ticket, miLab);
        return Alphabetical(store.Read("SELECT d.AddressID, d.Name, d.Name AS ShownName, d.EID, CASE WHEN " + takesOrders + " THEN 1 ELSE 0 END AS SendEnabled:bool, d.Address1, "
                                       "d.Address2, d.ZipCode, d.City FROM Address d JOIN AddressUsage u ON u.AddressID = d.AddressID "
                                       "WHERE u.AddressUsageID = ? AND d.Active = 1 ORDER BY d.AddressID", {int(auLaboratory)}), "ShownName", {"Address1", "City"});
    }
    Recordset GetLabCatalogs(const Ticket &ticket, AddressID lab) override
    {
        Call call(store, ticket, miLab);
        return Alphabetical(store.Read("SELECT CatID, Name FROM LabCatalog WHERE AddressID = ? ORDER BY CatID", {lab}), "Name");
    }
    bool CheckLabEID(const Ticket &ticket, const QString &eid) override
    {
        Call call(store, ticket, miLab);
        return !eid.isEmpty() && store.Value("SELECT 1 FROM Address d WHERE d.EID = ? AND " + takesOrders, {eid}).isValid();
    }
    LabCatalogRows GetLabCatalog(const Ticket &ticket, int catalog) override
    {
        Call call(store, ticket, miLab);
        const auto read = [&](const char *select) { return store.Read(select, {catalog}); };
        return {Alphabetical(read("SELECT Analysis, Specimen, SpecimenCode, Unit, ExternalCode, Cost, ResultOnly, InfoURL, Description FROM LabAnalysis "
                                  "WHERE CatID = ?"), "Analysis"),
                read("SELECT Analysis, Location, Code FROM LabAnalysisLocation WHERE CatID = ? ORDER BY Analysis, SortOrder"),
                read("SELECT c.Analysis, c.TermID, t.TermName FROM LabAnalysisCategory c JOIN Term t ON t.TermID = c.TermID WHERE c.CatID = ?"),
                Alphabetical(read("SELECT GroupID, Name, Active, OrderGroup, ResultGroup, Description FROM LabGroup WHERE CatID = ? ORDER BY GroupID"), "Name"),
                read("SELECT m.GroupID, m.Analysis FROM LabGroupMember m JOIN LabGroup g ON g.GroupID = m.GroupID WHERE g.CatID = ? "
                     "ORDER BY m.GroupID, m.SortOrder"),
                read("SELECT InfoTypeID, Name, Code, InfoType, LimitLow, LimitHigh, LimitUnit, Items FROM LabInfoType WHERE CatID = ? ORDER BY InfoTypeID"),
                read("SELECT Analysis, InfoTypeID FROM LabAnalysisInfoType WHERE CatID = ? ORDER BY Analysis, InfoTypeID")};
    }
    Recordset GetLabUsers(const Ticket &ticket, UnitID unit, CaseBookID) override
    {
        Call call(store, ticket, miLab);
        return Alphabetical(store.Read("SELECT u.UserID, d.Name, u.Active, d.Initial, d.Title FROM UserUnit x JOIN UserAccount u ON u.UserID = x.UserID "
                                       "JOIN UserData d ON d.UserDataID = u.UserDataID WHERE x.UnitID = ? ORDER BY u.UserID", {unit}), "Name", {"Initial", "Title"});
    }
    Recordset GetPatientAttentions(const Ticket &ticket, PatientID patient, CaseBookID caseBook, const QString &categories) override
    {
        Call call(store, ticket, miLab);
        return CurrentAttentions(call, patient, caseBook, categories);
    }

    Recordset GetRecentLabEvents(const Ticket &ticket, PatientID patient, CaseBookID caseBook, int limit) override
    {
        Call call(store, ticket, miLab);
        SqlValues values{patient, labOrder.number, patient, labResult.number};
        QString select = "SELECT v.DataDate, COALESCE(o.Priority, x.Priority) AS Priority:text1, CASE WHEN x.DataRowID IS NULL THEN 0 ELSE 1 END AS IsResult:int, "
                         "COALESCE(ol.Name, xl.Name) AS AddressName:text100, COALESCE(ol.Address1, xl.Address1) AS Address1:text50 "
                         "FROM DataRow r JOIN DataRowVersion v ON v.DataRowID = r.DataRowID AND v.Version = r.LastVersion";
        for (const char *table : {"LabOrder o", "LabOrderAddress ol", "LabResult x", "LabResultAddress xl"})
            select += QString(" LEFT JOIN %1 ON %2.DataRowID = v.DataRowID AND %2.Version = v.Version").arg(table, QString(table).section(' ', 1));
        select += " WHERE (r.PatientID = ? AND r.RecordClass = ? OR r.PatientID IN " + fields::allRegistrations
                  + " AND r.RecordClass = ?) AND r.Deleted = 0 AND " + DataRows(call).Visible(caseBook, values);
        return store.Read(select + " ORDER BY " + fields::newestFirst + " LIMIT ?", values << Most(limit));
    }
    Recordset GetRecentLabResults(const Ticket &ticket, PatientID patient, CaseBookID caseBook, int limit) override
    {
        Call call(store, ticket, miLab);
        SqlValues values;
        const QString select = "SELECT s.SampleTime, t.Analysis, " + Valid("t.Result") + " AS Result:text25, " + Valid("t.Unit") + " AS Unit:text25, "
                               "t.ResultExtID, CASE WHEN TRIM(c.Status) = 'D' THEN 'D' WHEN TRIM(c.Status) = 'C' OR t.Status = 'C' THEN 'C' "
                               "WHEN " + isPreliminary + " THEN COALESCE(NULLIF(TRIM(t.Status), ''), 'P') END AS Changes:text3, r.DataRowID, "
                               "CASE WHEN " + Valid("t.Pathological") + " = 1 THEN 1 ELSE 0 END AS IsMarked:int, "
                               + labDate + " AS ItemDate:time, " + LabObservation() + ValuesOf(call, patient, caseBook, values)
                               + " ORDER BY ItemDate DESC NULLS LAST LIMIT ?";
        // Values that the laboratory has corrected or taken back since are left out, so more are read than wanted, until there are enough.
        for (qint64 wanted = Most(limit), read = 2 * wanted;; read *= 4) {
            Recordset rows = store.Read(select, values + SqlValues{read}), latest(rows.Fields());
            const bool isCut = rows.RowCount() == read;             // the last day read may lack its newest value
            const DateTime cutDay = isCut ? rows.ValueAt(int(read) - 1, rows.Field(u"ItemDate")).value<DateTime>().Day() : EmptyDate;
            RankAnswers(rows, "Item");
            // The values of a result stand together. Where several results have an analysis, the first place is for the value that counts.
            const auto isValue = [&] { return rows.Bool("Tells") && !rows.Bool("Withdrawn"); };
            const auto analysis = [&] { return std::pair(rows.Date("Moment"), rows.Text("Item").trimmed()); };
            std::map<std::pair<DateTime, QString>, std::map<int, QVariantList>> values;
            for (; !rows.Eof(); rows.Next())
                if (isValue())
                    values[analysis()][rows.Int("Place")] = ValuesOfRow(rows);
            rows.SetSort("Moment DESC, ReportedTime DESC, DataRowID DESC, IsMarked DESC, AnalysisNo");
            for (; !rows.Eof() && latest.RowCount() < wanted && !(isCut && rows.Date("ItemDate").Day() == cutDay); rows.Next())
                if (rows.Int("Place") > 0)
                    latest.AddRow(isValue() ? values[analysis()].extract(std::prev(values[analysis()].end())).mapped() : ValuesOfRow(rows));
            latest.First();
            if (latest.RowCount() == wanted || !isCut)
                return latest;
        }
    }

    Recordset GetOrderWatchList(const Ticket &ticket, UnitID unit, const QString &endStatuses) override
    {
        return OpenOrders(ticket, unit, endStatuses,
            fields::record + (", " + who) + ", l.AddressID, l.Name AS AddressName, c.Priority, "
            "c.RequestedSampleTime, rb.UserID AS ReferredBy, rt.UserID AS ReplyTo",
            ofPatient + WithLaboratory(labOrder) + " LEFT JOIN UserData rb ON rb.UserDataID = c.ReferredBy LEFT JOIN UserData rt ON rt.UserDataID = c.ReplyTo");
    }
    Recordset GetUnitOpenOrders(const Ticket &ticket, UnitID unit, const QString &endStatuses) override
    {
        return OpenOrders(ticket, unit, endStatuses, "r.OwnerID AS UserID", {});
    }
    Recordset GetResultWatchList(const Ticket &ticket, UnitID unit, DateTime from, DateTime to) override
    {
        Call call(store, ticket, miLab);
        // What nobody has signed is not hidden by its day, as after a holiday. It is found by its state, the others by their day: not among all that the
        // unit has ever written.
        const SqlValues days{from.Day(), to.Day().AddDays(1)};
        return DataRows(call).ListOfUnit(labResult, unit,
            {.fields = who + ", r.OwnerID AS UserID, l.AddressID, l.Name AS AddressName, " + HasPathological({}), .joins = ofPatient + WithLaboratory(labResult),
             .where = writtenHere + " AND (v.SignedBy IS NULL OR (v.DataDate >= ? AND v.DataDate < ?)) AND r.DataRowID IN "
                                    "(SELECT w.DataRowID FROM DataRow w WHERE w.UnitID = ? AND w.SignState IN (?, ?) "
                                    "UNION SELECT d.DataRowID FROM DataRowVersion d WHERE d.DataDate >= ? AND d.DataDate < ?)",
             .values = days + SqlValues{unit, ssWaiting, ssDraft} + days});
    }

private:
    const RecordClass &ClassOf(DataRowID row)
    {
        return store.Value("SELECT RecordClass FROM DataRow WHERE DataRowID = ?", {row}).toInt() == rcLabResult ? labResult : labOrder;
    }
    // A sample stands where the newest of its values does, and those of a result together. The values have to be read only where the time alone
    // may not tell.
    void OrderSamples(Call &call, PatientID patient, CaseBookID caseBook, Recordset &samples)
    {
        std::map<DateTime, std::set<std::pair<int, bool>>> ofDay;
        for (; !samples.Eof(); samples.Next())
            ofDay[samples.Date("Moment").Day()].emplace(samples.Int("DataRowID"), samples.Bool("HasTime"));
        QStringList days;
        for (const auto &[day, results] : ofDay)
            if (results.size() > 1)
                days << day.ToQDate().toString(Qt::ISODate);
        samples.First();
        if (days.isEmpty())
            return;
        SqlValues values;
        const QString select = "SELECT r.DataRowID, t.GroupID, " + labDate + " AS ItemDate:time, " + LabObservation()
                               + ValuesOf(call, patient, caseBook, values) + " AND SUBSTR(" + labDate + ", 1, 10) IN ?";
        Recordset rows = store.Read(select, values << SqlValue::List(days));
        std::map<std::pair<int, int>, DateTime> newest;
        std::map<std::pair<int, DateTime>, int> places;
        for (RankAnswers(rows, "Item"); !rows.Eof(); rows.Next()) {
            const int result = rows.Int("DataRowID");
            DateTime &moment = newest[{result, rows.Int("GroupID")}];
            moment = std::max(moment, rows.Date("Moment"));
            int &place = places.try_emplace({result, rows.Date("Moment")}, rows.Int("Place")).first->second;
            place = std::max(place, rows.Int("Place"));
        }
        for (; !samples.Eof(); samples.Next())
            if (const auto found = newest.find({samples.Int("DataRowID"), samples.Int("GroupID")}); found != newest.end()) {
                samples.Set("Moment", found->second);
                samples.Set("Place", places[{samples.Int("DataRowID"), found->second}]);
            }
        samples.AcceptChanges();
        samples.First();
    }
    static int Most(int limit) { return limit > 0 ? limit : std::numeric_limits<int>::max(); }

    DataRowID Save(Call &call, const RecordClass &type, const Recordset &head, const LabRows &sent, ErrorNumber several)
    {
        DataRows::RefuseMultiple(head, several);
        QList<Recordset> children(sent.begin() + 1, sent.end());
        if (children[0].IsOpen())
            children[0] = Numbered(children[0], type.children[0].key);
        if (children[2].RecordCount() > 1)
            throw ServerError(erMultipleAddresses);
        const auto finallyAnswered = [&](DataRowID id) { return type.number == rcLabResult ? FinallyAnswered(id) : DataRowID(); };
        std::map<int, DataRowID> answered;              // by result, also deleted ones: the order that it had answered
        for (int row = 0; row < head.RowCount(); ++row)
            if (const int id = head.ValueAt(row, head.Field(u"DataRowID")).toInt(); id > 0) {
                Lock(DataRowID(id));                    // before reading, since colleagues also change the newest version itself
                answered[id] = finallyAnswered(DataRowID(id));
            }
        const DataRowID id = DataRows(call).Save(type, head, children);
        answered.try_emplace(id.value);
        for (const auto &[result, before] : answered)
            TrackUnanswered(before, finallyAnswered(DataRowID(result)));
        call.Commit();
        return id;
    }

    Recordset Existing(Call &call, const RecordClass &type, DataRowID id)
    {
        const Recordset head = DataRows(call).Get(type, id);
        if (head.IsEmpty())
            throw ServerError(erDataRowNotFound);
        if (head.Bool("Deleted"))
            throw ServerError(erDataRowDeleted);
        return head;
    }
    // Locks the record, after waiting for a colleague who is changing it, and answers the number of its newest version.
    int Lock(DataRowID id)
    {
        return store.Value("UPDATE DataRow SET LastVersion = LastVersion WHERE DataRowID = ? RETURNING LastVersion", {id}).toInt();
    }
    // For columns that are no part of the documentation: the newest version itself is changed, and stays signed. Answers its number.
    int ChangeInPlace(Call &call, const RecordClass &type, DataRowID id, const char *column, const SqlValue &value)
    {
        call.NeedWrite(Existing(call, type, id).Get<CaseBookID>("JournalTypeID"));
        const int version = Lock(id);
        store.Run(QString("UPDATE %1 SET %2 = ? WHERE DataRowID = ? AND Version = ?").arg(type.table, column), {value, id, version});
        store.Run("DELETE FROM JournalCache WHERE DataRowID = ?", {id});
        return version;
    }

    // The order to which this result is the final answer. A result of another unit or casebook does not count, since whoever tracks the order
    // may not be able to read it.
    DataRowID FinallyAnswered(DataRowID result)
    {
        return DataRowID(store.Value("SELECT o.DataRowID FROM DataRow r JOIN LabResult c ON c.DataRowID = r.DataRowID AND c.Version = r.LastVersion "
                                     "JOIN DataRow o ON o.DataRowID = c.OrderDataRowID AND o.UnitID = r.UnitID AND o.JournalTypeID = r.JournalTypeID "
                                     "WHERE r.DataRowID = ? AND r.Deleted = 0 AND c.Status IN ?",
                                     {result, SqlValue::List(labEndStatuses.split(',', Qt::SkipEmptyParts))}).toInt());
    }
    // Takes answered orders off the tracking, whose lists would otherwise read the orders of all years, and puts them back when the answer is
    // deleted or moved.
    void TrackUnanswered(DataRowID before, DataRowID now)
    {
        for (const auto &[order, track] : {std::pair(before, true), {now, false}})
            if (order && before != now)
                store.Run("UPDATE LabOrder SET ToBeWatched = ? WHERE DataRowID = ? AND Version = ?", {track, order, Lock(order)});
    }

    Recordset OpenOrders(const Ticket &ticket, UnitID unit, const QString &endStatuses, const QString &fields, const QString &joins)
    {
        Call call(store, ticket, miLab);
        call.NeedUnit(unit);
        SqlValues values;
        QString select = "SELECT " + fields + ", (SELECT COALESCE(x.Status, '')" + ResultsOf(call, "c.DataRowID", {}, values)
                         + " ORDER BY y.DataDate DESC NULLS LAST, x.DataRowID DESC LIMIT 1) AS ResultStatus:text3 FROM DataRow r JOIN DataRowVersion v ON "
                           "v.DataRowID = r.DataRowID AND v.Version = r.LastVersion JOIN LabOrder c ON c.DataRowID = v.DataRowID AND c.Version = v.Version"
                         + joins + " WHERE c.ToBeWatched = 1 AND r.UnitID + 0 = ? AND r.Deleted = 0 AND ";      // "+ 0": by the index of the tracked orders
        values << unit;
        select += DataRows(call).Visible({}, values);
        select += " AND NOT EXISTS (SELECT 1" + ResultsOf(call, "c.DataRowID", {}, values) + " AND x.Status IN ?)";
        values << SqlValue::List(endStatuses.split(',', Qt::SkipEmptyParts));
        return store.Read(select + " ORDER BY " + fields::newestFirst, values);
    }
};
}

QString LabObservation()
{
    return "t.Analysis AS Item, s.Specimen, s.Location, c.LID, t.Result AS Said:text25, t.AnalysisNo, 0 AS Place:int, " + labDate + " AS Moment:time, "
           + hasTime + " AS HasTime:bool, CASE WHEN t.Result <> '' OR t.ResultExtID > 0 THEN 1 ELSE 0 END AS Tells:bool, "
           + Valid("t.Pathological") + " AS Pathological:bool, " + QString("CASE WHEN %6 THEN 1 ELSE 0 END AS Preliminary:bool, "
                     "CASE WHEN TRIM(c.Status) = 'D' THEN 1 ELSE 0 END AS Withdrawn:bool, "
                     "CASE WHEN TRIM(c.Status) IN ('C', 'D') OR t.Status = 'C' THEN %1 "
                     "WHEN TRIM(c.Status) = 'A' OR t.Status IN ('A', 'I') THEN %2 WHEN %6 THEN %3 ELSE %4 END AS Stage:int, "
                     "%5 AS ReportedTime:time")
                 .arg(lsCorrection).arg(lsAddition).arg(lsPreliminary).arg(lsFinal).arg(reported, isPreliminary);
}

void RankAnswers(Recordset &answers, const char *of)
{
    const auto shownAsOne = [&] { return std::pair(answers.Date("ItemDate").Day(), of ? answers.Text(of).trimmed() : QString()); };
    // Samples without a time are told apart by the laboratory's number.
    const auto sampleOf = [&] {
        return std::tuple(answers.Date("ItemDate"), answers.Text("LID"), answers.Text("Item"), answers.Text("Specimen"), answers.Text("Location"));
    };
    const auto isFinal = [&] { return answers.Int("Stage") == lsCorrection || !answers.Bool("Preliminary"); };
    std::map<DateTime, DateTime> lastOfDay;
    std::set<std::pair<DateTime, QString>> lackTimes;
    std::map<decltype(sampleOf()), DateTime> firstFinal;
    for (answers.First(); !answers.Eof(); answers.Next()) {
        const auto values = shownAsOne();
        lastOfDay[values.first] = std::max(lastOfDay[values.first], answers.Date("ItemDate"));
        if (!answers.Bool("HasTime") && (answers.Bool("Tells") || answers.Int("Stage") == lsCorrection))       // "hemolysed" is no value
            lackTimes.insert(values);
        if (isFinal() && answers.Bool("Tells")) {
            DateTime &first = firstFinal.try_emplace(sampleOf(), answers.Date("ReportedTime")).first->second;
            first = std::min(first, answers.Date("ReportedTime"));
        }
    }

    std::vector<std::tuple<bool, bool, DateTime, bool, int, bool, int, int, int>> ranked;
    std::map<decltype(sampleOf()), std::vector<Answer>> samples;
    for (answers.First(); !answers.Eof(); answers.Next()) {
        const DateTime taken = answers.Date("ItemDate");
        const bool isCorrection = answers.Int("Stage") == lsCorrection, isMarked = answers.Bool("Pathological");
        const auto values = shownAsOne();
        const bool haveTimes = !lackTimes.contains(values);
        answers.Set("Moment", haveTimes ? taken : lastOfDay[values.first]);
        const Answer one{answers.Int("DataRowID"), answers.RecNo(), answers.Int("Stage"), answers.Date("ReportedTime"),
                         isFinal(), answers.Bool("Withdrawn"), answers.Text("Said")};
        // A preliminary answer is no news of a sample that has a final one.
        const auto known = one.isFinal ? firstFinal.end() : firstFinal.find(sampleOf());
        const DateTime news = known == firstFinal.end() ? one.reported : std::min(one.reported, known->second);
        ranked.emplace_back(one.isFinal || !haveTimes, haveTimes && (isCorrection || isMarked), news, one.isFinal, one.stage, isMarked, one.record,
                            answers.Int("AnalysisNo"), one.row);
        if (answers.Bool("HasTime") && !answers.Text("LID").isEmpty())
            samples[sampleOf()].push_back(one);
    }
    std::set<int> gone;
    for (auto &[key, sample] : samples) {
        for (Answer &one : sample)                  // a result counts as reported at its latest time, also for values that it only repeats
            for (const Answer &other : sample)
                if (other.record == one.record)
                    one.reported = std::max(one.reported, other.reported);
        for (const Answer &later : sample)
            for (const Answer &one : sample)
                if (TakesBack(later, one, sample) || Replaces(later, one))
                    gone.insert(one.row);
    }
    std::ranges::sort(ranked);
    for (int place = 0, former = -int(gone.size()); const auto &rank : ranked) {
        const int row = std::get<8>(rank);
        answers.MoveTo(row);
        answers.Set("Place", gone.contains(row) ? former++ : ++place);
    }
    answers.AcceptChanges();
    answers.First();
}

Recordset NewestLabValue(Call &call, PatientID patient, CaseBookID caseBook, const QStringList &analyses, DateTime from)
{
    SqlValues values;
    QString select = "SELECT " + Valid("t.Result") + " AS Value:text25, t.Unit, r.DataRowID, " + labDate + " AS ItemDate:time, CASE WHEN "
                     + Valid("t.Result") + " <> '' THEN 1 ELSE 0 END AS HasValue:bool, " + LabObservation()
                     + ValuesOf(call, patient, caseBook, values) + " AND t.Analysis || '' IN ?"         // "|| ''": by the index of the patient's records
                     + " AND LOWER(TRIM(COALESCE(s.Specimen, ''))) NOT IN ('u', 'du') AND LOWER(COALESCE(s.Specimen, '')) NOT LIKE '%ur_n%'";     // urin, urīns
    values << SqlValue::List(analyses);
    if (!from.IsEmpty()) {
        select += " AND " + labDate + " >= ?";
        values << from.Day();
    }
    Recordset rows = call.store.Read(select, values), newest(rows.Fields());
    RankAnswers(rows, nullptr);
    rows.SetSort("Moment DESC, HasValue DESC, Place DESC");
    while (!rows.Eof() && !rows.Bool("HasValue") && rows.Int("Stage") != lsCorrection)
        rows.Next();
    if (rows.Eof())
        return newest;
    // When samples were mixed up, say, the laboratory takes the value back, or sends another, perhaps under another number or name. Nobody is to be
    // treated by such a value, nor by an older one in its place, so the answer is a row without a value. So it is where the value has no time and
    // another of that day has one, or where the last report is about an earlier sample than another.
    const auto sample = [](const Recordset &one) { return std::tuple(one.Text("LID"), one.Text("Item"), one.Date("ItemDate")); };
    const auto sent = [](const Recordset &one) {
        return std::tuple(one.Date("ReportedTime"), !one.Bool("Preliminary"), one.Int("Stage") == lsCorrection);
    };
    const auto isLaterSample = [&](const Recordset &one) { return one.Bool("HasValue") && one.Date("ItemDate") > rows.Date("ItemDate"); };
    const auto isLaterReport = [&](const Recordset &one) {
        return (one.Date("ReportedTime") >= rows.Date("ReportedTime") || (rows.Bool("Preliminary") && one.Bool("HasValue") && !one.Bool("Preliminary")))
               && (rows.Text("LID").isEmpty() || sample(one) != sample(rows) || sent(one) >= sent(rows))
               && (one.Bool("HasValue") || one.Int("DataRowID") != rows.Int("DataRowID"));            // a row that only says "see P-Kreatinin" is no doubt
    };
    bool isInDoubt = !rows.Bool("HasValue") || rows.Int("Place") < 0;
    Recordset other = rows;
    for (other.First(); !other.Eof(); other.Next())
        isInDoubt |= other.Int("Place") > 0 && other.Date("Moment") == rows.Date("Moment") && other.Text("Value") != rows.Text("Value")
                     && (isLaterSample(other) || isLaterReport(other));
    if (!isInDoubt && rows.Date("ItemDate") < from)
        return newest;
    newest.AddRow(isInDoubt ? QVariantList(newest.FieldCount()) : ValuesOfRow(rows));
    newest.First();
    return newest;
}

void AddLab(Server &server)
{
    server.Add(tables).Add(labOrder).Add(labResult).Provide<CoLab, ILab, LabServer>();
}
