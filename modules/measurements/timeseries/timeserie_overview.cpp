#include "modules/measurements/timeseries/timeserie_overview.h"
#include "controls/layout.h"
#include "core/base/clinicforms.h"
#include "core/facade/lab.h"
#include "core/facade/timeserie.h"
#include "core/session/ask.h"
#include "formats/xml/graphdata.h"
#include "modules/measurements/timeseries/timeserie_data.h"
#include "modules/record/previews.h"
#include "shell/printing/reportmanager.h"

namespace {
std::optional<double> AsNumber(QString text)
{
    bool isNumber = false;
    const double number = text.replace(',', '.').toDouble(&isNumber);
    return isNumber && std::isfinite(number) ? std::optional(number) : std::nullopt;
}

bool HasTime(DateTime date)
{
    return date.ToQTime() >= QTime(0, 1);
}
}

TfrmTimeSerieOverView::TfrmTimeSerieOverView(QWidget *parent)
    : OverTimeFrame(parent, tr("Timeseries"), "btnAvbryt", "GroupChkListBox", 160), cmbColMode(TZVTimeSerieData::ColumnModes("cmbColMode")),
      cmbPrintOuts(TZVTimeSerieData::PrintLayouts("cmbPrintOuts"))
{
    helpContext = 120001;
    AddTool("btnView", tr("&View"), "view", [this] {
        Timer1.stop();
        if (const ValueTable::Value *const value = StrGrid->Current(); value && GetParty()->FindModule(ModuleOf(*value)))
            ExecuteCommand(OpenFrameText(ModuleOf(*value), mcView, vsView, value->record));
    });
    AddTool("btnGraph1", tr("Gra&ph"), "chart", [this] { OpenGraph(); });
    OfferSettings();
    ShowSelection(ui::column(ui::above(tr("Columns:"), cmbColMode), ui::above(tr("Printouts:"), cmbPrintOuts)));
    Timer1.setInterval(500);
    StrGrid->HintOf = [this](const ValueTable::Value &value) { return HintOf(value); };
    on(cmbColMode, &QComboBox::currentIndexChanged, this, [this] { Refresh(); });
}

void TfrmTimeSerieOverView::InitFrame()
{
    const TZVParamList params = TZVModuleParamCommand(GetCommandParams()).params;
    fromLab_ = params.GetValue("FromLab").trimmed();
    fromMeasurements_ = params.GetValue("FromMeas").trimmed();
    const QHash<QString, QString> growth{{"B", tr("Growth: BMI")}, {"H", tr("Growth: Head")}, {"L", tr("Growth: Length")}, {"W", tr("Growth: Weight")}};
    Recordset contents = Ask(&ITimeSerie::GetRowContents);
    for (contents.SetSort("Analysis, MeasurementItemName, Growth"); !contents.Eof(); contents.Next()) {
        QString line = growth.value(contents.Text("Growth").left(1));
        for (const auto &[field, caption] : {std::pair{"KeywordName", tr("Keyword")}, {"MeasurementItemName", tr("Measurement")}, {"Analysis", tr("Lab")}})
            if (!contents.Text(field).isEmpty())
                line = caption + ": " + contents.Text(field);
        if (!line.isEmpty())
            rowContents_[contents.Int("RowID")] << line;
        if (const QString unit = contents.Text("Unit").trimmed(); !unit.isEmpty())
            ownUnits_[contents.Int("RowID")] << unit.toCaseFolded();
    }
    OverTimeFrame::InitFrame();
    SetMessageFlags(hfOthersSigned | hfOthersUpdated | hfOthersNew | hfOthersDeleted | hfAnyParty | hfCaseBookModules);
}

void TfrmTimeSerieOverView::Notify(int message, TModuleID sender, int value)
{
    const bool isOfRow = message == amDataRowNew || message == amDataRowUpdated || message == amDataRowDeleted;
    if (message != amDataRowSigned && (!isOfRow || std::ranges::count(TZVTimeSerieData::sources, sender)))
        OverTimeFrame::Notify(message, sender, value);
}

void TfrmTimeSerieOverView::FillTemplateList(const QList<int> &prechosen)
{
    if (!fromLab_.isEmpty())
        templates->Add(tr("Ad Hoc, Lab"), tsAdHocLab, true);
    if (!fromMeasurements_.isEmpty())
        templates->Add(tr("Ad Hoc, Measurement"), tsAdHocMeasurement, true);
    TZVTimeSerieData::AddTemplates(*templates, GetParty()->GetCaseBookID(), templates->count() ? QList<int>() : prechosen);
}

TfrmTimeSerieOverView::Item TfrmTimeSerieOverView::ReadItem(const Recordset &values, int row) const
{
    const int type = values.Int("Type");
    QString text = values.Text("Value"), unit = values.Text("Unit").trimmed();
    if (type >= tsLength && type <= tsBMI) {
        if (const std::optional<double> number = AsNumber(text))
            text = QString::number(type == tsBMI ? std::round(*number * 100) / 100 : *number, 'g', 15);
        if (!unit.isEmpty())
            unit = type == tsWeight ? tr("kg") : type == tsBMI ? tr("kg/m2") : tr("cm");
    }
    Item item{{.text = TZVTimeSerieData::FixDecimalSeparator(text), .date = values.Date("ItemDate"), .record = values.Get<DataRowID>("DataRowID"),
               .row = row, .isMarked = values.Bool("Pathological"), .hasComment = values.Int("ItemComment") > 0, .hasMore = values.Int("ItemExt") > 0,
               .ofOtherCaseBook = values.Get<CaseBookID>("JournalTypeID") != GetParty()->GetCaseBookID()},
              values.Text("Item"), type == tsKeyword ? QString() : unit, values.Text("Range").trimmed(), type, values.Date("Moment")};
    item.isPrivate = values.Bool("Private");
    if (type == tsKeyword)
        item.specimen = values.Text("Specimen");
    if (type == tsLab) {
        item.shown.ofOtherCaseBook |= values.Get<PatientID>("PatientID") != GetParty()->GetPatient().patientID;
        item.place = values.Int("Place");
        item.isPreliminary = values.Bool("Preliminary");
        item.shown.hasComment |= item.isPreliminary;        // "no growth" of the first day must not pass for the answer
        item.isWithdrawn = values.Bool("Withdrawn");
        if (item.isWithdrawn)
            item.takenBack = TZVTimeSerieData::FixDecimalSeparator(values.Text("Said").trimmed());
        // INR is the same in both arms.
        item.specimen = UntoldSample(item.name, values.Text("Specimen"), AsNumber(text) ? QString() : values.Text("Location"), unit);
        item.sample = (values.Text("Specimen") + ' ' + values.Text("Location")).trimmed();
    }
    return item;
}

// A row for each listed item, also for one without values; "All Analyses" has one for each that the patient has.
void TfrmTimeSerieOverView::AddAdHocRows(int group, ValueTable &table, std::vector<Item> &items) const
{
    const bool isLab = group != tsAdHocMeasurement;
    const QString list = group == tsAllAnalyses ? QString() : isLab ? fromLab_ : fromMeasurements_;
    Recordset values = AskOfPatient(*GetParty(), isLab ? &ITimeSerie::GetLabValues : &ITimeSerie::GetMeasurementValues, From(), To(), list);
    QHash<QString, int> rowOf;
    const auto addRow = [&](const QString &key) {
        rowOf[key] = int(table.rows.size());
        table.rows.push_back({.name = isLab ? key : QString(), .group = group, .id = isLab ? -int(rowOf.size()) : key.toInt()});
    };
    for (const QString &key : ListedItems(list))
        addRow(key);
    for (values.SetSort("Item ASC"); !values.Eof(); values.Next()) {
        const QString key = values.Text(isLab ? "Item" : "RowID").trimmed();
        if (group == tsAllAnalyses && !rowOf.contains(key))
            addRow(key);
        if (const int row = rowOf.value(key, -1); row >= 0)
            table.rows[row].name = items.emplace_back(ReadItem(values, row)).name;
    }
}

ValueTable TfrmTimeSerieOverView::BuildTable()
{
    const QList<std::pair<int, QString>> ticked = templates->Ticked();
    QString groups = ",";
    for (const auto &[group, name] : ticked)
        groups += QString::number(group) + ',';
    std::map<std::pair<int, int>, std::vector<Item>> ofRow;
    for (Recordset &values : AskOfPatient(*GetParty(), &ITimeSerie::GetTimeSerieValues, groups, From(), To()))
        for (; !values.Eof(); values.Next())
            ofRow[{values.Int("GroupID"), values.Int("RowID")}].push_back(ReadItem(values, 0));

    ValueTable table;
    std::vector<Item> items;
    QHash<int, QSet<QString>> unitsOf;
    for (const auto &[group, name] : ticked) {
        table.rows.push_back({.name = name, .isHeading = true, .group = group});
        if (group < 0) {
            AddAdHocRows(group, table, items);
            if (table.rows.back().isHeading)
                table.rows.pop_back();
            continue;
        }
        Recordset rows = Ask(&ITimeSerie::GetGroupRows, group);
        if (rows.IsEmpty())
            table.rows.pop_back();
        for (rows.SetSort("SortOrder ASC"); !rows.Eof(); rows.Next()) {
            const auto found = ofRow.find({group, rows.Int("RowID")});
            if (found == ofRow.end())
                continue;
            for (Item &item : found->second)
                items.emplace_back(std::move(item)).shown.row = int(table.rows.size());
            unitsOf[int(table.rows.size())] = ownUnits_.value(rows.Int("RowID"));       // another clinic's value can be the only one
            QStringList hint = QStringList{rows.Text("RowName"), rows.Text("RowDescription")} + rowContents_.value(rows.Int("RowID"));
            hint.removeAll(QString());
            table.rows.push_back({.name = rows.Text("RowName"), .hint = hint.join('\n'), .group = group, .id = rows.Int("RowID")});
        }
    }

    // A column stands where its time is, but which value of a day is the newest can depend on the others. A mere comment goes with the value of
    // its moment.
    const int mode = cmbColMode->currentIndex();
    const auto columnOf = [mode](const Item &item) { return mode == tscDate ? item.shown.date.Day() : item.shown.date; };
    std::ranges::stable_sort(items, {}, [&](const Item &item) {
        return std::tuple(columnOf(item), item.specimen.toCaseFolded(), item.moment, item.IsComment(), item.place, item.shown.record);
    });
    QHash<int, QSet<QString>> specimensOf;
    for (const Item &item : items) {
        if (!item.unit.isEmpty() || AsNumber(item.shown.text))          // 5 without a unit can be mg/dl
            unitsOf[item.shown.row] << item.unit.toCaseFolded();
        if (!item.IsComment())
            specimensOf[item.shown.row] << item.specimen.toCaseFolded();
    }
    const auto areAlike = [&](int row) { return unitsOf[row].size() <= 1 && specimensOf[row].size() <= 1; };
    for (Item &item : items) {
        if (!item.IsComment())
            item.unit = (item.specimen + ' ' + item.unit).trimmed();        // a narrow cell cuts the end
        if (QString &ofAll = table.rows[item.shown.row].unit; areAlike(item.shown.row) && item.unit.size() > ofAll.size())
            ofAll = item.unit;          // "neg" has none
    }
    table.showsTime = mode != tscDate;
    // What the laboratory has replaced stands only among all values, also where it has no new value, as when two samples were mixed up.
    if (mode != tscAll)
        std::erase_if(items, &Item::IsReplaced);
    for (int i = 0; i < int(items.size()); ++i) {
        // "Odling" of the urine must not lie over that of the blood of the same day.
        const ValueTable::Value *before = table.At(items[i].shown.row, int(table.columns.size()) - 1);
        const bool isOfOther = before && items[before->source].specimen.compare(items[i].specimen, Qt::CaseInsensitive);
        if (!i || mode == tscAll || isOfOther || columnOf(items[i]) != table.columns.back()) {
            table.columns.push_back(columnOf(items[i]));
            before = nullptr;
        }
        items[i].shown.source = i;
        if (!areAlike(items[i].shown.row))
            items[i].shown.unit = items[i].unit;
        // A sample that could not be analysed, and has only a comment, must not hide the value for which it was taken again.
        const bool isValue = !items[i].shown.text.isEmpty() || items[i].shown.hasMore || !before || (before->text.isEmpty() && !before->hasMore);
        ValueTable::Value shown = isValue ? items[i].shown : *before;
        shown.hasComment |= items[i].shown.hasComment;          // perhaps that it is withdrawn
        shown.coversMarked = before && (before->coversMarked || (isValue ? *before : items[i].shown).isMarked);
        items[i].column = int(table.columns.size()) - 1;
        table.Put(shown);
    }
    items_ = std::move(items);
    return table;
}

void TfrmTimeSerieOverView::UpdateToolBar()
{
    Tool("btnView")->setEnabled(StrGrid->Current());
    Tool("btnGraph1")->setEnabled(!StrGrid->Table().columns.empty());
}

TModuleID TfrmTimeSerieOverView::ModuleOf(const ValueTable::Value &value) const
{
    const int type = items_[value.source].type;
    return type == tsLab ? miLab : type == tsMeasurement ? miMeasurement : type == tsKeyword ? miBookMemo : type >= tsLength && type <= tsBMI ? miGrowth : TModuleID(255);
}

QWidget *TfrmTimeSerieOverView::MakePreview(const ValueTable::Value &value)
{
    return PreviewOf(GetParty()->FindModule(ModuleOf(value)), value.record);
}

QString TfrmTimeSerieOverView::Item::Text(bool onPaper) const
{
    // Below "MRSA" the mere word would read as if that were withdrawn.
    const QString withdrawn = onPaper && !takenBack.isEmpty() ? tr("(withdrawal: %1)").arg(takenBack) : tr("(withdrawn)");
    QStringList words{(shown.isMarked ? "*" : "") + shown.text, unit, shown.hasMore ? tr("(see text)") : QString(),
                      isPreliminary ? tr("(preliminary)") : QString(), IsReplaced() ? tr("(replaced)") : QString(),
                      isWithdrawn ? withdrawn : IsComment() ? tr("(only a comment)") : QString()};
    words.removeAll(QString());
    if (isPrivate && !onPaper && !words.isEmpty())
        words << tr("(private)");
    return words.join(' ');
}

QString TfrmTimeSerieOverView::HintOf(const ValueTable::Value &value) const
{
    const Item &item = items_[value.source];
    QStringList lines{tr("Item:") + ' ' + item.name};
    if (!value.text.isEmpty())
        lines << tr("Value:") + ' ' + value.text;
    if (!item.unit.isEmpty())
        lines.last() += ' ' + item.unit;
    if (!item.range.isEmpty())
        lines.last() += ", (" + item.range + ')';
    if (value.hasMore)
        lines << tr("More... See attachement");
    for (const auto &[applies, state] : {std::pair(item.isPreliminary, tr("(preliminary)")), {item.IsReplaced(), tr("(replaced)")},
                                         {item.isWithdrawn, tr("(withdrawn)")}})
        if (applies)
            lines << state;
    if (item.shown.isMarked)
        lines << tr("Pathological");
    lines << tr("Date:") + ' ' + DateToDisplayString(false, value.date) + (HasTime(value.date) ? ' ' + TimeToShortString(value.date) : QString());
    const QHash<int, QString> kinds{{miLab, tr("Lab")}, {miMeasurement, tr("Measurement")}, {miGrowth, tr("Growth")}, {miBookMemo, tr("Keyword")}};
    if (kinds.contains(ModuleOf(value)))
        lines << tr("Type:") + ' ' + kinds[ModuleOf(value)];
    if (value.coversOthers)
        for (const Item &one : items_)
            if (one.shown.row == value.row && one.column == item.column)
                lines << ((HasTime(one.shown.date) ? TimeToShortString(one.shown.date) : QString()) + ' ' + one.Text()
                          + (one.sample.isEmpty() ? QString() : " - " + one.sample)).simplified();
    return lines.join('\n');
}

void TfrmTimeSerieOverView::OpenGraph()
{
    const ValueTable &table = StrGrid->Table();
    const int row = StrGrid->currentIndex().row();
    if (row < 0 || table.rows[row].isHeading)
        return;
    const GraphData::TXMLGraphData graph = NewGraphData();
    graph.SetTitle("Title");
    const GraphData::TXMLSerie serie = graph.Serie().Add();
    // A line through values of different units would rise or fall where the patient's values do not: it keeps to that of the chosen value.
    const ValueTable::Value *chosen = StrGrid->Current();
    for (int column = int(table.columns.size()); !chosen && column--;)
        chosen = table.At(row, column);
    const QString unit = chosen ? chosen->unit : QString();
    QStringList left;
    bool coversOthers = false, isPrivate = false;
    for (int column = 0; column < int(table.columns.size()); ++column) {
        const ValueTable::Value *const value = table.At(row, column);
        if (!value || value->text.isEmpty() || items_[value->source].IsReplaced())
            continue;
        isPrivate |= items_[value->source].isPrivate;           // also one that only the title names
        coversOthers |= value->coversOthers;                    // what it covers may belong into the curve
        const std::optional<double> number = AsNumber(value->text);
        if (!number) {
            left << value->text.simplified();
        } else if (value->unit.compare(unit, Qt::CaseInsensitive) == 0) {
            const GraphData::TXMLGraphItem point = serie.GraphItem().Add();
            point.SetXAxis(value->date.Value());
            point.SetYAxis(*number);
        } else {
            left << (value->unit.isEmpty() ? value->text : tr("all %1").arg(value->unit));          // such as "Urine mmol/l"
        }
    }
    QStringList title{unit.isEmpty() ? table.rows[row].Title() : table.rows[row].name + " (" + unit + ')'};
    if (coversOthers)
        title << tr("one of several values of a date");
    // It keeps these values as long as it is open, whatever is corrected meanwhile.
    title << tr("as of %1").arg(DateOnPaper(true, Now()));       // the curve is printed, too
    if (!table.selection.isEmpty())
        title << table.selection;
    // ">1000" has no place on the line, and may be the value that matters most. Texts come last: a title that is too long is cut.
    left.removeDuplicates();
    if (!left.isEmpty())
        title << tr("not in the curve: %1").arg(left.size() > 5 ? left.mid(0, 5).join(", ") + " ..." : left.join(", "));
    serie.SetTitle(title.join(" - "));
    TZVParamList params;
    params.SetValue("GroupId", QString::number(table.rows[row].group));
    params.SetValue("RowId", QString::number(table.rows[row].id));
    params.SetValue("XMLData", graph.XML());
    params.SetValue("Private", QString::number(isPrivate));
    OpenFrame(mcCustom1, vsView, DataRowID(-1), params.GetText());
}

// As many dates side by side as the page holds, then the same rows again with the next ones.
void TfrmTimeSerieOverView::Print()
{
    const auto told = ReadForPaper();
    const bool isLandscape = cmbPrintOuts->currentIndex() == 1;
    const int across = isLandscape ? 9 : 5;
    QList<FieldDef> fields{{"Item", FieldType::String, 100}};
    for (const auto &[name, size] : {std::pair{"Value", 0}, {"Date", 10}, {"Time", 8}})
        for (int number = 1; number <= across; ++number)
            fields << FieldDef{name + QString::number(number), size ? FieldType::String : FieldType::Memo, size};
    Recordset printed(fields + QList<FieldDef>{{"Page", FieldType::Integer}, {"GroupId", FieldType::Integer}, {"GroupRowName", FieldType::String, 100},
                                               {"Private", FieldType::Boolean}});

    const ValueTable &table = StrGrid->Table();
    const int columns = int(table.columns.size());
    const ValueTable::Row *heading = nullptr;
    std::optional<ClinicForms> forms(std::in_place);
    for (int first = 0, number = 0; first < columns; first += across)
        for (int row = 0; row < int(table.rows.size()); ++row) {
            if (table.rows[row].isHeading) {
                number += std::exchange(heading, &table.rows[row]) != &table.rows[row];
                continue;
            }
            QVariantList values(across), dates(across), times(across);
            bool isPrivate = false;
            for (int i = 0; i < across && first + i < columns; ++i) {
                const DateTime date = table.columns[first + i];
                QStringList texts;              // of all that stand in one cell: paper has neither hint nor preview
                if (table.At(row, first + i))
                    for (const Item &item : items_)
                        if (const QString text = item.shown.row == row && item.column == first + i ? item.Text(true) : QString(); !text.isEmpty()) {
                            texts << text;
                            isPrivate |= item.isPrivate;
                        }
                values[i] = texts.join(",\n");
                dates[i] = DateToDisplayString(false, date);
                // A column of a whole day holds values of any time, and that of the first would be wrong for the others.
                times[i] = table.showsTime && HasTime(date) ? TimeToShortString(date) : QString();
            }
            printed.AddRow(QVariantList{table.rows[row].name} + values + dates + times + QVariantList{first + 1, number, heading->name, isPrivate});
        }
    forms.reset();
    printed.First();
    TZVReportManager manager(GetParty(), isLandscape ? "TimeSerie_Grid2" : "TimeSerie_Grid1");
    manager.AddMainDataSet("TimeSerie", printed);
    manager.Execute();
}

#include "moc_timeserie_overview.cpp"
