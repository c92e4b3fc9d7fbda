#pragma once
#include "core/facade/remote.h"

// The outside service that shows a patient across care givers.
class ICPS {
public:
    static constexpr char remoteName[] = "ICPS";
    virtual ~ICPS() = default;

    virtual QString GetServiceURL(const Ticket &ticket) = 0;        // empty where the clinic has none
};

using CoCPS = Remote<ICPS>;
