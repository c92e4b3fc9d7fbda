#include "modules/planner/overview/planneroverview.h"
#include "controls/fields/monthcalendar.h"
#include "controls/previewslide.h"
#include "controls/richtext/richpreview.h"
#include "modules/planner/data/plannercalls.h"
#include "modules/planner/overview/resourceselect.h"
#include "modules/planner/overview/smalldialogs.h"

namespace {
constexpr char previewSetting[] = "Planner_OverviewPreView", viewParameter[] = "StoredViewName";

DateTime MondayOf(DateTime day) { return day.Day().AddDays(1 - day.ToQDate().dayOfWeek()); }
}

TSPBasePlanner *TfrmplannerOverView::CurrentPlanner() const
{
    return ShowsMonth() ? static_cast<TSPBasePlanner *>(MonthPlanner) : DayPlanner;
}

TSPBasePlanner *TfrmplannerOverView::ItemPlanner() const
{
    return ShowsMonth() && OneDayPlanner->SelectedCount() > 0 ? OneDayPlanner : CurrentPlanner();
}

void TfrmplannerOverView::InitFrame()
{
    TZVSlideFrame::InitFrame();
    SetMessageFlags(hfOthersUpdated | hfOthersNew | hfOthersDeleted | hfAnyParty | hfNotCaseBookModules);
    Events().SetOnReceiveString([this](TModuleID, const QString &) { Refresh(); });
    source_ = Module().GetPlannerSource();
    if (!source_->IsShown())            // what an earlier book has read is old, on all its days
        source_->ClearItems();
    DayPlanner->SetSource(source_);
    MonthPlanner->SetSource(source_);
    OneDayPlanner->SetSource(source_);
    // After the planners have heard of it: a reload makes the selected appointment anew, unless a colleague has given its time to somebody else.
    on(source_, &TSPCustomSource::OnChange, this, [this] {
        if (!selected_ && !selectedKey_.isEmpty()) {
            const TSPPlanItem *const item = source_->FindItemByID(selectedKey_);
            if (!item || item->title != selectedTitle_ || !selectedIn_->SelectItemByID(selectedKey_))
                selectedKey_.clear();
        }
        UpdateButtons();
        PreViewTimer.start(0);
    });
    on(&Module(), &TZVplannerData::OnViewRenamed, this, [this](const QString &formerName, const QString &name) {
        if (view_.name != formerName)
            return;
        view_.name = name;
        SetViewName(name);
        ShowViewChoices();
    });
    ApplySettings();

    const QString name = TZVModuleParamCommand(GetCommandParams()).params.GetValue(viewParameter);
    if (const auto stored = name == TZVplannerData::temporaryViewName ? *Module().TemporaryView() : Module().FindStoredView(name))
        view_ = *stored;
    else
        Module().InitOwnPlannerView(&view_);
    resourceSelect_->selectedUnitID = FrameData()->unitID;
    resourceSelect_->Start();
    ApplyView();
}

void TfrmplannerOverView::ApplySettings()
{
    const TZVPlannerSettings settings = Module().GetPlannerSettings();
    DayPlanner->SetActiveDayStart(settings.WorkDayStart());
    DayPlanner->SetActiveDayEnd(std::max(settings.WorkDayStart(), settings.WorkDayEnd()));
    DayPlanner->SetOtherUnitShowGrayed(settings.appOtherUnitShowGrayed);
}

void TfrmplannerOverView::LoadLocalSettings(TRegItem *settings)
{
    TZVSlideFrame::LoadLocalSettings(settings);
    ZVPreViewSlide1->LoadState(settings, previewSetting);
}

void TfrmplannerOverView::SaveLocalSettings(TRegItem *settings)
{
    TZVSlideFrame::SaveLocalSettings(settings);
    ZVPreViewSlide1->SaveState(settings, previewSetting);
}

void TfrmplannerOverView::SaveUserSettings(TRegItem *settings)
{
    TZVSlideFrame::SaveUserSettings(settings);
    if (view_.plannerType != ptFreeSlots)
        Module().WriteView(view_, TZVCustomSettings(settings, "DefaultView"));
}

bool TfrmplannerOverView::MatchesCommand(const TZVModuleParamCommand &command)
{
    const QString name = command.params.GetValue(viewParameter);
    if (name.isEmpty())
        return command.params.GetValue("OverViewType").isEmpty() && view_.name == TZVplannerData::tr("My planner");
    // All temporary views have one name, but not the same columns.
    return view_.name == name && (name != TZVplannerData::temporaryViewName || view_.resources == Module().TemporaryView()->resources);
}

// Views

void TfrmplannerOverView::ApplyView()
{
    const Busy busy(this);
    if (!RadioGroup1->button(view_.plannerType))
        view_.plannerType = ptDays;
    if (view_.groupBy != grDate)
        view_.groupBy = grResource;
    view_.timeScale = std::clamp(view_.timeScale, ts5Minutes, ts1Hour);
    QList<TSPPlannerResource> columns;
    resourceSelect_->ClearAll();
    for (const auto &[unit, key] : std::as_const(view_.resources))
        if (const TzvPlannerResource *resource = Module().GetUnitsCache()->FindResource(unit, key)) {
            Module().AssignPlannerResource(&columns.emplace_back(), resource);
            resourceSelect_->SelectResource(resource);
        }

    // Without columns a planner asks the server for nothing, while it is being set up and while it is hidden.
    for (TSPBasePlanner *planner : std::initializer_list<TSPBasePlanner *>{DayPlanner, MonthPlanner, OneDayPlanner}) {
        planner->ClearSelectedItems();
        planner->ClearCellSelection();
        planner->SetResources({});
    }
    const DateTime day = ZVDropDownMonthCalendar1->IsDateEmpty() ? DayPlanner->Date() : ZVDropDownMonthCalendar1->GetDate();
    if (ShowsMonth()) {
        MonthPlanner->SetDisplayMode(view_.plannerType == ptMonth ? dmAppointments : dmFreeSlots);
        MonthPlanner->SetDate(day);
        OneDayPlanner->SetFitRows(view_.timeScaleAuto);
        OneDayPlanner->SetTimeScale(view_.timeScale);
    } else {
        const bool days = view_.plannerType == ptDays;
        DayPlanner->SetViewMode(vmDays);
        DayPlanner->SetDate(days ? day : MondayOf(day));
        DayPlanner->SetDayCount(view_.dayCount >= 1 && view_.dayCount <= 14 ? view_.dayCount : 1);
        DayPlanner->SetViewMode(days ? vmDays : view_.plannerType == ptWeek ? vmWeek : vmWorkWeek);
        DayPlanner->SetGroupBy(view_.groupBy);
        DayPlanner->SetTimeScale(view_.timeScale);
        view_.dayCount = DayPlanner->DayCount();
        view_.timeScaleAuto = false;
    }
    TSPBasePlanner *const planner = CurrentPlanner();
    planner->SetResources(columns);
    planner->SetActive(!columns.isEmpty());
    pnlPlanner->setCurrentWidget(planner);
    setFocusProxy(planner);
    ShowViewChoices();
    if (ShowsMonth())
        ShowDate(day);
    Refresh();
}

void TfrmplannerOverView::SetViewType(PlannerType type)
{
    view_.plannerType = type;
    view_.dayCount = ShowsMonth() ? -1 : cxteDayCount->value();
    if (ShowsMonth()) {
        view_.groupBy = grResource;
        view_.timeScaleAuto = true;
    } else {
        view_.timeScale = TSPTimeScale(std::max(0, cxteTimeScale->currentIndex()));
    }
    MarkUserView();
    ApplyView();
}

void TfrmplannerOverView::SetViewDayCount(int count)
{
    // Five and seven days are what the weeks have anyway.
    if ((count == 5 || count == 7) && view_.plannerType != ptDays) {
        QApplication::beep();
    } else {
        view_.plannerType = ptDays;
        view_.dayCount = count;
    }
    MarkUserView();
    ApplyView();
}

void TfrmplannerOverView::SetViewTimeScale(int scale)
{
    view_.timeScale = TSPTimeScale(std::clamp<int>(scale, ts5Minutes, ts1Hour));
    view_.timeScaleAuto = false;
    if (ShowsMonth()) {
        OneDayPlanner->SetFitRows(false);
        OneDayPlanner->SetTimeScale(view_.timeScale);
    } else {
        DayPlanner->SetTimeScale(view_.timeScale);
    }
    ShowViewChoices();
}

void TfrmplannerOverView::MarkUserView()
{
    view_.name = tr("User view");
    ShowViewChoices();
}

void TfrmplannerOverView::ResourcesChanged()
{
    // The list that the user is working in stays as it is.
    QList<TSPPlannerResource> columns;
    for (const TzvPlannerResource *resource : resourceSelect_->SelectedResources())
        Module().AssignPlannerResource(&columns.emplace_back(), resource);
    TSPBasePlanner *const planner = CurrentPlanner();
    planner->ClearCellSelection();
    planner->SetGroupBy(ShowsMonth() ? grResource : view_.groupBy);
    planner->SetResources(columns);
    planner->SetActive(!columns.isEmpty());
    MarkUserView();
    Refresh();
}

// So that the container opens this view when it opens the frame again.
void TfrmplannerOverView::SetViewName(const QString &name)
{
    TZVOpenModuleCommand command(commandText);
    if (!command.param.params.Has(viewParameter))
        return;
    command.param.params.SetValue(viewParameter, name);
    commandText = command.GetText();
}

void TfrmplannerOverView::ChooseStoredView()
{
    const auto stored = Module().FindStoredView(ZVComboBox1->currentText());
    if (ZVComboBox1->currentData().toBool()) {
        Module().InitOwnPlannerView(&view_);
        SetViewName({});
    } else if (stored) {
        view_ = *stored;
        SetViewName(view_.name);
    }
    ApplyView();
}

void TfrmplannerOverView::SaveView()
{
    RefreshUserSettings();              // the dialog asks before it overwrites a view, also one from another desk
    TSaveNamedPlannerViewDlg dialog(this);
    for (const TzvStoredPlannerView &view : Module().GetStoredViews())
        dialog.AddName(view.name);
    if (dialog.ShowModal() != mrOk)
        return;
    TzvStoredPlannerView stored = Module().FindStoredView(dialog.GetName(), Qt::CaseInsensitive).value_or(TzvStoredPlannerView());
    stored.Assign(CurrentPlanner());
    stored.name = dialog.GetName();
    stored.timeScale = view_.timeScale;
    stored.timeScaleAuto = view_.timeScaleAuto;
    Module().SaveStoredView(stored);
    view_ = stored;
    SetViewName(view_.name);
    Module().RebuildStoredViewMenu();
    ShowViewChoices();
}

// Navigation

void TfrmplannerOverView::SetCalendar(DateTime date)
{
    const Busy busy(this);
    if (ZVDropDownMonthCalendar1->IsDateEmpty() || ZVDropDownMonthCalendar1->GetDate() != date)
        ZVDropDownMonthCalendar1->SetDate(date);
}

void TfrmplannerOverView::ShowDate(DateTime date)
{
    const Busy busy(this);
    SetCalendar(date);
    // No button may act on an appointment that is out of sight.
    const auto deselect = qScopeGuard([this] {
        if (TSPBasePlanner *const planner = ItemPlanner(); !planner->FindDisplayItem(CurrentItem(), -1, TSPBasePlanner::noRow))
            planner->ClearSelectedItems();
        UpdateButtons();
    });
    if (!ShowsMonth())
        return DayPlanner->SetDate(view_.plannerType == ptDays ? date : MondayOf(date));
    MonthPlanner->SetDate(date);
    const int day = qRound(date.Day() - MonthPlanner->ShownDays().start);
    MonthPlanner->FocusCell((MonthPlanner->FocusCellResource() ? MonthPlanner->FocusCol() / 7 * 7 : 0) + day % 7, day / 7);
}

void TfrmplannerOverView::MovePeriod(int way)
{
    if (ShowsMonth())
        ShowDate(QDate(MonthPlanner->Year(), MonthPlanner->Month(), 1).addMonths(way));
    else
        ShowDate(DayPlanner->Date().AddDays(way * (view_.plannerType == ptDays ? view_.dayCount : 7)));
}

void TfrmplannerOverView::MoveDay(int way)
{
    const DateTime day = DayPlanner->Date().AddDays(way);
    if (view_.plannerType != ptDays)
        SetViewType(ptDays);
    ShowDate(day);
}

bool TfrmplannerOverView::DayPlannerWheel(QWheelEvent *event)
{
    if (!(event->modifiers() & (Qt::ControlModifier | Qt::AltModifier)))
        return false;
    wheelRest_ += event->angleDelta().x() + event->angleDelta().y();        // with Alt the wheel comes sideways
    const int up = wheelRest_ / QWheelEvent::DefaultDeltasPerStep;
    wheelRest_ %= QWheelEvent::DefaultDeltasPerStep;
    if (up && event->modifiers() & Qt::ControlModifier)
        SetViewTimeScale(view_.timeScale - up);
    else if (up)
        MoveDay(up);
    return true;
}

// Messages

void TfrmplannerOverView::Refresh()
{
    if (!source_)
        return;
    const WaitCursor wait;
    UpdatePreview();
    TSPBasePlanner *const planner = CurrentPlanner();
    const auto [first, last] = planner->ShownDays();
    {
        const TSPCustomSource::Update update(source_);
        for (const TSPPlannerResource &resource : QList(planner->Resources())) {
            source_->LoadTemplatePeriods(resource, true);       // or patients are booked into the leave that a colleague has entered
            source_->RefreshResource(resource.resourceID, first, last);
        }
        planner->RequestData();
    }
    if (const TSPPlanItem *item = planner->SelectedItem(); item && !planner->FindDisplayItem(item, -1, TSPBasePlanner::noRow))
        planner->ClearSelectedItems();
}

void TfrmplannerOverView::RowsChanged(TModuleID sender)
{
    if (sender == miPlanner || sender == miCardReader || sender == miGroups)
        Refresh();
}

// The server answers again, or it is morning: whoever comes then must not take yesterday's patients for today's, nor book into yesterday.
void TfrmplannerOverView::UpdateAllDataRows()
{
    const DateTime before = std::exchange(today_, Today());
    const auto isShown = [days = CurrentPlanner()->ShownDays()](DateTime day) { return days.start <= day && day <= days.end; };
    if (before != today_ && (ZVDropDownMonthCalendar1->GetDate() == before || (isShown(before) && !isShown(today_))))
        ShowDate(today_);
    if (!CurrentPlanner()->IsRead())
        Refresh();
}

void TfrmplannerOverView::ReloadTemplates()
{
    const WaitCursor wait;
    const TSPCustomSource::Update update(source_);
    for (const TSPPlannerResource &resource : QList(CurrentPlanner()->Resources()))
        source_->LoadTemplatePeriods(resource, true);
    CurrentPlanner()->RequestData();
    OneDayPlanner->RequestData();
}

void TfrmplannerOverView::PrivateUpdate(int code)
{
    if (!source_ || (code != templatesChanged && code != settingsChanged))
        return;
    if (code == templatesChanged) {
        ReloadTemplates();
        if (view_.plannerType != ptFreeSlots)
            return;
    } else {
        ApplySettings();
        if (!ShowsMonth() && TZVModuleParamCommand(GetCommandParams()).params.GetValue(viewParameter).isEmpty())
            SetViewTimeScale(Module().GetPlannerSettings().TimeScale());
        ShowViewChoices();
    }
    Refresh();
}

// Selection and preview

void TfrmplannerOverView::SelectionChanged(TSPBasePlanner *planner)
{
    if (TSPPlanItem *const item = planner->SelectedItem()) {
        if (selectedIn_ && selectedIn_ != planner)
            selectedIn_->ClearSelectedItems();
        selected_ = item;
        selectedIn_ = planner;
        selectedKey_ = IsPlannerID(item->id) ? item->id : QString();
        selectedTitle_ = item->title;
    } else if (selected_ && selectedIn_ == planner) {
        // It is still there, so the user has left it.
        selected_ = nullptr;
        selectedKey_.clear();
    }
    if (planner == MonthPlanner && ShowsMonth() && MonthPlanner->HasCellSelection() && MonthPlanner->FocusCellResource())
        SetCalendar(MonthPlanner->FocusCellStart());
    UpdateButtons();
    PreViewTimer.start(0);
}

void TfrmplannerOverView::SelectByID(const QString &id)
{
    ItemPlanner()->ClearSelectedItems();
    CurrentPlanner()->SelectItemByID(id);
}

void TfrmplannerOverView::TogglePreView()
{
    ZVPreViewSlide1->PreViewButton->SetMiniMized(!ZVPreViewSlide1->PreViewButton->GetMiniMized());
}

void TfrmplannerOverView::UpdatePreview()
{
    previewed_.reset();
    PreViewTimer.start(0);
}

void TfrmplannerOverView::ShowPreview()
{
    const bool open = source_ && !ZVPreViewSlide1->PreViewButton->GetMiniMized();
    const TSPPlannerResource *const resource = open && ShowsMonth() ? MonthPlanner->FocusCellResource() : nullptr;
    const TSPPlanItem *const item = open && !ShowsMonth() ? CurrentItem() : nullptr;
    const QString key = resource ? QString("%1|%2,%3").arg(MonthPlanner->FocusCellStart().Value()).arg(resource->unitID.value).arg(resource->resourceID)
        : item ? item->id + QString::number(item->Arrived() + 2 * item->Cancelled()) : QString();
    if (std::exchange(previewed_, key) == key)
        return;
    delete groupPage_;
    rich_->ClearPreview();
    previews_->setCurrentWidget(resource ? OneDayPlanner : richPage_);
    if (resource && OneDayPlanner->IndexOfResource(resource->unitID, resource->resourceID) < 0)
        OneDayPlanner->ClearCellSelection();            // a time that was chosen for another person
    OneDayPlanner->SetResources({});
    if (resource) {
        OneDayPlanner->SetDate(MonthPlanner->FocusCellStart());
        OneDayPlanner->SetResources({*resource});
        OneDayPlanner->RequestData();
    }
    if (!OneDayPlanner->FindDisplayItem(OneDayPlanner->SelectedItem(), 0, 0))
        OneDayPlanner->ClearSelectedItems();

    if (item && item->Kind() == pkGroupMeeting && GroupModule()) {
        TZVOpenModuleCommand command(miGroups, mcPreView);
        command.param.SetDataRowID(DataRowID(item->groupID));
        command.param.params.Add("Appoints", "True");
        if ((groupPage_ = GroupModule()->CreateModuleFrame(previews_, command))) {
            previews_->setCurrentIndex(previews_->addWidget(groupPage_));
            if (auto *const frame = qobject_cast<TZVFrame *>(groupPage_))
                frame->InitFrame();
        }
    } else if (item && IsPlannerID(item->id) && !item->IsFixed()) {
        Module().ShowAppointmentPreview(*rich_, QString(item->id), pmFocusIcons);
    }
}
