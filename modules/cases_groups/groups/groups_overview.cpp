#include "modules/cases_groups/groups/groups_overview.h"
#include "controls/imagelists.h"
#include "controls/layout.h"
#include "controls/lists/rowmodel.h"
#include "controls/richtext/richpreview.h"
#include "core/base/dates.h"
#include "core/facade/errors.h"
#include "core/session/ask.h"
#include "frames/casebookcommands.h"

namespace {
enum { colPicture, colName, colAttended, colDescription };
constexpr int imageAttended = 20;

bool Agrees(const QString &question)
{
    return MessageDlgHelp(question, mtConfirmation, mbOK | mbCancel, {}, mbCancel) == mrOk;
}

TZVTreeListRow *AddMember(TZVTreeListRow *parent, const GroupMember &member)
{
    TZVTreeListRow *const row = parent->AddChild();
    row->GetCell(colPicture)->SetImageIndex(member.kind);
    row->GetCell(colName)->SetText(member.name);
    return row;
}
}

TfrmGroupsOverView::TfrmGroupsOverView(QWidget *parent) : OfModule(parent, tr("Groups"), new TfrmPreViewRich, "btnCancel"), order_(new QButtonGroup(this))
{
    using namespace ui;
    helpContext = 133001;
    rowCommand = groupCommand;
    ReloadAlsoOn(amPrivateUpdateAllParties);
    TreeList->SetOptions(0);
    TreeList->SetImages(&ImageModule2().Common_Images16);
    TreeList->AddColumn({}, 130).SetMinWidth(80);
    TreeList->AddColumn(tr("Name"), 260);
    TreeList->AddColumn(tr("Att."), 30);
    TreeList->AddColumn(tr("Comment"), 100).SetAutoWidth(true);
    TreeList->SubTreeList->SetSortByHeader(false);
    TreeList->SubTreeList->viewport()->installEventFilter(this);
    on(TreeList->SubTreeList, &TZVCustomcxTreeList::Expanding, this, [this](TZVTreeListRow *row, bool &) { Unfold(row); });

    AddTool("btnNewGroup", tr("New group"), "new", [this] { ExecuteCommand(groupCommand.Text(miGroups, mcNew, vsNew)); });
    AddTool("btnNewApp", tr("New appointment"), "planner", [this] { ExecuteCommand(meetingCommand.Text(miGroups, mcNew, vsNew, Current().group)); });
    AddTool(ttEdit, [this] { Open(mcEdit, vsEdit); });
    AddTool(ttView, [this] { View(); });
    AddTool("btnPresence", tr("Attendance"), "done", [this] { ExecuteCommand(presenceCommand.Text(miGroups, mcNew, vsNew, Current().meeting)); });
    AddTool("btnAppCards", tr("App. card"), "print", [this] { Module().ShowAppointmentCards(Current().meeting); });
    AddTool("btnOpenCaseBook", tr("Open casebook"), "casebook", [this] { OpenItsCaseBook(); });
    AddTool(ttDelete, [this] { Delete(); });

    const auto choice = [this](const char *name, const QString &caption, Order order) {
        auto *const button = MakeField<QRadioButton>(name, caption);
        order_->addButton(button, order);
        button->setChecked(order == ByName);
        return button;
    };
    ShowSlidePanel(column(group(tr("Sort order"), choice("rbByName", tr("Name"), ByName),
                                choice("rbByStartDateDESC", tr("Start date, descending"), LatestFirst),
                                choice("rbByStartDateASC", tr("Start date, ascending"), EarliestFirst), choice("rbCategory", tr("Category"), ByCategory)),
                          stretch()));
    on(order_, &QButtonGroup::idClicked, this, [this] { Refresh(); });
}

bool TfrmGroupsOverView::IsMyWork() const
{
    return GetParty()->GetContainerKind() == ckMyWork;
}

void TfrmGroupsOverView::InitFrame()
{
    resources_ = Ask(&IGroup::GetResources, FrameData()->unitID);
    for (const char *const name : {"btnNewGroup", "btnNewApp", "btnEdit", "btnPresence", "btnDelete", "btnOpenCaseBook"})
        Tool(name)->setVisible(IsMyWork());
    OfModule::InitFrame();
}

TfrmGroupsOverView::Line TfrmGroupsOverView::LineOf(const TZVTreeListRow *row)
{
    return row ? std::any_cast<Line>(row->GetObject()) : Line();
}

// A list only folds a heading on a double click, but that of a group is the group itself.
bool TfrmGroupsOverView::eventFilter(QObject *object, QEvent *event)
{
    const QTreeView *const grid = TreeList->SubTreeList;
    if (event->type() == QEvent::MouseButtonDblClick && object == grid->viewport() && Current().kind == Line::Group) {
        const QPoint at = static_cast<QMouseEvent *>(event)->position().toPoint();
        const QRect text = grid->visualRect(grid->currentIndex().siblingAtColumn(0));
        if (at.x() >= text.left() && at.y() >= text.top() && at.y() <= text.bottom())
            return View(), true;
    }
    return OfModule::eventFilter(object, event);
}

void TfrmGroupsOverView::Refresh()
{
    if (!IsInitialised() || !IsIdle())
        return;
    const RowKey stored = std::exchange(storedRow, {});
    const Line before = stored.IsEmpty() ? Current() : Line{Line::Group, stored.Number()};
    const int version = versions_.value(before.group);
    OfModule::Refresh();
    if (!stored.IsEmpty() || versions_.value(before.group) == version)
        Restore(before);
    UpdatePreView();
}

void TfrmGroupsOverView::Restore(const Line &before)
{
    const Line::Kind wanted = before.meeting || before.kind == Line::Appoints ? Line::Appoints : Line::Members;
    TZVTreeListRow *focus = nullptr;
    for (TZVTreeListRow *row = TreeList->GetRow(0); row && before.group; row = row->GetNext())
        if (const Line line = LineOf(row); line.group == before.group && (!focus || line.kind == wanted))
            focus = row;
    if (!before.group)
        focus = TreeList->GetRow(0);
    if (!focus)
        return;
    focus->SetExpanded(true);
    TreeList->ExpandRows();
    TreeList->SetSelectedRow(focus->GetIndex());
}

std::vector<TreatmentGroup> TfrmGroupsOverView::Take(const GroupRows &groups)
{
    constexpr const char *sorts[] = {"", "StartDate DESC", "StartDate ASC", ""};        // they come by name
    Recordset sorted = groups[0];
    sorted.SetSort(sorts[order_->checkedId()]);
    std::vector<TreatmentGroup> taken = FromRows<TreatmentGroup>(sorted);
    for (const TreatmentGroup &group : taken)
        versions_[group.id] = group.version;
    for (Recordset member : {groups[1], groups[2]})
        for (const int field = member.Field(u"GrGroupId"); !member.Eof(); member.Next())
            if (!readWith_.contains(member.Int(field)))
                readWith_.insert(member.Int(field), groups);
    return taken;
}

void TfrmGroupsOverView::Fill()
{
    const UnitID unit = FrameData()->unitID;
    std::vector<TreatmentGroup> current, finished, deleted;
    if (IsMyWork()) {
        const GroupRows running = Ask(&IGroup::GetGroups, unit, Now()), over = Ask(&IGroup::GetFinishedGroups, unit, Now());
        readWith_.clear();
        current = Take(running);
        finished = Take(over);
    } else {
        const GroupRows all = Ask(&IGroup::GetPatientGroups, unit, GetParty()->GetPatient().patientID);
        readWith_.clear();
        for (const TreatmentGroup &group : Take(all))
            (group.deleted ? deleted : !group.endDate.IsEmpty() && group.endDate < Today() ? finished : current).push_back(group);
    }
    const bool byCategory = IsMyWork() && order_->checkedId() == ByCategory;
    const UpdateLock lock(TreeList);
    TreeList->Clear();
    AddGroupRows(nullptr, current, byCategory);
    if (IsMyWork() || !finished.empty())
        AddGroupRows(AddHeading(nullptr, tr("Finished"), false, {}), finished, byCategory);
    if (!deleted.empty())
        AddGroupRows(AddHeading(nullptr, tr("Deleted"), false, {}), deleted, false);
}

TZVTreeListRow *TfrmGroupsOverView::AddHeading(TZVTreeListRow *parent, const QString &text, bool isOpen, const Line &line)
{
    TZVTreeListRow *const row = parent ? parent->AddChild(text) : TreeList->AddRow(0, isOpen, text);
    row->SetRowKind(rkGroup);
    row->SetExpanded(isOpen);
    row->SetObject(line);
    return row;
}

void TfrmGroupsOverView::AddGroupRows(TZVTreeListRow *parent, std::vector<TreatmentGroup> groups, bool byCategory)
{
    if (byCategory) {
        const QCollator collator;
        std::ranges::stable_sort(groups, [&](const TreatmentGroup &a, const TreatmentGroup &b) {
            const int order = a.category && b.category ? collator.compare(a.CategoryText(), b.CategoryText()) : bool(b.category) - bool(a.category);
            return order ? order < 0 : a.category < b.category;
        });
    }
    TZVTreeListRow *above = parent;
    std::optional<TermID> category;
    for (const TreatmentGroup &group : groups) {
        if (byCategory && std::exchange(category, group.category) != group.category)
            above = AddHeading(parent, group.CategoryText(), true, {});
        TZVTreeListRow *const row = AddHeading(above, group.Title(), true, {Line::Group, group.id});
        if (readWith_.contains(group.id))
            AddHeading(row, tr("Members"), false, {Line::Members, group.id, 0, group.caseBookID})->SetHasChildren(true);
        AddHeading(row, tr("Appointments"), false, {Line::Appoints, group.id})->SetHasChildren(true);
    }
}

void TfrmGroupsOverView::Unfold(TZVTreeListRow *row)
{
    const Line line = LineOf(row);
    if (row->GetChildCount())
        return;
    if (line.kind == Line::Appoints) {
        LoadAppointments(row, line);
    } else if (line.kind == Line::Meeting) {
        LoadParticipants(row, line);
    } else if (line.kind == Line::Members) {
        for (const GroupMember &member : MembersOf(readWith_.value(line.group), line.group))
            AddMember(row, member)->SetObject(Line{Line::Person, line.group, 0, line.caseBook, PatientID(member.kind == GroupMember::Patient ? member.id : 0)});
    }
    TreeList->FitColumns();
}

void TfrmGroupsOverView::LoadAppointments(TZVTreeListRow *row, Line line)
{
    for (Recordset meeting = Ask(&IGroup::GetGroupAppointments, line.group); !meeting.Eof(); meeting.Next()) {
        TZVTreeListRow *const child = row->AddChild();
        child->SetObject(Line{.kind = Line::Meeting, .group = line.group, .meeting = meeting.Int("GrAppointmentId"), .start = meeting.Date("AppStart")});
        child->GetCell(colName)->SetText(TZVGroupsData::TimeText(meeting.Date("AppStart"), DiffMinutes(meeting.Date("AppStop"), meeting.Date("AppStart"))));
        child->GetCell(colDescription)->SetText(meeting.Text("Description"));
        child->SetHasChildren(true);
    }
}

void TfrmGroupsOverView::LoadParticipants(TZVTreeListRow *row, Line line)
{
    const WaitCursor wait;
    auto [patients, users] = Ask(&IGroup::GetAttendance, line.meeting);
    line.kind = Line::Person;
    for (const GroupMember &member : GroupMeeting::Read(line.meeting).Members(resources_)) {
        TZVTreeListRow *const child = AddMember(row, member);
        child->SetObject(line);
        if (member.kind == GroupMember::Patient ? patients.Locate("PatientId", member.id)
            : member.kind == GroupMember::User && users.Locate("UserId", member.id))
            child->GetCell(colAttended)->SetImageIndex(imageAttended);
    }
}

void TfrmGroupsOverView::UpdateButtons()
{
    const Line line = Current();
    GetParty()->UpdateOverViewToolBar(ToolBar(), true, GetModuleID(), line.IsRecord() ? 0 : -1);
    Tool("btnNewApp")->setEnabled(line.group);
    Tool("btnPresence")->setEnabled(line.meeting);
    Tool("btnAppCards")->setEnabled(line.meeting);
    Tool("btnOpenCaseBook")->setEnabled(bool(line.patient));
}

void TfrmGroupsOverView::UpdatePreView()
{
    const Line line = Current();
    if (!IsPreViewOpen() || !line.IsRecord())
        RichPreView()->ClearPreview();
    else if (line.meeting)
        Module().FillAppointmentPreview(*RichPreView(), line.meeting, false);
    else
        Module().FillGroupPreview(*RichPreView(), line.group, false);
}

void TfrmGroupsOverView::Open(TModuleClass kind, TViewState state)
{
    if (const Line line = Current(); line.IsRecord())
        ExecuteCommand(line.meeting ? meetingCommand.Text(miGroups, kind, state, line.meeting) : groupCommand.Text(miGroups, kind, state, line.group));
}

void TfrmGroupsOverView::OpenItsCaseBook()
{
    const Line line = Current();
    ExecuteCommand(OpenCaseBookCommand(line.patient, line.caseBook ? line.caseBook : CaseBookID(-1), true));
}

void TfrmGroupsOverView::Delete()
{
    const Line line = Current();
    if (!line.IsRecord())
        return;
    auto refused = qScopeGuard([this] { ReloadSoon(); });       // so that he sees what somebody else has done
    const bool isGone = line.meeting ? DeleteAppointment(line) : DeleteGroup(line.group);
    refused.dismiss();
    if (!isGone)
        return;
    PostDataRowDeleted({});
    PostPrivateUpdateAllParties(-1);
    PostAppMessage({.number = amDataRowUpdated, .sender = miPlanner});
    Refresh();
}

bool TfrmGroupsOverView::DeleteAppointment(const Line &line)
{
    const GroupMeeting meeting = GroupMeeting::Read(line.meeting);
    if (!meeting.id)
        return true;                    // a colleague has done it
    if (DiffMinutes(meeting.start, line.start))
        throw ServerError(erDeleteNotLastVersion);          // or has moved it
    const auto shared = [](const QString &beginning, const QString &names) {
        return QStringList{beginning, '"' + names + "\".", tr("The appointment will be deleted for all group/groups."),
                           tr("Do you wish to continue ?")}.join("\r\n");
    };
    const QString question = meeting.creator != line.group    ? shared(tr("This appointment was created by:"), meeting.creatorName)
                             : !meeting.otherGroups.isEmpty() ? shared(tr("This appointment include other group/groups:"), meeting.OtherNames().join(", "))
                                                              : tr("Do you want to delete selected appointment?");
    const QString stays = StaysWritten(meeting.id, PatientMembers(meeting.rows[2]));
    if (!Agrees(stays.isEmpty() ? question : question + "\r\n\r\n" + stays))
        return false;
    Ask(&IGroup::DeleteAppointment, line.meeting);
    return true;
}

bool TfrmGroupsOverView::DeleteGroup(int group)
{
    if (!Agrees(tr("Do you want to delete selected group?")))
        return false;
    if (!Ask(&IGroup::GetGroupAppointments, group).IsEmpty())
        return MessageDlgDefault(tr("Please remove all appointments first."), mtError, mbOK), false;
    GroupRows rows = Ask(&IGroup::GetGroup, group);
    if (rows[0].Bool("Deleted"))
        return true;
    rows[0].Set("RowVersion", versions_.value(group));      // the one that is shown, unless somebody has changed it
    rows[0].Set("Deleted", true);
    rows[0].Post();
    Ask(&IGroup::SaveGroup, rows);
    return true;
}

#include "moc_groups_overview.cpp"
