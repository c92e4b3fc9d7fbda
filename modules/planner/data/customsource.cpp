#include "modules/planner/data/customsource.h"

QList<TSPRequests::TSPRequest> TSPRequests::Missing(DateTime from, DateTime to) const
{
    TSPRequests rest;
    rest.Add(from, to);
    for (const TSPRequest &range : ranges_)
        rest.Remove(range.from, range.to);
    return rest.ranges_;
}

void TSPRequests::Add(DateTime from, DateTime to)
{
    TSPRequest added{from.Day(), to.Day()};
    if (added.to < added.from)
        return;
    ranges_.removeIf([&added](const TSPRequest &range) {
        if (range.to.AddDays(1) < added.from || added.to.AddDays(1) < range.from)
            return false;
        added = {std::min(range.from, added.from), std::max(range.to, added.to)};
        return true;
    });
    ranges_.insert(std::ranges::count_if(ranges_, [&](const TSPRequest &range) { return range.from < added.from; }), added);
}

void TSPRequests::Remove(DateTime from, DateTime to)
{
    QList<TSPRequest> kept;
    for (const TSPRequest &range : std::as_const(ranges_)) {
        if (range.from < from.Day())
            kept << TSPRequest{range.from, std::min(range.to, from.Day().AddDays(-1))};
        if (range.to > to.Day())
            kept << TSPRequest{std::max(range.from, to.Day().AddDays(1)), range.to};
    }
    ranges_ = kept;
}

TSPCustomSource::~TSPCustomSource()
{
    for (TSPPlanItem *item : std::exchange(items_, {}))
        delete item;
}

TSPPlanItem *TSPCustomSource::NewItem()
{
    auto *item = new TSPPlanItem(this);
    item->listed_ = true;
    items_ << item;
    sorted_ = false;
    return item;
}

void TSPCustomSource::DeleteItems(const std::function<bool(const TSPPlanItem *)> &goes)
{
    QList<TSPPlanItem *> gone, kept;
    for (TSPPlanItem *item : std::as_const(items_))
        (goes(item) ? gone : kept) << item;
    if (gone.isEmpty())
        return;
    items_ = kept;
    for (TSPPlanItem *item : std::as_const(gone)) {
        item->listed_ = false;
        emit OnDeleteItem(item);
        delete item;
    }
    Changed();
}

const QList<TSPPlanItem *> &TSPCustomSource::Items() const
{
    if (!std::exchange(sorted_, true))
        std::ranges::stable_sort(items_, [](const TSPPlanItem *a, const TSPPlanItem *b) {
            if (const auto order = a->StartTime() <=> b->StartTime(); order != 0)
                return order < 0;
            if (const auto order = a->EndTime() <=> b->EndTime(); order != 0)
                return order < 0;
            return a->AllDay() != b->AllDay() ? a->AllDay() : a->Text() > b->Text();
        });
    return items_;
}

void TSPCustomSource::SaveStates()
{
    for (TSPPlanItem *item : std::as_const(items_))
        item->SaveState();
}

void TSPCustomSource::EndUpdate(bool notify)
{
    if (updates_ > 0 && --updates_ == 0 && notify && pending_)
        Changed();
}

void TSPCustomSource::Changed()
{
    pending_ = IsUpdating();
    if (pending_)
        return;
    BeforeChange();
    emit OnChange();
}

void TSPCustomSource::RequestRange(int key, DateTime from, DateTime to)
{
    const Update update(this);
    // Days count as loaded only when they are: time that is taken must never look free for good.
    for (const auto &range : requests_.value(key).Missing(from, to)) {
        DoRequest(key, range.from, range.to);
        requests_[key].Add(range.from, range.to);
    }
}
