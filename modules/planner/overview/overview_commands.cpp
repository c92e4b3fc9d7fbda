#include "modules/planner/overview/planneroverview.h"
#include "controls/previewslide.h"
#include "controls/secondclick.h"
#include "core/base/dates.h"
#include "core/base/msgdialogs.h"
#include "framework/macrocommand.h"
#include "modules/planner/data/plannercalls.h"
#include "modules/planner/data/plannerutils.h"
#include "modules/planner/data/unitscache.h"
#include "modules/planner/planner_exchange.h"

namespace {
std::tuple<DateTime, QList<int>, QList<int>> WhenAndWho(const TZVplannerData::Exchange &document)
{
    const AppointmentDetail detail = document.Appointment().AppointmentDetail().Items(0);
    QList<int> patients;
    for (const auto patient : detail.Patient())
        patients << patient.ID();
    return {ChildTime(detail, "StartTime"), DetailResourceKeys(detail), patients};
}
}

// Whatever asks or stores may reload the book and free its items: each command takes what it needs of the item first.

TZVdaModule *TfrmplannerOverView::GroupModule() const
{
    for (TZVdaModule *module : GetParty()->GetModules())
        if (module->GetModuleID() == miGroups)
            return module;
    return nullptr;
}

void TfrmplannerOverView::NewAppointment()
{
    if (!ShowsMonth())
        return Module().NewAppointmentAt(this, DayPlanner);
    ShowPreview();                      // a fast user has clicked another day since
    const bool hasTime = OneDayPlanner->isVisible() && OneDayPlanner->HasCellSelection();
    Module().NewAppointmentAt(this, hasTime ? static_cast<TSPBasePlanner *>(OneDayPlanner) : MonthPlanner);
}

void TfrmplannerOverView::OpenAppointment(TModuleClass kind)
{
    const TSPPlanItem *const item = CurrentItem();
    if (!item)
        return;
    if (kind == mcEdit)
        Module().EditSelectedAppointment(this, ItemPlanner());
    else if (item->Kind() == pkGroupMeeting && GroupModule())
        ExecuteCommand(OpenFrameText(miGroups, mcView, vsView, DataRowID(item->groupID), "Appoints|True"));
    else
        Module().ViewPlanItem(this, item);
}

void TfrmplannerOverView::DeleteAppointment()
{
    const TSPPlanItem *const item = CurrentItem();
    if (!item || !IsPlannerID(item->id) || item->ContentHidden())
        return;
    if (item->Kind() == pkGroupMeeting)
        return QApplication::beep();
    const QString id = item->id;
    const bool tentative = item->Kind() == pkTentative;
    const int version = item->version, key = item->ResourceID();
    const DateTime start = item->StartTime();
    const QString question =
        IsPlannerID(item->serialID) ? tr("This Appointment is part of a sequence, this will delete only this\none appointment. Do you want to procede?")
        : IsPlannerID(item->linkID) ? tr("This will remove the appointment from all planners?\nDo you want to procede?")
                                    : tr("Are you sure you want to delete this appointment?");
    if (MessageDlgHelp(question + "\n\n" + TZVplannerData::WhenAndWhom(item), mtConfirmation, mbOK | mbCancel, {}, mbCancel) != mrOk)
        return;
    if (tentative) {
        ReleaseReservation(id);
        source_->RefreshResource(key, start, start);
    } else if (!Module().GetAsShown(id, version, key, start).IsEmpty()) {
        Module().DeleteAppointment(id);
    }
    PostDataRowNew();
}

void TfrmplannerOverView::ToggleArrived()
{
    Module().ToggleArrived(ItemPlanner());
    SecondClickGuard::CommandDone();        // or a double click would leave him as not arrived, and he waits unseen
    PostDataRowNew();
}

void TfrmplannerOverView::CancelAppointment()
{
    Module().ToggleCancelAppointment(this, ItemPlanner());
    PostDataRowNew();
}

void TfrmplannerOverView::PrintCard()
{
    const TSPPlanItem *const item = CurrentItem();
    if (!item)
        return;
    if (item->Kind() != pkGroupMeeting) {
        Module().PrintAppointmentCard(QString(item->id));
    } else if (TZVdaModule *const groups = TZVplannerData::MayUseGroups() ? GroupModule() : nullptr) {
        TZVOpenModuleCommand command(miGroups, mcCustom1);
        command.param.SetDataRowID(DataRowID(item->groupID));
        delete groups->CreateModuleFrame(nullptr, command);
    }
    Refresh();
}

void TfrmplannerOverView::HandOver(bool marksArrived, void (TZVplannerData::*open)(const QString &, int))
{
    const TSPPlanItem *const item = CurrentItem();
    if (!item)
        return;
    const QString id = item->id;
    const int version = item->version;
    if (marksArrived && GetSelectedAppointment().expected)
        ToggleArrived();
    (Module().*open)(id, version);
}

void TfrmplannerOverView::ShowInNewView()
{
    // From the server: the book has loaded only those participants that some planner shows.
    Recordset participants = CurrentItem() ? GetLinkedAppointments(QString(CurrentItem()->linkID)) : Recordset();
    if (participants.IsEmpty())
        return;
    TzvStoredPlannerView &view = *Module().TemporaryView();
    view = {TZVplannerData::temporaryViewName, ptDays, 1, grResource, Module().GetPlannerSettings().TimeScale()};
    for (; !participants.Eof(); participants.Next())
        view.AddResource(participants.Get<UnitID>("UnitID"), ResourceKeyOf(participants));
    TZVOpenModuleCommand command(miPlanner, mcOverView);
    command.param.SetViewState(vsView);
    command.param.params.Add("StoredViewName", view.name);
    ExecuteCommand(TZVMacroCommand({}, command).GetText());
}

IPlannerFrame::Selected TfrmplannerOverView::GetSelectedAppointment()
{
    const TSPPlanItem *const item = CurrentItem();
    return item && IsPlannerID(item->id) ? Selected{item->id, item->linkID, item->IsExpected()} : Selected();
}

void TfrmplannerOverView::FocusPlanItem(TSPPlanItem *item)
{
    const QString id = item->id;
    ShowDate(item->StartTime().Day());
    SelectByID(id);
}

void TfrmplannerOverView::GetDataRowLinks(TZVDataRowLinkList &links)
{
    if (const TSPPlanItem *const item = CurrentItem(); item && IsPlannerID(item->id) && !item->IsFixed()) {
        links.subject = item->title;
        links.description = item->details;
        Module().GetAppointmentLinks(QString(item->id), links);
    }
}

// Mouse and keys

void TfrmplannerOverView::PlannerDblClick(TSPBasePlanner *planner)
{
    if (!planner->Active())
        return;
    if (planner->SelectedCount() > 0) {
        const int choice = Module().GetPlannerSettings().doubleClickAction;
        Tool(choice == dcEdit ? "tbtnEdit" : choice == dcOpenCaseBook ? "btnOpenCaseBook" : choice == dcSendToModule ? "btnMacroRun" : "btnView")->trigger();
    } else if (planner == MonthPlanner) {
        const TSPPlannerResource clicked = MonthPlanner->FocusCellResource() ? *MonthPlanner->FocusCellResource() : TSPPlannerResource();
        const DateTime day = MonthPlanner->FocusCellStart();
        SetViewType(ptDays);
        for (int col = 0; col < DayPlanner->ColumnCount(); ++col)
            if (const auto *const column = DayPlanner->GetCellResource(col, 0);
                column && column->Is(clicked.unitID, clicked.resourceID) && DayPlanner->GetCellDates(col, 0).start.Day() == day)
                DayPlanner->FocusCell(col, DayPlanner->TopRow());          // so that "New" is for him, too
        DayPlanner->setFocus();
    } else {
        Module().NewAppointmentAt(this, planner);
    }
}

bool TfrmplannerOverView::DayPlannerKeyDown(QKeyEvent *event)
{
    if (event->modifiers() & (Qt::ControlModifier | Qt::AltModifier) || event->matches(QKeySequence::Cut))
        return false;
    TSPPlanItem *found = nullptr;
    switch (event->key()) {
    case Qt::Key_Return:
    case Qt::Key_Enter:
        Tool("tbtnNew")->trigger();
        return true;
    case Qt::Key_Delete:
        // Not by the button, which is off for a time that only an editor left standing keeps taken.
        guarded(this, [this] { DeleteAppointment(); });
        return true;
    case Qt::Key_Space:
        found = SelectedColumn() ? DayPlanner->ItemAtCell(DayPlanner->SelStart().y(), DayPlanner->SelStart().x()) : nullptr;
        break;
    case Qt::Key_Tab:
    case Qt::Key_Backtab:
        if (const QList<TSPPlanItem *> items = DayPlanner->VisibleItems(); !items.isEmpty()) {
            const qsizetype at = items.indexOf(CurrentItem()), way = event->key() == Qt::Key_Tab && !(event->modifiers() & Qt::ShiftModifier) ? 1 : -1;
            found = items[at < 0 ? 0 : (at + way + items.size()) % items.size()];
        }
    }
    if (found) {
        DayPlanner->ClearSelectedItems();
        DayPlanner->SelectItem(found);
    }
    return found;
}

void TfrmplannerOverView::PlannerItemHint(const TSPPlanItem *item, QString &text) const
{
    text = TSPBasePlanner::TimeSpanText(item) + '\n';
    if (item->AllDay()) {
        text += item->GetDisplayText() + ", " + item->Text();
    } else if (item->id == templateItemID) {
        text += item->Text() + QString(" : %1X%2").arg(item->SlotCount()).arg(item->SlotLength());
    } else {
        const TzvSlotCode *const code = Module().GetSlotCode(item->codeID);
        text += item->GetDisplayText() + (code ? ", " + code->name : QString()) + '\n' + item->title + '\n' + item->details;
    }
}

void TfrmplannerOverView::MonthPlannerItemHint(const TSPPlanItem *item, QString &text) const
{
    if (view_.plannerType == ptFreeSlots)
        if (const TzvEmptySlots *const day = source_->FreeSlots().GetDaySlots(item->GetUnitID(), item->ResourceID(), item->StartTime()))
            for (const TzvEmptySlotItem &kind : day->items)
                text += QString::number(kind.Count()) + "  " + kind.codeName + '\n';
}

// Moving

bool TfrmplannerOverView::DayPlannerDragOver(TSPBasePlanner *from, QPoint at) const
{
    const QPoint cell = DayPlanner->CellFromPoint(at);
    if (!DayPlanner->Active() || !DayPlanner->IsValidCell(cell.x(), cell.y()))
        return false;
    // One at a time, for each is asked about; and not the draft of an editor.
    return !from || (from->Source() == source_ && from->SelectedCount() == 1
                     && from->SelectedItem()->AllDay() == (cell.y() == TSPBasePlanner::allDayRow));
}

void TfrmplannerOverView::UpdateMovedItem(TSPPlanItem *item)
{
    const TSPPlanItem::Values before = item->Saved();
    TSPPlanItem moved(source_);
    moved.Assign(*item);
    moved.id = item->id;
    moved.version = item->version;
    moved.linkID = item->linkID;
    moved.serialID = item->serialID;
    // Whatever becomes of it, the book ends up showing what is stored, also on a day that only another planner has in view.
    const auto reload = qScopeGuard([&] {
        guarded(this, [&] {
            source_->RefreshResource(moved.ResourceID(), moved.StartTime(), moved.EndTime());
            source_->RefreshResource(before.resourceID, before.startTime, before.endTime);
            Refresh();
            SelectByID(moved.id);
        });
    });
    const bool staysInColumn = moved.ResourceID() == before.resourceID && moved.GetUnitID() == before.unitID;
    if (staysInColumn && moved.StartTime() == before.startTime && moved.EndTime() == before.endTime)
        return;                 // a click that slipped within the cell
    const bool comesAfterAll = moved.Cancelled() && (moved.ResourceID() != before.resourceID || moved.StartTime() != before.startTime);
    const auto place = [&](DateTime start, DateTime end, UnitID unit, int key) {
        const TzvPlannerResource *const resource = Module().GetUnitsCache()->FindBooked(unit, key);
        return DateToDisplayString(false, start) + (moved.AllDay() ? QString() : ' ' + TimeToShortString(start) + '-' + TimeToShortString(end)) + "  "
            + FrameData()->GetUnit(unit).name + " : " + (resource ? resource->name : QString());
    };
    // A click that slips further moves it, and a narrow column is easily missed.
    if (MessageDlgDefault((comesAfterAll ? BookAgainQuestion(before.startTime) : tr("Do you want to change this appointment?")) + "\n\n" + moved.title + '\n'
                              + place(before.startTime, before.endTime, before.unitID, before.resourceID) + "\n\u2192 "
                              + place(moved.StartTime(), moved.EndTime(), moved.GetUnitID(), moved.ResourceID()),
                          mtConfirmation, mbYes | mbNo) != mrYes)
        return;
    if (IsPlannerID(moved.linkID) && !staysInColumn) {
        MessageDlgDefault(tr("You can't Paste or Move an appointment with multiple resources between units or resources. "
                             "Use Edit to change the appointment"), mtError, mbOK);
        return;
    }
    if (Module().GetAsShown(moved.id, moved.version, before.resourceID, before.startTime).IsEmpty())
        return;
    moved.Post();
    QString ids = moved.id;
    for (const TSPPlanItem *other : source_->Items())
        if (IsPlannerID(moved.serialID) && other->serialID == moved.serialID && other->id != moved.id)
            ids += other->id;
    Events().PostString("Update;APPOINTMENT_GUID;" + ids);
    PostDataRowUpdated(DataRowID(int(moved.StartTime().Day().Value())));
}

// Clipboard

const TSPPlannerResource *TfrmplannerOverView::SelectedColumn() const
{
    const QPoint cell = DayPlanner->SelStart();
    return !ShowsMonth() && DayPlanner->HasCellSelection() && DayPlanner->IsValidCell(cell.x(), cell.y())
        ? DayPlanner->GetCellResource(cell.x(), cell.y()) : nullptr;
}

DateTime TfrmplannerOverView::SelectedStart() const
{
    return DayPlanner->GetCellDates(DayPlanner->SelStart().x(), DayPlanner->SelStart().y()).start;
}

const TSPPlannerResource *TfrmplannerOverView::PasteColumn() const
{
    return !ShowsMonth() ? SelectedColumn() : MonthPlanner->HasCellSelection() ? MonthPlanner->FocusCellResource() : nullptr;
}

std::optional<bool> TfrmplannerOverView::CanCopy()
{
    if (!PlannerHasFocus())
        return {};
    const TSPPlanItem *const item = ItemPlanner()->SelectedItem();
    return item && IsPlannerID(item->id) && !item->IsFixed() && CurrentPlanner()->CanEdit();
}

std::optional<bool> TfrmplannerOverView::CanPaste()
{
    if (!PlannerHasFocus())
        return {};
    try {
        return !ItemPlanner()->SelectedCount() && PasteColumn() && TZVFrameData::HasExchangeOnClipboard()
            && Module().CanReceiveAppointment(TZVFrameData::GetExchangeFromClipboard(), PasteColumn());
    } catch (const Error &) {
        return false;       // asked at every idle moment, and any program can put anything there
    }
}

void TfrmplannerOverView::ToClipboard(const QString &type)
{
    if (!CanCopy().value_or(false))
        return;
    // Of several only the first would go, and pasted again in place of the next it would be booked twice.
    if (ItemPlanner()->SelectedCount() > 1) {
        MessageDlgDefault(tr("Only one appointment at a time can be cut or copied."), mtInformation, mbOK);
        return;
    }
    const TSPPlanItem *const item = CurrentItem();
    if (type == "ClipBoardCut" && Module().GetAsShown(QString(item->id), item->version, item->ResourceID(), item->StartTime()).IsEmpty())
        return;
    if (const Exchange document = Module().FillAppointmentRequest(item, type))
        TZVFrameData::CopyExchangeToClipboard(document);
}

void TfrmplannerOverView::ClipboardPaste()
{
    if (!CanPaste().value_or(false))
        return;
    Exchange document = TZVFrameData::GetExchangeFromClipboard();
    const bool own = ChildNumber(document, "SourceModuleID") == miPlanner, cut = document.Type() == "ClipBoardCut";
    if (own && cut) {
        // It moves as it is now, unless a colleague has moved it himself since it was cut, or given the time to another patient.
        TSPPlanItem stored;
        stored.id = document.Appointment().PrimaryAppointmentID();
        const Exchange now = Module().FillAppointmentRequest(&stored, document.Type());
        if (!now)
            return;
        if (const Recordset items = GetAppointment(stored.id).items;
            WhenAndWho(now) != WhenAndWho(document) && CreatorOf(items).userID != FrameData()->user.userID) {
            const AppointmentDetail shown = document.Appointment().AppointmentDetail().Items(0);
            return Module().TellChanged(items, DetailResourceKeys(shown).value(0), ChildTime(shown, "StartTime"));
        }
        document = now;
    }
    const bool fitted = PrepareAppointmentPaste(document, own);
    if (own && !fitted)
        return QApplication::beep();
    if (own) {
        if (!cut)
            for (const AppointmentDetail detail : document.Appointment().AppointmentDetail()) {
                detail.SetLinkID(DetailResourceKeys(detail).size() < 2 ? QString() : NewGuidText());
                detail.SetID({});
            }
        if (!Module().SaveTransferAppointments(document))
            return;
        Events().PostNewWithData(DocumentXMLText(document));
    } else {
        const bool isNew = document.Appointment().PrimaryAppointmentID().isEmpty();
        TZVModuleParamCmdExchange param;
        param.SetViewState(isNew ? vsNew : vsEdit);
        param.params.Add("EditType", "ePlannerItem");
        param.SetExchangeXML(document);
        ExecuteCommand(TZVOpenModuleCommand(miPlanner, isNew ? mcNew : mcEdit, param).GetText());
    }
    // What was cut moves once; further pastes make copies.
    if (cut) {
        document.SetType("ClipBoardCopy");
        document.Appointment().SetPrimaryAppointmentID({});
        TZVFrameData::CopyExchangeToClipboard(document);
    }
}

bool TfrmplannerOverView::PrepareAppointmentPaste(const Exchange &document, bool own) const
{
    const TSPPlannerResource column = *PasteColumn();
    const auto details = document.Appointment().AppointmentDetail();
    if (details.Count() == 0) {
        if (own)
            return false;
        details.Add();
    }
    const TZVUnit &unit = FrameData()->GetUnit(column.unitID);
    if (!unit)
        return false;
    const AppointmentDetail first = details.Items(0);
    const bool alone = DetailResourceKeys(first).size() < 2, allDay = ChildFlag(first, "AllDayEvent");
    // A day of the month has no hours: a visit keeps its own.
    const DateTime before = ChildTime(first, "StartTime");
    const DateTime start = !ShowsMonth() ? SelectedStart()
        : DateTime(MonthPlanner->FocusCellStart().ToQDate(), before.IsEmpty() ? DayPlanner->ActiveDayStart() : before.ToQTime());
    // The other participants have no column at another unit, and in the all-day band a visit would be booked at midnight.
    if (own && ((!alone && ChildNumber(document.Appointment().Unit(), "ID") != column.unitID.value)
                || (!allDay && !ShowsMonth() && DayPlanner->SelStart().y() == TSPBasePlanner::allDayRow)))
        return false;
    document.Appointment().Unit().SetID(unit.unitID.value);
    document.Appointment().Unit().SetName(unit.name);
    if (alone) {
        first.User().Clear();
        first.Resource().Clear();
        AddDetailResource(first, column.resourceID);
    }
    for (const AppointmentDetail detail : details) {
        const DateTime from = ChildTime(detail, "StartTime"), to = ChildTime(detail, "EndTime");
        DateTime begins = start, ends = start.AddMinutes(from.IsEmpty() || to.IsEmpty() ? MinutesOf(view_.timeScale) : DiffMinutes(to, from));
        if (const int wanted = ChildText(detail, "PreferredDuration").toInt(); wanted > 0)
            ends = std::min(start.AddMinutes(std::min(wanted, 24 * 60)), start.Day().AddDays(1));
        if (const TSPPlanItem *const block = own ? nullptr : source_->FindTemplateItemAt(column, start)) {
            detail.SetTypeCode(block->codeID);
            begins = SlotStartAt(block->StartTime(), block->SlotLength(), start);
            ends = begins.AddMinutes(block->SlotLength());
        }
        if (allDay)
            std::tie(begins, ends) = AllDayTimes(start);
        detail.SetStartTime(DateTimeToXML(begins));
        detail.SetEndTime(DateTimeToXML(ends));
        detail.SetArrived(false);
        detail.SetNotified(document.Type() != "ClipBoardCut" && Module().GetPlannerSettings().patNotifyByDefault);      // who is moved was told another time
    }
    return DetailResourceKeys(first).contains(column.resourceID);
}
