#include "modules/planner/planner_shared.h"
#include "core/session/framedata.h"
#include "modules/planner/data/plannersettings.h"
#include "modules/planner/data/unitscache.h"

namespace {
constexpr int ownViewID = -5;

QString ViewsPath()
{
    return ModuleSettingsPath(miPlanner) + "\\PlannerViews";
}

// In a path "\" would begin a further key and "[]" ask for the next free number.
QString ViewKey(QString name)
{
    return "View_" + name.replace('%', "%25").replace('\\', "%5C").replace("[]", "%5B]");
}
}

void TZVplannerData::LoadStoredViews()
{
    Shared &shared = Globals();
    if (shared.viewsLoaded)
        return;
    const TzvUnitsCache &units = *GetUnitsCache();
    units.Units();          // when the server fails here, nothing counts as loaded and nothing is written over
    const TRegItem *const root = FrameData()->settings->FindItem(ViewsPath());
    for (int i = 0; root && i < root->Count(); ++i) {
        const TZVCustomSettings stored(root->GetChild(i));
        auto view = std::make_unique<TzvStoredPlannerView>();
        view->id = int(shared.views.size());
        view->name = stored.ReadString("Name", view->name);
        const int type = stored.ReadInteger("PlannerTypeOrd", view->plannerType);
        view->plannerType = (type >= ptDays && type <= ptWorkWeek) || type == ptFreeSlots ? PlannerType(type) : ptDays;
        view->dayCount = stored.ReadInteger("DayCount", view->dayCount);
        view->groupBy = TSPGroupBy(std::clamp<int>(stored.ReadInteger("GroupByOrd", view->groupBy), grNone, grResource));
        view->timeScale = TSPTimeScale(std::clamp<int>(stored.ReadInteger("TimeScaleOrd", view->timeScale), ts5Minutes, ts1Hour));
        view->timeScaleAuto = stored.ReadBool("TimeScaleAuto", view->timeScaleAuto);
        for (int k = 0; stored.GetNode()->FindItem(QString("Resources\\ResID_%1").arg(k)); ++k)
            if (const UnitID unit(stored.ReadInteger(QString("Resources\\UnitID_%1").arg(k), -1)); units.FindUnit(unit))
                view->AddResource(unit, stored.ReadInteger(QString("Resources\\ResID_%1").arg(k), -1));
        if (!view->resources.isEmpty())
            shared.views.push_back(std::move(view));
    }
    shared.viewsLoaded = true;
}

void TZVplannerData::SaveStoredViews()
{
    LoadStoredViews();
    FrameData()->settings->DeleteItem(ViewsPath());
    for (const auto &view : Globals().views)
        SaveStoredView(view.get(), ViewsPath() + '\\' + ViewKey(view->name));
}

void TZVplannerData::SaveStoredView(const TzvStoredPlannerView *view, const QString &path)
{
    const TZVCustomSettings stored(FrameData()->settings.get(), path);
    stored.WriteString("Name", view->name);
    stored.WriteInteger("PlannerTypeOrd", view->plannerType);
    stored.WriteInteger("DayCount", view->dayCount);
    stored.WriteInteger("GroupByOrd", view->groupBy);
    stored.WriteInteger("TimeScaleOrd", view->timeScale);
    stored.WriteString("TimeScaleAuto", view->timeScaleAuto ? "-1" : "0");
    stored.GetNode()->DeleteItem("Resources");
    for (int k = 0; k < view->resources.size(); ++k) {
        stored.WriteInteger(QString("Resources\\ResID_%1").arg(k), view->resources[k].resourceID);
        stored.WriteInteger(QString("Resources\\UnitID_%1").arg(k), view->resources[k].unitID.value);
    }
}

int TZVplannerData::GetStoredViewCount()
{
    LoadStoredViews();
    return int(Globals().views.size());
}

TzvStoredPlannerView *TZVplannerData::GetStoredView(int index)
{
    return index >= 0 && index < GetStoredViewCount() ? Globals().views[size_t(index)].get() : nullptr;
}

TzvStoredPlannerView *TZVplannerData::FindStoredView(const QString &name, Qt::CaseSensitivity sensitivity)
{
    if (name == temporaryViewName) {
        QApplication::beep();
        return nullptr;
    }
    for (int i = 0; i < GetStoredViewCount(); ++i)
        if (GetStoredView(i)->name.compare(name, sensitivity) == 0)
            return GetStoredView(i);
    return nullptr;
}

TzvStoredPlannerView *TZVplannerData::AddStoredView()
{
    const int index = GetStoredViewCount();
    TzvStoredPlannerView *const view = Globals().views.emplace_back(std::make_unique<TzvStoredPlannerView>()).get();
    view->id = index;
    return view;
}

void TZVplannerData::DeleteStoredView(TzvStoredPlannerView *view)
{
    if (std::erase_if(Globals().views, [view](const auto &own) { return own.get() == view; }))
        SaveStoredViews();
}

void TZVplannerData::InitOwnPlannerView(TzvStoredPlannerView *view)
{
    view->Clear();
    view->id = ownViewID;
    view->name = tr("My planner");
    view->AddResource(FrameData()->unitID, FrameData()->user.userID.value);
    view->plannerType = ptDays;
    view->dayCount = 1;
    view->groupBy = grResource;
    view->timeScale = GetPlannerSettings().TimeScale();
}

TzvStoredPlannerView *TZVplannerData::TemporaryView()
{
    std::unique_ptr<TzvStoredPlannerView> &view = Globals().temporaryView;
    if (!view)
        view = std::make_unique<TzvStoredPlannerView>();
    return view.get();
}
