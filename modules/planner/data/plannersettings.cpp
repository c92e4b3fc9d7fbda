#include "modules/planner/data/plannersettings.h"
#include "core/session/framedata.h"
#include "modules/planner/controls/dayplanner.h"
#include "modules/planner/controls/monthplanner.h"

namespace {
QTime TimeOf(int minutes, int otherHour) { return minutes >= 0 && minutes < 24 * 60 ? QTime(minutes / 60, minutes % 60) : QTime(otherHour, 0); }
}

TRegItem *TZVPlannerSettings::PlannerSettingsNode()
{
    return FrameData() && FrameData()->settings ? FrameData()->settings->GetItem(ModuleSettingsPath(miPlanner)) : nullptr;
}

QTime TZVPlannerSettings::WorkDayStart() const { return TimeOf(workDayStart, 8); }
QTime TZVPlannerSettings::WorkDayEnd() const { return TimeOf(workDayEnd, 17); }

void TzvStoredPlannerView::Clear()
{
    name.clear();
    plannerType = ptNoPlanner;
    dayCount = 0;
    resources.clear();
}

PlannerType TzvStoredPlannerView::PlannerTypeOf(const TSPBasePlanner *planner)
{
    if (const auto *month = qobject_cast<const TSPMonthPlanner *>(planner))
        return month->DisplayMode() == dmFreeSlots ? ptFreeSlots : ptMonth;
    if (const auto *day = qobject_cast<const TSPDayPlanner *>(planner))
        return day->ViewMode() == vmWorkWeek ? ptWorkWeek : day->ViewMode() > vmWorkWeek ? ptWeek : ptDays;
    return ptNoPlanner;
}

void TzvStoredPlannerView::Assign(const TSPBasePlanner *planner)
{
    plannerType = PlannerTypeOf(planner);
    resources.clear();
    if (plannerType == ptNoPlanner)
        return;
    for (const TSPPlannerResource &resource : planner->Resources())
        AddResource(resource.unitID, resource.resourceID);
    const auto *day = qobject_cast<const TSPDayPlanner *>(planner);
    groupBy = planner->GroupBy();
    dayCount = day ? day->DayCount() : -1;
    timeScaleAuto = !day;
    if (day)
        timeScale = day->TimeScale();
}
