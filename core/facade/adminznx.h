#pragma once
#include "core/facade/remote.h"

// The message-interchange service.
class IAdminZNX {
public:
    static constexpr char remoteName[] = "IAdminZNX";
    virtual ~IAdminZNX() = default;

    virtual Recordset GetInterchangeAuthentication(const Ticket &ticket) = 0;               // EAN, AuthentTicket; of the session's unit alone
};

using CoAdminZNX = Remote<IAdminZNX>;
