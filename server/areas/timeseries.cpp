#include "core/base/moduleid.h"
#include "core/facade/timeserie.h"
#include "formats/xml/graphdata.h"
#include "server/areas/lab.h"
#include "server/areas/timeseries.h"
#include "server/people.h"
#include "server/server.h"

namespace {
constexpr Table tables[] = {
    {"TimeSerie", {Key(Int("GroupID")), Text("Name", 50), Memo("Description")}},
    {"JournalTypeTimeSerie", {Key(Ref(Int("JournalTypeID"), "JournalType")), Key(Ref(Int("GroupID"), "TimeSerie")), Int("SortOrder")}},
    {"TimeSerieRow", {Key(Int("RowID")), Ref(Int("GroupID"), "TimeSerie"), Int("SortOrder"), Text("RowName", 50), Memo("RowDescription")}, {"GroupID"}},
    {"TimeSerieRowItem", {Key(Ref(Int("RowID"), "TimeSerieRow")), Key(Int("ItemNo"), 0), Text("Analysis", 100),
                          Ref(OrNull(Int("TermID")), "Term"), Text("Growth", 1)}},
};

// No module writes measurements and growth. Such records are loaded, or come with the copy of a casebook.
constexpr TableColumn measurementColumns[] = {Memo("Comment")};
constexpr TableColumn valueColumns[] = {Ref(OrNull(Int("TermID")), "Term"), Text("Value", 50), Memo("Comment")};
constexpr ChildTable values[] = {{"MeasurementValue", "SortOrder", valueColumns, 0}};
constexpr RecordClass measurement{.number = rcMeasurement, .table = "Measurement", .columns = measurementColumns, .children = values};
constexpr TableColumn growthColumns[] = {OrNull(Real("Length")), OrNull(Real("Weight")), OrNull(Real("Head")), Memo("Comment")};
constexpr RecordClass growth{.number = rcGrowth, .table = "Growth", .columns = growthColumns};

enum { tuMeasurementItems = 163 };

struct Texts {
    Q_DECLARE_TR_FUNCTIONS(TimeSeries)
};

const QString ofTemplate = "g.GroupID, g.RowID", labDate = "COALESCE(s.SampleTime, v.DataDate)";
const QString labTables = "JOIN LabResult c ON c.DataRowID = v.DataRowID AND c.Version = v.Version "
                          "JOIN LabResultAnalysis t ON t.DataRowID = v.DataRowID AND t.Version = v.Version "
                          "JOIN LabResultSample s ON s.DataRowID = t.DataRowID AND s.Version = t.Version AND s.GroupID = t.GroupID ";
const QString measurementTables = "JOIN MeasurementValue t ON t.DataRowID = v.DataRowID AND t.Version = v.Version JOIN Term m ON m.TermID = t.TermID ";

QString Flag(const QString &condition, const char *name)
{
    return "CASE WHEN " + condition + " THEN 1 ELSE 0 END AS " + name + ":int";
}

QString RowsWhere(const QString &condition)
{
    return QString("JOIN TimeSerieRowItem i ON %1 JOIN TimeSerieRow g ON g.RowID = i.RowID ").arg(condition);
}

// The newest versions of what the caller sees of the patient between the two days.
struct Period {
    Call &call;
    PatientID patient;
    CaseBookID caseBook;
    DateTime from, to;

    Recordset Read(int type, const QString &fields, const QString &joins, const QString &where, const SqlValues &more) const
    {
        const bool isLab = type == rcLabResult;
        const QString date = isLab ? labDate : "v.DataDate", moment = isLab ? QString() : QString(", ") + fields::moment + " AS Moment:time";
        SqlValues values{patient, type, from.Value() > 0 ? from.Day() : DateTime(1), to.Day().AddDays(1)};
        const QString select = "SELECT " + fields + moment + ", r.DataRowID, r.PatientID, r.JournalTypeID, r.Private, " + date + " AS ItemDate:time "
                               "FROM DataRow r "
                               "JOIN DataRowVersion v ON v.DataRowID = r.DataRowID AND v.Version = r.LastVersion " + joins
                               + "WHERE r.PatientID " + (isLab ? "IN " + fields::allRegistrations : QString("= ?"))
                               + " AND r.RecordClass = ? AND r.Deleted = 0 AND " + date + " >= ? AND " + date + " < ? AND "
                               + DataRows(call).Visible(caseBook, values) + " AND " + where + " AND ? = 1";
        return call.store.Read(select, values + more + SqlValues{call.MayUse(type / 10)});
    }
    Recordset Lab(const char *shownAsOne, const QString &row, const QString &joins, const QString &where, const SqlValues &more) const
    {
        const QString fields = ", " + QString::number(tsLab) + " AS Type:int, " + Valid("t.Result") + " AS Value:text25, "
                               + Valid("t.Unit") + " AS Unit:text25, t.Range, "
                               + LabObservation() + ", " + Flag(Valid("t.ResultText <> '' OR LENGTH(t.ResultImage) > 0"), "ItemExt") + ", "
                               + Flag("t.AnalysisComment <> '' OR TRIM(c.Status) = 'D'", "ItemComment");
        Recordset values = Read(rcLabResult, row + fields, labTables + joins, where, more);
        RankAnswers(values, shownAsOne);
        return values;
    }
    Recordset Measured(const QString &row, const QString &joins, const QString &where, const SqlValues &more) const
    {
        return Read(rcMeasurement,
                    row + QString(", m.TermName AS Item, %1 AS Type:int, t.Value, m.Unit, '' AS Range:text25, 0 AS "
                                  "Pathological:bool, 0 AS ItemExt:int, ")
                                             .arg(tsMeasurement) + Flag("t.Comment <> ''", "ItemComment"),
                    measurementTables + joins, where, more);
    }
    Recordset Grown(const SqlValue &groups) const;
    Recordset Keywords(const SqlValue &groups) const;
};

Recordset ComputedValues()
{
    return Recordset(QList<FieldDef>{{"GroupID", FieldType::Integer}, {"RowID", FieldType::Integer}, {"DataRowID", FieldType::Integer},
                                     {"JournalTypeID", FieldType::Integer}, {"Private", FieldType::Boolean}, {"ItemDate", FieldType::DateTime},
                                     {"Item", FieldType::String, 100}, {"Type", FieldType::Integer}, {"Value", FieldType::Memo}, {"Unit", FieldType::String, 25},
                                     {"Range", FieldType::String, 25}, {"ItemExt", FieldType::Integer}, {"Pathological", FieldType::Boolean},
                                     {"ItemComment", FieldType::Integer}, {"Moment", FieldType::DateTime}, {"Specimen", FieldType::String, 100}});
}

void AddValue(Recordset &values, const Recordset &of, const QString &item, TTimeSerieType type, const QString &value, const QString &unit, bool hasComment,
              const QString &specimen = {})
{
    values.AddRow({of.Value("GroupID"), of.Value("RowID"), of.Value("DataRowID"), of.Value("JournalTypeID"), of.Value("Private"), of.Value("ItemDate"),
                   item, int(type), value, unit, {}, 0, false, int(hasComment), of.Value("Moment"), specimen});
}

Recordset Period::Grown(const SqlValue &groups) const
{
    Recordset values = ComputedValues();
    for (Recordset rows = Read(rcGrowth, ofTemplate + ", i.Growth, c.Length, c.Weight, c.Head, c.Comment",
                               "JOIN Growth c ON c.DataRowID = v.DataRowID AND c.Version = v.Version " + RowsWhere("i.Growth <> ''"),
                               "g.GroupID IN ?", {groups});
         !rows.Eof(); rows.Next()) {
        const double metres = rows.Double("Length") / 100, weight = rows.Double("Weight");
        for (const auto &[letter, item, type, value, unit] : {std::tuple{"L", "Length", tsLength, rows.Double("Length"), "cm"},
                                                              {"W", "Weight", tsWeight, weight, "kg"},
                                                              {"H", "Head", tsHead, rows.Double("Head"), "cm"},
                                                              {"B", "BMI", tsBMI, metres > 0 ? weight / (metres * metres) : 0, "kg/m2"}})
            if (rows.Text("Growth") == letter && value > 0)
                AddValue(values, rows, item, type, QString::number(value, 'g', 12), unit, !rows.Text("Comment").isEmpty());
    }
    values.First();
    return values;
}

// The value of a keyword is what was chosen or typed for it, or else its text without the crossed-out parts. Raised digits keep a mark, or 10 to
// the 9th would be 109. When the first line has room for a value and is empty, the lines below are a remark and no value.
Recordset Period::Keywords(const SqlValue &groups) const
{
    static const QRegularExpression marks(R"(<strike>.*?</strike>|</?(em|link|sub|sup|strike)>)", QRegularExpression::DotMatchesEverythingOption);
    Recordset values = ComputedValues();
    Recordset rows = Read(rcCaseBookMemo, ofTemplate + ", k.TermName, k.TermValue, k.Text, m.InputType, "
                                                       "p.TermName AS Above, p.TermValue AS AboveValue, p.Text AS AboveText",
                          "JOIN CaseBookMemoKeyword k ON k.DataRowID = v.DataRowID AND k.Version = v.Version JOIN Term m ON m.TermID = k.TermID "
                          "LEFT JOIN CaseBookMemoKeyword p ON p.DataRowID = k.DataRowID AND p.Version = k.Version AND p.CBMKeyID = k.ParentCBMKeyID "
                              + RowsWhere("i.TermID = k.TermID"), "g.GroupID IN ?", {groups});
    // The vision below "Right eye" is not that below "Left eye", nor the dose of one drug that of another. Where a note has both, the keyword above tells
    // them apart by its name and, where two have that name, by what it says.
    const auto said = [&] { return (rows.Text("AboveValue") + ' ' + rows.Text("AboveText").remove(marks)).section('\n', 0, 0).trimmed(); };
    std::map<std::pair<int, int>, QHash<QString, QSet<QString>>> ofNote;
    for (rows.First(); !rows.Eof(); rows.Next())
        ofNote[{rows.Int("RowID"), rows.Int("DataRowID")}][rows.Text("Above")] << said();
    QSet<int> byName;
    for (const auto &[key, names] : ofNote)
        if (names.size() > 1)
            byName << key.first;

    for (rows.First(); !rows.Eof(); rows.Next()) {
        const QString value = rows.Text("TermValue").trimmed(), text = rows.Text("Text").replace("<sup>", "^").remove(marks).trimmed();
        const bool isRemark = !rows.Text("InputType").isEmpty() && rows.Text("Text").startsWith("\r\n");
        const int row = rows.Int("RowID");
        const bool isTwice = ofNote[{row, rows.Int("DataRowID")}][rows.Text("Above")].size() > 1;
        const QString above = (byName.contains(row) ? rows.Text("Above") + ' ' : QString()) + (isTwice ? said() : QString());
        if (!value.isEmpty() || (!text.isEmpty() && !isRemark))
            AddValue(values, rows, rows.Text("TermName"), tsKeyword, value.isEmpty() ? text : value, {}, !value.isEmpty() && !text.isEmpty(),
                     above.trimmed().left(100));
    }
    values.First();
    return values;
}

QList<int> Numbers(const QStringList &texts)
{
    QList<int> numbers;
    for (const QString &text : texts)
        if (text.toInt() > 0)
            numbers << text.toInt();
    return numbers;
}

class TimeSerieServer : public ServerOf<ITimeSerie> {
public:
    using ServerOf::ServerOf;

    Recordset GetGroups(const Ticket &ticket, CaseBookID caseBook) override
    {
        Call call(store, ticket, miTimeSerie);
        return store.Read("SELECT t.Name, t.GroupID FROM JournalTypeTimeSerie j JOIN TimeSerie t ON t.GroupID = j.GroupID WHERE j.JournalTypeID = ? "
                          "ORDER BY j.SortOrder, t.GroupID", {caseBook});
    }
    Recordset GetGroupRows(const Ticket &ticket, int group) override
    {
        Call call(store, ticket, miTimeSerie);
        return store.Read("SELECT g.* FROM TimeSerieRow g WHERE g.GroupID = ? ORDER BY g.SortOrder, g.RowID", {group});
    }
    Recordset GetCaseBooks(const Ticket &ticket, UnitID unit) override
    {
        Call call(store, ticket, miTimeSerie);
        call.NeedUnit(unit);
        return ReadableJournalTypes(store, unit);
    }
    Recordset GetRowContents(const Ticket &ticket) override
    {
        Call call(store, ticket, miTimeSerie);
        return store.Read("SELECT i.RowID, i.Analysis, CASE WHEN u.TermID IS NULL THEN '' ELSE t.TermName END AS MeasurementItemName:text100, "
                          "CASE WHEN u.TermID IS NULL THEN t.TermName ELSE '' END AS KeywordName:text100, i.Growth, "
                          "CASE WHEN u.TermID IS NULL THEN '' ELSE t.Unit END AS Unit:text50 FROM TimeSerieRowItem i "
                          "LEFT JOIN Term t ON t.TermID = i.TermID LEFT JOIN TermUse u ON u.TermID = i.TermID AND u.TermUsageID = ? ORDER BY i.RowID, i.ItemNo",
                          {int(tuMeasurementItems)});
    }

    std::array<Recordset, 4> GetTimeSerieValues(const Ticket &ticket, PatientID patient, CaseBookID caseBook, const QString &groups,
                                                DateTime from, DateTime to) override
    {
        Call call(store, ticket, miTimeSerie);
        const Period period{call, patient, caseBook, from, to};
        const SqlValue list = SqlValue::List(Numbers(groups.split(',')));
        // Imported values have a term of their own when the other clinic measures in another unit. No row of the table names that term, so they stand
        // with the values whose term has the same name.
        const QString term = QString("COALESCE((SELECT MIN(n.TermID) FROM TimeSerieRowItem n WHERE n.TermID = t.TermID), (SELECT MIN(n.TermID) FROM TimeSerieRowItem n "
                                     "JOIN TermUse u ON u.TermID = n.TermID AND u.TermUsageID = %1 JOIN Term w ON w.TermID = n.TermID WHERE w.TermName = m.TermName))")
                                 .arg(int(tuMeasurementItems));
        return {period.Lab("RowID", ofTemplate, RowsWhere("i.Analysis = t.Analysis"), "g.GroupID IN ?", {list}),
                period.Measured(ofTemplate, RowsWhere("i.TermID = " + term), "g.GroupID IN ?", {list}), period.Grown(list), period.Keywords(list)};
    }
    Recordset GetLabValues(const Ticket &ticket, PatientID patient, CaseBookID caseBook, DateTime from, DateTime to, const QString &analyses) override
    {
        Call call(store, ticket, miTimeSerie);
        const QStringList names = ListedItems(analyses);
        return Period{call, patient, caseBook, from, to}.Lab("Item", "0 AS GroupID:int, 0 AS RowID:int", {}, "(? = 1 OR TRIM(t.Analysis) IN ?)",
                                                             {names.isEmpty(), SqlValue::List(names)});
    }
    Recordset GetMeasurementValues(const Ticket &ticket, PatientID patient, CaseBookID caseBook, DateTime from, DateTime to, const QString &terms) override
    {
        Call call(store, ticket, miTimeSerie);
        return Period{call, patient, caseBook, from, to}.Measured("0 AS GroupID:int, t.TermID AS RowID", {}, "t.TermID IN ?",
                                                                  {SqlValue::List(Numbers(ListedItems(terms)))});
    }
};
}

QString MeasuredText(Store &store, DataRowID id)
{
    const QString newest = " c JOIN DataRow r ON r.DataRowID = c.DataRowID AND r.LastVersion = c.Version ";
    QStringList lines;
    const Recordset grown = store.Read("SELECT c.* FROM Growth" + newest + "WHERE c.DataRowID = ?", {id});
    for (const auto &[field, caption, unit] : {std::tuple{"Length", Texts::tr("Length"), "cm"}, {"Weight", Texts::tr("Weight"), "kg"},
                                               {"Head", Texts::tr("Head"), "cm"}})
        if (const double value = grown.Double(field); value > 0)
            lines << caption + ' ' + QString::number(value, 'g', 12).replace('.', QLocale().decimalPoint()) + ' ' + unit;
    for (Recordset one = store.Read("SELECT m.TermName, c.Value, m.Unit, c.Comment FROM MeasurementValue" + newest + "LEFT JOIN Term m ON m.TermID = c.TermID "
                                    "WHERE c.DataRowID = ? ORDER BY c.SortOrder", {id}); !one.Eof(); one.Next())
        lines << (one.Text("TermName") + ' ' + one.Text("Value") + ' ' + one.Text("Unit") + ' ' + one.Text("Comment")).simplified();
    lines << grown.Text("Comment") << store.Value("SELECT c.Comment FROM Measurement" + newest + "WHERE c.DataRowID = ?", {id}).toString();
    lines.removeAll(QString());
    return lines.join("\r\n");
}

void AddTimeSeries(Server &server)
{
    server.Add(tables).Add(measurement).Add(growth).Provide<CoTimeSerie, ITimeSerie, TimeSerieServer>();
}
