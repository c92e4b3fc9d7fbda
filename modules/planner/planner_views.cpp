#include "modules/planner/planner_shared.h"
#include "core/session/framedata.h"
#include "framework/usersettings.h"
#include "modules/planner/data/plannersettings.h"
#include "modules/planner/data/unitscache.h"

namespace {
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

QList<TzvStoredPlannerView> TZVplannerData::GetStoredViews()
{
    QList<TzvStoredPlannerView> views;
    const TRegItem *const root = FrameData()->settings->FindItem(ViewsPath());
    for (int i = 0; root && i < root->Count(); ++i) {
        const TZVCustomSettings stored(root->GetChild(i));
        TzvStoredPlannerView view;
        view.name = stored.ReadString("Name", view.name);
        const int type = stored.ReadInteger("PlannerTypeOrd", view.plannerType);
        view.plannerType = (type >= ptDays && type <= ptWorkWeek) || type == ptFreeSlots ? PlannerType(type) : ptDays;
        view.dayCount = stored.ReadInteger("DayCount", view.dayCount);
        view.groupBy = TSPGroupBy(std::clamp<int>(stored.ReadInteger("GroupByOrd", view.groupBy), grNone, grResource));
        view.timeScale = TSPTimeScale(std::clamp<int>(stored.ReadInteger("TimeScaleOrd", view.timeScale), ts5Minutes, ts1Hour));
        view.timeScaleAuto = stored.ReadBool("TimeScaleAuto", view.timeScaleAuto);
        for (int k = 0; stored.GetNode()->FindItem(QString("Resources\\ResID_%1").arg(k)); ++k)
            if (const UnitID unit(stored.ReadInteger(QString("Resources\\UnitID_%1").arg(k), -1)); GetUnitsCache()->FindUnit(unit))
                view.AddResource(unit, stored.ReadInteger(QString("Resources\\ResID_%1").arg(k), -1));
        if (!view.resources.isEmpty())
            views << view;
    }
    return views;
}

std::optional<TzvStoredPlannerView> TZVplannerData::FindStoredView(const QString &name, Qt::CaseSensitivity sensitivity)
{
    if (name == temporaryViewName)
        QApplication::beep();
    else
        for (const TzvStoredPlannerView &view : GetStoredViews())
            if (view.name.compare(name, sensitivity) == 0)
                return view;
    return {};
}

void TZVplannerData::SaveStoredView(const TzvStoredPlannerView &view)
{
    ChangeUserSettings([&](TRegItem &root) { WriteView(view, TZVCustomSettings(&root, ViewsPath() + '\\' + ViewKey(view.name))); });
}

QString TZVplannerData::RenameStoredView(const QString &formerName, const QString &name)
{
    QString taken;
    ChangeUserSettings([&](TRegItem &root) {
        // Names that differ in letter case only share one place in the settings.
        const auto other = FindStoredView(name, Qt::CaseInsensitive);
        auto view = FindStoredView(formerName);
        if (other && other->name != formerName)
            taken = other->name;
        else if (view) {                // else the view was deleted at another desk
            view->name = name;
            root.DeleteItem(ViewsPath() + '\\' + ViewKey(formerName));
            WriteView(*view, TZVCustomSettings(&root, ViewsPath() + '\\' + ViewKey(name)));
        }
    });
    if (taken.isEmpty())
        for (TZVplannerData *const data : std::as_const(Globals().modules))
            emit data->OnViewRenamed(formerName, name);
    return taken;
}

void TZVplannerData::DeleteStoredView(const QString &name)
{
    ChangeUserSettings([&](TRegItem &root) { root.DeleteItem(ViewsPath() + '\\' + ViewKey(name)); });
}

void TZVplannerData::WriteView(const TzvStoredPlannerView &view, const TZVCustomSettings &settings)
{
    settings.WriteString("Name", view.name);
    settings.WriteInteger("PlannerTypeOrd", view.plannerType);
    settings.WriteInteger("DayCount", view.dayCount);
    settings.WriteInteger("GroupByOrd", view.groupBy);
    settings.WriteInteger("TimeScaleOrd", view.timeScale);
    settings.WriteString("TimeScaleAuto", view.timeScaleAuto ? "-1" : "0");
    const TZVCustomSettings resources(settings.GetNode(), "Resources");
    int k = 0;
    for (; k < view.resources.size(); ++k) {
        resources.WriteInteger(QString("ResID_%1").arg(k), view.resources[k].resourceID);
        resources.WriteInteger(QString("UnitID_%1").arg(k), view.resources[k].unitID.value);
    }
    for (; resources.GetNode()->FindItem(QString("ResID_%1").arg(k)); ++k)
        for (const char *const name : {"ResID_%1", "UnitID_%1"})
            resources.GetNode()->DeleteItem(QString(name).arg(k));
}

void TZVplannerData::InitOwnPlannerView(TzvStoredPlannerView *view)
{
    view->Clear();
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
