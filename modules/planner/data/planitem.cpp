#include "modules/planner/data/planitem.h"
#include "core/base/error.h"
#include "modules/planner/data/customsource.h"

QString TSPPlannerResource::HeaderTitle(const QFontMetrics &font, int width, const QList<TSPPlannerResource> &all) const
{
    QString title = name;
    if (!shortName.isEmpty() && font.horizontalAdvance(name) > width) {
        // Colleagues can share their initials, and one of them can work at two units.
        bool isHere = false, isElsewhere = false;
        for (const TSPPlannerResource &other : all)
            if (other.shortName == shortName && !other.Is(unitID, resourceID))
                (other.unitID == unitID ? isHere : isElsewhere) = true;
        title = isElsewhere ? name : isHere ? name.section(" : ", 1) : shortName;
    }
    return font.elidedText(title, Qt::ElideMiddle, width);          // the end of a room's name has its number
}

TSPPlanItem::TSPPlanItem(TSPCustomSource *source) : source_(source) {}

TSPPlanItem::~TSPPlanItem()
{
    if (!source_)
        return;
    if (listed_)
        source_->items_.removeOne(this);
}

TSPCustomSource *TSPPlanItem::Source() const { return source_; }

DateTime TSPPlanItem::LastDay() const
{
    const DateTime day = EndTime().Day();
    return day == EndTime() && day > StartTime() ? day.AddDays(-1) : day;
}

QString TSPPlanItem::GetDisplayText() const
{
    QString text;
    if (OnGetDisplayText)
        OnGetDisplayText(this, text);
    return text;
}

void TSPPlanItem::SetStartTime(DateTime start) { SetTimes(start, std::max(start, EndTime())); }
void TSPPlanItem::SetEndTime(DateTime end) { SetTimes(StartTime(), end); }
void TSPPlanItem::MoveBy(double days) { SetTimes(DateTime(StartTime().Value() + days), DateTime(EndTime().Value() + days)); }

void TSPPlanItem::SetTimes(DateTime start, DateTime end)
{
    if (end < start)
        throw Error(QCoreApplication::translate("TSPPlanItem", "End time cannot be earlier than start time"));
    if (start == StartTime() && end == EndTime())
        return;
    now_.startTime = start;
    now_.endTime = end;
    Changed();
}

void TSPPlanItem::SetSlotLength(int minutes)
{
    if (std::exchange(now_.slotLength, minutes) != minutes)
        FitEndToSlots();
}

void TSPPlanItem::SetSlotCount(int count)
{
    if (std::exchange(now_.slotCount, count) != count)
        FitEndToSlots();
}

void TSPPlanItem::FitEndToSlots()
{
    if (SlotLength() > 0 && SlotCount() > 0)
        now_.endTime = StartTime().AddMinutes(SlotLength() * SlotCount());
    Changed();
}

void TSPPlanItem::Assign(const TSPPlanItem &other)
{
    saved_ = now_ = other.now_;
    codeID = other.codeID;
    groupID = other.groupID;
    title = other.title;
    details = other.details;
    cancelled_ = other.cancelled_;
    arrived_ = other.arrived_;
    contentHidden_ = other.contentHidden_;
    OnGetDisplayText = other.OnGetDisplayText;
    if (listed_ || templatePeriod)
        Changed();
}

void TSPPlanItem::RestoreState()
{
    now_ = saved_;
    Changed();
}

void TSPPlanItem::Post()
{
    // Storing reloads the day, which frees this item.
    const QPointer alive(this);
    if (source_ && source_->OnPostItem)
        source_->OnPostItem(this);
    if (alive)
        SaveState();
}

void TSPPlanItem::Changed()
{
    if (!source_)
        return;
    source_->sorted_ = false;
    source_->DoItemChanged(this);
    emit source_->OnItemChanged(this);
    source_->Changed();
}
