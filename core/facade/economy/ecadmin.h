#pragma once
#include "core/facade/remote.h"

class IEcAdmin {
public:
    static constexpr char remoteName[] = "IEcAdmin";
    virtual ~IEcAdmin() = default;

    // EcItemTypeID, Name, Type (null: a step of the item choice; 1 and 2: one or several sub-items), Active; in their order
    virtual Recordset GetItemTypes(const Ticket &ticket, int module) = 0;
};

using CoEcAdmin = Remote<IEcAdmin>;
