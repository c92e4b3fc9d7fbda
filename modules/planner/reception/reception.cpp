#include "modules/planner/reception/reception.h"
#include "controls/fields/monthcalendar.h"
#include "controls/imagelists.h"
#include "controls/layout.h"
#include "core/base/clinicforms.h"
#include "core/base/rowvalues.h"
#include "core/base/warned.h"
#include "frames/rowstext.h"
#include "modules/planner/data/plannercalls.h"
#include "modules/planner/data/plannersettings.h"
#include "modules/planner/data/plannersource.h"
#include "modules/planner/data/plannerutils.h"
#include "modules/planner/data/unitscache.h"
#include "modules/planner/planner_exchange.h"
#include "shell/printing/reportmanager.h"

namespace {
enum { colType = 1, colArrived = 2, colDescription = 5, colUnit = 8 };

QString PatientTextOf(const Recordset &row) { return TZVplannerData::GetPatientText(PatientOfAppointment(row)); }

// Somebody else's private appointment can be ticked too: the server would refuse it and leave the rows after it undone.
std::vector<ReceptionRow> Changeable(std::vector<ReceptionRow> rows)
{
    if (!std::ranges::all_of(rows, &ReceptionRow::isHidden))        // then the refusal tells why nothing happens
        std::erase_if(rows, [](const ReceptionRow &row) { return row.isHidden; });
    return rows;
}

template<class ID> QList<ID> As(const QList<int> &numbers)
{
    QList<ID> ids;
    for (const int number : numbers)
        ids << ID(number);
    return ids;
}
}

// Whoever has got the time of a ticked patient has not been chosen.
static RowKey TimeOfPatient(const ReceptionRow &row)
{
    return row.id + row.description;
}

TfrmplannerReception::Choice::Choice(const char *allName, const QString &allCaption, const char *someName, const QString &someCaption, const char *listName)
    : all(ui::MakeField<QRadioButton>(allName, allCaption)), some(ui::MakeField<QRadioButton>(someName, someCaption)), list(new QListWidget)
{
    auto *const pair = new QButtonGroup(list);
    pair->addButton(all);
    pair->addButton(some);
    all->setChecked(true);
    list->setObjectName(listName);
    list->setAccessibleName(someCaption);
    list->setSelectionMode(QAbstractItemView::ExtendedSelection);
    list->setSortingEnabled(true);
    list->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
    list->setMinimumHeight(3 * list->fontMetrics().height());
    list->setEnabled(false);
    on(some, &QRadioButton::toggled, list, &QListWidget::setEnabled);
}

QListWidgetItem *TfrmplannerReception::Choice::Add(const QString &name, int id) const
{
    auto *const item = new QListWidgetItem(name);
    item->setData(Qt::UserRole, id);
    item->setCheckState(Qt::Unchecked);
    list->addItem(item);
    return item;
}

QList<int> TfrmplannerReception::Choice::Ticked() const
{
    QList<int> ids;
    for (int i = 0; i < list->count(); ++i)
        if (list->item(i)->checkState() == Qt::Checked)
            ids << list->item(i)->data(Qt::UserRole).toInt();
    return ids;
}

void TfrmplannerReception::Choice::Tick(const QList<int> &ids) const
{
    for (int i = 0; i < list->count(); ++i)
        if (ids.contains(list->item(i)->data(Qt::UserRole).toInt()))
            list->item(i)->setCheckState(Qt::Checked);
}

QList<Column<ReceptionRow>> TfrmplannerReception::Columns()
{
    using R = ReceptionRow;
    using C = Column<R>;
    const auto mark = [](const char *name, auto member, std::function<int(const R &)> image) {
        return C(name, {}, 20, member, [](const R &) { return QString(); }).Images(&ImageModule2().Common_Images16, std::move(image));
    };
    return {{"time", tr("Time"), 70, &R::start, [](const R &row) { return TimeToShortString(row.start); }},
            mark("type", &R::code, [](const R &) { return -1; }),
            mark("arrived", &R::arrived, [](const R &row) { return row.arrived ? piArrived : -1; }),
            mark("notified", &R::notified, [](const R &row) { return row.notified || row.isHidden || row.meeting ? -1 : piNotNotified; }),
            mark("needs", &R::interpreterNeeded, [](const R &row) { return row.interpreterNeeded ? piInterpreter : row.isPrivate ? piPrivate : -1; }),
            C("description", tr("Description"), 200, &R::description).AutoWidth(),
            mark("links", &R::dataRowCount, [](const R &row) { return row.dataRowCount ? piAttachment : -1; }),
            {"participants", tr("Participants and resources"), 100, &R::participants},
            C("unit", tr("Unit"), 100, &R::unit, [](const R &row) { return FrameData()->GetUnit(row.unit).name; }).ByText(),
            C("reason", tr("Reason, Planned procedures"), 160, &R::reason).AutoWidth()};
}

TfrmplannerReception::TfrmplannerReception(QWidget *parent)
    : OfModule(parent, tr("Reception"), Columns(), TimeOfPatient, viewAppointmentCommand), rdoTime(ui::MakeField<QRadioButton>("rdoTime", tr("By time"))),
      rdoStatus(ui::MakeField<QRadioButton>("rdoStatus", tr("By status"))), drMonthCalendar(ui::MakeField<TZVDropDownMonthCalendar>("drMonthCalendar")),
      types_("rdoAll", tr("All time type"), "rdoSelTimeType", tr("Selected time type(s)"), "chkLstTimeType"),
      units_("rdoCurrentUnit", tr("Current unit"), "rdoSelectUnit", tr("Selected unit(s)"), "chkListUnits"),
      users_("rdoAllUser", tr("All users"), "rdoSelectUser", tr("Selected user(s)"), "chkListUsers"),
      cBoxShowOnlyWithPat(ui::MakeField<QCheckBox>("cBoxShowOnlyWithPat", tr("Only app. with patients")))
{
    helpContext = 116009;
    SetCanPrint(true);
    SetMessageFlags(hfAnyParty);
    ReloadAlsoOn(amPrivateUpdate);
    ReloadAlsoOn(amText);           // the editor tells so what it has changed
    AddTool(ttEdit, WithCurrent([this](const ReceptionRow &row) { Module().EditAppointment(this, row.id); }));
    AddTool("btnView", tr("View"), "view", WithCurrent([this](const ReceptionRow &row) { ExecuteCommand(row.ViewCommand()); }), ttView);
    AddTool("btnArrived", tr("&Arrived"), "arrived", [this] { ToggleArrived(Changeable(ChosenRows())); }, ttEdit);
    AddTool("btnCancel", tr("&Cancel appointment..."), "discontinue", WithCurrent([this](const ReceptionRow &row) { Cancel(row); }), ttDiscontinue);
    AddTool("btnOpenCaseBook", tr("&Open casebook..."), "casebook", WithCurrent([this](const ReceptionRow &row) { OpenPatient(row); }));
    AddTool("btnMacroRun", tr("Macro"), "macro", WithCurrent([this](const ReceptionRow &row) { RunMacro(row); }));
    AddTool(ttDelete, [this] { Remove(); });
    AddSettingsTool();

    QPushButton *const btnUpdate = ui::button("btnUpdate", tr("Update"));
    rdoTime->setChecked(true);
    cBoxShowOnlyWithPat->setChecked(true);
    SetHidesRows(cBoxShowOnlyWithPat, false);       // the others are printed, too
    drMonthCalendar->SetAllowEmpty(false);
    drMonthCalendar->SetDate(Today());
    ShowSlidePanel(ui::column(btnUpdate, ui::group(tr("View"), rdoTime, rdoStatus), ui::group(tr("Selection"), ui::line(tr("Date:"), drMonthCalendar)),
                              types_.all, types_.some, types_.list, units_.all, units_.some, units_.list, users_.all, users_.some, users_.list,
                              cBoxShowOnlyWithPat));
    on(btnUpdate, &QPushButton::clicked, this, [this] {
        Refresh();
        TreeList->setFocus();
    });
    on(units_.some, &QRadioButton::toggled, this, &TfrmplannerReception::FillUserList);
    on(units_.list, &QListWidget::itemChanged, this, &TfrmplannerReception::FillUserList);

    TreeList->SubTreeList->SetIncSearch(colDescription);        // whoever types a name or number means nobody else
    Rows.group = [this](const ReceptionRow &row) {
        return rdoTime->isChecked() ? QString() : row.cancelType ? tr("Cancelled") : row.arrived ? tr("Arrived") : tr("Not arrived");
    };
    Rows.look = [this](const ReceptionRow &row, TZVTreeListRow &line) {
        line.GetCell(colType)->SetColor(row.TypeColor().isValid() ? row.TypeColor() : Look().quiet);
        line.GetFont().strikeOut = row.cancelType && rdoTime->isChecked();
        line.SetCanCheck(!row.meeting);         // it is changed by its group
    };
}

void TfrmplannerReception::InitFrame()
{
    FillTimeTypeList();
    FillUnitList();
    FillUserList();
    OfModule::InitFrame();
}

void TfrmplannerReception::FillTimeTypeList()
{
    for (int i = 0; i < TZVplannerData::GetSlotCodeCount(); ++i)
        if (const TzvSlotCode *const type = TZVplannerData::GetSlotCodeByIndex(i); type->active) {
            QPixmap bar(4, 14);
            bar.fill(type->color);
            types_.Add(type->name, type->tmCodeID)->setIcon(bar);
        }
}

void TfrmplannerReception::FillUnitList()
{
    for (const TzvUnitCache &unit : TZVplannerData::GetUnitsCache()->Units())
        units_.Add(unit.name, unit.unitID.value);
}

void TfrmplannerReception::FillUserList()
{
    const QList<int> ticked = users_.Ticked();
    users_.list->clear();
    QSet<int> listed;
    for (const UnitID id : ChosenUnits())
        if (const TzvUnitCache *const unit = TZVplannerData::GetUnitsCache()->FindUnit(id))
            for (const TzvPlannerResource &resource : unit->Resources())
                if (!resource.IsRoom() && (resource.active || resource.booked) && !listed.contains(resource.id)) {
                    listed << resource.id;
                    users_.Add(resource.name, resource.id);
                }
    users_.Tick(ticked);
}

void TfrmplannerReception::LoadUserSettings(TRegItem *settings)
{
    TRegItem *const node = settings->FindItem(GetViewName());
    if (!node)
        return;
    const TZVCustomSettings own(node);
    (own.ReadBool("rdStatus", false) ? rdoStatus : rdoTime)->setChecked(true);
    cBoxShowOnlyWithPat->setChecked(own.ReadBool("rdOnlyPatApp", true));
    for (const auto &[choice, flag, ids] : {std::tuple{&units_, "rdSelUnit", "UnitList"}, {&types_, "rdSelTiTy", "TiTyList"},
                                            {&users_, "rdSelUser", "UserList"}}) {
        (own.ReadBool(flag, false) ? choice->some : choice->all)->setChecked(true);
        choice->Tick(node->ReadValueList(ids, "-1"));
    }
}

void TfrmplannerReception::SaveUserSettings(TRegItem *settings)
{
    const TZVCustomSettings own(settings, GetViewName());
    WriteFlag(own, "rdStatus", rdoStatus->isChecked());
    WriteFlag(own, "rdOnlyPatApp", cBoxShowOnlyWithPat->isChecked());
    for (const auto &[choice, flag, ids] : {std::tuple{&units_, "rdSelUnit", "UnitList"}, {&types_, "rdSelTiTy", "TiTyList"},
                                            {&users_, "rdSelUser", "UserList"}}) {
        WriteFlag(own, flag, choice->some->isChecked());
        if (const QList<int> ticked = choice->Ticked(); !ticked.isEmpty())
            own.GetNode()->WriteValueList(ids, TZVVarArray(ticked.begin(), ticked.end()));
    }
}

QList<UnitID> TfrmplannerReception::ChosenUnits() const
{
    return units_.some->isChecked() ? As<UnitID>(units_.Ticked()) : QList{FrameData()->unitID};
}

Recordset TfrmplannerReception::GetReceptionList() const
{
    for (const Choice *const choice : {&units_, &users_, &types_})
        if (choice->some->isChecked() && choice->Ticked().isEmpty())
            return {};
    const auto narrowed = [](const Choice &choice) { return choice.some->isChecked() ? choice.Ticked() : QList<int>(); };
    return Ask(&ITmClient::GetReceptionItems, drMonthCalendar->GetDate(), ChosenUnits(), As<UserID>(narrowed(users_)), {}, narrowed(types_));
}

std::vector<ReceptionRow> TfrmplannerReception::Load()
{
    const bool byStatus = rdoStatus->isChecked();
    TreeList->GetColumn(colArrived)->SetVisible(!byStatus);
    TreeList->GetColumn(colUnit)->SetVisible(units_.some->isChecked());
    Rows.headings = {{tr("Arrived"), true, byStatus}, {tr("Not arrived"), true, byStatus}, {tr("Cancelled"), false, byStatus}};

    std::vector<ReceptionRow> rows;
    Recordset listed = GetReceptionList();
    if (!listed.IsOpen())
        return rows;
    const TZVPlannerSettings settings = TZVplannerData::GetPlannerSettings();
    QHash<QString, size_t> links;
    for (listed.First(); !listed.Eof(); listed.Next()) {
        const auto one = FromRow<ListedAppointment>(listed);
        if ((cBoxShowOnlyWithPat->isChecked() && !one.patientCount) || one.start.Day() != drMonthCalendar->GetDate() || IsAllDay(one.start, one.stop))
            continue;
        if (const auto first = links.find(one.linkID); first != links.end()) {
            rows[*first].participants += ", " + one.Participant();
            continue;
        }
        if (IsPlannerID(one.linkID))
            links[one.linkID] = rows.size();
        QString who = one.patientCount == 1 ? PatientTextOf(listed) : QString::number(one.patientCount) + ' ' + tr("Patients");
        if (one.patientCount > 1 && !one.meeting)           // two families can come at once
            who += "; " + PatientsTogether(one.id).replace('\n', "; ");
        rows.push_back({one, who, one.Participant(),
                        JoinReason(settings.appWhy ? one.why : QString(), settings.appShowToDo ? one.todo : QString()), listed.IsNull("Description")});
    }
    return rows;
}

void TfrmplannerReception::UpdateButtons()
{
    OfModule::UpdateButtons();
    const int macroModule = TZVplannerData::GetPlannerSettings().macroModuleID;
    Tool("btnMacroRun")->setVisible(macroModule >= 0);
    for (const TZVdaModule *const module : GetParty()->GetModules())
        if (module->GetModuleID() == macroModule && module->GetModuleFlags() & mfMyWork)
            Tool("btnMacroRun")->setText(module->GetCaption());
    const bool isMeeting = Current() && Current()->meeting, hasPatient = Current() && Current()->patientCount > 0;
    Tool("btnOpenCaseBook")->setEnabled(Current() && !isMeeting);
    Tool("btnMacroRun")->setEnabled(Current() && !isMeeting);
    Tool("btnArrived")->setEnabled(hasPatient);
    if (isMeeting && !TreeList->GetCheckedCount())
        for (const char *const name : {"btnArrived", "btnCancel", "btnDelete"})
            Tool(name)->setEnabled(false);
    SetCanCopyLink(hasPatient && !isMeeting);
}

void TfrmplannerReception::Open(const ReceptionRow &)
{
    const int action = TZVplannerData::GetPlannerSettings().doubleClickAction;
    Tool(action == dcEdit ? "btnEdit" : action == dcOpenCaseBook ? "btnOpenCaseBook" : action == dcSendToModule ? "btnMacroRun" : "btnView")->trigger();
}

// When a colleague has changed one of them, none: pressed once more after the message, the button would take back what it did to the others.
// By then the list shows all that he has changed, so the user is told of each now.
void TfrmplannerReception::ChangeAll(const std::vector<ReceptionRow> &rows, bool (ReceptionRow::*isSame)() const,
                                     const std::function<void(const ReceptionRow &)> &change)
{
    if (std::ranges::count_if(rows, isSame) == std::ssize(rows))
        ChangeRows([&] {
            RowKey next = Current() ? Rows.KeyOf(*Current()) : RowKey();
            for (const ReceptionRow &row : rows) {
                const int warnings = WarningsShown();
                change(row);
                if (warnings != WarningsShown())
                    next = Rows.KeyOf(row);             // a second try is about what is left
            }
            Rows.Select(next);
            KeepSelected(rows);         // or "Open casebook" opens that of the next patient
        });
    else
        Refresh();
}

void TfrmplannerReception::ToggleArrived(const std::vector<ReceptionRow> &rows)
{
    ChangeAll(rows, &ReceptionRow::MayArriveAsListed, [](const ReceptionRow &row) {
        if (IsPlannerID(row.linkID))
            TZVplannerData::SetLinkedItemsArrived(row.linkID, !row.arrived);
        else
            TZVplannerData::SetItemArrived(row.id, !row.arrived);
    });
}

void TfrmplannerReception::Cancel(const ReceptionRow &selected)
{
    const std::vector<ReceptionRow> rows = Changeable(ChosenRows());
    std::optional<int> reason;
    if (!selected.cancelType)
        reason = AskCancelReason(this, TextOfRows(*TreeList, [&](const TZVTreeListRow &row) {
            const ReceptionRow *const listed = Rows.Get(&row);
            return listed && std::ranges::find(rows, listed->id, &ReceptionRow::id) != rows.end();
        }));
    else if (AskUncancel(selected.participants, TreeList->GetCheckedCount()))
        reason = uncancel;
    if (!reason)
        return;
    ChangeAll(rows, &ReceptionRow::StandsAsListed, [&](const ReceptionRow &row) {
        Rows.Select(Rows.KeyOf(row));       // the question about an overlap does not name him
        SetCancelType(row.id, *reason);
    });
    PostDataRowNew();
}

void TfrmplannerReception::Remove()
{
    const std::vector<ReceptionRow> rows = Changeable(ChosenRows());
    if (rows.empty() || !ConfirmDelete())
        return;
    ChangeRows([&] {
        for (const ReceptionRow &row : rows)
            if (row.StandsAsListed())
                TZVplannerData::DeleteAppointment(row.id);
        PostDataRowNew();
    });
}

void TfrmplannerReception::OpenPatient(const ReceptionRow &row)
{
    if (TZVplannerData::GetPlannerSettings().patArrivedOnOpenCaseBook && GetSelectedAppointment().expected)
        ToggleArrived({row});
    const PatientID patient = GetAppointmentPatientID(row.id, row.version);
    patient ? OpenCaseBook(patient) : ExecuteCommand(row.ViewCommand());
}

void TfrmplannerReception::RunMacro(const ReceptionRow &row)
{
    if (TZVplannerData::GetPlannerSettings().patArrivedOnSendToModule && GetSelectedAppointment().expected)
        ToggleArrived({row});
    Module().RunAppointmentMacro(row.id, row.version);
}

IPlannerFrame::Selected TfrmplannerReception::GetSelectedAppointment()
{
    const ReceptionRow *const row = Current();
    return row ? Selected{row->id, row->linkID, !row->arrived && !row->cancelType && row->patientCount && !row->meeting
                          && row->start.Day() == Today()} : Selected();
}

void TfrmplannerReception::GetDataRowLinks(TZVDataRowLinkList &links)
{
    WithCurrent([&](const ReceptionRow &row) {
        links.subject = row.description;
        links.description = row.reason;
        TZVplannerData::GetAppointmentLinks(row.id, links);
    })();
}

void TfrmplannerReception::Print()
{
    const auto told = ReadForPaper();
    Recordset listed = GetReceptionList();
    if (!listed.IsOpen())
        return;
    // Paper needs names where the server has numbers.
    Recordset rows(listed.Fields());
    for (const char *name : {"Resource", "AppType", "PatientText", "Status", "Reason"})
        rows.AddField({name, FieldType::Memo});
    for (listed.First(); !listed.Eof(); listed.Next()) {
        const ClinicForms forms;
        const auto one = FromRow<ListedAppointment>(listed);
        QString patients = one.patientCount == 1 ? PatientTextOf(listed) : one.meeting && one.patientCount ? QString::number(one.patientCount) + ' ' + tr("Patients")
                                 : one.patientCount ? PatientsTogether(one.id) : listed.IsNull("Description") ? tr("Hidden content") : listed.Text("Description");
        if (one.meeting && one.patientCount && !listed.Text("Description").isEmpty())
            patients.prepend(listed.Text("Description") + ", ");
        rows.AddRow(ValuesOfRow(listed) << one.Participant() << one.TypeName() << patients
                                        << (one.cancelType ? tr("Cancelled") : one.arrived ? tr("Arrived") : QString()) << JoinReason(one.why, one.todo));
    }
    TZVReportManager manager(GetParty(), "Planner_Reception");
    manager.AddMainDataSet("Reception", rows);
    const Recordset selection(QList<FieldDef>{{"Chosen", FieldType::Memo}});       // the clinic's own printouts may still name it
    manager.AddXDataset("Selection", selection);
    manager.Execute();
}

#include "moc_reception.cpp"
