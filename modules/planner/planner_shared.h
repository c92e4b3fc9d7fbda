#pragma once
#include "modules/planner/planner_data.h"

// What the planner modules of all containers have in common. It calls none of them, so a casebook may close at any time.
struct TZVplannerData::Shared {
    Shared();
    ~Shared();

    QList<TZVplannerData *> modules;
    std::unique_ptr<TzvUnitsCache> units;
    std::unique_ptr<TZVPlannerSource> source;
    std::map<int, QList<WaitList>> waitLists;           // by unit: an outside program can change that of the session
    std::unique_ptr<TzvStoredPlannerView> temporaryView;

    static inline std::weak_ptr<Shared> current;
};
