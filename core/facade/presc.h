#pragma once
#include "core/facade/remote.h"

// The international prescriptions.
class IPresc {
public:
    static constexpr char remoteName[] = "IPresc";
    virtual ~IPresc() = default;

    virtual Recordset SearchArticles(const Ticket &ticket, const QString &text, int kind, int more) = 0;    // Name, Strength, Package, PrescItemID
    virtual Recordset GetPrescRegisters(const Ticket &ticket) = 0;                          // PrescRegID, Name
};

using CoPresc = Remote<IPresc>;
