#include "modules/planner/templates/templateeditor.h"
#include "controls/fields/monthcalendar.h"
#include "controls/layout.h"
#include "controls/style.h"
#include "core/session/framedata.h"
#include "modules/planner/controls/dayplanner.h"
#include "modules/planner/controls/monthplanner.h"
#include "modules/planner/overview/resourceselect.h"
#include "modules/planner/settings/namelist.h"

namespace {
enum { pageTemplate, pagePreview };
constexpr int longestCycle = 28;
}

TframeTemplateEditor::TframeTemplateEditor(QWidget *parent)
    : QWidget(parent), Source(new TZVPlannerSource(this)), ListView1(new NameList(tr("Template cycles"))), WeekPlanner(new TSPDayPlanner),
      PlannerPopup(new QMenu(this)), selector_(new TFrmZvResourceSelect), PageControl1(new QTabWidget), monthPlanner_(new TSPMonthPlanner),
      dayPlanner_(new TSPDayPlanner)
{
    auto *const halves = new QSplitter;
    halves->setChildrenCollapsible(false);
    halves->addWidget(MakeCyclePanel());
    halves->addWidget(PageControl1);
    halves->setStretchFactor(1, 1);
    halves->setSizes({300, 700});
    PageControl1->setObjectName("PageControl1");
    PageControl1->addTab(MakeTemplatePage(), tr("Selected Template"));
    PageControl1->addTab(MakePreviewPage(), tr("Preview Month"));
    setLayout(ui::areas(halves));
    MakeTimeScaleMenu();
    for (TSPBasePlanner *const planner : std::initializer_list<TSPBasePlanner *>{WeekPlanner, monthPlanner_, dayPlanner_})
        planner->allowItemEdit = false;
    on(PageControl1, &QTabWidget::currentChanged, this, &TframeTemplateEditor::RefreshViews);
}

QWidget *TframeTemplateEditor::MakeCyclePanel()
{
    using namespace ui;
    QPushButton *const btnNewPeriod = button("btnNewPeriod", tr("New"));
    btnPerDelete = button("btnPerDelete", tr("Delete"));
    const auto arrow = [](const char *name, const char *icon, const QString &hint) {
        auto *const button = new QPushButton(Icon(icon), {});
        button->setObjectName(name);
        button->setToolTip(hint);
        button->setAccessibleName(hint);
        button->setFixedWidth(32);
        return button;
    };
    BBtnMoveUp = arrow("BBtnMoveUp", "up", tr("Move up"));
    BBtnMoveDown = arrow("BBtnMoveDown", "down", tr("Move down"));
    CalPeriodStartDate = MakeField<TZVDropDownMonthCalendar>("CalPeriodStartDate");
    CalPeriodEndDate = MakeField<TZVDropDownMonthCalendar>("CalPeriodEndDate");
    for (TZVDropDownMonthCalendar *const field : {CalPeriodStartDate, CalPeriodEndDate}) {
        field->SetAllowEmpty(false);
        field->SetDate(Today().AddDays(1 - Today().ToQDate().dayOfWeek()));
        field->GetCalendar()->SetWeekNumbers(true);
        on(field, &QLineEdit::editingFinished, this, &TframeTemplateEditor::ShowCycle);
    }
    cxEditPerLength = MakeField<QSpinBox>("cxEditPerLength");
    cxEditPerLength->setRange(1, longestCycle);
    cxEditPerLength->setKeyboardTracking(false);
    pnlPeriodProp = new QWidget;
    pnlPeriodProp->setLayout(form(line(tr("Period start date:"), CalPeriodStartDate), line(tr("Period end date:"), CalPeriodEndDate),
                                  line(tr("Cyclical length (days):"), cxEditPerLength)));
    pnlPeriodProp->layout()->setContentsMargins(0, 0, 0, 0);
    GroupBox1 = group({}, row(btnNewPeriod, btnPerDelete, BBtnMoveUp, BBtnMoveDown), ListView1, pnlPeriodProp);
    GroupBox1->setObjectName("GroupBox1");
    auto *const panel = new QWidget;
    panel->setLayout(column(GroupBox1, group(tr("Resources"), selector_)));

    on(btnNewPeriod, &QPushButton::clicked, this, &TframeTemplateEditor::NewCycle);
    on(btnPerDelete, &QPushButton::clicked, this, &TframeTemplateEditor::DeleteCycle);
    on(BBtnMoveUp, &QPushButton::clicked, this, [this] { MoveCycle(-1); });
    on(BBtnMoveDown, &QPushButton::clicked, this, [this] { MoveCycle(1); });
    on(ListView1, &QListWidget::itemSelectionChanged, this, &TframeTemplateEditor::SelectCycle);
    on(ListView1, &QListWidget::itemChanged, this, [this](QListWidgetItem *item) {
        if (TzvTemplatePeriod *const cycle = CycleAt(ListView1->row(item)); cycle && std::exchange(cycle->name, item->text()) != item->text())
            Modified();
    });
    on(CalPeriodStartDate, &TZVDropDownMonthCalendar::EditValueChanged, this, &TframeTemplateEditor::SetStartDate);
    on(CalPeriodEndDate, &TZVDropDownMonthCalendar::EditValueChanged, this, [this] {
        if (cycle_ && !CalPeriodEndDate->IsDateEmpty() && CalPeriodEndDate->GetDate() != cycle_->ToDate().Day())
            Edit([this] { cycle_->SetToDate(std::max(CalPeriodEndDate->GetDate(), cycle_->FromDate().Day().AddDays(cycle_->NumDays() - 1))); });
    });
    on(cxEditPerLength, &QSpinBox::valueChanged, this, [this](int days) { Edit([&] { cycle_->SetNumDays(days); }); });
    return panel;
}

void TframeTemplateEditor::Init(const TzvUnitsCache *units)
{
    units_ = units;
    selector_->multiSelect = false;
    selector_->selectOnClick = true;
    selector_->selectedUnitID = FrameData()->unitID;
    selector_->findChild<QWidget *>("pnlSelected")->hide();     // the heading of the cycles tells who is chosen
    selector_->OnFillUnits = [this](QComboBox *combo) {
        combo->clear();
        for (const TzvUnitCache &unit : units_->Units())
            if (!unit.Resources().isEmpty())
                combo->addItem(unit.name, unit.unitID.value);
    };
    selector_->OnUnitSelected = [this](TFrmZvResourceSelect *) { UnitChanged(); };
    on(selector_, &TFrmZvResourceSelect::OnResourceSelected, this, &TframeTemplateEditor::SelectResource);
    LoadSlotCodes();
    WeekPlanner->SetSource(Source);
    ShowMonth(Today().ToQDate());
    SelectResource(nullptr);
    selector_->Start();
}

void TframeTemplateEditor::Modified()
{
    modified_ = true;
    emit OnChange();
}

void TframeTemplateEditor::Edit(const std::function<void()> &change)
{
    if (updating_ || !cycle_)
        return;
    {
        const auto updating = Updating();
        const TSPCustomSource::Update update(Source);
        change();
    }
    ShowCycle();
    Modified();
}

TSPPlannerResource TframeTemplateEditor::Column() const
{
    return {.unitID = resource_->unitID, .resourceID = resource_->id, .resourceType = resource_->ResourceType(),
            .name = FrameData()->GetUnit(resource_->unitID).name + " : " + resource_->name};
}

void TframeTemplateEditor::UnitChanged()
{
    SelectResource(nullptr);
    selector_->ClearAll();
    selector_->ClearAvailable();
    if (const TzvUnitCache *const unit = units_->FindUnit(selector_->selectedUnitID))
        for (const TzvPlannerResource &resource : unit->Resources())
            selector_->AddAvailableResource(&resource);
}

void TframeTemplateEditor::SelectResource(const TzvPlannerResource *resource)
{
    if (resource && resource == resource_)
        return;
    SettleChanges();
    resource_ = resource;
    GroupBox1->setTitle(resource ? tr("Template cycles for %1 ").arg(resource->name) : QString(" "));
    ListView1->clear();
    WeekPlanner->SetResources(resource ? QList{Column()} : QList<TSPPlannerResource>());
    if (resource)
        Source->LoadTemplatePeriods(Column(), true);
    FillCycleList();
    RefreshViews();
}

void TframeTemplateEditor::SettleChanges()
{
    ListView1->CommitName();
    if (!resource_ || !modified_)
        return;
    // When saving fails the changes are still here, and so is their owner.
    auto stay = qScopeGuard([this] { selector_->SelectResource(resource_); });
    if (MessageDlgDefault(tr("You have changed the templates for %1, do you want to save?").arg(resource_->name), mtConfirmation, mbYes | mbNo) == mrYes)
        SaveResourceTemplates();
    else
        Source->LoadTemplatePeriods(Column(), true);
    stay.dismiss();
    modified_ = false;
    emit OnChangesHandled();
}

void TframeTemplateEditor::SaveTemplates()
{
    ListView1->CommitName();
    cxEditPerLength->interpretText();
    PageControl1->setCurrentIndex(pageTemplate);
    if (resource_)
        SaveResourceTemplates();
}

void TframeTemplateEditor::SaveResourceTemplates()
{
    Source->SaveTemplatePeriods(resource_->unitID, resource_->id);
    modified_ = false;
    emit OnTemplatesSaved();
    Source->LoadTemplatePeriods(Column(), true);
    FillCycleList();
}

TzvTemplatePeriod *TframeTemplateEditor::CycleAt(int index) const
{
    const QListWidgetItem *const item = ListView1->item(index);
    return item ? item->data(Qt::UserRole).value<QPointer<TzvTemplatePeriod>>().data() : nullptr;
}

void TframeTemplateEditor::FillCycleList(const TzvTemplatePeriod *select)
{
    {
        const QSignalBlocker quiet(ListView1);
        const TSPCustomSource::Update update(Source);
        ListView1->clear();
        Source->SortTemplatePeriods();
        for (TzvTemplatePeriod *const cycle : QList(Source->TemplatePeriods())) {
            if (!resource_ || cycle->Deleted() || !cycle->Is(resource_->unitID, resource_->id))
                continue;
            cycle->SetSortOrder(cycle->oneDayOverride ? 0 : ListView1->count() + 1);
            if (cycle->oneDayOverride)
                continue;
            QListWidgetItem *const item = ListView1->AddName(cycle->name);
            item->setData(Qt::UserRole, QVariant::fromValue(QPointer(cycle)));
            if (cycle == select)
                ListView1->setCurrentItem(item);
        }
    }
    SelectCycle();
}

void TframeTemplateEditor::SelectCycle()
{
    TzvTemplatePeriod *const chosen = CycleAt(ListView1->row(ListView1->selectedItems().value(0)));
    if (chosen != cycle_) {
        const auto updating = Updating();
        const TSPCustomSource::Update update(Source);
        if (cycle_)
            cycle_->SetShown(false);
        if ((cycle_ = chosen))
            cycle_->Activate();
        slot_.clear();
        WeekPlanner->ClearSelectedItems();
        WeekPlanner->ClearCellSelection();
    }
    for (QWidget *const widget : std::initializer_list<QWidget *>{pnlPeriodProp, WeekPlanner, btnPerDelete, BBtnMoveUp, BBtnMoveDown})
        widget->setEnabled(cycle_);
    btnSlotCreate->setEnabled(false);
    ShowCycle();
}

void TframeTemplateEditor::ShowCycle()
{
    if (cycle_) {
        const auto updating = Updating();
        // What is being typed is left alone: half a date is a date too.
        for (const auto &[field, date] : {std::pair{CalPeriodStartDate, cycle_->FromDate()}, {CalPeriodEndDate, cycle_->ToDate()}})
            if (!field->hasFocus() || !field->isModified())
                field->SetDate(date.Day());
        cxEditPerLength->setMaximum(std::max(longestCycle, cycle_->NumDays()));
        cxEditPerLength->setValue(cycle_->NumDays());
        cxSpinEdit1->setMaximum(cycle_->NumDays());
        if (WeekPlanner->DayCount() != cycle_->NumDays())
            WeekPlanner->SetDayCount(cycle_->NumDays());
        if (WeekPlanner->Date() != cycle_->FromDate().Day())
            WeekPlanner->SetDate(cycle_->FromDate().Day());
    }
    ShowSlot();
}

void TframeTemplateEditor::SetStartDate()
{
    if (!cycle_ || CalPeriodStartDate->IsDateEmpty() || CalPeriodStartDate->GetDate() == cycle_->FromDate().Day())
        return;
    Edit([this] {
        const double shift = CalPeriodStartDate->GetDate() - cycle_->FromDate().Day();
        cycle_->SetFromDate(CalPeriodStartDate->GetDate());
        for (TSPPlanItem *const slot : cycle_->Items())
            slot->MoveBy(shift);
    });
}

void TframeTemplateEditor::NewCycle()
{
    if (!resource_)
        return;
    TzvTemplatePeriod *const cycle = Source->AddTemplatePeriod(resource_->unitID, resource_->id);
    cycle->name = tr("New template cycle");
    cycle->SetSortOrder(ListView1->count() + 1);
    cycle->SetFromDate(WeekPlanner->Date().Day());
    cycle->SetToDate(cycle->FromDate().AddDays(cycle->NumDays() - 1));
    FillCycleList(cycle);
    ListView1->setFocus();
}

void TframeTemplateEditor::DeleteCycle()
{
    const int index = ListView1->currentRow();
    if (!cycle_)
        return;
    Source->DeleteTemplatePeriod(cycle_);
    FillCycleList(CycleAt(index + 1) ? CycleAt(index + 1) : CycleAt(index - 1));
    Modified();
}

void TframeTemplateEditor::MoveCycle(int step)
{
    TzvTemplatePeriod *const other = CycleAt(ListView1->currentRow() + step);
    if (!cycle_ || !other)
        return;
    const int order = other->SortOrder();
    other->SetSortOrder(cycle_->SortOrder());
    cycle_->SetSortOrder(order);
    FillCycleList(cycle_);
    Modified();
}

TzvTemplatePeriod *TframeTemplateEditor::GetFocusedCycle() const
{
    return ListView1->isEnabled() && focusWidget() == ListView1 ? cycle_.data() : nullptr;
}

void TframeTemplateEditor::PasteCycle(const TzvTemplatePeriod *cycle)
{
    if (!resource_)
        return;
    {
        const TSPCustomSource::Update update(Source);
        TzvTemplatePeriod *const copy = Source->AddTemplatePeriod(resource_->unitID, resource_->id);
        copy->Assign(*cycle);
        copy->unitID = resource_->unitID;
        for (TSPPlanItem *const slot : copy->Items()) {
            slot->SetUnitID(resource_->unitID);
            slot->SetResourceID(resource_->id);
            slot->SaveState();
        }
        copy->SetSortOrder(ListView1->count() + 1);
    }
    FillCycleList(cycle_);
    Modified();
}

QWidget *TframeTemplateEditor::MakePreviewPage()
{
    QPushButton *const btnPrev = ui::button("btnPrev", "<"), *const btnNext = ui::button("btnNext", ">");
    ComboBox1 = ui::MakeField<QComboBox>("ComboBox1", {}, ui::Wide::LongChoice);
    monthPlanner_->setObjectName("MonthPlanner");
    monthPlanner_->SetDisplayMode(dmTemplates);
    monthPlanner_->SetWeekNumberWidth(30);       // wider, and the days have no room for the times
    dayPlanner_->SetShowMode(smTemplate);
    auto *const halves = new QSplitter;
    halves->addWidget(dayPlanner_);
    halves->addWidget(monthPlanner_);
    halves->setSizes({200, 500});
    halves->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    auto *const page = new QWidget;
    page->setLayout(ui::column(ui::row(btnPrev, ComboBox1, btnNext, ui::stretch()), halves));
    on(btnPrev, &QPushButton::clicked, this, [this] { ShowMonth(ComboBox1->currentData().toDate().addMonths(-1)); });
    on(btnNext, &QPushButton::clicked, this, [this] { ShowMonth(ComboBox1->currentData().toDate().addMonths(1)); });
    on(ComboBox1, &QComboBox::activated, this, [this] { ShowMonth(ComboBox1->currentData().toDate()); });
    on(monthPlanner_, &TSPBasePlanner::OnSelectionChanged, this, [this] {
        if (const DateTime day = monthPlanner_->FocusCellStart(); !day.IsEmpty())
            dayPlanner_->SetDate(day);
    });
    return page;
}

void TframeTemplateEditor::ShowMonth(QDate month)
{
    constexpr int before = 5, after = 6;
    const QDate first(month.year(), month.month(), 1);
    ComboBox1->clear();
    for (int i = -before; i <= after; ++i)
        ComboBox1->addItem(QLocale().toString(first.addMonths(i), "MMMM yyyy"), first.addMonths(i));
    ComboBox1->setCurrentIndex(before);
    monthPlanner_->SetDate(first);
    dayPlanner_->SetDate(first);
}

// The preview is attached only while it is shown: it would lay out six weeks at each change of a slot.
void TframeTemplateEditor::RefreshViews()
{
    const bool previews = resource_ && PageControl1->currentIndex() == pagePreview;
    GroupBox1->setEnabled(resource_ && !previews);
    for (TSPBasePlanner *const planner : std::initializer_list<TSPBasePlanner *>{monthPlanner_, dayPlanner_}) {
        planner->SetResources(previews ? QList{Column()} : QList<TSPPlannerResource>());
        planner->SetSource(previews ? Source : nullptr);
        if (previews)
            planner->RequestData();
    }
    if (previews)
        monthPlanner_->setFocus();
}

void TframeTemplateEditor::MakeTimeScaleMenu()
{
    QMenu *const menu = PlannerPopup->addMenu(tr("Time scale"));
    menu->setObjectName("resolution");
    const auto add = [&](const QString &name, const QString &caption, int digit, std::function<int()> scale) {
        QAction *const action = menu->addAction(caption);
        action->setObjectName(name);
        action->setShortcut(QKeyCombination(Qt::ShiftModifier, Qt::Key(Qt::Key_0 + digit)));
        action->setShortcutContext(Qt::WidgetWithChildrenShortcut);
        PageControl1->addAction(action);
        on(action, &QAction::triggered, this, [this, scale] { SetTimeScale(TSPTimeScale(std::clamp<int>(scale(), ts5Minutes, ts1Hour))); });
        return action;
    };
    for (int scale = ts5Minutes; scale <= ts30Minutes; ++scale) {
        const int minutes = MinutesOf(TSPTimeScale(scale));
        scales_ << add(QString("actSetDayRes%1min").arg(minutes), tr("%1 min").arg(minutes), scale + 1, [scale] { return scale; });
        scales_.last()->setCheckable(true);
    }
    add("actSetDayResDEC", tr("dec"), 7, [this] { return WeekPlanner->TimeScale() - 1; });
    add("actSetDayResINC", tr("inc"), 8, [this] { return WeekPlanner->TimeScale() + 1; });
}

void TframeTemplateEditor::SetTimeScale(TSPTimeScale scale)
{
    for (int i = 0; i < scales_.size(); ++i)
        scales_[i]->setChecked(i == scale);
    for (TSPDayPlanner *const planner : {WeekPlanner, dayPlanner_}) {
        planner->SetTimeScale(scale);
        planner->ScrollToActiveStart();
    }
}

#include "moc_templateeditor.cpp"
