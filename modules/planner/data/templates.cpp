#include "modules/planner/data/plannersource.h"
#include "core/base/dates.h"
#include "core/base/templateslots.h"
#include "modules/planner/data/plannercalls.h"
#include "modules/planner/data/plannerutils.h"

namespace {
TemplateBlock BlockOf(const TSPPlanItem *item)
{
    return {item->groupID, qRound(item->StartTime().Day() - item->templatePeriod->FromDate().Day()), MinutesOfDay(item->StartTime()),
            item->SlotLength(), item->SlotCount()};
}

QList<TemplateCycle> CyclesOf(const QList<TzvTemplatePeriod *> &periods)
{
    QList<TemplateCycle> cycles;
    for (const TzvTemplatePeriod *period : periods) {
        cycles << TemplateCycle{period->FromDate().Day(), period->ToDate().Day(), period->NumDays(), period->SortOrder()};
        for (const TSPPlanItem *item : period->Items())
            cycles.last().blocks << BlockOf(item);
    }
    return cycles;
}

void WritePeriod(const TzvTemplatePeriod &period, Recordset &head, Recordset &blocks)
{
    head.Edit();
    head.Set("Name", period.name);
    head.Set("NumDays", period.NumDays());
    head.Set("FromDate", period.FromDate().Day());
    head.Set("ToDate", period.ToDate().Day());
    head.Set("SortOrder", period.SortOrder());
    head.Set("OneDayOverride", period.oneDayOverride);
    head.Post();
    for (const TSPPlanItem *item : period.Items()) {
        const TemplateBlock block = BlockOf(item);
        if (block.day < 0 || block.day >= period.NumDays())
            continue;
        blocks.Append();
        SetFieldAsVariant(blocks, "TmCodeID", block.code, block.code <= 0);
        blocks.Set("DayOfPeriod", block.day);
        blocks.Set("StartTime", block.start);
        blocks.Set("Length", block.length);
        blocks.Set("NumSlots", block.count);
        blocks.Post();
    }
}

std::array<Recordset, 2> ReadPeriods(UnitID unit, int key)
{
    return IsRoomKey(key) ? Ask(&ITmTemplateAdmin::GetResourcePeriods, unit, RoomOfKey(key)) : Ask(&ITmTemplateAdmin::GetUserPeriods, unit, UserOfKey(key));
}
}

QList<TzvTemplatePeriod *> TZVPlannerSource::PeriodsOf(Column column) const
{
    QList<TzvTemplatePeriod *> periods = periods_;
    periods.removeIf([&](const TzvTemplatePeriod *period) { return period->Deleted() || !period->Is(column.first, column.second); });
    return periods;
}

TzvTemplatePeriod *TZVPlannerSource::AddTemplatePeriod(UnitID unit, int key)
{
    auto *period = new TzvTemplatePeriod(this);
    period->unitID = unit;
    period->resourceID = key;
    periods_ << period;
    return period;
}

void TZVPlannerSource::DeleteTemplatePeriod(TzvTemplatePeriod *period)
{
    if (!periods_.contains(period))
        return;
    period->deleted_ = true;
    PeriodChanged(period);
}

TzvTemplatePeriod *TZVPlannerSource::FindTemplatePeriod(int id) const
{
    const auto found = std::ranges::find(periods_, id, &TzvTemplatePeriod::tmPeriodID);
    return found == periods_.end() ? nullptr : *found;
}

void TZVPlannerSource::SortTemplatePeriods() { std::ranges::stable_sort(periods_, {}, &TzvTemplatePeriod::SortOrder); }

void TZVPlannerSource::LoadTemplatePeriods(const TSPPlannerResource &resource, bool reload)
{
    const UnitID unit = resource.unitID;
    const int key = resource.resourceID;
    if (!reload && periodsRead_.contains({unit, key}))
        return;
    // All that can fail comes first, so that no half of a cycle is ever saved over the whole.
    auto [heads, blocks] = ReadPeriods(unit, key);
    SlotCodes();
    shownPeriods_[{unit, key}] = {heads, blocks};

    const Update update(this);
    if (reload)
        for (TzvTemplatePeriod *period : QList(periods_))
            if (period->Is(unit, key) && periods_.removeOne(period))
                delete period;
    QHash<int, TzvTemplatePeriod *> read;
    for (heads.First(); !heads.Eof(); heads.Next()) {
        TzvTemplatePeriod *period = AddTemplatePeriod(unit, key);
        period->tmPeriodID = heads.Int("TmPeriodID");
        period->name = heads.Text("Name");
        period->oneDayOverride = heads.Bool("OneDayOverride");
        period->from_ = heads.Date("FromDate");
        period->to_ = std::max(period->from_, heads.Date("ToDate"));
        period->days_ = std::max(1, heads.Int("NumDays"));
        period->sortOrder_ = heads.Int("SortOrder");
        read.insert(period->tmPeriodID, period);
    }
    for (blocks.First(); !blocks.Eof(); blocks.Next())
        if (TzvTemplatePeriod *period = read.value(blocks.Int("TmPeriodID"))) {
            const DateTime start = period->from_.Day().AddDays(blocks.Int("DayOfPeriod")).AddMinutes(blocks.Int("StartTime"));
            TSPPlanItem *item = period->AddItem(blocks.Int("TmCodeID"), start, blocks.Int("Length"), blocks.Int("NumSlots"));
            item->SetResourceKey(resource.name);
            item->SaveState();
        }
    periodsRead_.insert({unit, key});
    ReleaseTemplateRanges(unit, key);
}

void TZVPlannerSource::SaveTemplatePeriods(UnitID unit, int key)
{
    // All cycles are written: a leave that a colleague has entered, and the patients he has moved for it, must not be undone by them.
    if (const auto shown = shownPeriods_.find({unit, key}); shown != shownPeriods_.end()) {
        const auto [heads, blocks] = ReadPeriods(unit, key);
        shown->second[0].NeedUnchanged(heads);
        shown->second[1].NeedUnchanged(blocks);
        shownPeriods_.erase(shown);
    }
    for (TzvTemplatePeriod *period : QList(periods_)) {
        const bool stored = period->tmPeriodID >= 0;
        if (!period->Is(unit, key) || (period->Deleted() && !stored))
            continue;
        auto [head, blocks] = stored ? Ask(&ITmTemplateAdmin::GetPeriod, period->tmPeriodID) : Ask(&ITmTemplateAdmin::NewPeriod);
        if (period->Deleted() && head.IsEmpty())
            continue;
        DeleteAllRecords(blocks);
        if (period->Deleted())
            head.Delete();
        else
            WritePeriod(*period, head, blocks);
        const int id = IsRoomKey(key) ? Ask(&ITmTemplateAdmin::SaveResourcePeriod, unit, RoomOfKey(key), head, blocks)
                                      : Ask(&ITmTemplateAdmin::SaveUserPeriod, unit, UserOfKey(key), head, blocks);
        if (!period->Deleted())
            period->tmPeriodID = id;
    }
}

void TZVPlannerSource::ClearTemplates()
{
    qDeleteAll(std::exchange(templateItems_, {}));
    qDeleteAll(std::exchange(periods_, {}));
    templateRequests_.clear();
    periodsRead_.clear();
    stale_.clear();
    freeSlots_.Clear();
    Changed();
}

TzvTemplatePeriod *TZVPlannerSource::GetDayOverride(const TSPPlannerResource &resource, DateTime time)
{
    const DateTime day = time.Day();
    const Update update(this);
    LoadTemplatePeriods(resource, true);
    const QList<TzvTemplatePeriod *> periods = PeriodsOf({resource.unitID, resource.resourceID});
    for (TzvTemplatePeriod *period : periods)
        if (period->oneDayOverride && period->FromDate().Day() == day && period->ToDate().Day() == day)
            return period;

    const QList<TemplateCycle> cycles = CyclesOf(periods);
    for (TzvTemplatePeriod *period : periods)
        period->SetSortOrder(period->SortOrder() + 1);
    TzvTemplatePeriod *single = AddTemplatePeriod(resource.unitID, resource.resourceID);
    single->name = "ONE_DAY_TEMPLATE_OVEERIDE" + DateToDisplayString(false, day);
    single->oneDayOverride = true;
    single->from_ = single->to_ = day;
    single->days_ = 1;
    for (const PlacedBlock &placed : PlaceTemplateBlocks(cycles, day, day)) {
        const TemplateBlock &block = cycles[placed.cycle].blocks[placed.block];
        single->AddItem(block.code, placed.start, block.length, block.count);
    }
    PeriodChanged(single);
    return single;
}

void TZVPlannerSource::ClearDayOverride(const TSPPlannerResource &resource, DateTime day)
{
    const Update update(this);
    TzvTemplatePeriod *single = GetDayOverride(resource, day);
    for (TSPPlanItem *item : QList(single->Items()))
        single->RemoveItem(item);
    SaveTemplatePeriods(resource.unitID, resource.resourceID);
}

bool TZVPlannerSource::IsDayOverridden(const TSPPlannerResource &resource, DateTime day) const
{
    return std::ranges::any_of(periods_, [&](const TzvTemplatePeriod *period) {
        return period->oneDayOverride && period->Is(resource.unitID, resource.resourceID) && period->FromDate().Day() == day.Day();
    });
}

QList<TSPPlanItem *> TZVPlannerSource::ShownTemplateItems() const
{
    QList<TSPPlanItem *> items;
    for (const TzvTemplatePeriod *period : periods_)
        if (period->Shown() && !period->Deleted())
            items << period->Items();
    return items;
}

void TZVPlannerSource::RequestTemplates(const TSPPlannerResource &resource, bool reload, DateTime from, DateTime to)
{
    const Column column{resource.unitID, resource.resourceID};
    const Update update(this);
    LoadTemplatePeriods(resource, false);
    if (reload)
        ReleaseTemplateRanges(column.first, column.second);
    for (const auto &range : templateRequests_[column].Missing(from, to)) {
        if (!stale_.contains(column))
            GenerateTemplateItems(column, range.from, range.to);
        templateRequests_[column].Add(range.from, range.to);
        Changed();
    }
}

void TZVPlannerSource::ReleaseTemplateRanges(UnitID unit, int key)
{
    stale_.insert({unit, key});
    Changed();
}

void TZVPlannerSource::PeriodChanged(const TzvTemplatePeriod *period) { ReleaseTemplateRanges(period->unitID, period->resourceID); }

void TZVPlannerSource::DoItemChanged(TSPPlanItem *item)
{
    if (item->templatePeriod)
        stale_.insert({item->templatePeriod->unitID, item->templatePeriod->resourceID});
}

void TZVPlannerSource::BeforeChange()
{
    for (const Column &column : std::exchange(stale_, {})) {
        for (TSPPlanItem *&item : templateItems_)
            if (Column(item->GetUnitID(), item->ResourceID()) == column)
                delete std::exchange(item, nullptr);
        templateItems_.removeAll(nullptr);
        for (const auto &range : templateRequests_[column].Ranges())
            GenerateTemplateItems(column, range.from, range.to);
    }
}

void TZVPlannerSource::GenerateTemplateItems(Column column, DateTime from, DateTime to)
{
    const QList<TzvTemplatePeriod *> periods = PeriodsOf(column);
    for (const PlacedBlock &placed : PlaceTemplateBlocks(CyclesOf(periods), from, to)) {
        // Without a source: a copy on a day has no changes to report.
        auto *item = new TSPPlanItem;
        item->Assign(*periods[placed.cycle]->Items()[placed.block]);
        item->id = templateItemID;
        item->SetKind(pkSlot);
        item->SetUnitID(column.first);
        item->SetResourceID(column.second);
        item->SetTimes(placed.start, placed.stop);
        item->SaveState();
        templateItems_ << item;
    }
}

TSPPlanItem *TZVPlannerSource::FindTemplateItem(UnitID unit, int key, DateTime time) const
{
    const auto found = std::ranges::find_if(templateItems_, [&](const TSPPlanItem *item) {
        return item->GetUnitID() == unit && item->ResourceID() == key && item->StartTime() <= time
            && DateTime(time.Value() + 1.0 / 86400) < item->EndTime();
    });
    return found == templateItems_.end() ? nullptr : *found;
}

TSPPlanItem *TZVPlannerSource::FindTemplateItemAt(const TSPPlannerResource &resource, DateTime time) const
{
    return FindTemplateItem(resource.unitID, resource.resourceID, time);
}

// Cycles without a block of this type stay: they still take days away from the others.
QList<TemplateCycle> TZVPlannerSource::CyclesFor(const TSPPlannerResource &resource, int code)
{
    LoadTemplatePeriods(resource, false);
    QList<TemplateCycle> cycles = CyclesOf(PeriodsOf({resource.unitID, resource.resourceID}));
    for (TemplateCycle &cycle : cycles)
        cycle.blocks.removeIf([code](const TemplateBlock &block) { return block.code != code; });
    return cycles;
}

bool TZVPlannerSource::HasWorkingTimes(const TSPPlannerResource &resource, int code)
{
    return std::ranges::any_of(CyclesFor(resource, code), [](const TemplateCycle &cycle) { return !cycle.blocks.isEmpty(); });
}

QList<TZVPlannerSource::FreeSlot> TZVPlannerSource::FindFreeTemplateSlots(const QString &excludeID, const QList<TSPPlannerResource> &resources,
                                                                          bool forward, int code, int minutes, DateTime startDate)
{
    constexpr int enough = 15;
    const Update update(this);
    QList<QList<TemplateCycle>> working;
    for (const TSPPlannerResource &resource : resources)
        if (HasWorkingTimes(resource, code))
            working << CyclesFor(resource, code);
    if (working.isEmpty())
        return {};
    QList<TemplateCycle> cycles = working.takeFirst();          // the others need only be there
    DateTime limit = startDate.AddDays(forward ? 1 : -1);
    for (TemplateCycle &cycle : cycles) {
        cycle.blocks.removeIf([&](const TemplateBlock &block) { return block.length < minutes; });
        if (!cycle.blocks.isEmpty())
            limit = forward ? std::max(limit, cycle.to.AddDays(1)) : std::min(limit, cycle.from);
    }
    if (!forward)
        limit = std::max(limit, Today());

    QList<FreeSlot> found;
    for (DateTime day = forward ? startDate : std::max(startDate, limit.AddDays(7));
         (forward ? day < limit : day > limit) && found.size() <= enough; day = day.AddDays(forward ? 7 : -7)) {
        const DateTime from = forward ? day : std::max(limit, day.AddDays(-7)), to = forward ? day.AddDays(7) : day;
        QList<QList<PlacedBlock>> there;
        for (const QList<TemplateCycle> &others : std::as_const(working))
            there << PlaceTemplateBlocks(others, from.Day().AddDays(-1), to.Day());
        for (const PlacedBlock &placed : PlaceTemplateBlocks(cycles, from.Day().AddDays(-1), to.Day())) {
            const TemplateBlock &block = cycles[placed.cycle].blocks[placed.block];
            for (int k = 0; k < block.count; ++k) {
                const FreeSlot slot{placed.start.AddMinutes(k * block.length), placed.start.AddMinutes((k + 1) * block.length), code};
                const DateTime end = slot.start.AddMinutes(minutes);
                if (slot.start >= from && slot.start < to
                    && std::ranges::all_of(there, [&](const QList<PlacedBlock> &blocks) {
                        return std::ranges::any_of(blocks, [&](const PlacedBlock &one) { return one.start <= slot.start && end <= one.stop; });
                    })
                    && std::ranges::all_of(resources, [&](const TSPPlannerResource &resource) {
                        RequestResourceRange(resource, from, std::max(to, slot.end));
                        return IsTimeFree(excludeID, resource.resourceID, slot.start, slot.end);
                    }))
                    found << slot;
            }
        }
    }
    std::ranges::stable_sort(found, {}, &FreeSlot::start);
    return found;
}
