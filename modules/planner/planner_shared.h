#pragma once
#include "modules/planner/planner_data.h"

// What the planner modules of all containers have in common. It calls none of them, so a casebook may close at any time.
struct TZVplannerData::Shared {
    Shared();
    ~Shared();

    QList<TZVplannerData *> modules;
    std::unique_ptr<TzvUnitsCache> units;
    std::unique_ptr<TZVPlannerSource> source;
    std::optional<QList<WaitList>> waitLists;
    std::vector<std::unique_ptr<TzvStoredPlannerView>> views;
    std::unique_ptr<TzvStoredPlannerView> temporaryView;
    bool viewsLoaded = false;

    static inline std::weak_ptr<Shared> current;
};
