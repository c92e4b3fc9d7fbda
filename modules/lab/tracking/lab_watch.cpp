#include "modules/lab/tracking/lab_watch.h"
#include "controls/fields/monthcalendar.h"
#include "core/session/codenumber.h"
#include "core/session/colours.h"
#include "framework/macrocommand.h"
#include "modules/lab/lab_codes.h"
#include "modules/lab/lab_settings.h"

using namespace ui;

namespace {
using Row = TrackedLabRow;
enum { byLab, byCaseBook, byUser, bySecondUser };
constexpr int daysColumn = 1;

std::vector<Row> ReadTracked(Recordset rows, const std::function<void(Row &row, const Recordset &fields)> &complete)
{
    std::vector<Row> tracked = FromRows<Row>(rows);
    for (Row &row : tracked) {
        row.choices = {row.addressID.value, row.caseBookID.value};
        row.laboratory = row.addressName;
        row.date = row.dataDate;
        complete(row, rows);
        rows.Next();
    }
    return tracked;
}
}

LabWatchList::LabWatchList(QWidget *parent, const QString &caption, const QList<Column<Row>> &afterDate)
    : RecordOverview(parent, caption), cmbLab(MakeField<QComboBox>("cmbLab")), cmbJType(MakeField<QComboBox>("cmbJType")), filters_{cmbLab, cmbJType}
{
    SetMessageFlags(hfAnyParty);                        // orders and results are written in casebooks
    for (const char *const tool : {"btnNew", "btnEdit", "btnDelete"})
        delete Tool(tool);
    AddTool("btnEdit", tr("&Edit"), "edit", [this] { EditRow(); }, ttEdit, "btnSign");
    AddTool("btnOpenCaseBook", tr("&Open casebook"), "casebook", [this] { OpenRow(mcNone); }, ttView);
    SetColumns(QList<Column<Row>>{{"Date", tr("Date"), 110, &Row::date, [](const Row &r) { return ShownText(r.date.ToQDate()); }}}
               + afterDate + QList<Column<Row>>{
        Column<Row>("Priority", {}, 30, &Row::priority, [](const Row &) { return QString(); })
            .Images(&ImageModule2().Common_Images16, [](const Row &r) { return r.priority == CoExamCodes::urgent ? lpUrgent : -1; }),
        {"Laboratory", tr("Laboratoy"), 200, &Row::laboratory},
        Column<Row>("Patient", tr("Patient"), 200, &Row::patientName, [](const Row &r) {
            return FormatCodeNumber(r.codeNumber, r.codeNumberType, r.birthDate) + ' ' + r.patientName;
        }).AutoWidth(),
        InitColumn(30), SignColumn(30)});
}

void LabWatchList::InitFrame()
{
    RecordOverview::InitFrame();
    SetCanPrint(false);
    Tool("btnSettings")->setVisible(false);
}

QComboBox *LabWatchList::AddUserFilter(const char *name)
{
    return filters_.emplace_back(MakeField<QComboBox>(name));
}

QPushButton *LabWatchList::UpdateButton()
{
    QPushButton *const update = button("ButtonUpdate", tr("Update"));
    on(update, &QPushButton::clicked, this, [this] { Refresh(); });
    return update;
}

// The filters offer what the rows have. A choice that none has any more gives way to "All".
void LabWatchList::ShowFiltered(std::vector<Row> rows, bool onlyPathological)
{
    std::array<QVariant, 4> chosen;
    for (int kind = 0; kind < filters_.size(); ++kind) {
        QComboBox *const filter = filters_[kind];
        const QVariant before = filter->currentData();
        filter->clear();
        filter->addItem(tr("All"));
        QSet<int> offered;
        for (const Row &row : rows)
            if (const int id = row.choices[kind]; id && !offered.contains(id)) {
                offered << id;
                filter->addItem(kind == byLab ? row.addressName : kind == byCaseBook ? FrameData()->GetCaseBookName(row.caseBookID)
                                                                                     : FrameData()->GetUserByUserID(UserID(id)).name, id);
            }
        filter->setCurrentIndex(before.isValid() ? std::max(0, filter->findData(before)) : 0);
        chosen[kind] = filter->currentData();
    }
    for (size_t kind = 0; kind < chosen.size(); ++kind)
        if (chosen[kind].isValid())
            std::erase_if(rows, [kind, id = chosen[kind].toInt()](const Row &row) { return row.choices[kind] != id; });
    if (onlyPathological)
        std::erase_if(rows, [](const Row &row) { return !row.pathological; });
    Rows->group = &Row::group;
    Rows->Load(std::move(rows));
}

// Without a kind of frame it is the casebook alone.
void LabWatchList::OpenRow(TModuleClass kind, const QString &parameters)
{
    const Row *const row = Current();
    if (!row)
        return;
    TZVMacroCommand step({row->caseBookID, row->patientID});
    step.journal.SetShowPopUps(kind != mcView);
    step.journal.SetRunMacro(kind == mcNone);
    if (kind != mcNone)
        step.module = TZVOpenModuleCommand(OpenFrameText(miLab, kind, kind == mcView ? vsView : vsEdit, row->id, parameters));
    ExecuteCommand(step.GetText());
}

TfrmLabOrderWatch::TfrmLabOrderWatch(QWidget *parent)
    : LabWatchList(parent, tr("Lab tracking - Orders"),
                   {{"Days", tr("Days"), 40, &Row::days, [](const Row &r) { return r.days < 0 ? '+' + QString::number(-r.days) : QString::number(r.days); }}}),
      SpinEditThreshold(MakeField<QSpinBox>("SpinEditThreshold"))
{
    helpContext = 4014;
    Rows->headings = {{tr("Not answered"), true, true}, {tr("Partly answered"), true, true}, {tr("Future orders"), true, true}};
    AddTool("btnRemove", tr("&Remove from tracking"), "tracking", [this] { RemoveFromWatch(); }, ttView);
    SpinEditThreshold->setRange(1, 9999);
    SetHidesRows(SpinEditThreshold, false);
    QComboBox *const cmbReferredBy = AddUserFilter("cmbReferredBy"), *const cmbReplyTo = AddUserFilter("cmbReplyTo");
    ShowSlidePanel(column(group(tr("Selection"), above(tr("Laboratory:"), cmbLab), above(tr("Casebook:"), cmbJType), above(tr("Referred by:"), cmbReferredBy),
                                above(tr("Reply to:"), cmbReplyTo), above(tr("Days threshold:"), SpinEditThreshold), row(UpdateButton())),
                          DateOrder("rbDesc", "rbAsc"), stretch()));
}

void TfrmLabOrderWatch::InitFrame()
{
    const auto settings = TZVLabSettings::Load();
    ChooseOrder(settings.orderWatchSort ? newestFirst : oldestFirst);
    SpinEditThreshold->setValue(settings.orderDaysThreshold);
    LabWatchList::InitFrame();
}

void TfrmLabOrderWatch::SaveUserSettings(TRegItem *node)
{
    auto settings = TZVCustomSettings(node).Read<TZVLabSettings>();
    settings.orderWatchSort = IsDescending();
    settings.orderDaysThreshold = SpinEditThreshold->value();
    TZVCustomSettings(node).Write(settings);
}

void TfrmLabOrderWatch::Fill()
{
    const DateTime now = Now();
    std::vector<Row> orders = ReadTracked(Ask(&ILab::GetOrderWatchList, FrameData()->unitID, labEndStatuses), [&](Row &order, const Recordset &fields) {
        if (const DateTime wanted = fields.Date("RequestedSampleTime"); wanted.Value() >= 1)        // else it is a time of day alone
            order.date = wanted;
        const int calendarDays = qRound(now.Day() - order.date.Day());
        const bool isFuture = calendarDays < 0 && order.date != order.dataDate;
        order.group = Rows->headings[isFuture ? 2 : !fields.IsNull("ResultStatus")].group;
        order.days = isFuture ? calendarDays : std::max(0, int(now - order.date));
        order.sortKey = isFuture ? -calendarDays : calendarDays;
        order.choices[byUser] = fields.Int("ReferredBy");
        order.choices[bySecondUser] = fields.Int("ReplyTo");
    });
    std::ranges::stable_sort(orders, {}, [sign = IsDescending() ? 1 : -1](const Row &order) { return sign * order.sortKey; });
    ShowFiltered(std::move(orders));
}

void TfrmLabOrderWatch::Look(const Row &order, TZVTreeListRow &row)
{
    if (order.days > SpinEditThreshold->value())
        row.GetCell(daysColumn)->GetFont().color = FrameData()->Colors().Div().GetHighLightTextColor();
}

void TfrmLabOrderWatch::RemoveFromWatch()
{
    const QList<DataRow> orders = ChosenRows();
    const QString question = tr("Do you want to remove selected items from tracking?");
    if (!Confirm(question, question))
        return;
    ChangeRows([&] {
        for (const DataRow &order : orders) {
            Ask(&ILab::RemoveFromWatch, order.id, order.version, false);
            PostDataRowUpdated(order.id);
        }
    });
}

TfrmLabResultWatch::TfrmLabResultWatch(QWidget *parent)
    : LabWatchList(parent, tr("Lab tracking - Results")), CalFrom(new TZVDropDownMonthCalendar), CalTo(new TZVDropDownMonthCalendar),
      cbOnlyPathological(MakeField<QCheckBox>("cbOnlyPathological", tr("Only pathological")))
{
    helpContext = 4013;
    Rows->headings = {{tr("Not signed"), true, true}, {tr("Signed"), true, true}};
    CalFrom->setObjectName("CalFrom");
    CalTo->setObjectName("CalTo");
    CalFrom->SetDate(Today().AddDays(-7));
    ShowSlidePanel(column(group(tr("Selection"), above(tr("Result date:") + ' ' + tr("From:"), CalFrom), above(tr("To:"), CalTo),
                                above(tr("Laboratory:"), cmbLab),
                                above(tr("Casebook:"), cmbJType), above(tr("Care provider:"), AddUserFilter("cmbCareliable")), cbOnlyPathological,
                                row(UpdateButton())),
                          DateOrder("rbDesc", "rbAsc"), stretch()));
}

void TfrmLabResultWatch::InitFrame()
{
    ChooseOrder(TZVLabSettings::Load().resultWatchSort ? newestFirst : oldestFirst);
    LabWatchList::InitFrame();
}

void TfrmLabResultWatch::SaveUserSettings(TRegItem *node)
{
    auto settings = TZVCustomSettings(node).Read<TZVLabSettings>();
    settings.resultWatchSort = IsDescending();
    TZVCustomSettings(node).Write(settings);
}

void TfrmLabResultWatch::Fill()
{
    const INameValue statuses = CoEdifactCodes::Create();
    Recordset rows = Ask(&ILab::GetResultWatchList, FrameData()->unitID, CalFrom->GetDate(), CalTo->GetDate());
    rows.SetSort(order);
    std::vector<Row> results = ReadTracked(rows, [&](Row &result, const Recordset &fields) {
        result.group = Rows->headings[bool(result.signedBy)].group;
        result.laboratory = JoinFilled({result.addressName, statuses.GetNameOfValue(fields.Text("Status").trimmed())}, " - ");
        result.pathological = fields.Bool("PathologicalResult");
        // By the person: one who has changed his name would otherwise find only some of his results.
        result.choices[byUser] = fields.Int("UserID");
    });
    ShowFiltered(std::move(results), cbOnlyPathological->isChecked());
}

void TfrmLabResultWatch::Look(const Row &result, TZVTreeListRow &row)
{
    if (result.pathological)
        row.GetFont().color = FrameData()->Colors().Div().GetHighLightTextColor();
}

#include "moc_lab_watch.cpp"
