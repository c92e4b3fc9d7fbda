#include "modules/planner/overview/planneroverview.h"
#include "controls/dragobject.h"
#include "controls/fields/monthcalendar.h"
#include "controls/layout.h"
#include "controls/previewslide.h"
#include "controls/richtext/richpreview.h"
#include "core/session/party.h"
#include "modules/planner/data/plannercalls.h"
#include "modules/planner/overview/resourceselect.h"

namespace {
using Me = TfrmplannerOverView;

QString ScaleAction(int scale) { return QString("actSetDayRes%1min").arg(MinutesOf(TSPTimeScale(scale)), 2, 10, QChar('0')); }
QString ScaleCaption(int scale) { return Me::tr("%1 min").arg(MinutesOf(TSPTimeScale(scale))); }

struct ViewChoice {
    PlannerType type;
    const char *action;
    QString caption;
    Qt::Key key;
};

QList<ViewChoice> ViewChoices()
{
    return {{ptDays, "actSetPlannerDay", Me::tr("Day"), Qt::Key_D},
            {ptWorkWeek, "actSetPlannerWorkWeek", Me::tr("Mon - Fri"), Qt::Key_V},
            {ptWeek, "actSetPlannerWeek", Me::tr("Week"), Qt::Key_W},
            {ptMonth, "actSetPlannerMonth", Me::tr("Month"), Qt::Key_M},
            {ptFreeSlots, "actSetPlannerFreeSlots", Me::tr("Free slots"), Qt::Key_F}};
}
}

TfrmplannerOverView::TfrmplannerOverView(QWidget *parent)
    : OfModule(parent), DayPlanner(new TSPDayPlanner), MonthPlanner(new TSPMonthPlanner), OneDayPlanner(new TZVOneVerticalDayPlanner),
      pnlPlanner(new QStackedWidget), previews_(new QStackedWidget), rich_(new TfrmPreViewRich), richPage_(ScrollPreview(rich_)),
      PlannerPopup(new QMenu(this)), ZVDropDownMonthCalendar1(ui::MakeField<TZVDropDownMonthCalendar>("ZVDropDownMonthCalendar1")),
      ZVComboBox1(ui::MakeField<QComboBox>("ZVComboBox1")), cxteTimeScale(ui::MakeField<QComboBox>("cxteTimeScale", {}, ui::Wide::Code)),
      cxteDayCount(ui::MakeField<QSpinBox>("cxteDayCount")), RadioGroup1(new QButtonGroup(this)),
      resourceSelect_(new TFrmZvResourceSelect(nullptr, Qt::Vertical))
{
    setObjectName("frmplannerOverView");
    setWindowTitle(tr("Planner"));
    helpContext = 116001;
    SetCanPrint(true);
    SetCanRefresh(true);

    DayPlanner->SetOtherImageID(piOtherUnit);
    MonthPlanner->allowCellSelect = MonthPlanner->allowItemEdit = false;
    MonthPlanner->SetWeekNumberWidth(60);
    MonthPlanner->SetWeekLabel(tr("w") + ' ');
    pnlPlanner->addWidget(DayPlanner);
    pnlPlanner->addWidget(MonthPlanner);
    previews_->addWidget(richPage_);
    previews_->addWidget(OneDayPlanner);
    ZVPreViewSlide1 = new TZVPreViewSlide(previews_);
    ZVPreViewSlide1->setObjectName("ZVPreViewSlide1");
    PreViewTimer.setSingleShot(true);
    on(&PreViewTimer, &QTimer::timeout, this, &Me::ShowPreview);
    on(ZVPreViewSlide1, &TZVPreViewSlide::ChangeState, this, &Me::UpdatePreview);

    auto *const workSpace = new QWidget;
    SetWorkSpace(ui::toolBar({ui::action("btnAvbryt", tr("Close"), "close"), nullptr}), workSpace);
    BuildTools();
    BuildMenu();
    workSpace->setLayout(ui::areas(BuildNavigation(), pnlPlanner, ZVPreViewSlide1));
    BuildSlidePanel();
    ConnectPlanners();
    setFocusProxy(DayPlanner);
}

// The focus passes through the planners while the widgets are freed, when nothing is left here to hear of it.
TfrmplannerOverView::~TfrmplannerOverView()
{
    for (TSPBasePlanner *planner : findChildren<TSPBasePlanner *>())
        planner->disconnect(this);
}

void TfrmplannerOverView::BuildTools()
{
    on(Tool("btnAvbryt"), &QAction::triggered, this, &Me::CloseFrame);
    AddSettingsTool();
    AddTool("tbtnNew", tr("New"), "new", [this] { NewAppointment(); });
    AddTool("tbtnEdit", tr("Edit"), "edit", [this] { OpenAppointment(mcEdit); });
    AddTool("btnView", tr("&View"), "view", [this] { OpenAppointment(mcView); });
    AddTool("btnArrived", tr("Arrived"), "arrived", [this] { ToggleArrived(); });
    AddTool("btnCanceled", tr("Cancel appointment..."), "discontinue", [this] { CancelAppointment(); });
    AddTool("btnPrintAppointmentCard", tr("Appointment card"), "print", [this] { PrintCard(); })
        ->setToolTip(tr("Print a card to give the patient(s) as a reminder."));
    AddTool("tbtnViewMode", tr("Toggle grouping"), "swappanes", [this] {
        view_.groupBy = view_.groupBy == grDate ? grResource : grDate;
        DayPlanner->SetGroupBy(view_.groupBy);
    });
    AddTool("tbtnDelete", tr("Delete"), "delete", [this] { DeleteAppointment(); });
    AddTool("btnOpenCaseBook", tr("Open Casebook..."), "casebook",
            [this] { HandOver(Module().GetPlannerSettings().patArrivedOnOpenCaseBook, &TZVplannerData::OpenPatientJournal); });
    AddTool("btnMacroRun", tr("Macro"), "macro",
            [this] { HandOver(Module().GetPlannerSettings().patArrivedOnSendToModule, &TZVplannerData::RunAppointmentMacro); });
}

QAction *TfrmplannerOverView::AddAction(QMenu *menu, const QString &name, const QString &caption, const QKeySequence &key,
                                        std::function<void()> execute)
{
    auto *const action = new QAction(caption, this);
    action->setObjectName(name);
    action->setShortcut(key);
    action->setShortcutContext(Qt::WidgetWithChildrenShortcut);
    addAction(action);
    if (menu)
        menu->addAction(action);
    on(action, &QAction::triggered, this, [execute = std::move(execute)] { execute(); });
    return action;
}

void TfrmplannerOverView::BuildMenu()
{
    PlannerPopup->setObjectName("PlannerPopup");
    AddAction(PlannerPopup, "actPrev", tr("Prev"), Qt::ALT | Qt::Key_Left, [this] { MovePeriod(-1); })->setIconText("<<");
    AddAction(PlannerPopup, "actNext", tr("Next"), Qt::ALT | Qt::Key_Right, [this] { MovePeriod(1); })->setIconText(">>");
    AddAction(nullptr, "actPrevDay", "<", {}, [this] { MoveDay(-1); });
    AddAction(nullptr, "actNextDay", ">", {}, [this] { MoveDay(1); });
    AddAction(nullptr, "actSetToToday", tr("To&day"), {}, [this] { ShowDate(Today()); })->setIconText(tr("To&day"));

    QMenu *const views = PlannerPopup->addMenu(tr("View"));
    for (const ViewChoice &choice : ViewChoices())
        AddAction(views, choice.action, choice.type == ptWorkWeek ? tr("Mon-Fri") : choice.caption, Qt::CTRL | Qt::ALT | choice.key,
                  [this, type = choice.type] { SetViewType(type); })->setCheckable(true);

    QMenu *const days = PlannerPopup->addMenu(tr("Number of days"));
    days->menuAction()->setObjectName("mnuDayCount");
    int count = 0;
    for (const QString &caption : {tr("One"), tr("Two"), tr("Three"), tr("Four"), tr("Five")}) {
        ++count;
        AddAction(days, QString("actSetPlannerDays%1").arg(count), caption, Qt::CTRL | Qt::Key(Qt::Key_0 + count),
                  [this, count] { SetViewDayCount(count); })->setCheckable(true);
    }

    QMenu *const scales = PlannerPopup->addMenu(tr("Time scale"));
    scales->menuAction()->setObjectName("mnuTimeScale");
    const auto addScale = [&](const QString &name, const QString &caption, int key, std::function<void()> set) {
        return AddAction(scales, name, caption, Qt::SHIFT | Qt::Key(Qt::Key_0 + key), [this, set = std::move(set)] {
            set();
            MarkUserView();
        });
    };
    for (int scale = ts5Minutes; scale <= ts1Hour; ++scale)
        addScale(ScaleAction(scale), ScaleCaption(scale), scale + 1, [this, scale] { SetViewTimeScale(scale); })->setCheckable(true);
    addScale("actSetDayResINC", tr("inc"), 8, [this] { SetViewTimeScale(view_.timeScale + 1); });
    addScale("actSetDayResDEC", tr("dec"), 7, [this] { SetViewTimeScale(view_.timeScale - 1); });
    addScale("actSetDayResDynamic", tr("dynamic"), 9, [this] {
        OneDayPlanner->SetFitRows(view_.timeScaleAuto = true);
        view_.timeScale = OneDayPlanner->TimeScale();
    })->setCheckable(true);

    AddAction(PlannerPopup, "actSetTemplate", tr("Override Template ..."), {}, [this] { OverrideTemplate(); })
        ->setToolTip(tr("Change template for the current day"));
    AddAction(PlannerPopup, "actRemoveTemplate", tr("Remove Template Override"), {}, [this] { RemoveTemplateOverride(); })
        ->setToolTip(tr("Revert back to original template cycle, if any."));
    AddAction(PlannerPopup, "actCreateViewFromMultiApp", tr("Show in new view"), {}, [this] { ShowInNewView(); });
    AddAction(nullptr, "actPrintPlanners", tr("PrintPlanners"), {}, [this] { PrintPlanners(); });
}

QWidget *TfrmplannerOverView::BuildNavigation()
{
    const auto button = [this](const char *name, const char *action) {
        auto *const tool = new QToolButton;
        tool->setObjectName(name);
        tool->setDefaultAction(Tool(action));
        tool->setAutoRaise(true);
        return tool;
    };
    auto *const bar = new QWidget;
    bar->setObjectName("pnlPlannerNavigation");
    bar->setLayout(ui::row(button("btnPrev2", "actPrev"), button("btnPrev", "actPrevDay"), ui::stretch(), ZVDropDownMonthCalendar1,
                           button("btnSetToToday", "actSetToToday"), ui::stretch(), button("btnNext", "actNextDay"), button("btnNext2", "actNext")));
    bar->layout()->setContentsMargins(4, 2, 4, 2);
    bar->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    ZVDropDownMonthCalendar1->SetAllowEmpty(false);
    ZVDropDownMonthCalendar1->GetCalendar()->SetWeekNumbers(true);
    ZVDropDownMonthCalendar1->SetDate(Today());
    on(ZVDropDownMonthCalendar1, &TZVDropDownMonthCalendar::EditValueChanged, this, [this] {
        if (source_ && IsIdle() && !ZVDropDownMonthCalendar1->IsDateEmpty())
            ShowDate(ZVDropDownMonthCalendar1->GetDate());
    });
    return bar;
}

void TfrmplannerOverView::BuildSlidePanel()
{
    using namespace ui;
    QFormLayout *const types = form();
    for (const ViewChoice &choice : ViewChoices()) {
        auto *const radio = MakeField<QRadioButton>(QByteArray(choice.action).replace("actSetPlanner", "rdo"), choice.caption);
        RadioGroup1->addButton(radio, choice.type);
        AddRow(types, radio);
    }
    for (int scale = ts5Minutes; scale <= ts1Hour; ++scale)
        cxteTimeScale->addItem(ScaleCaption(scale));
    cxteDayCount->setRange(1, 7);
    QPushButton *const save = button("btnSavePlannerLayout", tr("Save..."));
    auto *const chooser = new QWidget;
    chooser->setLayout(row(ZVComboBox1, save));
    chooser->layout()->setContentsMargins({});
    for (QListWidget *list : resourceSelect_->findChildren<QListWidget *>())
        list->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Expanding);
    QGroupBox *const view = group(tr("View"), row(types, column(above(tr("# Days"), cxteDayCount), above(tr("Time scale"), cxteTimeScale), stretch())));
    view->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    QVBoxLayout *const panel = column(above(tr("Select saved plannerview"), chooser), view, resourceSelect_);
    panel->setStretchFactor(resourceSelect_, 1);
    ShowSlidePanel(panel);

    on(save, &QPushButton::clicked, this, &Me::SaveView);
    on(ZVComboBox1, &QComboBox::activated, this, &Me::ChooseStoredView);
    on(ZVSlidePanel, &TZVSlidePanel::SlideOut, this, &Me::ShowViewChoices);
    on(RadioGroup1, &QButtonGroup::idToggled, this, [this](int type, bool checked) {
        if (checked && IsIdle())
            SetViewType(PlannerType(type));
    });
    on(cxteDayCount, &QSpinBox::valueChanged, this, [this](int count) {
        if (IsIdle())
            SetViewDayCount(count);
    });
    on(cxteTimeScale, &QComboBox::activated, this, [this](int scale) {
        SetViewTimeScale(scale);
        MarkUserView();
    });
    resourceSelect_->OnFillUnits = &TZVplannerData::FillUnitCombo;
    resourceSelect_->OnUnitSelected = [](TFrmZvResourceSelect *select) {
        TZVplannerData::FillResourceSelect(select);
        // The patients of a colleague who has left, or of a room that is closed, are still to be booked anew.
        if (const TzvUnitCache *const unit = TZVplannerData::GetUnitsCache()->FindUnit(select->selectedUnitID))
            for (const TzvPlannerResource &resource : unit->Resources())
                if (resource.booked)
                    select->AddAvailableResource(&resource);
    };
    on(resourceSelect_, &TFrmZvResourceSelect::OnResourceSelected, this, [this](const TzvPlannerResource *resource) {
        view_.AddResource(resource->unitID, resource->id);
        ResourcesChanged();
    });
    on(resourceSelect_, &TFrmZvResourceSelect::OnResourceUnselected, this, [this](const TzvPlannerResource *resource) {
        view_.resources.removeAll(TzvStoredPlannerView::Resource{resource->unitID, resource->id});
        if (view_.resources.size() == 1)
            view_.groupBy = grResource;
        ResourcesChanged();
    });
}

void TfrmplannerOverView::ConnectPlanners()
{
    for (TSPBasePlanner *planner : std::initializer_list<TSPBasePlanner *>{DayPlanner, MonthPlanner, OneDayPlanner}) {
        on(planner, &TSPBasePlanner::OnSelectionChanged, this, [this, planner] { SelectionChanged(planner); });
        on(planner, &TSPBasePlanner::OnDblClick, this, [this, planner] { PlannerDblClick(planner); });
        if (planner == MonthPlanner)
            continue;
        planner->OnItemHint = std::bind_front(&Me::PlannerItemHint, this);
        on(planner, &TSPBasePlanner::OnEnter, this, [planner] {
            if (planner->SelectedCount() == 0 && !planner->HasCellSelection())
                planner->FocusFirstCell();
        });
    }
    MonthPlanner->OnItemHint = std::bind_front(&Me::MonthPlannerItemHint, this);
    DayPlanner->OnHeaderHint = [](const TSPPlannerResource &resource, QString &text, DateTime date) {
        text = resource.name + '\n' + QLocale().toString(date.ToQDate(), QLocale::LongFormat);
    };
    DayPlanner->OnKeyDown = std::bind_front(&Me::DayPlannerKeyDown, this);
    DayPlanner->OnMouseWheel = std::bind_front(&Me::DayPlannerWheel, this);
    DayPlanner->OnDragOver = [this](TSPBasePlanner *from, const TzvDragObject *, QPoint at) { return DayPlannerDragOver(from, at); };
    on(DayPlanner, &TSPBasePlanner::OnClick, this, [this] { SetCalendar(DayPlanner->Date()); });
    on(DayPlanner, &TSPBasePlanner::OnItemUpdated, this, [this](TSPBasePlanner *, TSPPlanItem *item) { UpdateMovedItem(item); });
    on(DayPlanner, &TSPBasePlanner::OnDragDrop, this, [this](const TzvDragObject &object, QPoint at) {
        Module().NewAppointmentAt(this, DayPlanner, &object, at);
        PostDataRowNew();
    });
    on(DayPlanner, &TSPBasePlanner::OnCopy, this, &Me::ClipboardCopy);
    on(DayPlanner, &TSPBasePlanner::OnCut, this, &Me::ClipboardCut);
    on(DayPlanner, &TSPBasePlanner::OnPaste, this, &Me::ClipboardPaste);
    on(MonthPlanner, &TSPBasePlanner::OnPaste, this, &Me::ClipboardPaste);
}

void TfrmplannerOverView::ShowViewChoices()
{
    const Busy busy(this);
    setWindowTitle(tr("Planner") + ':' + view_.name);
    ZVComboBox1->clear();
    ZVComboBox1->addItem(TZVplannerData::tr("My planner"), true);
    for (const TzvStoredPlannerView &view : Module().GetStoredViews())
        ZVComboBox1->addItem(view.name, false);
    ZVComboBox1->model()->sort(0);
    ZVComboBox1->setCurrentIndex(ZVComboBox1->findText(view_.name));

    const bool month = ShowsMonth(), days = view_.plannerType == ptDays;
    const QAbstractButton *const type = RadioGroup1->button(view_.plannerType);
    RadioGroup1->button(view_.plannerType)->setChecked(true);
    cxteDayCount->setEnabled(days);
    cxteTimeScale->setEnabled(!month);
    if (!month) {
        cxteDayCount->setMaximum(std::max(7, view_.dayCount));
        cxteDayCount->setValue(view_.dayCount);
        cxteTimeScale->setCurrentIndex(view_.timeScale);
    }
    const QString period = days && view_.dayCount > 1 ? QString::number(view_.dayCount) + ' ' + tr("Days") : type->text();
    Tool("actPrev")->setToolTip(tr("Previous") + ' ' + period);
    Tool("actNext")->setToolTip(tr("Next") + ' ' + period);
    Tool("actPrevDay")->setToolTip(tr("Previous") + ' ' + tr("Day"));
    Tool("actNextDay")->setToolTip(tr("Next") + ' ' + tr("Day"));
    UpdateButtons();
}

void TfrmplannerOverView::UpdateButtons()
{
    if (!source_)
        return;
    const auto set = [this](const QString &name, bool enabled, bool checked = false) {
        QAction *const action = findChild<QAction *>(name);
        action->setEnabled(enabled);
        action->setChecked(checked);
    };
    const bool month = ShowsMonth(), active = CurrentPlanner()->Active();
    const TSPPlanItem *const item = CurrentItem();
    const bool stored = item && IsPlannerID(item->id), plain = stored && !item->IsFixed();
    const bool patient = plain && item->icons.contains(piPatient), meeting = stored && item->Kind() == pkGroupMeeting;
    set("tbtnNew", active);
    set("tbtnEdit", plain || meeting);
    set("btnView", plain || meeting);
    set("tbtnDelete", plain);
    set("btnCanceled", plain);
    set("btnArrived", patient);
    set("btnOpenCaseBook", patient);
    set("btnMacroRun", patient);
    set("btnPrintAppointmentCard", patient || meeting);
    set("actCreateViewFromMultiApp", plain && IsPlannerID(item->linkID));
    set("tbtnViewMode", active && !month && DayPlanner->Resources().size() > 1);
    SetCanCopyLink(patient);

    const int macroModule = Module().GetPlannerSettings().macroModuleID;
    Tool("btnMacroRun")->setVisible(macroModule >= 0);
    for (const TZVdaModule *module : GetParty()->GetModules())
        if (module->GetModuleFlags() & mfMyWork && module->GetModuleID() == macroModule)
            Tool("btnMacroRun")->setText(module->GetCaption());

    const bool strip = month && focusWidget() == OneDayPlanner;
    set("actPrevDay", !month && view_.dayCount > 1);
    set("actNextDay", !month && view_.dayCount > 1);
    for (const ViewChoice &choice : ViewChoices())
        set(choice.action, true, choice.type == view_.plannerType);
    set("mnuDayCount", !month);
    for (int count = 1; count <= 5; ++count)
        set(QString("actSetPlannerDays%1").arg(count), !month, !month && count == view_.dayCount);
    for (const char *name : {"mnuTimeScale", "actSetDayResINC", "actSetDayResDEC"})
        set(name, !month || strip);
    for (int scale = ts5Minutes; scale <= ts1Hour; ++scale)
        set(ScaleAction(scale), !month || strip, !view_.timeScaleAuto && scale == view_.timeScale);
    set("actSetDayResDynamic", strip, view_.timeScaleAuto);
    const TSPPlannerResource *const column = SelectedColumn();
    set("actSetTemplate", column);
    set("actRemoveTemplate", column && source_->IsDayOverridden(*column, SelectedStart()));
}

QMenu *TfrmplannerOverView::GetPopupMenu(QWidget *)
{
    UpdateButtons();
    return PlannerPopup;
}
