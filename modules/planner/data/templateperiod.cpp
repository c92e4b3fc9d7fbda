#include "modules/planner/data/templateperiod.h"
#include "modules/planner/data/plannersource.h"

TzvTemplatePeriod::TzvTemplatePeriod(TZVPlannerSource *source) : source_(source), from_(Today()), to_(from_)
{
    static int lastUnsaved = 0;
    tmPeriodID = --lastUnsaved;
}

TzvTemplatePeriod::~TzvTemplatePeriod() { qDeleteAll(items_); }

void TzvTemplatePeriod::SetFromDate(DateTime date)
{
    if (std::exchange(from_, date) == date)
        return;
    to_ = std::max(to_, date);
    source_->PeriodChanged(this);
    emit OnChange();
}

void TzvTemplatePeriod::SetToDate(DateTime date)
{
    if (std::exchange(to_, date) == date)
        return;
    from_ = std::min(from_, date);
    source_->PeriodChanged(this);
    emit OnChange();
}

void TzvTemplatePeriod::SetNumDays(int days)
{
    days = std::max(days, 1);
    if (std::exchange(days_, days) == days)
        return;
    const DateTime endOfRound = from_.Day().AddDays(days - 1);
    const bool grows = to_.Day() < endOfRound;
    if (grows)
        to_ = endOfRound;
    source_->PeriodChanged(this);
    if (!grows)
        emit OnChange();
}

void TzvTemplatePeriod::SetSortOrder(int order)
{
    if (std::exchange(sortOrder_, order) == order)
        return;
    source_->PeriodChanged(this);
    emit OnSortOrderChange();
}

void TzvTemplatePeriod::SetShown(bool shown)
{
    if (std::exchange(shown_, shown) != shown)
        source_->Changed();
}

void TzvTemplatePeriod::Activate()
{
    SetShown(true);
    emit OnChange();
}

void TzvTemplatePeriod::Assign(const TzvTemplatePeriod &other)
{
    const TSPCustomSource::Update update(source_);
    name = other.name;
    days_ = other.days_;
    sortOrder_ = other.sortOrder_;
    from_ = other.from_;
    to_ = other.to_;
    for (const TSPPlanItem *original : QList(other.items_)) {
        TSPPlanItem *item = AddItem();
        item->Assign(*original);
        item->SetUnitID(unitID);
        item->SetResourceID(resourceID);
        item->SaveState();
    }
    source_->PeriodChanged(this);
}

TSPPlanItem *TzvTemplatePeriod::AddItem()
{
    const TSPCustomSource::Update update(source_);
    auto *item = new TSPPlanItem(source_);
    item->templatePeriod = this;
    items_ << item;
    item->SetKind(pkSlot);
    item->SetUnitID(unitID);
    item->SetResourceID(resourceID);
    item->SetResourceKey(name);
    return item;
}

TSPPlanItem *TzvTemplatePeriod::AddItem(int code, DateTime start, int slotLength, int slotCount)
{
    const TzvSlotCode *type = source_->FindSlotCode(code);
    const TSPCustomSource::Update update(source_);
    TSPPlanItem *item = AddItem();
    item->codeID = item->groupID = code;
    item->SetText(type ? type->name : QString());
    item->SetColor(type ? type->color : QColor());
    item->SetKind(type && type->active ? pkSlot : pkInactiveSlot);
    item->SetTimes(start, start);
    item->SetSlotLength(slotLength);
    item->SetSlotCount(slotCount);
    item->SaveState();
    return item;
}

void TzvTemplatePeriod::RemoveItem(TSPPlanItem *item)
{
    if (!items_.removeOne(item))
        return;
    delete item;
    source_->PeriodChanged(this);
}

void TzvTemplatePeriod::SortItems() { std::ranges::stable_sort(items_, {}, &TSPPlanItem::StartTime); }
