#include "modules/cases_groups/cases/case_overview.h"
#include "controls/imagelists.h"
#include "controls/richtext/richpreview.h"
#include "core/base/dates.h"
#include "core/facade/errors.h"
#include "core/session/ask.h"
#include "core/session/userrights.h"
#include "formats/messages/moduledataexchange.h"
#include "framework/macrocommand.h"
#include "modules/cases_groups/cases/case_dialogs.h"

namespace {
enum { colName, colDeviation, colLinks, colStatus, colFrom, colTo, colInit, colComment };
constexpr int imageLinks = 4;
constexpr std::pair<const char *, int> statusActions[] = {{"setActive", caseActive}, {"setPending", casePending}, {"SetEnded", caseEnded}};
}

TfrmCaseOverView::TfrmCaseOverView(QWidget *parent) : OfModule(parent, tr("Case"), new TfrmPreViewRich, "btnCancel")
{
    helpContext = 124001;
    rowCommand = caseCommand;
    SetCanPrint(true);
    SetMessageFlags(hfAnyParty);                // "My work" changes this patient's cases too
    TreeList->SetImages(&ZVImageModule().Case_ActionIcon16);
    TreeList->AddColumn(tr("Name"), 240);
    TreeList->AddColumn({}, 24);
    TreeList->AddColumn({}, 24);
    TreeList->AddColumn(tr("Status"), 40);
    TreeList->AddColumn(tr("From"), 80);
    TreeList->AddColumn(tr("To"), 80);
    TreeList->AddColumn(tr("Init"), 30);
    TreeList->AddColumn(tr("Comment"), 100).SetAutoWidth(true).SetSingleLine(true);
    TreeList->SubTreeList->SetSortByHeader(false);          // a plan has an order of its own

    const auto run = WithCurrent([this](const Line &line) { RunCommand(line); });
    AddTool(ttNew, [this] { OpenFrame(mcNew, vsNew); });
    AddTool(ttEdit, WithCurrent([this](const Line &line) { ExecuteCommand(caseCommand.Text(GetModuleID(), mcEdit, vsEdit, line.item.caseId)); }));
    AddTool(ttView, WithCurrent([this](const Line &line) { ExecuteCommand(line.item.ViewCommand()); }));
    AddTool("btnRun", tr("&Run"), "play", run);
    auto *const PopUpButtonMenu = new QMenu(this);
    const QString captions[] = {tr("Set &Active"), tr("Set &Pending"), tr("&Set Ended")};
    for (const auto [name, status] : statusActions) {
        QAction *const entry = PopUpButtonMenu->addAction(ZVImageModule().Case_ActionIcon16.Get(TZVCaseData::StatusImage(status)), captions[status]);
        entry->setObjectName(name);
        on(entry, &QAction::triggered, this, WithCurrent([this, status](const Line &line) { SetStatus(line, status); }));
    }
    QAction *const btnStatus = AddTool("btnStatus", tr("Set Stat&us..."), "done", [] {}, ttView);
    btnStatus->setMenu(PopUpButtonMenu);
    static_cast<QToolButton *>(ToolBar()->widgetForAction(btnStatus))->setPopupMode(QToolButton::InstantPopup);
    AddTool("btnRemark", tr("Set dev&iation"), "error", WithCurrent([this](const Line &line) { SetStatus(line, caseDeviation); }));
    AddTool("btnComment", tr("Co&mment..."), "note", WithCurrent([this](const Line &line) { EditComment(line); }), ttView);
    AddTool(ttDelete, [this] { Delete(); });
    AddTool("btnSettings", tr("Se&ttings..."), "settings", [this] { ShowSettings(QString::number(GetParty()->GetCaseBookID().value)); });

    // Only Enter opens the view here.
    disconnect(TreeList->SubTreeList, &TZVCustomcxTreeList::RowDblClick, this, nullptr);
    on(TreeList->SubTreeList, &TZVCustomcxTreeList::RowDblClick, this, run);
}

const TfrmCaseOverView::Line *TfrmCaseOverView::LineOf(const TZVTreeListRow *row) const
{
    return row && row->GetData() >= 0 ? &lines_[row->GetData()] : nullptr;
}

RowKey TfrmCaseOverView::KeyOf(const TZVTreeListRow &row) const
{
    const Line *const line = LineOf(&row);
    if (!line)
        return {};
    const CaseItem &item = line->item;
    const QString key = item.kind == cikCase ? item.caseId : QString("%1 %2 %3").arg(item.caseId).arg(item.sortOrderOcc).arg(item.sortOrder);
    return RowKey(key).At(line->version);
}

// A case goes with all its steps.
bool TfrmCaseOverView::TellsOf(const TZVTreeListRow &row, const TZVTreeListRow &chosen) const
{
    const Line *const line = LineOf(&row), *const other = LineOf(&chosen);
    return line && other && line->item.kind == cikCase && line->item.caseId == other->item.caseId;
}

std::optional<TfrmCaseOverView::Line> TfrmCaseOverView::Current() const
{
    const Line *const line = LineOf(TreeList->GetFocusedRow());
    return line ? std::optional(*line) : std::nullopt;
}

std::function<void()> TfrmCaseOverView::WithCurrent(std::function<void(const Line &)> work)
{
    return [this, work = std::move(work)] {
        if (const std::optional<Line> line = Current())
            work(*line);
    };
}

void TfrmCaseOverView::Fill()
{
    const CaseRows rows = AskOfPatient(*GetParty(), &ICasePlan::GetPatientCases);
    const QHash<QString, Occasions> plans = ReadPlans(rows[cpOccasions], rows[cpActivities]);
    QSet<QString> linked;
    for (Recordset link = rows[cpLinks]; !link.Eof(); link.Next())
        linked << link.Text("CaseId");
    Recordset sorted = rows[cpCase];
    sorted.SetSort("StartDate ASC, Name ASC");
    const std::vector<Case> cases = FromRows<Case>(sorted);

    std::set<std::pair<QString, int>> open;
    for (const TZVTreeListRow *row = TreeList->GetRow(0); row; row = row->GetNext())
        if (const Line *const line = LineOf(row); line && line->item.kind == cikOccasion && row->GetExpanded())
            open.emplace(line->item.caseId, line->item.sortOrder);

    const UpdateLock lock(TreeList);
    TreeList->Clear();
    lines_.clear();
    for (const int status : {caseActive, casePending, caseEnded}) {
        TZVTreeListRow *const heading = TreeList->AddRow(0, true, TZVCaseData::StatusText(status));
        heading->SetRowKind(rkGroup);
        for (const Case &one : cases)
            if (one.status == status || (one.status == caseDeviation && status == caseActive))
                AddCase(heading, one, plans.value(one.id), linked.contains(one.id));
    }
    for (TZVTreeListRow *row = TreeList->GetRow(0); row; row = row->GetNext())
        if (const Line *const line = LineOf(row); line && line->item.kind == cikOccasion)
            row->SetExpanded(open.contains({line->item.caseId, line->item.sortOrder}));
}

TZVTreeListRow *TfrmCaseOverView::AddLine(TZVTreeListRow *parent, Line line)
{
    TZVTreeListRow *const row = parent->AddChild(line.step.name);
    if (const int image = TZVCaseData::DeviationImage(line.step); image >= 0 && line.item.kind != cikCase)
        row->GetCell(colDeviation)->SetImageIndex(image);
    row->GetCell(colStatus)->SetImageIndex(TZVCaseData::StatusImage(line.step.status));
    row->GetCell(colFrom)->SetText(DateToDisplayString(false, line.step.date));
    row->GetCell(colComment)->SetText(line.step.comment);
    row->SetData(int(lines_.size()));
    lines_.push_back(std::move(line));
    return row;
}

void TfrmCaseOverView::AddCase(TZVTreeListRow *heading, const Case &one, const Occasions &plan, bool hasLinks)
{
    TZVTreeListRow *const row = AddLine(heading,
                                        {{one.id}, one.version, {.name = one.name, .comment = one.comment, .status = one.status,
                                                                 .date = one.startDate}});
    row->SetExpanded(true);
    row->GetCell(colLinks)->SetImageIndex(hasLinks ? imageLinks : -1);
    row->GetCell(colTo)->SetText(DateToDisplayString(false, one.endDate));
    row->GetCell(colInit)->SetText(FrameData()->GetUser(one.createdBy).initial);
    for (const TOccasion &occasion : plan) {
        const QString cause = one.name + ", " + occasion.name;
        TZVTreeListRow *const above = AddLine(row, {{one.id, cikOccasion, occasion.sortOrder}, one.version, occasion, occasion.activities, cause});
        for (const TActivity &activity : occasion.activities)
            AddLine(above, {{one.id, cikActivity, activity.sortOrder, occasion.sortOrder}, one.version, activity, {activity}, cause});
    }
}

void TfrmCaseOverView::UpdateButtons()
{
    const Line *const line = LineOf(TreeList->GetFocusedRow());
    const bool isStep = line && line->item.kind != cikCase;
    GetParty()->UpdateOverViewToolBar(ToolBar(), line, GetModuleID(), line ? 0 : -1);
    Tool("btnDelete")->setEnabled(line && !isStep);
    for (const auto [name, status] : statusActions)
        Tool(name)->setEnabled(line && line->step.status != status);
    Tool("btnRemark")->setEnabled(isStep && line->step.status != caseDeviation);
    Tool("btnRun")->setEnabled(isStep && !std::ranges::all_of(line->activities, &QString::isEmpty, &TActivity::command));
    SetCanCopyLink(isStep);
}

void TfrmCaseOverView::UpdatePreView()
{
    if (const std::optional<Line> line = Current(); line && IsPreViewOpen())
        Module().FillCasePreview(*RichPreView(), line->item);
    else
        RichPreView()->ClearPreview();
}

void TfrmCaseOverView::View()
{
    if (const std::optional<Line> line = Current())
        ExecuteCommand(CaseItem{line->item.caseId}.ViewCommand());
}

QStringList TfrmCaseOverView::CheckedCases() const
{
    QStringList ids;
    for (const TZVTreeListRow *const row : TreeList->GetCheckedRows())
        ids << LineOf(row)->item.caseId;
    ids.removeDuplicates();
    return ids;
}

void TfrmCaseOverView::Change(const Line &line, const std::function<void(CaseRows &, Recordset &)> &change)
{
    ChangeRow([&] {
        CaseRows rows = Ask(&ICasePlan::GetCase, line.item.caseId);
        // In a colleague's newer version another occasion may stand at this place.
        if (rows[cpCase].Int("Version") != line.version || !line.item.Locate(rows))
            throw ServerError(erModifyNotLastVersion);
        change(rows, rows[line.item.kind]);
        for (Recordset &part : rows)
            part.Post();
        Ask(&ICasePlan::SaveCase, rows);
        for (Line &shown : lines_)              // the steps stand where they stood
            if (shown.item.caseId == line.item.caseId)
                shown.version = line.version + 1;
        PostDataRowUpdated({});
    });
}

void TfrmCaseOverView::SetStatus(const Line &line, int status)
{
    Change(line, [&](CaseRows &rows, Recordset &row) {
        if (status == caseDeviation)
            return row.Set("Deviation", !row.Bool("Deviation"));
        if (line.item.kind == cikCase && (status == caseEnded || row.Int("Status") == caseEnded))      // else it is the planned end
            row.Set("EndDate", status == caseEnded ? Today() : EmptyDate);
        row.Set("Status", status);
        if (line.item.kind == cikOccasion)
            for (Recordset &activity = rows[cpActivities]; !activity.Eof(); activity.Next())
                if (activity.Int("SortOrderOcc") == line.item.sortOrder)
                    activity.Set("Status", status);
    });
    if (TZVTreeListRow *const row = TreeList->GetFocusedRow()) {
        row->SetExpanded(true);
        TreeList->ExpandRows();
    }
}

void TfrmCaseOverView::EditComment(const Line &line)
{
    TfrmOverviewComment(this, line.step.comment, [&](const QString &comment) {
        Change(line, [&](CaseRows &, Recordset &row) { row.Set("Comment", comment); });
    }).ShowModal();
}

void TfrmCaseOverView::Delete()
{
    QMap<QString, int> shown;       // cases and their versions
    for (const TZVTreeListRow *const row : TreeList->GetCheckedRows())
        shown[LineOf(row)->item.caseId] = LineOf(row)->version;
    if (const std::optional<Line> line = Current(); line && shown.isEmpty())
        shown[line->item.caseId] = line->version;
    if (shown.isEmpty() || !ConfirmDelete())
        return;
    ChangeRows([&] {
        for (const auto &[id, version] : shown.asKeyValueRange())
            TZVCaseData::DeleteCase(id, version, *this);
    });
}

void TfrmCaseOverView::RunCommand(const Line &line)
{
    const bool isOccasion = line.item.kind == cikOccasion;
    TZVMacroListCommand macro;
    macro.SetHaltBetweenSteps(true);
    QString refused;
    for (const TActivity &activity : line.activities) {
        if (activity.command.isEmpty() || (isOccasion && activity.status == caseEnded))
            continue;
        const TModuleID module = TZVOpenModuleCommand(activity.command).GetModuleID();
        if (module == miNone || TZVUserRights::Instance()->IsModuleAllowedForCaseBookType(GetParty()->GetCaseBookID(), module))
            macro.Add(activity.command);
        else
            refused.prepend("\r\n   * " + FrameData()->GetModuleCaption(module));
    }
    if (!refused.isEmpty()) {
        const QString question =
            tr("Your ZRK-configuration doesn´t allow you to open the following modules: %s \r\nDo you still want to run this macro?\r\n\r\n"
                                    "(Modules listed above will not open)").replace("%s", refused);
        if (MessageDlgHelp(question, isOccasion ? mtInformation : mtConfirmation, mbYes | mbNo, {}, mbYes) != mrYes)
            return;
    }
    if (macro.Count())
        ExecuteCommand(isOccasion ? macro.GetText() : macro.GetStep(0));
}

void TfrmCaseOverView::FillTransferData(const Exchange &records)
{
    const std::optional<Line> line = Current();
    if (!line)
        return;
    QStringList procedures;
    for (const TActivity &activity : line->activities)
        procedures << activity.name;
    records.SetRequestIdent(line->item.caseId);
    records.Datarow().Add().SetPatientID(GetParty()->GetPatient().patientID.value);
    records.Appointment().Unit().SetID(FrameData()->unitID.value);
    const auto detail = records.Appointment().AppointmentDetail().Add();
    detail.SetID("NewAppointment");
    detail.SetPlannedProcedures(procedures.join(", "));
    detail.SetCause(line->cause);
    if (!line->step.date.IsEmpty())
        detail.SetStartTime(DateTimeToXML(line->step.date));
}

void TfrmCaseOverView::Print()
{
    const QStringList ids = CheckedCases();
    PrintCards(int(ids.size()), [&](int card, bool direct) { return Module().PrintCard(ids[card], direct); }, [this] { Module().PrintPatientCases(); });
}

#include "moc_case_overview.cpp"
