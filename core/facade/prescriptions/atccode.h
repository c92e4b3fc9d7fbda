#pragma once
#include "core/facade/remote.h"

// The register of drug substances: a code of one letter, then longer ones below it.
class IATCCode {
public:
    static constexpr char remoteName[] = "IATCCode";
    virtual ~IATCCode() = default;

    virtual Recordset GetATCCode(const Ticket &ticket, const QString &code) = 0;    // AtcCode, Description; one level below the code
    virtual Recordset GetATCCodes(const Ticket &ticket, int unused) = 0;            // the same, all of them
};

using CoATCCode = Remote<IATCCode>;
