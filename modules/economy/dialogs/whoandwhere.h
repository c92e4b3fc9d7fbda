#pragma once
#include "core/base/recordset.h"
#include "modules/economy/settings/ecsettings.h"

// What was not asked for is none.
struct WhoAndWhere {
    int ecUnitID = 0;
    UserID careProvider;
    UnitID unit;
};

// Step by step: one of the cash-register units (EcUnitID, EcUnitName), then one of its care providers and one of its units of the clinic,
// as far as the settings want them. Nothing after Cancel, and where the settings show neither.
std::optional<WhoAndWhere> SelectWhoAndWhere(const IXMLEcModuleCommonSettings &settings, const Recordset &ecUnits, const Recordset &careProviders,
                                             const Recordset &units, UserID proposed);
