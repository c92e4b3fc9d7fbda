#include "modules/lab/result/result_overview.h"
#include "core/base/clinicforms.h"
#include "core/session/colours.h"
#include "modules/lab/lab_codes.h"
#include "modules/lab/lab_settings.h"
#include "modules/lab/order/order_overview.h"
#include "modules/lab/result/result_view.h"
#include "modules/record/printedrows.h"

namespace {
using Result = ListedLabResult;
enum { colDate, colPriority, colTitle, colStatus, colValue, colRange, colAttached, colOrder, colInitials, colSign, colComment };

QVariant TimeValue(DateTime time) { return time.IsEmpty() ? QVariant() : QVariant::fromValue(time); }

// Without the texts and images, which the list does not read.
TAnaResultRec ListedAnalysis(const Recordset &row)
{
    return {.groupID = row.Int("GroupID"), .analysis = row.Text("Analysis"), .result = row.Text("Result"), .unit = row.Text("Unit"), .range = row.Text("Range"),
            .externalCode = row.Text("ExternalCode"), .status = row.Text("Status"), .analysisComment = row.Text("AnalysisComment"),
            .pathological = row.Bool("Pathological"), .resultExtID = row.Int("ResultExtID")};
}
}

TfrmLabResultOverView::TfrmLabResultOverView(QWidget *parent)
    : RecordOverview(parent, tr("Lab results")), rdoResult(ui::MakeField<QRadioButton>("rdoResult", tr("Results"))),
      rdoSample(ui::MakeField<QRadioButton>("rdoSample", tr("Results by sample")))
{
    helpContext = 4003;
    const auto none = [](const Result &) { return QString(); };
    const ImageList *const images = &ImageModule2().Common_Images16;
    const QList<Column<Result>> columns{
        {"Date", tr("Date"), 80, &Result::date, [](const Result &r) { return ShownText(r.date.ToQDate()); }},
        Column<Result>("Priority", tr("Prio"), 25, &Result::priority, none)
            .Images(images, [](const Result &r) { return r.priority == CoExamCodes::urgent ? lpUrgent : -1; }),
        {"Title", tr("Result from"), 200, &Result::title},
        Column<Result>("Status", tr("Status"), 160, &Result::status, [texts = CoEdifactCodes::Create()](const Result &r) {
            return texts.GetNameOfValue(r.status.trimmed());
        }).ByText(),
        {"Value", tr("Value"), 100, &Result::date, none},
        {"Range", tr("Reference"), 60, &Result::date, none},
        Column<Result>("Attached", {}, 22, &Result::date, none).Images(images, {}),
        Column<Result>("Order", tr("Ord"), 25, &Result::orderID, none).Images(images, [](const Result &r) { return r.orderID ? lpAnswered : -1; }),
        InitColumn(30),
        SignColumn(27),
        Column<Result>("Comment", tr("Comment"), 80, &Result::remark).AutoWidth()};
    // The samples of one result are rows of their own.
    Rows = std::make_unique<RowModel<Result>>(TreeList, columns, [](const Result &r) { return RowKey(QString("%1 %2").arg(r.id.value).arg(r.groupID)); });
    Rows->look = [this](const Result &result, TZVTreeListRow &row) { Look(result, row); };
    TreeList->GetColumn(colComment)->SetSingleLine(true);
    on(TreeList->SubTreeList, &TZVCustomcxTreeList::Expanding, this, [this](TZVTreeListRow *sample, bool &) { LoadAnalyses(*sample); });

    for (const char *const tool : {"btnNew", "btnEdit"})
        delete Tool(tool);
    OfferResultModes(ToolBar(), AddTool("btnNew", tr("&New"), "new", [] {}, ttNew, "btnView"), "mitNewSimple", "mitNewFull",
                     [this](const QString &mode) { OpenFrame(mcNew, vsNew, DataRowID(-1), "FromOverView|True:" + mode); });
    OfferResultModes(ToolBar(), AddTool("btnEditSimple", tr("&Edit"), "edit", [] {}, ttEdit, "btnView"), "mitSimple", "mitFull", [this](const QString &mode) {
        if (Current())
            OpenFrame(mcEdit, vsEdit, Current()->id, mode);
    });
    AddTool("btnLinc", tr("&Link to order..."), "link", [this] { Link(); }, ttEdit, "btnDelete");
    AddTool("btnUnLink", tr("&Unlink"), "unlink", [this] { Unlink(); }, ttEdit, "btnDelete");
    AddTool("btnTimeSerie", tr("T&ime Serie"), "timeseries", [this] { TimeSerie(); });
    ShowSlidePanel(ui::column(ui::group(tr("View"), rdoResult, rdoSample), DateOrder("rdoDateDesc", "rdoDateAscending"), ui::stretch()));
    on(rdoSample, &QRadioButton::toggled, this, [this] { Refresh(); });
}

void TfrmLabResultOverView::InitFrame()
{
    Tool("btnTimeSerie")->setVisible(HasTimeSerie());
    (TZVLabSettings::Load().defaResView == TZVLabSettings::bySample ? rdoSample : rdoResult)->setChecked(true);
    RecordOverview::InitFrame();
}

RecordRows TfrmLabResultOverView::LoadSorted(const QString &fields)
{
    RecordRows rows = Module().OfPatient(&ILab::GetLabResultList);
    rows.SetSort((fields + ", DataRowID %1, GroupID").arg(order == newestFirst ? "DESC" : "ASC"));
    return rows;
}

void TfrmLabResultOverView::Fill()
{
    const bool bySample = BySample();
    std::vector<Result> results = FromRows<Result>(LoadRows());
    if (!bySample) {
        for (size_t i = results.size(); i-- > 1;)
            results[i - 1].pathological |= results[i].id == results[i - 1].id && results[i].pathological;
        results.erase(std::ranges::unique(results, {}, &Result::id).begin(), results.end());
    }
    for (Result &result : results) {
        result.date = bySample ? result.sampleTime : result.dataDate;
        result.title = bySample ? JoinFilled({result.specimen, result.location.trimmed()}) : result.addressName;
        result.remark = (bySample ? result.groupComment : result.comment).simplified();
        result.groupID *= bySample;
    }
    TreeList->GetColumn(colDate)->SetCaption(bySample ? tr("Sample date") : tr("Date")).SetWidth(bySample ? 110 : 80);
    TreeList->GetColumn(colTitle)->SetCaption(bySample ? tr("Specimen, location, examination") : tr("Result from"));
    for (const int column : {colStatus, colValue, colRange, colAttached})
        TreeList->GetColumn(column)->SetVisible(bySample != (column == colStatus));

    // Ticks of analyses go with their rows; they must not pass to the sample.
    for (TZVTreeListRow *const row : TreeList->GetCheckedRows())
        if (row->GetParent())
            row->SetChecked(false);
    const DataRowID selected = Current() ? Current()->id : DataRowID();
    const UpdateLock lock(TreeList);
    Rows->Load(std::move(results));
    int toExpand = bySample ? TZVLabSettings::Load().nodesToExp : 0;
    for (TZVTreeListRow *row = TreeList->GetRow(0); row && toExpand > 0; row = row->GetNext())
        if (!row->GetParent()) {
            LoadAnalyses(*row);
            row->SetExpanded(true);
            --toExpand;
        }
    if (const auto same = std::ranges::find(Rows->Records(), selected, &Result::id); same != Rows->Records().end() && (!Current() || Current()->id != selected))
        Rows->Select(Rows->KeyOf(*same));
    TreeList->FitColumns();
}

void TfrmLabResultOverView::Look(const Result &result, TZVTreeListRow &row)
{
    row.SetEnabled(IsInCaseBook(result));
    if (result.pathological)
        row.GetFont().color = FrameData()->Colors().Div().GetHighLightTextColor();
    if (!BySample())
        return;
    row.SetCanCheck(false);
    row.GetFont().bold = true;
    TZVTreeListRow *const from = row.AddChild();
    from->SetCanCheck(false);
    from->SetEnabled(row.GetEnabled());
    from->GetCell(colTitle)->SetText(tr("Result from") + ' ' + result.addressName);
    // Values that the laboratory has taken back would read as if it had told them once more.
    const QString state = result.status.trimmed() == CoEdifactCodes::completed ? QString() : CoEdifactCodes::TextOf(result.status);
    from->GetCell(colComment)->SetText(JoinFilled({state, result.observersComment}, ". "));
}

void TfrmLabResultOverView::LoadAnalyses(TZVTreeListRow &sample)
{
    if (sample.GetChildCount() != 1)
        return;
    const Result &result = *Rows->Get(&sample);
    for (Recordset each = Ask(&ILab::GetResultAnalyses, result.id); !each.Eof(); each.Next()) {
        const TAnaResultRec analysis = ListedAnalysis(each);
        if (analysis.groupID != result.groupID)
            continue;
        TZVTreeListRow *const row = sample.AddChild();
        row->SetEnabled(sample.GetEnabled());
        row->SetObject(analysis.analysis);
        if (analysis.IsPathological())
            row->GetFont().color = FrameData()->Colors().Div().GetHighLightTextColor();
        row->GetCell(colTitle)->SetText((analysis.IsPathological() ? "   *" : "   ") + analysis.analysis);
        row->GetCell(colValue)->SetText(JoinFilled({analysis.result, analysis.unit}, " "));
        row->GetCell(colRange)->SetText(analysis.range);
        row->GetCell(colAttached)->SetImageIndex(analysis.resultExtID ? lpExternalResult : -1);
        row->GetCell(colComment)->SetText(JoinFilled({analysis.StatusRemark(), analysis.analysisComment}, ". "));
    }
}

void TfrmLabResultOverView::UpdateButtons()
{
    RecordOverview::UpdateButtons();
    if (!Current() || !Current()->orderID)
        Tool("btnUnLink")->setEnabled(false);
    Tool("btnTimeSerie")->setEnabled(TreeList->HasRecords());
}

void TfrmLabResultOverView::Sign()
{
    if (!HasTickedAnalyses())
        RecordOverview::Sign();
}

void TfrmLabResultOverView::Delete()
{
    if (!HasTickedAnalyses())
        RecordOverview::Delete();
}

void TfrmLabResultOverView::Link()
{
    if (!Current())
        return;
    const Result result = *Current();                   // the list may be loaded again behind the dialogs
    const QString question = tr("The result is already linked to an order.") + "\r\n" + tr("Do you wish to continue?");
    if (result.orderID && MessageDlgCaption(tr("Link to order"), question, mtConfirmation, mbYes | mbNo, {}, mbYes) != mrYes)
        return TreeList->setFocus();
    TZVOrderLinc dialog(this, Module());
    if (dialog.ShowModal() == mrOk && dialog.SelectedOrderID.value >= 0)
        Ask(&ILab::LinkResultToOrder, dialog.SelectedOrderID, result.id);
    PostDataRowUpdated(result.id);
    Refresh();
}

void TfrmLabResultOverView::Unlink()
{
    const DataRowID result = Current() ? Current()->id : DataRowID();
    if (!result || MessageDlgCaption(tr("Unlink"), tr("Do you wish to unlink the result?"), mtConfirmation, mbYes | mbNo, {}, mbYes) != mrYes)
        return TreeList->setFocus();
    Ask(&ILab::LinkResultToOrder, DataRowID(), result);
    PostDataRowUpdated(result);
    Refresh();
}

void TfrmLabResultOverView::TimeSerie()
{
    QString xml;
    if (HasTickedAnalyses()) {
        QStringList names;
        for (const TZVTreeListRow *const row : TreeList->GetCheckedRows())
            names << std::any_cast<QString>(row->GetObject());
        xml = AnalysisNamesXml(names);
    } else {
        for (const DataRow &result : ChosenRows())
            xml += AnalysisNamesXml(result.id);
    }
    OpenTimeSerie(*this, xml);
}

void TfrmLabResultOverView::Print()
{
    QList<DataRowID> ticked;
    for (const DataRow &row : CheckedRows())
        if (!ticked.contains(row.id))
            ticked << row.id;
    PrintCards(int(ticked.size()), [&](int card, bool direct) { return TViewResult(GetParty(), ticked[card]).Print(direct); }, [this] { PrintList(); });
}

void TfrmLabResultOverView::PrintList()
{
    using enum FieldType;
    Recordset samples(QList<FieldDef>{{"AnaKey", Integer}, {"GroupId", Integer}, {"AddressName", String, 50}, {"Priority", String, 1}, {"Comment", Memo},
                                      {"ReferredById", Integer}, {"ReferredBy", String, 50}, {"Status", String, 3}, {"StatusText", String, 50},
                                      {"ObserversComment", Memo}, {"LID", String, 30}, {"ReportedTime", DateTime}, {"SampleTime", DateTime},
                                      {"Specimen", String, 50}, {"Location", String, 50}, {"GroupComment", Memo}, {"SampleTimeText", String, 30}});
    Recordset items(QList<FieldDef>{{"AnaKey", Integer}, {"Analysis", String, 50}, {"Result", String, 25}, {"Unit", String, 25}, {"Range", String, 25},
                                    {"Status", String, 1}, {"StatusText", String, 50}, {"ExternalCode", String, 25}, {"Pathological", Boolean},
                                    {"AnalysisComment", Memo}, {"ResultText", Memo}});
    const RecordRows rows = LoadSorted("DataDate %1");
    const INameValue statuses = CoExamCodes::StatusCodes();
    Recordset analyses;
    DataRowID read;
    for (const Result &r : FromRows<Result>(rows)) {
        const int key = samples.RowCount();
        samples.AddRow({key, r.groupID, r.addressName, r.priority, r.comment, r.referredBy.value, FrameData()->GetUser(r.referredBy).name, r.status,
                        CoEdifactCodes::TextOf(r.status), r.observersComment, r.lid, TimeValue(r.reportedTime), TimeValue(r.sampleTime), r.specimen, r.location,
                        r.groupComment, DateOnPaper(r.sampleTime != r.sampleTime.Day(), r.sampleTime)});
        if (std::exchange(read, r.id) != r.id)
            analyses = Ask(&ILab::GetResultAnalyses, r.id);
        for (analyses.First(); !analyses.Eof(); analyses.Next())
            if (const TAnaResultRec a = ListedAnalysis(analyses); a.groupID == r.groupID)
                items.AddRow({key, a.analysis, a.result, a.unit, a.range, a.status, statuses.GetNameOfValue(a.status.trimmed()), a.externalCode,
                              a.IsPathological(), a.analysisComment,
                              a.resultExtID && analyses.Text("ResultText").isEmpty() ? TZVLabData::tr("See attached image.") : analyses.Text("ResultText")});
    }
    TZVReportManager manager(GetParty(), "LabResult_List1");
    const Recordset printed = PrintedRows(manager, samples, rows);
    manager.AddMainDataSet("LabResult", printed);
    manager.AddRelaDataset("AnaItems", items);
    manager.SetMasterFields("AnaKey");
    manager.Execute();
}

#include "moc_result_overview.cpp"
