#pragma once
#include "core/facade/remote.h"

// Between Begin and its end all operations with this ticket are one transaction. The client's side of it is core/session/together.h.
class ITogether {
public:
    static constexpr char remoteName[] = "ITogether";
    virtual ~ITogether() = default;

    virtual void Begin(const Ticket &ticket) = 0;
    virtual void Commit(const Ticket &ticket) = 0;                          // throws when one of the operations has failed
    virtual void GiveUp(const Ticket &ticket) noexcept = 0;                 // also after a Commit that has thrown
};

using CoTogether = Remote<ITogether>;
