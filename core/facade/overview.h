#pragma once
#include "core/facade/remote.h"

// Where common overviews can be offered.
class IOverview {
public:
    static constexpr char remoteName[] = "IOverview";
    virtual ~IOverview() = default;

    virtual Recordset GetJournalTypes(const Ticket &ticket) = 0;        // JournalTypeID, Name; those of the session's unit
    virtual Recordset GetUnits(const Ticket &ticket) = 0;               // UnitID, Name; those of the user
};

using CoOverview = Remote<IOverview>;
