#include "modules/planner/overview/planneroverview.h"
#include "core/base/clinicforms.h"
#include "core/base/rowvalues.h"
#include "core/session/codenumber.h"
#include "modules/planner/data/plannercalls.h"
#include "modules/planner/overview/smalldialogs.h"
#include "modules/planner/patient/bookingrows.h"
#include "modules/planner/planner_exchange.h"
#include "shell/printing/reportmanager.h"

// What concerns whole days: other working times for one of them, and the lists of the day.

namespace {
// A person's day takes him to other units too: the list tells where.
Recordset PrintedAppointments(const Recordset &listed)
{
    using enum FieldType;
    Recordset printed(listed.Fields() + QList<FieldDef>{{"UnitName", String, 100}, {"AppType", String, 50}, {"Patients", Memo}});
    for (int row = 0; row < listed.RowCount(); ++row)
        printed.AddRow(ValuesOfRow(listed, row) + QVariantList(3));
    const ClinicForms forms;
    for (printed.First(); !printed.Eof(); printed.Next()) {
        printed.Set("UnitName", FrameData()->GetUnit(printed.Get<UnitID>("UnitID")).name);
        printed.Set("AppType", FromRow<ListedAppointment>(printed).TypeName());
        if (printed.Int("PatientCount") == 1)
            printed.Set("CodeNumber", FormatCodeNumber(printed.Text("CodeNumber"), printed.Text("CodeNumberType"), printed.Date("BirthDate")));
        else if (printed.Int("PatientCount") > 1)
            printed.Set("Patients", PatientsTogether(printed.Text("TmItemID")));
    }
    printed.First();
    return printed;
}
}

void ClearTemplateRange(TzvTemplatePeriod &day, DateTime start, DateTime end)
{
    const TSPCustomSource::Update update(day.Source());
    for (TSPPlanItem *block : QList(day.Items())) {
        const int length = block->SlotLength(), count = block->SlotCount();
        const int from = DiffMinutes(start, block->StartTime()), to = DiffMinutes(end, block->StartTime());
        if (length <= 0 || to <= 0 || from >= length * count)
            continue;
        const int before = std::max(from, 0) / length, resumes = std::min(count, (to + length - 1) / length);
        // Within one slot in the middle of a block there is no border to part it at.
        if (from % length != 0 && to % length != 0 && resumes == before + 1 && before > 0 && resumes < count)
            continue;
        if (before > 0)
            day.AddItem(block->groupID, block->StartTime(), length, before);
        if (resumes < count)
            day.AddItem(block->groupID, block->StartTime().AddMinutes(resumes * length), length, count - resumes);
        day.RemoveItem(block);
    }
}

void TfrmplannerOverView::ChangeTemplates(const std::function<void()> &change)
{
    // Also after a failure: what was not stored must not stay on the screen.
    const auto reload = qScopeGuard([this] {
        guarded(this, [this] {
            source_->ClearTemplates();
            PostPrivateUpdate(templatesChanged);
            ReloadTemplates();
        });
    });
    const TSPCustomSource::Update update(source_);
    change();
}

void TfrmplannerOverView::OverrideTemplate()
{
    if (!SelectedColumn())
        return;
    const TSPPlannerResource column = *SelectedColumn();
    const QPoint cell = DayPlanner->SelStart();
    const int step = MinutesOf(DayPlanner->TimeScale()), rows = std::max(1, DayPlanner->SelEnd().y() - cell.y() + 1);
    TFormTemplateOverride dialog(this);
    Module().FillSlotCodeColors(dialog.cxColorComboBox1);
    dialog.SetHeaderRow(column.name);
    const TSPPlanItem *const block = DayPlanner->CellTemplate(cell.x(), cell.y());
    dialog.SelectType(block ? block->codeID : noCode);
    dialog.SetStart(block ? SlotStartAt(block->StartTime(), block->SlotLength(), std::max(SelectedStart(), block->StartTime())) : SelectedStart());
    dialog.SetSlotDuration(block ? block->SlotLength() : step);
    dialog.SetSlotCount(block ? int(std::nearbyint(double(rows * step) / block->SlotLength())) : rows);

    const int answer = dialog.exec();
    if (answer == TFormTemplateOverride::emptyDay)
        ChangeTemplates([&] { source_->ClearDayOverride(column, dialog.GetStartTime()); });
    else if (answer == mrOk)
        ChangeTemplates([&] {
            TzvTemplatePeriod *const day = source_->GetDayOverride(column, dialog.GetStartTime());
            ClearTemplateRange(*day, dialog.GetStartTime(), dialog.GetEndTime());
            if (const TzvSlotCode *const code = Module().GetSlotCode(dialog.cxColorComboBox1->currentData().toInt()))
                day->AddItem(code->tmCodeID, dialog.GetStartTime(), dialog.GetSlotDuration(), dialog.GetSlotCount());
            source_->SaveTemplatePeriods(column.unitID, column.resourceID);
        });
}

void TfrmplannerOverView::RemoveTemplateOverride()
{
    if (!SelectedColumn())
        return;
    const TSPPlannerResource column = *SelectedColumn();
    ChangeTemplates([&] {
        source_->DeleteTemplatePeriod(source_->GetDayOverride(column, SelectedStart()));
        source_->SaveTemplatePeriods(column.unitID, column.resourceID);
    });
}

void TfrmplannerOverView::Print()
{
    const TSPPlanItem *const item = CurrentItem();
    item && IsPlannerID(item->id) && item->Kind() != pkTentative ? PrintCard() : PrintPlanners();
}

void TfrmplannerOverView::PrintPlanners()
{
    if (ShowsMonth()) {
        MessageDlgDefault(tr("No Print for Month view"), mtError, mbOK);
        return;
    }
    Recordset appointments, person, room;
    TZVReportManager manager(GetParty(), "Planner_BookList1");
    manager.SetKeepLastReport(true);
    manager.AddXDataset("Appointments", appointments);
    manager.AddXDataset("PlannerOwner", person);
    manager.AddXDataset("PlannerResource", room);
    const auto [first, last] = DayPlanner->ShownDays();
    bool isPrinted = false;
    for (const TSPPlannerResource &column : QList(DayPlanner->Resources())) {
        room = Recordset({{"ResourceName", FieldType::String, 100}});
        if (IsRoomKey(column.resourceID)) {
            room.AddRow({column.name});
            person = Recordset({{"Name", FieldType::String, 100}});
            for (const char *field : {"Title", "Initial", "PhoneNumber", "MobilePhone", "Email", "Pager"})
                person.AddField({field, FieldType::String, 50});
        } else {
            person = Ask(&ITmClient::GetUserInfo, UserOfKey(column.resourceID));
        }
        for (DateTime day = first; day <= last; day = day.AddDays(1)) {
            appointments = PrintedAppointments(GetPrintAppointments(column.resourceID, day));
            if (appointments.IsEmpty())
                continue;
            if (!manager.Execute())
                return;
            manager.SetDirectPrint(isPrinted = true);
        }
    }
    if (!isPrinted)
        MessageDlgDefault(tr("There are no appointments on these days."), mtInformation, mbOK);
}
