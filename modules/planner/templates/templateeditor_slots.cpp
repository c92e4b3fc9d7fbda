#include "modules/planner/templates/templateeditor.h"
#include "controls/layout.h"
#include "core/base/dates.h"
#include "modules/planner/controls/dayplanner.h"
#include "modules/planner/data/plannerutils.h"
#include "modules/planner/data/unitscache.h"

namespace {
constexpr int minutesOfDay = 1440, longestSlot = 120, mostSlots = 30;

// A time that is stepped by the rows of the planner, never typed.
class SteppedTime : public QTimeEdit {
public:
    explicit SteppedTime(std::function<void(int direction)> step) : step_(std::move(step))
    {
        setObjectName("cxteStarttime");
        setDisplayFormat(ShortTimeFormatNoSeconds());
        lineEdit()->setReadOnly(true);
    }
    void stepBy(int steps) override
    {
        guarded(this, [&] { step_(steps < 0 ? -1 : 1); });
    }

private:
    StepEnabled stepEnabled() const override { return StepUpEnabled | StepDownEnabled; }
    const std::function<void(int)> step_;
};

QSpinBox *Stepped(const char *name, int least, int step)
{
    auto *const field = ui::MakeField<QSpinBox>(name);
    field->setMinimum(least);
    field->setSingleStep(step);
    field->findChild<QLineEdit *>()->setReadOnly(true);
    return field;
}

bool Overlap(const TSPPlanItem *slot, DateTime start, DateTime end)
{
    constexpr double second = 0.999 / 86400;
    return slot->EndTime() - start >= second && end - slot->StartTime() >= second;
}

bool FitsDay(int start, int length, int count)
{
    return start >= 0 && start + length * count <= minutesOfDay;
}
}

QWidget *TframeTemplateEditor::MakeTemplatePage()
{
    using namespace ui;
    WeekPlanner->setObjectName("WeekPlanner");
    WeekPlanner->SetShowMode(smPeriod);
    WeekPlanner->SetViewMode(vmDays);
    WeekPlanner->SetDayCount(7);
    WeekPlanner->SetDate(Today().AddDays(1 - Today().ToQDate().dayOfWeek()));
    WeekPlanner->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    btnSlotCreate = button("btnSlotCreate", tr("New Slot"));
    cxColorComboBox1 = MakeField<QComboBox>("cxColorComboBox1", {}, Wide::LongChoice);
    cxSpinEdit1 = Stepped("cxSpinEdit1", 1, 1);
    cxteStarttime = new SteppedTime([this](int direction) { StepSlot(direction); });
    SpinEditSlotDuration = Stepped("SpinEditSlotDuration", 5, 5);
    SpinEditSlotCount = Stepped("SpinEditSlotCount", 1, 1);
    QPushButton *const btnSlotDelete = button("btnSlotDelete", tr("Delete"));
    pnlSlotProperties = new QWidget;
    pnlSlotProperties->setLayout(row(form(line(tr("Day in template:"), cxSpinEdit1), line(tr("Start time:"), cxteStarttime)),
                                     form(line(tr("Slot duration:"), SpinEditSlotDuration), line(tr("Slot count:"), SpinEditSlotCount)), btnSlotDelete));
    pnlSlotProperties->layout()->setContentsMargins(0, 0, 0, 0);
    auto *const page = new QWidget;
    page->setLayout(column(WeekPlanner, row(line(tr("Type:"), cxColorComboBox1), btnSlotCreate, stretch()), pnlSlotProperties));

    on(WeekPlanner, &TSPBasePlanner::OnSelectionChanged, this, &TframeTemplateEditor::SelectionChanged);
    on(btnSlotCreate, &QPushButton::clicked, this, &TframeTemplateEditor::CreateSlot);
    on(btnSlotDelete, &QPushButton::clicked, this, &TframeTemplateEditor::DeleteSlot);
    on(cxColorComboBox1, &QComboBox::currentIndexChanged, this, [this] { EditSlot([this](TSPPlanItem &slot) { SetType(slot); }); });
    on(cxSpinEdit1, &QSpinBox::valueChanged, this, [this](int day) {
        EditSlot([&](TSPPlanItem &slot) { slot.MoveBy(cycle_->FromDate().Day().AddDays(day - 1) - slot.StartTime().Day()); });
    });
    for (QSpinBox *const field : {SpinEditSlotDuration, SpinEditSlotCount})
        on(field, &QSpinBox::valueChanged, this, [this, isCount = field == SpinEditSlotCount](int value) {
            if (updating_ || !slot_)
                return;
            const int length = isCount ? slot_->SlotLength() : value, count = isCount ? value : slot_->SlotCount();
            if (!FitsDay(MinutesOfDay(slot_->StartTime()), length, count))
                return ShowSlot();
            EditSlot([&](TSPPlanItem &slot) { isCount ? slot.SetSlotCount(count) : slot.SetSlotLength(length); });
        });
    return page;
}

void TframeTemplateEditor::LoadSlotCodes()
{
    QList<TzvSlotCode> types = Source->SlotCodes();
    std::ranges::sort(types, [](const TzvSlotCode &a, const TzvSlotCode &b) { return a.name.localeAwareCompare(b.name) < 0; });
    for (const TzvSlotCode &type : types)
        if (type.active) {
            QPixmap colour(14, 14);
            colour.fill(type.color);
            cxColorComboBox1->addItem(colour, type.name, type.tmCodeID);
        }
}

std::optional<std::pair<DateTime, DateTime>> TframeTemplateEditor::SelectedSpan() const
{
    const QPoint from = WeekPlanner->SelStart(), to = WeekPlanner->SelEnd();
    const auto [top, bottom] = std::minmax({from.y(), to.y()});
    if (!WeekPlanner->HasCellSelection() || from.x() != to.x() || top < 0)
        return std::nullopt;
    return std::pair{WeekPlanner->GetCellDates(from.x(), top).start, WeekPlanner->GetCellDates(from.x(), bottom).end};
}

void TframeTemplateEditor::SelectionChanged()
{
    if (updating_)
        return;
    slot_ = cycle_ && cycle_->Items().contains(WeekPlanner->SelectedItem()) ? WeekPlanner->SelectedItem() : nullptr;
    ShowSlot();
    const auto span = SelectedSpan();
    btnSlotCreate->setEnabled(cycle_ && !slot_ && span
                              && std::ranges::none_of(cycle_->Items(), [&](const TSPPlanItem *slot) { return Overlap(slot, span->first, span->second); }));
}

void TframeTemplateEditor::ShowSlot()
{
    pnlSlotProperties->setEnabled(slot_);
    if (!slot_)
        return;
    const auto updating = Updating();
    cxSpinEdit1->setValue(qRound(slot_->StartTime().Day() - cycle_->FromDate().Day()) + 1);
    cxteStarttime->setTime(slot_->StartTime().ToQTime());
    SpinEditSlotDuration->setMaximum(std::max(longestSlot, slot_->SlotLength()));
    SpinEditSlotDuration->setValue(slot_->SlotLength());
    SpinEditSlotCount->setMaximum(std::max(mostSlots, slot_->SlotCount()));
    SpinEditSlotCount->setValue(slot_->SlotCount());
    cxColorComboBox1->setCurrentIndex(cxColorComboBox1->findData(slot_->codeID));
}

void TframeTemplateEditor::EditSlot(const std::function<void(TSPPlanItem &)> &change)
{
    if (slot_)
        Edit([&] {
            change(*slot_);
            slot_->SaveState();
        });
}

void TframeTemplateEditor::SetType(TSPPlanItem &slot) const
{
    const TzvSlotCode *const type = Source->FindSlotCode(cxColorComboBox1->currentData().toInt());
    if (!type)
        return;
    slot.codeID = slot.groupID = type->tmCodeID;
    slot.SetKind(pkSlot);
    slot.SetColor(type->color);
    slot.SetText(type->name);
    slot.Changed();
}

void TframeTemplateEditor::CreateSlot()
{
    const auto span = SelectedSpan();
    if (!span)
        return;
    const QPoint cell(WeekPlanner->SelStart().x(), WeekPlanner->RowOf(span->first.ToQTime()));
    const TzvSlotCode *const type = Source->FindSlotCode(cxColorComboBox1->currentData().toInt());
    const int length = type && type->defLength > 0 ? type->defLength : MinutesOf(WeekPlanner->TimeScale());
    Edit([&] {
        slot_ = cycle_->AddItem(type ? type->tmCodeID : noCode, span->first, length, std::max(1, DiffMinutes(span->second, span->first) / length));
        slot_->id = "Template" + Now().ToQTime().toString(RegionalFormats().longTime);
        slot_->SetResourceKey(resource_->name);
        slot_->SaveState();
    });
    btnSlotCreate->setEnabled(false);
    WeekPlanner->setFocus();
    const auto updating = Updating();
    WeekPlanner->SelectItemAt(slot_, cell.x(), cell.y());
}

void TframeTemplateEditor::StepSlot(int direction)
{
    const int step = direction * MinutesOf(WeekPlanner->TimeScale());
    if (slot_ && FitsDay(MinutesOfDay(slot_->StartTime()) + step, slot_->SlotLength(), slot_->SlotCount()))
        EditSlot([&](TSPPlanItem &slot) { slot.SetTimes(slot.StartTime().AddMinutes(step), slot.EndTime().AddMinutes(step)); });
}

void TframeTemplateEditor::DeleteSlot()
{
    WeekPlanner->setFocus();
    if (slot_)
        Edit([this] {
            cycle_->RemoveItem(slot_);
            WeekPlanner->ClearCellSelection();
        });
}

// In any cycle of the list: choosing another one does not make them fit.
bool TframeTemplateEditor::HasOverlappingSlots() const
{
    for (int i = 0; const TzvTemplatePeriod *const cycle = CycleAt(i); ++i) {
        QList<TSPPlanItem *> blocks = cycle->Items();
        blocks.removeIf([&](const TSPPlanItem *slot) { return slot->StartTime() >= cycle->FromDate().Day().AddDays(cycle->NumDays()); });       // never stored
        std::ranges::sort(blocks, {}, &TSPPlanItem::StartTime);
        if (std::ranges::adjacent_find(blocks,
                                       [](const TSPPlanItem *a, const TSPPlanItem *b) { return Overlap(a, b->StartTime(), b->EndTime()); })
                                       != blocks.end())
            return true;
    }
    return false;
}
