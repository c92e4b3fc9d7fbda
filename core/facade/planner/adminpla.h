#pragma once
#include "core/facade/remote.h"

// Where outside services are found on the web.
class IAdminPLA {
public:
    static constexpr char remoteName[] = "IAdminPLA";
    virtual ~IAdminPLA() = default;

    virtual Recordset GetServices(const Ticket &ticket) = 0;                                // PLAService, URL
};

using CoAdminPLA = Remote<IAdminPLA>;
